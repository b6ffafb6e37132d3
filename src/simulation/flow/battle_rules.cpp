/*
 * Gives the engine the battle's types and limits, and turns the bytes of setup and player records
 * into checked objects. Each record is read in full first and then tested. A value out of range
 * throws a FormatException, so the caller gets either a record that passed the checks or none.
 */
#include "simulation/flow/battle_rules.h"

#include "platform/core/errors.h"
#include "platform/core/format.h"
#include "platform/lockstep/bit_stream.h"
#include "simulation/flow/avatars.h"
#include "simulation/flow/globals.h"
#include "simulation/flow/players.h"
#include "simulation/model/registry.h"
#include "simulation/model/runtime_config.h"
#include "simulation/model/runtime_player.h"

namespace game::simulation {
namespace {

template <class Record>
std::unique_ptr<Record> Read(std::span<const std::uint8_t> bytes) {
  // Tested before parsing, so that an overlong record costs no work.
  if (bytes.size() > kMostRecordBytes) throw FormatException("The record is too long.");
  auto record = std::make_unique<Record>();
  FromBytes(bytes, *record);
  return record;
}

// Systems look things up by these enumerations.
void RequireKnownSkills(std::span<const RuntimePlayerCard> cards) {
  for (const auto& card : cards)
    for (const auto& skill : card.skills) {
      // The bounds are the highest values accepted here. An enumerator added after
      // WhileRetreating, SwitchDeployment or Player is refused until its bound is moved.
      bool isKnown = skill.TriggerType <= CardSkillTriggerType::WhileRetreating;
      for (const auto& effect : skill.Effects)
        isKnown = isKnown && effect.type <= EffectType::SwitchDeployment && effect.targetType <= TargetType::Player;
      if (!isKnown) throw FormatException(Format("A card has the unknown skill {0}.", skill.IdHash));
    }
}

}  // namespace

std::shared_ptr<AssetDatabase> MakeAssetDatabase() {
  auto assets = std::make_shared<AssetDatabase>();
  AddAssetTypes(*assets, std::make_shared<PrototypeStore>(MakeComponentTypes()));
  return assets;
}

BattleRules::BattleRules(std::shared_ptr<const AssetDatabase> database) {
  components = MakeComponentTypes();
  events = MakeEventTypes();
  commands = MakeCommandTypes();
  assets = std::move(database);
  // This limits the whole battle, not one team. Globals::playerAvatarRefs has the same size, so
  // the index of each player fits into it.
  mostPlayers = kMostTeamPlayers;
  SetGlobals<Globals>();
}

std::unique_ptr<BattleSetup> BattleRules::ReadSetup(std::span<const std::uint8_t> bytes) const {
  auto config = Read<RuntimeConfig>(bytes);
  // Globals::teams has room for kMostTeams, so a higher count would have no place there.
  if (config->teamCount < 1 || config->teamCount > kMostTeams)
    throw FormatException(Format("A battle can't have {0} teams.", config->teamCount));
  return config;
}

// Players may send their record again, for example when they come back; but they can't change sides.
std::unique_ptr<PlayerSetup> BattleRules::ReadPlayer(const Frame& frame, PlayerRef player,
                                                     std::span<const std::uint8_t> bytes) const {
  auto data = Read<RuntimePlayer>(bytes);
  // Teams count from 1, as 0 marks no team. In a battle of two teams, 1 and 2 pass while 0 and 3
  // throw.
  if (data->team < 1 || data->team > frame.Setup<RuntimeConfig>().teamCount)
    throw FormatException(Format("There is no team {0}.", data->team));
  RequireKnownSkills(data->cards);
  RequireKnownSkills(data->buildingCards);
  // With the first record there is no avatar yet, team is null and either side may be chosen. From
  // then on the avatar's TeamComponent fixes it.
  const auto* const team = frame.Get<TeamComponent>(TryGetPlayerAvatarRef(frame, player));
  if (team && team->index != data->team) throw FormatException("A player can't change the team.");
  return data;
}

}  // namespace game::simulation
