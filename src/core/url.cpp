/*
 * Takes an absolute URL apart and puts query text together. `parse` escapes the text once, then
 * cuts pieces off a shrinking view of it: scheme, fragment, query, authority, and what is left is
 * the path. The parts are stored still escaped; `path` and `queryItems` decode when asked.
 */
#include "core/url.h"

#include <glib.h>

#include <algorithm>
#include <charconv>
#include <cstdint>

#include "core/text.h"

namespace velmor {
namespace {

template <class Keep>
std::string escaped(std::string_view text, Keep keep) {
  std::string result;
  for (const char c : text) {
    if (keep(c)) {
      result += c;
    } else {
      // `char` may be signed; as an unsigned byte, 0xC3 gives the digits at 12 and 3, so "%C3".
      const auto byte = static_cast<unsigned char>(c);
      result += {'%', "0123456789ABCDEF"[byte >> 4], "0123456789ABCDEF"[byte & 0x0F]};
    }
  }
  return result;
}

bool isOneOf(char c, std::string_view set) { return set.find(c) != std::string_view::npos; }

bool isScheme(std::string_view text) {
  return !text.empty() && g_ascii_isalpha(text.front()) &&
         std::ranges::all_of(text, [](char c) { return g_ascii_isalnum(c) || isOneOf(c, "+-."); });
}

/// A name or an IPv4 address, or an IPv6 address in brackets.
bool isHost(std::string_view text) {
  if (text.starts_with('[')) {
    return text.ends_with(']') && std::ranges::all_of(text.substr(1, text.size() - 2), [](char c) {
             return g_ascii_isxdigit(c) || isOneOf(c, ":.");
           });
  }
  return std::ranges::all_of(text,
                             [](char c) { return g_ascii_isalnum(c) || isOneOf(c, "-._~%!$&'()*+,;="); });
}

/// Takes the text after the first separator off the end of `text`.
std::optional<std::string> takeAfter(std::string_view& text, char separator) {
  // Without a separator the text stays whole and the result is none; with one at the very end the
  // result is an empty string.
  const auto at = text.find(separator);
  if (at == std::string_view::npos) return std::nullopt;
  std::string after(text.substr(at + 1));
  text = text.substr(0, at);
  return after;
}

}  // namespace

std::optional<Url> Url::parse(std::string_view text) {
  // This has to come before the escaping, which would turn a line break into "%0A" and hide it.
  if (std::ranges::any_of(text, [](char c) { return g_ascii_iscntrl(c); })) return std::nullopt;
  Url url;
  // A percent sign is kept, so escapes already written aren't escaped twice.
  url.text_ = escaped(text, [](char c) { return g_ascii_isgraph(c); });
  std::string_view rest = url.text_;
  const auto colon = rest.find(':');
  if (colon == std::string_view::npos || !isScheme(rest.substr(0, colon))) return std::nullopt;
  url.scheme_ = rest.substr(0, colon);
  rest.remove_prefix(colon + 1);
  // The fragment goes first, because a question mark after "#" belongs to it: "a:b#c?d" has the
  // fragment "c?d" and no query.
  url.fragment_ = takeAfter(rest, '#');
  url.query_ = takeAfter(rest, '?');
  if (rest.starts_with("//")) {
    const auto end = std::min(rest.find('/', 2), rest.size());
    if (!url.readAuthority(rest.substr(2, end - 2))) return std::nullopt;
    rest.remove_prefix(end);
  }
  url.path_ = rest;
  return url;
}

bool Url::readAuthority(std::string_view authority) {
  // The last "@" ends the user part, and the first colon in it starts the password: "u:p:q@h:80"
  // gives "u", "p:q", host "h" and port 80.
  if (const auto at = authority.rfind('@'); at != std::string_view::npos) {
    std::string_view user = authority.substr(0, at);
    password_ = takeAfter(user, ':');
    user_ = user;
    authority.remove_prefix(at + 1);
  }
  const auto colon = authority.rfind(':');
  // A colon with a "]" after it is part of an IPv6 address: "[::1]" has no port, "[::1]:80" has.
  if (colon != std::string_view::npos && authority.find(']', colon) == std::string_view::npos) {
    const auto digits = authority.substr(colon + 1);
    std::uint16_t port = 0;
    const auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), port);
    if (!digits.empty()) {
      // A port above 65535 doesn't fit the type and fails, as does "80a". "h:" is accepted without
      // a port.
      if (error != std::errc() || end != digits.data() + digits.size()) return false;
      port_ = port;
    }
    authority = authority.substr(0, colon);
  }
  host_ = authority;
  return isHost(authority);
}

std::optional<std::string> Url::path() const { return percentDecoded(path_); }

std::vector<QueryItem> Url::queryItems() const {
  std::vector<QueryItem> items;
  if (!query_) return items;
  // Splitting comes before decoding, so "a=b%26c&d" gives "a" with "b&c", and "d" without a value.
  for (std::string_view name : split(*query_, '&')) {
    const auto value = takeAfter(name, '=');
    items.push_back({.name = percentDecoded(name).value_or(std::string(name)),
                     .value = value ? percentDecoded(*value) : std::nullopt});
  }
  return items;
}

std::optional<std::string> percentDecoded(std::string_view text) {
  std::string plain;
  for (std::size_t i = 0; i < text.size(); ++i) {
    if (text[i] != '%') {
      plain += text[i];
      continue;
    }
    if (text.size() - i < 3) return std::nullopt;
    const int high = g_ascii_xdigit_value(text[i + 1]);
    const int low = g_ascii_xdigit_value(text[i + 2]);
    if (high < 0 || low < 0) return std::nullopt;
    plain += static_cast<char>(high * 16 + low);
    i += 2;
  }
  // Checked only at the end, since one character may be spread over several escapes, as in
  // "%C3%A9".
  if (!isUtf8(plain)) return std::nullopt;
  return plain;
}

std::string queryText(const std::vector<QueryItem>& items) {
  // The signs "&", "=", "#" and "%" are missing here, so they are escaped and can't be taken for
  // structure: "a b" with "c&d" gives "a%20b=c%26d".
  const auto mayStand = [](char c) { return g_ascii_isalnum(c) || isOneOf(c, "-._~!$'()*+,;:@/?"); };
  std::string text;
  for (const auto& item : items) {
    if (!text.empty()) text += '&';
    text += escaped(item.name, mayStand);
    if (item.value) text += '=' + escaped(*item.value, mayStand);
  }
  return text;
}

}  // namespace velmor
