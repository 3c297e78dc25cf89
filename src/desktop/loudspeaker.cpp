#include "desktop/loudspeaker.h"

#include <gst/app/gstappsrc.h>

#include <algorithm>
#include <deque>
#include <mutex>
#include <utility>

#include "core/run_queue.h"
#include "desktop/sound_pipeline.h"
#include "platform/gobject.h"

namespace velmor {
namespace {

// The queue holds what is spoken in the next seconds, so that the voice never keeps the ear waiting.
constexpr auto kElements =
    "appsrc name=start format=time caps=audio/x-raw,format=S16LE,rate=16000,channels=1,layout=interleaved ! "
    "queue max-size-time=3000000000 max-size-bytes=0 max-size-buffers=0 ! "
    "pulsesink name=end client-name=Velmor.Law";

// After a pause the sound goes on with the next buffer, so these must be short.
constexpr std::size_t kBuffer = kSampleRate / 50;
constexpr guint kTick = 20;

// Paused before so much has passed, some sound servers would stay silent afterwards for as long as the pause
// was.
constexpr GstClockTime kFirstSound = 300 * GST_MSECOND;

GstClockTime timeOf(std::size_t samples) { return gst_util_uint64_scale(samples, GST_SECOND, kSampleRate); }

}  // namespace

/// What is on its way. One thread of the pipeline fills it, another follows what is heard of it.
class Loudspeaker::Line : public std::enable_shared_from_this<Line> {
 public:
  Line(std::function<std::optional<Speech>()> next, std::weak_ptr<OnMark> onMark)
      : next_(std::move(next)), onMark_(std::move(onMark)) {}

  void connect(GstElement* pipeline) {
    const auto start = Ref<GstElement>::adopt(gst_bin_get_by_name(GST_BIN(pipeline), "start"));
    GstAppSrcCallbacks callbacks = {};
    callbacks.need_data = [](GstAppSrc* source, guint, gpointer self) { line(self).fill(source); };
    gst_app_src_set_callbacks(GST_APP_SRC(start.get()), &callbacks, keep(), &Line::release);
    follow(pipeline);
  }

  void pause() { pauses_ = true; }
  void resume(GstElement* pipeline) {
    pauses_ = false;
    pauseAt_.reset();
    if (!std::exchange(paused_, false)) return;
    gst_element_set_state(pipeline, GST_STATE_PLAYING);
    follow(pipeline);
  }

  /// The marks that were heard up to this moment of the sound, and not taken yet.
  std::vector<std::size_t> heardUntil(GstClockTime now) {
    const std::lock_guard lock(mutex_);
    while (!words_.empty() && words_.front().second <= now) words_.pop_front();
    std::vector<std::size_t> heard;
    for (; !marks_.empty() && marks_.front().first <= now; marks_.pop_front()) {
      heard.push_back(marks_.front().second);
    }
    return heard;
  }

 private:
  gpointer keep() { return new std::shared_ptr<Line>(shared_from_this()); }
  static void release(gpointer self) { delete static_cast<std::shared_ptr<Line>*>(self); }
  static Line& line(gpointer self) { return **static_cast<std::shared_ptr<Line>*>(self); }

  void fill(GstAppSrc* source) {
    std::optional<Speech> speech;
    do {
      speech = next_();
      if (!speech) {
        gst_app_src_end_of_stream(source);
        return;
      }
      note(*speech);
    } while (speech->samples.empty());

    for (std::size_t i = 0; i < speech->samples.size(); i += kBuffer) {
      const auto count = std::min(kBuffer, speech->samples.size() - i);
      GstBuffer* const buffer = gst_buffer_new_memdup(&speech->samples[i], count * sizeof(std::int16_t));
      GST_BUFFER_PTS(buffer) = timeOf(given_);
      GST_BUFFER_DURATION(buffer) = timeOf(count);
      given_ += count;
      if (gst_app_src_push_buffer(source, buffer) != GST_FLOW_OK) return;
    }
  }

  void note(const Speech& speech) {
    const std::lock_guard lock(mutex_);
    const auto firstWord = speech.words.empty() ? 0 : speech.words.front().first;
    if (speech.mark) marks_.emplace_back(timeOf(given_ + firstWord), *speech.mark);
    for (const auto& [start, end] : speech.words) {
      words_.emplace_back(timeOf(given_ + start), timeOf(given_ + end));
    }
  }

  /// Now, where no word is being said.
  GstClockTime endOfWord() {
    const std::lock_guard lock(mutex_);
    const bool inWord = !words_.empty() && words_.front().first < now_;
    return inWord ? words_.front().second : now_;
  }

  /// Calls `tick` on this thread for as long as the pipeline plays.
  void follow(GstElement* pipeline) {
    pipeline_ = pipeline;
    const Owned<GSource, g_source_unref> timer(g_timeout_source_new(kTick));
    g_source_set_callback(
        timer.get(), [](gpointer self) { return line(self).tick(); }, keep(), &Line::release);
    g_source_attach(timer.get(), g_main_context_get_thread_default());
  }

  gboolean tick() {
    gint64 position = 0;
    if (gst_element_query_position(pipeline_, GST_FORMAT_TIME, &position) == FALSE) return G_SOURCE_CONTINUE;
    now_ = static_cast<GstClockTime>(position);
    for (const auto mark : heardUntil(now_)) {
      post([onMark = onMark_, mark] {
        if (const auto tell = onMark.lock()) (*tell)(mark);
      });
    }
    if (!pauses_ || now_ < kFirstSound) return G_SOURCE_CONTINUE;
    if (!pauseAt_) pauseAt_ = endOfWord();
    if (now_ < *pauseAt_) return G_SOURCE_CONTINUE;
    paused_ = true;
    gst_element_set_state(pipeline_, GST_STATE_PAUSED);
    return G_SOURCE_REMOVE;
  }

  const std::function<std::optional<Speech>()> next_;
  const std::weak_ptr<OnMark> onMark_;
  std::size_t given_ = 0;  // Of the thread that fills.

  std::mutex mutex_;
  std::deque<std::pair<GstClockTime, std::size_t>> marks_;
  std::deque<std::pair<GstClockTime, GstClockTime>> words_;

  // Of the pipeline's thread.
  GstElement* pipeline_ = nullptr;
  GstClockTime now_ = 0;
  bool pauses_ = false;
  std::optional<GstClockTime> pauseAt_;
  bool paused_ = false;
};

Loudspeaker::Loudspeaker(std::function<std::optional<Speech>()> next, Listener listener, Clock& clock)
    : onMark_(std::make_shared<OnMark>(std::move(listener.onMark))),
      line_(std::make_shared<Line>(std::move(next), onMark_)) {
  const auto prepare = [line = line_](GstElement* pipeline) { line->connect(pipeline); };
  const auto ended = [line = line_, onMark = onMark_, onEnd = std::move(listener.onEnd)](const auto& end) {
    // The last word may have ended before anybody looked.
    if (end.succeeded()) std::ranges::for_each(line->heardUntil(GST_CLOCK_TIME_NONE), *onMark);
    onEnd(end);
  };
  pipeline_ = std::make_unique<SoundPipeline>(
      SoundPipeline::Setup{.elements = kElements, .prepare = prepare, .onEnd = ended}, clock);
}

Loudspeaker::~Loudspeaker() = default;

void Loudspeaker::pause() {
  pipeline_->expectSound(false);
  pipeline_->perform([line = line_](GstElement*) { line->pause(); });
}

void Loudspeaker::resume() {
  pipeline_->perform([line = line_](GstElement* pipeline) { line->resume(pipeline); });
  pipeline_->expectSound(true);
}

}  // namespace velmor
