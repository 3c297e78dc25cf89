/*
 * Records from the desktop's sound server and hands the sound on in blocks of 1,024 samples. start
 * builds a pipeline whose sink calls a Tap on another thread; the first sound completes start, and
 * all of it goes through the shared feed, which cuts the blocks and calls the consumer. stop, the
 * end of the pipeline or a new start clears that feed first and then drops the pipeline.
 */
#include "desktop/microphone.h"

#include <gio/gio.h>
#include <gst/app/gstappsink.h>

#include <mutex>
#include <utility>

#include "core/worker.h"
#include "desktop/sound_pipeline.h"
#include "platform/gobject.h"

namespace velmor {

/// Hands sound from the microphone's thread to a consumer that the main loop may take away at any moment.
class NativeSpeechAudioFeed {
 public:
  explicit NativeSpeechAudioFeed(NativeSpeechAudioInput::Consumer consumer)
      : consumer_(std::move(consumer)) {}

  void append(const Samples& samples) {
    const std::lock_guard lock(mutex_);
    if (!consumer_) return;
    waiting_.insert(waiting_.end(), samples.begin(), samples.end());
    auto start = waiting_.begin();
    // What doesn't fill a block waits for the next call: of two pieces of 700 samples the first
    // gives nothing, the second gives one block, and 376 samples stay.
    for (; waiting_.end() - start >= kBlock; start += kBlock) consumer_(Samples(start, start + kBlock));
    waiting_.erase(waiting_.begin(), start);
  }
  /// The consumer is not called any more.
  void clear() {
    // append holds the same lock while it calls the consumer, so once this returns no call is
    // still running.
    const std::lock_guard lock(mutex_);
    consumer_ = nullptr;
  }

 private:
  static constexpr std::ptrdiff_t kBlock = 1024;
  std::mutex mutex_;
  NativeSpeechAudioInput::Consumer consumer_;
  Samples waiting_;
};

namespace {

constexpr auto kElements =
    "pulsesrc client-name=Velmor.Law latency-time=64000 buffer-time=640000 ! "
    "audio/x-raw,format=S16LE,rate=16000,channels=1 ! "
    "appsink name=end sync=false";

Samples samplesOf(GstSample* sample) {
  GstBuffer* const buffer = gst_sample_get_buffer(sample);
  Samples samples(gst_buffer_get_size(buffer) / sizeof(std::int16_t));
  gst_buffer_extract(buffer, 0, samples.data(), samples.size() * sizeof(std::int16_t));
  return samples;
}

/// Takes the sound out of the pipeline.
struct Tap {
  std::shared_ptr<NativeSpeechAudioFeed> feed;
  Completion<> started;
  bool heard = false;

  static GstFlowReturn take(GstAppSink* end, gpointer self) {
    auto* tap = static_cast<Tap*>(self);
    const Owned<GstSample, gst_sample_unref> sample(gst_app_sink_pull_sample(end));
    if (!sample) return GST_FLOW_EOS;
    // This isn't the main loop's thread, so the waiting start is woken by way of post, and only
    // once.
    if (!std::exchange(tap->heard, true)) post([started = tap->started] { started.resolve(); });
    tap->feed->append(samplesOf(sample.get()));
    return GST_FLOW_OK;
  }
  static void release(gpointer self) { delete static_cast<Tap*>(self); }
};

}  // namespace

Microphone::Microphone(Clock& clock) : clock_(clock) {}
Microphone::~Microphone() { Microphone::stop(); }

Task<> Microphone::start(Consumer consumer, std::function<void(std::exception_ptr)> onLost) {
  stop();
  const Completion<> started;
  started_ = started;
  feed_ = std::make_shared<NativeSpeechAudioFeed>(std::move(consumer));
  const auto prepare = [feed = feed_, started](GstElement* pipeline) {
    const auto end = Ref<GstElement>::adopt(gst_bin_get_by_name(GST_BIN(pipeline), "end"));
    GstAppSinkCallbacks callbacks = {};
    callbacks.new_sample = &Tap::take;
    // The sink owns the Tap and frees it through release.
    gst_app_sink_set_callbacks(GST_APP_SINK(end.get()), &callbacks, new Tap{feed, started}, &Tap::release);
  };
  const auto ended = [this, started, onLost = std::move(onLost)](const Outcome<void>& end) {
    // A microphone has no end of its own, so an end without a failure also counts as a loss.
    const auto failure =
        end.succeeded() ? std::make_exception_ptr(SoundFailure(SoundFailure::Kind::missing)) : end.failure();
    feed_->clear();
    pipeline_.reset();
    // Before the first sound the failure comes out of start; after it, fail returns false and
    // onLost gets the failure.
    if (!started.fail(failure)) onLost(failure);
  };
  pipeline_ = std::make_unique<SoundPipeline>(
      SoundPipeline::Setup{.elements = kElements, .prepare = prepare, .onEnd = ended}, clock_);
  co_await started.wait();
}

void Microphone::stop() {
  if (feed_) feed_->clear();
  pipeline_.reset();
  started_.fail(Cancelled());
}

Task<bool> Microphone::isAllowed() {
  // The first look at a setting loads what stores them.
  co_return co_await onWorker([] {
    auto* const known = g_settings_schema_source_get_default();
    // GSettings ends the program when a schema or a key is missing, so both are looked up first.
    // Without them listening counts as allowed.
    const Owned<GSettingsSchema, g_settings_schema_unref> privacy(
        known ? g_settings_schema_source_lookup(known, "org.gnome.desktop.privacy", TRUE) : nullptr);
    if (!privacy || !g_settings_schema_has_key(privacy.get(), "disable-microphone")) return true;
    const auto settings = Ref<GSettings>::adopt(g_settings_new_full(privacy.get(), nullptr, nullptr));
    return g_settings_get_boolean(settings.get(), "disable-microphone") == FALSE;
  });
}

}  // namespace velmor
