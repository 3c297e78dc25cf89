#pragma once

#include <cstdint>
#include <filesystem>
#include <span>

#include "core/bytes.h"

namespace velmor {

/// A file by its descriptor, closed when it goes away. All failures are `std::system_error`.
class OpenFile {
 public:
  /// `flags` and `mode` are those of `open`.
  OpenFile(const std::filesystem::path& path, int flags, unsigned mode = 0);
  ~OpenFile();
  OpenFile(const OpenFile&) = delete;
  OpenFile& operator=(const OpenFile&) = delete;

  const std::filesystem::path& path() const { return path_; }
  bool isRegular() const;
  std::uint64_t size() const;
  /// Fills `into`; gives a smaller count only at the end of the file.
  std::size_t read(std::span<std::uint8_t> into) const;
  /// Writes all of it.
  void write(ByteView bytes) const;
  /// Returns when the contents are on disk.
  void sync() const;
  /// Lets those use it who may use the other file, as far as this person can grant that.
  void takeAccessOf(const std::filesystem::path& other) const;
  /// Claims the file until it is closed. False while somebody else does.
  bool lock() const;

 private:
  std::filesystem::path path_;
  int descriptor_;
};

}  // namespace velmor
