/*
 * Checks that findings and their PDFs are saved as one consistent whole, and stay so when saves
 * overlap, a step on the disk fails, the account ends or the earlier findings are removed. Most
 * tests publish findings, attach PDFs to their sources and read everything back through saved(). A
 * hook before the steps on the disk lets a test strike at a chosen moment. The last tests cover
 * single documents and PDFs, the limits of size, and who may read.
 */
#include "research/scc_capture_store.h"

#include <algorithm>
#include <atomic>
#include <ctime>
#include <future>
#include <random>
#include <thread>

#include "core/update_failure.h"
#include "research/capture_record.h"
#include "research/capture_world.h"
#include "support/hooked_files.h"
#include "vault/vault_fixture.h"

using namespace velmor;
using namespace velmor::test;

namespace fs = std::filesystem;

namespace {

/// What is saved of the findings: their document, and every PDF by the name of its source.
struct Saved {
  Json document;
  std::map<std::string, std::string> pdfs;
  bool operator==(const Saved&) const = default;
};

class SccCaptureStoreTest : public VaultTest {
 protected:
  // The vault is used through run(), on its own thread, and await holds the test until the answer
  // is there.
  ContentManifest manifest() {
    return await(
        world.vault.run([](OfflineVault& opened) { return opened.manifest(captures::findingsOf(kRun)); }));
  }
  // The work refers to id without copying it, which is sound because await does not return before
  // the work is done.
  std::string asset(const std::string& id) {
    return read(await(world.vault.run(
        [&](OfflineVault& opened) { return opened.readableAsset(captures::findingsOf(kRun), id); })));
  }
  /// Reads all of it, and so finds any damage.
  Saved saved() {
    Saved found{parseJson(asset(captures::kDocument)), {}};
    const auto assets = manifest().assets;
    // The revision must follow from the assets, so a manifest that was changed in part is noticed.
    EXPECT_EQ(manifest().resource.revision, captures::revisionOf(assets));
    for (const Json& source : found.document.at("sources")) {
      if (const auto pdf = optionalText(source, "pdfAsset")) found.pdfs[source.at("citation")] = asset(*pdf);
    }
    // The document and the PDFs that its sources name must be all there is: two PDFs make three
    // assets. An asset that no source names would break the sum.
    EXPECT_EQ(found.pdfs.size() + 1, assets.size());
    return found;
  }
  bool nothingInTransit() const { return fs::is_empty(world.transit); }

  static std::string textOf(const std::string& name) { return "(2019) 4 SCC " + name; }

  // Must stand before world, which is built with it and has to be gone before it is.
  HookedFiles disk;
  CaptureWorld world{folder.path(), accounts, disk};
};

}  // namespace

TEST_F(SccCaptureStoreTest, KeepsPdfsThroughLaterFindings) {
  await(world.publish(findings({"A", "B"}, "first")));
  EXPECT_EQ(manifest().resource.surface, "sccCaptureV2");
  EXPECT_EQ(manifest().resource.requiredArtifactCounts,
            (std::map<std::string, std::int64_t>{{"capture", 1}}));
  EXPECT_EQ(saved().document, findings({"A", "B"}, "first"));

  await(world.attach(judgment("A", pdfSaying("old"))));
  await(world.attach(judgment("B", pdfSaying("B"))));
  // A second PDF for the same source takes the place of the first, so "old" must not turn up
  // again.
  await(world.attach(judgment("A", pdfSaying("A"))));
  // These findings no longer contain A, whose PDF is saved, and bring in C, which has none.
  await(world.publish(findings({"B", "C"}, "second")));

  const auto now = saved();
  EXPECT_EQ(now.pdfs, (std::map<std::string, std::string>{{textOf("A"), pdfSaying("A")},
                                                          {textOf("B"), pdfSaying("B")}}));
  const Json& sources = now.document["sources"];
  ASSERT_EQ(sources.size(), 3U);
  // The new sources come first, in their order, and B keeps its PDF. A follows at the end because
  // its PDF would otherwise belong to no source; its title remains, but its paragraphs are
  // emptied.
  EXPECT_EQ(sources[0]["pdfKind"], "original");
  // The id is made from a hash, cut to 57 characters, so that it has 11 + 57 = 68 characters
  // whatever the source is called.
  EXPECT_EQ(sources[0]["pdfAsset"], "pdf-source-" + sha256Hex("B").substr(0, 57));
  EXPECT_EQ(sources[1], source("C"));
  EXPECT_EQ(sources[2]["title"], "A v. State");
  EXPECT_EQ(sources[2]["paragraphs"], Json::array());

  EXPECT_EQ(manifest().resource.requiredArtifactCounts,
            (std::map<std::string, std::int64_t>{{"capture", 1}, {"pdf", 2}}));
  EXPECT_EQ(std::ranges::count(manifest().assets, "(2019) 4 SCC B · B v. State.pdf", &ContentAsset::filename),
            1);
  EXPECT_TRUE(nothingInTransit());
}

TEST_F(SccCaptureStoreTest, RefusesWhatDoesNotBelongTogether) {
  const auto attached = [&](const SCCJudgment& found) { return codeOf([&] { await(world.attach(found)); }); };
  const auto published = [&](const Json& document) {
    return codeOf([&] { await(world.publish(document)); });
  };
  // Nothing has been published yet, so there is no source that the PDF could belong to.
  EXPECT_EQ(attached(judgment("A", pdfSaying("A"))), "NOT_SAVED");
  EXPECT_EQ(published(Json::object()), "CONTENT_CORRUPTED");
  EXPECT_EQ(published({{"sources", {source("A"), "B"}}}), "CONTENT_CORRUPTED");

  EXPECT_EQ(published({{"sources", {source("A")}}, {"runId", kRun}}), "success");
  // Findings of this form can be saved but take no PDFs. Publishing the full form below replaces
  // them, and attaching is possible again.
  EXPECT_EQ(attached(judgment("A", pdfSaying("A"))), "CONTENT_CORRUPTED") << "an older contract";

  EXPECT_EQ(published(findings({"A"}, "first")), "success");
  const auto before = saved();
  EXPECT_EQ(attached(judgment("B", pdfSaying("B"))), "NOT_SAVED");
  auto other = judgment("A", pdfSaying("A"));
  // The source is known, but its citation differs, so the PDF may be of another judgment.
  other.citation += "3";
  EXPECT_EQ(attached(other), "NOT_SAVED");
  // What arrives must be a PDF that can be opened; a web page or a locked PDF is refused.
  EXPECT_EQ(attached(judgment("A", "<!doctype html>")), "CONTENT_CORRUPTED");
  EXPECT_EQ(attached(judgment("A", lockedPdf())), "CONTENT_CORRUPTED");
  // The refusals must leave the document and the PDFs exactly as they were.
  EXPECT_EQ(saved(), before);
  EXPECT_TRUE(nothingInTransit());
}

/// For more rounds: VELMOR_ROUNDS=300 build/test/tests/research-tests --gtest_filter='*OverlapInAnyOrder'
TEST_F(SccCaptureStoreTest, LosesNothingWhenSavesOverlapInAnyOrder) {
  const char* asked = std::getenv("VELMOR_ROUNDS");
  const int rounds = asked ? std::atoi(asked) : 12;
  std::minstd_rand random(static_cast<unsigned>(std::time(nullptr)));
  await(world.publish(findings({"A", "B"}, "start")));
  for (int round = 0; round < rounds; ++round) {
    const std::string mark = std::to_string(round);
    // Set as each publish starts, before it first waits. The findings that were begun last must
    // win, whichever save ends last.
    std::string last;
    const auto publish = [&](const std::string& warning) {
      // The warning is copied, since the parameter of publish is gone by the time the task runs.
      // What is taken by reference lives until the round has awaited its saves.
      return [&, warning]() -> Task<> {
        last = warning;
        co_await world.publish(findings({"A", "B"}, warning));
      };
    };
    const auto attach = [&](const std::string& name) {
      return [&, name]() -> Task<> { co_await world.attach(judgment(name, pdfSaying(name + mark))); };
    };
    // Two publishes compete for the findings while each PDF is attached once, so the expected PDFs
    // do not depend on the order.
    std::vector<std::function<Running<>()>> saves = {
        [&] { return spawn(publish(mark + " one")); }, [&] { return spawn(attach("A")); },
        [&] { return spawn(attach("B")); }, [&] { return spawn(publish(mark + " two")); }};
    std::ranges::shuffle(saves, random);
    std::vector<Running<>> running;
    for (const auto& save : saves) {
      running.push_back(save());
      // Up to 199 turns of the main loop pass before the next save starts, so it meets the earlier
      // ones at varying stages. FALSE keeps a turn from waiting when nothing is ready.
      for (auto turns = random() % 200; turns > 0; --turns) g_main_context_iteration(nullptr, FALSE);
    }
    for (const auto& save : running) ASSERT_NO_THROW(await(save));

    const auto now = saved();
    ASSERT_EQ(now.document["warnings"], Json::array({last}));
    ASSERT_EQ(now.pdfs, (std::map<std::string, std::string>{{textOf("A"), pdfSaying("A" + mark)},
                                                            {textOf("B"), pdfSaying("B" + mark)}}));
    ASSERT_TRUE(nothingInTransit());
  }
}

/// Lets each step on the disk fail once, or ends the account in the middle of it.
TEST_F(SccCaptureStoreTest, KeepsAWholeStateWhicheverStepIsDisturbed) {
  // Called from a step on the disk. It hands the work to the main loop and waits, so the account
  // has ended before the step goes on. On the thread that serves the loop it would wait for
  // itself.
  const auto endAccount = [&] {
    std::promise<void> ended;
    post([&] {
      accounts.deactivate();
      ended.set_value();
    });
    ended.get_future().wait();
  };
  await(world.publish(findings({"A", "B"}, "first")));
  await(world.attach(judgment("A", pdfSaying("A"))));
  for (const bool endsAccount : {true, false}) {
    int disturbed = 0;
    // Round n disturbs step n + 1 of the save. The loop ends when a save has fewer steps than that
    // and left stays above 0: with 12 steps, the round that sets left to 13 ends with 1 and is the
    // last.
    for (std::atomic<int> left = 0; left <= 0; ++disturbed) {
      SCOPED_TRACE(disturbed);
      left = disturbed + 1;
      disk.beforeStep = [&](const auto&) {
        // Counts on below zero after the chosen step, so a save is disturbed once at most.
        if (--left != 0) return;
        if (!endsAccount) throw std::system_error(ENOSPC, std::generic_category());
        endAccount();
      };
      const auto pdf = pdfSaying("B" + std::to_string(disturbed));
      const bool succeeded = attempt([&] { await(world.attach(judgment("B", pdf))); });
      // The checks below use the disk too and must not be disturbed.
      disk.beforeStep = [](const auto&) {};
      EXPECT_TRUE(nothingInTransit());
      // Needed where the account was ended; without it the saved state could not be read.
      signIn("ada");

      const auto now = saved();
      ASSERT_EQ(now.document["warnings"][0], "first");
      ASSERT_EQ(now.pdfs.at(textOf("A")), pdfSaying("A"));
      // A save that reported success must be there in full. After a failure B may be in its
      // earlier state, but saved() has already shown that document and assets fit together.
      if (succeeded) ASSERT_EQ(now.pdfs.at(textOf("B")), pdf);
    }
    // At least ten steps were disturbed, as the last round runs through untouched. This guards
    // against a hook that is hardly ever called.
    EXPECT_GT(disturbed, 10);
  }
}

/// The person removes what was saved, at each step of the next save in turn.
TEST_F(SccCaptureStoreTest, SavesNewFindingsThoughTheEarlierOnesAreRemoved) {
  // Waits until the removal is done, which also keeps alive what the task refers to.
  const auto remove = [&] {
    std::promise<void> removed;
    post([&] {
      spawn([&]() -> Task<> {
        co_await world.vault.run([&](OfflineVault& opened) {
          opened.removeReference(captures::kReference, captures::findingsOf(kRun), account());
        });
        removed.set_value();
      });
    });
    removed.get_future().wait();
  };
  const auto vaultThread = await(world.vault.run([](OfflineVault&) { return std::this_thread::get_id(); }));
  int removals = 0;
  for (std::atomic<int> left = 0; left <= 0; ++removals) {
    SCOPED_TRACE(removals);
    await(world.publish(findings({"A"}, "first")));
    await(world.attach(judgment("A", pdfSaying("A"))));
    left = removals + 1;
    // Removing needs the vault's thread. If a step on that thread waited for it, both would stand
    // still, so such steps are neither counted nor used.
    disk.beforeStep = [&](const auto&) {
      // The vault does one thing at a time.
      if (std::this_thread::get_id() != vaultThread && --left == 0) remove();
    };
    await(world.publish(findings({"B"}, "second")));
    disk.beforeStep = [](const auto&) {};
    // Once the earlier findings are gone, nothing of A may return, not even its PDF. In the last
    // round nothing was removed and A's PDF is rightly kept, so that round is not compared.
    if (left <= 0) EXPECT_EQ(saved(), (Saved{findings({"B"}, "second"), {}}));
    EXPECT_TRUE(nothingInTransit());
  }
  EXPECT_GT(removals, 5);
}

TEST_F(SccCaptureStoreTest, SavesSingleDocumentsAndPdfs) {
  const std::string title(300, 't');
  const auto kept = await(
      world.store.saveAutomationCapture({{{"b", 1}, {"a", 2}}, title}, "scc-job-1", "sccJobV2", account()));
  const auto& resource = kept.manifest.resource;
  // A title is cut to 240 characters.
  EXPECT_EQ(resource.title, title.substr(0, 240));
  // The revision is the hash of the JSON text, whose keys are sorted, so the order in which they
  // were given does not matter.
  EXPECT_EQ(resource.revision, sha256Hex(R"({"a":2,"b":1})"));
  EXPECT_EQ(await(world.store.readCapture(resource, account())), Json({{"b", 1}, {"a", 2}}));
  await(world.store.saveAutomationCapture({{{"a", 3}}, title}, "scc-job-1", "sccJobV2", account()));
  // The same id was saved again, and the resource from the first save now leads to the new
  // document.
  EXPECT_EQ(await(world.store.readCapture(resource, account())), Json({{"a", 3}}));

  const auto file = folder.write("judgment.pdf", pdfSaying("A"));
  const auto pdf = await(world.store.savePDF(file, "A", account())).manifest;
  // Every saved PDF gets an id of its own, even for the same file and name.
  EXPECT_NE(pdf.resource.id, await(world.store.savePDF(file, "A", account())).manifest.resource.id);
  EXPECT_EQ(pdf.assets.front().mimeType, "application/pdf");
  EXPECT_THROW(await(world.store.readCapture(pdf.resource, account())), Json::exception);
  // Saving must leave the person's own file in place.
  EXPECT_TRUE(fs::exists(file));
  // One byte more than 128 MiB, the smallest size that is too large.
  fs::resize_file(file, 134'217'729);
  EXPECT_THROW(await(world.store.savePDF(file, "A", account())), UpdateFailure);
  EXPECT_TRUE(nothingInTransit());
}

TEST_F(SccCaptureStoreTest, LimitsDocuments) {
  const auto save = [&](std::size_t length) {
    return codeOf([&] {
      await(world.store.saveAutomationCapture({{{"a", std::string(length, 'x')}}, "t"}, "1", {}, account()));
    });
  };
  // The limit of 16 MiB holds for the whole JSON text. Its frame takes 8 bytes, so 16,777,208
  // letters still fit and one more does not.
  const auto frame = std::string(R"({"a":""})").size();
  EXPECT_EQ(save(16'777'216 - frame), "success");
  EXPECT_EQ(save(16'777'217 - frame), "STORAGE_CAPACITY");
  EXPECT_TRUE(nothingInTransit());
}

TEST_F(SccCaptureStoreTest, ReadsOnlyWhatItsOwnerSavedWhole) {
  // Saves through the intake directly, which allows a manifest without a digest and a document
  // that is no object.
  const auto capture = [&](const char* id, const std::string& text, std::optional<std::string> digest) {
    const auto file = folder.write("document", text);
    auto asset = captures::assetFor(file, "capture", "capture", "application/json", "t");
    asset.sha256 = std::move(digest);
    const auto manifest = captures::manifestOf(account(), {id, "t", {}, "1"}, {asset});
    await(VaultIntake(world.vault, accounts).saveLocalCapture(manifest, {{"capture", file}}, account()));
    return codeOf([&] { await(world.store.readCapture(manifest.resource, account())); });
  };
  EXPECT_EQ(capture("1", "{}", sha256Hex("{}")), "success");
  // Without a digest the content cannot be checked, so it counts as damaged.
  EXPECT_EQ(capture("2", "{}", std::nullopt), "CONTENT_CORRUPTED");
  EXPECT_EQ(capture("3", "[]", sha256Hex("[]")), "CONTENT_CORRUPTED");
  // Kept from before the change, to ask in Ada's name while Bob is signed in. That is told apart
  // from Bob's own request, which finds nothing saved.
  const auto ada = account();
  signIn("bob");
  EXPECT_EQ(codeOf([&] { await(world.store.readCapture(captures::findingsOf("1"), ada)); }),
            "ACCOUNT_CHANGED");
  EXPECT_EQ(codeOf([&] { await(world.store.readCapture(captures::findingsOf("1"), account())); }),
            "NOT_SAVED");
}
