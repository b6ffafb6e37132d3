/*
 * Merges the backend's JSON tables into one config and builds made-up players out of it. The
 * config is loaded in the constructor and only read afterwards. MakePlayer looks up a general's
 * card, lets MakeProfile fill an inventory and one deck with the nation's cards, has TrimDeck cut
 * that deck down if a bot prototype is given, and converts the result into a room profile and then
 * a runtime player.
 */
#include "tools/battle/collection.h"

#include <algorithm>
#include <set>
#include <utility>

#include "battle/content/bot_build_orders.h"
#include "battle/content/runtime_config_container.h"
#include "battle/content/runtime_player_data_container.h"
#include "framework/feature_flags/feature_flags.h"
#include "meta/rules/card_collection.h"
#include "platform/core/errors.h"
#include "platform/core/format.h"
#include "platform/core/text.h"
#include "platform/lockstep/prototype.h"
#include "platform/storage/files.h"
#include "protomodel/cards/deck.proto.h"
#include "protomodel/cards/general.proto.h"
#include "protomodel/config/config.h"
#include "protomodel/player/inventory/inventory.h"
#include "protomodel/player/profile.h"
#include "protomodel/runtime/json.h"
#include "protomodel/skill/skill.proto.h"
#include "simulation/bot/bot.h"

namespace game::simulation {
namespace {

using protomodel::config::Config;

std::shared_ptr<Config> LoadConfig(const std::filesystem::path& folder) {
  auto config = std::make_shared<Config>();
  // Each file is parsed into a config of its own, whose serialized form is merged into the shared
  // one, so the tables of all five add up.
  for (const auto* const file : {"cards.json", "common.json", "generals.json", "leagues.json", "skills.json"})
    protomodel::Merge(protomodel::Serialize(protomodel::FromJson<Config>(ReadFile(folder / file))), *config);
  for (auto& [id, card] : config->cards) card->id = id;
  // MakeProfile names the player, the general's inventory entry and the deck's general after this
  // id, so it must equal the map key.
  for (auto& [id, general] : config->generalCards) general->id = id;
  return config;
}

class AllFeatures final : public IFeatureFlags {
 public:
  bool IsActive(const std::string&) override { return true; }
  std::vector<std::string> GetActiveFlagIds() override { return {}; }
};

// A skill fits if its content group lists the card among its units and, when one is wanted, if it
// is that one. The turn picks among the fitting ones: with three of them, turn 4 takes index 1.
void GiveSkill(protomodel::cards::Card& card, const Config& config, std::string_view wanted, std::size_t turn) {
  const auto& all = config.skillCollection.OrEmpty();
  std::vector<std::string> fitting;
  for (const auto& [id, skill] : all.skills)
    if ((wanted.empty() || id == wanted) &&
        std::ranges::count(all.contentGroups.At(skill->contentGroupId)->units, card.id) > 0)
      fitting.push_back(id);
  // Also keeps the modulo below from dividing by zero; such a card stays without a skill.
  if (fitting.empty()) return;
  auto& skill = card.skillBySlot[0].Set();
  skill.id = fitting[turn % fitting.size()];
  skill.rarity = skill.level = 1;
}

protomodel::player::Profile MakeProfile(const Config& config, const protomodel::cards::GeneralCardConfig& general,
                                        const Career& career) {
  protomodel::player::Profile profile;
  profile.info.Set().id = profile.info.Set().name = general.id;
  auto& inventory = profile.inventory.Set();
  inventory.generals[general.id].Set().level = career.generalLevel;
  inventory.deckSet.Set().selected = general.nation;
  auto& deck = inventory.deckSet->byNation[general.nation].Set().byIndex[0].Set();
  deck.generalCardId = general.id;
  for (const auto& [id, cardConfig] : config.cards) {
    if (cardConfig->nation != general.nation) continue;
    auto& card = inventory.cards[id].Set();
    card.id = id;
    // A career level of 10 becomes 7 for a card whose maximum is 7.
    card.level = std::min(career.cardLevel, CardCollection::GetCardsSettings(id, config)->maxLevel);
    card.masteryLevel = career.mastery;
    // Needs card.id from above. The turn is the number of unit cards already in the deck, so
    // buildings don't advance it.
    GiveSkill(card, config, career.unitSkill, deck.cardIds.size());
    (CardCollection::IsBuilding(*cardConfig) ? deck.buildingIds : deck.cardIds).emplace_back(id);
  }
  return profile;
}

// Leaves the cards that the bot wants first, as many as it can have.
void TrimDeck(protomodel::cards::Deck& deck, const Config& config, const AssetDatabase& assets,
              const EntityPrototype& bot) {
  const auto* const settings = bot.Get<Bot>();
  // Such a bot keeps the whole deck.
  if (!settings || settings->deckSize == 0) return;
  // Empties the deck, so cards that no build order asks for are dropped. Buildings stay as they
  // are.
  auto others = std::exchange(deck.cardIds, {});
  for (const auto& group : battle::BuildOrderDataMerger::MergeOrders(battle::FindBuildOrders(assets, bot, {}))) {
    // Each group takes the first remaining card that meets it, and the erase below stops a card
    // from being taken twice. With too few matches the deck ends up smaller than deckSize.
    const auto card =
        std::ranges::find_if(others, [&](const auto& id) { return group.search.IsMetBy(*config.cards.At(id)); });
    if (card == others.end() || std::ssize(deck.cardIds) == settings->deckSize) continue;
    deck.cardIds.push_back(*card);
    others.erase(card);
  }
}

}  // namespace

// Without an underscore, find returns npos and the whole id is the nation.
std::string NationOf(std::string_view id) { return std::string(id.substr(0, id.find('_'))); }

Collection::Collection(const std::filesystem::path& content) : _config(LoadConfig(content / "backend")) {}

std::vector<std::string> Collection::Nations() const {
  std::set<std::string> nations;
  for (const auto& [id, general] : _config->generalCards) nations.insert(NationOf(id));
  return {nations.begin(), nations.end()};
}

std::vector<std::string> Collection::GeneralsOf(std::string_view nation) const {
  std::vector<std::string> ids;
  // A plain prefix test, so an empty nation selects the generals of all nations.
  for (const auto& [id, general] : _config->generalCards)
    if (id.starts_with(nation) && !general->isTutorialGeneral) ids.push_back(id);  // that one is only lent
  std::ranges::sort(ids);
  return ids;
}

RuntimePlayer Collection::MakePlayer(const AssetDatabase& assets, const std::string& general, std::uint8_t team,
                                     bool isBot, AssetRef<EntityPrototype> ownerOfDeck, const Career& career) const {
  const auto& card = _config->generalCards.Get(general);
  if (!card) throw KeyNotFoundException(Format("There is no \"{0}\", only {1}.", general, Join(GeneralsOf(""), ", ")));

  auto owner = MakeProfile(*_config, *card, career);
  if (const auto* const bot = assets.Find(ownerOfDeck)) TrimDeck(*owner.GetCurrentDeck(), *_config, assets, *bot);
  AllFeatures features;
  battle::RoomPlayerProfile profile;
  profile.Fill(owner, *_config, &features);
  profile.teamIdx = team;
  const auto& modes = battle::RuntimeConfigContainerAsset::Of(assets).battleModeConfigContainer;
  return battle::RuntimePlayerDataContainer::Of(assets).CreateRuntimePlayer(
      profile, isBot, {assets, *_config, *modes.GetConfig(battle::BattleMode::PvpMode1X1), {}, true, true});
}

}  // namespace game::simulation
