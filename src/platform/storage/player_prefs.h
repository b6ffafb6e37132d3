// Local settings by key: whole numbers, fractions and texts.
#pragma once

#include <filesystem>
#include <string>

namespace game {

// What is set is seen at once. Save, and the application's end, write all settings to one file. A key that holds
// another kind of value reads as the default. Main thread only.
class PlayerPrefs {
 public:
  static int GetInt(const std::string& key, int defaultValue = 0);
  static float GetFloat(const std::string& key, float defaultValue = 0);
  static std::string GetString(const std::string& key, const std::string& defaultValue = "");
  static void SetInt(const std::string& key, int value);
  static void SetFloat(const std::string& key, float value);
  static void SetString(const std::string& key, const std::string& value);

  static bool HasKey(const std::string& key);
  static void DeleteKey(const std::string& key);
  static void DeleteAll();
  static bool Save();  // whether there was room for them

  // Goes on with the settings of that file. Without it the first use opens the one among the player's data.
  static void Open(const std::filesystem::path& file);
};

}  // namespace game
