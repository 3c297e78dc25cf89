#pragma once

#include <gtk/gtk.h>

#include <optional>
#include <string>

#include "auth/session_fence.h"
#include "core/task.h"
#include "platform/gobject.h"
#include "vault/mobile_account_coordinator.h"

namespace velmor {

/// What the page's requests need of the program around it.
class PageHost {
 public:
  virtual ~PageHost() = default;
  /// Whether the program is in front.
  virtual bool isActive() const = 0;
  /// The window that shows the page.
  virtual Ref<GtkWindow> window() const = 0;
  /// Looks at the session again and shows what belongs to it.
  virtual void followSession() = 0;
  /// Opens the account window over it at the section of that name, if the session lasts; whether it opened.
  virtual bool openAccount(const std::optional<std::string>& section,
                           const NativeAuthSessionFence::Authorization& session) = 0;
  /// Asks about what the person has filled in without saving it, and closes it; whether they agreed.
  virtual Task<bool> closeUnsaved() = 0;
  /// Hands an address to the program that the desktop has for it; whether there is one.
  virtual bool openOutside(const std::string& url) = 0;
  /// Opens a page of the research site in the research browser. Throws failures with a text for the person.
  virtual void openResearch(const std::string& url, const OfflineAccount& account) = 0;
};

}  // namespace velmor
