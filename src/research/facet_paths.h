#pragma once

#include <exception>
#include <string>
#include <string_view>

#include "core/cause.h"
#include "core/json.h"

namespace velmor {

/// What a results page of the research site can lack. No text for a person: whoever searched decides.
class SCCExecutionFailure : public std::exception, public Traceable {
 public:
  enum class Kind { parserChanged, noMatchingSources };

  explicit SCCExecutionFailure(Kind kind) : kind_(kind) {}
  Kind kind() const { return kind_; }
  const char* what() const noexcept override { return "unexpected results page"; }
  std::string cause() const override {
    return kind_ == Kind::parserChanged ? "the page has changed" : "no matching sources";
  }

 private:
  Kind kind_;
};

namespace SCCRunPolicy {

/// The paths of the site's filter tree that stand for the plan's courts and sources; an empty list when it
/// names none. Throws `SCCExecutionFailure`: `parserChanged` for a page without filters, `noMatchingSources`
/// when a name is not among them.
Json facetPaths(const Json& constraints, const Json& facets);

/// The same for the usual ways of writing a court's name; only a to z and digits remain.
std::string normalizedCourt(std::string_view name);

}  // namespace SCCRunPolicy
}  // namespace velmor
