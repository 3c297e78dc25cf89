#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "account/account_model.h"
#include "account/account_section.h"
#include "core/formats.h"
#include "desktop/question.h"
#include "desktop/row.h"

namespace velmor {

/// One section of the account window, with what a person has typed into it. It lasts until they go elsewhere.
class AccountScreen {
 public:
  /// What the sections show and what they can do. Outlives them.
  struct Context {
    std::shared_ptr<NativeAccountModel> model;
    Formats formats;
    Clock& clock;
    std::function<void()> redraw;
    std::function<void()> reload;
    /// Leads on to another section.
    std::function<void(NativeAccountSection)> open;
    /// Hands an address to the program that the desktop has for it; whether there is one.
    std::function<bool(const std::string& url)> openOutside;
    /// The same for a page where the plan can be changed; its effect is looked for when the person comes
    /// back.
    std::function<bool(const std::string& url)> openBilling;
    AsyncFunction<bool(Question)> ask;
  };

  static std::unique_ptr<AccountScreen> of(NativeAccountSection section, const Context& context);
  virtual ~AccountScreen() = default;
  virtual std::vector<Row> rows() = 0;
};

}  // namespace velmor
