/*
 * Reads a web build into memory, comparing each listed file with its size and hash, and answers
 * requests from there. `verify` reads the list, has the files checked on several workers, tests
 * compatibility, and only then creates the build. `file` and `serve` look only at the map in
 * memory, so later changes on disk do not reach them.
 */
#include "updates/web_build.h"

#include <algorithm>
#include <atomic>
#include <functional>
#include <set>
#include <thread>

#include "core/desktop_policy.h"
#include "core/offline_error.h"
#include "core/record_json.h"
#include "core/spawn.h"
#include "core/update_failure.h"
#include "core/update_path.h"
#include "core/worker.h"
#include "platform/crypto.h"
#include "platform/files.h"
#include "updates/mime_type.h"
#include "updates/update_limits.h"
#include "updates/update_records.h"
#include "updates/web_compatibility.h"

namespace velmor {
namespace {

constexpr auto kList = "velmor-files.json";
constexpr auto kIndex = "index.html";

void require(bool holds, UpdateFailure::Kind otherwise) {
  if (!holds) throw UpdateFailure(otherwise);
}

/// The files that the build's list names, each under a safe path that no other entry shares.
std::vector<UpdateFile> filesIn(const Bytes& text) {
  const Json list = parseJson(textOf(text));
  const Json& entries = list.at("files");
  // `at` throws for a missing key, which `verify` reports as `incomplete`, like a failure of this
  // check.
  require(list.at("version") == 1 && entries.is_array() && !entries.empty() &&
              entries.size() <= UpdateLimits::kMaximumFileCount,
          UpdateFailure::Kind::incomplete);

  std::vector<UpdateFile> files;
  std::set<std::string> keys;
  for (const Json& entry : entries) {
    files.push_back(fromJson<UpdateFile>(entry));
    UpdatePath::validate(files.back().path);
    // Compares keys instead of the paths themselves, so two spellings with the same key are
    // refused as well.
    require(keys.insert(UpdatePath::comparisonKey(files.back().path)).second,
            UpdateFailure::Kind::unsafePath);
  }
  // `serve` falls back on this file for routes.
  require(std::ranges::count(files, kIndex, &UpdateFile::path) == 1, UpdateFailure::Kind::incomplete);
  return files;
}

Bytes checkedFile(const std::filesystem::path& root, const UpdateFile& listed) {
  // Resolves links, so that one leading outside shows: with the root /a/web, a link to /a/other
  // gives "../other" and is refused. The root must be canonical itself, which `verify` sees to.
  const auto file = canonical(root / listed.path);
  require(*file.lexically_relative(root).begin() != ".." &&
              static_cast<std::int64_t>(file_size(file)) == listed.sizeBytes,
          UpdateFailure::Kind::corruptArchive);
  auto contents = readFile(file, UpdateLimits::kMaximumFileBytes);
  require(hex(sha256(contents)) == listed.sha256, UpdateFailure::Kind::corruptArchive);
  return contents;
}

/// The files that all cores check together.
struct Unchecked {
  std::filesystem::path root;
  std::vector<UpdateFile> files;
  // Sized once from `files`, which must stay declared before it. Each worker then writes only to
  // elements of its own, so no lock is needed.
  std::vector<Bytes> contents{files.size()};
  std::atomic<std::size_t> next = 0;

  void check() {
    // The counter gives each index to one worker. With 3 files, indices 0 to 2 are taken once
    // each, and whoever gets 3 or more stops.
    for (auto i = next++; i < files.size(); i = next++) contents[i] = checkedFile(root, files[i]);
  }
};

/// What each file holds, by its path.
Task<std::map<std::string, Bytes>> checkedFiles(std::filesystem::path root, std::vector<UpdateFile> files) {
  // A large file taken last would keep one core busy while the others rest.
  std::ranges::sort(files, std::greater(), &UpdateFile::sizeBytes);
  // Shared with the workers: if one fails and this coroutine ends early, the others still have
  // their data.
  const auto unchecked = std::make_shared<Unchecked>(std::move(root), std::move(files));
  std::vector<Running<>> cores;
  // `hardware_concurrency` may give 0 where the number is unknown; one worker is started even
  // then.
  for (unsigned i = 0; i < std::max(1U, std::thread::hardware_concurrency()); ++i) {
    cores.push_back(
        spawn([unchecked]() -> Task<> { co_await onWorker([unchecked] { unchecked->check(); }); }));
  }
  // All must have ended before the contents are moved out below. A failed check is thrown again
  // here.
  for (const auto& core : cores) co_await core;

  std::map<std::string, Bytes> checked;
  for (std::size_t i = 0; i < unchecked->files.size(); ++i) {
    checked.emplace(unchecked->files[i].path, std::move(unchecked->contents[i]));
  }
  co_return checked;
}

}  // namespace

std::vector<std::pair<std::string, std::string>> WebFile::headers() const {
  return {{"Content-Type", mimeType},
          {"Content-Length", std::to_string(length)},
          {"Cache-Control", "no-store"},
          {"X-Content-Type-Options", "nosniff"}};
}

Task<std::shared_ptr<const WebBuild>> WebBuild::verify(std::filesystem::path root) {
  try {
    root = canonical(root);
    const auto list =
        co_await onWorker([root] { return readFile(root / kList, UpdateLimits::kMaximumFileBytes); });
    auto files = co_await checkedFiles(root, co_await onWorker([list] { return filesIn(list); }));
    co_await onWorker([root] { NativeWebCompatibility::validate(root); });
    // Adds the list from the bytes that the files were checked against, without reading it again.
    files.emplace(kList, list);
    co_return std::shared_ptr<const WebBuild>(new WebBuild(std::move(files)));
  } catch (const UpdateFailure&) {
    throw;
  } catch (const Cancelled&) {
    throw;
  } catch (const std::exception&) {
    throw UpdateFailure(UpdateFailure::Kind::incomplete);
  }
}

// The reference is valid only as long as this build.
const Bytes& WebBuild::file(const std::string& path) const {
  const auto found = files_.find(path);
  if (found == files_.end()) throw UpdateFailure(UpdateFailure::Kind::incomplete);
  return found->second;
}

WebFile WebBuild::serve(std::string_view method, std::string_view url) const {
  const auto address = Url::parse(url);
  if (method != "GET" || !address) throw OfflineError::unauthorized();
  const auto path = DesktopPolicy::assetPath(*address);
  // A path such as "matters/12" that names no file is taken for a route of the page and gets the
  // index. A missing "app.js" or "assets/logo" is refused instead.
  const bool mayBeRoute = path.find('.') == std::string::npos && !path.starts_with("assets/");
  const auto file = files_.find(mayBeRoute && !files_.contains(path) ? kIndex : path);
  if (file == files_.end()) throw OfflineError::unauthorized();

  const auto& contents = file->second;
  // The stream gets a copy of its own, released with `g_free`, so it may outlive this build.
  auto* stream = g_memory_input_stream_new_from_data(g_memdup2(contents.data(), contents.size()),
                                                     static_cast<gssize>(contents.size()), g_free);
  // The type follows the file that was found, so a route is served with the type of the index.
  return {
      .mimeType = mimeType(file->first), .length = contents.size(), .body = Ref<GInputStream>::adopt(stream)};
}

}  // namespace velmor
