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

Json dateJson(Clock::Date date, DateForm form);
Clock::Date dateFrom(const Json& seconds);
std::int64_t integerFrom(const Json& json);
[[noreturn]] void wrongType(const Json& json);

template <class T>
struct JsonField;

}  // namespace detail

template <class T>
Json toJson(const T& value, DateForm dates) {
  return detail::JsonField<T>::write(value, dates);
}
/// Dates are read in the form `seconds`.
template <class T>
T fromJson(const Json& json) {
  return detail::JsonField<T>::read(json);
}

/// The value as an object for the page. Throws `OfflineError::corrupted` when its JSON form is none.
template <class T>
Json encodeJSONObject(const T& value) {
  Json json = toJson(value, DateForm::iso);
  if (!json.is_object()) throw OfflineError::corrupted();
  return json;
}

namespace detail {

template <>
struct JsonField<std::string> {
  static Json write(const std::string& text, DateForm) { return text; }
  static std::string read(const Json& json) { return json.get_ref<const std::string&>(); }
};

template <>
struct JsonField<bool> {
  static Json write(bool flag, DateForm) { return flag; }
  static bool read(const Json& json) { return json.get_ref<const bool&>(); }
};

template <>
struct JsonField<std::int64_t> {
  static Json write(std::int64_t number, DateForm) { return number; }
  static std::int64_t read(const Json& json) { return integerFrom(json); }
};

template <>
struct JsonField<Clock::Date> {
  static Json write(Clock::Date date, DateForm form) { return dateJson(date, form); }
  static Clock::Date read(const Json& json) { return dateFrom(json); }
};

template <class T>
  requires std::is_enum_v<T>
struct JsonField<T> {
  static Json write(T value, DateForm) { return namesOf(T{})[static_cast<std::size_t>(value)]; }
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
  static Json write(const List& list, DateForm dates) {
    Json json = Json::array();
    for (const auto& element : list) json.push_back(toJson(element, dates));
    return json;
  }
  static List read(const Json& json) {
    List list;
    for (const Json& element : json.get_ref<const Json::array_t&>()) {
      list.insert(list.end(), fromJson<typename List::value_type>(element));
    }
    return list;
  }
};
template <class T>
struct JsonField<std::vector<T>> : JsonList<std::vector<T>> {};
template <class T>
struct JsonField<std::set<T>> : JsonList<std::set<T>> {};

template <class T>
struct JsonField<std::map<std::string, T>> {
  static Json write(const std::map<std::string, T>& table, DateForm dates) {
    Json json = Json::object();
    for (const auto& [key, value] : table) json.emplace(key, toJson(value, dates));
    return json;
  }
  static std::map<std::string, T> read(const Json& json) {
    std::map<std::string, T> table;
    for (const auto& [key, value] : json.get_ref<const Json::object_t&>()) {
      table.emplace_hint(table.end(), key, fromJson<T>(value));
    }
    return table;
  }
};

template <class T>
void writeField(Json& object, std::string_view name, const T& value, DateForm dates) {
  object.emplace(name, toJson(value, dates));
}
template <class T>
void writeField(Json& object, std::string_view name, const std::optional<T>& value, DateForm dates) {
  if (value) writeField(object, name, *value, dates);
}

template <class T>
void readField(const Json& object, std::string_view name, T& value) {
  value = fromJson<T>(object.at(std::string(name)));
}
template <class T>
void readField(const Json& object, std::string_view name, std::optional<T>& value) {
  const auto found = object.find(name);
  if (found != object.end() && !found->is_null()) value = fromJson<T>(*found);
}

template <Record T>
struct JsonField<T> {
  static Json write(const T& record, DateForm dates) {
    Json object = Json::object();
    forEachField(record,
                 [&](std::string_view name, const auto& field) { writeField(object, name, field, dates); });
    return object;
  }
  static T read(const Json& json) {
    if (!json.is_object()) wrongType(json);
    T record{};
    forEachField(record, [&](std::string_view name, auto& field) { readField(json, name, field); });
    return record;
  }
};

}  // namespace detail

}  // namespace velmor
