#include "research/research_request.h"

#include <algorithm>
#include <array>
#include <string>
#include <string_view>

#include "core/desktop_failure.h"
#include "core/desktop_policy.h"
#include "core/identifiers.h"
#include "core/text.h"
#include "research/vocabulary.h"

namespace velmor {
namespace {

constexpr std::int64_t kMostCredits = 1'000'000;
constexpr std::size_t kLongestQuery = 65'536;
constexpr std::size_t kLongestContextText = 1024;

constexpr auto kRequestKeys =
    std::to_array<std::string_view>({"action_id", "submission_id", "query", "mode", "case_id", "workspace_id",
                                     "quoted_credits", "parent", "resume"});
constexpr auto kContextKeys = std::to_array<std::string_view>(
    {"surface", "turnId", "searchId", "kind", "id", "contextType", "sourceId", "caseId", "workspaceId",
     "requestId", "conversationVersion", "conversationId", "messageId", "runRef"});
/// What may join a turn's context later.
constexpr auto kLaterKeys = std::to_array<std::string_view>({"messageId", "searchId", "runRef"});

void require(bool holds) {
  if (!holds) throw DesktopFailure::invalidInput();
}

template <class List>
bool contains(const List& list, const std::optional<std::string>& text) {
  return text && std::ranges::find(list, *text) != list.end();
}

template <class Keys>
void requireKeys(const Json& record, const Keys& known) {
  require(record.is_object());
  for (const auto& [key, value] : record.items()) require(contains(known, key));
}

bool isUuidAt(const Json& record, const char* key) {
  const auto text = optionalText(record, key);
  return text && isUuid(*text);
}

/// Both absent, or the same.
bool agree(const Json& one, const char* key, const Json& other, const char* otherKey) {
  const auto first = one.find(key);
  const auto second = other.find(otherKey);
  return first == one.end() ? second == other.end() : second != other.end() && *first == *second;
}

/// What a turn of a conversation asks for must be what its context says.
void requireOneTurn(const Json& request, const Json& parent) {
  const bool ofCase = request.contains("case_id");
  require(request.contains("quoted_credits"));
  require(parent["kind"] == request["mode"]);
  require(ofCase != request.contains("workspace_id"));
  require(agree(parent, "caseId", request, "case_id"));
  require(agree(parent, "workspaceId", request, "workspace_id"));
  require(parent.value("contextType", ofCase ? "case" : "workspace") == (ofCase ? "case" : "workspace"));
  require(!parent.contains("sourceId") || parent["sourceId"] == request[ofCase ? "case_id" : "workspace_id"]);
}

void requireContextValues(const Json& context) {
  for (const auto& [key, value] : context.items()) {
    if (key == "conversationVersion") {
      require(optionalInteger(context, key.c_str()).value_or(-1) >= 0);
    } else {
      const auto text = DesktopPolicy::requiredString(key.c_str(), context, kLongestContextText);
      require(std::ranges::none_of(text, [](unsigned char c) { return c < 0x20; }));
    }
  }
}

void requireTurn(const Json& context) {
  require(context.contains("surface") && isUuidAt(context, "turnId"));
  require(context["id"] == context["turnId"] && context["kind"] != "find");
  require(context.contains("conversationId") && context.contains("conversationVersion"));
  require(!context.contains("requestId") || context["requestId"] == context["conversationId"]);
}

/// The same for a number and for its digits: the page sends either.
std::string textualForm(const Json& context, const std::string& key) {
  const auto number = optionalInteger(context, key.c_str());
  return number ? std::to_string(*number) : optionalText(context, key.c_str()).value_or("");
}

}  // namespace

Json SCCRunPolicy::validatedRequest(const Json& request) {
  requireKeys(request, kRequestKeys);
  requireKnownAction(request);
  require(!request.contains("resume") || request["resume"].is_boolean());
  require(isUuidAt(request, "submission_id") && contains(kModes, optionalText(request, "mode")));
  const auto query = trimmed(DesktopPolicy::requiredString("query", request, kLongestQuery));
  require(!query.empty());

  Json validated = {{"submission_id", asciiLowerCased(*optionalText(request, "submission_id"))},
                    {"query", query},
                    {"mode", request["mode"]}};
  for (const auto* const key : {"case_id", "workspace_id"}) {
    if (!request.contains(key)) continue;
    require(isUuidAt(request, key));
    validated[key] = request[key];
  }
  if (request.contains("quoted_credits")) {
    const auto credits = creditAmount(request, "quoted_credits");
    require(credits.has_value());
    validated["quoted_credits"] = *credits;
  }
  if (request.contains("parent")) {
    validated["parent"] = conversationContext(request["parent"]);
    if (validated["parent"].contains("surface")) requireOneTurn(validated, validated["parent"]);
  }
  return validated;
}

void SCCRunPolicy::requireKnownAction(const Json& request) {
  if (!request.contains("action_id")) return;
  const auto action = optionalText(request, "action_id");
  if (!action || !ComputerUseAction::named(*action)) throw DesktopFailure::unsupported();
}

std::optional<std::int64_t> SCCRunPolicy::creditAmount(const Json& record, const char* key) {
  const auto amount = optionalInteger(record, key);
  return amount && *amount >= 0 && *amount <= kMostCredits ? amount : std::nullopt;
}

Json SCCRunPolicy::conversationContext(Json context, ContextUse use) {
  requireKeys(context, kContextKeys);
  require(contains(kModes, optionalText(context, "kind")) && context.contains("id"));
  requireContextValues(context);
  require(!context.contains("surface") || context["surface"] == "ask_v2");
  const bool isTurn = context.contains("surface") || context.contains("turnId");
  if (use == ContextUse::turn && isTurn) requireTurn(context);
  const auto type = context.value("contextType", "case");
  require(type == "case" || type == "workspace");
  return context;
}

Json SCCRunPolicy::resumedContext(const Json& stored, const Json& incoming) {
  auto context = conversationContext(incoming);
  if (stored.is_null()) {
    require(!context.contains("surface"));
    return context;
  }
  require(optionalText(stored, "surface") == optionalText(context, "surface"));
  for (const auto& [key, value] : context.items()) {
    if (stored.contains(key)) {
      require(textualForm(stored, key) == textualForm(context, key));
    } else {
      require(!stored.contains("surface") || contains(kLaterKeys, key));
    }
  }
  auto resumed = stored;
  resumed.update(context);
  return conversationContext(std::move(resumed));
}

}  // namespace velmor
