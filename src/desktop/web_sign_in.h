#pragma once

#include <gtk/gtk.h>

#include <functional>
#include <optional>
#include <string>

#include "core/task.h"
#include "platform/gobject.h"

namespace velmor {

/// The person closed the page.
class WebSignInClosed : public std::exception {
 public:
  const char* what() const noexcept override { return "the sign-in page was closed"; }
};

/// The page could not be reached, or broke off.
class WebSignInUnreachable : public std::exception {
 public:
  explicit WebSignInUnreachable(bool byCertificate = false) : refusedCertificate(byCertificate) {}
  const char* what() const noexcept override { return "the sign-in page is out of reach"; }

  bool refusedCertificate;
};

/// Shows a page of an outside service over one of our windows until it ends with an address of the
/// program's own scheme, `velmorlaw:`.
class WebSignIn {
 public:
  /// The service's page that signs a person out there, and the address of ours that it ends with.
  struct SignOut {
    std::string url, end;
  };
  struct Page {
    std::string url;
    Ref<GtkWindow> parent;
    /// Whether an address is the answer to this page; others are left alone and the page stays.
    std::function<bool(const std::string& address)> isAnswer;
    /// Whether an address ends the page although anybody could have written it. It counts only in a window of
    /// ours, where nobody but the page leads to it.
    std::function<bool(const std::string& address)> isRefusal = [](const auto&) { return false; };
    /// For a page that remembers who has signed in on it: the next person must be asked who they are.
    std::optional<SignOut> signOut;
    std::string title = "Sign in";
  };

  virtual ~WebSignIn() = default;
  /// Gives the answering address. Throws `WebSignInClosed` and `WebSignInUnreachable`; cancelling the task
  /// takes the page down.
  virtual Task<std::string> present(Page page) = 0;
  /// Signs out there whoever may have signed in on such a page, and waits for nothing. A place that remembers
  /// nobody needs none.
  virtual void signOut(const SignOut& /*page*/) {}
};

}  // namespace velmor
