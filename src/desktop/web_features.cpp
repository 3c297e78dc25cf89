#include "desktop/web_features.h"

#include <algorithm>

#include "platform/gobject.h"

namespace velmor {

void switchOff(WebKitSettings* settings, std::initializer_list<std::string_view> names) {
  const Owned<WebKitFeatureList, webkit_feature_list_unref> features(webkit_settings_get_all_features());
  for (gsize i = 0; i < webkit_feature_list_get_length(features.get()); ++i) {
    auto* feature = webkit_feature_list_get(features.get(), i);
    const bool isMeant = std::ranges::find(names, webkit_feature_get_identifier(feature)) != names.end();
    if (isMeant) webkit_settings_set_feature_enabled(settings, feature, FALSE);
  }
}

}  // namespace velmor
