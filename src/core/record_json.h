#pragma once

#include <algorithm>
#include <cstdint>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "core/clock.h"
#include "core/json.h"
#include "core/offline_error.h"
#include "core/record.h"

namespace velmor {

/// Records as JSON objects whose keys are the names of their fields. An absent optional is left out.
/// Reading is strict: a required field that is missing, and any value of a wrong type, fail the whole with
/// `Json::exception`; a null optional reads as absent and unknown keys are ignored.
///
/// An enumeration travels as text when `constexpr auto namesOf(Enumeration)` lists the texts in order.

enum class DateForm {
  iso,      // for the page: "2026-01-02T03:04:05Z"
  seconds,  // in sealed records: seconds since 2001-01-01T00:00:00Z, with their fraction
};

namespace detail {

template <class T>
struct JsonField;

}  // namespace detail

/// The value as JSON text. Throws `Json::exception` for text that is not UTF-8.
template <class T>
std::string jsonText(const T& value, DateForm dates) {
  std::string text;
  detail::JsonField<T>::write(text, value, dates);
  return text;
}
/// Dates are read in the form `seconds`.
template <class T>
T fromJson(const Json& json) {
  return detail::JsonField<T>::read(json);
}

/// The value as an object for the page. Throws `OfflineError::corrupted` when its JSON form is none.
template <class T>
Json encodeJSONObject(const T& value) {
  Json json = parseJson(jsonText(value, DateForm::iso));
  if (!json.is_object()) throw OfflineError::corrupted();
  return json;
}

namespace detail {

void writeText(std::string& out, std::string_view text);
void writeDate(std::string& out, Clock::Date date, DateForm form);
/// Ends a list or object after whose entries a comma stands.
void close(std::string& out, char bracket);

Clock::Date dateFrom(const Json& seconds);
std::int64_t integerFrom(const Json& json);
double decimalFrom(const Json& json);
[[noreturn]] void wrongType(const Json& json);

template <>
struct JsonField<std::string> {
  static void write(std::string& out, const std::string& text, DateForm) { writeText(out, text); }
  static std::string read(const Json& json) { return json.get_ref<const std::string&>(); }
};

template <>
struct JsonField<bool> {
  static void write(std::string& out, bool flag, DateForm) { out += flag ? "true" : "false"; }
  static bool read(const Json& json) { return json.get_ref<const bool&>(); }
};

template <>
struct JsonField<std::int64_t> {
  static void write(std::string& out, std::int64_t number, DateForm) { out += std::to_string(number); }
  static std::int64_t read(const Json& json) { return integerFrom(json); }
};

template <>
struct JsonField<double> {
  static void write(std::string& out, double number, DateForm) { out += Json(number).dump(); }
  static double read(const Json& json) { return decimalFrom(json); }
};

/// Whatever the other side sent, kept as it is.
template <>
struct JsonField<Json> {
  static void write(std::string& out, const Json& json, DateForm) { out += json.dump(); }
  static Json read(const Json& json) { return json; }
};

template <>
struct JsonField<Clock::Date> {
  static void write(std::string& out, Clock::Date date, DateForm form) { writeDate(out, date, form); }
  static Clock::Date read(const Json& json) { return dateFrom(json); }
};

template <class T>
  requires std::is_enum_v<T>
struct JsonField<T> {
  static void write(std::string& out, T value, DateForm) {
    writeText(out, namesOf(T{})[static_cast<std::size_t>(value)]);
  }
  static T read(const Json& json) {
    constexpr auto kNames = namesOf(T{});
    const auto name = std::ranges::find(kNames, json.get_ref<const std::string&>());
    if (name == kNames.end()) wrongType(json);
    return static_cast<T>(name - kNames.begin());
  }
};

/// Lists and sets.
template <class List>
struct JsonList {
  using Element = typename List::value_type;

  static void write(std::string& out, const List& list, DateForm dates) {
    out += '[';
    for (const auto& element : list) {
      JsonField<Element>::write(out, element, dates);
      out += ',';
    }
    close(out, ']');
  }
  static List read(const Json& json) {
    List list;
    for (const Json& element : json.get_ref<const Json::array_t&>()) {
      list.insert(list.end(), fromJson<Element>(element));
    }
    return list;
  }
};
template <class T>
struct JsonField<std::vector<T>> : JsonList<std::vector<T>> {};
template <class T>
struct JsonField<std::set<T>> : JsonList<std::set<T>> {};

template <class T>
void writeEntry(std::string& out, std::string_view key, const T& value, DateForm dates) {
  writeText(out, key);
  out += ':';
  JsonField<T>::write(out, value, dates);
  out += ',';
}
template <class T>
void writeEntry(std::string& out, std::string_view key, const std::optional<T>& value, DateForm dates) {
  if (value) writeEntry(out, key, *value, dates);
}

template <class T>
void readEntry(const Json& object, std::string_view key, T& value) {
  value = fromJson<T>(object.at(std::string(key)));
}
template <class T>
void readEntry(const Json& object, std::string_view key, std::optional<T>& value) {
  const auto found = object.find(key);
  if (found != object.end() && !found->is_null()) value = fromJson<T>(*found);
}

template <class T>
struct JsonField<std::map<std::string, T>> {
  static void write(std::string& out, const std::map<std::string, T>& table, DateForm dates) {
    out += '{';
    for (const auto& [key, value] : table) writeEntry(out, key, value, dates);
    close(out, '}');
  }
  static std::map<std::string, T> read(const Json& json) {
    std::map<std::string, T> table;
    for (const auto& [key, value] : json.get_ref<const Json::object_t&>()) {
      table.emplace_hint(table.end(), key, fromJson<T>(value));
    }
    return table;
  }
};

template <Record T>
struct JsonField<T> {
  static void write(std::string& out, const T& record, DateForm dates) {
    out += '{';
    forEachField(record,
                 [&](std::string_view name, const auto& field) { writeEntry(out, name, field, dates); });
    close(out, '}');
  }
  static T read(const Json& json) {
    if (!json.is_object()) wrongType(json);
    T record{};
    forEachField(record, [&](std::string_view name, auto& field) { readEntry(json, name, field); });
    return record;
  }
};

}  // namespace detail

}  // namespace velmor
