#pragma once

#include "browser/scc_search_options.h"
#include "desktop/row_view.h"
#include "desktop/sheet.h"

namespace velmor {

/// The options of a search as a sheet, which closes with this object.
class SCCOptionsSheet {
 public:
  SCCOptionsSheet(const Ref<GtkWindow>& over, const Json& options, const Json& facets,
                  SCCSearchOptions::Apply apply, const std::function<void()>& onCancel);

 private:
  Ref<GtkWidget> content();

  SCCSearchOptions options_;
  RowView form_{[this] { return options_.form(); }};
  RowView buttons_{[this] { return options_.buttons(); }};
  Sheet sheet_;
};

}  // namespace velmor
