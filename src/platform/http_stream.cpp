#include "platform/http_stream.h"

#include "core/text.h"
#include "platform/http_failure.h"
#include "platform/network_thread.h"

namespace velmor {
namespace {

constexpr auto kLongestFilling = 200 * G_TIME_SPAN_MILLISECOND;

/// Fills one piece. The library gives at most 16 KiB at a time; to wake a task for each would double the
/// cost of a download.
struct Filling {
  std::shared_ptr<Bytes> buffer;
  std::size_t filled = 0;
  gint64 end = g_get_monotonic_time() + kLongestFilling;

  static void start(GInputStream* body, std::shared_ptr<Bytes> buffer, GCancellable* stop,
                    GAsyncReadyCallback ready, gpointer data) {
    GTask* const task = g_task_new(body, stop, ready, data);
    const auto release = [](gpointer filling) { delete static_cast<Filling*>(filling); };
    g_task_set_task_data(task, new Filling{std::move(buffer)}, release);
    next(task);
  }
  static std::size_t finish(GAsyncResult* result, GError** error) {
    return static_cast<std::size_t>(std::max<gssize>(0, g_task_propagate_int(G_TASK(result), error)));
  }

 private:
  static void next(GTask* task) {
    const auto* filling = static_cast<Filling*>(g_task_get_task_data(task));
    g_input_stream_read_async(G_INPUT_STREAM(g_task_get_source_object(task)),
                              filling->buffer->data() + filling->filled,
                              filling->buffer->size() - filling->filled, G_PRIORITY_DEFAULT,
                              g_task_get_cancellable(task), &Filling::arrived, task);
  }
  static void arrived(GObject* body, GAsyncResult* result, gpointer data) {
    auto* const task = static_cast<GTask*>(data);
    auto* const filling = static_cast<Filling*>(g_task_get_task_data(task));
    GError* error = nullptr;
    const auto count = g_input_stream_read_finish(G_INPUT_STREAM(body), result, &error);
    if (error) {
      g_task_return_error(task, error);
    } else {
      filling->filled += static_cast<std::size_t>(count);
      const bool hasRoom = count > 0 && filling->filled < filling->buffer->size();
      if (hasRoom && g_get_monotonic_time() < filling->end) return next(task);
      g_task_return_int(task, static_cast<gssize>(filling->filled));
    }
    g_object_unref(task);
  }
};

}  // namespace

std::optional<std::string> HttpResponse::header(std::string_view name) const {
  std::optional<std::string> joined;
  for (const auto& [other, value] : headers) {
    if (asciiLowerCased(other) != asciiLowerCased(name)) continue;
    joined = joined ? *joined + ", " + value : value;
  }
  return joined;
}

std::string HttpResponse::mimeType() const {
  const auto type = header("Content-Type").value_or("");
  return asciiLowerCased(trimmed(type.substr(0, type.find(';'))));
}

Task<std::size_t> HttpStream::read(std::shared_ptr<Bytes> buffer) {
  const auto size = co_await httpWithin(
      clock_, longestSilence_,
      gioCall<std::size_t>(
          [body = body_, buffer](auto* stop, auto ready, auto data) {
            Filling::start(body->get(), buffer, stop, ready, data);
          },
          [](auto*, auto* result, auto** error) { return Filling::finish(result, error); }, networkLoop()));
  arrived_ += size;
  // The library lets a server that closes its connection send less than it announced.
  if (size == 0 && arrived_ < announced_.value_or(0)) {
    throw HttpFailure(HttpFailure::Kind::connection);
  }
  co_return size;
}

}  // namespace velmor
