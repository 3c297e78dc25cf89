#pragma once

#include <gio/gio.h>
#include <libsoup/soup.h>

#include <chrono>
#include <csignal>
#include <fstream>
#include <sstream>
#include <stdexcept>
#include <string>
#include <thread>

#include "core/json.h"
#include "places.h"
#include "platform/gobject.h"
#include "support/loop.h"
#include "support/temporary_folder.h"

namespace velmor::test {

/// The outside world for one test: the sandbox process with a folder of its own. See sandbox/README.md.
class Sandbox {
 public:
  Sandbox() {
    process_ = Ref<GSubprocess>::adopt(g_subprocess_new(G_SUBPROCESS_FLAGS_STDERR_SILENCE, nullptr,
                                                        "/usr/bin/python3", VELMOR_SOURCE "/sandbox/serve.py",
                                                        "--state", folder_.path().c_str(), nullptr));
    const auto end = std::chrono::steady_clock::now() + kPatience;
    const auto ready = folder_.path() / "sandbox.json";
    while (!std::filesystem::exists(ready)) {
      if (!process_ || std::chrono::steady_clock::now() > end) throw std::runtime_error("no sandbox");
      std::this_thread::sleep_for(std::chrono::milliseconds(10));
    }
    const Json places = parseJson(read(ready));
    proxy = places.at("proxy").get<std::string>();
    authority = places.at("authority").get<std::string>();
    certificates = places.at("certificates").get<std::string>();
  }
  ~Sandbox() {
    if (!process_) return;
    g_subprocess_send_signal(process_.get(), SIGTERM);
    g_subprocess_wait(process_.get(), nullptr, nullptr);
  }
  Sandbox(const Sandbox&) = delete;

  /// Steers the sandbox: `ask("POST", "/failures", {{"at", "*"}, {"silence", true}})`.
  Json ask(const char* method, const std::string& path, const Json& body = nullptr) const {
    const auto session = Ref<SoupSession>::adopt(soup_session_new());
    const auto message = Ref<SoupMessage>::adopt(soup_message_new(method, (proxy + path).c_str()));
    if (!body.is_null()) {
      const auto text = body.dump();
      const Owned<GBytes, g_bytes_unref> bytes(g_bytes_new(text.data(), text.size()));
      soup_message_set_request_body_from_bytes(message.get(), "application/json", bytes.get());
    }
    const Owned<GBytes, g_bytes_unref> reply(
        soup_session_send_and_read(session.get(), message.get(), nullptr, nullptr));
    if (!reply || soup_message_get_status(message.get()) >= 300) throw std::runtime_error("refused: " + path);
    gsize size = 0;
    const auto* data = static_cast<const char*>(g_bytes_get_data(reply.get(), &size));
    return size == 0 ? Json() : parseJson({data, size});
  }

  /// The latest code that was sent to the address.
  std::string codeFor(const std::string& email) const {
    const GText address(g_uri_escape_string(email.c_str(), nullptr, FALSE));
    return ask("GET", std::string("/mailbox?to=") + address.get()).back().at("code").get<std::string>();
  }

  /// Where the program's sandbox edition finds it.
  const std::filesystem::path& folder() const { return folder_.path(); }

  std::string proxy;
  /// Path of the certificate of the authority that signed for all hosts.
  std::string authority;
  /// Folder with the certificate and the key of each host, and of `localhost` for servers of a test's own.
  std::filesystem::path certificates;

 private:
  static std::string read(const std::filesystem::path& file) {
    std::stringstream text;
    text << std::ifstream(file).rdbuf();
    return text.str();
  }

  TemporaryFolder folder_;
  Ref<GSubprocess> process_;
};

}  // namespace velmor::test
