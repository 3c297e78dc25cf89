#include "updates/update_archive.h"

#include <gtest/gtest.h>

#include "core/task.h"
#include "core/update_failure.h"
#include "support/hooked_files.h"
#include "support/temporary_folder.h"
#include "updates/signed_release.h"

using namespace velmor;
using namespace velmor::test;

namespace {

using Kind = UpdateFailure::Kind;
using Members = std::vector<Member>;

class Archives : public testing::Test {
 protected:
  /// What verification comes to; none when the files are there.
  std::optional<Kind> verify(const std::string& archive, UpdateTarget offered) {
    signArchive(offered, archive, key);
    return failureOf([&] { extract(folder.write("web.zip", archive), offered); });
  }
  void extract(const std::filesystem::path& archive, const UpdateTarget& offered,
               Files& files = Files::system(), const std::stop_token& stop = {}) {
    UpdateArchive::verifyAndExtract(archive, out, offered, key.pem, {}, stop, files);
  }
  template <class Step>
  static std::optional<Kind> failureOf(Step step) {
    try {
      step();
      return std::nullopt;
    } catch (const UpdateFailure& failure) {
      return failure.kind();
    }
  }

  const SigningKey key;
  const TemporaryFolder folder;
  const std::filesystem::path out = folder.path() / "verified";
  const Members honest = smallBuild();
  const UpdateTarget target = targetFor(honest);
};

struct Hostile {
  const char* what;
  std::function<std::string(Members)> pack;
  Kind kind = Kind::corruptArchive;
};

template <class Change>
std::function<std::string(Members)> with(Change change) {
  return [change](Members members) {
    change(members);
    return zip(members);
  };
}

const std::vector<Hostile> kHostile = {
    {"leads out of the folder", with([](Members& m) { m[0].name = "../index.html"; })},
    {"is a link", with([](Members& m) { m[0].attributes = 0120777U << 16; })},
    {"is a folder", with([](Members& m) { m[0].attributes = 0040755U << 16; })},
    {"holds a file twice", with([](Members& m) { m[1] = m[0]; })},
    {"lacks a file", with([](Members& m) { m.pop_back(); })},
    {"has one file too many", with([](Members& m) { m.push_back({.name = "evil.js"}); })},
    {"has a name in another encoding", with([](Members& m) { m[0].name = "ind\xE9x.html"; })},
    {"names a file differently in front of it", with([](Members& m) { m[0].localName = "indez.html"; })},
    {"is encrypted", with([](Members& m) { m[0].flags = 1; })},
    {"tells sizes afterwards", with([](Members& m) { m[0].flags = 8; })},
    {"has 64-bit sizes", with([](Members& m) { m[0].extra = little(1, 2) + little(8, 2) + little(15, 8); })},
    {"says something about a file", with([](Members& m) { m[0].comment = "hello"; })},
    {"has a gap in front", with([](Members& m) { m[0].before = "x"; })},
    {"has a gap between files", with([](Members& m) { m[2].before = "x"; })},
    {"hides bytes behind a compressed file", with([](Members& m) { m[0].behind = "hidden"; })},
    {"grows beyond its size", with([](Members& m) {
       m[0].recordedSize = m[0].contents.size();
       m[0].contents.assign(40'000'000, '\0');
     })},
    {"shrinks below its size", with([](Members& m) {
       m[0].recordedSize = m[0].contents.size();
       m[0].contents = "<";
     })},
    {"has other contents of the same size", with([](Members& m) { m[0].contents[0] = '>'; })},
    {"has a spare byte in its directory", [](const Members& m) { return zip(m, "x"); }, Kind::incomplete},
    {"has a comment", [](const Members& m) { return zip(m, "", "hello"); }},
    {"goes on behind its end", [](const Members& m) { return zip(m) + "x"; }},
    {"is nothing", [](const Members&) { return std::string("x"); }},
};

}  // namespace

TEST_F(Archives, GiveExactlyTheSignedFiles) {
  auto shuffled = honest;
  std::ranges::reverse(shuffled);
  ASSERT_EQ(verify(zip(shuffled), target), std::nullopt);
  EXPECT_NO_THROW(UpdateArchive::verifyTree(out, target, false));
  EXPECT_EQ(verify(zip(honest), target), Kind::unsafePath) << "the folder is there already";
  EXPECT_NO_THROW(UpdateArchive::verifyTree(out, target, false));
}

TEST_F(Archives, AreRefusedWhenHostileThoughSigned) {
  for (const Hostile& hostile : kHostile) {
    EXPECT_EQ(verify(hostile.pack(honest), target), hostile.kind) << hostile.what;
    EXPECT_FALSE(exists(out)) << hostile.what;
  }
}

TEST_F(Archives, AreRefusedWhenFilesShareBytes) {
  auto members = honest;
  // The second file lies inside the first, which is stored as it is.
  members[0].deflated = false;
  members[0].contents = pack(members[1], 0).local;
  members[1].offset = pack(members[0], 0).local.size() - members[0].contents.size();
  EXPECT_EQ(verify(zip(members), targetFor(members)), Kind::corruptArchive);
}

TEST_F(Archives, AreRefusedWhenNotAsSigned) {
  auto signedTarget = target;
  const auto archive = zip(honest);
  signArchive(signedTarget, archive, key);
  auto changed = archive;
  changed[100] ^= 1;
  EXPECT_EQ(failureOf([&] { extract(folder.write("a.zip", changed), signedTarget); }), Kind::corruptArchive);
  signArchive(signedTarget, archive, SigningKey());
  EXPECT_EQ(failureOf([&] { extract(folder.write("a.zip", archive), signedTarget); }), Kind::signature);
}

TEST_F(Archives, LeaveNothingBehindWhenTheDiskOrThePersonStopsThem) {
  auto signedTarget = target;
  const auto archive = zip(honest);
  signArchive(signedTarget, archive, key);
  const auto file = folder.write("web.zip", archive);
  int left = 5;
  HookedFiles full;
  full.beforeStep = [&](const auto&) {
    if (left-- == 0) throw std::system_error(std::make_error_code(std::errc::no_space_on_device));
  };
  EXPECT_THROW(extract(file, signedTarget, full), std::system_error);
  EXPECT_FALSE(exists(out));

  std::stop_source stop;
  stop.request_stop();
  EXPECT_THROW(extract(file, signedTarget, Files::system(), stop.get_token()), Cancelled);
  EXPECT_FALSE(exists(out));
}

TEST_F(Archives, TreesAreCheckedAgain) {
  const auto kept = zip(honest);
  const std::vector<std::pair<std::function<void()>, Kind>> changes = {
      {[&] { folder.write("verified/.hidden", ""); }, Kind::incomplete},
      {[&] { folder.write("verified/velmor-native-receipt.json", "{}"); }, Kind::incomplete},
      {[&] { remove(out / "index.html"); }, Kind::incomplete},
      {[&] { folder.write("verified/index.html", "<!doctype htmL>"); }, Kind::corruptArchive},
      {[&] { create_directory(out / "empty"); }, Kind::unsafePath},
      {[&] { create_symlink("index.html", out / "link"); }, Kind::unsafePath},
  };
  for (const auto& [change, kind] : changes) {
    remove_all(out);
    ASSERT_EQ(verify(kept, target), std::nullopt);
    change();
    EXPECT_EQ(failureOf([&] { UpdateArchive::verifyTree(out, target, false); }), kind);
  }
  remove_all(out);
  ASSERT_EQ(verify(kept, target), std::nullopt);
  folder.write("verified/velmor-native-receipt.json", "{}");
  EXPECT_NO_THROW(UpdateArchive::verifyTree(out, target, true));
}
