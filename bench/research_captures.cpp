/*
 * Measures what it costs to publish findings into a capture that already holds a PDF of 128 MiB.
 * The yardstick is one opening and one sealing of that PDF on a worker. The account, the capture
 * and its PDF have to be in place first, for both sides work on them. One stall watch covers the
 * rounds of both.
 */
#include "bench/measure.h"
#include "research/capture_record.h"
#include "research/capture_world.h"
#include "support/played_key_store.h"
#include "support/stalls.h"
#include "support/temporary_folder.h"

using namespace velmor;
using namespace velmor::test;

namespace {

constexpr std::size_t kSize = 134'217'728;
constexpr int kRounds = 9;

/// All that the vault's format asks of whoever takes a file over into another revision.
void openAndSeal(const OfflineReadableAsset& pdf, const std::filesystem::path& folder) {
  const auto plain = folder / "plain";
  const auto sealed = folder / "sealed";
  {
    // The block ends the file's life before `sealFile` reads the same path.
    const OpenFile file = Files::system().create(plain);
    ChunkCipher::openSealedFile(pdf.file, pdf.account.key, pdf.context, {},
                                [&](ByteView chunk) { file.write(chunk); });
  }
  ChunkCipher::sealFile(plain, sealed, pdf.account.key, pdf.context);
  std::filesystem::remove(plain);
  std::filesystem::remove(sealed);
}

}  // namespace

int main() {
  const TemporaryFolder folder;
  PlayedKeyStore keys;
  MobileAccountCoordinator accounts(keys);
  await(accounts.activateAccount("ada"));
  CaptureWorld world(folder.path(), accounts);
  await(world.publish(findings({"A"}, "first")));
  await(world.attach(judgment("A", pdfOfSize(kSize))), std::chrono::minutes(1));

  // Asked anew in each round, as publishing may have moved the PDF to another revision.
  const auto pdf = [&] {
    return await(world.vault.run([](OfflineVault& vault) {
      const auto capture = captures::findingsOf(kRun);
      return vault.readableAsset(capture, vault.manifest(capture).assets.back().id);
    }));
  };
  Stalls stalls;
  // Numbers the findings, so that no round publishes the same text as the one before.
  int published = 0;
  bench::compare(
      "publishing into a capture with a PDF of 128 MiB, against opening and sealing that PDF", kRounds,
      [&] { await(world.publish(findings({"A"}, std::to_string(++published)))); },
      [&] { await(onWorker([&, now = pdf()] { openAndSeal(now, folder.path()); })); }, 1.3);
  std::printf("the main loop stood still for at most %.0f ms (goal 50)\n",
              std::chrono::duration<double, std::milli>(stalls.longest()).count());
}
