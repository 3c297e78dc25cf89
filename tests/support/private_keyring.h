#pragma once

#include <gio/gio.h>

#include <chrono>
#include <map>
#include <string>

#include "platform/gobject.h"
#include "support/temporary_folder.h"

namespace velmor::test {

/// A session bus and a keyring of the test's own, under the password "secret". Make it before anything else
/// uses either: a process looks for its session bus only once.
class PrivateKeyring {
 public:
  enum class Start {
    unlocked,
    unused,   // a new user's: no keyring was created yet
    missing,  // no keyring service on the bus
  };

  explicit PrivateKeyring(Start start = Start::unlocked);
  ~PrivateKeyring();
  PrivateKeyring(const PrivateKeyring&) = delete;

  /// Everything it keeps, by the account of each item.
  std::map<std::string, std::string> secrets() const;

  void lock();
  /// What the person does at the next prompt; one that nobody expects is dismissed.
  void personTypesPassword();
  void personDismisses();
  /// Types it only after that time, or else after the end of the test.
  void personHesitates(std::chrono::milliseconds time = std::chrono::milliseconds(G_MAXINT));
  /// Whether all expected prompts were shown.
  bool allPromptsShown() const;

  /// Stops answering without going away, until `resume`.
  void freeze();
  void resume();
  /// Ends the service, as a crash would.
  void end();
  /// Starts it again, unlocked.
  void restart();

 private:
  void startDaemon(bool unlocked);

  TemporaryFolder home_;
  Ref<GTestDBus> bus_;
  Ref<GSubprocess> daemon_;
};

}  // namespace velmor::test
