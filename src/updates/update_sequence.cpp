/*
 * Compares a catalog's sequence and hash with the pair last accepted under its name, and stores
 * the new pair only if its sequence is higher.
 */
#include "updates/update_sequence.h"

#include "core/identifiers.h"
#include "core/record_json.h"
#include "core/text.h"
#include "core/update_failure.h"

namespace velmor {
namespace {

/// The keys in the order in which they are written.
struct Sequence {
  std::string hash;
  std::int64_t sequence = 0;
};

}  // namespace

Task<> acceptSequence(UpdateKeychain keychain, std::int64_t sequence, std::string hash, std::string name) {
  if (sequence <= 0 || !isSha256Hex(hash) || !matches(name, "[a-z-]{1,64}")) {
    throw UpdateFailure(UpdateFailure::Kind::invalidCatalog);
  }
  const auto account = "sequence-" + name;
  if (const auto item = co_await keychain.load(account)) {
    const auto last = fromJson<Sequence>(parseJson(textOf(*item)));
    if (last.sequence == sequence && last.hash == hash) co_return;
    // With 7 stored, 7 with the same hash has returned above, 7 with another hash or a 6 throws
    // here, and 8 is stored.
    if (last.sequence >= sequence) throw UpdateFailure(UpdateFailure::Kind::replay);
  }
  const Sequence accepted{.hash = hash, .sequence = sequence};
  co_await keychain.store(bytesOf(jsonText(accepted, DateForm::iso)), account);
}

}  // namespace velmor
