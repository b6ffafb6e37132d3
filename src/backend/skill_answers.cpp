/*
 * Answers the requests to put a skill into a card's slot, to upgrade one and to take up a drawn
 * one. Set buys the skill that the request names or, when it names none, rolls one. A roll for a
 * slot that already holds a skill goes to the inventory's temporarySkill and waits there for
 * ApplyTemporarySkill to move it into the slot. Rolls, purchases and upgrades are paid in skill
 * points through Pay; taking up a waiting skill costs nothing more.
 */
#include <algorithm>

#include "backend/answers.h"
#include "backend/rewards.h"
#include "meta/rules/unit_skills.h"
#include "meta/rules/weighted_draw.h"
#include "net/calls/collection_calls.h"
#include "protomodel/player/inventory/inventory.h"

namespace game {
namespace {

using namespace protomodel::rpc;
using protomodel::common::CurrencyId;
using protomodel::skill::Skill;

Skill MakeSkill(std::string_view id, int rarity) {
  Skill skill;
  skill.id = id;
  skill.rarity = rarity;
  return skill;
}

// Any of the skills in any rarity, by their weights. A player's first roll is arranged.
Skill Roll(const std::vector<std::string>& ids, bool isFirst, const Config& config) {
  const auto& collection = *config.skillCollection;
  const auto& first = collection.settings.OrEmpty().firstRollSkillId;
  // The arranged skill counts only if it is among the ids; otherwise the first roll is drawn like
  // any other.
  if (isFirst && std::ranges::count(ids, std::string(first))) return MakeSkill(first, 1);
  struct Candidate {
    std::string id;
    int rarity;
    int weight;
  };
  std::vector<Candidate> candidates;
  for (const auto& id : ids) {
    const auto& skill = *collection.skills.At(id);
    // The order gives the rarity: the common weight goes with 1 and the legendary one with 5, so
    // two ids make ten candidates for one draw.
    const int weights[] = {skill.weightCommon, skill.weightUncommon, skill.weightRare, skill.weightEpic,
                           skill.weightLegendary};
    for (int rarity = 1; const int weight : weights) candidates.push_back({id, rarity++, weight});
  }
  const auto drawn = DrawByWeight(candidates, &Candidate::weight);
  // When nothing is drawn, the first id in rarity 1 is taken. The ids mustn't be empty here, which
  // Set has checked.
  const auto& chosen = drawn == candidates.end() ? candidates.front() : *drawn;
  return MakeSkill(chosen.id, chosen.rarity);
}

// Looks at every card the player has. Set has to ask before it stores the new skill, or no roll
// would count as the first.
bool HasNoSkills(const Profile& profile) {
  return std::ranges::all_of(profile.inventory->cards,
                             [](const auto& entry) { return entry.second->skillBySlot.empty(); });
}

SetSkillResponse::Result Set(const SetSkillRequest& request, const Config& config, Profile& profile,
                             SetSkillResponse& response) {
  using Result = SetSkillResponse::Result;
  if (!profile.IsCardInInventory(request.cardId)) return Result::NoSuchCard;
  auto& inventory = *profile.inventory;
  auto& card = *inventory.cards.At(request.cardId);
  if (request.slot < 0 || request.slot >= UnitSkills::OpenSlots(card, config)) return Result::SlotNotAvailable;
  auto ids = UnitSkills::AvailableIds(profile, config, card.id, request.slot);
  const bool isRoll = request.skillId.empty();
  // What was drawn for another place may still be chosen there, and a card has each skill once.
  const auto& drawn = inventory.temporarySkill.OrEmpty();
  // With a and b available and b waiting for slot 0, a roll for slot 1 can only bring a. A sole id
  // stays in the list, so that the roll still has something to draw.
  if (isRoll && ids.size() > 1 && drawn.cardId == card.id && drawn.slotIdx != request.slot)
    std::erase(ids, std::string(drawn.skill.OrEmpty().id));
  if (ids.empty() || (!isRoll && !std::ranges::count(ids, std::string(request.skillId)))) return Result::NoSuchSkill;
  const auto price =
      isRoll ? UnitSkills::RollCost(card, config) : config.skillCollection->settings.OrEmpty().skillBuyCost;
  if (!Pay(CurrencyId::SkillPoints, price, config, profile)) return Result::NotEnoughResources;

  auto skill = isRoll ? Roll(ids, HasNoSkills(profile), config) : MakeSkill(request.skillId, 1);
  const auto held = card.skillBySlot.Get(request.slot);
  // The level stays with the slot: a new skill over one of level 4 gets 4, and in an empty slot it
  // gets 1.
  skill.level = held ? held->level : 1;
  response.skill = skill;
  if (!isRoll || !held) {
    card.skillBySlot[request.slot] = skill;
    // One for another place is paid for as well, and can still be chosen.
    const auto& waiting = inventory.temporarySkill.OrEmpty();
    // The slot has just been filled, so a skill still waiting for it is dropped.
    if (waiting.cardId == card.id && waiting.slotIdx == request.slot) inventory.temporarySkill.Clear();
    return Result::Success;
  }
  // The inventory has one such place, so this replaces a skill that waits for another card or
  // slot.
  auto& waiting = inventory.temporarySkill.Set();  // until the player has chosen one of the two
  waiting.skill = skill;
  waiting.cardId = card.id;
  waiting.slotIdx = request.slot;
  return Result::Success;
}

BatchSkillUpgradeResponse::Result Upgrade(const BatchSkillUpgradeRequest& request, const Config& config,
                                          Profile& profile) {
  using Result = BatchSkillUpgradeResponse::Result;
  if (!profile.IsCardInInventory(request.cardId)) return Result::NoSuchCard;
  auto* const skill = profile.inventory->cards.At(request.cardId)->skillBySlot.Find(request.slotId);
  if (!skill || !*skill) return Result::NoSuchSkill;
  for (const auto action : request.upgradeActions) {
    const auto step = UnitSkills::Upgrade(**skill, action, config);
    if (step.result != Result::Success) return step.result;
    if (!Pay(CurrencyId::SkillPoints, step.cost, config, profile)) return Result::NotEnoughResources;
  }
  return Result::Success;
}

}  // namespace

void AddSkillAnswers(const Config& config, Answers& answers) {
  answers.On(calls::SetSkill, [&config](Player& player, const auto& request, auto& response) {
    return Set(request, config, player.profile, response);
  });
  answers.On(calls::BatchSkillUpgrade, [&config](Player& player, const auto& request, const auto&) {
    return Upgrade(request, config, player.profile);
  });
  answers.On(calls::ApplyTemporarySkill, [](Player& player, const auto&...) {
    using Result = ApplyTemporarySkillResponse::Result;
    auto& inventory = player.profile.inventory.Set();
    // Taken out before the checks, so it is gone even when they refuse it.
    const auto waiting = std::exchange(inventory.temporarySkill, {});
    if (!waiting.OrEmpty().skill || !inventory.IsCardInInventory(waiting->cardId)) return Result::NotAvailable;
    auto& skills = inventory.cards.At(waiting->cardId)->skillBySlot;
    const auto isElsewhere = [&](const auto& entry) {
      // The same skill in its own slot is no obstacle, as it is the one being replaced.
      return entry.first != waiting->slotIdx && entry.second.OrEmpty().id == waiting->skill->id;
    };
    if (std::ranges::any_of(skills, isElsewhere)) return Result::NotAvailable;  // A card has each skill once.
    auto& held = skills[waiting->slotIdx];
    auto taken = *waiting->skill;
    // Drawn at level 3 for a slot that has since reached 5, it goes in at 5.
    taken.level = std::max(taken.level, held.OrEmpty().level);  // which may have been paid for since
    held = taken;
    return Result::Success;
  });
}

}  // namespace game
