/*
 * Builds the JSON of a search question that follows an earlier turn, with the caller's submission
 * id and new ids for the rest.
 */
#pragma once

#include <string>

#include "core/identifiers.h"
#include "core/json.h"

namespace velmor::test {

/// A question as the page asks it in a conversation.
inline Json question(const std::string& id) {
  // Each is used twice below, so it is drawn once to make both places agree.
  const auto turn = newUuid(), place = newUuid();
  return {{"submission_id", id},
          {"query", "May he appeal?"},
          {"mode", "search"},
          {"quoted_credits", 5},
          {"workspace_id", place},
          {"parent",
           {{"surface", "ask_v2"},
            {"turnId", turn},
            {"id", turn},
            {"kind", "search"},
            {"contextType", "workspace"},
            {"workspaceId", place},
            {"conversationId", newUuid()},
            {"conversationVersion", 1}}}};
}

}  // namespace velmor::test
