#include "desktop/document_piece.h"

#include <string_view>
#include <utility>

namespace velmor {
namespace {

constexpr std::size_t kPart = 200'000;

/// The text with breaks in lines that no person would write. GTK takes a time for each that grows with the
/// square of its length, and for a megabyte of a damaged page it would be minutes. Nor does it take a NUL.
std::string withBearableLines(std::string_view text) {
  constexpr std::size_t kLongestWord = 10'000;
  constexpr std::size_t kLongestLine = 100'000;
  std::string lines;
  lines.reserve(text.size());
  std::size_t word = 0;
  std::size_t line = 0;
  for (const char byte : text) {
    const bool startsCharacter = (static_cast<unsigned char>(byte) & 0xC0U) != 0x80U;
    if (startsCharacter && (word >= kLongestWord || (line >= kLongestLine && word == 0))) {
      lines += '\n';
      word = line = 0;
    }
    lines += byte == '\0' ? ' ' : byte;
    word = byte == ' ' || byte == '\n' ? 0 : word + 1;
    line = byte == '\n' ? 0 : line + 1;
  }
  return lines;
}

}  // namespace

DocumentPiece::DocumentPiece(const Used& used)
    : RowPiece(gtk_scrolled_window_new(), used), view_(GTK_TEXT_VIEW(gtk_text_view_new())) {
  gtk_text_view_set_editable(view_, FALSE);
  gtk_text_view_set_wrap_mode(view_, GTK_WRAP_WORD_CHAR);
  gtk_scrolled_window_set_child(GTK_SCROLLED_WINDOW(widget()), GTK_WIDGET(view_));
  gtk_widget_set_vexpand(widget(), TRUE);
}

void DocumentPiece::update() {
  gtk_accessible_update_property(GTK_ACCESSIBLE(view_), GTK_ACCESSIBLE_PROPERTY_LABEL, row().label.c_str(),
                                 -1);
  if (std::exchange(shown_, row().text) == row().text) return;
  // Its title, or why there is none.
  beginning_.setText(shown_.substr(0, shown_.find('\n')));
  stop();
  const auto buffer = Ref<GtkTextBuffer>::adopt(gtk_text_buffer_new(nullptr));
  gtk_text_buffer_set_enable_undo(buffer.get(), FALSE);
  gtk_text_view_set_buffer(view_, buffer.get());
  gtk_adjustment_set_value(gtk_scrolled_window_get_vadjustment(GTK_SCROLLED_WINDOW(widget())), 0);
  given_ = 0;
  const bool more = addPart();
  // The text has moved the caret to its end, but a screen reader reads on from there.
  GtkTextIter start;
  gtk_text_buffer_get_start_iter(buffer.get(), &start);
  gtk_text_buffer_place_cursor(buffer.get(), &start);
  if (more) frames_ = gtk_widget_add_tick_callback(widget(), &DocumentPiece::onFrame, this, nullptr);
}

void DocumentPiece::stop() {
  if (const guint frames = std::exchange(frames_, 0)) gtk_widget_remove_tick_callback(widget(), frames);
}

gboolean DocumentPiece::onFrame(GtkWidget*, GdkFrameClock*, gpointer self) {
  auto* piece = static_cast<DocumentPiece*>(self);
  if (piece->addPart()) return G_SOURCE_CONTINUE;
  piece->frames_ = 0;
  return G_SOURCE_REMOVE;
}

bool DocumentPiece::addPart() {
  const auto lineEnd = shown_.find('\n', given_ + kPart);
  const auto next = lineEnd == std::string::npos ? shown_.size() : lineEnd + 1;
  const auto part = withBearableLines(std::string_view(shown_).substr(given_, next - given_));
  given_ = next;
  GtkTextBuffer* buffer = gtk_text_view_get_buffer(view_);
  GtkTextIter end;
  gtk_text_buffer_get_end_iter(buffer, &end);
  gtk_text_buffer_insert(buffer, &end, part.c_str(), static_cast<int>(part.size()));
  return given_ < shown_.size();
}

}  // namespace velmor
