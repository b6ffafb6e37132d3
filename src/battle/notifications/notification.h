// The short messages of a battle: their kinds, and the settings that give each its text, priority, sound and ping.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "platform/core/fields.h"
#include "platform/scene/math.h"

namespace game::notifications {

enum class NotificationType : std::int32_t {
  FirstBlood = 1,
  PlayerSquadDead,
  EnemySquadDead,
  PlayerLostLightVehicle,
  PlayerLostMediumVehicle,
  PlayerLostHeavyVehicle,
  EnemyLostLightVehicle,
  EnemyLostMediumVehicle,
  EnemyLostHeavyVehicle,
  PlayerDestroyedBuilding,
  EnemyDestroyedBuilding,
  PlayerUnderAttack,
  PlayerBaseUnderAttack,
  PlayerBuildingUnderAttack,
  PlayerCapturedResourcesPoint,
  EnemyCapturingPlayerResourcesPoint,
  PlayerLostResourcesPoint,
  EnemyCapturedResourcesPoint,
  PlayerCapturedStrategicPoint,
  EnemyCapturingPlayerStrategicPoint,
  PlayerLostStrategicPoint,
  EnemyCapturedStrategicPoint,
  EnemyVictoryPointsLeft,
  PlayerVictoryPointsLeft,
  PlayerInfantryHealed,
  ResourcesPackageDrop,
  PlayerResourcesPackageCollected,
  PlayerBuildingComplete,
  PlayerBuildingUpgradeComplete,
  PlayerInfantryReady,
  PlayerVehicleReady,
  PlayerDetectedEnemy,
  PlayerTeamPointsLimitReached,
  EnemyVictoryPoints50Left,
  PlayerVictoryPoints50Left,
  SkillActivated,
  DangerousSkillActivated,
  SkillActivated_NoMinimapNotification,
  EnemyVictoryPoints450Left,
  PlayerVictoryPoints450Left,
  EnemyVictoryPoints350Left,
  PlayerVictoryPoints350Left,
  EnemyVictoryPoints250Left,
  PlayerVictoryPoints250Left,
  EnemyVictoryPoints150Left,
  PlayerVictoryPoints150Left,
  AllyLeftTheGame,
  SignalReceived,
};

struct NotificationData {
  NotificationType id{};
  std::string localizationKey;  // its text may hold "{0}" for the argument
  std::string soundEvent;
  int priority = 0;                     // the higher one wins a slot
  Color minimapColor{0, 0, 0, 0};       // a clear ping can't be seen
  float minimapAnimationTimeScale = 0;  // 0 leaves the ping its own speed

  void Visit(Fields& fields);
};

struct Notification {
  NotificationData data;
  int argument = 0;                 // 0 for none
  std::optional<Vector3> position;  // of the ping, and where a click takes the camera
  bool playSound = false;

  std::string Text() const;
  void PlaySound() const;  // if it has one, and is to play it
};

// Loaded from the asset "NotificationsSettings" at the first call. Times are in seconds.
class Notifications {
 public:
  static const Notifications& Instance();

  const NotificationData* TryGetNotification(NotificationType type) const;  // null for a kind that is never shown

  float DefaultLifeTime = 5;
  float ReducedLifeTime = 2;   // the rest of its time, once it can have been read and a more urgent one waits
  float SilenceLifeTime = 10;  // for which a slot stays closed afterwards

  void Visit(Fields& fields);

 private:
  std::vector<NotificationData> _clientNotifications;
};

// Makes the components and settings of this folder known to templates.
void RegisterNotificationClasses();

}  // namespace game::notifications
