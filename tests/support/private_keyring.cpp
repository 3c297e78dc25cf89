/*
 * Gives a test a session bus and, unless told otherwise, a real gnome-keyring daemon whose
 * password prompts are answered by a mock. The environment is set before the bus and the daemon
 * start, because both inherit it, and the destructor takes things down in the opposite order. What
 * the person does is queued in the mock prompter, `freeze`, `resume` and `end` act on the daemon's
 * process, and `secrets` and `lock` go through libsecret as a client would.
 */
#include "support/private_keyring.h"

#include <gcr/gcr-base.h>
#include <libsecret/secret.h>
#include <signal.h>

#include "platform/gio.h"
#include "support/bus.h"

namespace velmor::test {
namespace {

// Unlocks the daemon and is also what the played person types, so both have to stay the same.
constexpr auto kPassword = "secret";
constexpr auto kServiceName = "org.freedesktop.secrets";

// Opens a new service each time instead of taking libsecret's shared one, so that no state is
// carried over a `restart`.
Ref<SecretService> openService() {
  GlibCheck error;
  auto service = Ref<SecretService>::adopt(
      secret_service_open_sync(SECRET_TYPE_SERVICE, nullptr, SECRET_SERVICE_NONE, nullptr, error));
  error.raise();
  return service;
}

}  // namespace

PrivateKeyring::PrivateKeyring(Start start) : bus_(Ref<GTestDBus>::adopt(g_test_dbus_new(G_TEST_DBUS_NONE))) {
  // Keeps the daemon away from the keyrings of whoever runs the tests.
  for (const auto* folder : {"HOME", "XDG_DATA_HOME", "XDG_CACHE_HOME", "XDG_RUNTIME_DIR"}) {
    g_setenv(folder, home_.path().c_str(), TRUE);
  }
  // A copy, because the pointer from `g_getenv` may not survive a change of the environment.
  const GText display(g_strdup(g_getenv("DISPLAY")));
  g_test_dbus_up(bus_.get());
  // It hid the display, so that nobody looks for another bus there.
  if (display) g_setenv("DISPLAY", display.get(), TRUE);
  if (start == Start::missing) return;
  // Has to be set before the daemon starts, which learns from it whom to ask for passwords.
  g_setenv("GNOME_KEYRING_TEST_PROMPTER", gcr_mock_prompter_start(), TRUE);
  startDaemon(start == Start::unlocked);
}

PrivateKeyring::~PrivateKeyring() {
  // Whoever connected last, the settings' library or the test itself, would end the process with the bus.
  const auto bus = Ref<GDBusConnection>::adopt(g_bus_get_sync(G_BUS_TYPE_SESSION, nullptr, nullptr));
  if (bus) g_dbus_connection_set_exit_on_close(bus.get(), FALSE);
  // Without a daemon no prompter was started either, so there is nothing to stop.
  if (daemon_) {
    g_subprocess_force_exit(daemon_.get());
    g_subprocess_wait(daemon_.get(), nullptr, nullptr);
    gcr_mock_prompter_stop();
  }
  g_test_dbus_stop(bus_.get());
  // Released, it would wait for all who hold the connection, and the desktop's libraries never let go.
  [[maybe_unused]] static const auto* const kept = new Ref<GTestDBus>(bus_);
}

void PrivateKeyring::startDaemon(bool unlocked) {
  GlibCheck error;
  // When the keyring is not to be unlocked, the first null already ends the list of arguments.
  daemon_ = Ref<GSubprocess>::adopt(g_subprocess_new(
      static_cast<GSubprocessFlags>(G_SUBPROCESS_FLAGS_STDIN_PIPE | G_SUBPROCESS_FLAGS_STDOUT_SILENCE), error,
      "gnome-keyring-daemon", "--foreground", "--components=secrets", unlocked ? "--unlock" : nullptr,
      nullptr));
  error.raise();
  GOutputStream* const input = g_subprocess_get_stdin_pipe(daemon_.get());
  g_output_stream_write_all(input, kPassword, strlen(kPassword), nullptr, nullptr, error);
  // The daemon reads the password up to the end of its input, so the pipe must be closed. The
  // error of the write is raised only afterwards.
  g_output_stream_close(input, nullptr, nullptr);
  error.raise();
  waitForName(kServiceName);
}

std::map<std::string, std::string> PrivateKeyring::secrets() const {
  const auto service = openService();
  GlibCheck error;
  // An empty set of attributes matches every item.
  const Owned<GHashTable, g_hash_table_unref> any(g_hash_table_new(g_str_hash, g_str_equal));
  GList* const items = secret_service_search_sync(
      service.get(), nullptr, any.get(), SecretSearchFlags(SECRET_SEARCH_ALL | SECRET_SEARCH_LOAD_SECRETS),
      nullptr, error);
  error.raise();
  std::map<std::string, std::string> secrets;
  for (GList* item = items; item; item = item->next) {
    const Owned<GHashTable, g_hash_table_unref> attributes(
        secret_item_get_attributes(SECRET_ITEM(item->data)));
    const Owned<SecretValue, secret_value_unref> value(secret_item_get_secret(SECRET_ITEM(item->data)));
    gsize size = 0;
    const char* const secret = secret_value_get(value.get(), &size);
    const auto* account = static_cast<const char*>(g_hash_table_lookup(attributes.get(), "account"));
    // Items without an account share the empty key, and of several with the same account the last
    // one stays. The size keeps secrets that contain zero bytes whole.
    secrets[account ? account : ""] = {secret, size};
  }
  g_list_free_full(items, g_object_unref);
  return secrets;
}

void PrivateKeyring::lock() {
  const auto service = openService();
  GlibCheck error;
  const auto collection = Ref<SecretCollection>::adopt(secret_collection_for_alias_sync(
      service.get(), SECRET_COLLECTION_DEFAULT, SECRET_COLLECTION_NONE, nullptr, error));
  error.raise();
  // A list of one on the stack, which must not be freed.
  GList only = {collection.get(), nullptr, nullptr};
  secret_service_lock_sync(service.get(), &only, nullptr, nullptr, error);
  error.raise();
}

void PrivateKeyring::personTypesPassword() { gcr_mock_prompter_expect_password_ok(kPassword, nullptr); }
void PrivateKeyring::personDismisses() { gcr_mock_prompter_expect_password_cancel(); }
// The delay stays set for later prompts too.
void PrivateKeyring::personHesitates(std::chrono::milliseconds time) {
  gcr_mock_prompter_set_delay_msec(static_cast<guint>(time.count()));
  personTypesPassword();
}
bool PrivateKeyring::allPromptsShown() const { return !gcr_mock_prompter_is_expecting(); }

// The stopped process keeps its name on the bus, so callers wait instead of getting an error.
void PrivateKeyring::freeze() { g_subprocess_send_signal(daemon_.get(), SIGSTOP); }
void PrivateKeyring::resume() { g_subprocess_send_signal(daemon_.get(), SIGCONT); }

void PrivateKeyring::end() {
  g_subprocess_force_exit(daemon_.get());
  // Otherwise `restart` could take the old owner of the name for the new one.
  waitForName(kServiceName, false);
}
void PrivateKeyring::restart() {
  end();
  startDaemon(true);
}

}  // namespace velmor::test
