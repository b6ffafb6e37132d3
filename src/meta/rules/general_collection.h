// Generals, who rise by their shards, but never above the player's level in their nation.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string_view>

#include "meta/rules/messages.h"
#include "protomodel/cards/general.proto.h"
#include "protomodel/rpc/rpc.proto.h"

namespace game {

class GeneralCollection {
 public:
  using General = protomodel::cards::General;

  // An unknown general is logged.
  static std::optional<General> Create(std::string_view generalId, const Config& config);
  static std::shared_ptr<const protomodel::cards::GeneralCardConfig> GetGeneralConfig(std::string_view generalId,
                                                                                      const Config& config);
  static void AddShards(General& general, int count);

  // One step up. The caller charges its cost.
  struct UpgradeGeneralOpts {
    General& general;
    std::shared_ptr<const protomodel::cards::GeneralsSettings> generalSettings;
    int maxLevelByNation;
    int maxLevelTotal;  // for screens that show the remaining levels; it doesn't bound the step
  };
  static std::optional<UpgradeGeneralOpts> NewUpgradeGeneralOpts(General& general, const Profile& profile,
                                                                 const Config& config);
  static std::int64_t UpgradeGeneralCost(const UpgradeGeneralOpts& opts);
  static protomodel::rpc::BatchLevelUpGeneralResponse::Result UpgradeGeneral(const UpgradeGeneralOpts& opts);
};

}  // namespace game
