#pragma once

#include <cstddef>
#include <functional>
#include <optional>
#include <string>
#include <vector>

namespace velmor {

/// One piece of a screen as data: what it shows, whether it can be used, and what using it does. A screen is
/// a function that makes its rows anew from whatever it shows and from what was typed; it needs no display.
/// `RowView` draws them.
struct Row {
  enum class Kind {
    text,
    heading,   // a text that whoever can't see the screen may jump to
    alert,     // a text that is shown and read out as soon as it appears
    document,  // a text as long as one likes, which scrolls by itself
    entry,
    password,
    button,
    link,
    toggle,
    choice,
    progress,  // how much of something is done or used up, by its `fraction`
    spinner,
    divider,
    list,    // rows below one another, as many as one likes, each with an id; it scrolls by itself
    column,  // rows below one another
    card,    // a column with a frame of its own
    line,    // rows beside one another, and on further lines where there is no room for that
  };
  /// What is typed into an entry, for whatever helps with the typing.
  enum class Purpose { any, name, email, digits };

  Kind kind = Kind::text;
  /// Also the widget's name. A row keeps its widget, and with it focus and caret, as long as its id and kind
  /// stay in the same group; rows without an id are told apart by their order. Buttons and whatever takes
  /// text or a choice have one.
  std::string id;

  /// Of an entry, what was typed into it.
  std::string text;
  std::string icon;
  std::string placeholder;
  Purpose purpose = Purpose::any;
  /// Read aloud where the text doesn't say enough. One that begins with the text of its button is also shown
  /// as a tool tip.
  std::string label;

  /// Classes of resources/style/rows.css, with spaces between them.
  std::string style;
  bool enabled = true;
  /// Takes the room that is left in its line. An empty text that does is a gap.
  bool wide = false;
  /// Stands in the middle of the room there is, with every line of its text.
  bool centred = false;
  bool selectable = false;
  /// The most lines that a text takes; 0 for as many as it needs.
  int lines = 0;

  /// Of a toggle; of a button, whether it is the chosen one of its group.
  bool on = false;
  /// Of a button that shows and hides more.
  std::optional<bool> expanded;
  double fraction = 0;
  std::vector<std::string> options;
  std::size_t chosen = 0;

  /// What a group holds, with so many pixels between. A button shows them in place of its text.
  int spacing = 0;
  std::vector<Row> rows;

  /// Pressed or toggled, or the Return key in an entry, which otherwise leads on to the next. A toggle stays
  /// where it is until the screen says otherwise, and so does a choice.
  std::function<void()> onPress;
  std::function<void(const std::string& text)> onText;
  std::function<void(std::size_t index)> onChoose;
};

}  // namespace velmor
