#include "tools/battle/collection.h"

#include <algorithm>
#include <set>

#include "battle/content/runtime_config_container.h"
#include "battle/content/runtime_player_data_container.h"
#include "meta/rules/card_collection.h"
#include "platform/core/errors.h"
#include "platform/core/format.h"
#include "platform/core/text.h"
#include "platform/storage/files.h"
#include "protomodel/cards/general.proto.h"
#include "protomodel/config/config.h"
#include "protomodel/runtime/json.h"

namespace game::simulation {
namespace {

using protomodel::config::Config;

std::shared_ptr<Config> LoadConfig(const std::filesystem::path& folder) {
  auto config = std::make_shared<Config>();
  for (const auto* const file : {"cards.json", "generals.json", "leagues.json"})
    protomodel::Merge(protomodel::Serialize(protomodel::FromJson<Config>(ReadFile(folder / file))), *config);
  for (auto& [id, card] : config->cards) card->id = id;
  for (auto& [id, general] : config->generalCards) general->id = id;
  return config;
}

}  // namespace

Collection::Collection(const std::filesystem::path& content) : _config(LoadConfig(content / "backend")) {}

std::vector<std::string> Collection::Nations() const {
  std::set<std::string> nations;
  for (const auto& [id, general] : _config->generalCards) nations.insert(id.substr(0, id.find('_')));
  return {nations.begin(), nations.end()};
}

std::vector<std::string> Collection::GeneralsOf(std::string_view nation) const {
  std::vector<std::string> ids;
  for (const auto& [id, general] : _config->generalCards)
    if (id.starts_with(nation)) ids.push_back(id);
  std::ranges::sort(ids);
  return ids;
}

RuntimePlayer Collection::MakePlayer(const AssetDatabase& assets, const std::string& general, std::uint8_t team,
                                     bool isBot) const {
  const auto& card = _config->generalCards.Get(general);
  if (!card) throw KeyNotFoundException(Format("There is no \"{0}\", only {1}.", general, Join(GeneralsOf(""), ", ")));

  battle::RoomPlayerProfile profile{
      .id = general, .name = general, .nation = card->nation, .generalId = general, .generalLevel = 1, .teamIdx = team};
  for (const auto& [id, own] : _config->cards) {
    if (own->nation != card->nation) continue;
    if (CardCollection::IsBuilding(*own))
      profile.AddBuildingCard(id, 1, 0);
    else
      profile.AddCard({.Id = id, .Level = 1});
  }
  const auto& modes = battle::RuntimeConfigContainerAsset::Of(assets).battleModeConfigContainer;
  return battle::RuntimePlayerDataContainer::Of(assets).CreateRuntimePlayer(
      profile, isBot, {assets, *_config, *modes.GetConfig(battle::BattleMode::PvpMode1X1)});
}

}  // namespace game::simulation
