/*
 * Turns a card and its skills into one view model for each slot. PrepareModels takes the number of
 * slots from the settings of the card's rarity, and fills each model through ShowEmpty or
 * ShowSkill. It raises Changed once all of them are filled, so a view that looks at a neighbouring
 * slot finds it up to date too. UpdateUpgradeAvailabilityModels is the short way for when just the
 * points have changed. Whether the player has seen an open slot is kept in the player prefs,
 * outside the models.
 */
#include "features/skills/skill_models.h"

#include <algorithm>

#include "features/skills/skill_events.h"
#include "features/skills/skill_texts.h"
#include "framework/logging/log_manager.h"
#include "framework/storage/player_prefs_wrap.h"
#include "meta/rules/card_collection.h"
#include "meta/rules/reached_steps.h"
#include "meta/server/meta_server.h"
#include "platform/localisation/localisation.h"
#include "platform/storage/player_keys.h"
#include "protomodel/player/inventory/inventory.h"

namespace game::skills {
namespace {

const LoggerOf<UnitSkillViewModelKeeper> s_log;

// Only the existence of the key counts, and its value is never read. Slot 2 of card "a" has the
// name SkillSlot_a_2, so a change of this format would make seen slots new again.
PlayerPrefsWrapInt SeenMark(std::string_view cardId, int idx) {
  return {KeyOfPlayer(Format("SkillSlot_{0}_{1}", cardId, idx)), 0, nullptr, true};
}

using SlotsByLevel = decltype(protomodel::cards::CardsSettings::Settings::skillsByLevel);

// How many slots open with the card's level; null when the card has no such settings.
const SlotsByLevel* FindSlots(const Config& config, const Card& card) {
  const auto& cardConfig = config.cards.Get(card.id);
  if (!cardConfig) {
    s_log.Error("Unable to find config for card [{0}]", card.id);
    return nullptr;
  }
  if (CardCollection::IsBuilding(*cardConfig)) return nullptr;  // no skill fits them
  const auto& settings = config.cardsSettings.OrEmpty().byRarity.Get(cardConfig->rarity);
  if (!settings) {
    s_log.Error("Card settings for rarity [{0}] not found", cardConfig->rarity);
    return nullptr;
  }
  // PrepareModels dereferences this same lookup without a check, so settings that fail it must not
  // get through.
  if (!FindReached(settings->skillsByLevel, settings->maxLevel)) {
    s_log.Error("Card settings for rarity [{0}] misconfigured. Max level has no skill count", cardConfig->rarity);
    return nullptr;
  }
  return &settings->skillsByLevel;
}

// Gives the lowest level above the card's whose count reaches the slot, in whatever order the
// steps come. With the steps 1:1, 5:2 and 9:3, a card of level 3 and idx 2, level 5 opens just two
// slots, so the answer is 9. Zero means that no step has been found.
int UnlockLevel(const SlotsByLevel& slotsByLevel, int cardLevel, int idx) {
  int unlockLevel = 0;
  for (const auto& [level, count] : slotsByLevel)
    if (level > cardLevel && count > idx && (unlockLevel == 0 || level < unlockLevel)) unlockLevel = level;
  return unlockLevel;
}

// The model may have shown a skill before. Its name, texts, level and costs stay as they were, so
// State has to be read before them.
void ShowEmpty(UnitSkillViewModel& model, const SlotsByLevel& slotsByLevel, const Card& card) {
  const auto* const open = FindReached(slotsByLevel, card.level);
  if (!open)
    s_log.Error("SkillCount for level [{0}] not found for rarity [{1}]", card.level,
                MetaServer::Config()->cards.At(card.id)->rarity);
  // Without a count for the card's level, the slot counts as locked.
  const bool isOpen = open && model.Idx < *open;
  model.Id.clear();
  model.State = isOpen ? UnitSkillViewState::NotSet : UnitSkillViewState::Locked;
  model.UpgradeAvailability = {};
  model.IsNew = isOpen && UnitSkillNewSlotCache::IsNewSlot(card.id, model.Idx);
  model.UnlocksAtUnitLevel = isOpen ? 0 : UnlockLevel(slotsByLevel, card.level, model.Idx);
  // PrepareModels has just set this action for every slot; a locked one must not lead to the offer
  // of skills.
  if (!isOpen) model.GoToAvailableSkillsWithScroll = nullptr;
}

// The order matters: Id, Rarity and Level have to be set before the trigger icon, ShowUpgrades and
// ShowDescription, which work from them.
void ShowSkill(UnitSkillViewModel& model, const Skill& skill, std::int64_t skillPoints) {
  const auto config = MetaServer::Config();
  const auto content = FindSkill(*config, skill.id);
  model.IsNew = false;
  model.UnlocksAtUnitLevel = 0;
  // A skill that the configuration no longer has leaves its slot looking empty, though the profile
  // still holds it.
  model.State = content ? UnitSkillViewState::Set : UnitSkillViewState::NotSet;
  model.UpgradeAvailability = {};
  if (!content) return;  // A release has taken it away.
  model.Id = skill.id;
  model.Name = Translate(content.skill->localizationTitle);
  model.IconAddress = content.skill->icon;
  model.Rarity = static_cast<Rarity>(skill.rarity);
  model.Level = skill.level;
  model.TriggerIconAddress = TriggerIconAddress(*config, *content.skill, model.Rarity, model.Level);
  ShowUpgrades(model, skillPoints);
  ShowDescription(model, false);
}

}  // namespace

bool UnitSkillNewSlotCache::IsNewSlot(std::string_view cardId, int idx) { return !SeenMark(cardId, idx).Exists(); }
void UnitSkillNewSlotCache::RemoveNewMark(std::string_view cardId, int idx) { SeenMark(cardId, idx).SetValue(1); }

// Reads Level and Rarity from the model, so set these first. It doesn't raise Changed; that is
// left to the caller.
void ShowUpgrades(UnitSkillViewModel& model, std::int64_t skillPoints) {
  const auto config = MetaServer::Config();
  const auto upgrades = GetUpgradeParameters(skillPoints, *config, model.Level, model.Rarity);
  model.MaxLevel = MaxLevelOf(*config, model.Rarity);
  model.UpgradeAvailability = upgrades.availability;
  model.LevelUpgradeCost = upgrades.levelCost;
  model.RarityUpgradeCost = upgrades.rarityCost;
}

// Keeps the old description when the skill can't be found. At level 5 of 5 the gain is dropped
// even if withDelta is set.
void ShowDescription(UnitSkillViewModel& model, bool withDelta) {
  if (const auto content = FindSkill(*MetaServer::Config(), model.Id))
    model.Description =
        GetDescription(model.CardId, model.Rarity, model.Level, withDelta && model.Level < model.MaxLevel, content);
}

// True says just that the player has the card. A building, for one, still ends up without models.
bool UnitSkillViewModelKeeper::TryUpdateSkillViewModels(const std::string& cardId) {
  const auto profile = MetaServer::Profile();
  const auto card = profile->inventory.OrEmpty().cards.Get(cardId).Hold();
  if (card) PrepareModels(*card, card->skillBySlot, profile->GetCurrencyAmount(SkillCurrency));
  return card != nullptr;
}

void UnitSkillViewModelKeeper::PrepareModels(const Card& card, const SkillsBySlot& skillsBySlot,
                                             std::int64_t skillPoints) {
  const auto config = MetaServer::Config();
  // Views may still hold the models of the former card, so these are let go instead of being
  // refilled with another card's skills.
  if (!_card || _card->id != card.id) _models.clear();
  // The copy keeps the card's own skillBySlot, which may differ from the skillsBySlot that the
  // models show.
  _card = std::make_shared<Card>(card);
  const auto* const slotsByLevel = FindSlots(*config, card);
  // The card stays the initialized one even when it has no slots to show.
  if (!slotsByLevel) return _models.clear();

  const auto settings = config->cardsSettings->byRarity.Get(config->cards.At(card.id)->rarity).Hold();
  // Counts the slots of the highest level and not of the card's own, so that locked ones are shown
  // as well. A count of 12 becomes 10, and a negative one becomes 0 before the cast to an unsigned
  // size.
  const int count = std::clamp(*FindReached(*slotsByLevel, settings->maxLevel), 0, SkillsCount);
  const bool isTutorial =
      SkillTutorialProvider::CanStartTutorial() && SkillTutorialProvider::IsCardEligibleForTutorial(card);
  // New places hold null until the loop fills them, while models that were there before keep their
  // identity for the views.
  _models.resize(static_cast<std::size_t>(count));
  for (int i = 0; i < count; ++i) {
    auto& model = _models[static_cast<std::size_t>(i)];
    if (!model) model = New<UnitSkillViewModel>();
    model->Idx = i;
    model->CardId = card.id;
    model->RunTutorialOnElement = isTutorial && i == 0;
    model->GoToAvailableSkillsWithScroll = _goToAvailableSkills;
    const auto& skill = skillsBySlot.Get(i).OrEmpty();
    if (skill.id.empty())
      ShowEmpty(*model, *slotsByLevel, card);
    else
      ShowSkill(*model, skill, skillPoints);
  }
  // Goes through a copy, because a handler may call back into the keeper and change _models during
  // the loop.
  for (const auto& model : SkillModels(_models)) model->Changed.Raise();
}

void UnitSkillViewModelKeeper::UpdateUpgradeAvailabilityModels(std::int64_t skillPoints) {
  for (const auto& model : SkillModels(_models)) {
    // Other slots have no skill to upgrade, and their flags were cleared when they were filled.
    if (model->State != UnitSkillViewState::Set) continue;
    ShowUpgrades(*model, skillPoints);
    model->Changed.Raise();
  }
}

// Expects a source below MaxSkillRarity, as the rarity is raised by one without a check. The
// costs, the flags and the trigger icon remain those of the source. The keeper doesn't store the
// result, so later updates don't reach it.
SkillModel UnitSkillViewModelKeeper::GetModelForNextRarity(const UnitSkillViewModel& source) {
  const auto next = New<UnitSkillViewModel>();
  next->Idx = source.Idx;
  next->CardId = source.CardId;
  next->State = source.State;
  next->Id = source.Id;
  next->Name = source.Name;
  next->IconAddress = source.IconAddress;
  next->TriggerIconAddress = source.TriggerIconAddress;
  next->Rarity = static_cast<Rarity>(static_cast<int>(source.Rarity) + 1);
  next->Level = source.Level;
  next->MaxLevel = MaxLevelOf(*MetaServer::Config(), next->Rarity);
  next->UpgradeAvailability = source.UpgradeAvailability;
  next->LevelUpgradeCost = source.LevelUpgradeCost;
  next->RarityUpgradeCost = source.RarityUpgradeCost;
  next->Description = source.Description;
  // Comes last because it reads the new rarity. If the skill can't be found, the copied
  // description stays.
  ShowDescription(*next, false);
  return next;
}

}  // namespace game::skills
