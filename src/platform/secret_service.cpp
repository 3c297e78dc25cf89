/*
 * Turns libsecret's asynchronous functions and a few raw D-Bus calls into tasks. `connect` has to
 * end first, because the other methods copy `service_` into their start functions. Requests to the
 * service go through `call`, which sets the time limit for an answer. The methods that may show a
 * prompt share `ask`: it sends the request, takes the path of a prompt from the reply, listens for
 * its end, has it shown and waits for the person.
 */
#include "platform/secret_service.h"

#include <chrono>
#include <functional>
#include <memory>
#include <utility>

#include "platform/gio.h"

using namespace std::chrono_literals;

namespace velmor {
namespace {

// The service may have to be started first, on a machine that is busy logging in. The bus waits as long.
constexpr auto kAnswerLimit = 25s;
// A person needs longer than a service does, to read the question and type a password. This runs
// from when the service has accepted the request to show the prompt; the two calls before that
// have `kAnswerLimit` each.
constexpr auto kPromptLimit = 5min;

using Start = std::function<void(GCancellable*, GAsyncReadyCallback, gpointer)>;
using SharedVariant = std::shared_ptr<GVariant>;

// `start` may run after its caller has given up, so it holds what it uses.
template <class T>
Task<T> call(Clock& clock, Start start, std::function<T(GObject*, GAsyncResult*, GError**)> finish) {
  co_return co_await within(clock, kAnswerLimit, gioCall<T>(std::move(start), std::move(finish)));
}

// The table frees names and values with `g_free`, so it gets copies made by `g_strdup` and does
// not depend on `attributes`. Where it is made inside a call's arguments, it lives until that call
// returns.
Owned<GHashTable, g_hash_table_unref> tableOf(const SecretServiceCalls::Attributes& attributes) {
  Owned<GHashTable, g_hash_table_unref> table(g_hash_table_new_full(g_str_hash, g_str_equal, g_free, g_free));
  for (const auto& [name, value] : attributes) {
    g_hash_table_insert(table.get(), g_strdup(name.c_str()), g_strdup(value.c_str()));
  }
  return table;
}

// The length goes along, so the secret may contain zero bytes and need not be text.
// `secret_value_new` makes its own copy.
Owned<SecretValue, secret_value_unref> valueOf(const Bytes& secret) {
  return Owned<SecretValue, secret_value_unref>(secret_value_new(reinterpret_cast<const char*>(secret.data()),
                                                                 static_cast<gssize>(secret.size()),
                                                                 "application/octet-stream"));
}

/// A question of the service to the person. libsecret could ask it too, but never hears the end when somebody
/// dismisses KWallet's, because it can't read that answer.
class Prompt {
 public:
  // Listens from construction on, so a Prompt must exist before the service is told to show the
  // question. Otherwise a quick answer could come unheard.
  Prompt(SecretService* service, const std::string& path)
      : bus_(Ref<GDBusConnection>::keep(g_dbus_proxy_get_connection(G_DBUS_PROXY(service)))),
        subscription_(g_dbus_connection_signal_subscribe(bus_.get(), nullptr, kInterface, "Completed",
                                                         path.c_str(), nullptr, G_DBUS_SIGNAL_FLAGS_NONE,
                                                         &Prompt::completed, this, nullptr)),
        // A service that ends takes its question with it and says nothing more.
        end_(connectWhile<void(GObject*, GParamSpec*)>(service, "notify::g-name-owner",
                                                       [this](auto*, auto*) { answered_.resolve(false); })) {}
  // Runs while `bus_` still holds the connection. The subscription has a bare `this`, which must
  // not be used once the object is gone.
  ~Prompt() { g_dbus_connection_signal_unsubscribe(bus_.get(), subscription_); }
  // A copy would end the same subscription a second time, and the callbacks would still point to
  // the first object.
  Prompt(const Prompt&) = delete;

  static constexpr auto kInterface = "org.freedesktop.Secret.Prompt";
  /// Whether the person answered it, and did not dismiss it.
  Task<bool> answered() const { co_return co_await answered_.wait(); }

 private:
  static void completed(GDBusConnection*, const char*, const char*, const char*, const char*,
                        GVariant* parameters, gpointer self) {
    // Reads the first value alone, which says whether the prompt was dismissed. The second, the
    // result, is left unread, so its type does not matter here. The flag is turned round:
    // dismissed = false resolves to true.
    const Owned<GVariant, g_variant_unref> dismissed(g_variant_get_child_value(parameters, 0));
    static_cast<Prompt*>(self)->answered_.resolve(!g_variant_get_boolean(dismissed.get()));
  }

  // Comes before the members whose callbacks resolve it. Members go in reverse order, so `end_` is
  // gone before this is.
  Completion<bool> answered_;
  Ref<GDBusConnection> bus_;
  guint subscription_;
  std::unique_ptr<Connection> end_;
};

}  // namespace

// The flag asks for neither a session nor the list of collections at this point, which leaves less
// to wait for. The finish function returns a reference that belongs to the caller, hence `adopt`.
Task<> SecretServiceCalls::connect() {
  service_ = co_await call<Ref<SecretService>>(
      clock_,
      [](auto* stop, auto ready, auto data) { secret_service_get(SECRET_SERVICE_NONE, stop, ready, data); },
      [](auto*, auto* result, auto** error) {
        return Ref<SecretService>::adopt(secret_service_get_finish(result, error));
      });
}

// Looks the collection up by its alias, the same one that `createDefaultCollection` gives to a new
// one.
Task<Ref<SecretCollection>> SecretServiceCalls::defaultCollection() {
  co_return co_await call<Ref<SecretCollection>>(
      clock_,
      [service = service_](auto* stop, auto ready, auto data) {
        secret_collection_for_alias(service.get(), SECRET_COLLECTION_DEFAULT, SECRET_COLLECTION_NONE, stop,
                                    ready, data);
      },
      [](auto*, auto* result, auto** error) {
        return Ref<SecretCollection>::adopt(secret_collection_for_alias_finish(result, error));
      });
}

Task<Ref<SecretItem>> SecretServiceCalls::find(Attributes attributes) {
  co_return co_await call<Ref<SecretItem>>(
      clock_,
      [service = service_, attributes](auto* stop, auto ready, auto data) {
        // Without further flags the search returns just the first match, unlocks nothing and loads
        // no secret. That is why it shows no prompt, and why `read` has to load the secret itself.
        secret_service_search(service.get(), nullptr, tableOf(attributes).get(), SECRET_SEARCH_NONE, stop,
                              ready, data);
      },
      [](auto* service, auto* result, auto** error) {
        GList* const found = secret_service_search_finish(SECRET_SERVICE(service), result, error);
        // Takes a reference of its own before the list is freed together with the references it
        // holds. An empty list is a null pointer and gives a null item.
        auto item = Ref<SecretItem>::keep(found ? SECRET_ITEM(found->data) : nullptr);
        g_list_free_full(found, g_object_unref);
        return item;
      });
}

Task<Bytes> SecretServiceCalls::read(Ref<SecretItem> item) {
  co_await call<void>(
      clock_,
      [item](auto* stop, auto ready, auto data) { secret_item_load_secret(item.get(), stop, ready, data); },
      [](auto* self, auto* result, auto** error) {
        secret_item_load_secret_finish(SECRET_ITEM(self), result, error);
      });
  // Loading has put the secret into the item, from which it is fetched here. This reference must
  // last until the bytes have been taken, because `secret` points into it.
  const Owned<SecretValue, secret_value_unref> value(secret_item_get_secret(item.get()));
  gsize size = 0;
  const char* const secret = secret_value_get(value.get(), &size);
  co_return bytesOf({secret, size});
}

// Changes the secret of an existing item; its label and attributes stay. The start function holds
// copies of both arguments, since it may run late.
Task<> SecretServiceCalls::write(Ref<SecretItem> item, Bytes secret) {
  co_await call<void>(
      clock_,
      [item, secret](auto* stop, auto ready, auto data) {
        secret_item_set_secret(item.get(), valueOf(secret).get(), stop, ready, data);
      },
      [](auto* self, auto* result, auto** error) {
        secret_item_set_secret_finish(SECRET_ITEM(self), result, error);
      });
}

Task<> SecretServiceCalls::create(Ref<SecretCollection> collection, Attributes attributes, std::string label,
                                  Bytes secret) {
  co_await call<Ref<SecretItem>>(
      clock_,
      [collection, attributes, label, secret](auto* stop, auto ready, auto data) {
        // With the replace flag, an item that has the same attributes is overwritten instead of
        // getting a twin. The null stands for the schema: the attributes are used as they are
        // given.
        secret_item_create(collection.get(), nullptr, tableOf(attributes).get(), label.c_str(),
                           valueOf(secret).get(), SECRET_ITEM_CREATE_REPLACE, stop, ready, data);
      },
      [](auto*, auto* result, auto** error) {
        // Nobody needs the new item, but the reference to it has to be adopted so that it is
        // released.
        return Ref<SecretItem>::adopt(secret_item_create_finish(result, error));
      });
}

Task<> SecretServiceCalls::remove(Ref<SecretItem> item) {
  co_await call<void>(
      clock_,
      [item](auto* stop, auto ready, auto data) { secret_item_delete(item.get(), stop, ready, data); },
      [](auto* self, auto* result, auto** error) {
        secret_item_delete_finish(SECRET_ITEM(self), result, error);
      });
}

// Both methods that callers name here, `Unlock` and `CreateCollection`, reply with two values, the
// second being the path of a prompt. `method` is kept as a bare pointer, so it must be a literal
// or live as long. `arguments` is a function because a new variant is floating and is used up by
// the call that it is passed to.
Task<bool> SecretServiceCalls::ask(const char* method, std::function<GVariant*()> arguments) {
  const auto path = co_await call<std::string>(
      clock_,
      [service = service_, method, arguments](auto* stop, auto ready, auto data) {
        g_dbus_proxy_call(G_DBUS_PROXY(service.get()), method, arguments(), G_DBUS_CALL_FLAGS_NONE, -1, stop,
                          ready, data);
      },
      [](auto* service, auto* result, auto** error) -> std::string {
        const Owned<GVariant, g_variant_unref> reply(
            g_dbus_proxy_call_finish(G_DBUS_PROXY(service), result, error));
        // Without a reply the error is set, and the empty path is merely something to return.
        if (!reply) return {};
        const Owned<GVariant, g_variant_unref> prompt(g_variant_get_child_value(reply.get(), 1));
        return g_variant_get_string(prompt.get(), nullptr);
      });
  // The path "/" means that the service needs no prompt: the request is already fulfilled, for
  // example because the collection was unlocked before.
  if (path == "/") co_return true;

  // Must stand before the call that shows the question, so that its end can't be missed.
  const Prompt prompt(service_.get(), path);
  co_await call<void>(
      clock_,
      [service = service_, path](auto* stop, auto ready, auto data) {
        auto* proxy = G_DBUS_PROXY(service.get());
        // The prompt is an object of its own at the same service, so the call goes to the
        // service's bus name but to the path from the reply.
        g_dbus_connection_call(g_dbus_proxy_get_connection(proxy), g_dbus_proxy_get_name(proxy), path.c_str(),
                               Prompt::kInterface, "Prompt", g_variant_new("(s)", ""), nullptr,
                               G_DBUS_CALL_FLAGS_NONE, -1, stop, ready, data);
      },
      [](auto* bus, auto* result, auto** error) {
        // The reply tells just that the request was accepted, and is taken so that it gets freed.
        // The person's answer comes later, as a signal.
        const Owned<GVariant, g_variant_unref> reply(
            g_dbus_connection_call_finish(G_DBUS_CONNECTION(bus), result, error));
      });
  co_return co_await within(clock_, kPromptLimit, prompt.answered());
}

Task<bool> SecretServiceCalls::unlock(Ref<SecretCollection> collection) {
  co_return co_await ask("Unlock", [collection] {
    // "^ao" reads an array that ends with a null pointer. The path belongs to the proxy, which the
    // captured `collection` keeps alive.
    const char* const objects[] = {g_dbus_proxy_get_object_path(G_DBUS_PROXY(collection.get())), nullptr};
    return g_variant_new("(^ao)", objects);
  });
}

// Works in two steps: `SearchItems` replies with the unlocked and the locked items, and the locked
// ones go to `Unlock` in one request, so that there is one prompt for them together. An empty list
// is passed on as well.
Task<bool> SecretServiceCalls::unlockItems(Attributes attributes) {
  const auto locked = co_await call<SharedVariant>(
      clock_,
      [service = service_, attributes](auto* stop, auto ready, auto data) {
        GVariantBuilder wanted;
        g_variant_builder_init(&wanted, G_VARIANT_TYPE("a{ss}"));
        for (const auto& [name, value] : attributes) {
          g_variant_builder_add(&wanted, "{ss}", name.c_str(), value.c_str());
        }
        // `g_variant_new` ends the builder and takes over its content, so the builder needs no
        // clean-up of its own.
        g_dbus_proxy_call(G_DBUS_PROXY(service.get()), "SearchItems", g_variant_new("(a{ss})", &wanted),
                          G_DBUS_CALL_FLAGS_NONE, -1, stop, ready, data);
      },
      [](auto* service, auto* result, auto** error) {
        const Owned<GVariant, g_variant_unref> found(
            g_dbus_proxy_call_finish(G_DBUS_PROXY(service), result, error));
        // Child 1 is the list of locked items. It is shared because the function that captures it
        // below becomes a `std::function`, which has to be copyable.
        return found ? SharedVariant(g_variant_get_child_value(found.get(), 1), &g_variant_unref) : nullptr;
      });
  // "@ao" puts the finished variant in as it is. It is no longer floating, so the new tuple adds a
  // reference and `locked` keeps its own.
  co_return co_await ask("Unlock", [locked] { return g_variant_new("(@ao)", locked.get()); });
}

Task<bool> SecretServiceCalls::createDefaultCollection() {
  co_return co_await ask("CreateCollection", [] {
    // The first value holds the properties of the collection, with the label as a variant in angle
    // brackets. The second is the alias by which `defaultCollection` finds it afterwards.
    return g_variant_new_parsed(
        "({'org.freedesktop.Secret.Collection.Label': <'Default keyring'>}, 'default')");
  });
}

}  // namespace velmor
