/*
 * Walks the fields of a plain struct together with their names, without a hand-written list. The
 * fields are counted by trying ever longer initialisers, then bound and tied into a tuple of
 * references. For the names, the address of each field in a specimen becomes a template argument,
 * and the compiler's spelling of it is cut down to the name. `forEachField` joins both by the same
 * index, so a name stays with its field.
 */
#pragma once

#include <cstddef>
#include <string_view>
#include <tuple>
#include <type_traits>
#include <utility>

namespace velmor {

/// A plain struct whose fields are known by name, so that they stand only once, in its declaration.
template <class T>
concept Record = std::is_aggregate_v<T> && std::is_class_v<T>;

namespace detail {

/// Stands in for a field of any type while they are counted.
struct AnyField {
  // Needs no body, because it is used only inside a `requires` check, which is never evaluated.
  template <class T>
  operator T() const;
};

template <class T, class... Fields>
consteval std::size_t fieldCount() {
  if constexpr (requires { T{Fields{}..., AnyField{}}; }) {
    return fieldCount<T, Fields..., AnyField>();
  } else {
    return sizeof...(Fields);
  }
}

// The tuple holds references into `r`, so it must not outlive the record. They are const when the
// record is.
template <class T>
constexpr auto fieldsOf(T& r) {
  constexpr auto kCount = fieldCount<std::remove_const_t<T>>();
  // A structured binding needs its names written out, hence one line per size; `if constexpr`
  // discards those that do not fit `T`. A larger record needs a new line and a higher limit here.
  static_assert(kCount >= 1 && kCount <= 24, "add a line below for a record of this size");
  // clang-format off
  if constexpr (kCount == 1) { auto& [a] = r; return std::tie(a); }
  if constexpr (kCount == 2) { auto& [a, b] = r; return std::tie(a, b); }
  if constexpr (kCount == 3) { auto& [a, b, c] = r; return std::tie(a, b, c); }
  if constexpr (kCount == 4) { auto& [a, b, c, d] = r; return std::tie(a, b, c, d); }
  if constexpr (kCount == 5) { auto& [a, b, c, d, e] = r; return std::tie(a, b, c, d, e); }
  if constexpr (kCount == 6) { auto& [a, b, c, d, e, f] = r; return std::tie(a, b, c, d, e, f); }
  if constexpr (kCount == 7) { auto& [a, b, c, d, e, f, g] = r; return std::tie(a, b, c, d, e, f, g); }
  if constexpr (kCount == 8) { auto& [a, b, c, d, e, f, g, h] = r; return std::tie(a, b, c, d, e, f, g, h); }
  if constexpr (kCount == 9) { auto& [a, b, c, d, e, f, g, h, i] = r; return std::tie(a, b, c, d, e, f, g, h, i); }
  if constexpr (kCount == 10) { auto& [a, b, c, d, e, f, g, h, i, j] = r; return std::tie(a, b, c, d, e, f, g, h, i, j); }
  if constexpr (kCount == 11) { auto& [a, b, c, d, e, f, g, h, i, j, k] = r; return std::tie(a, b, c, d, e, f, g, h, i, j, k); }
  if constexpr (kCount == 12) { auto& [a, b, c, d, e, f, g, h, i, j, k, l] = r; return std::tie(a, b, c, d, e, f, g, h, i, j, k, l); }
  if constexpr (kCount == 13) { auto& [a, b, c, d, e, f, g, h, i, j, k, l, m] = r; return std::tie(a, b, c, d, e, f, g, h, i, j, k, l, m); }
  if constexpr (kCount == 14) { auto& [a, b, c, d, e, f, g, h, i, j, k, l, m, n] = r; return std::tie(a, b, c, d, e, f, g, h, i, j, k, l, m, n); }
  if constexpr (kCount == 15) { auto& [a, b, c, d, e, f, g, h, i, j, k, l, m, n, o] = r; return std::tie(a, b, c, d, e, f, g, h, i, j, k, l, m, n, o); }
  if constexpr (kCount == 16) { auto& [a, b, c, d, e, f, g, h, i, j, k, l, m, n, o, p] = r; return std::tie(a, b, c, d, e, f, g, h, i, j, k, l, m, n, o, p); }
  if constexpr (kCount == 17) { auto& [a, b, c, d, e, f, g, h, i, j, k, l, m, n, o, p, q] = r; return std::tie(a, b, c, d, e, f, g, h, i, j, k, l, m, n, o, p, q); }
  // The names go from q to s, because a binding called r would hide the parameter inside its own
  // initialiser.
  if constexpr (kCount == 18) { auto& [a, b, c, d, e, f, g, h, i, j, k, l, m, n, o, p, q, s] = r; return std::tie(a, b, c, d, e, f, g, h, i, j, k, l, m, n, o, p, q, s); }
  if constexpr (kCount == 19) { auto& [a, b, c, d, e, f, g, h, i, j, k, l, m, n, o, p, q, s, t] = r; return std::tie(a, b, c, d, e, f, g, h, i, j, k, l, m, n, o, p, q, s, t); }
  if constexpr (kCount == 20) { auto& [a, b, c, d, e, f, g, h, i, j, k, l, m, n, o, p, q, s, t, u] = r; return std::tie(a, b, c, d, e, f, g, h, i, j, k, l, m, n, o, p, q, s, t, u); }
  if constexpr (kCount == 21) { auto& [a, b, c, d, e, f, g, h, i, j, k, l, m, n, o, p, q, s, t, u, v] = r; return std::tie(a, b, c, d, e, f, g, h, i, j, k, l, m, n, o, p, q, s, t, u, v); }
  if constexpr (kCount == 22) { auto& [a, b, c, d, e, f, g, h, i, j, k, l, m, n, o, p, q, s, t, u, v, w] = r; return std::tie(a, b, c, d, e, f, g, h, i, j, k, l, m, n, o, p, q, s, t, u, v, w); }
  if constexpr (kCount == 23) { auto& [a, b, c, d, e, f, g, h, i, j, k, l, m, n, o, p, q, s, t, u, v, w, x] = r; return std::tie(a, b, c, d, e, f, g, h, i, j, k, l, m, n, o, p, q, s, t, u, v, w, x); }
  if constexpr (kCount == 24) { auto& [a, b, c, d, e, f, g, h, i, j, k, l, m, n, o, p, q, s, t, u, v, w, x, y] = r; return std::tie(a, b, c, d, e, f, g, h, i, j, k, l, m, n, o, p, q, s, t, u, v, w, x, y); }
  // clang-format on
}

#pragma clang diagnostic push
#pragma clang diagnostic ignored "-Wundefined-internal"
#pragma clang diagnostic ignored "-Wundefined-var-template"

/// Never defined: only the addresses of its fields are taken, for the compiler to spell out.
template <class T>
struct Specimen {
  T record;
};
// Its address is a constant even without a definition, and as only compile-time code uses it, the
// linker does not look for one.
template <class T>
extern const Specimen<T> specimen;

// A struct with a public pointer may be a template argument. It also adds the closing brace that
// `fieldName` cuts off.
template <class Field>
struct FieldAddress {
  const Field* field;
};

template <class T, std::size_t Index>
consteval auto fieldAddress() {
  return FieldAddress{&std::get<Index>(fieldsOf(specimen<T>.record))};
}

#pragma clang diagnostic pop

/// The compiler ends this function's signature with "{&specimen.record.NAME}]".
template <auto Address>
consteval std::string_view fieldName() {
  constexpr std::string_view kEnd = "}]";
  std::string_view signature = __PRETTY_FUNCTION__;
  // A signature ending in "record.title}]" first loses its last two characters, then everything up
  // to the last dot, which leaves "title". The view stays valid after the return, since the
  // signature is a static array.
  signature.remove_suffix(kEnd.size());
  return signature.substr(signature.rfind('.') + 1);
}

}  // namespace detail

/// Calls `visit(name, field)` for every field, in order of declaration.
template <class T, class Visit>
  requires Record<std::remove_const_t<T>>
void forEachField(T& record, Visit visit) {
  using Plain = std::remove_const_t<T>;
  const auto fields = detail::fieldsOf(record);
  // The comma fold calls `visit` from left to right, which keeps the order of declaration. The
  // fields are passed as references, so a visitor of a record that is not const can fill it in.
  [&]<std::size_t... Index>(std::index_sequence<Index...>) {
    (visit(detail::fieldName<detail::fieldAddress<Plain, Index>()>(), std::get<Index>(fields)), ...);
  }(std::make_index_sequence<std::tuple_size_v<decltype(fields)>>());
}

}  // namespace velmor
