#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "core/clock.h"
#include "core/completion.h"
#include "desktop/web_sign_in.h"
#include "platform/network_state.h"
#include "platform/preferences.h"

namespace velmor {

/// Opens the page in the person's own browser, for providers that refuse a view inside another program.
/// The answer comes back as an address that the system opens with this program.
class BrowserSignIn : public WebSignIn {
 public:
  /// `open` says whether there was a browser to open the page.
  BrowserSignIn(const NetworkState& network, Preferences& preferences,
                std::function<bool(const std::string& url)> open, Clock& clock = Clock::system());

  /// First the browser forgets whoever may have signed in on the page before, also if they gave up here, and
  /// if that was in an earlier run.
  Task<std::string> present(Page page) override;
  /// Without a network that is left to the next page.
  void signOut(const SignOut& page) override;

  /// Gives an opened address to the page that waits for it; says whether the person comes back with it. After
  /// a sign-out they stay in the browser if the next page opens there.
  bool deliver(const std::string& address);

 private:
  struct Waiting {
    std::function<bool(const std::string&)> isAnswer;
    Completion<std::string> answer;
  };

  /// Whoever may have signed in there.
  struct Visitor {
    Clock::Date since;
    Completion<> signedOut;
    /// Until when to wait for that; none before its page was opened.
    std::optional<Clock::Instant> limit;
    /// The address that it ends with.
    std::string end;
  };
  void expectVisitor();
  /// Whether a page that opened now could still find the former person.
  bool knowsVisitor() const;
  Task<> visitorSignedOut() const;

  const NetworkState& network_;
  Preferences& preferences_;
  std::function<bool(const std::string&)> open_;
  Clock& clock_;
  std::vector<Waiting*> waiting_;
  std::optional<Visitor> visitor_;
};

}  // namespace velmor
