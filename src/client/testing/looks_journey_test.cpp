// Everything that the content knows by an id has its look, its pictures and its English texts.
#include <gmock/gmock.h>

#include <cstdlib>
#include <set>

#include "battle/content/engine_db.h"
#include "client/testing/journey.h"
#include "client/testing/screens.h"
#include "client/testing/way_back.h"
#include "framework/locators/global_services.h"
#include "meta/items/item_parser.h"
#include "meta/server/meta_server.h"
#include "platform/localisation/localisation.h"
#include "platform/screen_check/screen_check.h"
#include "platform/testing/frames.h"
#include "protomodel/cards/general.proto.h"
#include "protomodel/config/config.h"
#include "simulation/buildings/building_data.h"
#include "ui/items/tag_views.h"
#include "ui/items/unit_stats.h"
#include "ui/popups/critical_popups.h"
#include "ui/visual/item_looks.h"
#include "ui/visual/visual_config.h"

namespace game {
namespace {

using namespace std::chrono_literals;
using Looks = VisualConfigProvider;

class LooksJourney : public Journey {
 protected:
  void SetUp() override {
    Start({.player = "veteran"});
    _config = MetaServer::Config();
  }

  // A lookup that throws fails its own id, and the others are still checked.
  static void Check(const std::string& id, const std::function<void()>& check) {
    SCOPED_TRACE(id);
    EXPECT_NO_THROW(check());
  }

  static void ExpectTexts(std::initializer_list<std::string> terms) {
    for (const auto& term : terms) EXPECT_TRUE(HasTranslation(term)) << "There is no text for \"" << term << '"';
  }

  static void ExpectPictures(std::initializer_list<Task<Ref<Sprite>>> loads) {
    for (int place = 0; const auto& load : loads) EXPECT_TRUE(Finish(load)) << "picture " << place++;
  }

  static void ExpectSkill(const std::string& id) {
    auto& look = Looks::SkillResourcesConfig().GetSkillSettings(id);
    ExpectTexts({look.nameLoc, look.descLoc, look.descExtLoc, look.upgradeParameterLoc});
    ExpectPictures({look.LoadIcon(), look.LoadMetaIcon()});
  }

  std::shared_ptr<const protomodel::config::Config> _config;
};

TEST_F(LooksJourney, EveryItemHasItsPictureAndItsTexts) {
  auto ids = ItemParser::GetAllPossibleRewardsInGame(*_config);
  for (const auto& [id, map] : _config->maps) ids.push_back(id);
  for (const auto& [id, event] : _config->events) ids.push_back(std::string(EventPassItem::Prefix) + id);
  std::erase(ids, "joker_mastery_generals");  // Generals have no mastery.

  const auto assets = GlobalServices::Get<IAssetProvider>();
  for (const auto& id : ids)
    Check(id, [&] {
      const std::shared_ptr<const Item> item = ItemParser::TryParseOneItem(id, *_config);
      ASSERT_TRUE(item);
      ExpectPictures({VisualConfigUtils::GetSprite(item, assets, -1), VisualConfigUtils::GetSprite(item, assets, 0)});
      const auto name = VisualConfigUtils::GetName(*item);
      const auto [title, description] = VisualConfigUtils::GetTitleAndDescription(*item);
      // These are named by their reward cards alone.
      if (item->As<GrowthFundItem>() || item->As<EventPassItem>() || item->As<BattlePassLevelItem>()) return;
      EXPECT_NE(name + title, "");
      EXPECT_TRUE(item->As<CardShardItem>() || !description.empty());
    });
  EXPECT_THAT(Localisation::TakeUnknownTerms(), ::testing::IsEmpty());
}

TEST_F(LooksJourney, EveryCardGeneralSkillMapLeagueAndBuildingHasItsLook) {
  for (const auto& [id, card] : _config->cards)
    Check(id, [&] {
      auto& look = RequireLook(Looks::SquadResourcesConfig().TryGetResource(id), "card", std::string(id));
      ExpectTexts({look.nameLocKey, look.shieldNameLocKey, look.descLocKey, look.descMetaLocKey});
      ExpectPictures({look.LoadSquadPortrait(), look.LoadSmallCirclePortrait(), look.LoadMinimapIcon()});
      EXPECT_NE(RarityResolver::GetRarityTranslationByUnitType(card->rarity, card->type), "");
      ExpectTexts({Looks::TierResourcesConfig().GetTierSettings(card->combatParameters.OrEmpty().tier).nameLoc});
      for (const auto tag : TagsByPriority(static_cast<simulation::EntityTag>(card->visibleTags)))
        ExpectTexts({Looks::TagResourcesConfig().GetResource(tag).nameLocKey});
      const auto figures = Finish(UnitStatsUtils::GetBaseParameters(id));
      EXPECT_GT(figures.Health, 0);
      for (const auto type : look.UnitInfoVisibleMasteryParameters)
        EXPECT_NE(UnitStatsUtils::GetValue(figures, type), 0) << ToString(type) << " has an empty row";
    });

  for (const auto& [id, general] : _config->generalCards)
    Check(id, [&] {
      auto& looks = Looks::GeneralResourcesConfig();
      auto& look = RequireLook(looks.TryGetGeneralSettings(id), "general", std::string(id));
      ExpectTexts({look.NameLoc(), look.DescLoc(), look.InfoDescLoc()});
      ExpectTexts({looks.GetRarityLabelLocalization(general->rarity)});
      ExpectPictures({look.LoadIcon(), look.LoadIconWithBackground(), look.LoadPortrait()});

      const auto newIcon = Finish(look.LoadIcon());
      const auto newVoice = look.VoiceSettings()->GetEvent("greetings");
      MetaServer::ModifyClientInfo([](auto& info) { info.settings.Set().oldGeneralsEnabled = true; });
      ExpectTexts({look.NameLoc(), look.DescLoc(), look.InfoDescLoc()});
      ExpectPictures({look.LoadIcon(), look.LoadIconWithBackground(), look.LoadPortrait()});
      EXPECT_NE(Finish(look.LoadIcon()), newIcon);
      EXPECT_NE(look.VoiceSettings()->GetEvent("greetings"), newVoice);
      MetaServer::ModifyClientInfo([](auto& info) { info.settings.Set().oldGeneralsEnabled = false; });
    });

  for (const auto& [id, skill] : _config->skillConfigs) Check(id, [&] { ExpectSkill(id); });
  for (const auto& [id, skill] : _config->passiveSkillsConfigs) Check(id, [&] { ExpectSkill(id); });

  for (const auto& [id, map] : _config->maps)
    Check(id, [&] {
      auto& look = RequireLook(Looks::MapResourcesConfig().TryGetResource(id), "map", std::string(id));
      ExpectPictures({look.MinimapSprite.LoadAsync(), look.ItemSpriteDefault.LoadAsync(),
                      look.MapLoaderFullScreenStaticArtForOptimization.LoadAsync()});
    });

  for (const auto& league : _config->leagues)
    Check(league->id, [&] {
      auto& look = RequireLook(Looks::LeagueResourcesConfig().TryGet(league->id), "league", std::string(league->id));
      ExpectTexts({league->name, look.NameLoc});
      ExpectPictures({look.LoadIconAsync()});
    });

  for (const auto* const asset : battle::EngineDB::Assets().All()) {
    if (!lockstep::AssetAs<simulation::BuildingData>(asset)) continue;
    const BuildingResourcesConfig::DataRef data{asset->Id()};
    Check(asset->Path(), [&] {
      auto& look = Looks::BuildingResourcesConfig().GetResource(data);
      EXPECT_TRUE(look.IsValid());
      ExpectTexts({look.nameLocKey, look.descLocKey, look.shieldNameLocKey});
      ExpectPictures({look.LoadMenuSprite(), look.LoadMinimapIcon(), look.LoadTypeIcon()});
    });
  }
}

class GermanJourney : public Journey, public ::testing::WithParamInterface<bool> {};

INSTANTIATE_TEST_SUITE_P(, GermanJourney, ::testing::Bool(), [](auto run) { return run.param ? "Phone" : "Desktop"; });

// German words are longer than English ones, and a phone's letters are larger. GAME_LANGUAGE looks at another language.
TEST_P(GermanJourney, EveryScreenHasRoomForItsWords) {
  const auto* const language = std::getenv("GAME_LANGUAGE");
  Start(
      {.player = "veteran", .isPhone = GetParam(), .language = language ? language : "German", .checksScreens = false});
  std::set<std::string> visited;
  for (;;) {
    ExpectMenu();
    const auto name = GoToNextScreen(visited);
    if (name.empty()) break;
    SCOPED_TRACE(name);
    Wait(2500ms);
    if (TopWindow() != "MetaMainUIWindow") CheckScreen();  // Some have nothing to show at the moment.
    do {  // What the way back passes may open another screen a moment later.
      ReturnToMenu(*this);
      Wait(1s);
    } while (TopWindow() != "MetaMainUIWindow");
  }
  CheckScreen();  // of the menu, whose rewards have been seen by now
  Click("TroopsButton");
  Click("Cards/usa_repair_truck/AtRest");  // What can be done with a card stands on it.
  Wait(500ms);
  CheckScreen();
}

TEST_F(LooksJourney, TheTermsPassTheScreenCheck) {
  Finish(UIServiceCritical::Show(game::Type::Of<TermsOfUseUIWindowCritical>(), true));
  Expect("AcceptTermsButton", "Accept");
  Wait(std::chrono::seconds(1));
  EXPECT_THAT(game::CheckScreen(), ::testing::IsEmpty());
  Picture("Terms");
  Finish(UIServiceCritical::Hide<TermsOfUseUIWindowCritical>(true));
}

}  // namespace
}  // namespace game
