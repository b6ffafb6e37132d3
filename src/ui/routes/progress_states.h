// The states of the battle pass, the rating road, the daily rewards and the events, as other screens know them.
#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "framework/state_machine/state_machine.h"
#include "telemetry/analytics/navigation_type.h"

namespace game {

struct BattlePassStatePayload {
  std::optional<NavigationType> navigationType;
  int BlockId = -1;  // the level to scroll the rewards to; -1 for none
  bool OpenOnRewardsPage = false;
  bool OpenOnQuestsPage = false;
};

struct BuyBattlePassPayload {
  std::string source;
  std::string offerId;  // of an offer that wraps the pass
  std::optional<NavigationType> navigationType;
};

struct RatingRewardPayload {
  bool canShowGrowthFundPopup = false;
  std::string rewardId;  // the one to bring into view
  std::string leagueId;
  std::string growthFundId;  // the one whose tab opens
};

enum class InGameEventsUIWindowMode : std::uint8_t { Gacha, Other, Draw };

struct InGameEventsPayload {
  std::optional<NavigationType> navigationType;
  InGameEventsUIWindowMode GameEventsUIWindowMode{};
  std::string ActiveEventId;  // the first to be shown
};

class IBattlePassWindowState : public Implements<IStateController<BattlePassStatePayload>> {};
class IBuyBattlePassState : public Implements<IStateController<BuyBattlePassPayload>> {};
class IRatingRewardState : public Implements<IStateController<RatingRewardPayload>> {};
class IInGameEventsState : public Implements<IStateController<InGameEventsPayload>> {};
class INewbieMarathonState : public Implements<IStateController<>> {};
class IDailyRewardState : public Implements<IStateController<>> {};
class IRearSupportState : public Implements<IStateController<>> {};

}  // namespace game
