#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "core/failure.h"
#include "core/json.h"

namespace velmor {

/// Names what is wrong with the configuration that ships inside the program.
class NativeCognitoConfigurationError : public Failure {
 public:
  explicit NativeCognitoConfigurationError(const std::string& detail)
      : Failure("The native Cognito configuration is missing or invalid: " + detail + ".") {}
};

/// The identity provider's pools and hosted pages that this installation signs in with.
struct NativeCognitoConfiguration {
  std::string region;
  std::string userPoolId;
  std::string clientId;
  std::string identityPoolId;
  std::string domain;
  std::string signInRedirect;
  std::string signOutRedirect;
  std::vector<std::string> scopes;

  /// Reads and checks the program's own configuration. Besides `NativeCognitoConfigurationError`, a file
  /// that cannot be read gives `std::system_error` and a damaged one `Json::exception`.
  static NativeCognitoConfiguration load();
  /// The same for the text of such a file.
  static NativeCognitoConfiguration parse(std::string_view text);

  void validate() const;
  /// The address of the user pool, by which its tokens name it.
  std::string issuerURL() const;
  /// Where the identity pools of the region answer.
  std::string identityPoolsURL() const;
  /// Equal for configurations that sign in at the same place, whatever the order of their scopes.
  std::string bindingKey() const;
  /// The form for the page.
  Json payload() const;
};

}  // namespace velmor
