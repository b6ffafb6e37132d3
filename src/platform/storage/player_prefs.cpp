#include "platform/storage/player_prefs.h"

#include <nlohmann/json.hpp>
#include <optional>

#include "platform/core/main_thread.h"
#include "platform/device/application.h"
#include "platform/logging/console.h"
#include "platform/storage/files.h"

namespace game {
namespace {

using Json = nlohmann::json;

class Store {
 public:
  explicit Store(std::filesystem::path file) : _file(std::move(file)) { Load(); }

  const Json& Values() const { return _values; }
  Json& Change() {
    _isSaved = false;
    return _values;
  }

  void Save() {
    if (_isSaved) return;
    ReplaceFile(_file, _values.dump(2, ' ', false, Json::error_handler_t::replace));
    _isSaved = true;
  }

 private:
  void Load() {
    try {
      if (!std::filesystem::exists(_file)) return;
      auto values = Json::parse(ReadFile(_file));
      if (!values.is_object()) throw FormatException("Expected an object.");
      _values = std::move(values);
    } catch (const std::exception& error) {
      Console::Error("The settings in {0} can't be read and begin anew: {1}", _file.string(), error.what());
    }
  }

  std::filesystem::path _file;
  Json _values = Json::object();
  bool _isSaved = true;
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
  return Get(key, defaultValue, &Json::is_number_float);
}
std::string PlayerPrefs::GetString(const std::string& key, const std::string& defaultValue) {
  return Get(key, defaultValue, &Json::is_string);
}

void PlayerPrefs::SetInt(const std::string& key, int value) { Current().Change()[key] = value; }
void PlayerPrefs::SetFloat(const std::string& key, float value) { Current().Change()[key] = value; }
void PlayerPrefs::SetString(const std::string& key, const std::string& value) { Current().Change()[key] = value; }

bool PlayerPrefs::HasKey(const std::string& key) { return Current().Values().contains(key); }
void PlayerPrefs::DeleteKey(const std::string& key) { Current().Change().erase(key); }
void PlayerPrefs::DeleteAll() { Current().Change().clear(); }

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
  static const auto atTheEnd = Application::Closes().Subscribe(&Save);
  s_store.emplace(file);
}

}  // namespace game
