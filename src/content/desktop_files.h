#pragma once

#include <algorithm>
#include <filesystem>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "content/documents.h"
#include "core/spawn.h"
#include "core/task.h"
#include "desktop/logout_hold.h"
#include "desktop/pdf_window.h"
#include "vault/mobile_account_coordinator.h"

namespace velmor {

/// Shows documents and saves them where people want them. All of it ends with the account: open windows
/// close, open questions fail with `OfflineError::accountChanged`, and only what is being written gets
/// finished. Main loop only.
class DesktopFiles {
 public:
  struct Collaborators {
    const MobileAccountCoordinator& accounts;
    std::filesystem::path transitFolder;
    std::function<bool(const std::string& url)> openOutside;
    /// In the research browser.
    std::function<void(const std::string& url, const OfflineAccount&)> openResearch;
  };

  explicit DesktopFiles(Collaborators with) : with_(std::move(with)) {}

  /// Opens a window with the document. Throws `DesktopFailure::unsupported` for anything but a PDF that
  /// opens.
  Task<> preview(Document document, OfflineAccount account);
  /// Asks where to save the document, over the window, and does so. Throws `DesktopFailure::cancelled` when
  /// the person would rather not, and `std::system_error` when it cannot be written.
  Task<> save(Document document, Ref<GtkWindow> window, OfflineAccount account);

  /// At once, whatever was filled in or is being printed there.
  void closePreviews() { previews_.clear(); }
  /// Whether the person has filled in something in a preview without saving it.
  bool hasUnsaved() const { return std::ranges::any_of(previews_, isUnsaved); }
  /// Asks about each such preview, and closes it if they agree. Whether none is left; what is still being
  /// printed of them may take longer.
  Task<bool> closeUnsaved();
  /// Takes all previews from the screen, and ends once nothing of them is printed any more.
  Task<> leavePreviews();
  /// Ends once the files that people have saved are written.
  Task<> written() const;

 private:
  struct Preview {
    std::unique_ptr<PdfWindow> window;
    /// Until all that the person filled in is in a file of theirs, or given up.
    std::optional<LogoutHold> unsaved;
    Held<> saving, closing;
  };
  static bool isUnsaved(const std::pair<const int, Preview>& each) { return each.second.unsaved.has_value(); }

  Task<> show(Document document, OfflineAccount account);
  Task<> askAndWrite(Document document, Ref<GtkWindow> window, OfflineAccount account);
  void filledIn(int preview);
  void viewerCrashed(int preview, bool comesBack);
  /// The file has the first `entries` of what was filled in.
  void savePressed(int preview, const TransitFile& file, int entries, const Document& document,
                   const OfflineAccount& account);
  /// Whether it is saved.
  Task<bool> saveFilledIn(TransitFile file, Document document, bool isFilledIn, Ref<GtkWindow> window,
                          OfflineAccount account);
  /// Unless the person would lose something there and wants to keep it.
  void close(int preview);
  Task<bool> mayClose(int preview);
  void followLink(const std::string& address, GtkWindow* window, const OfflineAccount& account) const;

  Collaborators with_;
  std::map<int, Preview> previews_;
  int lastPreview_ = 0;
  std::vector<Running<>> writing_;
};

}  // namespace velmor
