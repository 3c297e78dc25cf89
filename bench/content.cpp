/*
 * Measures how the program gives a stored document of 128 MiB to its page, and how long the main
 * loop stands still while that document is fetched, previewed and saved. The same PDF lies once as
 * a plain file and once in the vault, so the page reads equal bytes from both sides. The page
 * takes the time of the readings, and the steps with the document run in a fixed order, because
 * preview and save need what the first step fetched.
 */
#include <unistd.h>

#include <fstream>

#include "app/page_world.h"
#include "bench/measure.h"
#include "desktop/web_view.h"
#include "support/pdf.h"
#include "support/stalls.h"
#include "support/widgets.h"
#include "vault/vault_intake.h"

using namespace velmor;
using namespace velmor::test;

namespace {

// 128 × 1,048,576. The PDF is made this long, the page counts up to it, and the saved copy has to
// match it.
constexpr std::size_t kSize = 134'217'728;

/// A page of a plain scheme, whose handler gives a file as it lies on the disk.
class PlainPage {
 public:
  // The scheme keeps its own copy of the path and frees it with g_free, so the caller's path may
  // go at once.
  explicit PlainPage(const std::filesystem::path& file) {
    const auto context = Ref<WebKitWebContext>::adopt(webkit_web_context_new());
    webkit_web_context_register_uri_scheme(context.get(), "plain", &PlainPage::serve, g_strdup(file.c_str()),
                                           g_free);
    view_ = makeWebView("web-context", context.get());
    gtk_window_set_child(GTK_WINDOW(frame_), widget());
    gtk_window_present(GTK_WINDOW(frame_));
    webkit_web_view_load_uri(view_.get(), "plain://page/");
    runUntil([this] { return !webkit_web_view_is_loading(view_.get()); });
  }
  ~PlainPage() { gtk_window_destroy(GTK_WINDOW(frame_)); }
  PlainPage(const PlainPage&) = delete;

  GtkWidget* widget() const { return GTK_WIDGET(view_.get()); }

 private:
  static void serve(WebKitURISchemeRequest* request, gpointer path) {
    if (std::string_view(webkit_uri_scheme_request_get_uri(request)) == "plain://page/") {
      // 15 is the length of the text without its closing zero. A literal needs no freeing, hence
      // the null.
      const auto page =
          Ref<GInputStream>::adopt(g_memory_input_stream_new_from_data("<!doctype html>", 15, nullptr));
      return webkit_uri_scheme_request_finish(request, page.get(), 15, "text/html");
    }
    const auto file = Ref<GFile>::adopt(g_file_new_for_path(static_cast<const char*>(path)));
    const auto body = Ref<GFileInputStream>::adopt(g_file_read(file.get(), nullptr, nullptr));
    // The open stream is handed over unread, and WebKit draws from it at its own pace.
    webkit_uri_scheme_request_finish(request, G_INPUT_STREAM(body.get()), kSize, "application/pdf");
  }

  GtkWidget* frame_ = gtk_window_new();
  Ref<WebKitWebView> view_;
};

/// Milliseconds that the page itself measures for reading all that the address gives.
double timeReading(GtkWidget* page, const std::string& url) {
  // The script does not wait for its async function, so the title carries the outcome: "reading"
  // until the end, then the milliseconds or "incomplete". It is set first, so that the result of
  // an earlier reading is not taken for this one.
  inPage(page,
         "document.title = 'reading'; (async () => {"
         "  const start = performance.now();"
         "  const reader = (await fetch('" +
             url +
             "')).body.getReader();"
             "  let size = 0;"
             "  for (let part = await reader.read(); !part.done; part = await reader.read())"
             "    size += part.value.length;"
             "  document.title = size === " +
             std::to_string(kSize) + " ? performance.now() - start : 'incomplete';})()");
  std::string title;
  runUntil(
      [&] {
        title = webkit_web_view_get_title(WEBKIT_WEB_VIEW(page));
        return title != "reading";
      },
      std::chrono::minutes(2));
  // For "incomplete" stod throws, so a short reading ends the bench instead of entering the
  // median.
  return std::stod(title);
}

/// Bytes of memory that this process uses.
double memory() {
  std::size_t all = 0, resident = 0;
  // The second number counts resident pages. With pages of 4,096 bytes, 25,600 of them are 100
  // MiB.
  std::ifstream("/proc/self/statm") >> all >> resident;
  return static_cast<double>(resident) * static_cast<double>(sysconf(_SC_PAGESIZE));
}

/// By how much the memory grows while this lives.
class MemoryPeak {
 public:
  // The timer fires on the main loop, so it takes samples only while the loop turns, as it does in
  // timeReading. It holds the address of this object, which is why there is no copying and why the
  // destructor removes it.
  MemoryPeak()
      : sampler_(g_timeout_add(
            5,
            [](gpointer self) -> gboolean {
              auto& peak = static_cast<MemoryPeak*>(self)->most_;
              peak = std::max(peak, memory());
              return G_SOURCE_CONTINUE;
            },
            this)) {}
  ~MemoryPeak() { g_source_remove(sampler_); }
  MemoryPeak(const MemoryPeak&) = delete;

  double growth() const { return most_ - before_; }

 private:
  // The order of these members counts: most_ starts from before_, and the timer starts when both
  // are set. The growth is therefore never below zero.
  const double before_ = memory();
  double most_ = before_;
  const guint sampler_;
};

class Bench {
 public:
  Bench() : pdf_(pdfOfSize(kSize)), plain_(world_.folder.write("plain.pdf", pdf_)), floor_(plain_) {
    world_.openPage();
    const auto account = world_.accounts.requireAccount();
    VaultIntake intake(world_.vault, world_.accounts);
    // Size and hash are taken from the very bytes that were written to plain_, so the description
    // fits the file that the intake is given.
    asset_ = await(intake.storeCachedAsset(
        {.ownerId = "ada", .resource = {.kind = "judgment", .id = "J"}},
        {.id = "a", .mimeType = "application/pdf", .sizeBytes = kSize, .sha256 = sha256Hex(pdf_)}, plain_,
        account));
  }

  void compareReading() {
    double growth = 0;
    const auto ours = [&] {
      const MemoryPeak peak;
      const double time = timeReading(world_.page->widget(), address());
      growth = std::max(growth, peak.growth());
      return time;
    };
    const auto floor = [this] { return timeReading(floor_.widget(), "plain://page/file"); };
    // One reading goes ahead unmeasured and its growth is forgotten, so that what is allocated
    // just once, at first use, does not count. A MemoryPeak lives only within ours, so samples are
    // not taken while the floor reads.
    ours();
    growth = 0;
    measureStalls("reading", [&] {
      bench::compareTimes("The page reads 128 MiB from a content address, against a plain file", 9, ours,
                          floor, 1.2);
    });
    std::printf("the program's memory grew by %.1f MiB meanwhile (goal 16)\n", growth / 1'048'576);
  }

  void measureDocuments() {
    const auto account = world_.accounts.requireAccount();
    auto& content = world_.content;
    Document document;
    measureStalls("getting a document",
                  [&] { document = await(content.documents.stored(address(), {}, account)); });
    measureStalls("previewing it", [&] {
      await(content.files.preview(document, account));
      // The loop turns for ten more seconds, in microseconds as the clock gives them, so that work
      // which the preview leaves behind also meets the stall meter.
      const auto end = g_get_monotonic_time() + 10 * G_USEC_PER_SEC;
      runUntil([&] { return g_get_monotonic_time() > end; });
    });
    content.files.closePreviews();
    measureStalls("saving it", [&] {
      // Saving waits for a person's answer. It is started without waiting, the dialog is answered
      // from here, and then it is awaited; the other order would wait for an answer that nobody
      // gives.
      const auto saving =
          spawn([&]() -> Task<> { co_await content.files.save(document, world_.window(), account); });
      answerDialog();
      await(saving);
    });
    if (std::filesystem::file_size(world_.folder.path() / "saved.pdf") != kSize) std::abort();
  }

 private:
  std::string address() { return world_.content.urls.url(asset_); }

  /// Chooses a name as a person would.
  void answerDialog() const {
    GtkWidget* dialog = nullptr;
    // The dialog appears some turns of the loop later, so the windows are listed anew each time.
    // Freeing the list leaves the windows alone.
    runUntil([&] {
      const Owned<GList, g_list_free> windows(gtk_window_list_toplevels());
      for (GList* item = windows.get(); item; item = item->next) {
        if (GTK_IS_FILE_CHOOSER(item->data)) dialog = GTK_WIDGET(item->data);
      }
      return dialog != nullptr;
    });
    auto* entry = findWidget(dialog, [](GtkWidget* widget) { return GTK_IS_ENTRY(widget); });
    // The entry takes a whole path, so the dialog need not be led to the folder first.
    gtk_editable_set_text(GTK_EDITABLE(entry), (world_.folder.path() / "saved.pdf").c_str());
    gtk_widget_activate_default(dialog);
  }

  static void measureStalls(const char* what, const std::function<void()>& run) {
    Stalls stalls;
    run();
    std::printf("%s stopped drawing for at most %.0f ms (goal 50)\n", what,
                std::chrono::duration<double, std::milli>(stalls.longest()).count());
    // Flushed at once, so that the line is not lost if a later step aborts.
    std::fflush(stdout);
  }

  // Built from top to bottom: pdf_ is written into the folder of world_, plain_ is where it lies,
  // and floor_ serves that path. asset_ holds a mere account until the constructor's body stores
  // the document.
  PageWorld world_;
  std::string pdf_;
  std::filesystem::path plain_;
  PlainPage floor_;
  OfflineReadableAsset asset_{world_.accounts.requireAccount(), {}, {}, {}, {}};
};

}  // namespace

int main() {
  Bench bench;
  bench.compareReading();
  bench.measureDocuments();
}
