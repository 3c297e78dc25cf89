#include <gtest/gtest.h>

#ifdef VELMOR_WITH_DISPLAY
#define VELMOR_LEAKS "detect_leaks=0"
#else
#define VELMOR_LEAKS "fast_unwind_on_malloc=0:malloc_context_size=12"  // Enough to tell whose they are.
#endif

extern "C" const char* __asan_default_options() {
  return "external_symbolizer_path=/usr/lib/llvm-19/bin/llvm-symbolizer:" VELMOR_LEAKS;
}
extern "C" const char* __ubsan_default_options() { return "print_stacktrace=1"; }

/// Leaks inside the libraries of Debian 13: libsecret's when a secret comes or goes, and those of TLS
/// connections that break off. And the sanitizer's own, when the program ends while a thread begins.
extern "C" const char* __lsan_default_suppressions() {
  return "leak:g_variant_builder_end\nleak:libgiognutls.so\nleak:GetThreadStackTopAndBottom\n";
}

int main(int count, char** arguments) {
  // Without a graphics card, drawing through OpenGL would take most of the time.
  setenv("GSK_RENDERER", "cairo", 0);
  testing::InitGoogleTest(&count, arguments);
  return RUN_ALL_TESTS();
}
