#include "updates/native_updates.h"

#include <utility>

#include "core/identifiers.h"
#include "core/notifications.h"
#include "platform/files.h"
#include "updates/update_launch_policy.h"
#include "updates/update_log.h"

namespace velmor {
namespace {

constexpr auto kUnnamed = "embedded";

/// Null when the file is missing or damaged: its release id is only for people to read.
Json readRecord(const std::filesystem::path& file) {
  constexpr std::uint64_t kLargest = 65'536;
  try {
    return parseJson(textOf(readFile(file, kLargest)));
  } catch (const std::exception&) {
    return nullptr;
  }
}

std::string releaseOf(const Json& build) {
  if (const Json web = build.is_object() ? build.value("web", Json()) : Json(); !web.is_null()) {
    return optionalText(web, "revision").value_or(kUnnamed);
  }
  if (const auto revision = optionalText(build, "webRevision")) return *revision;
  return optionalText(build, "sourceRevision").value_or(kUnnamed);
}

}  // namespace

std::filesystem::path NativeUpdates::launchURL(std::filesystem::path embedded, std::string nativeBuild) {
  if (!selected_) {
    nativeBuild_ = std::move(nativeBuild);
    const auto archive = optionalText(readRecord(buildRecord_), "otaArtifactSHA256");
    embeddedRelease_ = archive && isSha256Hex(*archive)
                           ? *archive
                           : releaseOf(readRecord(embedded / "velmor-web-build.json"));
    embedded_ = std::move(embedded);
    selected_ = embedded_;
  }
  return *selected_;
}

Task<std::shared_ptr<const WebBuild>> NativeUpdates::webBuild(NativeAuthSessionFence::Authorization session) {
  // Whoever comes meanwhile must not run another build than the one chosen.
  if (!chosen_) co_await choosing_.join([this]() -> Task<> { co_await choose(); });
  while (selected_ != embedded_) {
    const auto build = co_await outcome(selectedBuild());
    co_await stopIfCancelled();
    if (build.succeeded()) {
      // First, or the page would confirm its start with the nonce of an earlier one.
      co_await recordLaunchAttempt(session.ownerId, session.generation);
      co_return pageBuild_ = build.value();
    }
    if (isOnTrial()) {
      co_await rollBack();
    } else {
      select({});
    }
  }
  // The next page gets the same, though a newer version of the program may lie there by then.
  if (!embeddedBuild_) {
    const auto build = co_await WebBuild::verify(embedded_);
    embeddedBuild_ = build;
  }
  co_return pageBuild_ = embeddedBuild_;
}

Task<> NativeUpdates::choose() {
  // Without a state nothing was ever fetched, and the keyring may rest.
  if (delivery_ && delivery_->ledger.exists() &&
      (co_await outcome(delivery_->ledger.open(nativeBuild_))).succeeded()) {
    std::shared_ptr<const WebBuild> tried;
    if (const auto staged = delivery_->ledger.state().staged) tried = co_await tryStaged(*staged);
    select(delivery_->ledger.state().active);
    checked_ = std::move(tried);
  }
  chosen_ = true;
}

/// Gives the build if it is tried. If that cannot be saved, the release before it runs, and the next launch
/// tries again.
Task<std::shared_ptr<const WebBuild>> NativeUpdates::tryStaged(std::string releaseId) {
  const auto build = co_await outcome(releaseBuild(releaseId));
  co_await stopIfCancelled();
  const bool isSound = build.succeeded();
  const auto saved = co_await outcome(delivery_->ledger.change([=, this](UpdatePersistentState& state) {
    if (isSound) {
      UpdateLaunchPolicy::activate(state, releaseId, nativeBuild_);
    } else {
      // Not blocked: the next check fetches it again.
      UpdateLaunchPolicy::unstage(state);
    }
  }));
  co_return isSound&& saved.succeeded() ? build.value() : nullptr;
}

/// Checking takes a while: what `choose` has just checked is not checked again.
Task<std::shared_ptr<const WebBuild>> NativeUpdates::selectedBuild() {
  if (checked_) co_return std::exchange(checked_, nullptr);
  co_return co_await releaseBuild(selected_->filename());
}

/// Its files are compared with the list that was signed.
Task<std::shared_ptr<const WebBuild>> NativeUpdates::releaseBuild(std::string releaseId) {
  const auto root = co_await delivery_->ledger.run(
      [releaseId, build = buildNumber(nativeBuild_), configuration = delivery_->configuration](
          const UpdateStore& store) { return store.trustedRelease(releaseId, build, configuration); });
  co_return co_await WebBuild::verify(root);
}

void NativeUpdates::select(const std::optional<std::string>& releaseId) {
  checked_.reset();
  selected_ = releaseId ? delivery_->ledger.releaseFolder(*releaseId) : embedded_;
  setState(settledState());
}

Json NativeUpdates::status() const {
  Json status = {{"version", 1},
                 {"enabled", delivery_.has_value()},
                 {"nativeBuild", nativeBuild_},
                 {"embeddedRelease", embeddedRelease_},
                 {"activeRelease",
                  selected_ == embedded_ || !selected_ ? embeddedRelease_ : selected_->filename().string()},
                 {"state", stateName_}};
  if (!delivery_) return status;
  const auto& state = delivery_->ledger.state();
  if (state.staged) status["stagedRelease"] = *state.staged;
  if (state.pending) status["launchNonce"] = state.pending->nonce;
  // What an earlier check met is no news of the release that is on its way.
  const bool isFetching = stateName_ == "downloading" || stateName_ == "verifying";
  if (state.lastFailure && !isFetching) status["reason"] = *state.lastFailure;
  return status;
}

/// While nothing is going on.
const char* NativeUpdates::settledState() const {
  if (delivery_->ledger.state().staged) return "staged";
  return selected_ != embedded_ && !isOnTrial() ? "current" : "embedded";
}

void NativeUpdates::setState(const char* name) {
  stateName_ = name;
  logUpdateState(status());
  notify(UpdateStatusChanged{status()});
}

}  // namespace velmor
