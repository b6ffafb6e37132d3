/*
 * Creates generals, adds shards to them and raises their level. For a step up,
 * NewUpgradeGeneralOpts gathers the settings and the level cap, UpgradeGeneralCost prices the step
 * and UpgradeGeneral takes it. The options refer to the general itself, so it has to outlive them.
 * The cost has to be read before the step, since afterwards it is that of the next level.
 */
#include "meta/rules/general_collection.h"

#include "meta/items/amounts.h"
#include "meta/rules/check.h"
#include "protomodel/config/config.h"
#include "protomodel/player/inventory/inventory.h"
#include "protomodel/player/profile.h"
#include "protomodel/progress/progress.proto.h"

namespace game {
namespace {

using protomodel::cards::General;
using protomodel::cards::GeneralCardConfig;
using UpgradeResult = protomodel::rpc::BatchLevelUpGeneralResponse::Result;

const LoggerOf<GeneralCollection> s_log;

}  // namespace

std::optional<General> GeneralCollection::Create(std::string_view generalId, const Config& config) {
  if (!GetGeneralConfig(generalId, config)) return std::nullopt;
  General general;
  general.id = generalId;
  general.level = 1;
  return general;
}

std::shared_ptr<const GeneralCardConfig> GeneralCollection::GetGeneralConfig(std::string_view generalId,
                                                                             const Config& config) {
  const auto& general = config.generalCards.Get(generalId);
  if (!general) s_log.Error("Unknown general ID: {0}", generalId);
  return general.Hold();
}

void GeneralCollection::AddShards(General& general, int count) { AddWrapping(general.shards, count); }

std::optional<GeneralCollection::UpgradeGeneralOpts> GeneralCollection::NewUpgradeGeneralOpts(General& general,
                                                                                              const Profile& profile,
                                                                                              const Config& config) {
  if (!Check::NotNull(config.generalsSettings)) return std::nullopt;
  const auto card = GetGeneralConfig(general.id, config);
  if (!card) return std::nullopt;
  // A nation without an entry counts as level 1, so a general of level 1 can't rise there yet.
  const auto* const nationLevel = profile.inventory.OrEmpty().progress.OrEmpty().levelByNation.Find(card->nation);
  return UpgradeGeneralOpts{general, config.generalsSettings.Hold(), nationLevel ? *nationLevel : 1,
                            static_cast<int>(config.generalsSettings->upCostByLevel.size())};
}

std::int64_t GeneralCollection::UpgradeGeneralCost(const UpgradeGeneralOpts& opts) {
  // The key is the level that is left: going from 3 to 4 costs the entry for 3.
  const auto* const cost = opts.generalSettings->upCostByLevel.Find(opts.general.level);
  if (!cost) s_log.Error("Level up cost for general level {0} not found", opts.general.level);
  return cost ? *cost : 0;
}

UpgradeResult GeneralCollection::UpgradeGeneral(const UpgradeGeneralOpts& opts) {
  // The cap can be reached but not passed: under a nation level of 5, a general at 4 rises to 5
  // and one at 5 is refused unchanged.
  if (opts.general.level >= opts.maxLevelByNation) {
    s_log.Error("Max level reached");
    return UpgradeResult::MaxLevelReached;
  }
  ++opts.general.level;
  return UpgradeResult::Success;
}

}  // namespace game
