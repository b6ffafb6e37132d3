// Look-ups of growth funds in the configuration.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>

namespace protomodel::cards {
enum class Nation : std::int32_t;
}
namespace protomodel::config {
struct Config;
}
namespace protomodel::growthfund {
struct GrowthFundConfig;
}

namespace game {

class GrowthFundRewardExt {
 public:
  // The key of a fund's reward, as a number: the first is 10, the next 20.
  static int GetRewardKeyFromIndex(int index) { return (index + 1) * 10; }

  // A nation's fund is called like the nation; without a nation it is the fund of the USA.
  static std::string ToGrowthFundId(protomodel::cards::Nation nation);
  static std::optional<protomodel::cards::Nation> TryGetNationFromFundId(std::string_view fundId);

  // The first fund that is for players of the nation; null when there is none.
  static std::shared_ptr<const protomodel::growthfund::GrowthFundConfig> GetNationConfig(
      protomodel::cards::Nation nation, const protomodel::config::Config& config);
};

}  // namespace game
