/*
 * Decides whether a player's record in an online battle is the one that his profile gives, and
 * makes that record for those who can't send it. Both ways go through MakeRecord, which computes a
 * record from the cached profile, the config and the battle mode. ReadPlayer compares the result
 * with what arrived and throws if they differ; RecordFor returns it as bytes. A seat with an empty
 * name belongs to a bot.
 */
#include "battle/online/peer_rules.h"

#include <algorithm>
#include <vector>

#include "battle/content/engine_db.h"
#include "battle/content/runtime_player_data_container.h"
#include "framework/feature_flags/feature_flags.h"
#include "framework/feature_flags/feature_names.h"
#include "framework/locators/global_services.h"
#include "meta/server/meta_server.h"
#include "platform/core/errors.h"
#include "platform/core/format.h"
#include "platform/lockstep/bit_stream.h"
#include "simulation/flow/battle_rules.h"

namespace game::online {
namespace {

using lockstep::FP;
using simulation::RuntimePlayer;

// Finds the factors, wherever they lie in a record.
class FactorList final : public Fields {
 public:
  std::vector<FP*> factors;

 private:
  void Field(const char*, void* value, const FieldType& type) override {
    // A factor is recognised by its conversion to text, which must be the very one of FP. Types
    // without such a conversion are ruled out first, since two nulls would match.
    if (type.toText && type.toText == FieldTypeOf<FP>().toText) factors.push_back(static_cast<FP*>(value));
    if (type.visit) type.visit(value, *this);
    // Elements are visited like fields, so factors in nested lists are found too. The order
    // depends on the structure alone, so the lists of two like records can be paired by index.
    if (type.kind == FieldKind::List)
      for (std::size_t i = 0; i < type.count(value); ++i) Field("", type.at(value, i), type.element());
  }
};

// The pointers lead into `player` and hold only while it lives and its lists keep their size.
std::vector<FP*> FactorsOf(RuntimePlayer& player) {
  FactorList list;
  player.Visit(list);
  return std::move(list.factors);
}

// Devices compute the factors in floating point, and may differ in the last digits.
bool IsEqual(RuntimePlayer record, RuntimePlayer expected) {
  // A thousandth of one, whatever the size of the factor: against 1.5, a value of 1.5005 passes
  // and 1.502 doesn't.
  constexpr std::int64_t kTolerance = FP(1).raw / 1000;
  const auto own = FactorsOf(record);
  const auto right = FactorsOf(expected);
  if (own.size() != right.size()) return false;
  for (std::size_t i = 0; i < own.size(); ++i) {
    // The tolerance is put on the expected side, since a difference of the two could overflow when
    // the received value is extreme.
    if (own[i]->raw < right[i]->raw - kTolerance || own[i]->raw > right[i]->raw + kTolerance) return false;
    *own[i] = *right[i];
  }
  // The factors within tolerance were set equal above, in copies, so the bytes now tell whether
  // everything else is exactly the same.
  return lockstep::ToBytes(record) == lockstep::ToBytes(expected);
}

class RulesOfProfiles final : public PeerRules {
 public:
  RulesOfProfiles(std::vector<std::string> players, std::shared_ptr<const battle::BattleProfileHolder> participants,
                  std::shared_ptr<const battle::IBattleModeProvider> mode)
      : PeerRules(dynamic_cast<const BattleRules&>(*battle::EngineDB::Rules())),
        _players(std::move(players)),
        _participants(std::move(participants)),
        _mode(std::move(mode)),
        _config(MetaServer::Config()),
        _hasUnitSkills(GlobalServices::Get<IFeatureFlags>()->IsActive(FeatureNames::enableUnitSkills)),
        _hasBuildingCards(GlobalServices::Get<IFeatureFlags>()->IsActive(FeatureNames::featureBuildingCards)) {}

  std::unique_ptr<lockstep::PlayerSetup> ReadPlayer(const lockstep::Frame& frame, lockstep::PlayerRef player,
                                                    std::span<const std::uint8_t> bytes) const override {
    // The general rules read the record first; what follows adds the comparison with the profile.
    auto setup = BattleRules::ReadPlayer(frame, player, bytes);
    const auto& record = dynamic_cast<const RuntimePlayer&>(*setup);
    const auto& sitter = _players.at(static_cast<std::size_t>(player.Index()));
    const bool isBot = sitter.empty();
    // A player must bear the id of his seat. A bot may have any id that belongs to no seat and to
    // no other record in the frame, so that one profile can't fight twice.
    const bool isHis = isBot ? !IsTaken(frame, player, record.id) : record.id == sitter;
    if (!isHis || !Follows(record, isBot))
      throw FormatException(Format("The record of player {0} isn't what his profile gives.", player.Index()));
    return setup;
  }

  // The bots have the profiles without a seat, in their order.
  std::vector<std::uint8_t> RecordFor(lockstep::PlayerRef player) const override {
    const auto sitter = _players.begin() + player.Index();
    // Counts the bots' seats before this one, which is how many profiles without a seat to pass
    // over. With seats a, empty, b, empty and profiles a, x, b, y, seat 1 gets x and seat 3 gets
    // y. The count goes down only at profiles without a seat.
    auto bots = std::count(_players.begin(), sitter, "");
    for (const auto& profile : _participants->CachedBattleProfiles())
      if (sitter->empty() ? std::ranges::count(_players, profile->id) == 0 && bots-- == 0 : profile->id == *sitter)
        return lockstep::ToBytes(MakeRecord(*profile, sitter->empty()));
    // No profile fits. RecordsOfAbsent sends nothing for an empty record.
    return {};
  }

 private:
  bool IsTaken(const lockstep::Frame& frame, lockstep::PlayerRef player, const std::string& id) const {
    if (std::ranges::count(_players, id) > 0) return true;
    for (std::int32_t i = 0; i < frame.PlayerCount(); ++i) {
      // The player's own seat is left out, so that his record isn't held against itself. Seats
      // without a record yet give null.
      const auto* const other = i == player.Index() ? nullptr : frame.PlayerData<RuntimePlayer>(lockstep::PlayerRef(i));
      if (other && other->id == id) return true;
    }
    return false;
  }

  bool Follows(const RuntimePlayer& record, bool isBot) const {
    const auto& profiles = _participants->CachedBattleProfiles();
    const auto profile = std::ranges::find(profiles, record.id, &battle::IBattleProfileData::id);
    // An id without a cached profile is refused before anything is computed.
    return profile != profiles.end() && IsEqual(record, MakeRecord(**profile, isBot));
  }

  RuntimePlayer MakeRecord(const battle::IBattleProfileData& profile, bool isBot) const {
    const battle::RuntimePlayerContext context{
        battle::EngineDB::Assets(), *_config, *_mode->BattleModeConfig, {}, _hasUnitSkills, _hasBuildingCards};
    return battle::RuntimePlayerDataContainer::Of(context.assets).CreateRuntimePlayer(profile, isBot, context);
  }

  const std::vector<std::string> _players;
  const std::shared_ptr<const battle::BattleProfileHolder> _participants;
  const std::shared_ptr<const battle::IBattleModeProvider> _mode;
  const std::shared_ptr<protomodel::config::Config> _config;
  // Read once when the rules are made, so that a flag that changes during the battle doesn't
  // change what counts as a right record.
  const bool _hasUnitSkills;
  const bool _hasBuildingCards;
};

}  // namespace

// The index in `players` is the player's index in the battle, and an empty string marks a bot.
std::shared_ptr<const PeerRules> MakePeerRules(std::vector<std::string> players,
                                               std::shared_ptr<const battle::BattleProfileHolder> participants,
                                               std::shared_ptr<const battle::IBattleModeProvider> mode) {
  return std::make_shared<RulesOfProfiles>(std::move(players), std::move(participants), std::move(mode));
}

}  // namespace game::online
