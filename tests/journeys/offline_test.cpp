#include <csignal>
#include <random>

#include "journeys/journey.h"
#include "places.h"
#include "support/loop.h"

using namespace velmor;
using namespace velmor::test;

namespace {

constexpr auto kCase = "C-2026-50";
constexpr std::size_t kDocuments = 50;

/// Somebody who saves a case of 50 documents, with a program that does not run for long.
class SavingACase : public Journey {
 protected:
  SavingACase() {
    start();
    signIn("ada@example.test");
    reads("Signed in");
    await(services().offline.saveGroup({.kind = "caseIndex", .id = kCase},
                                       services().accounts.requireAccount()));
    quit();
  }

  /// Runs the program for a moment, and gives how that ended.
  std::string interrupt(std::minstd_rand& random) const {
    const bool isOffline = random() % 3 == 0;
    const int signal = random() % 2 == 0 ? SIGKILL : SIGTERM;
    GlibCheck error;
    const auto program = Ref<GSubprocess>::adopt(
        g_subprocess_new(G_SUBPROCESS_FLAGS_NONE, error, VELMOR_BUILD "/tests/journey-edition",
                         (data.path() / "program").c_str(), sandbox.folder().c_str(),
                         isOffline ? "offline" : "online", nullptr));
    error.raise();
    const auto before = latestDownload();
    const auto enough = std::chrono::steady_clock::now() + std::chrono::seconds(10);  // It may have them all.
    if (!isOffline)
      runUntil([&] { return latestDownload() > before || std::chrono::steady_clock::now() > enough; });
    std::this_thread::sleep_for(std::chrono::milliseconds(random() % 700));
    g_subprocess_send_signal(program.get(), signal);
    runUntil([&] { return !g_subprocess_get_identifier(program.get()); });
    return std::string(isOffline ? "offline" : "online") + (signal == SIGKILL ? ", killed" : ", quit");
  }
  double latestDownload() const {
    double latest = 0;
    for (const Json& each : sandbox.ask("GET", "/requests"))
      if (each.at("request").get<std::string>().find("://assets.") != std::string::npos)
        latest = each.at("time");
    return latest;
  }

  std::vector<SavedResource> saved() const {
    return await(services().vault.run([](OfflineVault& vault) { return vault.list(); }));
  }
  std::string read(const ContentManifest& manifest) const {
    const auto asset = await(services().vault.run([&](OfflineVault& vault) {
      return vault.readableAsset(manifest.resource, manifest.assets.at(0).id);
    }));
    return std::string(textOf(*await(services().content.assets.read(asset))));
  }
};

}  // namespace

/// Prints what the ends were. For dozens of them, past the time limit of ctest:
/// VELMOR_INTERRUPTIONS=40 build/test/tests/journeys-tests --gtest_filter='SavingACase.*'
TEST_F(SavingACase, GoesOnByItselfWhateverInterruptsIt) {
  const char* asked = std::getenv("VELMOR_INTERRUPTIONS");
  const int interruptions = asked ? std::atoi(asked) : 3;
  std::minstd_rand random(static_cast<unsigned>(std::time(nullptr)));
  std::map<std::string, int> ends;
  for (int i = 0; i < interruptions; ++i) ++ends[interrupt(random)];
  for (const auto& [end, count] : ends) std::cout << end << ": " << count << "\n";

  start();
  reads("Signed in");
  std::cout << saved().size() << " were there\n";
  runUntil([this] { return saved().size() == kDocuments; }, std::chrono::minutes(2));
  for (const auto& each : saved()) {
    const auto& title = each.manifest.resource.title.value();
    EXPECT_NE(read(each.manifest).find("(" + title + ", revision 1)"), std::string::npos);
  }
  EXPECT_LE(sandbox.ask("GET", "/requests/most").at("assets.velmor.test").get<int>(), 2);
}
