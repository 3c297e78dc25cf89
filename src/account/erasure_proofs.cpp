/*
 * Keeps the map of proofs as JSON in a single keyring item. load() and change() each wait for a
 * turn before they call read(), so a change never works on a map that another one is about to
 * replace.
 */
#include "account/erasure_proofs.h"

#include "core/record_json.h"
#include "platform/crypto.h"

namespace velmor {
namespace {

constexpr auto kItem = "erasure-checks.v1";

}  // namespace

// Leaves `renewed` empty, which makes the proof due for registration at once.
ErasureProof ErasureProof::random(Clock::Date now) {
  std::array<std::uint8_t, 32> bytes;
  fillRandom(bytes);
  return {.proof = hex(bytes), .created = now};
}

// Takes no turn itself: change() calls it while holding one. A missing item counts as an empty
// map.
Task<ErasureProofs::All> ErasureProofs::read() {
  const auto stored = co_await keys_.load(kItem);
  co_return stored ? fromJson<All>(parseJson(textOf(*stored))) : All();
}

Task<ErasureProofs::All> ErasureProofs::load() {
  const auto turn = co_await turns_.next();
  co_return co_await read();
}

Task<> ErasureProofs::change(std::function<bool(All&)> step) {
  const auto turn = co_await turns_.next();
  auto all = co_await read();
  if (!step(all)) co_return;
  // The last owner's removal takes the item away instead of storing an empty map.
  if (all.empty()) co_return co_await keys_.remove(kItem);
  co_await keys_.store(bytesOf(jsonText(all, DateForm::seconds)), kItem);
}

}  // namespace velmor
