// The player's settings on this device, and the language, which the profile keeps:
//
//   const float speed = kPanSpeed * SettingsController::MousePanModifier();
//   SettingsController::SetMusicVolume(slider->Value());
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>

#include "framework/services/company_web_links.h"
#include "framework/storage/player_prefs_wrap.h"
#include "platform/core/event.h"
#include "platform/scene/component.h"
#include "platform/tasks/task.h"
#include "services/settings/language_extensions.h"

namespace protomodel::player {
struct Profile;
}

namespace game {

enum class TapModeType : std::int32_t { Original, Inverted, DoubleTapOnly };

// Stands in the first scene. Until the phase that opens a setting has run, reading it gives its default and writing it
// is an error. Every write is saved at once.
class SettingsController final : public Component {
 public:
  // Gets the fonts ready for a language.
  using FontUpdate = std::function<Task<>(protomodel::player::Language)>;

  // The three phases of start-up, in their order. The first runs when the component wakes.
  void InitializeSingleton();
  void InitializeAfterActivateAudio();
  void InitializeAfterGettingConfig(FontUpdate updateFonts);

  static Ref<SettingsController> Instance();

  // From 0 to 1.
  static float MusicVol();
  static float SfxVol();
  static float DefaultMusicVolume();
  static float DefaultSfxVolume();
  static void SetMusicVolume(float volume);
  static void SetSfxVolume(float volume);

  // From 0.01 to 1.
  static float MousePanModifier();
  static float KeyboardPanModifier();
  static float ScreenEdgePanModifier();
  static float DefaultMousePanModifier();
  static float DefaultKeyboardPanModifier();
  static float DefaultScreenEdgePanModifier();
  static void SetMousePanModifier(float modifier);
  static void SetKeyboardPanModifier(float modifier);
  static void SetScreenEdgePanModifier(float modifier);

  static game::TapModeType TapModeType();
  static void SetTapModeType(game::TapModeType mode);

  // The events are raised at every call of the setter.
  static bool IsHotkeysHelpActive();
  static bool IsBattleHudActive();
  static void SetHotkeysHintVisibility(bool isVisible);
  static void SetBattleHudVisibility(bool isVisible);
  static Event<bool>& HotkeysHintVisibilityChanged();
  static Event<bool>& BattleHudVisibilityChanged();

  static int FPS();  // -1 stands for the display's rate
  void SetFps(int value);

  static protomodel::player::Language Language();  // Undefined before the third phase
  static std::string LanguageName();
  static void SwitchLanguage(protomodel::player::Language language);

  static Ref<game::CompanyWebLinks> CompanyWebLinks();

  static void LeaveGame() { LeaveGameRequested().Raise(); }
  static Event<>& LeaveGameRequested();

  void Visit(Fields& fields) override;

 protected:
  void OnWake() override { InitializeSingleton(); }

 private:
  static const SettingsController& InstanceOrDefaults();
  void ApplySettings(const protomodel::player::Profile& profile);
  void SetLanguageInternal(protomodel::player::Language language, bool save);
  Task<> ShowLanguage(protomodel::player::Language language);

  float _defaultMusicVolume = 0.8f;
  float _defaultSfxVolume = 0.8f;
  float _defaultMousePanModifier = 0.5f;
  float _defaultKeyboardPanModifier = 0.5f;
  float _defaultScreenEdgePanModifier = 0.5f;
  Ref<game::CompanyWebLinks> _companyWebLinks;

  std::optional<PlayerPrefsWrapFloat> _musicVol;
  std::optional<PlayerPrefsWrapFloat> _sfxVol;
  std::optional<PlayerPrefsWrapFloat> _mousePanModifier;
  std::optional<PlayerPrefsWrapFloat> _keyboardPanModifier;
  std::optional<PlayerPrefsWrapFloat> _screenEdgePanModifier;
  std::optional<PlayerPrefsWrapBool> _hotkeyVisibility;
  std::optional<PlayerPrefsWrapBool> _battleHudVisibility;
  std::optional<PlayerPrefsWrapInt> _tapModeType;
  std::optional<PlayerPrefsWrapInt> _fpsUsedPrefs;
  protomodel::player::Language _gameLanguage{};
  FontUpdate _updateFonts;
};

}  // namespace game
