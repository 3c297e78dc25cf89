#pragma once

#include "auth/auth_service.h"
#include "auth/authentication_presenter.h"
#include "bridge/page_host.h"
#include "bridge/plugins.h"
#include "core/native_runtime.h"
#include "desktop/desktop_preferences.h"
#include "platform/network_state.h"
#include "speech/speech_service.h"
#include "updates/native_updates.h"

namespace velmor {

/// `VelmorRuntime`: start-up, links, outside addresses.
void addRuntimePlugin(Plugins& plugins, NativeRuntime& runtime, PageHost& host);
/// `App`, `Network` and `Keyboard`, by which the page knows the device it runs on.
void addDevicePlugins(Plugins& plugins, DesktopPreferences& preferences, const NetworkState& network,
                      const PageHost& host);
/// `VelmorAuth`.
void addAuthPlugin(Plugins& plugins, NativeAuthService& auth, NativeAuthenticationPresenter& presenter,
                   NativeRuntime& runtime, PageHost& host);
/// `VelmorUpdates`.
void addUpdatesPlugin(Plugins& plugins, NativeUpdates& updates);
/// `VelmorSpeech`.
void addSpeechPlugin(Plugins& plugins, NativeSpeechService& speech);

}  // namespace velmor
