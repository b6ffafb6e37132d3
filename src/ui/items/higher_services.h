// Services of the battle and of features for cards and tooltips, which lie below them.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "platform/core/object.h"
#include "platform/lockstep/asset.h"
#include "platform/lockstep/values.h"
#include "protomodel/cards/common.proto.h"

namespace protomodel::cards {
struct Card;
}
namespace protomodel::config {
struct Config;
}
namespace protomodel::player {
struct Profile;
}
namespace game::lockstep {
class Frame;
}
namespace game::simulation {
struct RecruiterConfig;
struct SkillData;
struct SkillPassiveData;
}  // namespace game::simulation

namespace game {

class IBattleFacts : public virtual Object {
 public:
  struct LocalPlayer {
    const lockstep::Frame& frame;  // the latest verified one
    lockstep::PlayerRef player;
  };

  virtual const lockstep::AssetDatabase& Assets() const = 0;
  // The squads from which a player of that nation recruits.
  virtual lockstep::AssetRef<simulation::RecruiterConfig> GetRecruiterConfigRef(
      protomodel::cards::Nation nation) const = 0;
  virtual bool IsBattleRun() const = 0;                          // also while it is paused
  virtual std::optional<LocalPlayer> RunningBattle() const = 0;  // absent while none is running
};

// The values in the descriptions of generals' skills.
class ISkillDescriptions : public virtual Object {
 public:
  virtual std::vector<std::string> GetSkillDescriptionParams(const simulation::SkillData& data, int level) = 0;
  virtual std::vector<std::string> GetSkillDescriptionParams(const simulation::SkillPassiveData& data, int level) = 0;
  virtual std::string GetNextLevelBonusArgs(const simulation::SkillData& data, int level) = 0;
  virtual std::string GetNextLevelBonusArgs(const simulation::SkillPassiveData& data, int generalLevel,
                                            int nextLevel) = 0;
};

// Cards that only events give.
class ILimitedCardsCache : public virtual Object {
 public:
  virtual bool IsCardLimited(const std::string& cardId) const = 0;
};

class IDrawGuaranteedCardsCache : public virtual Object {
 public:
  // A draw that is sure to give the card.
  virtual std::optional<std::string> TryFindEventIdByCard(const std::string& cardId,
                                                          const protomodel::player::Profile& profile,
                                                          const protomodel::config::Config& config) const = 0;
};

// Points a player who has never given a unit a skill to a card that can have one.
class ISkillTutorialProvider : public virtual Object {
 public:
  virtual bool CanStartTutorial() = 0;
  virtual bool IsCardEligibleForTutorial(const protomodel::cards::Card& card) = 0;
};

// Opens the window that lists what a lootbox can hold.
class ILootboxContentsWindow : public virtual Object {
 public:
  virtual void Open(const std::string& lootboxId) = 0;
};

}  // namespace game
