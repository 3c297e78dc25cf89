/*
 * Runs the program's services inside the calling process on the folder, proxy and certificates of
 * a sandbox, and answers for the missing page itself, mostly with "no". Construction goes from the
 * sandbox's folder to Surroundings, from these to the services, and at last to a sign-in that it
 * waits for, so whoever holds a finished object has a session.
 */
#pragma once

#include "app/services.h"
#include "core/record_json.h"
#include "platform/files.h"
#include "platform/transit_file.h"
#include "support/loop.h"
#include "support/sandbox.h"

namespace velmor::bench {

/// The sandbox edition of the program without its page, in this process, with Ada signed in. What it leaves
/// behind, a later start of that edition finds. Needs the display.
class BackgroundProgram : public PageHost {
 public:
  // The delegated constructor has finished before the body runs, so the services are ready for the
  // sign-in, and they are still destroyed if it throws.
  explicit BackgroundProgram(const test::Sandbox& sandbox) : BackgroundProgram(surroundings(sandbox)) {
    test::await(services.auth.signIn("ada@example.test", "Sandbox-Pass-1", "bench"));
  }

  bool isActive() const override { return false; }
  Ref<GtkWindow> window() const override { return {}; }
  void followSession() override {}
  bool openAccount(const std::optional<std::string>&, const NativeAuthSessionFence::Authorization&) override {
    return false;
  }
  Task<bool> closeUnsaved() override { co_return true; }
  bool openOutside(const std::string&) override { return false; }
  void openResearch(const std::string&, const OfflineAccount&) override {}

 private:
  explicit BackgroundProgram(const Surroundings& here)
      : services(here, Preferences(here.dataFolder / "preferences.json"), *this, {}) {}
  static Surroundings surroundings(const test::Sandbox& sandbox) {
    const auto places = parseJson(textOf(readFile(sandbox.folder() / "sandbox.json", 1 << 20)));
    // The section on updates is captured by value because places is gone when the function is
    // called. If sandbox.json lacks it, at() throws here, before any service exists.
    Surroundings here{
        .dataFolder = sandbox.folder() / "program",
        .keyringLabel = "Velmor.Law sandbox",
        .http = {.proxy = sandbox.proxy, .authorities = sandbox.authority},
        .web = {.proxy = sandbox.proxy, .certificates = sandbox.certificates},
        .networkState = [] { return std::make_unique<NetworkState>(); },
        .updates = [section = places.at("updates")] { return fromJson<UpdateConfiguration>(section); }};
    // Comes before the services are built, so that it cannot take away a file they have in
    // transit.
    emptyTransitFolder(here.transitFolder());
    return here;
  }

 public:
  Services services;
};

}  // namespace velmor::bench
