#include "updates/web_build.h"

#include <algorithm>
#include <atomic>
#include <functional>
#include <thread>

#include "core/desktop_policy.h"
#include "core/offline_error.h"
#include "core/record_json.h"
#include "core/spawn.h"
#include "core/update_failure.h"
#include "core/update_path.h"
#include "core/worker.h"
#include "platform/files.h"
#include "platform/gio.h"
#include "updates/mime_type.h"
#include "updates/update_crypto.h"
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
std::vector<UpdateFile> readList(const std::filesystem::path& root) {
  const Json list = parseJson(textOf(readFile(root / kList, UpdateLimits::kMaximumFileBytes)));
  const Json& entries = list.at("files");
  require(list.at("version") == 1 && entries.is_array() && !entries.empty() &&
              entries.size() <= UpdateLimits::kMaximumFileCount,
          UpdateFailure::Kind::incomplete);

  std::vector<UpdateFile> files;
  std::set<std::string> keys;
  for (const Json& entry : entries) {
    files.push_back(fromJson<UpdateFile>(entry));
    UpdatePath::validate(files.back().path);
    require(keys.insert(UpdatePath::comparisonKey(files.back().path)).second,
            UpdateFailure::Kind::unsafePath);
  }
  require(std::ranges::count(files, kIndex, &UpdateFile::path) == 1, UpdateFailure::Kind::incomplete);
  return files;
}

void checkFile(const std::filesystem::path& root, const UpdateFile& listed) {
  const auto file = canonical(root / listed.path);
  require(*file.lexically_relative(root).begin() != ".." &&
              static_cast<std::int64_t>(file_size(file)) == listed.sizeBytes &&
              hex(UpdateCrypto::sha256(file, UpdateLimits::kMaximumFileBytes)) == listed.sha256,
          UpdateFailure::Kind::corruptArchive);
}

/// The files still to be checked, shared by all cores.
struct Unchecked {
  std::filesystem::path root;
  std::vector<UpdateFile> files;
  std::atomic<std::size_t> next = 0;

  void check() {
    for (auto i = next++; i < files.size(); i = next++) checkFile(root, files[i]);
  }
};

Task<> checkFiles(std::filesystem::path root, std::vector<UpdateFile> files) {
  // A large file taken last would keep one core busy while the others rest.
  std::ranges::sort(files, std::greater(), &UpdateFile::sizeBytes);
  const auto unchecked = std::make_shared<Unchecked>(std::move(root), std::move(files));
  std::vector<Running<>> cores;
  for (unsigned i = 0; i < std::max(1U, std::thread::hardware_concurrency()); ++i) {
    cores.push_back(
        spawn([unchecked]() -> Task<> { co_await onWorker([unchecked] { unchecked->check(); }); }));
  }
  for (const auto& core : cores) co_await core;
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
    const auto files = co_await onWorker([root] { return readList(root); });
    co_await checkFiles(root, files);
    co_await onWorker([root] { NativeWebCompatibility::validate(root); });

    std::set<std::string> paths = {kList};
    for (const auto& file : files) paths.insert(file.path);
    co_return std::shared_ptr<const WebBuild>(new WebBuild(root, std::move(paths)));
  } catch (const UpdateFailure&) {
    throw;
  } catch (const Cancelled&) {
    throw;
  } catch (const std::exception&) {
    throw UpdateFailure(UpdateFailure::Kind::incomplete);
  }
}

std::filesystem::path WebBuild::file(const std::string& path) const {
  if (!paths_.contains(path)) throw UpdateFailure(UpdateFailure::Kind::incomplete);
  return root_ / path;
}

WebFile WebBuild::serve(std::string_view method, std::string_view url) const {
  const auto address = Url::parse(url);
  if (method != "GET" || !address) throw OfflineError::unauthorized();
  const auto path = DesktopPolicy::assetPath(*address);
  const bool mayBeRoute = path.find('.') == std::string::npos && !path.starts_with("assets/");

  auto file = weakly_canonical(root_ / path);
  if (mayBeRoute && !exists(file)) file = root_ / kIndex;
  if (!paths_.contains(file.lexically_relative(root_).string())) throw OfflineError::unauthorized();

  char* contents = nullptr;
  gsize length = 0;
  GlibCheck error;
  g_file_get_contents(file.c_str(), &contents, &length, error);
  error.raise();
  auto* stream = g_memory_input_stream_new_from_data(contents, static_cast<gssize>(length), g_free);
  return {.mimeType = mimeType(file), .length = length, .body = Ref<GInputStream>::adopt(stream)};
}

}  // namespace velmor
