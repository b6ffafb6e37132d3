#include "net/auth/keyring.h"

#include <libsecret/secret.h>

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

std::optional<std::string> Load(const std::string& place) {
  GError* error = nullptr;
  const std::unique_ptr<char, decltype(&secret_password_free)> text(
      secret_password_lookup_sync(Schema(), nullptr, &error, "place", place.c_str(), nullptr), &secret_password_free);
  ThrowIfFailed(error);
  return text ? std::optional<std::string>(text.get()) : std::nullopt;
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
