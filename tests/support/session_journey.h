/*
 * Replaces the base fixture's played identity client with a real one whose traffic goes through
 * the sandbox's proxy. The base constructor has already launched with the played client when
 * `restart` launches again with the members built here.
 */
#pragma once

#include <memory>
#include <string>

#include "desktop/web_sign_in_window.h"
#include "identity/cognito_client.h"
#include "support/sandbox.h"
#include "support/session_fixture.h"

namespace velmor::test {

/// The service with the real identity client, against the sandbox.
class SessionJourney : public SessionTest {
 protected:
  SessionJourney() { restart(); }

  void restart() {
    provider = std::make_unique<CognitoClient>(network, keys,
                                               CognitoClient::Pages{.google = pages, .apple = pages}, clock);
    launch(*provider, network);
  }

  // Stands first because the two members below read its proxy and certificates.
  Sandbox sandbox;
  HttpClient network{
      {.proxy = sandbox.proxy, .authorities = sandbox.authority}, HttpClient::Cookies::refused, clock};
  WebSignInWindow pages{{.proxy = sandbox.proxy, .certificates = sandbox.certificates}, clock};
  std::unique_ptr<CognitoClient> provider;
};

}  // namespace velmor::test
