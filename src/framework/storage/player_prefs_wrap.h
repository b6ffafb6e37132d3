// Typed local settings. Each is one object that knows its key and default:
//
//   PlayerPrefsWrapFloat _musicVolume{"MusicVolume", 0.8f, [this](float volume) { _music.SetVolume(volume); }};
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>

namespace game {

// A setting of any type. Main thread only.
class PlayerPrefsWrap {
 public:
  PlayerPrefsWrap(const PlayerPrefsWrap&) = delete;
  PlayerPrefsWrap& operator=(const PlayerPrefsWrap&) = delete;

  bool Exists() const;
  void Save();  // writes all settings to the disk
  void Delete();
  static void DeleteAll();

 protected:
  explicit PlayerPrefsWrap(std::string key);
  ~PlayerPrefsWrap();
  const std::string& Key() const { return _key; }

 private:
  virtual void OnDeleteInternal() = 0;

  const std::string _key;
};

// Reads the store once and then remembers. Another object with the same key isn't told of changes.
template <class T>
class PlayerPrefsWrapOf final : public PlayerPrefsWrap {
 public:
  using Callback = std::function<void(T)>;

  // The callback is called at once with the current value, and then at every assignment, whether or not the value
  // changes. A setting that saves instantly is on the disk when the assignment returns.
  PlayerPrefsWrapOf(std::string key, T defaultValue, Callback callback = nullptr, bool saveInstantly = false);

  const T& Value() const;
  void SetValue(T value);
  operator const T&() const { return Value(); }  // NOLINT: a setting stands for its value

 private:
  void OnDeleteInternal() override { _valueCache.reset(); }

  const T _defaultValue;
  const Callback _callback;
  const bool _saveInstantly;
  mutable std::optional<T> _valueCache;
};

using PlayerPrefsWrapBool = PlayerPrefsWrapOf<bool>;
using PlayerPrefsWrapInt = PlayerPrefsWrapOf<int>;
using PlayerPrefsWrapFloat = PlayerPrefsWrapOf<float>;
using PlayerPrefsWrapLong = PlayerPrefsWrapOf<std::int64_t>;
using PlayerPrefsWrapString = PlayerPrefsWrapOf<std::string>;

}  // namespace game
