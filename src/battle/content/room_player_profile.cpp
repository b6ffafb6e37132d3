/*
 * Fills a participant's battle profile from the player's own data, and checks profiles that come
 * from elsewhere. Fill takes the selected deck, lowers card levels to the configured limits and
 * turns card skills into records with hashed ids and fixed-point effects. IsPossible goes the
 * other way: it looks for configuration entries that could have led to the values in the record.
 * Both use MakeSkill, so a change to how skills are built changes what is accepted as well. The
 * deck is spread over parallel lists, where one index stands for one card.
 */
#include "battle/content/room_player_profile.h"

#include <unicode/ustring.h>

#include <algorithm>

#include "framework/feature_flags/feature_flags.h"
#include "framework/feature_flags/feature_names.h"
#include "framework/logging/log_manager.h"
#include "meta/rules/reached_steps.h"
#include "platform/core/enum_names.h"
#include "platform/core/fields.h"
#include "platform/core/id_hash.h"
#include "platform/lockstep/bit_stream.h"
#include "protomodel/cards/card.proto.h"
#include "protomodel/cards/deck.proto.h"
#include "protomodel/cards/general.proto.h"
#include "protomodel/config/config.h"
#include "protomodel/player/inventory/inventory.h"
#include "protomodel/player/profile.h"
#include "protomodel/skill/skill.proto.h"
#include "protomodel/subscription/subscription.proto.h"
#include "protomodel/unitskin/unitSkin.proto.h"

namespace game::battle {
namespace {

using lockstep::FP;
using protomodel::skill::BonusConfig;
using protomodel::skill::Skill;
using protomodel::skill::SkillConfigCollection;
using simulation::CardSkillDto;
using simulation::CardSkillTriggerType;
using simulation::EffectType;

const LoggerOf<RoomPlayerProfile> s_log;

// There is a slot for each effect of the bonus. Those of unknown types, and those that the skill lacks at its rarity or
// level, leave empty slots at the end. One that lacks all has none.
std::vector<simulation::Effect> MakeEffects(const BonusConfig& bonus, const Skill& skill) {
  std::vector<simulation::Effect> effects;
  for (const auto& [key, effect] : bonus.effectsByStatType) {
    const auto type = ParseEnum<EffectType>(effect->statType, true).value_or(EffectType::None);
    // A text that doesn't parse and one that names None are treated alike: logged and left out.
    if (type == EffectType::None) {
      s_log.Error("Can't parse the statType {0}", effect->statType);
      continue;
    }
    const auto& byLevel = effect->modifiersByRarity.Get(skill.rarity).OrEmpty().modifierByLevelThousandths;
    // Thousandths become raw fixed-point units: 1500 gives 1500 * FP(1).raw / 1000, which is one
    // and a half. Multiplying before dividing keeps the fraction.
    if (const auto* const thousandths = FindReached(byLevel, skill.level))
      effects.push_back({.value = FP::FromRaw(std::int64_t{*thousandths} * FP(1).raw / 1000), .type = type});
  }
  // Three effects of which one is unknown give two filled slots and an empty one. An empty list
  // must stay empty, because MakeSkill takes that as the sign to refuse the skill.
  if (!effects.empty()) effects.resize(bonus.effectsByStatType.size());
  return effects;
}

// Follows the ids from the skill to its configuration, content group, trigger and bonus, and stops
// at the first that fails, with an error in the log. CanHaveSkill calls this for its candidates
// too, so checking another player's profile can log the same errors.
std::optional<CardSkillDto> MakeSkill(const SkillConfigCollection& all, std::string_view cardId, const Skill& skill) {
  const auto refuse = [](const char* reason, const auto&... values) {
    s_log.Error(reason, values...);
    return std::nullopt;
  };
  const auto& config = all.skills.Get(skill.id);
  if (!config) return refuse("Can't find skill config by skill id {0}", skill.id);
  const auto& group = all.contentGroups.Get(config->contentGroupId);
  if (!group) return refuse("Can't find the content group by group id {0}", config->contentGroupId);
  // A skill fits only the units that its content group lists, whatever card it was put on.
  if (std::ranges::count(group->units, cardId) == 0)
    return refuse(
        "Unit {0} not presented in the content group for the skill {1}, but was attempt to add skill to card.", cardId,
        skill.id);
  const auto trigger = ParseEnum<CardSkillTriggerType>(config->triggerId, true).value_or(CardSkillTriggerType::None);
  if (trigger == CardSkillTriggerType::None) return refuse("Can't parse trigger by id {0}", config->triggerId);
  const auto& bonus = all.bonuses.Get(config->bonusId);
  if (!bonus) return refuse("Can't find bonus by id {0}", config->bonusId);
  auto effects = MakeEffects(*bonus, skill);
  if (effects.empty()) return refuse("For buff {0} was added 0 effects.", config->bonusId);
  // Only the hash of the id goes into the record, so CanHaveSkill has to hash the configured ids
  // to find the skill again.
  return CardSkillDto{IdHash(skill.id), FP(bonus->durationSec), trigger, std::move(effects)};
}

// Each once, as other players' clients want it. Two devices may have put one into two slots.
std::vector<CardSkillDto> MakeSkills(const SkillConfigCollection& all, const protomodel::cards::Card& card) {
  std::vector<CardSkillDto> skills;
  // Skills count as the same by IdHash alone. The first slot wins, and a later one is dropped even
  // if its rarity or level differs.
  for (const auto& [slot, skill] : card.skillBySlot)
    if (auto made = MakeSkill(all, card.id, skill.OrEmpty());
        made && std::ranges::count(skills, made->IdHash, &CardSkillDto::IdHash) == 0)
      skills.push_back(std::move(*made));
  return skills;
}

// As high as the configuration still lets cards rise, because other players' clients take none above that. Levels begin
// with 1, and the others with 0.
RoomPlayerProfile::CardData LevelsOf(const std::string& cardId, const protomodel::cards::Card& card,
                                     const protomodel::config::Config& config) {
  const auto rarity = config.cards.Get(cardId).OrEmpty().rarity;
  const auto& settings = config.cardsSettings.OrEmpty().byRarity.Get(rarity).OrEmpty();
  // A maxLevel of 0 means no limit here, while the other two limits apply even at 0. A card at
  // level 12 with sub-level 3 becomes 10 and 3 under limits of 10 and 5, but stays at 12 where
  // maxLevel is 0.
  return {cardId, settings.maxLevel > 0 ? std::min(card.level, settings.maxLevel) : card.level,
          std::min(card.subLevel, settings.subLevels),
          std::min(card.masteryLevel, config.common.OrEmpty().maxMasteryLevel)};
}

// The limit counts bytes, not characters: 43 characters of three bytes each make 129 and are too
// long.
bool IsShortText(const std::string& text) {
  constexpr std::size_t kLongest = 128;
  UErrorCode error = U_ZERO_ERROR;
  std::int32_t units = 0;
  // With no buffer, ICU only measures the text and reports an overflow for any that isn't empty.
  // That is why the result is compared with the one error for malformed UTF-8 and not tested for
  // success. The cut to kLongest bounds the work; it may split a character, but such a text is
  // refused for its size anyway.
  u_strFromUTF8(nullptr, 0, &units, text.data(), static_cast<std::int32_t>(std::min(text.size(), kLongest)), &error);
  return text.size() <= kLongest && error != U_INVALID_CHAR_FOUND;
}

bool AreShortTexts(const std::vector<std::string>& texts) { return std::ranges::all_of(texts, IsShortText); }

// Both ends of the ranges are allowed. Level 0 has to pass, because IsPossible puts it in place of
// a nation's level for buildings. Unlike LevelsOf, this refuses a card whose rarity has no
// settings.
bool CanHaveLevel(const protomodel::config::Config& config, const std::string& cardId, std::int32_t level,
                  std::int32_t subLevel) {
  const auto& card = config.cards.Get(cardId);
  if (!card) return false;
  const auto& settings = config.cardsSettings.OrEmpty().byRarity.Get(static_cast<std::int32_t>(card->rarity));
  return settings && level >= 0 && level <= settings->maxLevel && subLevel >= 0 && subLevel <= settings->subLevels;
}

// Wearing no skin is always possible; any other must be configured for this very card.
bool CanWear(const protomodel::config::Config& config, const std::string& cardId, const std::string& skinId) {
  return skinId.empty() || config.unitSkins.Get(skinId).OrEmpty().cardId == cardId;
}

// Whether the card's skill has these effects at some rarity and level.
bool CanHaveSkill(const SkillConfigCollection& all, const std::string& cardId, const CardSkillDto& skill) {
  // Comparing serialized bytes covers the duration, the trigger and the effects with their order
  // and empty slots in one step.
  const auto bytes = lockstep::ToBytes(skill);
  // A hash can't be turned back into an id, so each configured id is hashed until one matches.
  const auto known = std::ranges::find(all.skills, skill.IdHash, [](const auto& entry) { return IdHash(entry.first); });
  if (known == all.skills.end()) return false;
  for (const auto& [key, effect] : all.bonuses.Get(known->second->bonusId).OrEmpty().effectsByStatType)
    for (const auto& [rarity, levels] : effect->modifiersByRarity)
      for (const auto& [level, modifier] : levels->modifierByLevelThousandths) {
        // The candidates are the rarities and levels listed for any effect of the bonus, and each
        // is built with all the effects. If one effect lists levels 1 and 5 and another 1 and 3,
        // then 1, 3 and 5 are all tried.
        Skill candidate;
        candidate.id = known->first;
        candidate.rarity = rarity;
        candidate.level = level;
        if (const auto made = MakeSkill(all, cardId, candidate); made && lockstep::ToBytes(*made) == bytes) return true;
      }
  return false;
}

}  // namespace

void RoomPlayerProfile::Fill(const protomodel::player::Profile& profile, const protomodel::config::Config& config,
                             IFeatureFlags* featureFlags) {
  // Without a flag service, both features count as switched off.
  const auto isActive = [featureFlags](const char* flag) { return featureFlags && featureFlags->IsActive(flag); };
  const auto deck = profile.GetCurrentDeck();
  const auto& inventory = profile.inventory.OrEmpty();
  const auto& gameInfo = profile.gameInfo.OrEmpty();

  id = profile.Id();
  name = profile.Name();
  country = profile.info.OrEmpty().country;
  // Order matters from here on: the rating is read by this nation, the general's level by
  // generalId, and buildings may take buildingsLevel.
  nation = profile.SelectedNation();
  rating = profile.rating.Get(nation);
  iconId = profile.SelectedAvatar();
  frameId = profile.SelectedFrame();
  buildingsLevel = profile.SelectedNationLevel();
  // kNoSubscription is the lowest possible time, so SubscriptionActive needs no special case for
  // it.
  subscriptionEndTimeMilli = profile.subscription ? profile.subscription->endTime : kNoSubscription;
  subscriptionPrivateStatus = profile.clientInfo.OrEmpty().privateSubscriptionStatus;
  generalId = deck->generalCardId;
  // An error raised here leaves the profile half filled: the fields above are new, but the deck's
  // lists are still the old ones.
  generalLevel = inventory.generals.At(generalId)->level;
  // The stored streak counts only if the last PvP battle was won.
  winStreak = gameInfo.wonLastPVPBattle ? gameInfo.pvpStreak : 0;

  // AddCard appends, so without this a second Fill would add the deck to the previous one.
  ClearCards();
  const bool hasSkills = isActive(FeatureNames::enableUnitSkills);
  for (const auto& cardId : deck->cardIds) {
    const auto& card = *inventory.cards.At(cardId);
    // Other players' clients would refuse one that the configuration has no longer.
    AddCard(LevelsOf(cardId, card, config), CanWear(config, cardId, card.skin) ? card.skin : "",
            hasSkills ? MakeSkills(config.skillCollection.OrEmpty(), card) : std::vector<CardSkillDto>());
  }

  ClearBuildingCards();
  const bool haveOwnLevels = isActive(FeatureNames::featureBuildingCards);
  for (const auto& cardId : deck->buildingIds) {
    // With the feature off, the inventory isn't asked: each building gets the nation's level and
    // sub-level 0.
    const auto levels =
        haveOwnLevels ? LevelsOf(cardId, *inventory.cards.At(cardId), config) : CardData{cardId, buildingsLevel};
    AddBuildingCard(cardId, levels.Level, levels.SubLevel);
  }
}

// A further list for cards has to be added here, in ClearCards, in IsConsistent and in Visit, or
// the indices drift apart unnoticed.
void RoomPlayerProfile::AddCard(CardData card, std::string skin, std::vector<CardSkillDto> skills) {
  cards.push_back(std::move(card.Id));
  skins.push_back(std::move(skin));
  cardLevels.push_back(card.Level);
  cardSubLevels.push_back(card.SubLevel);
  cardMasteryLevels.push_back(card.MasteryLevel);
  cardSkills.push_back(std::move(skills));
}

void RoomPlayerProfile::AddBuildingCard(std::string cardId, std::int32_t level, std::int32_t subLevel) {
  buildingCards.push_back(std::move(cardId));
  buildingCardLevels.push_back(level);
  buildingCardSubLevels.push_back(subLevel);
}

void RoomPlayerProfile::ClearCards() {
  cards.clear();
  skins.clear();
  cardLevels.clear();
  cardSubLevels.clear();
  cardMasteryLevels.clear();
  cardSkills.clear();
}

void RoomPlayerProfile::ClearBuildingCards() {
  buildingCards.clear();
  buildingCardLevels.clear();
  buildingCardSubLevels.clear();
}

// The lists are read with a range check, so a record whose lists are too short raises an error
// here unless IsConsistent was asked first. An id that isn't in the deck gives nullopt.
std::optional<RoomPlayerProfile::CardData> RoomPlayerProfile::TryGetCardData(std::string_view cardId) const {
  for (std::size_t i = 0; i < cards.size(); ++i)
    if (cards[i] == cardId) return CardData{cards[i], cardLevels.at(i), cardSubLevels.at(i), cardMasteryLevels.at(i)};
  return std::nullopt;
}

bool RoomPlayerProfile::SubscriptionActive(const protomodel::player::Profile& viewer, std::int64_t nowMilli) const {
  // The viewer's own state comes from his current profile, not from this record, which may be
  // older. A subscription that ends at exactly nowMilli is over in both cases.
  if (viewer.Id() == id) return viewer.subscription && viewer.subscription->endTime > nowMilli;
  return !subscriptionPrivateStatus && nowMilli < subscriptionEndTimeMilli;
}

bool RoomPlayerProfile::IsConsistent() const {
  // Compares each further list with the first one, so a single odd length is enough to fail.
  const auto areAsLong = [](const auto& deck, const auto&... lists) { return ((lists.size() == deck.size()) && ...); };
  return areAsLong(cards, skins, cardLevels, cardSubLevels, cardMasteryLevels, cardSkills) &&
         areAsLong(buildingCards, buildingCardLevels, buildingCardSubLevels);
}

// The cheap checks come first. IsConsistent must precede the loops, which index the parallel lists
// without a range check, and the limit on the deck's size must precede the first loop, which
// counts duplicates by going through the deck again for each card.
bool RoomPlayerProfile::IsPossible(const protomodel::config::Config& config) const {
  for (const auto& text : {id, name, country, iconId, frameId, generalId})
    if (!IsShortText(text)) return false;
  if (!IsConsistent() || !AreShortTexts(cards) || !AreShortTexts(skins) || !AreShortTexts(buildingCards)) return false;
  // A nation that can't be chosen any more is still that of who has chosen it before.
  const auto isOfNation = [this](const auto& card) { return card.second->nation == nation; };
  // A nation is accepted if at least one configured card belongs to it.
  if (std::ranges::none_of(config.cards, isOfNation) || rating < 0 || winStreak < 0) return false;
  // Only the tutorial's battles replace these two, and nobody else joins those.
  if (constructionData || recruiterConfig || std::ssize(cards) > config.deckSettings.OrEmpty().maxCards) return false;
  for (std::size_t i = 0; i < cards.size(); ++i) {
    if (std::ranges::count(cards, cards[i]) > 1 || !CanHaveLevel(config, cards[i], cardLevels[i], cardSubLevels[i]) ||
        !CanWear(config, cards[i], skins[i]) || cardMasteryLevels[i] < 0 ||
        cardMasteryLevels[i] > config.common->maxMasteryLevel)
      return false;
    // MakeSkills never yields two skills with one hash, so a repeated one can't come from Fill.
    for (const auto& skill : cardSkills[i])
      if (std::ranges::count(cardSkills[i], skill.IdHash, &CardSkillDto::IdHash) > 1 ||
          !CanHaveSkill(config.skillCollection.OrEmpty(), cards[i], skill))
        return false;
  }
  // Without levels of their own, buildings have that of their nation, which may be higher.
  for (std::size_t i = 0; i < buildingCards.size(); ++i) {
    // Level 0 stands in for the nation's level to get past the upper limit. With buildingsLevel 20
    // and a maxLevel of 15, a building at 20 passes and one at 16 doesn't. The sub-level is
    // checked either way.
    const auto level = buildingCardLevels[i] == buildingsLevel ? 0 : buildingCardLevels[i];
    if (!CanHaveLevel(config, buildingCards[i], level, buildingCardSubLevels[i])) return false;
  }
  return true;
}

void RoomPlayerProfile::Visit(Fields& fields) {
  fields("id", id);
  fields("name", name);
  fields("country", country);
  fields("rating", rating);
  fields("nation", nation);
  fields("cards", cards);
  fields("skins", skins);
  fields("cardLevels", cardLevels);
  fields("cardSubLevels", cardSubLevels);
  fields("cardMasteryLevels", cardMasteryLevels);
  fields("cardSkills", cardSkills);
  fields("iconId", iconId);
  fields("frameId", frameId);
  fields("generalId", generalId);
  fields("generalLevel", generalLevel);
  fields("buildingsLevel", buildingsLevel);
  fields("teamIdx", teamIdx);
  fields("subscriptionEndTimeMilli", subscriptionEndTimeMilli);
  fields("subscriptionPrivateStatus", subscriptionPrivateStatus);
  fields("winStreak", winStreak);
  fields("buildingCards", buildingCards);
  fields("buildingCardLevels", buildingCardLevels);
  fields("buildingCardSubLevels", buildingCardSubLevels);
  fields("_constructionData", constructionData);
  fields("_recruiterConfig", recruiterConfig);
}

}  // namespace game::battle
