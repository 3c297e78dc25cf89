/*
 * Runs a GStreamer pipeline on a detached thread with a main context of its own, and tells the
 * owner at most once how it ended. Owner and thread share one `Thread`: `over` and a wakeup stop
 * the loop, `perform` sends steps into it, and `passed` counts the buffers that arrive. The end of
 * the stream, an error and a silence found by `expectSound` all go through `report`, where the
 * first to be delivered wins.
 */
#include "desktop/sound_pipeline.h"

#include <atomic>
#include <chrono>
#include <thread>
#include <utility>

#include "platform/gio.h"

namespace velmor {
namespace {

constexpr std::chrono::seconds kPatience{5};

SoundFailure failureOf(const GError* error) {
  // The library does not tell a missing server from a missing device.
  const bool missing = error->domain == GST_RESOURCE_ERROR;
  return SoundFailure(missing ? SoundFailure::Kind::missing : SoundFailure::Kind::unusable);
}

}  // namespace

/// What the thread and the main loop share. The thread outlives the pipeline's owner if it must.
struct SoundPipeline::Thread {
  Thread(Setup with, std::weak_ptr<OnEnd> told) : setup(std::move(with)), onEnd(std::move(told)) {}

  const Setup setup;
  // Weak, so that reports fall silent once the owner is gone, however long the thread goes on.
  const std::weak_ptr<OnEnd> onEnd;
  const Owned<GMainContext, g_main_context_unref> loop{g_main_context_new()};
  std::atomic<bool> over = false;
  std::atomic<unsigned> passed = 0;
  Ref<GstElement> pipeline;  // Of the thread alone.

  void work() {
    // Has to come before `play`: the bus watch joins the thread's default context, and `heard` is
    // called from there.
    g_main_context_push_thread_default(loop.get());
    gst_init(nullptr, nullptr);
    GlibCheck error;
    pipeline = Ref<GstElement>::keep(gst_parse_launch(setup.elements.c_str(), error));
    if (error) {
      report(std::make_exception_ptr(SoundFailure(SoundFailure::Kind::unusable)));
    } else {
      play();
    }
    // Dropped here and not with the struct, whose last holder may be on another thread.
    pipeline = {};
    g_main_context_pop_thread_default(loop.get());
  }

  void report(Outcome<void> end) const {
    post([onEnd = onEnd, end = std::move(end)] {
      const auto listening = onEnd.lock();
      // Emptied before the call, so an error that follows a report of silence finds nothing left
      // to tell.
      if (const auto tell = listening ? std::exchange(*listening, nullptr) : nullptr) tell(end);
    });
  }

 private:
  void play() {
    const auto bus = Ref<GstBus>::adopt(gst_element_get_bus(pipeline.get()));
    gst_bus_add_watch(bus.get(), &Thread::heard, this);
    // `setup.elements` must name an element "end" that has a static "sink" pad.
    const auto end = Ref<GstElement>::adopt(gst_bin_get_by_name(GST_BIN(pipeline.get()), "end"));
    const auto entrance = Ref<GstPad>::adopt(gst_element_get_static_pad(end.get(), "sink"));
    gst_pad_add_probe(entrance.get(), GST_PAD_PROBE_TYPE_BUFFER, &Thread::pass, this, nullptr);
    setup.prepare(pipeline.get());
    // The owner may be gone already. After an error or the end of the stream the loop goes on,
    // until `over` is set.
    if (!over) gst_element_set_state(pipeline.get(), GST_STATE_PLAYING);
    while (!over) g_main_context_iteration(loop.get(), TRUE);
    // Straight from a failed start to the end, the source would still speak to a sink that is gone.
    gst_element_set_state(pipeline.get(), GST_STATE_READY);
    gst_element_set_state(pipeline.get(), GST_STATE_NULL);
    gst_bus_remove_watch(bus.get());
  }

  static gboolean heard(GstBus*, GstMessage* message, gpointer self) {
    const auto* thread = static_cast<Thread*>(self);
    if (GST_MESSAGE_TYPE(message) == GST_MESSAGE_EOS) thread->report(std::monostate{});
    if (GST_MESSAGE_TYPE(message) == GST_MESSAGE_ERROR) {
      GError* error = nullptr;
      gst_message_parse_error(message, &error, nullptr);
      thread->report(std::make_exception_ptr(failureOf(error)));
      g_error_free(error);
    }
    return G_SOURCE_CONTINUE;
  }

  // Called on a streaming thread of GStreamer, which is why the count is atomic.
  static GstPadProbeReturn pass(GstPad*, GstPadProbeInfo*, gpointer self) {
    ++static_cast<Thread*>(self)->passed;
    return GST_PAD_PROBE_OK;
  }
};

// `onEnd` has to leave `setup` before that moves into the thread, so `onEnd_` must be initialised
// first.
SoundPipeline::SoundPipeline(Setup setup, Clock& clock)
    : onEnd_(std::make_shared<OnEnd>(std::exchange(setup.onEnd, nullptr))),
      thread_(std::make_shared<Thread>(std::move(setup), onEnd_)),
      clock_(clock) {
  std::thread([thread = thread_] { thread->work(); }).detach();
  expectSound(true);
}

SoundPipeline::~SoundPipeline() {
  // Set before the wakeup, or the loop could go back to sleep without seeing it. Nothing waits for
  // the thread here.
  thread_->over = true;
  g_main_context_wakeup(thread_->loop.get());
}

void SoundPipeline::perform(std::function<void(GstElement*)> step) {
  // The loop belongs to the thread, and turns no longer than that lives.
  runOn(thread_->loop.get(),
        [thread = thread_.get(), step = std::move(step)] { step(thread->pipeline.get()); });
}

void SoundPipeline::expectSound(bool expected) {
  watch_.cancel();
  if (!expected) return;
  watch_ = spawn([thread = thread_, &clock = clock_]() -> Task<> {
    // Compares one count with the next: 40 and then 55 goes on, 55 and again 55 ends the wait. A
    // buffer just after a check therefore puts the report off to nearly ten seconds.
    for (unsigned before = thread->passed;; before = thread->passed) {
      co_await clock.sleep(kPatience);
      if (thread->passed == before) break;
    }
    thread->report(std::make_exception_ptr(SoundFailure(SoundFailure::Kind::silent)));
  });
}

}  // namespace velmor
