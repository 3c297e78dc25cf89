/*
 * Keeps a JSON object in memory beside its file and reads the file again before answering or
 * changing anything. Reading falls back to the last known values, while a change stops if the file
 * exists but can't be read. Changes are made on a copy, written to disk, and only then taken over
 * in memory.
 */
#include "platform/preferences.h"

#include <system_error>
#include <utility>

#include "core/outcome.h"
#include "platform/files.h"

namespace velmor {
namespace {

constexpr std::uint64_t kLargest = 16'777'216;

// Valid JSON that is no object, such as a list, throws and so counts as damaged in `refresh`.
Json read(const std::filesystem::path& file) {
  const auto values = parseJson(textOf(readFile(file, kLargest)));
  return values.is_object() ? values : throw std::invalid_argument("not an object");
}

}  // namespace

Preferences::Preferences(std::filesystem::path file) : file_(std::move(file)) { refresh(); }

void Preferences::refresh() {
  // The values in memory stay, so the next change writes them all out again.
  if (!std::filesystem::exists(file_)) return;
  try {
    values_ = read(file_);
  } catch (const std::exception& failure) {
    // One that can't be read may well be whole, and whoever took it for empty would write over it.
    const auto* unread = dynamic_cast<const std::system_error*>(&failure);
    // A file over the limit is set aside like one that does not parse; other system errors go to
    // the caller.
    if (unread && unread->code() != std::errc::file_too_large) throw;
    std::error_code ignored;
    std::filesystem::rename(file_, file_.string() + ".damaged", ignored);
  }
}

const Json& Preferences::latest() {
  // While it is missing, or can't be read, what is known counts.
  attempt([this] { values_ = read(file_); });
  return values_;
}

std::optional<std::string> Preferences::text(const std::string& key) {
  return optionalText(latest(), key.c_str());
}

std::optional<std::vector<std::string>> Preferences::texts(const std::string& key) {
  const auto found = latest().find(key);
  // `latest` returns `values_` itself, so the two iterators belong to the same object.
  if (found == values_.end() || !found->is_array()) return std::nullopt;
  std::vector<std::string> texts;
  for (const auto& item : *found) {
    // One item of another type makes the whole list absent, rather than shorter.
    if (!item.is_string()) return std::nullopt;
    texts.push_back(item.get<std::string>());
  }
  return texts;
}

std::set<std::string> Preferences::textsUnder(const std::string& beginning) {
  std::set<std::string> texts;
  for (const auto& [key, value] : latest().items()) {
    if (key.starts_with(beginning) && value.is_string()) texts.insert(value);
  }
  return texts;
}

void Preferences::set(const std::string& key, Json value) {
  // Takes in what others have written since, which the replacement would otherwise undo.
  refresh();
  auto values = values_;
  values[key] = std::move(value);
  replace(std::move(values));
}

void Preferences::remove(const std::string& key) {
  refresh();
  auto values = values_;
  // An unknown key causes no write.
  if (values.erase(key) > 0) replace(std::move(values));
}

void Preferences::replace(Json values) {
  // Throws before `values_` changes, so that memory never holds a value that failed to reach the
  // file.
  replaceFile(file_, viewOf(values.dump()));
  values_ = std::move(values);
}

}  // namespace velmor
