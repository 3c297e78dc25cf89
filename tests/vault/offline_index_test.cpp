/*
 * Pins down the JSON of the index and of a single job: which fields appear, how dates are written
 * and what is refused on reading. The index is written with dates as seconds, the job for the page
 * with dates as ISO text. Comparing whole texts makes a renamed, added or reordered field show up.
 */
#include "vault/offline_index.h"

#include <gtest/gtest.h>

#include "core/dates.h"
#include "core/record_json.h"
#include "places.h"
#include "platform/files.h"

using namespace velmor;

namespace {

// One minute after the start of 2001, from which the seconds are counted, so it is stored as 60.
const Clock::Date kOneMinute = *isoDate("2001-01-01T00:01:00Z");

}  // namespace

TEST(OfflineIndex, StartsWithItsFourRequiredTables) {
  constexpr auto kText = R"({"version":1,"budget":1073741824,"resources":{},"jobs":{}})";
  EXPECT_EQ(jsonText(OfflineIndex{}, DateForm::seconds), kText);
  // A missing optional table reads as no value, whereas the missing "jobs" below is an error.
  EXPECT_EQ(fromJson<OfflineIndex>(Json::parse(kText)).groups, std::nullopt);
  EXPECT_THROW(fromJson<OfflineIndex>(Json::parse(R"({"version":1,"budget":1,"resources":{}})")),
               Json::exception);
}

/// The file is never changed to suit the program: whoever has a vault has such an index.
TEST(OfflineIndex, ReadsWhatIsStoredSinceTheFirstVersion) {
  const Bytes stored = readFile(VELMOR_SOURCE "/tests/fuzz/vault_index.json", 65'536);
  const auto index = fromJson<OfflineIndex>(parseJson(textOf(stored)));
  EXPECT_EQ(index.resources.at("r").manifest.resource.id, "J1");
  EXPECT_EQ(index.jobs.at("j").state, OfflineJob::State::interrupted);
  EXPECT_EQ(index.cachedAssets->at("c").file, "cache/c");
  EXPECT_EQ(index.groups->at("g").excluded.front().reason, "r");
}

TEST(OfflineIndex, ReadsBackWhatItWrote) {
  OfflineIndex index;
  const ContentResource resource{.kind = "judgment", .id = "J1", .requiredArtifactCounts = {{{"page", 1}}}};
  index.resources["r"] = {.manifest = {.ownerId = "ada", .resource = resource, .assets = {{.id = "1"}}},
                          .directory = "resources/r/1",
                          .references = {"manual:scc"},
                          .savedAt = kOneMinute,
                          .accessedAt = kOneMinute,
                          .subscribed = false};
  index.jobs["j"] = {
      .id = "j", .resource = resource, .state = OfflineJob::State::paused, .updatedAt = kOneMinute};
  index.cachedAssets.emplace()["c"] = {.asset = {.id = "response"}, .accessedAt = kOneMinute};
  index.groups.emplace()["g"] = {.id = "g", .excluded = {{"x", "Title", "why"}}, .updatedAt = kOneMinute};
  const std::string text = jsonText(index, DateForm::seconds);
  const Json json = parseJson(text);
  // Compares text with text, so a field lost in reading shows up as soon as it is written again.
  EXPECT_EQ(jsonText(fromJson<OfflineIndex>(json), DateForm::seconds), text);
  EXPECT_EQ(json["jobs"]["j"]["updatedAt"], 60);
  // A false value is written out and not left away like an absent one.
  EXPECT_EQ(json["resources"]["r"]["subscribed"], false);

  Json changed = json;
  // States are matched by exact spelling; an unknown one must fail and not turn into a default.
  changed["jobs"]["j"]["state"] = "Paused";
  EXPECT_THROW(fromJson<OfflineIndex>(changed), Json::exception);
}

TEST(OfflineJob, GivesThePageWhatItKnows) {
  const OfflineJob job{.id = "1", .resource = {.kind = "judgment", .id = "J1"}, .updatedAt = kOneMinute};
  // Fields at their defaults are given too, while optional ones without a value, such as the
  // error, are left out.
  EXPECT_EQ(encodeJSONObject(job), Json::parse(R"({
    "id": "1", "resource": {"kind": "judgment", "id": "J1"}, "reference": "", "cached": false,
    "state": "queued", "completedAssets": 0, "totalAssets": 0, "completedBytes": 0, "totalBytes": 0,
    "updatedAt": "2001-01-01T00:01:00Z"})"));
}
