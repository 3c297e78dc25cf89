#pragma once

#include <openssl/evp.h>
#include <openssl/pem.h>
#include <openssl/rsa.h>
#include <zlib.h>

#include <functional>
#include <string>
#include <vector>

#include "core/json.h"
#include "platform/crypto.h"
#include "platform/gobject.h"
#include "updates/update_records.h"

namespace velmor::test {

/// Signs as the service does.
class SigningKey {
 public:
  explicit SigningKey(unsigned bits = 3072) : key_(EVP_RSA_gen(bits)) {
    const Owned<BIO, BIO_free_all> text(BIO_new(BIO_s_mem()));
    PEM_write_bio_PUBKEY(text.get(), key_.get());
    char* data = nullptr;
    const auto size = BIO_get_mem_data(text.get(), &data);
    pem = {data, static_cast<std::size_t>(size)};
  }

  std::string sign(std::string_view what) const {
    const Owned<EVP_MD_CTX, EVP_MD_CTX_free> context(EVP_MD_CTX_new());
    Bytes signature(EVP_PKEY_get_size(key_.get()));
    std::size_t size = signature.size();
    EVP_DigestSignInit(context.get(), nullptr, EVP_sha256(), nullptr, key_.get());
    EVP_DigestSign(context.get(), signature.data(), &size, viewOf(what).data(), what.size());
    return base64(ByteView(signature).first(size));
  }

  std::string pem;

 private:
  Owned<EVP_PKEY, EVP_PKEY_free> key_;
};

/// A file of an archive, and all that can be wrong with it.
struct Member {
  std::string name, contents;
  bool deflated = true;
  unsigned flags = 0, attributes = 0;
  std::string extra, comment, before, behind, localName;
  std::optional<std::size_t> recordedSize;
  /// Where the central header says it begins; then it is not written at all.
  std::optional<std::size_t> offset;
};

inline std::string deflated(const std::string& contents) {
  z_stream stream{};
  deflateInit2(&stream, Z_BEST_SPEED, Z_DEFLATED, -MAX_WBITS, 8, Z_DEFAULT_STRATEGY);
  std::string packed(deflateBound(&stream, contents.size()), '\0');
  stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(contents.data()));
  stream.avail_in = static_cast<uInt>(contents.size());
  stream.next_out = reinterpret_cast<Bytef*>(packed.data());
  stream.avail_out = static_cast<uInt>(packed.size());
  deflate(&stream, Z_FINISH);
  packed.resize(stream.total_out);
  deflateEnd(&stream);
  return packed;
}

inline std::string little(std::size_t number, int bytes) {
  std::string text;
  for (int i = 0; i < bytes; ++i, number >>= 8) text += static_cast<char>(number & 0xFF);
  return text;
}

struct Packed {
  std::string local, central;
};

inline Packed pack(const Member& member, std::size_t offset) {
  const auto data = (member.deflated ? deflated(member.contents) : member.contents) + member.behind;
  const auto sum = crc32(0, reinterpret_cast<const Bytef*>(member.contents.data()),
                         static_cast<uInt>(member.contents.size()));
  const auto shared = little(member.flags, 2) + little(member.deflated ? 8 : 0, 2) + little(0, 4) +
                      little(sum, 4) + little(data.size(), 4) +
                      little(member.recordedSize.value_or(member.contents.size()), 4) +
                      little(member.name.size(), 2) + little(member.extra.size(), 2);
  return {.local = little(0x04034B50, 4) + little(20, 2) + shared +
                   (member.localName.empty() ? member.name : member.localName) + member.extra + data,
          .central = little(0x02014B50, 4) + little(20, 2) + little(20, 2) + shared +
                     little(member.comment.size(), 2) + little(0, 4) + little(member.attributes, 4) +
                     little(offset, 4) + member.name + member.extra + member.comment};
}

/// `spare` stands behind the last central header.
inline std::string zip(const std::vector<Member>& members, const std::string& spare = "",
                       const std::string& comment = "") {
  std::string files, directory;
  for (const Member& member : members) {
    if (!member.offset) files += member.before;
    const auto packed = pack(member, member.offset.value_or(files.size()));
    if (!member.offset) files += packed.local;
    directory += packed.central;
  }
  directory += spare;
  return files + directory + little(0x06054B50, 4) + little(0, 4) + little(members.size(), 2) +
         little(members.size(), 2) + little(directory.size(), 4) + little(files.size(), 4) +
         little(comment.size(), 2) + comment;
}

/// The files of a small web build that fits this program.
inline std::vector<Member> smallBuild() {
  const std::string adapter = "// Nothing to do.";
  const Json record = {{"supportedNativePlatforms", {"macos"}},
                       {"nativeBridge", {{"version", "1.9.0"}}},
                       {"computerUse", {{"action", "scc.search"}, {"adapterSHA256", sha256Hex(adapter)}}}};
  return {{.name = "index.html", .contents = "<!doctype html>"},
          {.name = "assets/app.js", .contents = std::string(200'000, 'a'), .deflated = false},
          {.name = "velmor-files.json", .contents = "{}"},
          {.name = "velmor-web-build.json", .contents = record.dump()},
          {.name = "native-automation/scc-adapter.js", .contents = adapter}};
}

inline UpdateTarget targetFor(const std::vector<Member>& members) {
  UpdateTarget target{.webRevision = std::string(40, '1'), .minNativeBuild = 1, .bridgeVersion = "1.9.0"};
  for (const Member& member : members) {
    const auto size = static_cast<std::int64_t>(member.contents.size());
    target.files.push_back({.path = member.name, .sha256 = sha256Hex(member.contents), .sizeBytes = size});
    target.expandedBytes += size;
  }
  return target;
}

inline void signArchive(UpdateTarget& target, const std::string& archive, const SigningKey& key) {
  target.releaseId = target.archiveSha256 = sha256Hex(archive);
  target.archiveBytes = static_cast<std::int64_t>(archive.size());
  target.signatureBase64 = key.sign(archive);
}

}  // namespace velmor::test
