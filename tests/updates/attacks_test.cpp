/*
 * Disturbs the way between the updater and its service in one manner after another, and expects
 * each time that a check gives the right reason and does not stage the attacked release. Then the
 * disturbance is lifted and the same release must be staged, so that no attack may leave the
 * updater stuck. The rules for the disturbances live in the sandbox and outlast a single check,
 * which is why every round ends by deleting them.
 */
#include <functional>

#include "core/identifiers.h"
#include "updates/update_world.h"

using namespace velmor;
using namespace velmor::test;

namespace {

constexpr auto kCheck = "POST https://*/mobile/v1/updates/check";
constexpr std::size_t kRange = 1000;
constexpr auto kStore = "GET https://velmor-releases.*";

/// Whoever stands between the program and the service, with certificates that the program believes.
class Attacks : public UpdateWorld {
 protected:
  void fail(const Json& rule) const { sandbox.ask("POST", "/failures", rule); }
  void answerCheck(const Json& catalog) const { fail({{"at", kCheck}, {"status", 200}, {"body", catalog}}); }
  Json catalog() const { return sandbox.ask("GET", "/updates").at("catalog"); }
  void offer(const Json& fields) const {
    sandbox.ask("POST", "/releases", {{"web", web.path().string()}, {"catalog", fields}});
  }
  std::filesystem::path archive(const std::string& id) const { return sandbox.folder() / "releases" / id; }
};

}  // namespace

TEST_F(Attacks, LeaveTheirReasonAndNoRelease) {
  prove("good");
  // A genuine catalog from before the releases below: whole it serves the replay, and its payload
  // alone the forgery.
  const Json old = catalog();
  const Json endless = {{"bytes", 1'000'000'000'000}, {"announced", false}};
  // Takes the rule as a copy and adds the other fields to it, so `endless` can serve two attacks.
  const auto with = [](Json rule, const Json& more) {
    rule.update(more);
    return rule;
  };
  struct Attack {
    const char *name, *reason;
    /// Is given the release that is on offer.
    std::function<void(const std::string&)> begin;
  };
  const std::vector<Attack> attacks = {
      {"forged", "signature",
       [&](const auto&) {
         // The old payload stands among the other fields of the current catalog, so the two no
         // longer belong together.
         Json forged = catalog();
         forged["payloadBase64"] = old.at("payloadBase64");
         answerCheck(forged);
       }},
      {"replayed", "replay", [&](const auto&) { answerCheck(old); }},
      {"another application's", "invalidCatalog",
       [&](const auto&) { offer({{"appId", "law.velmor.other"}}); }},
      {"swapped", "corruptArchive",
       [&](const auto& id) {
         // As long as the real archive, so its size can't give it away.
         const std::string other(file_size(archive(id)), 'x');
         replaceFile(archive(id), viewOf(other));
       }},
      // The next download goes on behind the wrong bytes.
      {"swapped at first", "transient",
       [&](const auto& id) {
         // The header announces 1000 bytes, 0 to 999, but the body has only 998. This rule holds
         // for one request; the next one drops the connection.
         fail({{"at", kStore},
               {"times", 1},
               {"status", 206},
               {"body", std::string(kRange - 2, 'x')},
               {"headers",
                {{"Content-Type", "application/zip"},
                 {"Content-Range", "bytes 0-999/" + std::to_string(file_size(archive(id)))}}}});
         fail({{"at", kStore}, {"drop", true}});
       }},
      {"endless catalog", "transient", [&](const auto&) { fail(with({{"at", kCheck}}, endless)); }},
      {"endless archive", "transient", [&](const auto&) { fail(with({{"at", kStore}}, endless)); }},
      {"byte by byte", "transport", [&](const auto&) { sandbox.ask("POST", "/updates", {{"chunk", 1}}); }},
      {"silent", "transient", [&](const auto&) { fail({{"at", kCheck}, {"silence", true}}); }},
      {"behind a page to sign in", "transport",
       [&](const auto&) {
         fail({{"at", kCheck},
               {"status", 403},
               {"body", "Sign in"},
               {"headers", {{"Content-Type", "text/html"}}}});
       }},
  };
  // Fresh identifiers repeat little, so even when packed this text is meant to fill several ranges
  // of 1000 bytes.
  std::string noise;
  while (noise.size() < 9'000) noise += newUuid();
  for (const Attack& attack : attacks) {
    SCOPED_TRACE(attack.name);
    sandbox.ask("POST", "/updates", {{"chunk", kRange}});
    const auto attacked = release(noise + attack.name);
    // The release has to exist by now, because some attacks change its archive.
    attack.begin(attacked);
    const auto state = process->check();
    EXPECT_EQ(state.value("reason", ""), attack.reason);
    // Not compared with an empty string, because the release of an earlier round may still be
    // staged.
    EXPECT_NE(state.value("stagedRelease", ""), attacked);

    sandbox.ask("DELETE", "/failures");
    // An attack may have set the chunk to 1, which deleting the failures is not relied on to undo.
    sandbox.ask("POST", "/updates", {{"chunk", kRange}});
    // The same contents must yield the same id, so the check below is about the very release that
    // was attacked.
    EXPECT_EQ(release(noise + attack.name), attacked);
    EXPECT_EQ(process->check().value("stagedRelease", ""), attacked);
  }
}
