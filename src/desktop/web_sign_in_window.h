#pragma once

#include "core/clock.h"
#include "desktop/web_route.h"
#include "desktop/web_sign_in.h"

namespace velmor {

/// Shows the page in a window of ours that remembers nothing: no cookies, no sign-in of the browser.
class WebSignInWindow : public WebSignIn {
 public:
  explicit WebSignInWindow(WebRoute route = {}, Clock& clock = Clock::system())
      : route_(std::move(route)), clock_(clock) {}

  Task<std::string> present(Page page) override;

 private:
  WebRoute route_;
  Clock& clock_;
};

}  // namespace velmor
