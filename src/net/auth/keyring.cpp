#include "net/auth/keyring.h"

#include <libsecret/secret.h>

#include <atomic>
#include <chrono>
#include <cstdlib>
#include <future>
#include <memory>
#include <utility>

#include "platform/core/detached.h"
#include "platform/core/errors.h"
#include "platform/device/application.h"

namespace game {
namespace {

// While the keyring is locked, it finds nothing by the schema's name, and wouldn't ask for its password.
const SecretSchema* Schema() {
  static const SecretSchema schema = {
      "game.Credentials", SECRET_SCHEMA_DONT_MATCH_NAME, {{"place", SECRET_SCHEMA_ATTRIBUTE_STRING}}};
  return &schema;
}

void ThrowIfFailed(GError* error) {
  if (!error) return;
  const std::unique_ptr<GError, decltype(&g_error_free)> owned(error, &g_error_free);
  throw Exception(owned->message);
}

std::atomic<bool> s_isRefused = false;  // The player has closed the question for a password.
std::atomic<bool> s_isEnding = false;

// Runs what may ask the player for a password. When the program ends it waits a second longer, which is enough where
// nothing is asked. The question itself stays: some keyrings crash when it is taken back.
template <class Question>
auto Ask(Question question) {
  // The end of the X server ends the program on the spot, and that, too, waits for the thread that asks.
  [[maybe_unused]] static const int registration = std::atexit(&StopWaitingForKeyring);
  auto answer = RunDetached(std::move(question));
  int waitsAtEnd = 50;
  while (answer.wait_for(std::chrono::milliseconds(20)) != std::future_status::ready)
    if (s_isEnding && --waitsAtEnd == 0)
      throw InvalidOperationException("The program ends before the keyring is open.");
  return answer.get();
}

[[noreturn]] void StayLocked() {
  s_isRefused = true;
  throw InvalidOperationException("The keyring stays locked.");
}

// KDE's keyring is found only while it runs, and whoever looks for one starts another, which lacks the account, or
// none. It is opened or made in its own way: libsecret would wait for ever when the player doesn't want a new one.
void OpenKeyringOfKde() {
  const char* const version = std::getenv("KDE_SESSION_VERSION");
  if (!version) return;
  const std::unique_ptr<GDBusConnection, decltype(&g_object_unref)> bus(
      g_bus_get_sync(G_BUS_TYPE_SESSION, nullptr, nullptr), &g_object_unref);
  if (!bus) return;
  const auto name = std::string("kwalletd") + version;
  const auto call = [&](const char* method, GVariant* arguments = nullptr) {
    return std::unique_ptr<GVariant, decltype(&g_variant_unref)>(
        g_dbus_connection_call_sync(bus.get(), ("org.kde." + name).c_str(), ("/modules/" + name).c_str(),
                                    "org.kde.KWallet", method, arguments, nullptr, G_DBUS_CALL_FLAGS_NONE, G_MAXINT,
                                    nullptr, nullptr),
        &g_variant_unref);
  };
  const auto isTrue = [](const auto& answer) {
    gboolean value = FALSE;
    if (answer) g_variant_get(answer.get(), "(b)", &value);
    return value != FALSE;
  };
  if (!isTrue(call("isEnabled"))) return;
  const auto usual = call("networkWallet");
  if (!usual) return;
  const char* wallet = nullptr;
  g_variant_get(usual.get(), "(&s)", &wallet);
  if (isTrue(call("isOpen", g_variant_new("(s)", wallet)))) return;
  if (s_isRefused) StayLocked();
  gint32 handle = -1;
  if (const auto opened = call("open", g_variant_new("(sxs)", wallet, gint64{0}, Application::ProductName().c_str())))
    g_variant_get(opened.get(), "(i)", &handle);
  if (handle < 0) StayLocked();
}

using Collection = std::unique_ptr<SecretCollection, decltype(&g_object_unref)>;

// Null where there is none.
Collection FindKeyring() {
  GError* error = nullptr;
  const std::unique_ptr<SecretService, decltype(&g_object_unref)> service(
      secret_service_get_sync(SECRET_SERVICE_NONE, nullptr, &error), &g_object_unref);
  ThrowIfFailed(error);
  Collection keyring(secret_collection_for_alias_sync(service.get(), SECRET_COLLECTION_DEFAULT, SECRET_COLLECTION_NONE,
                                                      nullptr, &error),
                     &g_object_unref);
  ThrowIfFailed(error);
  return keyring;
}

void MakeKeyring() {
  GError* error = nullptr;
  const Collection keyring(secret_collection_create_sync(nullptr, "Default keyring", SECRET_COLLECTION_DEFAULT,
                                                         SECRET_COLLECTION_CREATE_NONE, nullptr, &error),
                           &g_object_unref);
  if (!keyring) s_isRefused = true;
  ThrowIfFailed(error);
}

// Asks the player for the keyring's password if need be, and for that of a new one where there is none. What isn't in
// an open one is gone, with an earlier keyring whose password was lost, for example.
void Open() {
  OpenKeyringOfKde();
  const auto keyring = FindKeyring();
  if (keyring && !secret_collection_get_locked(keyring.get())) return;
  if (s_isRefused) StayLocked();
  if (!keyring) {
    // Other programs may ask for a new one at the same time. GNOME's keyring answers only the first of them.
    auto making = RunDetached(&MakeKeyring);
    while (making.wait_for(std::chrono::milliseconds(500)) != std::future_status::ready)
      if (FindKeyring()) return;
    return making.get();
  }
  GError* error = nullptr;
  GList all{keyring.get(), nullptr, nullptr};
  const int opened = secret_service_unlock_sync(nullptr, &all, nullptr, nullptr, &error);
  ThrowIfFailed(error);
  if (opened == 0) StayLocked();
}

std::string Load(const std::string& place) {
  Open();
  // Another keyring may hold it and be locked: the one that was the usual one earlier.
  const auto flags = s_isRefused ? SECRET_SEARCH_NONE : SECRET_SEARCH_UNLOCK;
  GError* error = nullptr;
  GList* const items = secret_password_search_sync(Schema(), flags, nullptr, &error, "place", place.c_str(), nullptr);
  ThrowIfFailed(error);
  if (!items) return "";
  const std::unique_ptr<SecretValue, decltype(&secret_value_unref)> text(
      secret_retrievable_retrieve_secret_sync(SECRET_RETRIEVABLE(items->data), nullptr, nullptr), &secret_value_unref);
  g_list_free_full(items, &g_object_unref);
  if (!text) StayLocked();
  return secret_value_get_text(text.get());
}

void Store(const std::string& place, const std::string& text) {
  GError* error = nullptr;
  secret_password_store_sync(Schema(), SECRET_COLLECTION_DEFAULT, Application::ProductName().c_str(), text.c_str(),
                             nullptr, &error, "place", place.c_str(), nullptr);
  ThrowIfFailed(error);
}

}  // namespace

Keyring SystemKeyring() {
  return {[](const std::string& place) { return Ask([place] { return Load(place); }); },
          [](const std::string& place, const std::string& text) {
            Ask(&Open);
            Store(place, text);
          }};
}

void AskForKeyringAgain() { s_isRefused = false; }

void StopWaitingForKeyring() { s_isEnding = true; }

}  // namespace game
