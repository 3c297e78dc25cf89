#pragma once

#include <functional>

#include "platform/files.h"

namespace velmor::test {

/// Calls `beforeStep` before every change to the disk but removals; what it throws is the step's failure.
class HookedFiles : public Files {
 public:
  std::function<void(const std::filesystem::path&)> beforeStep = [](const auto&) {};

  OpenFile create(const std::filesystem::path& path) override {
    beforeStep(path);
    return Files::create(path);
  }
  void write(const OpenFile& file, ByteView bytes) override {
    Files::write(file, bytes.first(bytes.size() / 2));
    beforeStep(file.path());
    Files::write(file, bytes.subspan(bytes.size() / 2));
  }
  void sync(const OpenFile& file) override {
    beforeStep(file.path());
    Files::sync(file);
  }
  void rename(const std::filesystem::path& from, const std::filesystem::path& to) override {
    beforeStep(to);
    Files::rename(from, to);
  }
  void link(const std::filesystem::path& from, const std::filesystem::path& to) override {
    beforeStep(to);
    Files::link(from, to);
  }
  void createFolder(const std::filesystem::path& path) override {
    beforeStep(path);
    Files::createFolder(path);
  }
};

}  // namespace velmor::test
