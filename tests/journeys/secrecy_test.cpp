/*
 * Looks for secrets and confidential text in places where they must not turn up. The first test
 * collects passwords, codes, tokens and keys over several sessions and asks a Witness, which
 * exists before the program starts, where each has been seen. The second handles documents and
 * search results, then searches the files under the data folder for known phrases. Both plant
 * something or wait for work to end first, so that finding nothing means something.
 */
#include "journeys/journey.h"
#include "journeys/witness.h"
#include "support/files_with.h"
#include "support/in_page.h"
#include "support/loop.h"
#include "vault/references.h"

using namespace velmor;
using namespace velmor::test;

namespace {

using Places = std::vector<std::string>;

class Secrecy : public Journey {
 protected:
  Secrecy() { googleInBrowser = true; }

  /// Adds everything that could be stolen of the current session.
  void noteSession() {
    // Sessions are noted as soon as they begin, because each one brings new tokens. Asking with
    // forceRefresh has them renewed, and the keyring is read afterwards, so it is the state after
    // the renewal that is noted.
    note("getSession", "tokens", {"accessToken", "idToken"});
    note("getCredentials", "credentials", {"secretAccessKey", "sessionToken"});
    for (const auto& [item, secret] : keyring.secrets()) {
      // This entry is JSON around the token, and a search for the whole entry would miss the bare
      // token. The logout-lock is left out because it is a mere marker and no secret.
      if (item == "refresh-token") {
        secrets.push_back(parseJson(secret).at("refreshToken"));
      } else if (item != "logout-lock") {
        secrets.push_back(secret);
      }
    }
  }
  void note(const std::string& method, const char* part, std::initializer_list<const char*> names) {
    ask("VelmorAuth", method, "{forceRefresh: true}");
    const Json given = parseJson(answer()).at(part);
    for (const auto* name : names) secrets.push_back(given.at(name));
  }

  // Passwords are known from the start; the tests and noteSession add the rest as it comes into
  // being.
  std::vector<std::string> secrets = {"Sandbox-Pass-1", "Wrong-Pass-7"};
};

/// Caches and temporary files lie beside the program's data.
class ConfidentialWork : public Journey {
 protected:
  ConfidentialWork() {
    // The folders are set before the program starts and lie under the data path, so the search in
    // expectNothingReadable covers them as well.
    for (const auto& [variable, folder] : {std::pair("XDG_CACHE_HOME", "cache"), {"TMPDIR", "temporary"}}) {
      std::filesystem::create_directory(data.path() / folder);
      g_setenv(variable, (data.path() / folder).c_str(), TRUE);
    }
  }

  // An empty list of files is expected for each phrase. They stand for different sources, among
  // them the planted file and the answer that the sandbox gives.
  void expectNothingReadable() const {
    for (const auto* text : {kAnswer, "The rent is due on", "Headnotes", "Keyword search"})
      EXPECT_EQ(filesWith(text, data.path()), Places{}) << text;
  }

  static constexpr auto kAnswer = "Counted from its arrival, the notice was in time.";
};

}  // namespace

TEST_F(Secrecy, OutlastsAWholeDayOfSigningInAndOut) {
  Witness witness;
  start();
  signIn("grace@example.test", "Wrong-Pass-7");
  sees("The email or password is incorrect.");
  signIn("grace@example.test");
  sees("Verify sign-in");
  // The code is noted before it is typed, so even its first use is covered by the search at the
  // end.
  secrets.push_back(sandbox.codeFor("+15555550100"));
  type("Verification code", secrets.back());
  press("Continue");
  noteSession();
  restart();
  noteSession();
  signOut();

  press("Continue with Google");
  const auto answer = signInInBrowser();
  openWithProgram(answer);
  noteSession();

  // The search finds what there is to find.
  g_setenv("PLANTED", "planted in the log", TRUE);
  // Three planted texts go one way each: through the output of a program, the arguments of a
  // process and an opened address. Each must be found in exactly its own place; otherwise the
  // empty results at the end would prove nothing.
  g_spawn_command_line_sync("printenv PLANTED", nullptr, nullptr, nullptr, nullptr);
  const auto process = Ref<GSubprocess>::adopt(g_subprocess_new(
      G_SUBPROCESS_FLAGS_NONE, nullptr, "sh", "-c", "sleep 60", "planted in the arguments", nullptr));
  openWithProgram("velmorlaw:planted-on-the-bus");
  runUntil([&] {
    return witness.placesOf("planted in the log") == Places{"log"} &&
           witness.placesOf("planted in the arguments") == Places{"arguments"} &&
           witness.placesOf("planted-on-the-bus") == Places{"bus"};
  });
  // The process has to live until its arguments have been seen, and isn't needed after that.
  g_subprocess_force_exit(process.get());
  quit();

  // A code of the browser's is worth nothing to others.
  EXPECT_EQ(witness.placesOf(answer), Places{"bus"});
  for (const auto& secret : secrets) EXPECT_EQ(witness.placesOf(secret), Places{}) << secret;
}

TEST_F(ConfidentialWork, LeavesNoTextInTheClear) {
  // Planted before the start as the leftover of an account that is gone. Its text is among the
  // phrases searched for, so the program must have cleared it away by the first check.
  data.write("program/profiles/OF-SOMEBODY-ERASED/storage", kAnswer);
  start();
  press("Continue with Google");
  sheet().runInPage("Sign in with Google", "document.getElementById('continue').click()");
  reads("Signed in");

  // The service's own page fetches its answers itself.
  sandbox.ask("POST", "/failures",
              {{"at", "GET https://api.velmor.test/answer"},
               {"status", 200},
               {"body", {{"text", kAnswer}}},
               {"headers", {{"ETag", "1"}}}});
  // With no-cors a page may fetch from another origin but not read the reply. The type "opaque"
  // shows that a reply came, which is enough for it to reach a cache.
  EXPECT_EQ(inPage(page(),
                   "const answer = await fetch('https://api.velmor.test/answer', {mode: 'no-cors'});"
                   "return answer.type",
                   "beside"),
            "opaque");
  click("Documents");
  reads("Lease of the Corner House");
  click("Read");
  click("Preview");
  sees("Lease of the Corner House.pdf");
  const auto account = services().accounts.requireAccount();
  await(services().offline.saveGroup({.kind = "caseIndex", .id = "C-2026-1"}, account));

  await(services().research.logins.save({"ada.lovelace", "Research-Pass-1"}, account));
  click("SCC Online");
  type("Search SCC or enter a citation", "(2002) 44 SCC 4");
  press("Find citation");
  sees("Looking up the SCC citation…");
  sees("Saved results for offline reading");
  press("Saved SCC content");
  press("(2002) 44 SCC 4");

  // A file is in the clear while it arrives.
  const auto arrives = [&](OfflineVault& vault) {
    // One unfinished job is enough to go on waiting. The loop below asks every 100 milliseconds,
    // so the search starts when no download is under way.
    return std::ranges::any_of(vault.jobs(account), [](const auto& job) { return !isFinished(job.second); });
  };
  while (await(services().vault.run(arrives))) await(Clock::system().sleep(std::chrono::milliseconds(100)));
  await(Clock::system().sleep(std::chrono::seconds(2)));  // The library writes its cache late.
  expectNothingReadable();
  signOut();
  // The second search comes after signing out and quitting, to catch what is written on the way
  // out.
  quit();
  expectNothingReadable();
}
