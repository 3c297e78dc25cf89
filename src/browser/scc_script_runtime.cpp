#include "browser/scc_script_runtime.h"

#include <algorithm>
#include <array>
#include <memory>
#include <string_view>

#include "core/desktop_failure.h"
#include "core/run_queue.h"
#include "core/worker.h"
#include "platform/gio.h"

namespace velmor {
namespace {

/// Answers with a text also when the page script fails, which keeps its failures apart from the library's.
/// More than a capture may hold is of no use to anybody. To the library, a script of ours is a click of the
/// person, with whatever the site does upon it: choosing a file, filling the screen and the clipboard,
/// following links out of the site. A message from the script to itself ends that.
constexpr auto kCall = R"(
  if (typeof window.__velmorSCC !== 'function') return '{"absent": true}';
  await new Promise((arrived) => {
    const {port1, port2} = new MessageChannel();
    port1.onmessage = arrived;
    port2.postMessage(null);
  });
  try {
    const answer = JSON.stringify({reply: await window.__velmorSCC(JSON.parse(message))});
    return answer.length > 16777216 ? '{"useless": true}' : answer;
  } catch (error) {
    // Only the script's own texts are fixed. The engine's can quote the page.
    const cause = error?.name === 'Error' ? error.message : `${error?.name} in line ${error?.line}`;
    return JSON.stringify({failure: String(error?.message ?? error), cause});
  })";

/// What the page script says that people may read as it stands.
constexpr auto kPageFailureTexts = std::to_array<std::string_view>({
    "SCC password login form was not visible.",
    "SCC login button was not found.",
    "SCC remembers another account. Log out in SCC before retrying the saved login.",
    "SCC keyword search page is not loaded.",
    "SCC Find by Citation page is not loaded.",
    "Find by Citation submit button was not found.",
    "Timed out waiting for SCC page state.",
    "Timed out waiting for SCC results.",
    "SCC showed none of the judgements that it lists.",
    "SCC takes a payment or credits for these judgements, so none was opened.",
    "SCC takes a payment or credits for this PDF, so it wasn't saved. See the page below.",
    "SCC can't read this search. See the page below.",
});

DesktopFailure failureOfPage(const std::string& message) {
  const auto known = std::ranges::find_if(
      kPageFailureTexts, [&](std::string_view text) { return message.find(text) != std::string::npos; });
  return DesktopFailure::manual(
      known != kPageFailureTexts.end()
          ? std::string(*known)
          : "An SCC page control was unavailable. Reload or continue manually, then retry.");
}

/// A large answer must not keep the windows from being drawn.
Task<Json> parsed(std::string text) {
  constexpr std::size_t kQuick = 1 << 18;
  if (text.size() < kQuick) co_return parseJson(text);
  co_return co_await onWorker([text = std::move(text)] { return parseJson(text); });
}

Task<Json> replyIn(std::string text) {
  Json answer;
  try {
    answer = co_await parsed(std::move(text));
  } catch (const Json::exception&) {
    throw DesktopFailure::unsupported();
  }
  if (const auto failure = optionalText(answer, "failure")) {
    trace("page script", optionalText(answer, "cause").value_or("unknown"));
    throw failureOfPage(*failure);
  }
  if (answer.contains("useless")) throw DesktopFailure::unsupported();
  co_return answer.contains("reply") ? std::move(answer["reply"]) : Json();
}

bool isAbsent(const std::string& answer) { return answer == R"({"absent": true})"; }

}  // namespace

Task<Json> SCCScriptRuntime::send(Json message) {
  const auto text = message.dump();
  auto answer = co_await evaluate(kCall, text).wait();
  if (isAbsent(answer)) {
    co_await evaluate(adapter_, text).wait();
    answer = co_await evaluate(kCall, text).wait();
    if (isAbsent(answer)) throw failureOfPage("");
  }
  co_return co_await replyIn(std::move(answer));
}

void SCCScriptRuntime::pageHasGone() {
  // Not now: what the page answered while it was left may be on its way.
  post([calls = std::exchange(calls_, {})] {
    for (const auto& call : calls) call.fail(DesktopFailure::cancelled());
  });
}

SCCScriptRuntime::Text SCCScriptRuntime::evaluate(const std::string& script, const std::string& message) {
  std::erase_if(calls_, [](const Text& call) { return call.settled(); });
  const Text answer;
  calls_.push_back(answer);
  const auto ready = [](GObject* view, GAsyncResult* result, gpointer data) {
    const std::unique_ptr<Text> call(static_cast<Text*>(data));
    try {
      GlibCheck error;
      const auto value = Ref<JSCValue>::adopt(
          webkit_web_view_call_async_javascript_function_finish(WEBKIT_WEB_VIEW(view), result, error));
      error.raise();
      call->resolve(GText(jsc_value_to_string(value.get())).get());
    } catch (const GlibError& error) {
      // A failure of the page script comes as an answer, unless it is no script at all.
      const bool isNoScript = error.is(WEBKIT_JAVASCRIPT_ERROR, WEBKIT_JAVASCRIPT_ERROR_SCRIPT_FAILED);
      call->fail(isNoScript ? failureOfPage("") : DesktopFailure::cancelled());
    }
  };
  GVariantDict arguments;
  g_variant_dict_init(&arguments, nullptr);
  g_variant_dict_insert(&arguments, "message", "s", message.c_str());
  webkit_web_view_call_async_javascript_function(view_, script.c_str(), static_cast<gssize>(script.size()),
                                                 g_variant_dict_end(&arguments), kSCCWorld, nullptr, nullptr,
                                                 ready, new Text(answer));
  return answer;
}

}  // namespace velmor
