#pragma once

#include <gio/gio.h>

#include <string>

#include "platform/gio.h"

namespace velmor::test {

/// A display where no other test's window takes the focus. Make it before anything that shows itself. It
/// lasts as long as the process, because the libraries end a program whose display goes away.
class PrivateDisplay {
 public:
  PrivateDisplay() {
    constexpr auto kFlags =
        static_cast<GSubprocessFlags>(G_SUBPROCESS_FLAGS_STDOUT_PIPE | G_SUBPROCESS_FLAGS_STDERR_SILENCE);
    GlibCheck error;
    const auto server = Ref<GSubprocess>::adopt(g_subprocess_new(kFlags, error, "setpriv", "--pdeathsig",
                                                                 "KILL", "Xvfb", "-displayfd", "1", "-screen",
                                                                 "0", "1440x900x24", "-noreset", nullptr));
    error.raise();
    const auto output =
        Ref<GDataInputStream>::adopt(g_data_input_stream_new(g_subprocess_get_stdout_pipe(server.get())));
    const GText number(g_data_input_stream_read_line(output.get(), nullptr, nullptr, error));
    error.raise();
    g_setenv("DISPLAY", (std::string(":") + number.get()).c_str(), TRUE);
  }
};

}  // namespace velmor::test
