#pragma once

#include <gtk/gtk.h>

#include <functional>
#include <string>

#include "auth/authentication_screen.h"

/// The pieces that the sign-in screens are set from.
namespace velmor::auth_widgets {

GtkWidget* label(const std::string& text, const char* style);
GtkWidget* heading(const std::string& text, const char* style);
/// Read out as soon as it appears.
GtkWidget* alert(const std::string& text, const char* style);
/// One of the program's icons, in the colour of the text around it.
GtkWidget* artwork(const char* name, int size);

/// A button as wide as the card.
GtkWidget* wideButton(const char* name, const std::string& text, const std::function<void()>& onClick);
GtkWidget* textButton(const std::string& name, const std::string& text, const std::function<void()>& onClick);
GtkWidget* spinner();
GtkWidget* divider(const char* text);

/// An empty entry of the field's kind, to be shown by `labelled`.
GtkWidget* entry(const AuthenticationScreen::Field& field);
GtkWidget* labelled(const AuthenticationScreen::Field& field, GtkWidget* entry);

/// Holds the column in the middle of the room there is. The notice, somewhere inside the column, doesn't
/// count for that, so nothing above it moves when it comes and goes.
GtkWidget* centred(GtkWidget* column, GtkWidget* notice);

/// Scrolls to the widget as soon as it has its place.
void bringIntoView(GtkWidget* widget);

}  // namespace velmor::auth_widgets
