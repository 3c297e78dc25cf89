#pragma once

#include <glib-object.h>

#include <functional>
#include <memory>
#include <string>
#include <utility>
#include <vector>

namespace velmor {

/// Owns one reference to a GObject.
template <class T>
class Ref {
 public:
  Ref() = default;
  Ref(std::nullptr_t) {}
  Ref(const Ref& other) : object_(other.object_) { acquire(); }
  Ref(Ref&& other) noexcept : object_(std::exchange(other.object_, nullptr)) {}
  Ref& operator=(Ref other) noexcept {
    std::swap(object_, other.object_);
    return *this;
  }
  ~Ref() {
    if (object_) g_object_unref(object_);
  }

  /// Takes over the caller's reference: for functions documented as "transfer full".
  static Ref adopt(T* object) {
    Ref ref;
    ref.object_ = object;
    return ref;
  }
  /// Adds a reference, or sinks the floating one of a new widget.
  static Ref keep(T* object) {
    if (object) g_object_ref_sink(object);
    return adopt(object);
  }

  T* get() const { return object_; }
  T* operator->() const { return object_; }
  explicit operator bool() const { return object_ != nullptr; }

 private:
  void acquire() {
    if (object_) g_object_ref(object_);
  }
  T* object_ = nullptr;
};

/// Memory that GLib's `g_free` releases.
struct FreeWithGlib {
  void operator()(void* memory) const { g_free(memory); }
};
using GText = std::unique_ptr<char, FreeWithGlib>;

/// A pointer released by the given C function.
template <auto Release>
struct ReleaseWith {
  template <class T>
  void operator()(T* object) const {
    Release(object);
  }
};
template <class T, auto Release>
using Owned = std::unique_ptr<T, ReleaseWith<Release>>;

/// Disconnects a signal when it goes away; harmless when the object is already gone.
class Connection {
 public:
  Connection() = default;
  Connection(gpointer object, gulong handler) : object_(object), handler_(handler) {
    g_object_add_weak_pointer(G_OBJECT(object_), &object_);
  }
  Connection(const Connection&) = delete;
  Connection& operator=(const Connection&) = delete;
  ~Connection() {
    if (!object_) return;
    g_object_remove_weak_pointer(G_OBJECT(object_), &object_);
    if (g_signal_handler_is_connected(object_, handler_)) g_signal_handler_disconnect(object_, handler_);
  }

 private:
  gpointer object_ = nullptr;
  gulong handler_ = 0;
};

namespace detail {

template <class Signature>
struct SignalHandler;

template <class Result, class... Arguments>
struct SignalHandler<Result(Arguments...)> {
  using Function = std::function<Result(Arguments...)>;
  static Result call(Arguments... arguments, gpointer function) {
    // A copy, because the handler may end its own connection.
    const Function handler = *static_cast<Function*>(function);
    return handler(arguments...);
  }
  static void release(gpointer function, GClosure*) { delete static_cast<Function*>(function); }
};

template <class Signature>
gulong connect(gpointer object, const char* signal, std::function<Signature> handler) {
  using Handler = SignalHandler<Signature>;
  return g_signal_connect_data(object, signal, G_CALLBACK(&Handler::call),
                               new std::function<Signature>(std::move(handler)), &Handler::release,
                               GConnectFlags(0));
}

}  // namespace detail

/// Calls `handler` for the signal as long as the object lives. `Signature` is the C handler's without its
/// last parameter, the user data: `connect<void(GtkButton*)>(button, "clicked", ...)`.
template <class Signature>
void connect(gpointer object, const char* signal, std::function<Signature> handler) {
  detail::connect<Signature>(object, signal, std::move(handler));
}

/// The same until the returned connection goes away; for objects that outlive their listener.
template <class Signature>
[[nodiscard]] std::unique_ptr<Connection> connectWhile(gpointer object, const char* signal,
                                                       std::function<Signature> handler) {
  return std::make_unique<Connection>(object, detail::connect<Signature>(object, signal, std::move(handler)));
}

/// All that one listener has connected, until it goes away or wants to hear no more.
class Connections {
 public:
  template <class Signature>
  void on(gpointer object, const char* signal, std::function<Signature> handler) {
    all_.push_back(connectWhile<Signature>(object, signal, std::move(handler)));
  }
  void clear() { all_.clear(); }

 private:
  std::vector<std::unique_ptr<Connection>> all_;
};

}  // namespace velmor
