/*
 * Shows the switches for the email digest and browser notifications. rows() builds them anew from
 * the model's state, and a press goes straight to the model, so the screen holds no setting of its
 * own.
 */
#include "account/account_screens.h"

namespace velmor {
namespace {

using enum Row::Kind;

class NotificationScreen : public AccountScreen {
 public:
  explicit NotificationScreen(Context context) : context_(std::move(context)) {}

  std::vector<Row> rows() override {
    const auto& state = context_.model->state();
    // Without loaded preferences there is no value to show, hence no rows.
    if (!state.preferences) return {};
    const auto& now = *state.preferences;
    return {
        {.kind = card,
         .enabled = !state.busy(),
         .spacing = 14,
         .rows = {{.text = "Daily digest", .style = "headline"},
                  preference("digestEmail", "Send by email", now.digestEmail),
                  preference("digestActivity", "Include Vexi™ activity", now.digestActivity),
                  {.kind = divider},
                  {.text = "Browser notifications", .style = "headline"},
                  {.text = "For browsers with notifications enabled. Alerts may show your question, "
                           "document name or a short answer preview.",
                   .style = "secondary"},
                  inBrowsers(preference("digestWebPush", "Daily digest", now.digestWebPush)),
                  inBrowsers(preference("agentWebPush", "Completed runs and documents", now.agentWebPush))}}};
  }

 private:
  // Gives the switch a label that makes sense without the headline above it, such as "Browser
  // notifications: Daily digest". The visible text stays short.
  static Row inBrowsers(Row preference) {
    preference.label = "Browser notifications: " + preference.text;
    return preference;
  }
  // `name` serves both as the row's id and as the key given to setPreference(). A press asks for
  // the opposite of the value the row was drawn with, so rows must be rebuilt after a change.
  Row preference(const std::string& name, const std::string& title, bool on) const {
    return {
        .kind = toggle, .id = name, .text = title, .on = on, .onPress = [model = context_.model, name, on] {
          model->setPreference(name, !on);
        }};
  }

  Context context_;
};

}  // namespace

std::unique_ptr<AccountScreen> notificationScreen(const AccountScreen::Context& context) {
  return std::make_unique<NotificationScreen>(context);
}

}  // namespace velmor
