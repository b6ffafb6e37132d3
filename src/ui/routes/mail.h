// The player's parcels: purchases made outside the game, gifts, notices and the rewards of leaderboards.
#pragma once

#include <memory>

#include "framework/state_machine/state_machine.h"
#include "meta/items/item.h"

namespace protomodel::player::mail {
struct Parcel;
}

namespace game {

using ParcelPtr = std::shared_ptr<const protomodel::player::mail::Parcel>;

class IMailGetter : public virtual Object {
 public:
  // Null when there is none. Only the newest parcel of a stream is offered.
  virtual ParcelPtr TryGetNextNonLeaderboardMail() = 0;
  virtual ParcelPtr TryGetNextLeaderboardMail() = 0;
  // The goods that the player has bought or earned last, on whatever screen he was; null when there are none.
  virtual ParcelPtr TryGetLatestPurchase() = 0;
  virtual bool HasNonLeaderboardMail() = 0;
  virtual bool HasLeaderboardMail() = 0;
};

class IMailFacade : public virtual Object {
 public:
  struct ProcessedMail {
    ParcelPtr parcel;  // null when none was claimed
    Items items;
  };

  virtual void Initialize() = 0;
  // Claim the next parcel of their kind.
  virtual Task<ProcessedMail> TryProcessNextNonLeaderboardMail() = 0;
  virtual Task<ProcessedMail> TryProcessNextLeaderboardMail() = 0;
  virtual Task<ProcessedMail> TryProcessLatestPurchase() = 0;
  // Call it once the player has seen what the parcel has brought. Until then it is offered again: in the next menu if
  // something has come between, and at the next start if the client has ended.
  virtual void MarkAsShown(const protomodel::player::mail::Parcel& parcel) = 0;
};

struct MailRewardsStatePayload {
  Type SourceWindow;
};

// Claims one parcel and shows it. Ask the state's ShouldControllerRun before you lead there.
class IMailRewardsState
    : public Implements<IStateController<MailRewardsStatePayload>, IOnDemandController<InstructionPtr>> {};
class IMailRewardOnNewMailInMainMenuState : public Implements<IMailRewardsState> {};
class IMailRewardOnNewMailInOtherMenuState : public Implements<IMailRewardsState> {};  // after a purchase

// Whether the instruction only shows what the player has bought. That comes on top of the screen that he has reached.
inline bool RevealsPurchase(const StateMachineInstruction& instruction) {
  return instruction.GetTypeOfState() == Type::Of<IMailRewardOnNewMailInOtherMenuState>() ||
         !instruction.MultipleInstructions().empty();
}

}  // namespace game
