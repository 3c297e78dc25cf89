#include "desktop/web_features.h"

#include <string>
#include <vector>

#include "core/cause.h"
#include "platform/gobject.h"

namespace velmor {

void switchOff(WebKitSettings* settings, std::initializer_list<std::string_view> names) {
  const Owned<WebKitFeatureList, webkit_feature_list_unref> features(webkit_settings_get_all_features());
  std::vector<std::string_view> unknown(names);
  for (gsize i = 0; i < webkit_feature_list_get_length(features.get()); ++i) {
    auto* feature = webkit_feature_list_get(features.get(), i);
    const bool isMeant = std::erase(unknown, webkit_feature_get_identifier(feature)) > 0;
    if (isMeant) webkit_settings_set_feature_enabled(settings, feature, FALSE);
  }
  for (const auto name : unknown) trace("WebKit's features", "none is called " + std::string(name));
}

}  // namespace velmor
