/*
 * Runs a script in a Python process of its own, with the sandbox's folder first on the module
 * path, and returns all of its standard output once it has ended.
 */
#pragma once

#include <gio/gio.h>

#include <string>

#include "places.h"
#include "platform/gobject.h"

namespace velmor::test {

/// What a Python script prints that may import the sandbox's modules.
inline std::string printedInSandbox(const std::string& script) {
  const auto whole = "import sys; sys.path.insert(0, '" VELMOR_SOURCE "/sandbox')\n" + script;
  // `-B` keeps Python from leaving bytecode folders among the sources.
  const auto process = Ref<GSubprocess>::adopt(g_subprocess_new(
      G_SUBPROCESS_FLAGS_STDOUT_PIPE, nullptr, "/usr/bin/python3", "-B", "-c", whole.c_str(), nullptr));
  GBytes* bytes = nullptr;
  g_subprocess_communicate(process.get(), nullptr, nullptr, &bytes, nullptr, nullptr);
  const Owned<GBytes, g_bytes_unref> output(bytes);
  gsize size = 0;
  const auto* data = static_cast<const char*>(g_bytes_get_data(output.get(), &size));
  return {data, size};
}

}  // namespace velmor::test
