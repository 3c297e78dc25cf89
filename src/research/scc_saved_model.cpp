#include "research/scc_saved_model.h"

#include <utility>

#include "content/share_file_policy.h"
#include "core/failure.h"
#include "core/text.h"
#include "research/capture_record.h"
#include "research/scc_saved_presentation.h"

namespace velmor {
namespace {

using enum Row::Kind;

constexpr auto kUntitled = "SCC capture";
constexpr auto kUntitledPdf = "SCC judgment";
constexpr auto kNotOpened = "This saved item could not be opened.";
constexpr auto kNotRemoved = "This saved item could not be removed.";
constexpr auto kKeptByOthers =
    "This stays on this computer, because it is also filed elsewhere, such as in a case. Remove it there, "
    "too.";

const ContentResource& resourceOf(const SavedResource& capture) { return capture.manifest.resource; }

/// A blank title would leave nothing to press.
std::string titleOf(const ContentResource& resource, const char* untitled = kUntitled) {
  return trimmed(resource.title.value_or("")).empty() ? untitled : *resource.title;
}

bool isPdf(const SavedResource& capture) {
  const auto& assets = capture.manifest.assets;
  return !assets.empty() && assets.front().mimeType == ShareFilePolicy::kPdf;
}

bool isFindings(const ContentResource& resource) { return resource.surface == captures::kFindingsSurface; }

std::string lossOf(const ContentResource& resource) {
  if (!isFindings(resource)) return "To have it again, you must save it from SCC again.";
  const auto& counts = resource.requiredArtifactCounts;
  const bool hasJudgements = counts && counts->contains(captures::kPdfRole);
  return std::string(hasJudgements ? "This also removes the judgements saved with it. " : "") +
         "To have its findings again, you must ask again, which costs credits.";
}

Question questionAbout(const ContentResource& resource) {
  return {.title = "Remove this from your computer?",
          .text = "“" + titleOf(resource) + "”\n\n" + lossOf(resource),
          .refusal = "Keep",
          .consent = "Remove"};
}

/// Searches and judgements can have the same title, and so can several searches.
std::string nameOfKind(const ContentResource& resource) {
  if (isFindings(resource)) return "Findings · ";
  if (resource.surface == captures::kNotFoundSurface) return "Not found · ";
  return resource.surface == captures::kResultsSurface ? "Results · " : "";
}

bool isListed(const SavedResource& capture) {
  const auto& surface = resourceOf(capture).surface;
  return surface != captures::kRunSurface && surface != captures::kEarlierRunSurface;
}

}  // namespace

SCCSavedModel::SCCSavedModel(std::vector<SavedResource> captures, OfflineAccount account,
                             const Collaborators& with)
    : account_(std::move(account)), with_(with), resources_(std::move(captures)) {
  std::erase_if(resources_, [](const auto& capture) { return !isListed(capture); });
  if (resources_.empty()) detail_ = "Nothing from SCC is saved on this computer.";
}

void SCCSavedModel::show(std::string detail) {
  detail_ = std::move(detail);
  changed_();
}

void SCCSavedModel::open(const SavedResource& capture) {
  ++lastPress_;
  opening_ = spawn(shared_from_this(), &SCCSavedModel::opening, capture);
}

Task<> SCCSavedModel::opening(SavedResource capture) {
  if (isPdf(capture)) {
    const auto shown = co_await outcome(preview(capture));
    co_await stopIfCancelled();
    if (!shown.succeeded()) show(userText(shown.failure(), kNotOpened));
  } else {
    auto text = co_await outcome(textOf(capture));
    co_await stopIfCancelled();
    show(text.succeeded() ? std::move(text).value() : userText(text.failure(), kNotOpened));
  }
}

Task<std::string> SCCSavedModel::textOf(SavedResource capture) {
  const auto& resource = resourceOf(capture);
  auto document = co_await with_.captures.readCapture(resource, account_);
  auto text = co_await onWorker([&, document = std::move(document)] {
    return SCCSavedPresentation::text(document, titleOf(resource));
  });
  with_.accounts.ensureCurrent(account_);
  co_return text;
}

Task<> SCCSavedModel::preview(SavedResource capture) {
  const auto& resource = resourceOf(capture);
  with_.accounts.ensureCurrent(account_);
  const auto asset = co_await with_.vault.run(
      [&](OfflineVault& vault) { return vault.readableAsset(resource, captures::kDocument); });
  const auto name = ShareFilePolicy::fileName(titleOf(resource, kUntitledPdf), ShareFilePolicy::kPdf);
  auto bytes = co_await with_.assets.read(asset);
  co_await with_.files.preview({std::move(bytes), asset.asset.mimeType, name}, account_);
}

void SCCSavedModel::remove(const SavedResource& capture) {
  spawn(shared_from_this(), &SCCSavedModel::removing, resourceOf(capture));
}

Task<> SCCSavedModel::removing(ContentResource capture) {
  const auto key = capture.storageKey();
  // The second press of a double click arrives before the question stands above the window.
  if (asking_.now() || leaving_.contains(key)) co_return;
  auto asking = asking_.begin();
  if (!co_await ask_(questionAbout(capture))) co_return;
  asking.reset();
  leaving_.insert(key);
  opening_.cancel();
  const int press = ++lastPress_;
  changed_();
  auto said = co_await outcome(release(capture));
  leaving_.erase(key);
  if (press == lastPress_) {
    detail_ = said.succeeded() ? std::move(said).value() : userText(said.failure(), kNotRemoved);
  }
  changed_();
}

/// Gives what became of it: others can keep it, too.
Task<std::string> SCCSavedModel::release(ContentResource capture) {
  co_await with_.vault.run(
      [&](OfflineVault& vault) { return vault.removeReference(captures::kReference, capture, account_); });
  const auto kept =
      co_await outcome(with_.vault.run([&](OfflineVault& vault) { return vault.manifest(capture); }));
  if (kept.succeeded()) co_return kKeptByOthers;
  std::erase_if(resources_, [&](const auto& listed) { return resourceOf(listed) == capture; });
  co_return "Removed from this computer.";
}

Row SCCSavedModel::list() {
  Row all{.kind = Row::Kind::list, .id = "scc-saved"};
  for (const auto& capture : resources_) all.rows.push_back(rowOf(capture));
  return all;
}

Row SCCSavedModel::rowOf(const SavedResource& capture) {
  const auto key = resourceOf(capture).storageKey();
  const auto title = titleOf(resourceOf(capture));
  return {.kind = column,
          .id = key,
          .enabled = !leaving_.contains(key),
          .spacing = 8,
          .rows = {{.kind = link,
                    .id = "scc-open-" + key,
                    .text = title,
                    .label = "Open " + title,
                    .wide = true,
                    // These wrap: many questions begin alike.
                    .rows = {{.text = title}},
                    .onPress = [this, capture] { open(capture); }},
                   {.kind = line,
                    .rows = {{.text = nameOfKind(resourceOf(capture)) + formats_.dateAndTime(capture.savedAt),
                              .style = "secondary",
                              .wide = true},
                             {.kind = button,
                              .id = "scc-remove-" + key,
                              .text = "Remove",
                              .label = "Remove " + title,
                              .onPress = [this, capture] { remove(capture); }}}}}};
}

}  // namespace velmor
