// The states that reveal what the player has gained, as other screens know them.
//
//   const auto reveal = _rewards->Show({.addedItems = items, .obtainSource = ObtainSource::Mail});
//   if (reveal != StateMachineInstruction::None) _result.TrySetResult(reveal);     // or run it with ChildStates
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "framework/state_machine/state_machine.h"
#include "meta/items/item.h"

namespace game {

enum class ObtainSource : std::uint8_t {
  None,
  Donate,
  DailyQuestChest,
  DailyQuest,
  GameOver,
  Rating,
  OneTimeReward,
  ShopSlot,
  Mail,
  BattlePass,
  SprintEvent,
  GachaEvent,
  SteamDlc,
  LeaderboardRewards,
  DrawEvent,
  AdsReward,
  Customization,
};

// The sender outside the game that a reveal names.
enum class SourceOfRewardToShow : std::uint8_t {
  None,
  SteamDlc,
  SteamPurchase,
  AghanimGameHubPurchase,
  AghanimGameHubDailyReward,
  AghanimGameHubLoyaltyPointsReward,
  AghanimGameHubCouponRedeemed,
  YooMoney,
  Xsolla,
  AdminCompensation,
};

enum class ShowMode : std::uint8_t {
  Scene,  // a lootbox opens in a scene of its own
  Popup,
};

// The gain that a screen asks to have revealed.
struct GainedRewards {
  std::string reward;  // as the backend has written it; may be empty. Its first item decides the kind of reveal
  Items addedItems;    // what the profile has really gained
  std::vector<std::string> specialRewardIds;
  Type sourceWidget;  // the window that asks
  ObtainSource obtainSource{};
  SourceOfRewardToShow sourceOfReward{};
  std::optional<ShowMode> showMode;
  bool animated = true;
};

class IRewardStateResolver : public virtual Object {
 public:
  // The instruction that leads to the reveal; None when there is nothing to show.
  virtual InstructionPtr Show(const GainedRewards& rewards) = 0;
};

// The same for code that isn't a state: the reveal is requested through the state switcher.
class IRewardsDisplayer : public virtual Object {
 public:
  virtual void Show(const GainedRewards& rewards, bool runAsChildState) = 0;
};

// One reveal, on its way from the resolver through the reward states to their windows.
struct RewardScreenData {
  Items items;  // merged and sorted
  ObtainSource obtainSource{};
  std::string lootBoxId;
  ShowMode showMode = ShowMode::Popup;
  Type sourceWidget;
  std::function<void()> onClose;
  std::function<bool()> isPossibleToClose;
  std::function<void()> onSceneLoaded;
  int lootBoxLevel = 0;  // with 0 the scene chooses one by the rarity of the items
  std::vector<std::string> specialRewardIds;
  CancellationToken token;  // of the cards' animations
  SourceOfRewardToShow sourceOfRewardToShow{};
  bool animated = true;
  std::function<Task<>(std::string skinId)> onGoToNewUnitSkinState;
  std::function<Task<>(std::string cardId)> onGoToNewUnitState;
};

// Set when a reveal takes the place of the battle pass's window, which then comes back as it was left.
inline bool WasClosedForTakeReward = false;

enum class NewUnitViewStage : std::uint8_t { NewUnit, Details };
enum class NewGeneralViewStage : std::uint8_t { NewGeneral, Details };

struct NewUnitStatePayload {
  std::string CardId;
  NewUnitViewStage ViewStage{};
  bool UseAlreadyLoadedUnitScene = false;  // the hangar shows the unit already, and goes on doing so
};

struct NewUnitSkinStatePayload {
  std::string SkinId;
  bool UseAlreadyLoadedScene = false;
  bool HideDetailsButton = false;
};

struct NewGeneralStatePayload {
  std::string CardId;
  NewGeneralViewStage ViewStage{};
};

struct MasteryOnboardingStatePayload {
  std::string CardId;
  bool GoToEventMode = false;
};

class INewUnitState : public Implements<IStateController<NewUnitStatePayload>> {};
class INewUnitSkinState : public Implements<IStateController<NewUnitSkinStatePayload>> {};
class INewGeneralState : public Implements<IStateController<NewGeneralStatePayload>> {};
class IMasteryOnboardingState : public Implements<IStateController<MasteryOnboardingStatePayload>> {};

}  // namespace game
