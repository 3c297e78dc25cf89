/*
 * Serves both the plan and the credits section, depending on a flag. It keeps what must last
 * between redraws, an unfolded plan and a failed hand-off, and gives them to billingRows() with
 * the model's state.
 */
#include "account/account_screens.h"
#include "account/billing_rows.h"

namespace velmor {
namespace {

class NativeBillingView : public AccountScreen {
 public:
  NativeBillingView(Context context, bool showPacks) : context_(std::move(context)), showPacks_(showPacks) {}

  std::vector<Row> rows() override {
    // The state is passed by reference and read during the call. Two of the handlers change this
    // screen's fields, so the rows must not be pressed once it is gone.
    return billingRows({.account = context_.model->state(),
                        .formats = context_.formats,
                        .showPacks = showPacks_,
                        .showPlan = showPlan_,
                        .handoffError = handoffError_,
                        .usable = context_.model->isUsable(),
                        .openCredits = [open = context_.open] { open(NativeAccountSection::credits); },
                        .togglePlan = [this] { showPlan_ = !showPlan_; },
                        .handOff = [this](const auto& url) { handoffError_ = !context_.openBilling(url); },
                        .openPage = context_.openOutside});
  }

 private:
  Context context_;
  bool showPacks_;
  bool showPlan_ = false;
  bool handoffError_ = false;
};

}  // namespace

std::unique_ptr<AccountScreen> billingScreen(const AccountScreen::Context& context, bool showPacks) {
  return std::make_unique<NativeBillingView>(context, showPacks);
}

}  // namespace velmor
