#pragma once

#include <string>

#include "core/failure.h"

namespace velmor {

/// The failure of signing in and of everything that refuses work while the session changes.
class NativeAuthFailure : public Failure {
 public:
  enum class Kind { keychain, invalidInput, configurationMissing, signedOut, offline, sessionChanged, busy };

  static NativeAuthFailure keychain();
  /// Of the same kind: the keyring has no room for what it must keep.
  static NativeAuthFailure diskFull();
  /// `field` is a word for the person, such as "email address".
  static NativeAuthFailure invalidInput(std::string field);
  static NativeAuthFailure configurationMissing();
  static NativeAuthFailure signedOut();
  static NativeAuthFailure offline();
  static NativeAuthFailure sessionChanged();
  static NativeAuthFailure busy();
  /// Of the same kind: something else than signing in is under way, and `text` says what to do.
  static NativeAuthFailure busy(std::string text);

  Kind kind() const { return kind_; }
  const std::string& field() const { return field_; }

 private:
  NativeAuthFailure(Kind kind, std::string text, std::string field = {})
      : Failure(std::move(text)), kind_(kind), field_(std::move(field)) {}
  Kind kind_;
  std::string field_;
};

}  // namespace velmor
