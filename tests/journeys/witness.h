#pragma once

#include <gio/gio.h>

#include <mutex>
#include <set>
#include <string>
#include <thread>
#include <vector>

#include "platform/gobject.h"
#include "support/temporary_folder.h"

namespace velmor::test {

/// Sees what this process and its children show to others: what they print, their arguments, and everything
/// on the session bus. The prints come out when this object goes away.
class Witness {
 public:
  Witness();
  ~Witness();
  Witness(const Witness&) = delete;

  /// Where the text was to be seen: "arguments", "bus", "log".
  std::vector<std::string> placesOf(const std::string& text);

 private:
  void lookAtProcesses();

  TemporaryFolder folder_;
  int output_, errors_;
  Ref<GSubprocess> monitor_;

  std::mutex mutex_;
  std::set<std::string> arguments_;
  std::jthread looking_;
};

}  // namespace velmor::test
