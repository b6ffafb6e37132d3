// Settings of banners and team signals, such as how long they stay and how often signals may be sent:
//
//   const auto& config = GlobalServices::Get<INotificationConfigProvider>()->Config();
//   const auto color = config.TeamSignalization->GetEntry(signal.signalType).SignalColor;
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "battle/contracts/team_signals.h"
#include "platform/assets/asset_operation.h"
#include "platform/core/date_time.h"
#include "platform/graphics/sprite.h"
#include "platform/tasks/task.h"

namespace game {
class IPlatformUtils;
}

namespace game::battle {

struct TeamSignalizationConfig {
  struct Entry {
    game::SignalType SignalType = game::SignalType::None;
    Ref<Sprite> Icon;
    std::string NotificationTerm;   // the key of the signal's name
    bool IsTeamStickable = false;   // whether it sticks to the team's squads and buildings
    bool IsEnemyStickable = false;  // and to the enemy's
    std::string SoundReference;
    Color SignalColor;
    Color SignalShieldColor;  // of a plate that it would stick to

    void Visit(Fields& fields);
  };

  std::string GameplayVisualizer;  // the address of the object that shows signals on the map
  float EntityStickRadius = 5;     // on the ground
  float ShieldStickRadius = 5;     // on a screen that is 1 wide and 1 high
  std::vector<Entry> Entries;

  // The last entry of that type. Raises a key-not-found error when there is none.
  const Entry& GetEntry(SignalType signalType) const;
  void Visit(Fields& fields);
};

struct NotificationConfig {
  float NotificationShowTimeSeconds = 5;
  Ref<TeamSignalizationConfig> TeamSignalization;
  AntispamSettings Antispam;

  TimeSpan NotificationShowTime() const;
  void Visit(Fields& fields);
};

class INotificationConfigProvider : public virtual Object {
 public:
  virtual const NotificationConfig& Config() const = 0;  // raises an error until it is loaded
};

class INotificationConfigLoader : public virtual Object {
 public:
  virtual Task<> Initialize() = 0;
};

// Loads the desktop's or the phone's settings once, at start-up.
class NotificationConfigLoader final : public Implements<INotificationConfigLoader, INotificationConfigProvider> {
 public:
  explicit NotificationConfigLoader(std::shared_ptr<IPlatformUtils> platformUtils);

  Task<> Initialize() override;
  const NotificationConfig& Config() const override { return *_config; }

 private:
  const std::shared_ptr<IPlatformUtils> _platformUtils;
  AssetHandle<NotificationConfig> _handle;
  Ref<NotificationConfig> _config;
};

}  // namespace game::battle
