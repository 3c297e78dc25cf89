#include "identity/cognito_client.h"

#include <utility>

#include "core/auth_failure.h"
#include "identity/identity_error.h"

namespace velmor {
namespace {

using Kind = IdentityClientError::Kind;

constexpr std::chrono::seconds kSignOutLimit{5};

Clock::Date dateOf(const Json& seconds) {
  if (!seconds.is_number()) throw NativeAuthFailure::configurationMissing();
  return Clock::Date(std::chrono::seconds(seconds.get<std::int64_t>()));
}

/// Whether the provider says that the session, its person or its device is no more. All else may pass.
bool isSessionRefused(const IdentityClientError& error) {
  using enum IdentityServiceReason;
  const auto reason = error.reason();
  return error.kind() == Kind::notAuthorized || reason == tokenRefused || reason == userNotFound ||
         reason == passwordResetRequired || reason == resourceNotFound;
}

}  // namespace

const NativeCognitoConfiguration& CognitoClient::configuration() const {
  if (!configuration_) throw IdentityClientError(Kind::configuration, "not set up");
  return *configuration_;
}

Task<Json> CognitoClient::userPool(std::string operation, Json question) {
  const auto issuer = configuration().issuerURL();
  co_return co_await provider_.call(issuer.substr(0, issuer.rfind('/') + 1),
                                    "AWSCognitoIdentityProviderService." + operation, std::move(question));
}

Task<Json> CognitoClient::hostedTokens(std::string form) {
  const auto reply = co_await provider_.submit(HostedSignIn::tokenUrl(configuration()), std::move(form));
  constexpr std::pair<const char*, const char*> kNames[] = {
      {"access_token", "AccessToken"}, {"id_token", "IdToken"}, {"refresh_token", "RefreshToken"}};
  Json result = Json::object();
  for (const auto& [theirs, ours] : kNames) {
    if (const auto token = optionalText(reply, theirs)) result[ours] = *token;
  }
  co_return result;
}

UserPoolTokens CognitoClient::ownTokens(const Json& result) const {
  UserPoolTokens tokens{.accessToken = requiredText(result, "AccessToken"),
                        .idToken = requiredText(result, "IdToken")};
  requireOwnTokens(tokens, configuration().issuerURL(), configuration().clientId);
  return tokens;
}

Task<Json> CognitoClient::identityPool(std::string operation, Json question) {
  co_return co_await provider_.call(configuration().identityPoolsURL(),
                                    "AWSCognitoIdentityService." + operation, std::move(question));
}

Task<bool> CognitoClient::signUp(std::string username, std::string password,
                                 std::map<std::string, std::string> attributes) {
  Json given = Json::array();
  for (const auto& [name, value] : attributes) given.push_back({{"Name", name}, {"Value", value}});
  const auto reply = co_await userPool("SignUp", {{"ClientId", configuration().clientId},
                                                  {"Username", username},
                                                  {"Password", password},
                                                  {"UserAttributes", given}});
  co_return optionalFlag(reply, "UserConfirmed").value_or(false);
}

Task<> CognitoClient::confirmSignUp(std::string username, std::string code) {
  co_await userPool(
      "ConfirmSignUp",
      {{"ClientId", configuration().clientId}, {"Username", username}, {"ConfirmationCode", code}});
}

Task<> CognitoClient::resendSignUpCode(std::string username) {
  co_await userPool("ResendConfirmationCode",
                    {{"ClientId", configuration().clientId}, {"Username", username}});
}

Task<std::optional<UserPoolTokens>> CognitoClient::fetchTokens(bool forceRefresh) {
  session_.keep();
  if (auto tokens = session_.tokens(); tokens && !forceRefresh) co_return tokens;
  const auto renewal = co_await session_.renewal();
  if (!renewal) co_return std::nullopt;
  // A pool may take each refresh token only once. So nobody sends one twice, and neither quitting nor sleep
  // comes between the next one and the keyring.
  if (!renewing_ || renewing_->ended()) {
    renewing_ = spawnLasting(
        [this, renewal]() -> Task<UserPoolTokens> { co_return co_await renewSession(*renewal); });
  }
  const auto renewing = *renewing_;
  co_return co_await renewing;
}

Task<UserPoolTokens> CognitoClient::renewSession(SessionRenewal renewal) {
  const auto next = co_await renewed(renewal);
  if (!session_.renew(renewal.refreshToken, next.renewal, next.tokens)) {
    (void)co_await outcome(revoke(next.renewal));
    throw IdentityClientError(Kind::signedOut, "signed out meanwhile");
  }
  co_return next.tokens;
}

Task<CognitoClient::Renewed> CognitoClient::renewed(SessionRenewal renewal) {
  Json result;
  try {
    result = co_await askForRenewal(renewal);
  } catch (const IdentityClientError& error) {
    if (isSessionRefused(error)) throw IdentityClientError(Kind::sessionExpired, error.what());
    // A provider in trouble, a firewall before it, or something else in its place is as good as none: the
    // person works offline.
    throw IdentityClientError(Kind::service, error.what(), IdentityServiceReason::network);
  }
  auto tokens = ownTokens(result);
  if (auto next = optionalText(result, "RefreshToken")) renewal.refreshToken = *std::move(next);
  co_return {.renewal = std::move(renewal), .tokens = std::move(tokens)};
}

Task<Json> CognitoClient::askForRenewal(SessionRenewal renewal) {
  if (renewal.hosted) {
    co_return co_await hostedTokens(HostedSignIn::renewalForm(configuration(), renewal.refreshToken));
  }
  Json question = {{"ClientId", configuration().clientId}, {"RefreshToken", renewal.refreshToken}};
  if (renewal.deviceKey) question["DeviceKey"] = *renewal.deviceKey;
  co_return part(co_await userPool("GetTokensFromRefreshToken", question), "AuthenticationResult");
}

Task<NativeCredentialSnapshot> CognitoClient::fetchCredentials(bool forceRefresh) {
  const auto tokens = co_await fetchTokens(forceRefresh);
  Json logins = Json::object();
  if (tokens)
    logins[configuration().issuerURL().substr(std::string_view("https://").size())] = tokens->idToken;

  const auto identity =
      requiredText(co_await identityPool(
                       "GetId", {{"IdentityPoolId", configuration().identityPoolId}, {"Logins", logins}}),
                   "IdentityId");
  const auto reply =
      co_await identityPool("GetCredentialsForIdentity", {{"IdentityId", identity}, {"Logins", logins}});
  const auto credentials = part(reply, "Credentials");
  co_return NativeCredentialSnapshot{
      .identityId = identity,
      .isAuthenticated = tokens.has_value(),
      .credentials = {.accessKeyId = requiredText(credentials, "AccessKeyId"),
                      .secretAccessKey = requiredText(credentials, "SecretKey"),
                      .sessionToken = requiredText(credentials, "SessionToken"),
                      .expiration = dateOf(part(credentials, "Expiration"))}};
}

Task<> CognitoClient::resetPassword(std::string username) {
  try {
    co_await userPool("ForgotPassword", {{"ClientId", configuration().clientId}, {"Username", username}});
  } catch (const IdentityClientError& error) {
    // The pool sends no such code to an address that was never confirmed.
    if (error.reason() != IdentityServiceReason::invalidParameter) throw;
    throw IdentityClientError(Kind::service, error.what(), IdentityServiceReason::userNotConfirmed);
  }
}

Task<> CognitoClient::confirmResetPassword(std::string username, std::string newPassword, std::string code) {
  co_await userPool("ConfirmForgotPassword", {{"ClientId", configuration().clientId},
                                              {"Username", username},
                                              {"Password", newPassword},
                                              {"ConfirmationCode", code}});
}

Task<> CognitoClient::updatePassword(std::string oldPassword, std::string newPassword) {
  const auto tokens = co_await fetchTokens(false);
  if (!tokens) throw IdentityClientError(Kind::signedOut, "nobody is signed in");
  co_await userPool("ChangePassword", {{"AccessToken", tokens->accessToken},
                                       {"PreviousPassword", oldPassword},
                                       {"ProposedPassword", newPassword}});
}

Task<bool> CognitoClient::hasPassword() {
  const auto renewal = co_await session_.renewal();
  co_return !renewal || !renewal->hosted;
}

Task<> CognitoClient::forget() {
  pending_.reset();
  renewing_.reset();
  co_await session_.end();
}

Task<> CognitoClient::signOut(bool global) {
  const auto tokens = session_.tokens();
  const auto renewal = co_await outcome(session_.renewal());
  const auto forgotten = co_await outcome(forget());
  Outcome<void> told = std::monostate{};
  if (renewal.succeeded() && renewal.value()) {
    if (renewal.value()->hosted) pages_.google.signOut(signOutPage());
    told = co_await outcome(within(clock_, kSignOutLimit, endAtProvider(global, *renewal.value(), tokens)));
  }
  forgotten.value();
  if (!global) co_return;
  (void)renewal.value();  // Without it nobody asked the provider.
  try {
    told.value();
  } catch (const TimedOut& late) {
    throw IdentityClientError(Kind::service, late.what(), IdentityServiceReason::network);
  }
}

Task<> CognitoClient::endAtProvider(bool global, SessionRenewal renewal,
                                    std::optional<UserPoolTokens> tokens) {
  Outcome<void> everywhere = std::monostate{};
  if (global) everywhere = co_await outcome(endEverywhere(renewal, tokens));
  if (!global || !everywhere.succeeded()) (void)co_await outcome(revoke(renewal));
  everywhere.value();
}

WebSignIn::SignOut CognitoClient::signOutPage() const {
  return {.url = HostedSignIn::signOutUrl(configuration()), .end = configuration().signOutRedirect};
}

Task<> CognitoClient::endEverywhere(SessionRenewal& renewal, std::optional<UserPoolTokens> tokens) {
  if (!tokens) {
    const auto next = co_await renewed(renewal);
    renewal = next.renewal;
    tokens = next.tokens;
  }
  co_await userPool("GlobalSignOut", {{"AccessToken", tokens->accessToken}});
}

Task<> CognitoClient::revoke(SessionRenewal renewal) {
  co_await userPool("RevokeToken", {{"ClientId", configuration().clientId}, {"Token", renewal.refreshToken}});
}

}  // namespace velmor
