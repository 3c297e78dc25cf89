#pragma once

#include <string>
#include <vector>

#include "account/account_screen.h"

/// The rows that several sections of the account window share.
namespace velmor::account_rows {

/// The id of whatever leads on to the section: who comes back from there goes on at it.
std::string wayTo(NativeAccountSection section);
Row navigation(NativeAccountSection section, const AccountScreen::Context& context);
/// Opens a page, or a new letter.
Row pageLink(const std::string& id, const std::string& text, const std::string& address,
             const AccountScreen::Context& context);
Row letter(const std::string& address, const std::string& text, const AccountScreen::Context& context);
/// A text to know before deciding something. The Tab key stops there, and so a screen reader reads it.
Row disclosure(const std::string& text);
Row failure(const std::string& text);

}  // namespace velmor::account_rows
