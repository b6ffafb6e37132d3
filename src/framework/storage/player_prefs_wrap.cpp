/*
 * Keeps typed settings in PlayerPrefs, with a cache in each object. A read fills the cache from
 * the store through the Load overload of its type; an assignment goes to the store first, then to
 * the cache and the callback. All living settings are listed in one set, through which DeleteAll
 * clears their caches.
 */
#include "framework/storage/player_prefs_wrap.h"

#include <charconv>
#include <unordered_set>
#include <utility>

#include "platform/storage/player_prefs.h"

namespace game {
namespace {

std::unordered_set<PlayerPrefsWrap*>& Wraps() {
  static auto& wraps = *new std::unordered_set<PlayerPrefsWrap*>;  // settings may end with the program itself
  return wraps;
}

// How each type lies in the store.
int Load(const std::string& key, int defaultValue) { return PlayerPrefs::GetInt(key, defaultValue); }
float Load(const std::string& key, float defaultValue) { return PlayerPrefs::GetFloat(key, defaultValue); }
// Any positive number is true, so 5 counts as true and -1 as false.
bool Load(const std::string& key, bool defaultValue) { return PlayerPrefs::GetInt(key, defaultValue ? 1 : 0) > 0; }
std::string Load(const std::string& key, const std::string& defaultValue) {
  return PlayerPrefs::GetString(key, defaultValue);
}
std::int64_t Load(const std::string& key, std::int64_t defaultValue) {
  // Kept as text, since GetInt deals in int. For a missing key the default makes the same way
  // through text and back.
  const auto text = PlayerPrefs::GetString(key, std::to_string(defaultValue));
  std::int64_t value = 0;
  const auto* const end = text.data() + text.size();
  const auto result = std::from_chars(text.data(), end, value);
  // The whole text must be a number: "12 apples" gives 0, not the default.
  return result.ec == std::errc() && result.ptr == end ? value : 0;
}

void Store(const std::string& key, int value) { PlayerPrefs::SetInt(key, value); }
void Store(const std::string& key, float value) { PlayerPrefs::SetFloat(key, value); }
void Store(const std::string& key, bool value) { PlayerPrefs::SetInt(key, value ? 1 : 0); }
void Store(const std::string& key, const std::string& value) { PlayerPrefs::SetString(key, value); }
void Store(const std::string& key, std::int64_t value) { PlayerPrefs::SetString(key, std::to_string(value)); }

}  // namespace

PlayerPrefsWrap::PlayerPrefsWrap(std::string key) : _key(std::move(key)) { Wraps().insert(this); }
PlayerPrefsWrap::~PlayerPrefsWrap() { Wraps().erase(this); }

bool PlayerPrefsWrap::Exists() const { return PlayerPrefs::HasKey(_key); }
void PlayerPrefsWrap::Save() { PlayerPrefs::Save(); }

void PlayerPrefsWrap::Delete() {
  PlayerPrefs::DeleteKey(_key);
  // With the cache empty, the next Value finds no key and gives the default. The callback isn't
  // told of it.
  OnDeleteInternal();
}

void PlayerPrefsWrap::DeleteAll() {
  PlayerPrefs::DeleteAll();
  for (auto* const wrap : Wraps()) wrap->OnDeleteInternal();
}

template <class T>
PlayerPrefsWrapOf<T>::PlayerPrefsWrapOf(std::string key, T defaultValue, Callback callback, bool saveInstantly)
    : PlayerPrefsWrap(std::move(key)),
      _defaultValue(std::move(defaultValue)),
      _callback(std::move(callback)),
      _saveInstantly(saveInstantly) {
  if (_callback) _callback(Value());
}

template <class T>
const T& PlayerPrefsWrapOf<T>::Value() const {
  // A default is cached as well, but not stored, so reading doesn't make the key exist.
  if (!_valueCache) _valueCache = Load(Key(), _defaultValue);
  return *_valueCache;
}

template <class T>
void PlayerPrefsWrapOf<T>::SetValue(T value) {
  // Must come before the move below, which may leave the value empty.
  Store(Key(), value);
  _valueCache = std::move(value);
  if (_saveInstantly) Save();
  if (_callback) _callback(*_valueCache);
}

// The template's bodies are only in this file, so a setting of a type that isn't listed here
// wouldn't link.
template class PlayerPrefsWrapOf<bool>;
template class PlayerPrefsWrapOf<int>;
template class PlayerPrefsWrapOf<float>;
template class PlayerPrefsWrapOf<std::int64_t>;
template class PlayerPrefsWrapOf<std::string>;

}  // namespace game
