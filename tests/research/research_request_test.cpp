/*
 * Checks the rules for a research request and for the conversation it belongs to. Tests change one
 * place of a valid request or context and look at the kind of failure, where no failure means that
 * it passes. Request and context must agree with each other, and a resumed context must agree with
 * the stored one.
 */
#include "research/research_request.h"

#include <gtest/gtest.h>

#include "core/desktop_failure.h"
#include "research/with.h"

using namespace velmor;
using namespace velmor::test;
using SCCRunPolicy::ContextUse;

namespace {

// The capitals at the end are deliberate: ids of cases are compared and kept letter by letter,
// unlike submission ids, which are put in lower case.
constexpr auto kCase = "0a1b2c3d-0000-4000-8000-00000000CA5E";
constexpr auto kTurn = "0a1b2c3d-0000-4000-8000-000000000001";

// Several fields repeat each other: id is the turnId, requestId the conversationId, and sourceId
// the caseId. Tests break one of a pair to see the mismatch refused.
const Json kContext = {{"surface", "ask_v2"},    {"turnId", kTurn},     {"id", kTurn},
                       {"kind", "research"},     {"caseId", kCase},     {"contextType", "case"},
                       {"conversationId", "c1"}, {"requestId", "c1"},   {"conversationVersion", 0},
                       {"sourceId", kCase},      {"messageId", "first"}};
// Valid, but not yet in the form that is kept: capitals in the submission id, space around the
// query, credits as 12.0, and two fields that are dropped.
const Json kRequest = {{"submission_id", "0A1B2C3D-0000-4000-8000-000000000002"},
                       {"query", " May a tenant\nsublet? "},
                       {"mode", "research"},
                       {"case_id", kCase},
                       {"quoted_credits", 12.0},
                       {"action_id", "scc.search"},
                       {"resume", false},
                       {"parent", kContext}};

template <class Work>
std::optional<DesktopFailure::Kind> failure(Work work) {
  try {
    work();
    return std::nullopt;
  } catch (const DesktopFailure& thrown) {
    return thrown.kind();
  }
}

std::optional<DesktopFailure::Kind> refusal(const char* path, const Json& value = nullptr) {
  return failure([&] { SCCRunPolicy::validatedRequest(with(kRequest, path, value)); });
}
std::optional<DesktopFailure::Kind> contextRefusal(const Json& context, ContextUse use = ContextUse::turn) {
  return failure([&] { SCCRunPolicy::conversationContext(context, use); });
}

constexpr auto kPasses = std::nullopt;
constexpr auto kInvalid = DesktopFailure::Kind::invalidInput;

}  // namespace

TEST(ResearchRequest, IsKeptInOneForm) {
  // The query loses the space at its ends but keeps the line break inside. action_id and resume
  // are checked but are not part of the result.
  EXPECT_EQ(SCCRunPolicy::validatedRequest(kRequest),
            Json({{"submission_id", "0a1b2c3d-0000-4000-8000-000000000002"},
                  {"query", "May a tenant\nsublet?"},
                  {"mode", "research"},
                  {"case_id", kCase},
                  {"quoted_credits", 12},
                  {"parent", kContext}}));
}

TEST(ResearchRequest, RefusesWhatBreaksARule) {
  struct Case {
    const char* path;
    Json value;
  };
  // Each value is put into an otherwise valid request, so it alone causes the refusal. Some are
  // well formed and fail just because they contradict another field: a workspace beside the case,
  // or a parent whose caseId differs from case_id in capitals.
  for (const auto& [path, value] : std::initializer_list<Case>{
           {"/extra", 1},
           {"/submission_id", nullptr},
           {"/submission_id", "0a1b2c3d+0000+4000+8000+000000000002"},
           {"/query", " \n"},
           {"/query", std::string(65'537, 'x')},
           {"/mode", "deepResearch"},
           {"/mode", "search"},  // Not what the conversation says.
           {"/quoted_credits", nullptr},
           {"/quoted_credits", 1'000'001},
           {"/quoted_credits", -1},
           {"/quoted_credits", 2.5},
           {"/quoted_credits", true},
           {"/quoted_credits", "12"},
           {"/resume", 1},
           {"/case_id", nullptr},
           {"/workspace_id", kCase},
           {"/parent", "c1"},
           {"/parent/caseId", "0a1b2c3d-0000-4000-8000-00000000ca5e"},
           {"/parent/workspaceId", kCase},
           {"/parent/contextType", "workspace"},
           {"/parent/sourceId", kTurn},
       }) {
    EXPECT_EQ(refusal(path, value), kInvalid) << path << " " << value;
  }
  // The longest query and the highest credits that pass, each one below a value refused above. The
  // parent and the action may also be left out.
  EXPECT_EQ(refusal("/query", std::string(65'536, 'x')), kPasses);
  EXPECT_EQ(refusal("/quoted_credits", 1'000'000), kPasses);
  EXPECT_EQ(refusal("/parent"), kPasses);
  EXPECT_EQ(refusal("/action_id"), kPasses);
  // An unknown action is unsupported rather than invalid, even when it is not text.
  EXPECT_EQ(refusal("/action_id", "scc"), DesktopFailure::Kind::unsupported);
  EXPECT_EQ(refusal("/action_id", 7), DesktopFailure::Kind::unsupported);
}

TEST(ResearchRequest, KnowsTheTurnOfAConversationFromAFilter) {
  EXPECT_EQ(contextRefusal(kContext), kPasses);
  for (const auto* const path : {"/surface", "/turnId", "/conversationId", "/conversationVersion"}) {
    // A turn needs all four of these fields; a filter can do without each of them.
    EXPECT_EQ(contextRefusal(with(kContext, path)), kInvalid) << path;
    EXPECT_EQ(contextRefusal(with(kContext, path), ContextUse::filter), kPasses) << path;
  }
  for (const auto& [path, value] : std::initializer_list<std::pair<const char*, Json>>{
           {"/id", "other"}, {"/kind", "find"}, {"/requestId", "c2"}}) {
    // In a turn, id must equal turnId and requestId must equal conversationId, and the kind "find"
    // is refused. A filter asks for none of this.
    EXPECT_EQ(contextRefusal(with(kContext, path, value)), kInvalid) << path;
    EXPECT_EQ(contextRefusal(with(kContext, path, value), ContextUse::filter), kPasses) << path;
  }
  for (const auto& [path, value] : std::initializer_list<std::pair<const char*, Json>>{
           {"/extra", "x"},
           {"/kind", "ask"},
           {"/id", nullptr},
           {"/surface", "ask_v3"},
           {"/contextType", "firm"},
           {"/messageId", ""},
           {"/messageId", "a\tb"},
           {"/messageId", std::string(1025, 'x')},
           {"/messageId", 7},
           {"/conversationVersion", -1},
           {"/conversationVersion", 1.5},
           {"/conversationVersion", true},
       }) {
    // These break rules that hold for both uses, so the more lenient one is tested. Text must not
    // be empty, hold a tab or reach 1025 characters, and a version must be a whole number from 0,
    // for which true does not count.
    EXPECT_EQ(contextRefusal(with(kContext, path, value), ContextUse::filter), kInvalid) << path << value;
  }
}

TEST(ResearchRequest, ResumesOnlyTheSameConversation) {
  // Turns a refusal into a plain value, so that results and refusals can be compared in the same
  // way.
  const auto resumed = [](const Json& stored, const Json& incoming) -> Json {
    try {
      return SCCRunPolicy::resumedContext(stored, incoming);
    } catch (const DesktopFailure&) {
      return "refused";
    }
  };
  const auto begun = with(with(kContext, "/messageId"), "/requestId");
  // A messageId missing from the stored context is taken from the incoming one. In the next line
  // the incoming context has less, and the stored fields stay.
  EXPECT_EQ(resumed(begun, with(kContext, "/requestId")), with(kContext, "/requestId"));
  EXPECT_EQ(resumed(kContext, begun), kContext);
  // A stored version "0" counts as the number 0 and comes back as a number.
  EXPECT_EQ(resumed(with(begun, "/conversationVersion", "0"), begun), begun);
  // Unlike a messageId, a requestId that the stored context lacks may not be added.
  EXPECT_EQ(resumed(begun, kContext), "refused");
  EXPECT_EQ(resumed(begun, with(begun, "/conversationId", "c2")), "refused");
  EXPECT_EQ(resumed(nullptr, kContext), "refused");

  const Json plain = {{"kind", "search"}, {"id", "s1"}};
  // With nothing stored, a context outside a conversation is taken as it comes, while a turn of a
  // conversation is refused above. Nor can a plain context become a conversation later.
  EXPECT_EQ(resumed(nullptr, plain), plain);
  EXPECT_EQ(resumed(plain, with(plain, "/sourceId", "7")), with(plain, "/sourceId", "7"));
  EXPECT_EQ(resumed(plain, kContext), "refused");
}
