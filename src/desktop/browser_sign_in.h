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
                std::function<bool(const std::string& url)> open);

  Task<std::string> present(Page page) override;
  /// Without a network the page opens before the next one that is presented, be it by a later run.
  void signOut(const std::string& url, const std::string& end) override;

  /// Gives an opened address to the page that waits for it; says whether the person comes back with it. After
  /// a sign-out they stay in the browser if the next page opens there.
  bool deliver(const std::string& address);

 private:
  struct Waiting {
    std::function<bool(const std::string&)> isAnswer;
    Completion<std::string> answer;
  };

  /// The browser forgets the former person.
  struct SignOut {
    std::string url, end;
    Completion<> ended;
    /// Until when to wait for that; none before its page was opened.
    std::optional<Clock::Instant> limit;
  };
  void openSignOut();
  /// Whether a page that opened now could still find the former person.
  bool isSigningOut() const;
  Task<> signedOut() const;

  const NetworkState& network_;
  Preferences& preferences_;
  std::function<bool(const std::string&)> open_;
  std::vector<Waiting*> waiting_;
  std::optional<SignOut> signOut_;
};

}  // namespace velmor
