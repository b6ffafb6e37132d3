#include "net/auth/credential_store.h"

#include <map>
#include <optional>

#include "framework/logging/log_manager.h"
#include "platform/core/errors.h"
#include "platform/core/format.h"
#include "platform/core/json.h"
#include "platform/storage/file_lock.h"
#include "platform/storage/files.h"
#include "platform/tasks/background.h"
#include "platform/tasks/frame_loop.h"
#include "platform/tasks/one_at_a_time.h"

namespace game {
namespace {

const LoggerOf<ICredentialStore> s_log;

using Values = ICredentialStore::Values;
enum class Place : std::uint8_t { File, Keyring };

// The folder's file. It holds the values only if that is their place.
struct Record {
  Place place = Place::File;
  Values values;
  std::string name;  // the values' place in the keyring, which is the file's own until the folder is moved or copied

  void Visit(Fields& fields) {
    fields("place", place);
    fields("values", values);
    fields("name", name);
  }
};

// Errors end in logs, and those of the reader quote what they don't understand.
template <class T>
T ReadSecrets(const std::string& text, const std::string& where) {
  try {
    return FromJson<T>(text);
  } catch (const FormatException&) {
    throw FormatException(Format("The credentials in {0} are damaged.", where));
  }
}

// Gives the folder the account of its earlier name, if that is still there, and begins where nothing lies yet, in a new
// keyring too. Returns the name under which it lies now, and the account. The system may ask the player for that, so no
// frame waits for it.
std::pair<std::string, std::string> LoadOrBegin(const Keyring& keyring, std::string name,
                                                const std::string& earlier = {}) {
  auto own = keyring.load(name);
  auto text = earlier.empty() ? own : keyring.load(earlier);
  if (text.empty()) text = own.empty() ? ToJson(Values()) : own;
  // The account of a folder that was here before stays: wherever that is now, it looks for it under this name.
  for (; !own.empty() && own != text; own = keyring.load(name)) name += "'";
  if (text != own) keyring.store(name, text);
  return {name, text};
}

Values With(const Values& changes, Values stored) {
  for (const auto& [key, value] : changes) stored[key] = value;
  return stored;
}

bool IsSameFile(const std::filesystem::path& one, const std::filesystem::path& other) {
  std::error_code failure;
  return std::filesystem::equivalent(one, other, failure);
}

class CredentialStore final : public Implements<ICredentialStore> {
 public:
  // What lies in the file is there at once. For the keyring the system may have to ask the player.
  CredentialStore(const std::filesystem::path& folder, Keyring keyring)
      : _file(folder / "credentials.json"), _keyring(std::move(keyring)) {
    if (!std::filesystem::exists(_file)) return;
    try {
      auto record = ReadSecrets<Record>(ReadFile(_file), _file);
      if (record.place == Place::Keyring) return;
      _values = std::move(record.values);
      _place = Place::File;
    } catch (const std::exception&) {
      s_log.Error(std::current_exception(), "The credentials can't be read");
    }
  }

  Task<std::shared_ptr<void>> Reserve() override {
    const auto lock = std::make_shared<FileLock>(_file.parent_path() / "credentials.lock");
    while (!lock->TryLock()) co_await Delay(std::chrono::milliseconds(50));
    if (_place && _unsaved.empty()) {
      _place.reset();
      _values.clear();
    }
    _reservation = lock;
    co_return lock;
  }

  Task<> Unlock() override {
    if (_place) co_return;
    auto record = std::filesystem::exists(_file) ? ReadSecrets<Record>(ReadFile(_file), _file) : co_await Choose();
    if (record.place == Place::Keyring) {
      // A copied folder begins with the account of the other one, and a moved one with its own. From then on nobody
      // else changes it. Earlier clients wrote no name.
      const bool isOwn = IsSameFile(record.name, _file);
      const auto [name, text] = co_await RunInBackground(
          [keyring = _keyring, name = isOwn ? record.name : _file.string(),
           earlier = isOwn ? std::string() : record.name] { return LoadOrBegin(keyring, name, earlier); });
      record.values = ReadSecrets<Values>(text, "the keyring");
      _name = name;
      _isNoted = _name == record.name;
    }
    _values.merge(record.values);  // what was set meanwhile comes first
    _place = record.place;
    KeepSaving().Forget();
  }

  std::string Get(const std::string& key) override {
    const auto value = _values.find(key);
    return value == _values.end() ? "" : value->second;
  }

  void Set(const Values& values) override {
    for (const auto& [key, value] : values) _values[key] = _unsaved[key] = value;
    if (_place) KeepSaving().Forget();
  }

 private:
  // Chooses the file when the keyring can't be used: it can't hold credentials then.
  Task<Record> Choose() {
    const auto attempt = RunInBackground([keyring = _keyring, name = _name] { LoadOrBegin(keyring, name); });
    co_await attempt.Ended();
    if (IsCancellation(attempt.Error())) co_await attempt;  // The program ends, and its next start asks again.
    if (const auto error = attempt.Error())
      s_log.Information("Credentials lie in a file, for want of a keyring: {0}", MessageOf(error));
    const Record record{attempt.Error() ? Place::File : Place::Keyring, {}, _name};
    ReplaceFile(_file, ToJson(record));
    co_return record;
  }

  // An account that was made while the disk is full would otherwise end with the program.
  Task<> KeepSaving() {
    constexpr std::chrono::seconds kPause{10};
    while (_place && (!_unsaved.empty() || !_isNoted)) {
      const auto attempt = Save();
      co_await attempt.Ended();
      if (!attempt.Error() || IsCancellation(attempt.Error())) co_return;
      const auto turn = _waiting.TryEnter();
      if (!turn) co_return;
      s_log.Error(attempt.Error(), "The credentials can't be stored yet");
      co_await Delay(kPause);
    }
  }

  // The keyring may have been locked again, and no frame waits for its password. Other clients of this folder do.
  Task<> Save() {
    if (*_place == Place::File) {
      auto stored = _values;
      try {
        stored = ReadSecrets<Record>(ReadFile(_file), _file).values;
      } catch (const Exception&) {  // The file has gone, or is damaged.
      }
      ReplaceFile(_file, ToJson(Record{Place::File, With(_unsaved, std::move(stored))}));
      _unsaved.clear();
      co_return;
    }
    if (!_isNoted) ReplaceFile(_file, ToJson(Record{Place::Keyring, {}, _name}));
    _isNoted = true;
    const auto turn = _saving.TryEnter();
    if (!turn) co_return;  // The values go with those that are on their way.
    const auto reservation = _reservation.lock();
    while (!_unsaved.empty()) {
      const auto changes = _unsaved;
      co_await RunInBackground([keyring = _keyring, name = _name, own = _values, changes] {
        const auto text = keyring.load(name);
        auto stored = text.empty() ? own : ReadSecrets<Values>(text, "the keyring");
        keyring.store(name, ToJson(With(changes, std::move(stored))));
      });
      std::erase_if(_unsaved, [&](const auto& one) {
        const auto saved = changes.find(one.first);
        return saved != changes.end() && saved->second == one.second;
      });
    }
  }

  const std::filesystem::path _file;
  const Keyring _keyring;
  std::string _name = _file;    // in the keyring
  bool _isNoted = true;         // The file says so.
  std::optional<Place> _place;  // absent before Unlock
  Values _values;
  Values _unsaved;  // Only these are written: other clients of this folder have accounts with other backends there.
  OneAtATime _saving;
  OneAtATime _waiting;  // for another try
  std::weak_ptr<void> _reservation;
};

}  // namespace

std::shared_ptr<ICredentialStore> OpenCredentialStore(const std::filesystem::path& folder, Keyring keyring) {
  return New<CredentialStore>(folder, std::move(keyring));
}

}  // namespace game
