/*
 * Checks that an account erased at the service also disappears from this computer, and that
 * another owner's saved document stays. The fixture signs Ada in once, quits, writes a document
 * for her and one for Bert straight into the vault, and plants the answer that her account is
 * gone. Each test then lets the program learn of the erasure in another way: from a request, a
 * closure in the program, the next start, a returning network or after a kill. Most of them end in
 * endsWithBertAlone().
 */
#include <signal.h>

#include <algorithm>

#include "auth/billing_failure.h"
#include "journeys/journey.h"
#include "places.h"
#include "support/loop.h"
#include "vault/vault_driver.h"

using namespace velmor;
using namespace velmor::test;

namespace {

// Both owners save the same document, so only the owner tells the two copies apart.
const ContentResource kDocument{.kind = "judgment", .id = "1"};

/// Ada is signed in when the service erases her account. She has saved a document on this computer, and so
/// has Bert.
class Erasure : public Journey {
 protected:
  Erasure() {
    // Set before the sign-in, so that the device is already remembered during it.
    sandbox.ask("POST", "/pool", {{"remembers_devices", true}});
    start();
    signIn("ada@example.test");
    reads("Signed in");
    ada = services().fence.authorization()->ownerId;
    // Quitting earlier could cut off the registration, and then a later start could not ask about
    // the erasure.
    runUntil([this] { return knowsProof(); });
    quit();
    for (const auto& owner : {ada, bert}) save(owner, "A document of " + owner);
    // Planted last, so that the sign-in above still gets a proper profile.
    sandbox.ask("POST", "/failures",
                {{"at", "GET https://api.velmor.test/profile"},
                 {"status", 403},
                 {"body", {{"code", "account_deleted"}}}});
  }

  /// Whether the service could tell this computer later that the account is gone.
  bool knowsProof() const {
    return std::ranges::any_of(sandbox.ask("GET", "/requests"), [](const Json& entry) {
      return entry.at("request") == "POST https://api.velmor.test/profile?action=register-erasure-check" &&
             entry.at("status") == 200;
    });
  }
  void eraseAda() const { sandbox.ask("POST", "/users/erase", {{"email", "ada@example.test"}}); }
  void askForProfile() const {
    // Needs somebody signed in, since the authorization is dereferenced unchecked.
    const auto session = *services().fence.authorization();
    // The failure that the constructor planted comes back as this exception, and the request is
    // how the program learns of the erasure.
    EXPECT_THROW(await(services().accountApi.get("/profile", session)), NativeBillingFailure);
  }
  // The vault keeps a folder for each owner, named by the hash of the owner's id.
  bool hasFolder() const { return std::filesystem::exists(vault / sha256Hex(ada)); }
  bool hasPageData() const { return !std::filesystem::is_empty(data.path() / "program" / "profiles"); }
  /// The key of the saved documents, the login of the research site, or what proves to the identity provider
  /// that this is Ada's computer.
  bool hasKey() const {
    // The hash is looked for in the names of the items, not in their secrets.
    return std::ranges::any_of(keyring.secrets(), [this](const auto& item) {
      return item.first.find(sha256Hex(ada)) != std::string::npos;
    });
  }

  // The vault itself, while the program does not run.

  void save(const std::string& owner, const std::string& text) {
    // The account is activated first because the vault works for the active owner, and the two
    // owners take turns here.
    await(accounts.activateAccount(owner));
    auto manifest = manifestOf(kDocument, text);
    manifest.ownerId = owner;
    await(VaultDriver(vault, accounts, data.path()).download(manifest, text, "manual:1"));
  }
  std::string saved(const std::string& owner) {
    await(accounts.activateAccount(owner));
    OfflineVault opened(vault, accounts);
    const auto asset = opened.readableAsset(kDocument, "page-1");
    std::string text;
    // The sealed file is opened piece by piece, and the pieces are joined to the whole text.
    ChunkCipher::openSealedFile(asset.file, asset.account.key, asset.context, {},
                                [&](ByteView chunk) { text += textOf(chunk); });
    return text;
  }

  // Leaves the program ended. The folder is awaited while it still runs; page data and keys are
  // checked only after it has quit.
  void endsWithBertAlone() {
    sees("Sign in to your Velmor.Law account.");
    runUntil([&] { return !hasFolder(); });
    await(lastingWork());  // Longer than the program does when it quits.
    quit();
    EXPECT_FALSE(hasPageData());
    EXPECT_FALSE(hasKey());
    // Bert's text can only be read with his key, so this shows that both his file and his key were
    // spared.
    EXPECT_EQ(saved(bert), "A document of bert");
  }

  std::string ada;
  const std::string bert = "bert";
  // Must name the folder that the program uses below the data folder from Journey::surroundings().
  const std::filesystem::path vault = data.path() / "program" / "VelmorDesktopOffline.v1";
  // The same label as in edition(), so that test and program share their keyring items.
  OfflineKeychain keys{"Velmor.Law journey"};
  // Built from the keys, so it has to be declared after them.
  MobileAccountCoordinator accounts{keys};
};

/// By the moments that tests/programs/erased_user.cpp tells apart.
class ErasureKilledAt : public Erasure, public testing::WithParamInterface<int> {};

}  // namespace

TEST_F(Erasure, RemovesWhatTheOwnerLeftHere) {
  start();
  reads("Signed in");
  askForProfile();
  endsWithBertAlone();
}

TEST_F(Erasure, FollowsAnAccountThatThePersonCloses) {
  start();
  click("Delete account…");
  choose("Grace Hopper (grace@example.test)");
  press("Email verification code");
  // This label shows that the form has moved on to the code, so the sandbox has one to give.
  sees("Change replacement");
  type("Email verification code", sandbox.codeFor("ada@example.test"));
  press("Close account and request deletion");
  press("Close account");
  sees("Account closed. Access has ended.");
  endsWithBertAlone();
}

TEST_F(Erasure, IsNoticedByTheNextStart) {
  // Erased while the program is not running, so only its start can find out.
  eraseAda();
  start();
  sees("Account closed. Access has ended.");
  endsWithBertAlone();
}

TEST_F(Erasure, IsNoticedWhenTheNetworkReturnsWhoeverIsSignedIn) {
  sandbox.ask("POST", "/users", {{"email", "nora@firm.test"}, {"password", "Pass-1"}, {"name", "Nora New"}});
  start();
  signOut();
  signIn("nora@firm.test", "Pass-1");
  reads("Nora New");
  // Offline before the erasure, so that the program cannot notice it until the network returns.
  connect(false);
  eraseAda();
  EXPECT_TRUE(hasFolder());
  connect(true);
  // Both checks ask for Ada's traces only; Nora's session has to survive, as the next line shows.
  runUntil([&] { return !hasFolder() && !hasKey(); });
  reads("Nora New");
}

TEST_F(Erasure, TakesAllButTheSecretsWhileTheKeyringRefuses) {
  start();
  reads("Signed in");
  // Gives the keyring one more secret of Ada's, which has to be removed later.
  await(services().research.logins.save({"ada.lovelace", "Research-Pass-1"},
                                        services().accounts.requireAccount()));
  keyring.lock();
  keyring.personDismisses();
  askForProfile();
  // hasKey() is left out, because the locked keyring does not let its items go yet.
  runUntil([&] { return !hasFolder() && !hasPageData(); });
  quit();
  // Every launch may ask once.
  OfflineKeychain::allowPrompt();
  keyring.personTypesPassword();
  start();
  endsWithBertAlone();
}

TEST_P(ErasureKilledAt, IsFinishedByTheNextStart) {
  GlibCheck error;
  const auto program = Ref<GSubprocess>::adopt(g_subprocess_new(
      G_SUBPROCESS_FLAGS_NONE, error, VELMOR_BUILD "/tests/erased-user", std::to_string(GetParam()).c_str(),
      (data.path() / "program").c_str(), sandbox.folder().c_str(), nullptr));
  error.raise();
  // GLib gives no identifier once the process has ended. The loop has to run for GLib to notice
  // that.
  runUntil([&] { return !g_subprocess_get_identifier(program.get()); });
  // The signal may be asked for only if one ended the process, so a failure has to stop the test
  // here.
  ASSERT_TRUE(g_subprocess_get_if_signaled(program.get()));
  ASSERT_EQ(g_subprocess_get_term_sig(program.get()), SIGKILL);
  // At moment 0 the folder is already gone; at moments 1 to 5 it is still there and left to the
  // next start.
  EXPECT_EQ(hasFolder(), GetParam() != 0);
  start();
  endsWithBertAlone();
}
INSTANTIATE_TEST_SUITE_P(Moment, ErasureKilledAt, testing::Range(0, 6));
