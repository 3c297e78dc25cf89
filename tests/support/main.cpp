#include <gtest/gtest.h>

extern "C" const char* __asan_default_options() {
  return "external_symbolizer_path=/usr/lib/llvm-19/bin/llvm-symbolizer";
}
extern "C" const char* __ubsan_default_options() { return "print_stacktrace=1"; }

/// Leaks inside the libraries of Debian 13: libsecret's when a secret comes or goes, and those of TLS
/// connections that break off.
extern "C" const char* __lsan_default_suppressions() {
  return "leak:g_variant_builder_end\nleak:libgiognutls.so\n";
}

int main(int count, char** arguments) {
  // Without a graphics card, drawing through OpenGL would take most of the time.
  setenv("GSK_RENDERER", "cairo", 0);
  testing::InitGoogleTest(&count, arguments);
  return RUN_ALL_TESTS();
}
