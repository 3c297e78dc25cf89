#pragma once

#include <gtest/gtest.h>

#include <memory>
#include <string>
#include <vector>

#include "app/desktop_app.h"
#include "support/private_display.h"
#include "support/private_keyring.h"
#include "support/sandbox.h"
#include "support/temporary_folder.h"
#include "support/web_sheet.h"

namespace velmor::test {

/// A person at the real program, which runs in this process and knows only the sandbox. What lies in the data
/// folder and the keyring outlives a restart. Every step waits until the person could take it.
class Journey : public testing::Test {
 protected:
  ~Journey() override;

  /// Launches the program, for an address if there is one; also while it runs.
  void start(const std::string& address = {});
  void quit();
  /// The program goes on in the background.
  void closeWindow() const { gtk_window_close(program_->window().get()); }
  void restart();
  /// Switches the network on or off, also for the next start.
  void connect(bool connected);

  /// The entry that this label stands at, or in.
  void type(const std::string& label, const std::string& text) const;
  void press(const std::string& button) const;
  void flip(const std::string& label) const;
  /// In the list that has this option.
  void choose(const std::string& option) const;
  void sees(const std::string& text) const;
  bool seesNow(const std::string& text) const;
  /// The sheet over the main window.
  SheetOver sheet() const { return SheetOver(program_->window()); }

  // The same in the page, which the steps above know nothing of.

  /// A button or a link.
  void click(const std::string& label) const;
  void reads(const std::string& text) const;
  /// How often the page has heard of the event, as in "VelmorRuntime lifecycle".
  int heard(const std::string& event) const;
  /// Has the page call the program.
  void ask(const std::string& plugin, const std::string& method, const std::string& options = "{}") const;
  /// What the page got, as JSON; a failure is "Error: " and its text.
  std::string answer() const;
  GtkWidget* page() const;

  void signIn(const std::string& email, const std::string& password = "Sandbox-Pass-1");
  void signOut();
  /// Signs in on the page that the program has opened in the browser, and gives the address that ends it.
  std::string signInInBrowser();
  /// What the desktop does for a browser that follows an address of the program.
  static void openWithProgram(const std::string& address);

  /// The running program's own.
  Services& services() const { return program_->services(); }

  PrivateDisplay display;
  PrivateKeyring keyring;
  Sandbox sandbox;
  TemporaryFolder data;
  /// Whether Google's page opens in the person's browser, from the next start on.
  bool googleInBrowser = false;
  /// Addresses that the program opened outside.
  std::vector<std::string> opened;

 private:
  Surroundings surroundings();

  bool connected_ = true;
  NetworkState* network_ = nullptr;
  std::unique_ptr<DesktopApp> program_;
};

}  // namespace velmor::test
