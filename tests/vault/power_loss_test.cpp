#include "support/recording_files.h"
#include "vault/vault_fixture.h"

using namespace velmor;
using namespace velmor::test;

namespace {

using Crash = DiskModel::Crash;

class VaultPowerLoss : public VaultTest {
 protected:
  VaultPowerLoss() { restart(); }
  Files& files() override { return disk; }

  void saveText(const std::string& text) {
    save(judgment("J1"), text);
    reported.push_back(disk.steps());
  }
  /// Opens the vault as each kind of crash leaves it after each step.
  void afterEachCrash(const std::function<void(std::size_t step)>& look) {
    for (const Crash crash : {Crash::keepsAll, Crash::losesContents, Crash::losesNames}) {
      for (std::size_t step = 0; step <= disk.steps(); ++step) {
        SCOPED_TRACE("crash " + std::to_string(static_cast<int>(crash)) + " after step " +
                     std::to_string(step));
        std::filesystem::remove_all(root);
        disk.after(step).restore(folder.path(), crash);
        vault = std::make_unique<OfflineVault>(root, accounts, clock);
        look(step);
        EXPECT_EQ(orphans(), std::vector<std::string>());
      }
    }
  }

  RecordingFiles disk{folder.path()};
  std::vector<std::size_t> reported;  // the steps after which each was reported as saved
};

}  // namespace

TEST_F(VaultPowerLoss, NeverCostsWhatWasReportedAsSaved) {
  const std::vector<std::string> texts = {"none", "first", "second"};
  saveText(texts[1]);
  saveText(texts[2]);
  afterEachCrash([&](std::size_t step) {
    const std::string text = isSaved(judgment("J1")) ? read(judgment("J1")) : "none";
    const auto saved = static_cast<std::size_t>(
        std::ranges::count_if(reported, [&](std::size_t steps) { return steps <= step; }));
    EXPECT_TRUE(text == texts[saved] || text == texts[std::min(saved + 1, texts.size() - 1)]) << text;
  });
}

TEST_F(VaultPowerLoss, LeavesCachedAssetsWholeOrForgotten) {
  const ContentResource reply{.kind = "caseIndex", .id = "url", .revision = "get.v1"};
  VaultDriver driver(root, accounts, folder.path(), clock, disk);
  for (const char* text : {"first", "second"}) {
    auto manifest = manifestOf(reply, text, "get.v1");
    manifest.assets[0].id = "response";
    await(driver.cache(manifest, text));
  }
  afterEachCrash([&](std::size_t) {
    const auto found = vault->cachedResponse(reply);
    const std::string text = found ? read(*found) : "none";
    EXPECT_TRUE(text == "none" || text == "first" || text == "second") << text;
  });
}
