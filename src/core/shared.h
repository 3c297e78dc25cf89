#pragma once

#include <cstdio>
#include <cstdlib>

namespace velmor {

/// Gives a service its `shared()`: the one instance that the application built. Only the application, the
/// bridge and windows ask for it; services are handed their collaborators, so tests can build them alone.
template <class T>
class Shared {
 public:
  static T& shared() {
    if (!instance_) {
      std::fputs("a service was asked for before the application had built it\n", stderr);
      std::abort();
    }
    return *instance_;
  }
  static void share(T* instance) { instance_ = instance; }

 private:
  static inline T* instance_ = nullptr;
};

}  // namespace velmor
