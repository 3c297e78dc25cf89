/*
 * Starts one detached thread on first use, which runs a main context of its own until the program
 * ends, and hands out that context.
 */
#include "platform/network_thread.h"

#include <thread>

namespace velmor {
namespace {

GMainContext* startThread() {
  GMainContext* const context = g_main_context_new();
  std::thread([context] {
    // Makes asynchronous GIO work begun on this thread report back here.
    g_main_context_push_thread_default(context);
    for (;;) g_main_context_iteration(context, TRUE);
  }).detach();
  return context;
}

}  // namespace

GMainContext* networkLoop() {
  static GMainContext* const context = startThread();
  return context;
}

}  // namespace velmor
