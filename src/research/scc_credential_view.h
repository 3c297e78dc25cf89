#pragma once

#include <functional>
#include <optional>
#include <string>

#include "core/spawn.h"
#include "desktop/row.h"
#include "research/scc_credential_store.h"

namespace velmor {

/// Tells where research data stays. For every screen that has to do with the research site.
Row sccContentPrivacyNotice();

/// The screen on which a person connects the research site or changes the saved login. When it goes away, a
/// save that isn't writing yet is dropped. Needs no display.
class SCCCredentialView {
 public:
  struct Setup {
    SCCCredentialStore& logins;
    OfflineAccount account;
    std::optional<SCCCredentialSummary> saved;
    /// Something changed without the person's doing.
    std::function<void()> redraw;
    /// The login is saved, or the person would rather not. May end this object.
    std::function<void()> completed;
  };

  explicit SCCCredentialView(Setup setup);

  Row rows();

 private:
  Row field(const std::string& label, Row entry);
  Row buttons();
  void save();
  Task<> saving();

  const Setup setup_;
  std::string username_, password_;
  std::optional<std::string> error_;
  Held<> saving_;
};

}  // namespace velmor
