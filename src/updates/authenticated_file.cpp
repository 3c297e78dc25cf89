/*
 * Wraps a payload and its HMAC-SHA256 in a JSON envelope, and opens such envelopes again.
 * `contentsFor` gives the text and leaves the writing to its caller. `read` computes the code anew
 * over the decoded payload and gives the payload out after the two match.
 */
#include "updates/authenticated_file.h"

#include <fcntl.h>
#include <openssl/crypto.h>

#include "core/update_failure.h"
#include "platform/open_file.h"
#include "updates/update_limits.h"

namespace velmor {
namespace {

constexpr std::uint64_t kLargest = 4 * UpdateLimits::kMaximumMetadataBytes;

void require(bool holds) {
  if (!holds) throw UpdateFailure(UpdateFailure::Kind::corruptArchive);
}

Bytes contentsOf(const std::filesystem::path& path) {
  require(!is_symlink(symlink_status(path)));
  // `O_NONBLOCK` keeps the opening of a named pipe from waiting for a writer; the next line then
  // refuses it.
  const OpenFile file(path, O_RDONLY | O_NOFOLLOW | O_NONBLOCK);
  require(file.isRegular() && file.size() <= kLargest);
  Bytes contents(file.size());
  contents.resize(file.read(contents));
  return contents;
}

}  // namespace

Bytes AuthenticatedFile::read(const std::filesystem::path& file, const SymmetricKey& key) {
  const Json envelope = parseJson(textOf(contentsOf(file)));
  auto payload = fromBase64(envelope.at("payloadBase64").get_ref<const std::string&>());
  const auto mac = fromBase64(envelope.at("macBase64").get_ref<const std::string&>());
  // The length must be settled here, because the comparison below reads a full digest from `mac`.
  require(payload && mac && mac->size() == Digest().size());
  const Digest expected = hmacSha256(key.bytes(), *payload);
  // Takes equally long wherever the first difference lies, unlike `memcmp`.
  require(CRYPTO_memcmp(mac->data(), expected.data(), expected.size()) == 0);
  return std::move(*payload);
}

std::string AuthenticatedFile::contentsFor(std::string_view payload, const SymmetricKey& key) {
  const auto bytes = viewOf(payload);
  return Json({{"payloadBase64", base64(bytes)}, {"macBase64", base64(hmacSha256(key.bytes(), bytes))}})
      .dump();
}

}  // namespace velmor
