#include "identity/cognito_auth_client.h"

#include <algorithm>
#include <utility>

#include "core/auth_failure.h"
#include "core/text.h"
#include "identity/identity_error.h"
#include "identity/input_policy.h"
#include "identity/ui_error.h"

namespace velmor {
namespace {

using Attributes = std::map<std::string, std::string>;

/// Gives the client's answer, with its refusals in the words of the sign-in screens. A cancelled caller
/// gets none, whatever came back.
template <class T>
Task<T> asked(Task<T> question) {
  co_await stopIfCancelled();
  auto answer = co_await outcome(std::move(question));
  co_await stopIfCancelled();
  if (!answer.succeeded()) std::rethrow_exception(mapIdentityError(answer.failure()));
  if constexpr (!std::is_void_v<T>) co_return std::move(answer).value();
}

/// The same for what sets a new password: only an answer of the provider's own tells which one holds, and
/// none of a gateway in front of it, or of a provider in trouble.
template <class T>
Task<T> askedForPassword(Task<T> question) {
  try {
    co_return co_await asked(std::move(question));
  } catch (const IdentityClientError& error) {
    const bool isInTrouble = error.kind() == IdentityClientError::Kind::unknown;
    if (!isInTrouble && !AuthBridgeValues::isAnswerLost(std::current_exception())) throw;
    throw NativeAuthUIError("PasswordUnconfirmed");
  }
}

void require(bool valid, const char* field) {
  if (!valid) throw NativeAuthFailure::invalidInput(field);
}

std::optional<std::string> parameter(const IdentityChallenge& challenge, const char* name) {
  const auto found = challenge.parameters.find(name);
  return found == challenge.parameters.end() ? std::nullopt : std::optional(found->second);
}

NativeAuthSignInResult signInResult(const std::optional<IdentityChallenge>& next) {
  if (!next) return {};
  const auto& name = next->name;
  if (name == "SMS_MFA" || name == "SMS_OTP" || name == "EMAIL_OTP") {
    return {NativeAuthChallenge{.name = name == "SMS_MFA" ? name : "OTP",
                                .requiredAttributes = {},
                                .destination = parameter(*next, "CODE_DELIVERY_DESTINATION")}};
  }
  if (name == "SOFTWARE_TOKEN_MFA") return {NativeAuthChallenge{.name = name}};
  if (name == "NEW_PASSWORD_REQUIRED") {
    const auto list = parameter(*next, "requiredAttributes");
    return {NativeAuthChallenge{.name = name,
                                .requiredAttributes = NativeAuthInputPolicy::requiredAttributes(list)}};
  }
  throw NativeAuthUIError("UnsupportedChallenge");
}

void checkAttributes(const Attributes& given, const std::vector<std::string>& required) {
  constexpr std::size_t kLongest = 2048;
  const bool complete =
      given.size() == required.size() &&
      std::ranges::all_of(required, [&](const auto& name) { return given.contains(name); }) &&
      std::ranges::all_of(given, [](const auto& attribute) {
        return !attribute.second.empty() && characterCount(attribute.second) <= kLongest;
      });
  if (!complete) throw NativeAuthUIError("AttributesMissing");
}

Attributes attributesIn(const Json& claims) {
  Attributes attributes;
  for (const auto& [name, value] : claims.items()) {
    if (value.is_string()) attributes[name] = value.get<std::string>();
    if (value.is_boolean()) attributes[name] = value.get<bool>() ? "true" : "false";
  }
  return attributes;
}

NativeAuthTokens authTokens(const UserPoolTokens& tokens) {
  const auto claims = tokenClaims(tokens.idToken);
  const auto userId = optionalText(claims, "sub");
  if (!userId) throw NativeAuthFailure::sessionChanged();
  return {.accessToken = tokens.accessToken,
          .idToken = tokens.idToken,
          .principal = {.userId = *userId, .username = optionalText(claims, "cognito:username").value_or("")},
          .attributes = attributesIn(claims)};
}

}  // namespace

void NativeCognitoAuthClient::configure(const NativeCognitoConfiguration& configuration) {
  auto key = configuration.bindingKey();
  if (binding_) {
    if (binding_ != key) throw NativeAuthFailure::configurationMissing();
    return;
  }
  configuration.validate();
  client_.configure(configuration);
  binding_ = std::move(key);
}

Task<bool> NativeCognitoAuthClient::signUp(std::string email, std::string password, std::string name,
                                           NativeCognitoConfiguration configuration) {
  constexpr std::size_t kLongestName = 256;
  configure(configuration);
  NativeAuthInputPolicy::validateEmail(email);
  NativeAuthInputPolicy::validatePassword(password);
  require(!name.empty() && characterCount(name) <= kLongestName, "name");
  co_return co_await asked(client_.signUp(email, password, {{"email", email}, {"name", name}}));
}

Task<> NativeCognitoAuthClient::confirmSignUp(std::string email, std::string code,
                                              NativeCognitoConfiguration configuration) {
  configure(configuration);
  NativeAuthInputPolicy::validateEmail(email);
  NativeAuthInputPolicy::validateCode(code);
  try {
    co_await asked(client_.confirmSignUp(email, code));
  } catch (const NativeAuthUIError& error) {
    // Confirmed before, by an attempt whose answer was lost.
    if (error.code() != "NotAuthorizedException") throw;
  }
}

Task<> NativeCognitoAuthClient::resendSignUpCode(std::string email,
                                                 NativeCognitoConfiguration configuration) {
  configure(configuration);
  NativeAuthInputPolicy::validateEmail(email);
  co_await asked(client_.resendSignUpCode(email));
}

Task<NativeAuthSignInResult> NativeCognitoAuthClient::signIn(std::string email, std::string password,
                                                             NativeCognitoConfiguration configuration) {
  configure(configuration);
  NativeAuthInputPolicy::validateEmail(email);
  NativeAuthInputPolicy::validatePassword(password);
  co_return signInResult(co_await asked(client_.signIn(email, password)));
}

Task<NativeAuthSignInResult> NativeCognitoAuthClient::confirmSignIn(
    NativeAuthChallenge challenge, std::string response, std::map<std::string, std::string> attributes,
    NativeCognitoConfiguration configuration) {
  configure(configuration);
  const bool setsPassword = challenge.name == "NEW_PASSWORD_REQUIRED";
  if (setsPassword) {
    NativeAuthInputPolicy::validatePassword(response);
  } else {
    NativeAuthInputPolicy::validateCode(response);
  }
  checkAttributes(attributes, challenge.requiredAttributes);
  try {
    auto question = client_.confirmSignIn(response, attributes);
    auto answer = setsPassword ? askedForPassword(std::move(question)) : asked(std::move(question));
    co_return signInResult(co_await std::move(answer));
  } catch (const IdentityClientError& error) {
    if (error.kind() != IdentityClientError::Kind::sessionExpired) throw;
    throw NativeAuthUIError("ChallengeExpired");
  }
}

Task<> NativeCognitoAuthClient::signInWithWebUI(NativeSignInProvider provider,
                                                NativeCognitoConfiguration configuration,
                                                Ref<GtkWindow> presenter,
                                                std::optional<std::string> loginHint) {
  configure(configuration);
  require(static_cast<bool>(presenter), "presentation window");
  co_await asked(client_.signInWithWebUI(provider, loginHint, presenter));
}

Task<std::optional<NativeAuthTokens>> NativeCognitoAuthClient::fetchTokens(bool forceRefresh) {
  const auto tokens = co_await asked(client_.fetchTokens(forceRefresh));
  if (!tokens) co_return std::nullopt;
  co_return authTokens(*tokens);
}

Task<NativeCredentialSnapshot> NativeCognitoAuthClient::fetchCredentials(bool forceRefresh) {
  co_return co_await asked(client_.fetchCredentials(forceRefresh));
}

Task<> NativeCognitoAuthClient::resetPassword(std::string email, NativeCognitoConfiguration configuration) {
  configure(configuration);
  NativeAuthInputPolicy::validateEmail(email);
  try {
    co_await asked(client_.resetPassword(email));
  } catch (const NativeAuthUIError& error) {
    // So the pool refuses whoever was invited and has chosen no password yet.
    if (error.code() == "NotAuthorizedException") throw NativeAuthUIError("PasswordNotChosen");
    if (error.code() != "UserNotFoundException") throw;
  }
}

Task<> NativeCognitoAuthClient::confirmResetPassword(std::string email, std::string code,
                                                     std::string newPassword,
                                                     NativeCognitoConfiguration configuration) {
  configure(configuration);
  NativeAuthInputPolicy::validateEmail(email);
  NativeAuthInputPolicy::validatePassword(newPassword);
  NativeAuthInputPolicy::validateCode(code);
  co_await askedForPassword(client_.confirmResetPassword(email, newPassword, code));
}

Task<> NativeCognitoAuthClient::updatePassword(std::string oldPassword, std::string newPassword,
                                               NativeCognitoConfiguration configuration) {
  configure(configuration);
  NativeAuthInputPolicy::validatePassword(oldPassword);
  NativeAuthInputPolicy::validatePassword(newPassword);
  try {
    co_await askedForPassword(client_.updatePassword(oldPassword, newPassword));
  } catch (const NativeAuthUIError& refusal) {
    if (refusal.code() != "NotAuthorizedException") throw;
    throw NativeAuthUIError("CurrentPasswordIncorrect");
  }
}

Task<> NativeCognitoAuthClient::signOut(bool global) {
  if (binding_) {
    co_await client_.signOut(global);
  } else {
    co_await client_.forget();
  }
}

}  // namespace velmor
