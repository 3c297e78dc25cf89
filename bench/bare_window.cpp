// The least that can show a web build: a window, a web view, and a scheme handler that reads files.
#include <webkit/webkit.h>

#include <string>

namespace {

// root is the folder from the command line, which lives as long as the process. A request path
// begins with a slash, so root needs none at its end.
void serve(WebKitURISchemeRequest* request, gpointer root) {
  std::string path = webkit_uri_scheme_request_get_path(request);
  if (path == "/") path = "/index.html";
  char* contents = nullptr;
  gsize length = 0;
  GError* error = nullptr;
  // A request has to be finished on this way out too, or the page would go on waiting. On failure
  // contents stays null, and the error alone is freed.
  if (!g_file_get_contents((static_cast<const char*>(root) + path).c_str(), &contents, &length, &error)) {
    webkit_uri_scheme_request_finish_error(request, error);
    g_error_free(error);
    return;
  }
  // The stream takes over contents and calls g_free on it, so it is not freed here.
  GInputStream* body = g_memory_input_stream_new_from_data(contents, static_cast<gssize>(length), g_free);
  webkit_uri_scheme_request_finish(request, body, static_cast<gint64>(length),
                                   path.ends_with(".js") ? "text/javascript" : "text/html");
  g_object_unref(body);
}

}  // namespace

int main(int count, char** arguments) {
  if (count != 3) return EXIT_FAILURE;
  char* root = arguments[1];
  const char* data = arguments[2];
  gtk_init();

  WebKitWebContext* context = webkit_web_context_new();
  WebKitSecurityManager* security = webkit_web_context_get_security_manager(context);
  // Set before anything loads, so that the page counts as a secure context and may make CORS
  // requests to its own scheme, as module scripts do.
  webkit_security_manager_register_uri_scheme_as_secure(security, "capacitor");
  webkit_security_manager_register_uri_scheme_as_cors_enabled(security, "capacitor");
  webkit_web_context_register_uri_scheme(context, "capacitor", serve, root, nullptr);
  WebKitNetworkSession* session = webkit_network_session_new(data, data);
  // Context and session can be given to a web view only while it is constructed.
  GtkWidget* view = GTK_WIDGET(
      g_object_new(WEBKIT_TYPE_WEB_VIEW, "web-context", context, "network-session", session, nullptr));

  webkit_web_view_load_uri(WEBKIT_WEB_VIEW(view), "capacitor://localhost/");

  GtkWidget* window = gtk_window_new();
  gtk_window_set_child(GTK_WINDOW(window), view);
  gtk_window_set_default_size(GTK_WINDOW(window), 1440, 900);
  gtk_window_present(GTK_WINDOW(window));
  // Nothing here quits the loop, so whoever starts the program has to end it.
  g_main_loop_run(g_main_loop_new(nullptr, FALSE));
}
