#include "net/auth/credential_store.h"

#include <map>
#include <optional>

#include "framework/logging/log_manager.h"
#include "platform/core/json.h"
#include "platform/storage/files.h"
#include "platform/tasks/background.h"

namespace game {
namespace {

const LoggerOf<ICredentialStore> s_log;

using Values = std::map<std::string, std::string>;
enum class Place : std::uint8_t { File, Keyring };

// The folder's file. It holds the values only if that is their place.
struct Record {
  Place place = Place::File;
  Values values;

  void Visit(Fields& fields) {
    fields("place", place);
    fields("values", values);
  }
};

// Errors end in logs, and those of the reader quote what they don't understand.
template <class T>
T ReadSecrets(const std::string& text) {
  try {
    return FromJson<T>(text);
  } catch (const FormatException&) {
    throw FormatException("The stored credentials are damaged.");
  }
}

class CredentialStore final : public Implements<ICredentialStore> {
 public:
  // What lies in the file is there at once. For the keyring the system may have to ask the player.
  CredentialStore(const std::filesystem::path& folder, Keyring keyring)
      : _file(folder / "credentials.json"), _keyring(std::move(keyring)) {
    if (!std::filesystem::exists(_file)) return;
    try {
      auto record = ReadSecrets<Record>(ReadFile(_file));
      if (record.place == Place::Keyring) return;
      _values = std::move(record.values);
      _place = Place::File;
    } catch (const std::exception&) {
      s_log.Error(std::current_exception(), "The credentials can't be read");
    }
  }

  Task<> Unlock() override {
    if (_place) co_return;
    auto record = std::filesystem::exists(_file) ? ReadSecrets<Record>(ReadFile(_file)) : co_await Choose();
    if (record.place == Place::Keyring) {
      const auto text = co_await RunInBackground([keyring = _keyring, file = _file] { return keyring.load(file); });
      if (!text) throw InvalidOperationException("The keyring stays locked.");
      record.values = ReadSecrets<Values>(*text);
    }
    const bool hasNews = !_values.empty();
    _values.merge(record.values);  // what was set meanwhile comes first
    _place = record.place;
    if (hasNews) Save();
  }

  std::string Get(const std::string& key) override {
    const auto value = _values.find(key);
    return value == _values.end() ? "" : value->second;
  }

  void Set(const std::string& key, const std::string& value) override {
    _values[key] = value;
    if (_place) Save();
  }

 private:
  // Whoever finds a keyring that can't be used has no credentials in it.
  Task<Record> Choose() {
    const auto attempt = RunInBackground([keyring = _keyring, file = _file] {
      if (!keyring.load(file)) keyring.store(file, ToJson(Values()));
    });
    co_await attempt.Ended();
    if (const auto error = attempt.Error())
      s_log.Information("Credentials lie in a file, for want of a keyring: {0}", MessageOf(error));
    const Record record{attempt.Error() ? Place::File : Place::Keyring, {}};
    ReplaceFile(_file, ToJson(record));
    co_return record;
  }

  void Save() {
    if (*_place == Place::Keyring)
      _keyring.store(_file, ToJson(_values));
    else
      ReplaceFile(_file, ToJson(Record{Place::File, _values}));
  }

  const std::filesystem::path _file;
  const Keyring _keyring;
  std::optional<Place> _place;  // none before Unlock
  Values _values;
};

}  // namespace

std::shared_ptr<ICredentialStore> OpenCredentialStore(const std::filesystem::path& folder, Keyring keyring) {
  return New<CredentialStore>(folder, std::move(keyring));
}

}  // namespace game
