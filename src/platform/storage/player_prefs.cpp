/*
 * Keeps the settings as one JSON object in memory and remembers which keys have changed. Getters
 * and setters go through Current, which opens the store on first use. Save reads the file afresh,
 * puts the changed keys over it and replaces it, so that games sharing the file keep each other's
 * other settings.
 */
#include "platform/storage/player_prefs.h"

#include <nlohmann/json.hpp>
#include <optional>
#include <set>
#include <utility>

#include "platform/core/main_thread.h"
#include "platform/device/application.h"
#include "platform/logging/console.h"
#include "platform/storage/files.h"

namespace game {
namespace {

using Json = nlohmann::json;

class Store {
 public:
  explicit Store(std::filesystem::path file) : _file(std::move(file)) {
    try {
      if (exists(_file)) _values = Read();
    } catch (const std::exception& error) {
      Console::Error("The settings in {0} can't be read and begin anew: {1}", _file.string(), error.what());
    }
  }

  const Json& Values() const { return _values; }
  void Set(const std::string& key, Json value) {
    _changed.insert(key);
    _values[key] = std::move(value);
  }
  // Remembered as a change as well, or Save would leave the file's value in place.
  void Delete(const std::string& key) {
    _changed.insert(key);
    _values.erase(key);
  }
  // Goes key by key, so that each is remembered as changed. The key is copied because erasing
  // destroys the original.
  void DeleteAll() {
    while (!_values.empty()) Delete(std::string(_values.begin().key()));
  }

  // Another game may have saved its own changes since: on the next computer with the same home folder, for example.
  void Save() {
    if (_changed.empty()) return;
    auto values = _values;
    try {
      values = Read();
    } catch (const std::exception&) {  // The file has gone, or is damaged.
    }
    // With a = 1 and b = 2 in the file at first, a set to 5 here and b saved as 3 elsewhere, the
    // file ends with a = 5 and b = 3. A deleted key is erased and not put back.
    for (const auto& key : _changed) {
      values.erase(key);
      if (const auto own = _values.find(key); own != _values.end()) values[key] = *own;
    }
    // Bytes that aren't UTF-8 are replaced, where dump would otherwise raise an error. When
    // ReplaceFile fails, the changed keys stay for the next try.
    ReplaceFile(_file, values.dump(2, ' ', false, Json::error_handler_t::replace));
    _changed.clear();
  }

 private:
  Json Read() const {
    auto values = Json::parse(ReadFile(_file));
    if (!values.is_object()) throw FormatException("Expected an object.");
    return values;
  }

  const std::filesystem::path _file;
  Json _values = Json::object();
  std::set<std::string> _changed;  // the keys that aren't saved yet
};

std::optional<Store> s_store;

Store& Current() {
  AssertMainThread();
  if (!s_store) PlayerPrefs::Open(Application::PersistentDataFolder() / "preferences.json");
  return *s_store;
}

template <class T>
T Get(const std::string& key, const T& defaultValue, bool (Json::*isOfKind)() const noexcept) {
  const auto& values = Current().Values();
  const auto found = values.find(key);
  return found != values.end() && ((*found).*isOfKind)() ? found->template get<T>() : defaultValue;
}

}  // namespace

int PlayerPrefs::GetInt(const std::string& key, int defaultValue) {
  return Get(key, defaultValue, &Json::is_number_integer);
}
float PlayerPrefs::GetFloat(const std::string& key, float defaultValue) {
  // A float of 2 is written as 2.0 and so reads as a fraction again, while a stored whole number
  // gives the default.
  return Get(key, defaultValue, &Json::is_number_float);
}
std::string PlayerPrefs::GetString(const std::string& key, const std::string& defaultValue) {
  return Get(key, defaultValue, &Json::is_string);
}

void PlayerPrefs::SetInt(const std::string& key, int value) { Current().Set(key, value); }
void PlayerPrefs::SetFloat(const std::string& key, float value) { Current().Set(key, value); }
void PlayerPrefs::SetString(const std::string& key, const std::string& value) { Current().Set(key, value); }

bool PlayerPrefs::HasKey(const std::string& key) { return Current().Values().contains(key); }
void PlayerPrefs::DeleteKey(const std::string& key) { Current().Delete(key); }
void PlayerPrefs::DeleteAll() { Current().DeleteAll(); }

// A full disk keeps nobody from playing. What couldn't be saved is tried again the next time.
bool PlayerPrefs::Save() {
  try {
    Current().Save();
    return true;
  } catch (const Exception& error) {
    Console::Warning("The settings couldn't be saved: {0}", error.Message());
    return false;
  }
}

void PlayerPrefs::Open(const std::filesystem::path& file) {
  // Subscribed once, however often a file is opened.
  static const auto atTheEnd = Application::Closes().Subscribe(&Save);
  // Drops an earlier store with its unsaved changes, so those need a Save first.
  s_store.emplace(file);
}

}  // namespace game
