#include "offline/manifest_leases.h"

#include <gtest/gtest.h>

#include "support/played_clock.h"

using namespace velmor;
using namespace velmor::test;
using namespace std::chrono_literals;

namespace {

class Leases : public testing::Test {
 protected:
  /// One whose estimated size is `bytes`, if given.
  void record(const std::string& id, std::size_t bytes = 0, const std::string& generation = "1") {
    auto manifest = std::make_shared<ContentManifest>();
    manifest->resource = {.kind = "judgment", .id = id, .revision = "r1"};
    if (bytes > 0) manifest->assets = {{.id = std::string(bytes - 1024 - 256, 'x')}};
    leases.record(manifest, generation);
    clock.turn(1s);
  }
  /// The ids, of those given, that have a lease.
  std::string held(const std::string& ids, const std::string& generation = "1") const {
    std::string found;
    for (const char id : ids) {
      if (leases.find({.kind = "judgment", .id = std::string(1, id)}, generation)) found += id;
    }
    return found;
  }

  PlayedClock clock;
  ManifestLeases leases{clock};
};

}  // namespace

TEST_F(Leases, LastAMinuteForOneAccountAndRevision) {
  record("a");
  EXPECT_EQ(held("ab"), "a");
  EXPECT_EQ(held("a", "2"), "");
  EXPECT_TRUE(leases.find({.kind = "judgment", .id = "a", .revision = "r1"}, "1"));
  EXPECT_FALSE(leases.find({.kind = "judgment", .id = "a", .revision = "r2"}, "1"));
  clock.turn(58s);
  EXPECT_EQ(held("a"), "a");
  clock.turn(1s);
  EXPECT_EQ(held("a"), "");
}

TEST_F(Leases, AreFewAndSmall) {
  for (const auto* id : {"a", "b", "c", "d", "e", "f", "g", "h", "i"}) record(id);
  EXPECT_EQ(held("abcdefghi"), "bcdefghi");

  leases.keepOnly({});
  for (const auto* id : {"a", "b", "c", "d"}) record(id, 6'000'000);
  EXPECT_EQ(held("abcd"), "cd");
  record("e", 16'777'217);
  EXPECT_EQ(held("cde"), "cd");
  record("e", 16'777'216);
  EXPECT_EQ(held("cde"), "e");
}
