// The state switcher, by which code that isn't a state (windows, widgets, services) leads the player to another screen.
//
//   _switcher->GoToDraw(eventId);
//
// States that can be left this way listen while they run, and usually end with the instruction. A request that none
// follows is a warning in the log. What comes only once, as the ways out of a battle and the reveal of what the player
// has gained, waits for the next state that follows.
//
// Screens know one another by the interfaces in this folder only. A feature implements the interface of its state and
// registers the class under it; marks such as UseBackgroundAttribute belong on the interface, which instructions name.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "platform/core/subscription.h"
#include "ui/routes/battle_states.h"
#include "ui/routes/card_states.h"
#include "ui/routes/settings_state.h"
#include "ui/routes/shop_states.h"

namespace game {

// A request is for the uppermost state that listens, which is the one that has subscribed last.
class ScreenRequests {
 public:
  // The handler says whether its state follows. One that is closing already doesn't.
  [[nodiscard]] Subscription Subscribe(std::function<bool(InstructionPtr)> handler);
  bool HasHandlers() const { return !_handlers->empty(); }
  bool Raise(InstructionPtr instruction) const;

 private:
  using Handlers = std::vector<std::shared_ptr<std::function<bool(InstructionPtr)>>>;
  const std::shared_ptr<Handlers> _handlers = std::make_shared<Handlers>();  // shared with the subscriptions
};

class ILegacyStateSwitcherObserver : public virtual Object {
 public:
  ScreenRequests OnStateRequested;             // all that have no event of their own
  ScreenRequests OnRunChildrenStateRequested;  // to run as the listening state's own child
  ScreenRequests OnGameOverStateRequested;
  ScreenRequests OnLobbyStateRequested;
  ScreenRequests OnSettingsRequested;
};

class ILegacyStateSwitcher : public virtual Object {
 public:
  virtual void GoToState(InstructionPtr instruction) = 0;
  virtual void GoToReveal(InstructionPtr instruction) = 0;
  virtual void GoToRevealRunAsChild(InstructionPtr instruction) = 0;

  virtual void GoToLobby() = 0;
  virtual void GoToLobbyIdle() = 0;
  virtual void GoToBattle() = 0;  // ends the machine of the listening state
  virtual void GoToGameOverWindow(std::shared_ptr<MatchData> matchData, int localPlayerId) = 0;
  virtual void GoToSettings(SettingsMode mode) = 0;

  virtual void GoToMetaCards() = 0;
  virtual void GoToUnitInfo(Ref<CardSlot> cardSlot, std::string cardId, bool highlightMastery, std::string source) = 0;
  virtual void GoToGeneralInfo(std::string cardId) = 0;
  virtual void GoToCustomizationPreview(std::vector<CustomizationPreviewPayload::Reward> items) = 0;

  virtual void GoToBattlePass(bool openOnMainPage, int battlePassBlockId) = 0;
  virtual void GoToBuyBattlePass(std::string source) = 0;  // going back passes it by
  virtual void GoToLeagueRewardsState(bool canShowGrowthFund, std::string rewardId, std::string leagueId) = 0;
  virtual void GoToDraw(std::string id) = 0;

  virtual void GoToShop(ShopGroup group, std::string sourceItemId, NavigationType navigation, std::string source) = 0;
  virtual void GoToSubscription() = 0;
  // An offer that the player doesn't have leads nowhere, with an error in the log. `source` is the asking window.
  virtual void GoToOffer(const std::string& id, Type source, bool runAsChild, bool ignoreHistory, bool runToDispose,
                         std::function<void()> callBeforeHideOfferView) = 0;
};

// One switcher, for those who request screens and for the states that listen.
void RegisterStateSwitcher(ContainerBuilder& builder);

}  // namespace game
