/*
 * Loads the sign-in settings that ship with the program and derives from them the addresses and
 * the key that identify where a person signs in. The path runs from file to text to JSON to a
 * filled struct, and validate() must pass before parse() hands the struct out. The address and key
 * methods check nothing themselves, so a struct filled by other means needs validate() first.
 */
#include "identity/cognito_configuration.h"

#include <algorithm>
#include <set>
#include <utility>

#include "core/build_settings.h"
#include "core/bytes.h"
#include "core/text.h"
#include "platform/files.h"
#include "platform/resources.h"

namespace velmor {
namespace {

// Counted in bytes and checked before parsing, so a larger text never reaches the JSON parser.
constexpr std::size_t kLargest = 65'536;

// The detail becomes part of the error's sentence, so callers pass the name of a field and not its
// value.
void require(bool holds, const char* detail) {
  if (!holds) throw NativeCognitoConfigurationError(detail);
}

/// Whether the text is `region`, `separator` and a rest that matches.
bool belongsTo(const std::string& region, char separator, std::string_view text, const char* rest) {
  // With region "eu-west-1" and separator '_', the text "eu-west-1_Ab12" leaves "Ab12" for the
  // pattern.
  const auto start = region + separator;
  return text.starts_with(start) && matches(text.substr(start.size()), rest);
}

// Replaces the first "{region}" only and leaves a host without one as it is. The result ends in a
// slash, on which issuerURL() relies when it appends the pool id.
std::string regional(std::string_view host, const std::string& region) {
  std::string url = "https://" + std::string(host) + "/";
  constexpr std::string_view kRegion = "{region}";
  if (const auto place = url.find(kRegion); place != std::string::npos) {
    url.replace(place, kRegion.size(), region);
  }
  return url;
}

// A missing field throws from at(), except for clientId: it becomes empty here, and validate()
// then refuses it under its own name.
NativeCognitoConfiguration read(const Json& form) {
  NativeCognitoConfiguration configuration;
  form.at("region").get_to(configuration.region);
  form.at("userPoolId").get_to(configuration.userPoolId);
  configuration.clientId = optionalText(form, "clientId").value_or("");
  form.at("identityPoolId").get_to(configuration.identityPoolId);
  form.at("domain").get_to(configuration.domain);
  form.at("signInRedirect").get_to(configuration.signInRedirect);
  form.at("signOutRedirect").get_to(configuration.signOutRedirect);
  form.at("scopes").get_to(configuration.scopes);
  return configuration;
}

}  // namespace

NativeCognitoConfiguration NativeCognitoConfiguration::load() {
  const auto file = resource("MobileConfiguration.json");
  require(exists(file), "bundled configuration");
  return parse(textOf(readFile(file, 1 << 20)));
}

NativeCognitoConfiguration NativeCognitoConfiguration::parse(std::string_view text) {
  require(text.size() <= kLargest, "MobileConfiguration");
  const Json form = parseJson(text);
  const auto authDomain = form.at("authDomain").get<std::string>();
  const auto configuration = read(form.at("cognito"));
  configuration.validate();
  // The domain stands twice in the file, outside and inside "cognito". Both must agree, but case
  // is ignored because host names don't distinguish it.
  require(asciiLowerCased(authDomain) == asciiLowerCased(configuration.domain), "authDomain");
  return configuration;
}

void NativeCognitoConfiguration::validate() const {
  const std::pair<const char*, const std::string&> texts[] = {
      {"region", region},
      {"userPoolId", userPoolId},
      {"clientId", clientId},
      {"identityPoolId", identityPoolId},
      {"domain", domain},
      {"signInRedirect", signInRedirect},
      {"signOutRedirect", signOutRedirect},
  };
  for (const auto& [name, text] : texts) require(!text.empty() && trimmed(text) == text, name);

  require(matches(region, "[a-z]{2}(?:-[a-z]+)+-[0-9]+"), "region");
  // The limit of 55 covers the whole id, with the region and the underscore.
  require(userPoolId.size() <= 55 && belongsTo(region, '_', userPoolId, "[A-Za-z0-9]+"), "userPoolId");
  require(matches(clientId, "[A-Za-z0-9]{1,128}"), "clientId");
  require(belongsTo(region, ':', identityPoolId, "[A-Fa-f0-9]{8}(?:-[A-Fa-f0-9]{4}){3}-[A-Fa-f0-9]{12}"),
          "identityPoolId");
  // A label has 1 to 63 characters and no hyphen at either end: one character, then optionally up
  // to 61 and a last one.
  const std::string label = "[A-Za-z0-9](?:[A-Za-z0-9-]{0,61}[A-Za-z0-9])?";
  // At least two labels are needed, and the lookahead refuses a last one made of digits alone:
  // "a.b.12" fails, "a.b.c2" passes.
  const auto host = "(?:" + label + "\\.)+(?![0-9]+$)" + label;
  require(domain.size() <= 253 && matches(domain, host.c_str()), "domain");
  require(signInRedirect == "velmorlaw://callback" && signOutRedirect == "velmorlaw://signout", "redirects");

  // A scope listed twice makes the set smaller than the list, which refuses duplicates. Spaces are
  // refused inside a scope because HostedSignIn::pageUrl() joins the scopes with them.
  const std::set<std::string> distinct(scopes.begin(), scopes.end());
  require(distinct.size() == scopes.size() && distinct.contains("openid") && distinct.contains("email") &&
              distinct.contains("profile") &&
              std::ranges::all_of(
                  scopes, [](const auto& scope) { return matches(scope, "[^\\s\\p{Z}\\p{Cc}\\p{Cf}]+"); }),
          "scopes");
}

std::string NativeCognitoConfiguration::issuerURL() const {
  return regional(build::kIdentityEndpoint, region) + userPoolId;
}

std::string NativeCognitoConfiguration::identityPoolsURL() const {
  return regional(build::kIdentityPoolEndpoint, region);
}

// The region and the pool id enter through issuerURL(). The set sorts the scopes, so "openid,
// email" and "email, openid" both end in "|email|openid". Changing the separator or the order of
// the parts changes the key of every configuration.
std::string NativeCognitoConfiguration::bindingKey() const {
  auto key = issuerURL();
  for (const auto& part : {clientId, identityPoolId, domain, signInRedirect, signOutRedirect})
    key += "|" + part;
  for (const auto& scope : std::set(scopes.begin(), scopes.end())) key += "|" + scope;
  return key;
}

Json NativeCognitoConfiguration::payload() const {
  return {{"region", region},
          {"userPoolId", userPoolId},
          {"clientId", clientId},
          {"identityPoolId", identityPoolId},
          {"domain", domain},
          {"signInRedirect", signInRedirect},
          {"signOutRedirect", signOutRedirect},
          {"scopes", scopes}};
}

}  // namespace velmor
