/*
 * Builds the shared rows as plain descriptions, each with its text, look and, where it can be
 * pressed, what happens then. The callbacks are copied out of the context, so a row doesn't need
 * the context to live on. Navigation rows take their id from wayTo(), which lets a page find the
 * same row again.
 */
#include "account/account_rows.h"

namespace velmor::account_rows {

using enum Row::Kind;

// Built from the title, so sections need different titles to have different ids.
std::string wayTo(NativeAccountSection section) { return "account-open-" + titleOf(section); }

Row navigation(NativeAccountSection section, const AccountScreen::Context& context) {
  const auto title = titleOf(section);
  const bool isEnd = section == NativeAccountSection::deletion;
  return {.kind = button,
          .id = wayTo(section),
          .text = title,
          .style = isEnd ? "navigation danger" : "navigation",
          .wide = true,
          .spacing = 8,
          .rows = {{.icon = iconOf(section), .style = "accent icon"},
                   {.text = title, .wide = true},
                   {.icon = "go-next-symbolic", .style = "secondary"}},
          .onPress = [open = context.open, section] { open(section); }};
}

Row pageLink(const std::string& id, const std::string& text, const std::string& address,
             const AccountScreen::Context& context) {
  // The address is copied into the callback, since the argument may be gone by the time of the
  // press.
  return {.kind = link, .id = id, .text = text, .onPress = [open = context.openOutside, address] {
            open(address);
          }};
}

Row letter(const std::string& address, const std::string& text, const AccountScreen::Context& context) {
  // A letter is a link with a mailto address, and so goes through openOutside like a page.
  return pageLink("account-write-" + address, text, "mailto:" + address, context);
}

Row disclosure(const std::string& text) { return {.text = text, .selectable = true}; }

Row failure(const std::string& text) {
  return {.kind = alert, .text = text, .icon = "emblem-important-symbolic", .style = "danger"};
}

}  // namespace velmor::account_rows
