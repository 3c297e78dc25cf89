/*
 * Makes a GIO input stream out of a C++ function by registering a small GObject class. Only the
 * blocking read is replaced, so GIO's own asynchronous reading calls it from a worker thread. The
 * function lives on the heap from `plainStream` until the stream is finalized.
 */
#include "platform/plain_stream.h"

#include <algorithm>
#include <exception>
#include <utility>

namespace velmor {
namespace {

using Read = std::function<std::size_t(std::span<std::uint8_t>)>;

// The parent must come first, because the casts treat both as the same address. GObject allocates
// this without running C++ constructors, hence a plain pointer.
struct PlainStream {
  GInputStream parent;
  Read* read;
};

// No exception may pass through GIO's C code, so it becomes a `GError` and -1.
gssize read(GInputStream* stream, void* buffer, gsize size, GCancellable*, GError** error) {
  try {
    const auto into = std::span(static_cast<std::uint8_t*>(buffer), size);
    return static_cast<gssize>((*reinterpret_cast<PlainStream*>(stream)->read)(into));
  } catch (const std::exception& failure) {
    g_set_error_literal(error, G_IO_ERROR, G_IO_ERROR_FAILED, failure.what());
    return -1;
  }
}

gpointer parentClass = nullptr;

void finalize(GObject* stream) {
  delete reinterpret_cast<PlainStream*>(stream)->read;
  // The parent's part must still be released, and last, since it frees what the stream is built
  // on.
  G_OBJECT_CLASS(parentClass)->finalize(stream);
}

GType plainStreamType() {
  static const GType type = g_type_register_static_simple(
      G_TYPE_INPUT_STREAM, "VelmorPlainStream", sizeof(GInputStreamClass),
      [](gpointer ours, gpointer) {
        parentClass = g_type_class_peek_parent(ours);
        G_OBJECT_CLASS(ours)->finalize = finalize;
        G_INPUT_STREAM_CLASS(ours)->read_fn = read;
      },
      sizeof(PlainStream), nullptr, G_TYPE_FLAG_FINAL);
  return type;
}

}  // namespace

Ref<GInputStream> plainStream(Read read) {
  auto stream = Ref<GInputStream>::adopt(G_INPUT_STREAM(g_object_new(plainStreamType(), nullptr)));
  reinterpret_cast<PlainStream*>(stream.get())->read = new Read(std::move(read));
  return stream;
}

Ref<GInputStream> plainStream(std::shared_ptr<const Bytes> bytes) {
  // The function shares the bytes and remembers its place: 10 bytes read in fours give 4, 4, 2 and
  // then 0, the end.
  return plainStream(
      [bytes = std::move(bytes), place = std::size_t{0}](std::span<std::uint8_t> into) mutable {
        const auto size = std::min(into.size(), bytes->size() - place);
        std::copy_n(bytes->data() + place, size, into.data());
        place += size;
        return size;
      });
}

}  // namespace velmor
