/*
 * Picks the construction, tier and recruiter assets for a nation, and for the first battles the
 * tutorial's own. The two flags of the completed tutorial battles are checked in order: while the
 * first is unset, the second has no say. Tier data and recruiter configurations share one search
 * with a fallback to the first entry, while construction data has its own search and a separate
 * default. The Visit methods list the fields under the names that the data uses.
 */
#include "battle/content/nation_containers.h"

#include <algorithm>

#include "battle/content/battle_content.h"
#include "framework/logging/log_manager.h"
#include "platform/core/errors.h"
#include "platform/core/fields.h"
#include "protomodel/cards/nation_name.h"

namespace game::battle {
namespace {

using lockstep::AssetRef;

template <class Container, class Entry>
const Entry& FindLastOrDefault(const std::vector<Entry>& entries, Nation nation, Nation Entry::* key) {
  // The search runs from the back, which is what makes the last of several entries win.
  const auto found = std::ranges::find(entries.rbegin(), entries.rend(), nation, key);
  if (found != entries.rend()) return *found;
  // This is logged before the check for an empty list, so a container without entries both logs
  // and throws.
  LoggerOf<Container>().Error("There is no entry for the nation {0}", NationName(nation));
  if (entries.empty()) throw KeyNotFoundException("No nation has an entry.");
  return entries.front();
}

}  // namespace

AssetRef<simulation::ConstructionData> ConstructionDataInfo::Get(ConstructionDataType type) const {
  switch (type) {
    case ConstructionDataType::Default: return constructionData;
    case ConstructionDataType::Tutorial: return tutorialConstructionData;
    case ConstructionDataType::TutorialBot: return tutorialBotConstructionData;
    case ConstructionDataType::SoftTutorial: return softTutorialConstructionData;
  }
  // Reached only by a value outside the four enumerators, such as one cast from a number.
  throw ArgumentOutOfRangeException("type");
}

// The result points into _datas, so it holds only as long as that list isn't changed.
const ConstructionDataInfo* ConstructionDataContainer::Get(Nation nation) const {
  const auto found = std::ranges::find(_datas, nation, &ConstructionDataInfo::nation);
  return found == _datas.end() ? nullptr : &*found;
}

AssetRef<simulation::ConstructionData> ConstructionDataContainer::Get(Nation nation, bool isBot,
                                                                      TutorialBattles completed) const {
  using enum ConstructionDataType;
  const auto* const info = Get(nation);
  if (!info) {
    LoggerOf<ConstructionDataContainer>().Error("No construction preset found for nation {0}", NationName(nation));
    // The default is returned before the tutorial flags are looked at, so it also stands in for
    // the tutorial's presets.
    return _defaultConstructionData;
  }
  // Only here does isBot matter. With the first battle done and the second not, bot and player
  // both get SoftTutorial; with both done, both get Default.
  if (!completed.first) return info->Get(isBot ? TutorialBot : Tutorial);
  return info->Get(completed.second ? Default : SoftTutorial);
}

AssetRef<simulation::TierData> TierDataContainer::GetTierDataRef(Nation nation) const {
  return FindLastOrDefault<TierDataContainer>(_entries, nation, &NationEntry::playerNation).tierDataRef;
}

const RecruiterConfigContainer& RecruiterConfigContainer::Of(const lockstep::AssetDatabase& assets) {
  return FindSettings<RecruiterConfigContainer>(assets, "RecruiterConfigContainer");
}

AssetRef<simulation::RecruiterConfig> RecruiterConfigContainer::GetRecruiterConfigRef(Nation nation, bool isBot,
                                                                                      TutorialBattles completed) const {
  // During the first battle the nation isn't looked up at all, so one without an entry logs no
  // error.
  if (!completed.first) return isBot ? _tutorialBotRecruiterConfigRef : _tutorialRecruiterConfigRef;
  // Only the bot has a special configuration for the second battle; the player already gets that
  // of the nation.
  if (isBot && !completed.second) return _softTutorialBotRecruiterConfigRef;
  return FindLastOrDefault<RecruiterConfigContainer>(_entries, nation, &Entry::nation).recruiterConfigRef;
}

void ConstructionDataInfo::Visit(Fields& fields) {
  fields("nation", nation);
  fields("constructionData", constructionData);
  fields("tutorialConstructionData", tutorialConstructionData);
  fields("tutorialBotConstructionData", tutorialBotConstructionData);
  fields("softTutorialConstructionData", softTutorialConstructionData);
}

void ConstructionDataContainer::Visit(Fields& fields) {
  fields("_datas", _datas);
  fields("_defaultConstructionData", _defaultConstructionData);
}

void TierDataContainer::NationEntry::Visit(Fields& fields) {
  fields("playerNation", playerNation);
  fields("tierDataRef", tierDataRef);
}

void TierDataContainer::Visit(Fields& fields) { fields("_entries", _entries); }

void RecruiterConfigContainer::Entry::Visit(Fields& fields) {
  fields("nation", nation);
  fields("recruiterConfigRef", recruiterConfigRef);
}

void RecruiterConfigContainer::Visit(Fields& fields) {
  fields("_entries", _entries);
  fields("_tutorialRecruiterConfigRef", _tutorialRecruiterConfigRef);
  fields("_tutorialBotRecruiterConfigRef", _tutorialBotRecruiterConfigRef);
  fields("_softTutorialBotRecruiterConfigRef", _softTutorialBotRecruiterConfigRef);
}

}  // namespace game::battle
