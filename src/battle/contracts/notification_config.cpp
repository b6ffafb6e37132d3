/*
 * Names the stored fields of the settings for banners and team signals, and loads the set that
 * fits the platform. Initialize must finish before Config is used, since only then does _config
 * refer to loaded settings. After that, the look of a signal is found by its type with GetEntry.
 */
#include "battle/contracts/notification_config.h"

#include <chrono>
#include <ranges>

#include "framework/services/platform_utils.h"
#include "platform/assets/assets.h"
#include "platform/core/format.h"

namespace game::battle {

void TeamSignalizationConfig::Entry::Visit(Fields& fields) {
  fields("SignalType", SignalType);
  fields("Icon", Icon);
  fields("NotificationTerm", NotificationTerm);
  fields("IsTeamStickable", IsTeamStickable);
  fields("IsEnemyStickable", IsEnemyStickable);
  fields("SoundReference", SoundReference);
  fields("SignalColor", SignalColor);
  fields("SignalShieldColor", SignalShieldColor);
}

const TeamSignalizationConfig::Entry& TeamSignalizationConfig::GetEntry(SignalType signalType) const {
  // Going backwards makes the last of several entries with one type win.
  for (const auto& entry : Entries | std::views::reverse)
    if (entry.SignalType == signalType) return entry;
  throw KeyNotFoundException(Format("There are no settings for the signal {0}.", signalType));
}

void TeamSignalizationConfig::Visit(Fields& fields) {
  fields("_gameplayVisualizer", GameplayVisualizer);
  fields("_entityStickRadius", EntityStickRadius);
  fields("_shieldStickRadius", ShieldStickRadius);
  fields("_entries", Entries);
}

TimeSpan NotificationConfig::NotificationShowTime() const {
  // The plain float is taken as seconds first, so 2.5 becomes two and a half seconds in TimeSpan's
  // own unit.
  return std::chrono::duration_cast<TimeSpan>(std::chrono::duration<float>(NotificationShowTimeSeconds));
}

void NotificationConfig::Visit(Fields& fields) {
  fields("_notificationShowTimeSeconds", NotificationShowTimeSeconds);
  fields("_teamSignalizationConfig", TeamSignalization);
  fields("_antispamSettings", Antispam);
}

NotificationConfigLoader::NotificationConfigLoader(std::shared_ptr<IPlatformUtils> platformUtils)
    : _platformUtils(std::move(platformUtils)) {}

Task<> NotificationConfigLoader::Initialize() {
  // NotificationConfig holds a reference to this type, so it is registered before the load begins.
  AssetTypes::Register<TeamSignalizationConfig>();
  _handle = Assets::Load<NotificationConfig>(_platformUtils->IsStandalone() ? "NotificationConfigStandalone"
                                                                            : "NotificationConfigMobile");
  _config = co_await _handle;
}

}  // namespace game::battle
