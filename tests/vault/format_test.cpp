/*
 * Reads a saved vault back with a separate Python script that gets only the root folder, the
 * owner's name and the key in hex, and expects the newer of two saves.
 */
#include "places.h"
#include "vault/vault_fixture.h"

using namespace velmor;
using namespace velmor::test;

TEST_F(VaultTest, CanBeReadWithTheKeyAndTheFormatPageAlone) {
  const std::string text(1'500'000, 'x');
  save(judgment("J1"), "first");
  save(judgment("J1"), text);
  const auto output = folder.path() / "documents";
  const std::string command = "/usr/bin/python3 " VELMOR_SOURCE "/tests/vault/read_vault.py " +
                              root.string() + " ada " + hex(account().key.bytes()) + " > " + output.string();
  EXPECT_EQ(std::system(command.c_str()), 0);
  EXPECT_TRUE(textOf(readFile(output, 1 << 21)) == "J1 " + text + "\n");
}
