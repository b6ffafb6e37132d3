/*
 * Builds the configuration and the players with which a battle starts. BattleSettings is an asset
 * with the values shared by all maps and tables by map and nation name, while Collection holds
 * cards and generals read from JSON. MakeConfig lays one map and a seed over the shared config.
 * MakePlayer joins a nation's settings with a general's skills and the nation's cards.
 */
#include "battle/content/battle_settings.h"

#include <algorithm>

#include "platform/core/errors.h"
#include "platform/core/fields.h"
#include "platform/core/format.h"
#include "platform/core/id_hash.h"
#include "platform/core/json.h"
#include "platform/storage/files.h"
#include "simulation/squads/recruit_config.h"

namespace game::simulation {
namespace {

constexpr std::string_view kSettings = "Battle/Settings";

// Returns a reference into the map, which must therefore outlive the result. A miss names the
// known keys: with a and b in the map, the message ends in "only a, b."
template <class T>
const T& Require(const std::map<std::string, T>& all, std::string_view name) {
  const auto found = all.find(std::string(name));
  if (found != all.end()) return found->second;
  std::string known;
  for (const auto& [key, value] : all) known += (known.empty() ? "" : ", ") + key;
  throw KeyNotFoundException(Format("There is no \"{0}\", only {1}.", name, known));
}

}  // namespace

const BattleSettings& BattleSettings::Of(const AssetDatabase& assets) {
  const auto* const settings = assets.Find<BattleSettings>(kSettings);
  // A missing asset ends in an exception here, so callers get a reference that needs no check.
  if (!settings) throw KeyNotFoundException(Format("There is no \"{0}\".", kSettings));
  return *settings;
}

const BattleSettings::MapInfo& BattleSettings::FindMap(std::string_view name) const { return Require(maps, name); }

RuntimeConfig BattleSettings::MakeConfig(std::string_view map, std::int32_t seed) const {
  const auto& info = FindMap(map);
  // The shared config is copied first, so the seed, map and packages of one battle do not leak
  // into the asset and the next battle.
  auto own = config;
  own.Seed = seed;
  own.Map = info.map;
  own.resourcePackagePointsManagerConfigRef = info.packages;
  return own;
}

Collection::Collection(const std::filesystem::path& content) {
  // Both files are read into this same object, one after the other.
  for (const auto* const file : {"backend/cards.json", "backend/generals.json"})
    FromJson(ReadFile(content / file), this, FieldTypeOf<Collection>());
}

std::vector<std::string> Collection::GeneralsOf(std::string_view nation) const {
  std::vector<std::string> ids;
  // A general belongs to a nation when his id starts with its name, so no nation's name may begin
  // another's. The ids come in the map's sorted order, and an unknown nation gives an empty list,
  // where MakePlayer raises an exception.
  for (const auto& [id, general] : _generals)
    if (id.starts_with(nation)) ids.push_back(id);
  return ids;
}

RuntimePlayer Collection::MakePlayer(const AssetDatabase& assets, std::string_view nation, std::string_view general,
                                     std::uint8_t team) const {
  const auto& settings = BattleSettings::Of(assets);
  const auto& own = Require(settings.nations, nation);
  RuntimePlayer player;
  player.id = player.name = general;
  player.nation = own.number;
  player.team = team;
  player.constructionData = own.construction;
  player.recruiterConfig = own.recruiter;
  player.defaultSquadIdHash = own.firstSquad;
  player.tierData = settings.tiers;
  player.battlePointsData = settings.battlePoints;
  player.buildingsModifiers.modifier = 1;

  // These names bind by position and rely on GeneralCard declaring skillIds before
  // passiveSkillsIds; swapping the fields there would swap the skills here.
  const auto& [skills, passiveSkills] = Require(_generals, general);
  player.general.idHash = IdHash(general);
  player.general.level = 1;
  // The shorter list sets the count, here and for the passive skills. With three skills and two
  // slots the third skill is dropped; with one skill the second slot keeps its default.
  for (std::size_t i = 0; i < std::min(skills.size(), player.general.skillIds.size()); ++i)
    player.general.skillIds[i] = IdHash(skills[i]);
  for (std::size_t i = 0; i < std::min(passiveSkills.size(), player.general.passiveSkills.size()); ++i)
    player.general.passiveSkills[i].idHashcode = IdHash(passiveSkills[i]);

  for (const auto& [id, card] : _cards) {
    if (!id.starts_with(nation)) continue;
    const auto hash = IdHash(id);
    // The card's idModifierHash equals the idHashcode of the modifiers appended below, which ties
    // the two together. Both must come from the same hash.
    player.cards.push_back({.idHash = hash, .idModifierHash = hash, .level = 1});
    auto& modifiers = player.modifiers.emplace_back(MetaModifiers::Default());
    modifiers.idHashcode = hash;
    modifiers.tags = static_cast<EntityTag>(card.allTags);
  }
  return player;
}

void BattleSettings::MapInfo::Visit(Fields& fields) {
  fields("map", map);
  fields("packages", packages);
  fields("players", players);
}

void BattleSettings::Nation::Visit(Fields& fields) {
  fields("number", number);
  fields("firstSquad", firstSquad);
  fields("recruiter", recruiter);
  fields("construction", construction);
}

void BattleSettings::Visit(Fields& fields) {
  fields("config", config);
  fields("tiers", tiers);
  fields("battlePoints", battlePoints);
  fields("maps", maps);
  fields("nations", nations);
}

void Collection::Card::Visit(Fields& fields) { fields("allTags", allTags); }

void Collection::GeneralCard::Visit(Fields& fields) {
  fields("skillIds", skillIds);
  fields("passiveSkillsIds", passiveSkillsIds);
}

void Collection::Visit(Fields& fields) {
  fields("cards", _cards);
  fields("generalCards", _generals);
}

}  // namespace game::simulation
