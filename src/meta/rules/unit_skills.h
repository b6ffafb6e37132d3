// The skills of unit cards: which of them a card can get, and what they and their upgrades cost in skill points. The
// caller takes the payment.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "meta/rules/messages.h"
#include "protomodel/cards/card.proto.h"
#include "protomodel/rpc/rpc.proto.h"
#include "protomodel/skill/skill.proto.h"

namespace game {

class UnitSkills {
 public:
  using Card = protomodel::cards::Card;
  using Skill = protomodel::skill::Skill;
  using UpgradeAction = protomodel::rpc::BatchSkillUpgradeRequest::UpgradeAction;
  using UpgradeResult = protomodel::rpc::BatchSkillUpgradeResponse::Result;

  // For that slot, without those that the card has.
  static std::vector<std::string> AvailableIds(const Profile& profile, const Config& config, std::string_view cardId,
                                               int slotIdx);
  static int OpenSlots(const Card& card, const Config& config);
  // The price of a random skill, or -1 when the configuration has none. It depends on how many skills the card has. Who
  // rolls again pays by the entries of skillBySlot, which may also be empty.
  static int RollCost(const Card& card, const Config& config);
  static int ReRollCost(const Card& card, const Config& config);

  struct Step {
    UpgradeResult result{};
    int cost = 0;
  };
  static Step Upgrade(Skill& skill, UpgradeAction action, const Config& config);  // one that fails changes nothing
};

}  // namespace game
