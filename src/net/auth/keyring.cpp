#include "net/auth/keyring.h"

#include <libsecret/secret.h>

#include <cstdlib>
#include <memory>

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

// KDE's keyring is found only while it runs, and whoever looks for one starts another, which lacks the account, or
// none.
void WakeKeyringOfKde() {
  const char* const version = std::getenv("KDE_SESSION_VERSION");
  if (!version) return;
  const std::unique_ptr<GDBusConnection, decltype(&g_object_unref)> bus(
      g_bus_get_sync(G_BUS_TYPE_SESSION, nullptr, nullptr), &g_object_unref);
  if (!bus) return;
  const auto name = std::string("kwalletd") + version;
  auto* const answer = g_dbus_connection_call_sync(bus.get(), ("org.kde." + name).c_str(), ("/modules/" + name).c_str(),
                                                   "org.kde.KWallet", "isEnabled", nullptr, nullptr,
                                                   G_DBUS_CALL_FLAGS_NONE, -1, nullptr, nullptr);
  if (answer) g_variant_unref(answer);
}

// Asks the player for the keyring's password if need be. What isn't in an open one is gone, with an earlier keyring
// whose password was lost, for example.
void Open() {
  WakeKeyringOfKde();
  GError* error = nullptr;
  const std::unique_ptr<SecretService, decltype(&g_object_unref)> service(
      secret_service_get_sync(SECRET_SERVICE_NONE, nullptr, &error), &g_object_unref);
  ThrowIfFailed(error);
  const std::unique_ptr<SecretCollection, decltype(&g_object_unref)> keyring(
      secret_collection_for_alias_sync(service.get(), SECRET_COLLECTION_DEFAULT, SECRET_COLLECTION_NONE, nullptr,
                                       &error),
      &g_object_unref);
  ThrowIfFailed(error);
  if (!keyring) return;  // the first text makes it
  GList all{keyring.get(), nullptr, nullptr};
  const int opened = secret_service_unlock_sync(service.get(), &all, nullptr, nullptr, &error);
  ThrowIfFailed(error);
  if (opened == 0) throw InvalidOperationException("The keyring stays locked.");
}

std::string Load(const std::string& place) {
  Open();
  GError* error = nullptr;
  const std::unique_ptr<char, decltype(&secret_password_free)> text(
      secret_password_lookup_sync(Schema(), nullptr, &error, "place", place.c_str(), nullptr), &secret_password_free);
  ThrowIfFailed(error);
  if (text) return text.get();
  // Another keyring may hold it and stay locked: the one that was the usual one earlier.
  GList* const items =
      secret_password_search_sync(Schema(), SECRET_SEARCH_NONE, nullptr, &error, "place", place.c_str(), nullptr);
  ThrowIfFailed(error);
  const bool isLocked = items != nullptr;
  g_list_free_full(items, &g_object_unref);
  if (isLocked) throw InvalidOperationException("The keyring stays locked.");
  return "";
}

void Store(const std::string& place, const std::string& text) {
  GError* error = nullptr;
  secret_password_store_sync(Schema(), SECRET_COLLECTION_DEFAULT, Application::ProductName().c_str(), text.c_str(),
                             nullptr, &error, "place", place.c_str(), nullptr);
  ThrowIfFailed(error);
}

}  // namespace

Keyring SystemKeyring() { return {&Load, &Store}; }

}  // namespace game
