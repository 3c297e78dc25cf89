// Signing in: by password and what the pool asks after it, and on the provider's own pages.
#include <array>
#include <utility>

#include "core/auth_failure.h"
#include "identity/cognito_client.h"
#include "identity/identity_error.h"
#include "identity/srp.h"
#include "platform/crypto.h"

namespace velmor {
namespace {

using Kind = IdentityClientError::Kind;

/// The name under which a challenge takes its answer.
std::string answerName(const std::string& challenge) {
  // "SMS_MFA" takes its answer as "SMS_MFA_CODE"; a demand for a new password is the one exception
  // to that pattern.
  return challenge == "NEW_PASSWORD_REQUIRED" ? "NEW_PASSWORD" : challenge + "_CODE";
}

/// Whoever has a password: a person in a pool, or a device in a group.
struct Owner {
  // For a person this is the pool id after its underscore, for a device its group key.
  std::string group;
  std::string name;
  std::string password;
};

/// The answers to a question for the proof of a password.
Json proofBy(const Owner& owner, const SrpExchange& exchange, const Json& asked, Clock::Date date) {
  const SrpExchange::Challenge challenge{.userId = owner.name,
                                         .salt = requiredText(asked, "SALT"),
                                         .publicValue = requiredText(asked, "SRP_B"),
                                         .secretBlock = requiredText(asked, "SECRET_BLOCK")};
  // The signature covers this time, and the same text is sent beside it. Reading the clock twice
  // could give two texts and a proof that doesn't hold.
  const auto time = srpTimestamp(date);
  return {{"PASSWORD_CLAIM_SECRET_BLOCK", challenge.secretBlock},
          {"PASSWORD_CLAIM_SIGNATURE", exchange.proof(challenge, owner.group, owner.password, time)},
          {"TIMESTAMP", time}};
}

template <std::size_t size>
std::array<std::uint8_t, size> randomBytes() {
  std::array<std::uint8_t, size> bytes;
  fillRandom(bytes);
  return bytes;
}

}  // namespace

// Tries first with the remembered device, then once more without it if the reason is
// resourceNotFound. A coroutine can't await inside a catch handler, so the handler only falls
// through to the second attempt. Both calls copy the name and the password, which must still be
// intact for the second.
Task<std::optional<IdentityChallenge>> CognitoClient::signIn(std::string username, std::string password) {
  pending_.reset();
  try {
    co_return co_await signInFrom(true, username, password);
  } catch (const IdentityClientError& error) {
    if (error.reason() != IdentityServiceReason::resourceNotFound) throw;
  }
  // The pool no longer knows this device.
  co_return co_await signInFrom(false, username, password);
}

Task<std::optional<IdentityChallenge>> CognitoClient::signInFrom(bool knownDevice, std::string username,
                                                                 std::string password) {
  // One exchange has to serve the whole attempt: the proof further down is computed from the
  // secret behind the public value sent here.
  const SrpExchange exchange;
  const auto opening = co_await userPool(
      "InitiateAuth", {{"ClientId", configuration().clientId},
                       {"AuthFlow", "USER_SRP_AUTH"},
                       {"AuthParameters", {{"USERNAME", username}, {"SRP_A", exchange.publicValue()}}}});
  Pending pending{.challenge = "PASSWORD_VERIFIER",
                  .session = optionalText(opening, "Session").value_or(""),
                  .userId = username,
                  .device = {}};
  // The pool may ask something else first or name no challenge at all; then there is no password
  // to prove, and proceed() deals with the reply.
  if (optionalText(opening, "ChallengeName") != pending.challenge) {
    co_return co_await proceed(opening, pending);
  }
  const auto asked = part(opening, "ChallengeParameters");
  // The pool's own id for the person may differ from the name that was typed. The proof, the
  // device lookup and the later answers all use this one.
  pending.userId = requiredText(asked, "USER_ID_FOR_SRP");
  // Once set, the device's key goes along with each later answer of this sign-in, which is why the
  // second attempt of signIn() leaves it out.
  if (knownDevice) pending.device = co_await devices_.find(pending.userId);
  const auto& pool = configuration().userPoolId;
  // The group of "eu-west-1_Ab12" is "Ab12". Without an underscore, npos + 1 wraps to 0 and the
  // whole id is taken.
  const auto proof =
      proofBy({.group = pool.substr(pool.find('_') + 1), .name = pending.userId, .password = password},
              exchange, asked, clock_.date());
  co_return co_await proceed(co_await answerChallenge(pending, proof), pending);
}

Task<std::optional<IdentityChallenge>> CognitoClient::confirmSignIn(
    std::string answer, std::map<std::string, std::string> attributes) {
  if (!pending_) throw IdentityClientError(Kind::sessionExpired, "no challenge is open");
  // Works on a copy, so a refused answer leaves pending_ open for another try. On success
  // proceed() replaces it with the next challenge, or begin() clears it.
  const auto pending = *pending_;
  Json answers = {{answerName(pending.challenge), answer}};
  // An attribute "name" is sent as "userAttributes.name", next to the answer itself.
  for (const auto& [name, value] : attributes) answers["userAttributes." + name] = value;
  try {
    co_return co_await proceed(co_await answerChallenge(pending, answers), pending);
  } catch (const IdentityClientError& error) {
    // A wrong answer has reasons of its own; this is a challenge that stood open for too long.
    if (error.kind() == Kind::notAuthorized) throw IdentityClientError(Kind::sessionExpired, error.what());
    throw;
  }
}

// Adds what each answer has in common to the answers given. The session ties the answer to the
// question before it and is left out when the pool gave none.
Task<Json> CognitoClient::answerChallenge(Pending pending, Json answers) {
  answers["USERNAME"] = pending.userId;
  if (pending.device) answers["DEVICE_KEY"] = pending.device->key;
  Json question = {{"ClientId", configuration().clientId},
                   {"ChallengeName", pending.challenge},
                   {"ChallengeResponses", answers}};
  if (!pending.session.empty()) question["Session"] = pending.session;
  co_return co_await userPool("RespondToAuthChallenge", question);
}

// Takes a reply to its end: tokens begin the session and return no challenge, a question about the
// device is answered here, and any other question is stored in pending_ and returned to the
// caller.
Task<std::optional<IdentityChallenge>> CognitoClient::proceed(Json reply, Pending answered) {
  const auto result = part(reply, "AuthenticationResult");
  if (!result.empty()) {
    const auto tokens = ownTokens(result);
    // A new device is confirmed before the session begins, because the renewal must carry its key.
    // If that fails, begin() isn't reached and no session is started.
    if (const auto offered = part(result, "NewDeviceMetadata"); !offered.empty()) {
      answered.device = co_await confirmDevice(offered, tokens.accessToken, answered.userId);
    }
    SessionRenewal renewal{.refreshToken = requiredText(result, "RefreshToken"), .deviceKey = {}};
    if (answered.device) renewal.deviceKey = answered.device->key;
    co_await begin(renewal, tokens);
    co_return std::nullopt;
  }
  answered.challenge = requiredText(reply, "ChallengeName");
  answered.session = optionalText(reply, "Session").value_or("");
  // The person has nothing to answer here, so the device proves itself and the next reply takes
  // the same path. Without a remembered device the question goes to the caller like any other.
  if (answered.challenge == "DEVICE_SRP_AUTH" && answered.device) {
    co_return co_await proceed(co_await proveDevice(answered), answered);
  }
  IdentityChallenge challenge{.name = answered.challenge, .parameters = {}};
  const auto parameters = part(reply, "ChallengeParameters");
  for (const auto& [name, value] : parameters.items()) {
    // Parameters that aren't text are dropped, since the challenge holds only strings.
    if (value.is_string()) challenge.parameters[name] = value.get<std::string>();
  }
  // Stored last, so a failure further up leaves the earlier pending_ as it was.
  pending_ = std::move(answered);
  co_return challenge;
}

// Takes two rounds: the first sends the public value and gets the salt and the secret block, the
// second sends the proof under its own challenge name and the new session. The reference to the
// device stays valid because pending is this coroutine's own copy.
Task<Json> CognitoClient::proveDevice(Pending pending) {
  const auto& device = *pending.device;
  const SrpExchange exchange;
  try {
    const auto reply = co_await answerChallenge(pending, {{"SRP_A", exchange.publicValue()}});
    pending.challenge = "DEVICE_PASSWORD_VERIFIER";
    pending.session = optionalText(reply, "Session").value_or("");
    const auto proof = proofBy({.group = device.groupKey, .name = device.key, .password = device.password},
                               exchange, part(reply, "ChallengeParameters"), clock_.date());
    co_return co_await answerChallenge(pending, proof);
  } catch (const IdentityClientError& error) {
    // The person's own password was right.
    if (error.kind() != Kind::notAuthorized) throw;
    // As notAuthorized this would look like a wrong password. The changed reason makes signIn()
    // start again without the device; confirmSignIn() doesn't retry and passes the error on.
    throw IdentityClientError(Kind::service, error.what(), IdentityServiceReason::resourceNotFound);
  }
}

/// Without this the pool would refuse to renew the session.
Task<RememberedDevice> CognitoClient::confirmDevice(Json offered, std::string accessToken,
                                                    std::string userId) {
  // The device's password is made up here from 32 random bytes. The pool receives only the salt
  // and the verifier computed from it, never the password itself.
  const RememberedDevice device{.key = requiredText(offered, "DeviceKey"),
                                .groupKey = requiredText(offered, "DeviceGroupKey"),
                                .password = base64(randomBytes<32>())};
  const auto secret = srpVerifier(device.groupKey, device.key, device.password, randomBytes<16>());
  co_await userPool("ConfirmDevice", {{"AccessToken", accessToken},
                                      {"DeviceKey", device.key},
                                      {"DeviceSecretVerifierConfig",
                                       {{"Salt", secret.salt}, {"PasswordVerifier", secret.verifier}}}});
  // Kept only after the pool has accepted the device, so a refused confirmation leaves nothing
  // behind to be tried at the next sign-in.
  co_await devices_.keep(userId, device);
  co_return device;
}

Task<> CognitoClient::signInWithWebUI(NativeSignInProvider provider, std::optional<std::string> loginHint,
                                      Ref<GtkWindow> parent) {
  pending_.reset();
  // Holds the random state and verifier of this attempt. The callbacks below refer to it, and
  // tokenForm() needs the same object, so it must outlive the pages.
  const HostedSignIn attempt(configuration(), provider, std::move(loginHint));
  auto& pages = provider == NativeSignInProvider::google ? pages_.google : pages_.apple;
  std::string answer;
  try {
    answer = co_await pages.present(
        {.url = attempt.pageUrl(),
         .parent = parent,
         .isAnswer = [&attempt](const std::string& address) { return attempt.isAnswer(address); },
         .isRefusal = [&attempt](const std::string& address) { return attempt.isRefusal(address); },
         .signOut = signOutPage()});
  } catch (const WebSignInClosed& closed) {
    // Closing the window is reported as a cancellation by the person, apart from the network and
    // certificate failures below.
    throw IdentityClientError(Kind::service, closed.what(), IdentityServiceReason::userCancelled);
  } catch (const WebSignInUnreachable& unreachable) {
    throw IdentityClientError(
        Kind::service, unreachable.what(),
        unreachable.refusedCertificate ? IdentityServiceReason::certificate : IdentityServiceReason::network);
  }
  const auto result = co_await hostedTokens(attempt.tokenForm(answer));
  // No device takes part in a hosted sign-in, so the renewal has no device key and is marked as
  // hosted instead.
  co_await begin({.refreshToken = requiredText(result, "RefreshToken"), .deviceKey = {}, .hosted = true},
                 ownTokens(result));
}

Task<> CognitoClient::begin(SessionRenewal renewal, UserPoolTokens tokens) {
  // The session comes first: if it can't be begun, renewing_ and pending_ stay as they were.
  co_await session_.begin(std::move(renewal), std::move(tokens));
  renewing_.reset();
  pending_.reset();
}

}  // namespace velmor
