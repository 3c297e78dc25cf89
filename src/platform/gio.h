#pragma once

#include <gio/gio.h>

#include <concepts>
#include <functional>
#include <memory>
#include <string>
#include <utility>

#include "core/completion.h"
#include "core/task.h"
#include "platform/gobject.h"

namespace velmor {

/// An error of a GLib library, as it came. Rooms turn it into their own failure by one table.
class GlibError : public std::exception {
 public:
  explicit GlibError(const GError* error)
      : domain(error->domain), code(error->code), message_(error->message ? error->message : "") {}
  bool is(GQuark quark, int number) const { return domain == quark && code == number; }
  const char* what() const noexcept override { return message_.c_str(); }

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

/// Awaits one asynchronous GIO call. `start` begins it with the cancellable, callback and data it is
/// given; `finish` reads the result. Cancelling the task ends the wait at once: some libraries call back
/// only with the next network traffic, or never, and then the late result is read and dropped.
template <class T>
Task<T> gioCall(std::function<void(GCancellable*, GAsyncReadyCallback, gpointer)> start,
                std::function<T(GObject*, GAsyncResult*, GError**)> finish) {
  struct Call {
    std::function<T(GObject*, GAsyncResult*, GError**)> finish;
    Completion<T> done;

    static void ready(GObject* source, GAsyncResult* result, gpointer data) {
      const std::unique_ptr<Call> call(static_cast<Call*>(data));
      GlibCheck error;
      if constexpr (std::is_void_v<T>) {
        call->finish(source, result, error);
        error ? call->settle(error) : call->done.resolve();
      } else {
        auto value = call->finish(source, result, error);
        error ? call->settle(error) : call->done.resolve(std::move(value));
      }
    }
    bool settle(const GlibCheck& error) const {
      try {
        error.raise();
      } catch (...) {
        return done.fail(std::current_exception());
      }
      return false;
    }
  };

  co_await stopIfCancelled();
  const auto cancellable = Ref<GCancellable>::adopt(g_cancellable_new());
  const Completion<T> done;
  start(cancellable.get(), &Call::ready, new Call{std::move(finish), done});

  const std::stop_callback cancel(co_await currentStop(), [&] { g_cancellable_cancel(cancellable.get()); });
  co_return co_await done.wait();
}

}  // namespace velmor
