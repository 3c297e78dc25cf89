#include "updates/update_http.h"

#include <gtest/gtest.h>

#include "core/dates.h"
#include "core/record_json.h"
#include "core/update_failure.h"
#include "platform/files.h"
#include "support/loop.h"
#include "support/played_key_store.h"
#include "support/sandbox.h"
#include "support/temporary_folder.h"
#include "updates/desktop_update_installation.h"

using namespace velmor;
using namespace velmor::test;

namespace {

using Kind = UpdateFailure::Kind;

/// The client against the sandbox, which checks every proof.
class UpdateService : public testing::Test {
 protected:
  template <class T>
  static std::optional<Kind> failureOf(Task<T> task) {
    return UpdateFailure::kindOf(await(outcome(std::move(task))).failure());
  }
  UpdateInstallationIdentity join() { return await(http.ensureRegistration(session, "7")); }
  /// The operations that the service was asked for since the last call.
  std::vector<std::string> asked() {
    std::vector<std::string> operations;
    const Json requests = sandbox.ask("GET", "/requests");
    for (std::size_t i = heard; i < requests.size(); ++i) {
      const auto path = requests[i].at("request").get<std::string>();
      if (path.find("/updates/") != std::string::npos) operations.push_back(path.substr(path.rfind('/') + 1));
    }
    heard = requests.size();
    return operations;
  }
  std::string tokenOf(const std::string& email) {
    return sandbox.ask("POST", "/tokens", {{"email", email}}).at("IdToken");
  }
  std::string release() {
    web.write("index.html", "<!doctype html>");
    web.write("native-automation/scc-adapter.js", "// Nothing to do.");
    return sandbox.ask("POST", "/releases", {{"web", web.path().string()}}).at("releaseId");
  }

  const Sandbox sandbox;
  const TemporaryFolder transit, web;
  std::size_t heard = 0;
  UpdateAuthorization session{.ownerId = "ada", .generation = 1, .idToken = tokenOf("ada@example.test")};
  std::string freshToken = session.idToken;
  PlayedKeyStore keys;
  DesktopUpdateInstallation installation{UpdateKeychain(keys)};
  UpdateRemovalContextStore removalContexts;
  BoundedDownloadTransport transport{HttpClient({.proxy = sandbox.proxy, .authorities = sandbox.authority}),
                                     transit.path()};
  UpdateHTTP http{fromJson<UpdateConfiguration>(
                      parseJson(textOf(readFile(sandbox.folder() / "sandbox.json", 1 << 20))).at("updates")),
                  {.installation = installation,
                   .transport = transport,
                   .removalContexts = removalContexts,
                   .authorization = [this]() -> Task<UpdateAuthorization> { co_return session; },
                   .refreshAuthorization = [this]() -> Task<UpdateAuthorization> {
                     session.idToken = freshToken;
                     co_return session;
                   },
                   .confirmedRevocation = [](std::int64_t) -> Task<> { co_return; }}};
};

}  // namespace

TEST_F(UpdateService, KnowsAnInstallationOncePerSession) {
  EXPECT_EQ(join().registeredOwnerId, "ada");
  EXPECT_EQ(asked(), (std::vector<std::string>{"challenges", "installations"}));
  join();
  EXPECT_EQ(asked(), std::vector<std::string>());
  session.generation = 2;
  EXPECT_EQ(join().registeredGeneration, 2);
  EXPECT_EQ(asked(), (std::vector<std::string>{"challenges", "rebind"}));
}

TEST_F(UpdateService, TakesANewTokenOnce) {
  session.idToken = "worn out";
  join();
  EXPECT_EQ(session.idToken, freshToken);
  session.idToken = freshToken = "worn out";
  EXPECT_EQ(failureOf(http.checkCatalog(session, "7", {})), Kind::unauthorized);
}

TEST_F(UpdateService, BeginsAnewWhenTheKeyIsLost) {
  const auto old = join();
  keys.items.erase("desktop-signing-key");
  EXPECT_NE(join().installationId, old.installationId);
  keys.items.erase("desktop-signing-key");
  EXPECT_EQ(failureOf(http.checkCatalog(session, "7", {})), Kind::nativeKeyUnavailable);
  EXPECT_EQ(removalContexts.take("ada", 1), std::nullopt);
  join();
  EXPECT_NO_THROW(await(http.checkCatalog(session, "7", {})));
}

TEST_F(UpdateService, KnowsAnInstallationWhoseKeyringCameFromABackup) {
  const auto identity = join();
  const auto backup = keys.items;
  await(http.checkCatalog(session, "7", {}));
  keys.items = backup;
  session.generation = 2;
  EXPECT_EQ(join().installationId, identity.installationId);
  EXPECT_NO_THROW(await(http.checkCatalog(session, "7", {})));
}

TEST_F(UpdateService, HandsOutExactlyTheAskedPartsOfAnArchive) {
  const auto id = release();
  join();
  const auto grant = await(http.requestGrant(id, session));
  Bytes archive = await(http.downloadRange(grant, 0, 100, session));
  const Bytes rest = await(http.downloadRange(grant, 100, grant.archiveBytes - 100, session));
  archive.insert(archive.end(), rest.begin(), rest.end());
  EXPECT_EQ(hex(sha256(archive)), id);
  EXPECT_EQ(failureOf(http.downloadRange(grant, 1, grant.archiveBytes, session)), Kind::transport);

  auto forged = grant;
  forged.downloadUrl.replace(forged.downloadUrl.find("X-Amz-Signature=") + 16, 64, std::string(64, '0'));
  EXPECT_EQ(failureOf(http.downloadRange(forged, 0, 100, session)), Kind::expired);
  auto old = grant;
  old.expiresAt = isoText(Clock::system().date() - std::chrono::seconds(1));
  EXPECT_EQ(failureOf(http.downloadRange(old, 0, 100, session)), Kind::expired);
}

TEST_F(UpdateService, LeadsNowhereButToTheArchive) {
  const auto id = release();
  join();
  const auto grant = await(http.requestGrant(id, session));
  const std::vector<std::array<std::string, 2>> changes = {
      {"https://", "http://"},        {"https://", "https://me@"},  {".storage.test/", ".storage.test:443/"},
      {"velmor-releases", "another"}, {"/web.zip", "/web.zip/"},    {"/releases/", "/releases/../releases/"},
      {"Expires=", "Expires=9"},      {"Headers=host", "Headers="}, {"?", "?X-Amz-Expires=9&"},
  };
  for (const auto& [from, to] : changes) {
    auto wrong = grant;
    wrong.downloadUrl.replace(wrong.downloadUrl.find(from), from.size(), to);
    EXPECT_EQ(failureOf(http.downloadRange(wrong, 0, 100, session)), Kind::transport) << wrong.downloadUrl;
  }
}

TEST_F(UpdateService, ForgetsAnInstallationAfterItsSession) {
  join();
  const auto context = removalContexts.take("ada", 1);
  ASSERT_TRUE(context);
  const auto token = std::exchange(session, {}).idToken;
  asked();
  await(http.removeInstallation(*context));
  EXPECT_EQ(asked(), (std::vector<std::string>{"challenges", "remove"}));
  await(http.removeInstallation(*context));
  EXPECT_EQ(asked(), std::vector<std::string>());

  session = {.ownerId = "ada", .generation = 2, .idToken = token};
  join();
  EXPECT_EQ(asked(), (std::vector<std::string>{"challenges", "rebind"}));
}

TEST_F(UpdateService, HearsOnlyOfOurOwnEvents) {
  const auto identity = join();
  UpdateEvent event{.id = "1",
                    .type = "healthy",
                    .releaseId = std::string(64, 'a'),
                    .occurredAt = "2026-01-01T00:00:00Z",
                    .ownerId = "ada",
                    .installationId = identity.installationId,
                    .nativeBuild = "7"};
  EXPECT_EQ(await(http.sendEvents({event}, session)), std::set<std::string>{"1"});
  EXPECT_EQ(failureOf(http.sendEvents(std::vector(21, event), session)), Kind::accountChanged);
  event.ownerId = "bob";
  EXPECT_EQ(failureOf(http.sendEvents({event}, session)), Kind::accountChanged);
}
