/*
 * Verifies a web build against its file list and serves pages from the result. The fixture works
 * on a copy of the shipped build and keeps the list in memory; verify() writes that list to disk
 * and then has the folder checked. Tests damage the files, the list or both and compare the name
 * of the failure. The later ones change the folder after verification and request files through
 * the build they already hold.
 */
#include "updates/web_build.h"

#include <gtest/gtest.h>

#include "core/json.h"
#include "core/update_failure.h"
#include "platform/crypto.h"
#include "platform/files.h"
#include "platform/resources.h"
#include "support/loop.h"
#include "support/temporary_folder.h"

using namespace velmor;
using namespace velmor::test;

namespace {

/// A copy of the web build that ships with the program, for the test to spoil.
class WebBuildTest : public testing::Test {
 protected:
  const TemporaryFolder folder;
  const std::filesystem::path web = folder.path() / "Web";
  // The working copy of the list. Changes reach the disk only through verify(), which overwrites
  // velmor-files.json each time.
  Json list;

  WebBuildTest() {
    copy(resource("Web"), web, std::filesystem::copy_options::recursive);
    list = parseJson(textOf(readFile(web / "velmor-files.json", 1'000'000)));
  }

  // Changes the file alone, so a listed file no longer matches its digest. enlist() does the
  // opposite, and add() does both and keeps the build sound.
  void write(const std::string& path, std::string_view contents) { folder.write("Web/" + path, contents); }
  void enlist(const std::string& path, const std::string& contents) {
    list["files"].push_back(
        {{"path", path}, {"sha256", sha256Hex(contents)}, {"sizeBytes", contents.size()}});
  }
  void add(const std::string& path, const std::string& contents) {
    write(path, contents);
    enlist(path, contents);
  }
  // Gives a reference into the list, so that assigning to it edits the entry. The path must be
  // listed, because the search result is used without a check.
  Json& entry(const std::string& path) {
    return *std::ranges::find_if(list["files"], [&](const Json& file) { return file["path"] == path; });
  }

  std::shared_ptr<const WebBuild> verify() {
    write("velmor-files.json", list.dump());
    return await(WebBuild::verify(web));
  }
  /// The name of the failure, or empty when the build is sound.
  std::string fault() {
    // Any exception other than UpdateFailure is left to fail the test.
    try {
      verify();
      return "";
    } catch (const UpdateFailure& failure) {
      return std::string(failure.name());
    }
  }
};

std::string bodyOf(const WebFile& file) {
  // Room for one byte more than the declared length. A body that is too long then shows up in the
  // text instead of being cut to fit, and the resize below exposes one that is too short.
  std::string text(file.length + 1, '\0');
  gsize size = 0;
  g_input_stream_read_all(file.body.get(), text.data(), text.size(), &size, nullptr, nullptr);
  text.resize(size);
  return text;
}

}  // namespace

TEST_F(WebBuildTest, TheBuildInsideTheApplicationIsSound) { EXPECT_EQ(fault(), ""); }

TEST_F(WebBuildTest, OneChangedByteIsFoundAndForgivenOnceRestored) {
  auto script = readFile(web / "assets/app.js", 1'000'000);
  // Flips the lowest bit and leaves the size alone, so only the digest can tell. The same
  // operation again restores the byte.
  script[100] ^= 1;
  write("assets/app.js", textOf(script));
  EXPECT_EQ(fault(), "corruptArchive");
  script[100] ^= 1;
  write("assets/app.js", textOf(script));
  EXPECT_EQ(fault(), "");
}

TEST_F(WebBuildTest, EveryFileIsCheckedHoweverMany) {
  for (int i = 0; i < 500; ++i) add("many/" + std::to_string(i), std::to_string(i));
  EXPECT_EQ(fault(), "");
  // The last file added gets other contents of the same length, so neither checking only the first
  // files nor comparing sizes would find it.
  write("many/499", "498");
  EXPECT_EQ(fault(), "corruptArchive");
}

TEST_F(WebBuildTest, RefusesAnUnsafeOrIncompleteList) {
  const auto sound = list;
  const struct {
    const char* what;
    std::function<void()> spoil;
    const char* fault;
  } cases[] = {
      {"another version", [&] { list["version"] = 2; }, "incomplete"},
      {"no files", [&] { list["files"] = Json::array(); }, "incomplete"},
      {"no list", [&] { list = nullptr; }, "incomplete"},
      {"too many",
       [&] {
         for (int i = 0; i < 4'096; ++i) enlist(std::to_string(i), "");
       },
       "incomplete"},
      {"a missing file", [&] { enlist("missing.js", ""); }, "incomplete"},
      {"another size", [&] { entry("index.html")["sizeBytes"] = 1; }, "corruptArchive"},
      {"a path out of the build", [&] { entry("index.html")["path"] = "../index.html"; }, "unsafePath"},
      {"one name twice", [&] { add("Index.html", ""); }, "unsafePath"},
      {"an adapter that its record does not name",
       [&] {
         // The old entry is replaced, so the new file agrees with the list in size and digest.
         // What remains wrong is the digest in the build record, hence "incompatible" and not
         // "corruptArchive".
         std::erase_if(list["files"].get_ref<Json::array_t&>(),
                       [](const Json& file) { return file["path"] == "native-automation/scc-adapter.js"; });
         add("native-automation/scc-adapter.js", "other");
       },
       "incompatible"},
  };
  for (const auto& [what, spoil, expected] : cases) {
    // This restores the list but not the files on disk. The adapter case overwrites a shipped
    // file, so it has to stay last.
    list = sound;
    spoil();
    EXPECT_EQ(fault(), expected) << what;
  }
}

TEST_F(WebBuildTest, TheFirstPageMustBeNamedExactly) {
  // The file and its entry are renamed together and still agree; what is missing is the exact name
  // index.html.
  rename(web / "index.html", web / "Index.html");
  entry("index.html")["path"] = "Index.html";
  EXPECT_EQ(fault(), "incomplete");
}

TEST_F(WebBuildTest, RefusesALinkThatLeavesTheBuild) {
  folder.write("outside.js", "x");
  // The target holds just what the entry promises, so size and digest would match. The refusal is
  // about where the link leads.
  create_symlink("../outside.js", web / "linked.js");
  enlist("linked.js", "x");
  EXPECT_EQ(fault(), "corruptArchive");
}

TEST_F(WebBuildTest, ServesFilesAndRoutes) {
  // The extension is in capitals to show that the type is found regardless of case.
  add("assets/font.WOFF2", "font");
  add("LICENSE", "text");
  const auto build = verify();
  const auto expect = [&](const std::string& path, std::string_view type, std::string_view start) {
    const auto file = build->serve("GET", "capacitor://localhost" + path);
    EXPECT_EQ(file.mimeType, type) << path;
    EXPECT_TRUE(bodyOf(file).starts_with(start)) << path;
  };
  expect("/", "text/html", "<!doctype html>");
  // A path that names no file is a route of the application and gets the first page; the query
  // plays no part. LICENSE below has no extension either, but it is listed and is served as
  // itself.
  expect("/ask?id=1", "text/html", "<!doctype html>");
  expect("/research/scc/abc", "text/html", "<!doctype html>");
  expect("/assets/app.js", "text/javascript", "import");
  expect("/assets/style.css", "text/css", ":root");
  expect("/assets/font.WOFF2", "font/woff2", "font");
  expect("/velmor-files.json", "application/json", "{");
  expect("/LICENSE", "application/octet-stream", "text");
}

TEST_F(WebBuildTest, ServesWhatWasCheckedWhateverLiesThereSince) {
  add("assets/page.js", "checked");
  const auto build = verify();
  // Same length as "checked", so only the contents can show which version was served.
  write("assets/page.js", "another");
  // A file that appears after verification does not take over the route of the same name.
  write("ask", "planted");
  EXPECT_EQ(bodyOf(build->serve("GET", "capacitor://localhost/assets/page.js")), "checked");
  EXPECT_TRUE(bodyOf(build->serve("GET", "capacitor://localhost/ask")).starts_with("<!doctype html>"));
}

TEST_F(WebBuildTest, AnswersWithExactlyTheseHeaders) {
  const auto length = std::to_string(file_size(web / "assets/app.js"));
  using Headers = std::vector<std::pair<std::string, std::string>>;
  // Compares the whole list, so an additional header or another order fails as well.
  EXPECT_EQ(verify()->serve("GET", "capacitor://localhost/assets/app.js").headers(),
            (Headers{{"Content-Type", "text/javascript"},
                     {"Content-Length", length},
                     {"Cache-Control", "no-store"},
                     {"X-Content-Type-Options", "nosniff"}}));
}

TEST_F(WebBuildTest, RefusesEverythingElse) {
  const auto build = verify();
  // These files arrive after verification and are unknown to the build, although they exist on
  // disk.
  write("unlisted.js", "");
  folder.write("outside.js", "x");
  create_symlink("../outside.js", web / "linked.js");

  // /assets/chunk has no extension, yet it does not fall back to the first page as /ask does. The
  // last two hide the dots and a backslash behind percent encoding.
  for (const char* path : {"/missing.js", "/assets/chunk", "/unlisted.js", "/linked.js", "/../outside.js",
                           "/%2e%2e/outside.js", "/assets%5Capp.js"}) {
    EXPECT_ANY_THROW(build->serve("GET", std::string("capacitor://localhost") + path)) << path;
  }
  EXPECT_ANY_THROW(build->serve("POST", "capacitor://localhost/"));
  EXPECT_ANY_THROW(build->serve("HEAD", "capacitor://localhost/"));
  // Scheme and host must both fit: this address has the wrong host, the next one the wrong scheme.
  EXPECT_ANY_THROW(build->serve("GET", "capacitor://other/"));
  EXPECT_ANY_THROW(build->serve("GET", "https://localhost/"));
}
