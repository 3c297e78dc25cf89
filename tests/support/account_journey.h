#pragma once

#include <functional>
#include <string>

#include "auth/billing_http.h"
#include "support/session_journey.h"

namespace velmor::test {

/// The account API for whoever is signed in, against the sandbox.
class AccountJourney : public SessionJourney {
 protected:
  /// Called with each session that was read for it.
  std::function<void(NativeSessionSnapshot&)> onRead = [](auto&) {};
  HttpClient client{{sandbox.proxy, sandbox.authority}, HttpClient::Cookies::refused, clock};
  NativeBillingHTTP api{
      client,
      {.fence = fence,
       .read = [this](bool forceRefresh) -> Task<NativeSessionSnapshot> {
         auto session = co_await service->getSession(forceRefresh);
         onRead(session);
         co_return session;
       },
       .eraseAccount = [this](std::string ownerId) -> Task<> { co_await service->eraseAccount(ownerId); }}};
};

}  // namespace velmor::test
