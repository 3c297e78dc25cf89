#include "content/content_services.h"

#include <utility>

#include "core/offline_error.h"
#include "core/run_queue.h"
#include "core/spawn.h"

namespace velmor {

ContentServices::ContentServices(const Needs& needs)
    : transport(needs.http, needs.transitFolder, {}, needs.clock),
      http({.transport = transport,
            .accounts = needs.accounts,
            .idToken = needs.idToken,
            .transitFolder = needs.transitFolder}),
      assets(needs.vault, needs.accounts),
      cache(needs.vault, needs.accounts),
      urls(needs.accounts, needs.clock),
      artifacts({.route = needs.route,
                 .accounts = needs.accounts,
                 .cache = cache,
                 .urls = urls,
                 .idToken = needs.idToken,
                 .transitFolder = needs.transitFolder,
                 .clock = needs.clock}),
      documents({.http = needs.http,
                 .accounts = needs.accounts,
                 .artifacts = artifacts,
                 .urls = urls,
                 .assets = assets,
                 .transitFolder = needs.transitFolder,
                 .clock = needs.clock}),
      files({.accounts = needs.accounts,
             .transitFolder = needs.transitFolder,
             .openOutside = needs.openOutside,
             .openResearch = needs.openResearch}) {
  accountChange_ = observe<MobileAccountChanged>([this](const auto&) {
    files.closePreviews();
    artifacts.reconcileAccount();
  });
}

void ContentServices::serve(const SchemeRequest& request) {
  spawn([this, request]() -> Task<> { answer(request, co_await answers_.next()); });
}

void ContentServices::answer(const SchemeRequest& request, Turns::Turn turn) const {
  try {
    if (request.method() != "GET") throw OfflineError::unauthorized();
    const auto readable = urls.asset(request.url());
    const ContentAsset& asset = readable.asset;
    const auto contents = assets.stream(readable);
    // Until the library lets go of it, which may happen on any thread.
    g_object_set_data_full(G_OBJECT(contents.get()), "velmor-turn", new Turns::Turn(std::move(turn)),
                           [](gpointer held) { post([held] { delete static_cast<Turns::Turn*>(held); }); });
    request.finish(contents, asset.sizeBytes, asset.mimeType,
                   {{"Content-Type", asset.mimeType},
                    {"Content-Length", std::to_string(asset.sizeBytes)},
                    {"Cache-Control", "no-store"},
                    {"Access-Control-Allow-Origin", "capacitor://localhost"},
                    {"Access-Control-Allow-Credentials", "true"},
                    {"Content-Security-Policy", "default-src 'none'; sandbox"},
                    {"X-Content-Type-Options", "nosniff"}});
  } catch (const OfflineError& failure) {
    request.fail(failure.text());
  }
}

}  // namespace velmor
