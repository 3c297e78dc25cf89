/*
 * Checks which signed catalogs are accepted, which targets a native build can run, and which
 * configurations are valid. The fixture packs and signs a small build, lists it as the only target
 * of a catalog, and holds a configuration that matches. Tests then change one thing at a time; a
 * changed catalog is signed again, so its refusal comes from its content and not from a stale
 * signature.
 */
#include <gtest/gtest.h>

#include "core/dates.h"
#include "core/record_json.h"
#include "core/update_failure.h"
#include "updates/signed_release.h"
#include "updates/update_crypto.h"

using namespace velmor;
using namespace velmor::test;

namespace {

using Kind = UpdateFailure::Kind;

// A fixed time for every verification, so the results do not depend on the day the tests run. The
// fixture's catalog is issued exactly five minutes later and still passes; one second more,
// 12:05:01, is refused.
const Clock::Date kNow = *isoDate("2026-03-01T12:00:00Z");

class Catalogs : public testing::Test {
 protected:
  // The same key signs the archive and, in sign(), the catalog around it.
  Catalogs() {
    const auto members = smallBuild();
    auto target = targetFor(members);
    signArchive(target, zip(members), key);
    catalog.targets = {target};
  }

  // The key id is the configured one even when another key signs. A catalog signed by a stranger's
  // key therefore names the right key and has to fail on the signature itself.
  SignedUpdateCatalog sign(const std::string& payload, const SigningKey& by) const {
    return {.keyId = *configuration.keyId(),
            .payloadBase64 = base64(viewOf(payload)),
            .signatureBase64 = by.sign(payload)};
  }
  // Returns nothing when the catalog is accepted. Only UpdateFailure is caught; a JSON exception
  // passes through to the caller, which the test of a malformed payload relies on.
  std::optional<Kind> verify(const SignedUpdateCatalog& offered) const {
    try {
      UpdateCrypto::verifyCatalog(offered, configuration, kNow);
      return std::nullopt;
    } catch (const UpdateFailure& failure) {
      return failure.kind();
    }
  }
  std::optional<Kind> verify(const UpdateCatalog& offered) const {
    return verify(sign(jsonText(offered, DateForm::iso), key));
  }

  // Must stay above the configuration, whose initializer reads its PEM text.
  const SigningKey key;
  UpdateConfiguration configuration{.enabled = true,
                                    .channel = "stable",
                                    .publicKeyPEM = key.pem,
                                    .downloadHost = "releases.s3.xx-test-1.storage.test",
                                    .appIdPrefix = "VELMORTEST",
                                    .environment = "production",
                                    .bridgeVersion = "1.9.0"};
  UpdateCatalog catalog{.schemaVersion = 2,
                        .appId = "law.velmor.app",
                        .environment = "production",
                        .channel = "stable",
                        .sequence = 1,
                        .issuedAt = "2026-03-01T12:05:00Z"};
};

struct Wrong {
  const char* what;
  std::function<void(UpdateCatalog&)> change;
  // The usual outcome; an entry names a kind only where it differs.
  Kind kind = Kind::invalidCatalog;
};

// Each change breaks one rule of a catalog that is otherwise valid. Limits are tried just past the
// edge: an archive may have 33,554,432 bytes, which is 32 MiB, so 33,554,433 is refused. Raising
// expandedBytes by one makes it disagree with the files' sizes. Paths are compared without regard
// to case, also where one name serves as a folder in another path.
const std::vector<Wrong> kWrong = {
    {"another application's", [](auto& c) { c.appId = "law.other.app"; }},
    {"of another environment", [](auto& c) { c.environment = "development"; }},
    {"of another channel", [](auto& c) { c.channel = "beta"; }},
    {"of another form", [](auto& c) { c.schemaVersion = 1; }},
    {"without a sequence", [](auto& c) { c.sequence = 0; }},
    {"from the future", [](auto& c) { c.issuedAt = "2026-03-01T12:05:01Z"; }},
    {"offers a release twice", [](auto& c) { c.targets.push_back(c.targets[0]); }},
    {"names an archive by another digest", [](auto& c) { c.targets[0].releaseId = std::string(64, 'a'); }},
    {"adds up wrongly", [](auto& c) { ++c.targets[0].expandedBytes; }},
    {"is too large by a byte", [](auto& c) { c.targets[0].archiveBytes = 33'554'433; }},
    {"leads out of the folder", [](auto& c) { c.targets[0].files[1].path = "../a"; }, Kind::unsafePath},
    {"has a file that is a folder too", [](auto& c) { c.targets[0].files[1].path = "INDEX.html/a"; }},
    {"has names that differ in case", [](auto& c) { c.targets[0].files[1].path = "Index.html"; }},
    {"brings its own receipt", [](auto& c) { c.targets[0].files[1].path = "velmor-native-receipt.json"; }},
    {"has a signature of another length", [](auto& c) { c.targets[0].signatureBase64 = "AAAA"; }},
};

}  // namespace

TEST_F(Catalogs, AreBelievedOnlyFromTheConfiguredKey) {
  const auto payload = jsonText(catalog, DateForm::iso);
  const auto honest = sign(payload, key);
  const auto verified = UpdateCrypto::verifyCatalog(honest, configuration, kNow);
  EXPECT_EQ(verified.catalog.targets, catalog.targets);
  // The hash covers the payload text exactly as it was signed, before base64.
  EXPECT_EQ(verified.payloadHash, sha256Hex(payload));

  EXPECT_EQ(verify(sign(payload, SigningKey())), Kind::signature) << "forged";
  auto swapped = honest;
  // The added space leaves the JSON's meaning as it was, but the signature covers the bytes.
  swapped.payloadBase64 = base64(viewOf(payload + " "));
  EXPECT_EQ(verify(swapped), Kind::signature) << "swapped";
  auto renamed = honest;
  // The signature still fits here; the unknown key id alone leads to refusal, and with another
  // kind than a bad signature.
  renamed.keyId = "sha256:" + std::string(64, '0');
  EXPECT_EQ(verify(renamed), Kind::invalidCatalog) << "another key's";
  // Properly signed, but an array instead of a catalog: this surfaces as a JSON exception, not as
  // an UpdateFailure.
  EXPECT_THROW(verify(sign("[1, 2]", key)), Json::exception);
  configuration.enabled = false;
  EXPECT_EQ(verify(honest), Kind::invalidCatalog);
}

TEST_F(Catalogs, AreRefusedWhenWrongThoughSigned) {
  // Shows that the unchanged catalog passes, so each refusal below is due to its change.
  EXPECT_EQ(verify(catalog), std::nullopt);
  for (const Wrong& wrong : kWrong) {
    auto changed = catalog;
    wrong.change(changed);
    EXPECT_EQ(verify(changed), wrong.kind) << wrong.what;
  }
}

TEST_F(Catalogs, OfferWhatThisProgramCanRun) {
  auto target = catalog.targets[0];
  target.minNativeBuild = 100;
  EXPECT_TRUE(target.isCompatible(120, configuration));
  EXPECT_FALSE(target.isCompatible(99, configuration));
  // Limits add up from here on: with 100 to 119 allowed, 120 is out. The capability checks use
  // 110, which is in range, so only the missing "print" can decide them.
  target.maxNativeBuild = 119;
  EXPECT_FALSE(target.isCompatible(120, configuration));
  target.requiredCapabilities = {"print"};
  EXPECT_FALSE(target.isCompatible(110, configuration));
  configuration.capabilities = {"scan", "print"};
  EXPECT_TRUE(target.isCompatible(110, configuration));
}

TEST_F(Catalogs, NeedAConfigurationThatHolds) {
  // Each entry spoils one field of a valid configuration. The prefix is one character short, a
  // capability may not appear twice or contain a dot, and the download host must match to its end,
  // so even a trailing dot is refused. The key's text must be exact too: one leading space is
  // enough to fail.
  const std::vector<std::function<void(UpdateConfiguration&)>> faults = {
      [](auto& c) { c.channel = "Stable"; },
      [](auto& c) { c.environment = "test"; },
      [](auto& c) { c.appIdPrefix = "VELMORTES"; },
      [](auto& c) { c.bridgeVersion = std::string(33, '1'); },
      [](auto& c) { c.capabilities = {"a", "a"}; },
      [](auto& c) { c.capabilities = {"a.b"}; },
      [](auto& c) { c.downloadHost = "releases.s3.xx-test-1.storage.test.evil.test"; },
      [](auto& c) { c.downloadHost = "releases.s3.xx-test-1.storage.test."; },
      [](auto& c) { c.downloadHost = "storage.test"; },
      [](auto& c) { c.publicKeyPEM = SigningKey(2048).pem; },
      [](auto& c) { c.publicKeyPEM = " " + *c.publicKeyPEM; },
      [](auto& c) { c.publicKeyPEM = std::nullopt; },
  };
  EXPECT_NO_THROW(configuration.validate());
  for (std::size_t i = 0; i < faults.size(); ++i) {
    auto changed = configuration;
    faults[i](changed);
    EXPECT_THROW(changed.validate(), UpdateFailure) << i;
  }
  EXPECT_FALSE(UpdateConfiguration::load().enabled) << "the product fetches nothing";
}
