#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>

namespace game {

class IDeviceNotifications;
class INotificationController;

// Schedules the configuration's notifications of one type, each its own number of minutes from now, unless the player
// has switched notifications off. Before Initialize nothing happens.
class NotificationsTools {
 public:
  static constexpr std::string_view LoginNotificationType = "GameLogin";
  static constexpr std::string_view AdsLootboxNotificationType = "AdsLootbox";
  static constexpr std::string_view AccumulatingBonusType = "AccumulatingBonus";

  static void Initialize(const std::shared_ptr<IDeviceNotifications>& device,
                         const std::shared_ptr<INotificationController>& controller);
  static void CreateNotificationsForType(std::string_view type);
  static void CancelAllNotificationsForType(std::string_view type);
  static std::optional<std::string> GetClickedNotificationId();  // of the entry that has opened the application
};

}  // namespace game
