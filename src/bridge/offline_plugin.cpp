#include <algorithm>
#include <array>
#include <string_view>
#include <utility>

#include "bridge/content_plugins.h"
#include "bridge/visible_content.h"
#include "core/desktop_failure.h"
#include "core/desktop_policy.h"
#include "core/record_json.h"
#include "core/worker.h"
#include "platform/within_capacity.h"
#include "vault/references.h"
#include "vault/while_current.h"

namespace velmor {
namespace {

using DesktopPolicy::requiredString;

constexpr auto kCapture = "automationCapture";
constexpr auto kOfJobs = std::to_array<std::string_view>({"retry", "cancel", "waitForJob"});
constexpr auto kOfCaptures =
    std::to_array<std::string_view>({"getManifest", "resolveAsset", "addReference", "removeReference"});
constexpr std::size_t kLongestBody = 25'165'824;

bool contains(const auto& methods, std::string_view method) {
  return std::ranges::find(methods, method) != methods.end();
}

bool namesCapture(const Json& options) {
  const auto resource = options.find("resource");
  return resource != options.end() && resource->is_object() && optionalText(*resource, "kind") == kCapture;
}

/// Away from the main loop, because the records of a large case take a while.
template <class T>
Task<Json> encoded(T record) {
  co_return co_await onWorker([record = std::move(record)] { return encodeJSONObject(record); });
}

Json visibleList(const std::vector<SavedResource>& saved) {
  Json list = Json::array();
  for (const SavedResource& each : saved) {
    if (isBridgeVisible(each.manifest.resource)) list.push_back(encodeJSONObject(each));
  }
  return {{"resources", std::move(list)}};
}

void requireOwner(const PageCall& call) {
  if (requiredString("ownerId", call.options) != call.account.ownerId) throw OfflineError::unauthorized();
}

struct OfflinePlugin : OfflineAccess {
  Task<Json> answer(PluginMethod<OfflinePlugin> method, PageCall call) {
    co_await admit(call);
    const AccountGuard guard{accounts, call.account};
    co_return co_await bound(guard, withinCapacity((this->*method)(std::move(call))));
  }

  /// Captures are made on this device alone. The page may only read those that were saved for it, and say who
  /// keeps them.
  Task<> admit(const PageCall& call) {
    if (contains(kOfJobs, call.method)) {
      const auto id = requiredString("jobId", call.options);
      const auto job = co_await vault.run([&](OfflineVault& files) { return files.job(id, call.account); });
      if (job.resource.kind == kCapture) throw DesktopFailure::unsupported();
    }
    if (!namesCapture(call.options)) co_return;
    if (!contains(kOfCaptures, call.method)) throw DesktopFailure::unsupported();
    const auto resource = resourceFrom(call.options);
    const auto saved = co_await vault.run([&](OfflineVault& files) { return files.manifest(resource); });
    accounts.ensureCurrent(call.account);
    if (saved.ownerId != call.account.ownerId || !isBridgeVisible(saved.resource)) {
      throw DesktopFailure::unsupported();
    }
  }

  // Everything that is saved

  Task<Json> initialize(PageCall call) {
    // The page starts all the same when old downloads can't go on.
    co_await outcome(runtime.initialize());
    co_return {{"version", 1}, {"locked", false}, {"status", co_await status(std::move(call))}};
  }

  Task<Json> status(PageCall) {
    co_return co_await encoded(
        bridgeVisibleStatus(co_await vault.run([](OfflineVault& files) { return files.status(); })));
  }

  Task<Json> list(PageCall) {
    const auto saved = co_await vault.run([](OfflineVault& files) { return files.list(); });
    co_return co_await onWorker([&] { return visibleList(saved); });
  }

  Task<Json> setBudget(PageCall call) {
    const auto gigabytes = optionalInteger(call.options, "gigabytes");
    if (!gigabytes) throw DesktopFailure::invalidInput();
    co_return co_await encoded(bridgeVisibleStatus(
        co_await vault.run([&](OfflineVault& files) { return files.setBudget(*gigabytes, call.account); })));
  }

  // Downloads

  Task<Json> save(PageCall call) {
    const auto job = co_await runtime.save(
        resourceFrom(call.options), optionalText(call.options, "reference").value_or(kByPerson),
        optionalFlag(call.options, "cached").value_or(false), call.account);
    co_return {{"job", encodeJSONObject(job)}};
  }

  Task<Json> retry(PageCall call) {
    const auto job = co_await runtime.retry(requiredString("jobId", call.options), call.account);
    co_return {{"job", encodeJSONObject(job)}};
  }

  Task<Json> waitForJob(PageCall call) {
    const auto job = co_await runtime.waitForJob(requiredString("jobId", call.options), call.account);
    co_return {{"job", encodeJSONObject(job)}};
  }

  Task<Json> cancel(PageCall call) {
    co_await runtime.cancel(requiredString("jobId", call.options), call.account);
    co_return Json::object();
  }

  Task<Json> saveGroup(PageCall call) {
    co_return {
        {"group", co_await encoded(co_await runtime.saveGroup(resourceFrom(call.options), call.account))}};
  }

  Task<Json> removeGroup(PageCall call) {
    co_await runtime.removeGroup(requiredString("groupId", call.options), call.account);
    co_return Json::object();
  }

  Task<Json> synchronizeSubscriptions(PageCall) {
    co_await runtime.synchronizeSubscriptions(OfflineRuntime::Sync::now);
    co_return Json::object();
  }

  Task<Json> setAutomatic(PageCall call) {
    auto resource = resourceFrom(call.options);
    const bool enabled = optionalFlag(call.options, "enabled").value_or(true);
    co_await runtime.setAutomatic(enabled, std::move(resource), call.account);
    co_return Json::object();
  }

  // One saved resource

  Task<Json> getManifest(PageCall call) {
    const auto resource = resourceFrom(call.options);
    co_return co_await encoded(
        co_await vault.run([&](OfflineVault& files) { return files.manifest(resource); }));
  }

  Task<Json> resolveAsset(PageCall call) {
    auto resource = resourceFrom(call.options);
    auto assetId = requiredString("assetId", call.options);
    co_return {
        {"url", co_await runtime.resolveSavedAsset(std::move(resource), std::move(assetId), call.account)}};
  }

  Task<Json> addReference(PageCall call) {
    const auto resource = resourceFrom(call.options);
    const auto reference = requiredString("reference", call.options);
    co_await vault.run([&](OfflineVault& files) { files.addReference(reference, resource, call.account); });
    co_return Json::object();
  }

  Task<Json> removeReference(PageCall call) {
    const auto resource = resourceFrom(call.options);
    const auto reference = requiredString("reference", call.options);
    const auto ended = co_await vault.run(
        [&](OfflineVault& files) { return files.removeReference(reference, resource, call.account); });
    runtime.cancelDownloads(ended);
    co_return Json::object();
  }

  // Answers of the service

  Task<Json> cacheResponse(PageCall call) {
    const Json& options = call.options;
    if (optionalText(options, "method") != "GET" || options.value("status", Json()) != 200) {
      throw DesktopFailure::invalidInput();
    }
    auto url = requiredString("url", options);
    requireOwner(call);
    auto mimeType = requiredString("mimeType", options);
    co_await replies.cacheResponse(std::move(url),
                                   {std::move(mimeType), requiredString("bodyBase64", options, kLongestBody)},
                                   call.account);
    co_return Json::object();
  }

  Task<Json> getCachedResponse(PageCall call) {
    auto url = requiredString("url", call.options);
    requireOwner(call);
    const auto reply = co_await replies.getCachedResponse(std::move(url), call.account);
    if (!reply) co_return {{"missing", true}};
    co_return {{"status", 200}, {"mimeType", reply->mimeType}, {"bodyBase64", reply->bodyBase64}};
  }
};

}  // namespace

void addOfflinePlugin(Plugins& plugins, const OfflineAccess& with) {
  plugins.add("VelmorOffline", OfflinePlugin{with},
              {{"initialize", &OfflinePlugin::initialize},
               {"status", &OfflinePlugin::status},
               {"list", &OfflinePlugin::list},
               {"setBudget", &OfflinePlugin::setBudget},
               {"save", &OfflinePlugin::save},
               {"retry", &OfflinePlugin::retry},
               {"waitForJob", &OfflinePlugin::waitForJob},
               {"cancel", &OfflinePlugin::cancel},
               {"saveGroup", &OfflinePlugin::saveGroup},
               {"removeGroup", &OfflinePlugin::removeGroup},
               {"synchronizeSubscriptions", &OfflinePlugin::synchronizeSubscriptions},
               {"setAutomatic", &OfflinePlugin::setAutomatic},
               {"getManifest", &OfflinePlugin::getManifest},
               {"resolveAsset", &OfflinePlugin::resolveAsset},
               {"addReference", &OfflinePlugin::addReference},
               {"removeReference", &OfflinePlugin::removeReference},
               {"cacheResponse", &OfflinePlugin::cacheResponse},
               {"getCachedResponse", &OfflinePlugin::getCachedResponse}});
}

}  // namespace velmor
