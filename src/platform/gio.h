#pragma once

#include <gio/gio.h>

#include <concepts>
#include <functional>
#include <memory>
#include <string>
#include <utility>

#include "core/cause.h"
#include "core/completion.h"
#include "core/task.h"
#include "platform/gobject.h"

namespace velmor {

/// An error of a GLib library, as it came. Rooms turn it into their own failure by one table.
class GlibError : public std::exception, public Traceable {
 public:
  explicit GlibError(const GError* error)
      : domain(error->domain), code(error->code), message_(error->message ? error->message : "") {}
  bool is(GQuark quark, int number) const { return domain == quark && code == number; }
  const char* what() const noexcept override { return message_.c_str(); }
  std::string cause() const override {
    return std::string(g_quark_to_string(domain)) + " " + std::to_string(code);
  }

  GQuark domain;
  int code;

 private:
  std::string message_;
};

/// Collects the error of one call: `GlibCheck error; f(..., error); error.raise();`
class GlibCheck {
 public:
  ~GlibCheck() { g_clear_error(&error_); }
  // A plain conversion would be preferred to the one below, and every call would seem to have failed.
  template <std::same_as<GError**> Pointer>
  operator Pointer() {
    return &error_;
  }
  explicit operator bool() const { return error_ != nullptr; }
  void raise() const {
    if (error_) throw GlibError(error_);
  }

 private:
  GError* error_ = nullptr;
};

/// Runs a step on the thread of a main loop, later; without one, here and now.
inline void runOn(GMainContext* loop, std::function<void()> step) {
  if (!loop) return step();
  using Step = std::function<void()>;
  const Owned<GSource, g_source_unref> source(g_idle_source_new());
  g_source_set_priority(source.get(), G_PRIORITY_DEFAULT);
  g_source_set_callback(
      source.get(),
      [](gpointer data) -> gboolean {
        (*static_cast<Step*>(data))();
        return G_SOURCE_REMOVE;
      },
      new Step(std::move(step)), [](gpointer data) { delete static_cast<Step*>(data); });
  g_source_attach(source.get(), loop);
}

/// Awaits one asynchronous GIO call. `start` begins it with the cancellable, callback and data it is
/// given; `finish` reads the result; either may throw. With a `loop`, both run on that loop's thread.
/// Cancelling the task ends the wait at once: some libraries call back only with the next network traffic,
/// or never. So the two hold all they use, and a late result is read and dropped.
template <class T>
Task<T> gioCall(std::function<void(GCancellable*, GAsyncReadyCallback, gpointer)> start,
                std::function<T(GObject*, GAsyncResult*, GError**)> finish, GMainContext* loop = nullptr) {
  struct Call {
    std::function<T(GObject*, GAsyncResult*, GError**)> finish;
    Completion<T> done;

    static void ready(GObject* source, GAsyncResult* result, gpointer data) {
      const std::unique_ptr<Call> call(static_cast<Call*>(data));
      settle(call->done, call->read(source, result));
    }
    static void settle(Completion<T> done, Outcome<T> outcome) {
      post([done = std::move(done), outcome = std::move(outcome)] { done.settle(outcome); });
    }
    Outcome<T> read(GObject* source, GAsyncResult* result) const {
      try {
        GlibCheck error;
        if constexpr (std::is_void_v<T>) {
          finish(source, result, error);
          error.raise();
          return std::monostate{};
        } else {
          auto value = finish(source, result, error);
          error.raise();
          return value;
        }
      } catch (...) {
        return std::current_exception();
      }
    }
  };

  co_await stopIfCancelled();
  const auto cancellable = Ref<GCancellable>::adopt(g_cancellable_new());
  const Completion<T> done;
  runOn(loop, [start = std::move(start), finish = std::move(finish), done, cancellable] {
    auto call = std::make_unique<Call>(finish, done);
    try {
      start(cancellable.get(), &Call::ready, call.get());
      (void)call.release();
    } catch (...) {
      Call::settle(done, std::current_exception());
    }
  });
  const auto cancelCall = [&] { runOn(loop, [cancellable] { g_cancellable_cancel(cancellable.get()); }); };
  const std::stop_callback onCancel(co_await currentStop(), cancelCall);
  co_return co_await done.wait();
}

}  // namespace velmor
