/*
 * Shows what a crash would leave of the files that a piece of code writes. `RecordingFiles`
 * carries out each change and also keeps it as a step; `after` replays the first steps into an
 * empty `DiskModel`, and `restore` writes the outcome to a folder. The model holds the present
 * state of each file and folder beside the last flushed one. Steps use paths relative to the
 * recorded root, so the result can be restored elsewhere.
 */
#pragma once

#include <fstream>
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "platform/files.h"

namespace velmor::test {

/// What a disk holds of files and folders, and what of it would survive a loss of power.
class DiskModel {
 public:
  // Each case loses at least as much as the one before: `losesNames` drops unflushed contents too.
  enum class Crash {
    keepsAll,       // the program was killed
    losesContents,  // contents that were not flushed are gone
    losesNames,     // so are new, moved and removed names in folders that were not flushed
  };

  void create(const std::filesystem::path& path) { parentOf(path).entries[path.filename()] = newNode(false); }
  // An existing folder keeps its entries, whereas `create` puts a new, empty file in place of an
  // old one.
  void createFolder(const std::filesystem::path& path) {
    parentOf(path).entries.try_emplace(path.filename(), newNode(true));
  }
  void write(const std::filesystem::path& path, const std::string& bytes) { nodeAt(path).contents += bytes; }
  // Flushing a folder saves its names but not the contents behind them. If "abc" is written to a
  // new file and only the file is flushed, `losesContents` restores "abc" and `losesNames`
  // restores no file at all.
  void sync(const std::filesystem::path& path) {
    Node& node = nodeAt(path);
    node.flushedContents = node.contents;
    node.flushedEntries = node.entries;
  }
  // The source must exist. The flushed names stay as they were, so until the folders are flushed
  // `losesNames` brings back the old name.
  void rename(const std::filesystem::path& from, const std::filesystem::path& to) {
    const auto node = parentOf(from).entries.extract(from.filename()).mapped();
    parentOf(to).entries[to.filename()] = node;
  }
  // Both names share one node, so a later write through either shows in both.
  void link(const std::filesystem::path& from, const std::filesystem::path& to) {
    parentOf(to).entries[to.filename()] = parentOf(from).entries.at(from.filename());
  }
  void remove(const std::filesystem::path& path) { parentOf(path).entries.erase(path.filename()); }

  /// Makes `folder` what a restart would find.
  void restore(const std::filesystem::path& folder, Crash crash) const { restore(*root_, folder, crash); }

 private:
  struct Node {
    bool folder;
    std::string contents, flushedContents;
    // Shared, because a removed or renamed file must live on in `flushedEntries`.
    std::map<std::string, std::shared_ptr<Node>> entries, flushedEntries;
  };

  static std::shared_ptr<Node> newNode(bool folder) { return std::make_shared<Node>(Node{.folder = folder}); }
  Node& nodeAt(const std::filesystem::path& path) const {
    Node* node = root_.get();
    // The root itself comes as "." and the parent of a top-level name as an empty path; both end
    // at the root. An unknown name throws.
    for (const auto& name : path) node = name == "." ? node : node->entries.at(name).get();
    return *node;
  }
  Node& parentOf(const std::filesystem::path& path) const { return nodeAt(path.parent_path()); }

  static void restore(const Node& node, const std::filesystem::path& path, Crash crash) {
    if (!node.folder) {
      std::ofstream(path, std::ios::binary)
          << (crash == Crash::keepsAll ? node.contents : node.flushedContents);
      return;
    }
    std::filesystem::create_directory(path);
    const auto& entries = crash == Crash::losesNames ? node.flushedEntries : node.entries;
    for (const auto& [name, entry] : entries) restore(*entry, path / name, crash);
  }

  std::shared_ptr<Node> root_ = newNode(true);
};

/// Records every change below a folder that is empty at first, so that a test can stop the world after any.
class RecordingFiles : public Files {
 public:
  explicit RecordingFiles(std::filesystem::path root) : root_(std::move(root)) {}

  std::size_t steps() const { return steps_.size(); }
  /// The disk after so many changes.
  DiskModel after(std::size_t steps) const {
    DiskModel disk;
    // `steps` may be at most `steps()`; 0 gives the empty folder.
    for (std::size_t i = 0; i < steps; ++i) steps_[i](disk);
    return disk;
  }

  OpenFile create(const std::filesystem::path& path) override {
    record([path = inRoot(path)](DiskModel& disk) { disk.create(path); });
    return Files::create(path);
  }
  void write(const OpenFile& file, ByteView bytes) override {
    // The bytes are copied, because the view does not own them and the step is replayed later.
    record([path = inRoot(file.path()), text = std::string(textOf(bytes))](DiskModel& disk) {
      disk.write(path, text);
    });
    Files::write(file, bytes);
  }
  void sync(const OpenFile& file) override {
    record([path = inRoot(file.path())](DiskModel& disk) { disk.sync(path); });
    Files::sync(file);
  }
  void rename(const std::filesystem::path& from, const std::filesystem::path& to) override {
    record([from = inRoot(from), to = inRoot(to)](DiskModel& disk) { disk.rename(from, to); });
    Files::rename(from, to);
  }
  void link(const std::filesystem::path& from, const std::filesystem::path& to) override {
    // Done before it is recorded, unlike the other changes, so a link that throws leaves no step.
    Files::link(from, to);
    record([from = inRoot(from), to = inRoot(to)](DiskModel& disk) { disk.link(from, to); });
  }
  void createFolder(const std::filesystem::path& path) override {
    record([path = inRoot(path)](DiskModel& disk) { disk.createFolder(path); });
    Files::createFolder(path);
  }
  void remove(const std::filesystem::path& path) override {
    // Must be asked before the removal. Removing what is not there changes nothing and so is no
    // step.
    if (std::filesystem::exists(path)) {
      record([path = inRoot(path)](DiskModel& disk) { disk.remove(path); });
    }
    Files::remove(path);
  }

 private:
  std::filesystem::path inRoot(const std::filesystem::path& path) const {
    // With the root "/tmp/x", "/tmp/x/a/../b" becomes "b" and the root itself ".". Only `path` is
    // normalised, so the root has to be given in normal form.
    return path.lexically_normal().lexically_relative(root_);
  }
  void record(std::function<void(DiskModel&)> step) { steps_.push_back(std::move(step)); }

  std::filesystem::path root_;
  std::vector<std::function<void(DiskModel&)>> steps_;
};

}  // namespace velmor::test
