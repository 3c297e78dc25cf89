#include "updates/update_crypto.h"

#include <gtest/gtest.h>

#include "core/update_failure.h"
#include "support/temporary_folder.h"

using namespace velmor;
using namespace velmor::test;

TEST(UpdateCrypto, HashesOnlyRegularFilesWithinTheLimit) {
  const TemporaryFolder folder;
  const auto file = folder.write("file", std::string(100'000, 'a'));
  EXPECT_EQ(hex(UpdateCrypto::sha256(file, 100'000)),
            "6d1cf22d7cc09b085dfc25ee1a1f3ae0265804c607bc2074ad253bcc82fd81ee");
  EXPECT_THROW(UpdateCrypto::sha256(file, 99'999), UpdateFailure);
  EXPECT_THROW(UpdateCrypto::sha256(folder.path(), 100'000), UpdateFailure);
  create_symlink(file, folder.path() / "link");
  EXPECT_THROW(UpdateCrypto::sha256(folder.path() / "link", 100'000), UpdateFailure);
  EXPECT_THROW(UpdateCrypto::sha256(folder.path() / "missing", 100'000), std::system_error);
}
