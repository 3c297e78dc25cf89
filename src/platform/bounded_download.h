#pragma once

#include <cstdint>
#include <filesystem>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <stop_token>
#include <string>
#include <utility>

#include "core/offline_error.h"
#include "core/task.h"
#include "platform/http.h"
#include "platform/transit_file.h"

namespace velmor {

struct Download {
  TransitFile file;
  /// Any status is an answer, a redirect too. The body is in the file; of a refusal the beginning is here as
  /// well, because it may tell why.
  HttpResponse response;
};

/// The answer is longer than it may be. Its head tells what it was.
class TooLongAnswer : public OfflineError {
 public:
  explicit TooLongAnswer(HttpResponse head)
      : OfflineError(invalidAsset("The downloaded content exceeds its declared size.")),
        head_(std::make_shared<const HttpResponse>(std::move(head))) {}
  const HttpResponse& head() const { return *head_; }

 private:
  std::shared_ptr<const HttpResponse> head_;  // Copying a failure must not fail.
};

/// Fetches answers into files of the folder for files in transit.
class ContentDownloadTransport {
 public:
  /// Told the bytes so far: on the first data, then at most twice a second.
  using Progress = std::function<void(std::uint64_t)>;

  virtual ~ContentDownloadTransport() = default;
  /// Throws `HttpFailure`, `TooLongAnswer` for more than `maximumBytes`, announced or arriving,
  /// `std::system_error` when the file cannot be written, and `OfflineError` on a full disk and once the
  /// transport was invalidated.
  virtual Task<Download> download(HttpRequest request, std::uint64_t maximumBytes,
                                  Progress progress = {}) = 0;
};

class BoundedDownloadTransport : public ContentDownloadTransport {
 public:
  /// The largest answer by media type, in lower case; other types are refused. An answer without a type is
  /// bounded by the caller alone.
  using MimeLimits = std::map<std::string, std::uint64_t>;

  BoundedDownloadTransport(HttpClient client, std::filesystem::path folder,
                           std::optional<MimeLimits> mimeLimits = {}, Clock& clock = Clock::system());

  Task<Download> download(HttpRequest request, std::uint64_t maximumBytes, Progress progress = {}) override;

  /// Cancels what runs and fails every later download with `OfflineError::accountChanged`.
  void invalidate();

 private:
  std::optional<HttpClient> client_;  // None once invalidated, so that its cookies are gone.
  std::filesystem::path folder_;
  std::optional<MimeLimits> mimeLimits_;
  Clock& clock_;
  std::stop_source invalidated_;
};

}  // namespace velmor
