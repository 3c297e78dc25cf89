#include "platform/http_failure.h"

namespace velmor {
namespace {

using Kind = HttpFailure::Kind;

const char* textFor(Kind kind) {
  switch (kind) {
    case Kind::offline:
      return "The server can't be reached. Check your internet connection.";
    case Kind::timedOut:
      return "The server took too long to answer.";
    case Kind::tls:
      return "A secure connection to the server can't be made. Check this computer's date, and whether the "
             "network has a sign-in page.";
    case Kind::connection:
      return "The connection to the server was lost.";
    case Kind::tooLarge:
      return "The server's answer is too large.";
  }
  __builtin_unreachable();
}

/// Also where something in between answers without TLS, as the sign-in page of a public network does.
bool isEarlyEnd(const GlibError& error) {
  return error.code == G_TLS_ERROR_EOF || error.code == G_TLS_ERROR_NOT_TLS;
}

Kind kindOf(const GlibError& error) {
  if (error.domain == G_RESOLVER_ERROR) return Kind::offline;
  if (error.domain == G_TLS_ERROR) return isEarlyEnd(error) ? Kind::connection : Kind::tls;
  if (error.domain != G_IO_ERROR) return Kind::connection;
  switch (error.code) {
    case G_IO_ERROR_HOST_NOT_FOUND:
    case G_IO_ERROR_HOST_UNREACHABLE:
    case G_IO_ERROR_NETWORK_UNREACHABLE:
      return Kind::offline;
    case G_IO_ERROR_TIMED_OUT:
      return Kind::timedOut;
    default:
      return Kind::connection;
  }
}

}  // namespace

HttpFailure::HttpFailure(Kind kind) : Failure(textFor(kind)), kind_(kind) {}
HttpFailure::HttpFailure(const GlibError& error)
    : Failure(textFor(kindOf(error)), error.cause()), kind_(kindOf(error)) {}

}  // namespace velmor
