#pragma once

#include <libsoup/soup.h>

#include <map>
#include <string>
#include <vector>

#include "platform/files.h"
#include "platform/gobject.h"

namespace velmor::test {

/// Serves pages from a folder on loopback. In a page, "@name@" stands for the value of that name in the
/// query.
class PageSite {
 public:
  explicit PageSite(std::map<std::string, std::string> files)
      : pages(std::move(files)), server_(Ref<SoupServer>::adopt(soup_server_new(nullptr, nullptr))) {
    soup_server_add_handler(
        server_.get(), nullptr,
        [](SoupServer*, SoupServerMessage* message, const char* path, GHashTable* query, gpointer self) {
          static_cast<PageSite*>(self)->answer(message, path, query);
        },
        this, nullptr);
    soup_server_listen_local(server_.get(), 0, SOUP_SERVER_LISTEN_IPV4_ONLY, nullptr);
    GSList* uris = soup_server_get_uris(server_.get());
    const GText address(g_uri_to_string(static_cast<GUri*>(uris->data)));
    url = std::string(address.get());
    url.pop_back();
    g_slist_free_full(uris, reinterpret_cast<GDestroyNotify>(g_uri_unref));
  }

  /// The file of each path.
  std::map<std::string, std::string> pages;
  std::string type = "text/html; charset=utf-8";
  bool mayStandInFrames = true;
  /// What was asked for, with its query as it came.
  std::vector<std::string> asked;
  std::string url;

 private:
  void answer(SoupServerMessage* message, const std::string& path, GHashTable* query) {
    const char* written = g_uri_get_query(soup_server_message_get_uri(message));
    asked.push_back(path + (written ? std::string("?") + written : ""));
    const auto page = pages.find(path);
    if (page == pages.end()) return soup_server_message_set_status(message, SOUP_STATUS_NOT_FOUND, nullptr);
    std::string text(textOf(readFile(page->second, 1 << 20)));
    if (query) fillIn(text, query);
    if (!mayStandInFrames) {
      soup_message_headers_append(soup_server_message_get_response_headers(message), "X-Frame-Options",
                                  "DENY");
    }
    soup_server_message_set_status(message, SOUP_STATUS_OK, nullptr);
    soup_server_message_set_response(message, type.c_str(), SOUP_MEMORY_COPY, text.data(), text.size());
  }
  static void fillIn(std::string& text, GHashTable* query) {
    GHashTableIter values;
    gpointer name = nullptr;
    gpointer value = nullptr;
    g_hash_table_iter_init(&values, query);
    while (g_hash_table_iter_next(&values, &name, &value)) {
      const auto place = "@" + std::string(static_cast<const char*>(name)) + "@";
      for (auto at = text.find(place); at != std::string::npos; at = text.find(place, at)) {
        text.replace(at, place.size(), static_cast<const char*>(value));
      }
    }
  }

  Ref<SoupServer> server_;
};

}  // namespace velmor::test
