#include "bridge/integration.h"

#include <functional>
#include <memory>
#include <utility>

#include "core/bound.h"
#include "core/build_settings.h"
#include "core/desktop_failure.h"
#include "core/desktop_policy.h"
#include "core/native_link_policy.h"

namespace velmor {
namespace {

bool isConnectionPage(const Url& url) {
  const auto path = url.path().value_or("");
  // A browser reads a backslash as a slash.
  const bool leadsOut = path.find("/..") != std::string::npos || path.find('\\') != std::string::npos;
  return url.scheme() == "https" && url.host() == build::kServiceHost && !url.user() && !url.password() &&
         !url.port() && path.starts_with("/mobile/integrations/") && !leadsOut;
}

bool isOurScheme(const std::string& address) {
  const auto url = Url::parse(address);
  return url && url->scheme() == "velmorlaw";
}

/// In the person's browser, other links are opened meanwhile, too, and earlier connections end.
bool isAnswer(const std::optional<std::string>& connection, const std::string& address) {
  const auto url = Url::parse(address);
  if (!url || !NativeLinkPolicy::isConnectionEnd(*url)) return false;
  const auto ended = NativeLinkPolicy::connection(*url);
  return !ended || !connection || ended == connection;
}

Task<std::string> ended(Running<std::string> connecting) { co_return co_await connecting.toEnd(); }

}  // namespace

void Integration::cancel() {
  if (connecting_) connecting_->cancel();
}

Task<Json> Integration::open(Json options, SessionGuard session) {
  const auto url = Url::parse(DesktopPolicy::requiredString("url", options));
  // One that was cancelled may still be closing its window.
  const bool isOpen = connecting_ && !connecting_->cancelled() && !connecting_->ended();
  if (!url || !isConnectionPage(*url) || isOpen) throw DesktopFailure::invalidInput();

  // In the person's browser it may end long after this call.
  runtime_.beginConnection(*url);
  connecting_ = spawn([this, page = *url]() -> Task<std::string> {
    co_return co_await window_.present(
        {.url = page.text(),
         .parent = host_.window(),
         .isAnswer = std::bind_front(isAnswer, NativeLinkPolicy::connection(page)),
         .isRefusal = isOurScheme,
         .title = "Connect a service"});
  });
  const auto answer = co_await outcome(bound(session, ended(*connecting_)));
  try {
    const auto link = Url::parse(answer.value());
    if (link) runtime_.endConnection(*link);
    // The hub takes no end of a connection that was not made.
    const bool isMade =
        link && NativeLinkPolicy::isConnectionEnd(*link) && runtime_.open(*link, "integration");
    if (!isMade) throw DesktopFailure::cancelled();
  } catch (const Cancelled&) {
    throw DesktopFailure::cancelled();
  }
  co_return {{"complete", true}};
}

}  // namespace velmor
