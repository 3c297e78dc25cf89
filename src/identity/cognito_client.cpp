#include "identity/cognito_client.h"

#include <utility>

#include "core/auth_failure.h"
#include "identity/identity_error.h"
#include "identity/srp.h"

namespace velmor {
namespace {

using Kind = IdentityClientError::Kind;

constexpr std::chrono::seconds kSignOutLimit{5};

/// A field that every provider of this kind sends; without it the program is set up for another kind.
std::string field(const Json& answer, const char* name) {
  auto text = optionalText(answer, name);
  if (!text) throw NativeAuthFailure::configurationMissing();
  return *std::move(text);
}

Json part(const Json& answer, const char* name) {
  const auto found = answer.find(name);
  return found == answer.end() ? Json::object() : *found;
}

/// The name under which a challenge takes its answer.
std::string answerName(const std::string& challenge) {
  return challenge == "NEW_PASSWORD_REQUIRED" ? "NEW_PASSWORD" : challenge + "_CODE";
}

Clock::Date dateOf(const Json& seconds) {
  if (!seconds.is_number()) throw NativeAuthFailure::configurationMissing();
  return Clock::Date(std::chrono::seconds(seconds.get<std::int64_t>()));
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

Task<std::optional<IdentityChallenge>> CognitoClient::signIn(std::string username, std::string password) {
  pending_.reset();
  const SrpExchange exchange;
  const auto opening = co_await userPool(
      "InitiateAuth", {{"ClientId", configuration().clientId},
                       {"AuthFlow", "USER_SRP_AUTH"},
                       {"AuthParameters", {{"USERNAME", username}, {"SRP_A", exchange.publicValue()}}}});
  if (optionalText(opening, "ChallengeName") != "PASSWORD_VERIFIER") {
    co_return co_await proceed(opening, username);
  }

  const auto asked = part(opening, "ChallengeParameters");
  const SrpExchange::Challenge challenge{.userId = field(asked, "USER_ID_FOR_SRP"),
                                         .salt = field(asked, "SALT"),
                                         .publicValue = field(asked, "SRP_B"),
                                         .secretBlock = field(asked, "SECRET_BLOCK")};
  const auto& pool = configuration().userPoolId;
  const auto time = srpTimestamp(clock_.date());
  const auto proof = exchange.proof(challenge, pool.substr(pool.find('_') + 1), password, time);
  const Pending pending{.challenge = "PASSWORD_VERIFIER",
                        .session = optionalText(opening, "Session").value_or(""),
                        .userId = challenge.userId};
  co_return co_await proceed(
      co_await answerChallenge(pending, {{"PASSWORD_CLAIM_SECRET_BLOCK", challenge.secretBlock},
                                         {"PASSWORD_CLAIM_SIGNATURE", proof},
                                         {"TIMESTAMP", time}}),
      challenge.userId);
}

Task<std::optional<IdentityChallenge>> CognitoClient::confirmSignIn(
    std::string answer, std::map<std::string, std::string> attributes) {
  if (!pending_) throw IdentityClientError(Kind::sessionExpired, "no challenge is open");
  const auto pending = *pending_;
  Json answers = {{answerName(pending.challenge), answer}};
  for (const auto& [name, value] : attributes) answers["userAttributes." + name] = value;
  try {
    co_return co_await proceed(co_await answerChallenge(pending, answers), pending.userId);
  } catch (const IdentityClientError& error) {
    // A wrong answer has reasons of its own; this is a challenge that stood open for too long.
    if (error.kind() == Kind::notAuthorized) throw IdentityClientError(Kind::sessionExpired, error.what());
    throw;
  }
}

Task<Json> CognitoClient::answerChallenge(Pending pending, Json answers) {
  answers["USERNAME"] = pending.userId;
  Json question = {{"ClientId", configuration().clientId},
                   {"ChallengeName", pending.challenge},
                   {"ChallengeResponses", answers}};
  if (!pending.session.empty()) question["Session"] = pending.session;
  co_return co_await userPool("RespondToAuthChallenge", question);
}

Task<std::optional<IdentityChallenge>> CognitoClient::proceed(Json reply, std::string userId) {
  const auto result = part(reply, "AuthenticationResult");
  if (!result.empty()) {
    co_await begin(field(result, "RefreshToken"),
                   {.accessToken = field(result, "AccessToken"), .idToken = field(result, "IdToken")});
    co_return std::nullopt;
  }
  IdentityChallenge challenge{.name = field(reply, "ChallengeName"), .parameters = {}};
  const auto parameters = part(reply, "ChallengeParameters");
  for (const auto& [name, value] : parameters.items()) {
    if (value.is_string()) challenge.parameters[name] = value.get<std::string>();
  }
  pending_ = {.challenge = challenge.name,
              .session = optionalText(reply, "Session").value_or(""),
              .userId = std::move(userId)};
  co_return challenge;
}

Task<> CognitoClient::begin(std::string refreshToken, UserPoolTokens tokens) {
  requireOwnTokens(tokens, configuration().issuerURL(), configuration().clientId);
  co_await session_.begin(std::move(refreshToken), std::move(tokens));
  pending_.reset();
}

Task<> CognitoClient::signInWithWebUI(NativeSignInProvider provider, std::optional<std::string> loginHint,
                                      Ref<GtkWindow> parent) {
  pending_.reset();
  const HostedSignIn attempt(configuration(), provider, std::move(loginHint));
  auto& pages = provider == NativeSignInProvider::google ? pages_.google : pages_.apple;
  std::string answer;
  try {
    answer = co_await pages.present(
        {.url = attempt.pageUrl(), .parent = parent, .isAnswer = [&attempt](const std::string& address) {
           return attempt.isAnswer(address);
         }});
  } catch (const WebSignInClosed& closed) {
    throw IdentityClientError(Kind::service, closed.what(), IdentityServiceReason::userCancelled);
  } catch (const WebSignInUnreachable& unreachable) {
    throw IdentityClientError(Kind::service, unreachable.what(), IdentityServiceReason::network);
  }
  const auto result = co_await provider_.submit(attempt.tokenUrl(), attempt.tokenForm(answer));
  co_await begin(field(result, "refresh_token"),
                 {.accessToken = field(result, "access_token"), .idToken = field(result, "id_token")});
}

Task<std::optional<UserPoolTokens>> CognitoClient::fetchTokens(bool forceRefresh) {
  if (auto tokens = session_.tokens(); tokens && !forceRefresh) co_return tokens;
  const auto refreshToken = co_await session_.refreshToken();
  if (!refreshToken) co_return std::nullopt;
  const auto tokens = co_await refreshed(*refreshToken);
  if (!session_.renew(*refreshToken, tokens))
    throw IdentityClientError(Kind::signedOut, "signed out meanwhile");
  co_return tokens;
}

Task<UserPoolTokens> CognitoClient::refreshed(std::string refreshToken) {
  Json reply;
  try {
    // The refresh token stays the same, so a lost reply costs nothing.
    reply = co_await userPool("InitiateAuth", {{"ClientId", configuration().clientId},
                                               {"AuthFlow", "REFRESH_TOKEN_AUTH"},
                                               {"AuthParameters", {{"REFRESH_TOKEN", refreshToken}}}});
  } catch (const IdentityClientError& error) {
    if (error.kind() == Kind::notAuthorized) throw IdentityClientError(Kind::sessionExpired, error.what());
    // A provider in trouble, or something else in its place, is as good as none: the person works offline.
    if (error.kind() != Kind::unknown) throw;
    throw IdentityClientError(Kind::unknown, error.what(), IdentityServiceReason::network);
  }
  const auto result = part(reply, "AuthenticationResult");
  UserPoolTokens tokens{.accessToken = field(result, "AccessToken"), .idToken = field(result, "IdToken")};
  requireOwnTokens(tokens, configuration().issuerURL(), configuration().clientId);
  co_return tokens;
}

Task<NativeCredentialSnapshot> CognitoClient::fetchCredentials(bool forceRefresh) {
  const auto tokens = co_await fetchTokens(forceRefresh);
  Json logins = Json::object();
  if (tokens)
    logins[configuration().issuerURL().substr(std::string_view("https://").size())] = tokens->idToken;

  const auto identity =
      field(co_await identityPool("GetId",
                                  {{"IdentityPoolId", configuration().identityPoolId}, {"Logins", logins}}),
            "IdentityId");
  const auto reply =
      co_await identityPool("GetCredentialsForIdentity", {{"IdentityId", identity}, {"Logins", logins}});
  const auto credentials = part(reply, "Credentials");
  co_return NativeCredentialSnapshot{.identityId = identity,
                                     .isAuthenticated = tokens.has_value(),
                                     .credentials = {.accessKeyId = field(credentials, "AccessKeyId"),
                                                     .secretAccessKey = field(credentials, "SecretKey"),
                                                     .sessionToken = field(credentials, "SessionToken"),
                                                     .expiration = dateOf(part(credentials, "Expiration"))}};
}

Task<> CognitoClient::resetPassword(std::string username) {
  co_await userPool("ForgotPassword", {{"ClientId", configuration().clientId}, {"Username", username}});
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

Task<> CognitoClient::forget() {
  pending_.reset();
  co_await session_.end();
}

Task<> CognitoClient::signOut(bool global) {
  const auto tokens = session_.tokens();
  const auto refreshToken = co_await outcome(session_.refreshToken());
  const auto forgotten = co_await outcome(forget());
  Outcome<void> told = std::monostate{};
  if (refreshToken.succeeded() && refreshToken.value()) {
    told =
        co_await outcome(within(clock_, kSignOutLimit, endAtProvider(global, *refreshToken.value(), tokens)));
  }
  forgotten.value();
  if (!global) co_return;
  (void)refreshToken.value();  // Without it nobody asked the provider.
  try {
    told.value();
  } catch (const TimedOut& late) {
    throw IdentityClientError(Kind::service, late.what(), IdentityServiceReason::network);
  }
}

Task<> CognitoClient::endAtProvider(bool global, std::string refreshToken,
                                    std::optional<UserPoolTokens> tokens) {
  Outcome<void> everywhere = std::monostate{};
  if (global) everywhere = co_await outcome(endEverywhere(refreshToken, tokens));
  if (!global || !everywhere.succeeded()) {
    (void)co_await outcome(
        userPool("RevokeToken", {{"ClientId", configuration().clientId}, {"Token", refreshToken}}));
  }
  everywhere.value();
}

Task<> CognitoClient::endEverywhere(std::string refreshToken, std::optional<UserPoolTokens> tokens) {
  if (!tokens) tokens = co_await refreshed(refreshToken);
  co_await userPool("GlobalSignOut", {{"AccessToken", tokens->accessToken}});
}

}  // namespace velmor
