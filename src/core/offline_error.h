#pragma once

#include <string>

#include "core/failure.h"

namespace velmor {

/// The failure of everything that touches an account's offline data. The program compares `kind()`. The page
/// gets only the text: `web/assets/native.js` has those that it compares.
class OfflineError : public Failure {
 public:
  enum class Kind {
    invalidManifest,
    invalidAsset,
    configuration,
    locked,
    accountChanged,
    notFound,
    capacity,
    cancelled,
    corrupted,
    unauthorized,
  };

  static OfflineError invalidManifest(const char* detail);
  static OfflineError invalidAsset(const char* detail);
  /// A detail that is not written in the code may hold something from outside, which no log is told.
  static OfflineError invalidManifest(const std::string& detail);
  static OfflineError invalidAsset(const std::string& detail);
  static OfflineError configuration(const std::string& detail);
  static OfflineError locked();
  static OfflineError accountChanged();
  static OfflineError notFound();
  static OfflineError capacity();
  /// Of the same kind, but another limit would not help.
  static OfflineError diskFull();
  static OfflineError cancelled();
  static OfflineError corrupted();
  static OfflineError unauthorized();

  Kind kind() const { return kind_; }
  const char* code() const;

 private:
  OfflineError(Kind kind, std::string text) : Failure(std::move(text)), kind_(kind) {}
  OfflineError(Kind kind, std::string text, std::string cause)
      : Failure(std::move(text), std::move(cause)), kind_(kind) {}
  Kind kind_;
};

}  // namespace velmor
