#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace velmor {

/// One item of a query, decoded. An item without "=", or with escapes that do not give UTF-8, has no value;
/// "a=" has an empty one. A plus sign stays a plus sign.
struct QueryItem {
  std::string name;
  std::optional<std::string> value;
  bool operator==(const QueryItem&) const = default;
};

/// An absolute URL, taken apart. Nothing is normalised: scheme, host and escapes stay as they were written.
/// Only spaces and what is not ASCII are escaped, as a browser would.
class Url {
 public:
  /// None when the text is not an absolute URL, or holds a control character.
  static std::optional<Url> parse(std::string_view text);

  const std::string& text() const { return text_; }
  const std::string& scheme() const { return scheme_; }
  const std::optional<std::string>& user() const { return user_; }
  const std::optional<std::string>& password() const { return password_; }
  const std::optional<std::string>& host() const { return host_; }
  /// The port as written, the scheme's default one included.
  const std::optional<int>& port() const { return port_; }
  const std::string& encodedPath() const { return path_; }
  /// The path without its escapes; none when they do not give UTF-8.
  std::optional<std::string> path() const;
  const std::optional<std::string>& encodedQuery() const { return query_; }
  std::vector<QueryItem> queryItems() const;
  const std::optional<std::string>& fragment() const { return fragment_; }

 private:
  bool readAuthority(std::string_view authority);

  std::string text_, scheme_, path_;
  std::optional<std::string> user_, password_, host_, query_, fragment_;
  std::optional<int> port_;
};

/// Removes percent escapes; none for a broken escape or bytes that are not UTF-8.
std::optional<std::string> percentDecoded(std::string_view text);
/// Query text for the items, escaping what may not stand in a query.
std::string queryText(const std::vector<QueryItem>& items);

}  // namespace velmor
