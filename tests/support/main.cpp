#include <gtest/gtest.h>

extern "C" const char* __asan_default_options() {
  return "external_symbolizer_path=/usr/lib/llvm-19/bin/llvm-symbolizer";
}
extern "C" const char* __ubsan_default_options() { return "print_stacktrace=1"; }

int main(int count, char** arguments) {
  // Without a graphics card, drawing through OpenGL would take most of the time.
  setenv("GSK_RENDERER", "cairo", 0);
  testing::InitGoogleTest(&count, arguments);
  return RUN_ALL_TESTS();
}
