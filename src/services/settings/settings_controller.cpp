/*
 * Holds the player's settings, saves them on the device and applies them. They come to life in
 * three steps: InitializeSingleton creates the saved values, InitializeAfterActivateAudio ties the
 * volumes to the audio buses, and InitializeAfterGettingConfig adds the frame rate and applies the
 * profile, now and after each authentication. Static getters work before that too, by falling back
 * to defaults, whereas the setters need the instance and its values. A change of language loads
 * the fonts first and shows the texts afterwards.
 */
#include "services/settings/settings_controller.h"

#include <algorithm>
#include <cmath>

#include "framework/feature_flags/feature_flags.h"
#include "framework/locators/global_services.h"
#include "framework/logging/log_manager.h"
#include "framework/services/platform_utils.h"
#include "meta/server/meta_server.h"
#include "platform/localisation/localisation.h"
#include "platform/tasks/frame_loop.h"
#include "protomodel/config/config.h"
#include "protomodel/player/profile.h"
#include "services/audio/audio_extensions.h"

namespace game {
namespace {

using GameLanguage = protomodel::player::Language;

constexpr bool kSaveAtOnce = true;
// The pan modifiers stop here, while the volumes may go down to 0.
constexpr float kSlowestPan = 0.01f;
constexpr int kPhoneFps = 30;

const LoggerOf<SettingsController> s_log;
Ref<SettingsController> s_instance;

// A setting is empty until its initialization has run, and until then the fallback is given.
template <class T>
T ValueOr(const std::optional<PlayerPrefsWrapOf<T>>& setting, T fallback) {
  return setting ? setting->Value() : fallback;
}

void SetFraction(PlayerPrefsWrapFloat& setting, float value, float lowest, std::string_view message) {
  constexpr float kSmallestChange = 0.001f;
  // Clamped before the comparison, so a value of 1.7 on a setting that is already 1 changes
  // nothing.
  value = std::clamp(value, lowest, 1.f);
  // Skips the write and the log entry for tiny moves: from 0.5 to 0.5004 nothing is saved, from
  // 0.5 to 0.51 it is.
  if (std::abs(setting.Value() - value) < kSmallestChange) return;
  setting.SetValue(value);
  s_log.Information(message, value);
}

int GetDefaultFps() {
  if (GlobalServices::Get<IPlatformUtils>()->IsStandalone()) return -1;
  // The flag is asked for on devices that aren't standalone; without it they start with kPhoneFps.
  return GlobalServices::Get<IFeatureFlags>()->IsActive("feature_60fpsByDefault_enabled") ? 60 : kPhoneFps;
}

}  // namespace

// The volumes get no function to apply them yet; that follows in InitializeAfterActivateAudio. The
// frame rate is left out, as its default depends on a feature flag.
void SettingsController::InitializeSingleton() {
  s_instance = this;
  _musicVol.emplace("MusicVol", _defaultMusicVolume, nullptr, kSaveAtOnce);
  _sfxVol.emplace("SoundVol", _defaultSfxVolume, nullptr, kSaveAtOnce);
  _tapModeType.emplace("ClickMode", 0, nullptr, kSaveAtOnce);
  _mousePanModifier.emplace("MousePanModifier", _defaultMousePanModifier, nullptr, kSaveAtOnce);
  _keyboardPanModifier.emplace("KeyboardPanModifier", _defaultKeyboardPanModifier, nullptr, kSaveAtOnce);
  _screenEdgePanModifier.emplace("ScreenEdgePanModifier", _defaultScreenEdgePanModifier, nullptr, kSaveAtOnce);
  _hotkeyVisibility.emplace("HotkeyHintVisibility", true, nullptr, kSaveAtOnce);
  _battleHudVisibility.emplace("BattleHudVisibility", true, nullptr, kSaveAtOnce);
}

void SettingsController::InitializeAfterActivateAudio() {
  const auto setVolumeOf = [](AudioBus bus) {
    // The bus is copied into the returned function, which outlives this call.
    return [bus](float volume) { AudioVolumeHelper::SetVolume(bus, volume); };
  };
  // Replaces the value made in InitializeSingleton by one under the same key, now with a function
  // that sets the bus. The key must stay the same in both places, or the saved volume would be
  // lost.
  _musicVol.emplace("MusicVol", _defaultMusicVolume, setVolumeOf(AudioBus::Music), kSaveAtOnce);
  _sfxVol.emplace("SoundVol", _defaultSfxVolume, setVolumeOf(AudioBus::VFX), kSaveAtOnce);
}

// The order matters: ApplySettings uses both the font function, through ShowLanguage, and the
// frame rate, through SetFps.
void SettingsController::InitializeAfterGettingConfig(FontUpdate updateFonts) {
  _updateFonts = std::move(updateFonts);
  _fpsUsedPrefs.emplace("TargetFrameRate", GetDefaultFps(), &Application::SetTargetFrameRate, kSaveAtOnce);
  ApplySettings(*MetaServer::Profile());
  // The profile of a later login may bring another language, so the settings are applied again.
  MetaServer::Subscribe<AuthenticatedEvent>(this, [this](const auto& event) { ApplySettings(*event.profile); });
}

Ref<SettingsController> SettingsController::Instance() { return s_instance; }

const SettingsController& SettingsController::InstanceOrDefaults() {
  if (s_instance) return *s_instance;
  // Created on first use and left undestroyed, so the reference holds even while the program ends.
  // Its settings were never initialized, which is why the getters give their fallbacks.
  static const auto& defaults = *new auto(New<SettingsController>());
  return *defaults;
}

float SettingsController::MusicVol() { return ValueOr(InstanceOrDefaults()._musicVol, DefaultMusicVolume()); }

float SettingsController::SfxVol() { return ValueOr(InstanceOrDefaults()._sfxVol, DefaultSfxVolume()); }

float SettingsController::DefaultMusicVolume() { return InstanceOrDefaults()._defaultMusicVolume; }

float SettingsController::DefaultSfxVolume() { return InstanceOrDefaults()._defaultSfxVolume; }

// Like the other static setters it needs InitializeSingleton to have run, as it goes straight to
// the instance.
void SettingsController::SetMusicVolume(float volume) {
  SetFraction(*s_instance->_musicVol, volume, 0, "Set music volume to: {0}");
}

void SettingsController::SetSfxVolume(float volume) {
  SetFraction(*s_instance->_sfxVol, volume, 0, "Set sound volume to: {0}");
}

float SettingsController::MousePanModifier() {
  return ValueOr(InstanceOrDefaults()._mousePanModifier, DefaultMousePanModifier());
}

float SettingsController::KeyboardPanModifier() {
  return ValueOr(InstanceOrDefaults()._keyboardPanModifier, DefaultKeyboardPanModifier());
}

float SettingsController::ScreenEdgePanModifier() {
  return ValueOr(InstanceOrDefaults()._screenEdgePanModifier, DefaultScreenEdgePanModifier());
}

float SettingsController::DefaultMousePanModifier() { return InstanceOrDefaults()._defaultMousePanModifier; }

float SettingsController::DefaultKeyboardPanModifier() { return InstanceOrDefaults()._defaultKeyboardPanModifier; }

float SettingsController::DefaultScreenEdgePanModifier() { return InstanceOrDefaults()._defaultScreenEdgePanModifier; }

void SettingsController::SetMousePanModifier(float modifier) {
  SetFraction(*s_instance->_mousePanModifier, modifier, kSlowestPan, "Set mouse pan Modifier to: {0}");
}

void SettingsController::SetKeyboardPanModifier(float modifier) {
  SetFraction(*s_instance->_keyboardPanModifier, modifier, kSlowestPan, "Set keyboard pan Modifier to: {0}");
}

void SettingsController::SetScreenEdgePanModifier(float modifier) {
  SetFraction(*s_instance->_screenEdgePanModifier, modifier, kSlowestPan, "Set screen edge pan Modifier to: {0}");
}

TapModeType SettingsController::TapModeType() {
  // Within the class the method hides the type of the same name, hence the "game::".
  return static_cast<game::TapModeType>(ValueOr(InstanceOrDefaults()._tapModeType, 0));
}

void SettingsController::SetTapModeType(game::TapModeType mode) {
  s_instance->_tapModeType->SetValue(static_cast<int>(mode));
  s_log.Information("Set TapMode Type to: {0}", mode);
}

bool SettingsController::IsHotkeysHelpActive() { return ValueOr(InstanceOrDefaults()._hotkeyVisibility, true); }

bool SettingsController::IsBattleHudActive() { return ValueOr(InstanceOrDefaults()._battleHudVisibility, true); }

void SettingsController::SetHotkeysHintVisibility(bool isVisible) {
  s_instance->_hotkeyVisibility->SetValue(isVisible);
  // Raised after the value is stored, so a listener that calls IsHotkeysHelpActive gets the new
  // one.
  HotkeysHintVisibilityChanged().Raise(isVisible);
  s_log.Information("Set hotkeys visibility to: {0}", isVisible);
}

void SettingsController::SetBattleHudVisibility(bool isVisible) {
  s_instance->_battleHudVisibility->SetValue(isVisible);
  BattleHudVisibilityChanged().Raise(isVisible);
  s_log.Information("Set battle hud visibility to: {0}", isVisible);
}

// The event belongs to the function and not to the instance, so listeners can subscribe before
// there is a controller.
Event<bool>& SettingsController::HotkeysHintVisibilityChanged() {
  static Event<bool> event;
  return event;
}

Event<bool>& SettingsController::BattleHudVisibilityChanged() {
  static Event<bool> event;
  return event;
}

Event<>& SettingsController::LeaveGameRequested() {
  static Event<> event;
  return event;
}

int SettingsController::FPS() { return ValueOr(InstanceOrDefaults()._fpsUsedPrefs, kPhoneFps); }

// Throws std::bad_optional_access before InitializeAfterGettingConfig, where the value is created.
void SettingsController::SetFps(int value) { _fpsUsedPrefs.value().SetValue(value); }

GameLanguage SettingsController::Language() { return InstanceOrDefaults()._gameLanguage; }

std::string SettingsController::LanguageName() { return LanguageExtensions::GetLanguageNameByEnum(Language()); }

// The player's own choice, and therefore saved in the profile as well.
void SettingsController::SwitchLanguage(GameLanguage language) { s_instance->SetLanguageInternal(language, true); }

Ref<CompanyWebLinks> SettingsController::CompanyWebLinks() { return s_instance->_companyWebLinks; }

// The texts are the names under which the fields are visited and must match the data that fills
// them.
void SettingsController::Visit(Fields& fields) {
  fields("_defaultMusicVolume", _defaultMusicVolume);
  fields("_defaultSfxVolume", _defaultSfxVolume);
  fields("_defaultMousePanModifier", _defaultMousePanModifier);
  fields("_defaultKeyboardPanModifier", _defaultKeyboardPanModifier);
  fields("_defaultScreenEdgePanModifier", _defaultScreenEdgePanModifier);
  fields("_companyWebLinks", _companyWebLinks);
}

// The language is taken from the profile, else from the localisation, and becomes English when the
// result isn't available.
void SettingsController::ApplySettings(const protomodel::player::Profile& profile) {
  auto language = profile.clientInfo.OrEmpty().settings.OrEmpty().language;
  if (language == GameLanguage::Undefined)
    language = LanguageExtensions::GetLanguageEnumByName(Localisation::Language());
  if (!LanguageExtensions::IsLanguageAvailable(language)) {
    s_log.Information("The configuration or the localisation has disabled {0}. English is used", language);
    language = GameLanguage::English;
  }
  SetLanguageInternal(language, false);
  // The configuration's tap mode is a default for a device that has none saved; a mode the player
  // has chosen stays.
  if (!_tapModeType->Exists())
    SetTapModeType(static_cast<game::TapModeType>(MetaServer::Config()->common.OrEmpty().tapMode));
  // Sends the current rate through the setting again, which was given
  // Application::SetTargetFrameRate to apply it.
  SetFps(FPS());
}

void SettingsController::SetLanguageInternal(GameLanguage language, bool save) {
  // A repeated login with the same language ends here and doesn't load the fonts again.
  if (language == _gameLanguage) return;
  try {
    // Not awaited, so the new language is recorded below while its fonts are still loading.
    ShowLanguage(language).Forget();
    _gameLanguage = language;
    // ApplySettings passes false, so English as a stopgap doesn't overwrite the language in the
    // profile.
    if (save) MetaServer::ModifyClientInfo([&](auto& clientInfo) { clientInfo.settings.Set().language = language; });
    s_log.Information("Switch language to: {0}", language);
  } catch (...) {
    s_log.Error(std::current_exception(), "Failed to switch language to: {0}", language);
  }
}

Task<> SettingsController::ShowLanguage(GameLanguage language) {
  co_await _updateFonts(language);
  // Even if the fonts are ready at once, the caller has set _gameLanguage by the next frame, and
  // the comparison below relies on it. If French is chosen and then German, French finds German
  // there and isn't shown.
  co_await NextFrame();
  // The player may have chosen another language while the fonts were loading.
  if (language == _gameLanguage) LanguageExtensions::ShowAndRemember(language);
}

}  // namespace game
