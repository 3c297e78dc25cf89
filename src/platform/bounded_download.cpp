/*
 * Downloads an answer piece by piece into a new file while checking its length and media type and
 * reporting progress. `download` wraps `fetch` in a time limit and a capacity check and runs it as
 * a part that can be cancelled. `invalidate` reaches running downloads through the shared stop
 * source, and later ones through the missing client.
 */
#include "platform/bounded_download.h"

#include <fcntl.h>

#include <algorithm>
#include <chrono>
#include <utility>

#include "core/offline_error.h"
#include "core/worker.h"
#include "platform/open_file.h"
#include "platform/within_capacity.h"

using namespace std::chrono_literals;

namespace velmor {
namespace {

constexpr auto kBetweenReports = 500ms;
constexpr std::size_t kPiece = 1'048'576;
constexpr std::size_t kReason = 4'096;

/// As long as the largest answer takes on the slowest line that still gets anywhere, 2 kB a second.
Clock::Duration longestFor(std::uint64_t maximumBytes) { return 15min + maximumBytes / 2000 * 1s; }

struct Bounds {
  std::uint64_t maximumBytes;
  std::optional<BoundedDownloadTransport::MimeLimits> mimeLimits;

  /// Throws unless the answer may be that long.
  void require(const HttpResponse& head, std::uint64_t bytes) const {
    // The smaller limit wins: with 10 MB from the caller and 4 MB for the type, an answer of 5 MB
    // throws.
    auto limit = maximumBytes;
    const auto mimeType = head.mimeType();
    if (mimeLimits && !mimeType.empty()) {
      const auto found = mimeLimits->find(mimeType);
      if (found == mimeLimits->end()) throw OfflineError::invalidAsset("The content type is not permitted.");
      limit = std::min(limit, found->second);
    }
    if (bytes > limit) throw TooLongAnswer(head);
  }
};

class Reports {
 public:
  Reports(ContentDownloadTransport::Progress progress, Clock& clock)
      : progress_(std::move(progress)), clock_(clock) {}

  void add(std::uint64_t arrived) {
    // Amounts that come too early are dropped, not kept for later: of pieces at 0, 200 and 600 ms
    // the first and third are told. The last amount may therefore go untold.
    if (!progress_ || (last_ && clock_.now() - *last_ < kBetweenReports)) return;
    last_ = clock_.now();
    progress_(arrived);
  }

 private:
  ContentDownloadTransport::Progress progress_;
  Clock& clock_;
  std::optional<Clock::Instant> last_;
};

/// Writes each piece on a worker, where a slow disk stops nobody, while the next one arrives. A body that
/// breaks the bounds is given up with its first piece.
Task<Download> fetch(HttpClient client, HttpRequest request, std::filesystem::path folder, Bounds bounds,
                     Reports reports) {
  auto stream = co_await client.open(request);
  Download download{TransitFile(folder, "velmor-download-"), stream.response()};
  const auto file = co_await onWorker([path = download.file.path()] {
    // `O_EXCL` makes this fail if the name is taken, so no existing file is written over.
    return std::make_shared<const OpenFile>(path, O_WRONLY | O_CREAT | O_EXCL, S_IRUSR | S_IWUSR);
  });
  auto piece = std::make_shared<Bytes>(kPiece);
  auto next = std::make_shared<Bytes>(kPiece);
  std::uint64_t arrived = 0;
  auto size = co_await stream.read(piece);
  if (download.response.status >= 400) {
    // Taken from the first read alone, so it may be shorter than `kReason` even if the body is
    // longer.
    const auto reason = ByteView(*piece).first(std::min(size, kReason));
    download.response.body.assign(reason.begin(), reason.end());
  }
  while (size > 0) {
    arrived += size;
    // The announced length counts from the first piece, so an answer that announces too much fails
    // before anything is written.
    bounds.require(download.response, std::max(arrived, stream.announced().value_or(0)));
    const Part<> writing([file, piece, size]() -> Task<> {
      co_await onWorker([file, piece, size] { file->write(ByteView(*piece).first(size)); });
    });
    reports.add(arrived);
    size = co_await stream.read(next);
    // The write must be over before the swap: `next` then becomes the buffer just written, and the
    // following read fills it anew.
    co_await writing;
    std::swap(piece, next);
  }
  co_return download;
}

}  // namespace

BoundedDownloadTransport::BoundedDownloadTransport(HttpClient client, std::filesystem::path folder,
                                                   std::optional<MimeLimits> mimeLimits, Clock& clock)
    : client_(std::move(client)),
      folder_(std::move(folder)),
      mimeLimits_(std::move(mimeLimits)),
      clock_(clock) {}

Task<Download> BoundedDownloadTransport::download(HttpRequest request, std::uint64_t maximumBytes,
                                                  Progress progress) {
  if (!client_) throw OfflineError::accountChanged();
  // The part holds its own copy of the client, so resetting `client_` does not take it from a
  // running download.
  Part<Download> work([client = *client_, request, folder = folder_,
                       bounds = Bounds{maximumBytes, mimeLimits_}, progress,
                       &clock = clock_]() -> Task<Download> {
    // For 20,000,000 bytes the limit is 15 minutes plus 10,000 seconds.
    co_return co_await httpWithin(
        clock, longestFor(bounds.maximumBytes),
        withinCapacity(fetch(client, request, folder, bounds, Reports(progress, clock))));
  });
  // Declared after `work`, so it is gone before `work` is and cannot cancel a part that no longer
  // exists.
  const std::stop_callback onInvalidation(invalidated_.get_token(), [&] { work.cancel(); });
  co_return co_await work;
}

void BoundedDownloadTransport::invalidate() {
  // The client goes first, because `request_stop` runs the callbacks at once, and whatever they
  // set off must already find none.
  client_.reset();
  invalidated_.request_stop();
}

}  // namespace velmor
