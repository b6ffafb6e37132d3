/*
 * Tests the item widgets and the facts about items against a small made-up configuration. The
 * fixture ItemWidgetsTest registers the services, logs in and offers two ways to load the looks;
 * its tests then make widgets, let frames pass and read back texts, sprites or the log of
 * tooltips. Two doubles stand behind it: Tooltips writes down what would be shown, and SlowAssets
 * lets loading take frames, so that loads can overlap. Looks have to be loaded before a test uses
 * what depends on them.
 */
#include <gmock/gmock.h>

#include <cmath>

#include "meta/items/item_parser.h"
#include "meta/server/meta_server.h"
#include "meta/testing/test_meta.h"
#include "platform/scene/plain_template.h"
#include "platform/scene/template.h"
#include "platform/storage/files.h"
#include "platform/testing/frames.h"
#include "platform/testing/temporary_folder.h"
#include "platform/ui/layout.h"
#include "platform/world/world_classes.h"
#include "protomodel/cards/card.proto.h"
#include "protomodel/cards/general.proto.h"
#include "protomodel/customization/customization.proto.h"
#include "protomodel/events/draw.proto.h"
#include "protomodel/events/in_game_event.h"
#include "protomodel/leagues/league.proto.h"
#include "protomodel/player/inventory/inventory.h"
#include "protomodel/player/inventory/items.proto.h"
#include "protomodel/shop/shop.proto.h"
#include "protomodel/unitskin/unitSkin.proto.h"
#include "ui/items/amounts.h"
#include "ui/items/item_classes.h"
#include "ui/items/item_facts.h"
#include "ui/items/logs_settings.h"
#include "ui/items/rarity_views.h"
#include "ui/items/reward_card.h"
#include "ui/items/reward_details.h"
#include "ui/items/skin_bonuses.h"
#include "ui/items/tag_views.h"
#include "ui/items/tooltip_extensions.h"
#include "ui/items/unit_stats.h"
#include "ui/testing/test_interface.h"
#include "ui/tooltips/tooltip_models.h"
#include "ui/visual/item_looks.h"
#include "ui/visual/visual_config.h"

namespace game {
namespace {

using namespace std::chrono_literals;
using namespace protomodel;
using common::CurrencyId;
using simulation::EntityTag;
using ::testing::ElementsAre;
using ::testing::HasSubstr;

// Makes an item of the given kind with 1 as its second argument; what follows goes to the
// constructor, such as the card "tank" for a MasteryPointItem.
template <class Kind, class... More>
std::shared_ptr<const Item> Some(const char* id, More... more) {
  return std::make_shared<Kind>(id, 1, more...);
}

// Shows nothing and logs instead: "hide" for hiding, "title: description" for a simple tooltip and
// the presenter's name for the others. Tests compare the whole log, so an unexpected tooltip fails
// them as well.
class Tooltips final : public Implements<ITooltipSystem> {
 public:
  void HideTooltips() override { log.emplace_back("hide"); }
  Subscription OnTooltipsHidden(std::function<void()>) override { return {}; }
  std::vector<std::string> log;

 private:
  std::shared_ptr<ITooltipModel> FindModel(Type model) override {
    if (model == Type::Of<SimpleTooltipModel>()) return New<SimpleTooltipModel>();
    if (model == Type::Of<BattlePassTooltipModel>()) return New<BattlePassTooltipModel>();
    // The fallback for whatever model is asked for besides the two above.
    return New<RankedMatchTooltipModel>();
  }
  Task<bool> Show(TooltipRequest request) override {
    const auto simple = std::dynamic_pointer_cast<SimpleTooltipModel>(request.model);
    log.push_back(simple ? simple->title + ": " + simple->description : request.presenter.Name());
    return FromResult(true);
  }
};

// What it loads takes a few frames.
class SlowAssets final : public Implements<IAssetProvider> {
 public:
  Task<> Initialize() override { return CompletedTask(); }
  Task<> PreloadAssetsAsync(std::shared_ptr<IDownloadProgress>, CancellationToken, std::vector<std::string>) override {
    return CompletedTask();
  }
  Task<std::int64_t> GetAssetsDownloadSize(CancellationToken, std::vector<std::string>) override { co_return 0; }
  // Throws rather than returning an empty list, so that a test which comes to need the keys fails
  // visibly.
  const std::vector<std::string>& GetAllKeys() override { throw NotImplementedException("Nobody asks."); }
  void Dispose() override { _loads.clear(); }

 private:
  Task<AssetOperation> Load(const AssetType* type, std::string key, CancellationToken) override {
    // A copy, not a reference: while this waits, another load may make the vector grow, or
    // Dispose() may clear it. The entry in the vector keeps the asset held after the task has
    // ended.
    const auto load = _loads.emplace_back(Assets::Load(*type, key));
    co_await DelayFrames(3);
    co_await load;
    co_return load;
  }

  std::vector<AssetOperation> _loads;
};

TEST(LogsSettingsTest, TheSwitchesOfSkillsLeaveMasteryOn) {
  using Settings = GeneralSkillsLogsSettings;
  // These settings are reached without an object. Mastery is switched on first, so that the last
  // check can tell whether the two calls after it have left it alone.
  Settings::SetLogsType(LogsType::Mastery);
  Settings::SetLogsType(LogsType::GeneralAllSkills);
  EXPECT_EQ(static_cast<int>(Settings::SkillLogsType()), 7);
  Settings::DisableLogs();
  EXPECT_EQ(Settings::SkillLogsType(), LogsType::Mastery);
}

// Gives its tests a logged-in player, registered widgets, a row to put them in and the log of
// tooltips. Looks aren't loaded here, since tests choose between the game's own and those with
// pictures, and some need none.
class ItemWidgetsTest : public InterfaceTest {
 protected:
  ItemWidgetsTest()
      : InterfaceTest([](ContainerBuilder& builder) {
          RegisterItemClasses();
          RegisterWorldClasses();  // Some items are drawn as models.
          RegisterVisuals(builder);
          builder.Register<TooltipSystemWrapper>(Lifetime::Singleton).AsImplementedInterfaces();
          // Transient, so that whoever resolves a provider gets one of its own: a widget that
          // disposes of its provider doesn't clear the loads of another.
          builder.Register<SlowAssets>(Lifetime::Transient).As<IAssetProvider>();
        }) {
    config::Config config;
    auto& tank = config.cards["tank"].Set();
    tank.rarity = cards::Rarity::Epic;
    tank.nation = cards::Nation::USA;
    config.generalCards["patton"].Set().rarity = cards::Rarity::Generals;
    // Three skins of one card for three paths: with pictures loaded, "winter" has an icon, "plain"
    // has an entry without one, and "unknown" has no entry.
    for (const char* id : {"winter", "plain", "unknown"}) {
      auto& skin = config.unitSkins[id].Set();
      skin.id = id;
      skin.cardId = "tank";
      skin.rarity = cards::Rarity::Rare;
    }
    config.lootboxes["box"].Set().level = 2;
    config.profileAvatars["face"].Set().sprite = "Face";
    config.profileAvatars["face"]->rewardSprite = "FaceReward";
    // No picture is written under the name "Late", so loading this avatar fails until a test
    // changes its sprite.
    config.profileAvatars["late"].Set().sprite = "Late";
    config.events["autumn"].Set().subScreenImage = "Autumn";
    // The configuration is complete before it is handed over; tests that change it later do so
    // through MetaServer::Config().
    _meta.SetLogin({}, config);
    _meta.meta->Initialize();
    MetaServer::Connect().Forget();
    _services->Resolve<ITooltipSystemWrapper>()->Initialize(_tooltips);
  }
  // The content folder is set for the whole process. This body runs before the members are
  // destroyed, so the folder is switched back before _folder goes away.
  ~ItemWidgetsTest() override { Assets::UseFolder(Application::ContentFolder()); }

  // The game's own content, or that with pictures that say by their names what they are for.
  void LoadLooks() { Finish(_services->Resolve<VisualConfigProviderInitializer>()->Initialize()); }
  void LoadLooksWithPictures() {
    // The copy keeps the rest of the content in place; the files written below replace or add to
    // it. The folder must be switched before LoadLooks(), which would otherwise read the game's
    // own looks.
    std::filesystem::copy(Application::ContentFolder(), _folder.Path(), std::filesystem::copy_options::recursive);
    // The pictures share one texture and differ by name alone, which is what the tests compare.
    for (const char* name : {"Tank", "Winter", "Officer", "Coin", "Wide", "Narrow", "Face", "FaceReward", "Box", "Gift",
                             "Fund", "UsaFund", "Points", "Joker", "MasteryJoker", "Autumn", "Cross"})
      Write(name, kPicture);
    Write("VisualConfig/Squads", R"({ "_resources": { "tank": { "_squadPortraitRef": { "reference": "Tank" } } } })");
    // "plain" has no icon, so it is expected to fall back to the portrait of its card, "Tank".
    Write("VisualConfig/Skins", R"({ "_resources": { "tank": [{ "customId": "plain" },
      { "customId": "winter", "_iconSpriteRef": { "reference": "Winter" } }] } })");
    // The first style has no picture, so "Officer" comes out only if the search goes on to the
    // second one.
    Write("VisualConfig/Generals", R"({ "_resources": { "patton": { "_assets": [{ "officerStyle": "General" },
      { "officerStyle": "Officer", "iconWithBackgroundRef": { "reference": "Officer" } }] } } })");
    Write("VisualConfig/Common", R"({ "_shopCurrencies": [{ "type": "Coins", "icon": { "reference": "Coin" } }] })");
    Write("VisualConfig/Maps", R"({ "_resources": { "desert": { "_mapItemSpriteWide": { "reference": "Wide" },
      "_mapItemSpriteDefault": { "reference": "Narrow" } } } })");
    Write("VisualConfig/Rewards", R"({ "_resources": { "gift": { "_itemSpriteRef": { "reference": "Gift" } } } })");
    // Both entries are for level 2, and the first has no icon: the box must still get "Box".
    Write("VisualConfig/Lootboxes", R"({ "_resources": [{ "level": 2 }, { "level": 2, "lootboxIcon": "Box" }] })");
    Write("VisualConfig/GrowthFund", R"({ "_itemSprite": { "reference": "Fund" },
      "_funds": [{ "id": "USA", "sprite": { "reference": "UsaFund" } }] })");
    Write("VisualConfig/BattlePass", R"({ "_pointRewardSprite": { "reference": "Points" } })");
    Write("VisualConfig/Jokers", R"({ "_unitJokerCollection": [{ "rarity": "Epic", "icon": { "reference": "Joker" } }],
      "_masteryJokerCollection": [{ "rarity": "Epic", "icon": { "reference": "MasteryJoker" } }] })");
    // "box" allows a preview of its items, while "gift" has an entry that doesn't.
    Write("VisualConfig/Tooltips", R"({ "_resources": { "box": { "PreviewItems": true }, "gift": {} } })");
    // "Lost" is a reference to a picture that isn't written, for the case of an icon that fails to
    // load.
    Write("VisualConfig/Tags", R"({ "_resources": [{ "tag": "None" }, { "tag": "Medic", "priority": 2,
      "sprite": { "reference": "Cross" } }, { "tag": "Fast", "priority": 1, "sprite": { "reference": "Lost" } }] })");
    Assets::UseFolder(_folder.Path());
    LoadLooks();
  }
  // The address is the path without its ending: "VisualConfig/Tags" is written to
  // VisualConfig/Tags.json in the temporary folder.
  void Write(const std::string& address, const char* json) { ReplaceFile(_folder.Path() / (address + ".json"), json); }

  template <class T>
  Ref<T> Make() {
    // The template is made from the type alone and named after it, so the widget starts without
    // settings from a content file.
    return Instantiate(MakePlainTemplate(Type::Of<T>().Name(), Type::Of<T>())->template GetComponent<T>(), _row);
  }
  static Ref<Transform> MakeRow() {
    const auto canvas = GameObject::Create<RectTransform>("Canvas");
    canvas->AddComponent<Canvas>();
    // Widgets of one test lie side by side, 16 apart, instead of on top of each other.
    canvas->AddComponent<FlowLayoutGroup>()->SetSpacing({16, 16});
    return canvas->GetTransform();
  }
  // Takes the labels of the view's own object and of those below it, in the order in which they
  // are found; the expected lists depend on that order.
  static std::vector<std::string> Texts(Ref<Component> view) {
    std::vector<std::string> texts;
    for (const auto& label : view->GetComponentsInChildren<Label>()) texts.push_back(label->GetText());
    return texts;
  }
  static std::string NameOf(Ref<Sprite> sprite) { return sprite ? sprite->Name() : ""; }

  static constexpr const char* kPicture = R"({ "texture": "Icons/Coins.svg" })";
  TestMeta _meta;
  TemporaryFolder _folder;
  std::shared_ptr<Tooltips> _tooltips = New<Tooltips>();
  // The base class is built before the members, so _services is ready here.
  std::shared_ptr<IAssetProvider> _assets = _services->Resolve<IAssetProvider>();
  Ref<Transform> _row = MakeRow();
};

// Runs one table of items through GetSprite, GetItemRarity and GetItemNation. An empty picture
// means that no sprite is found, which must not be an error.
TEST_F(ItemWidgetsTest, EveryKindOfItemHasItsFactsAndPicture) {
  LoadLooksWithPictures();
  const struct {
    std::shared_ptr<const Item> item;
    std::string picture;
    // "none" stands for an absent value, as opposed to "NoRarity" and "NoNation", which are values
    // that the functions return.
    std::string rarity = "none";
    std::string nation = "none";
  } cases[] = {
      {nullptr, ""},
      {Some<CardShardItem>("tank"), "Tank", "Epic", "Usa"},
      {Some<CardShardItem>("ghost"), ""},
      {Some<MasteryPointItem>("mp_tank", "tank"), "Tank"},
      {Some<UnitSkinItem>("winter"), "Winter", "Rare"},
      {Some<UnitSkinItem>("plain"), "Tank", "Rare"},
      {Some<UnitSkinItem>("unknown"), "", "Rare"},
      {Some<GeneralItem>("patton"), "Officer", "Generals", "NoNation"},
      {Some<GeneralItem>("ghost"), ""},
      {Some<CurrencyItem>("coins"), "Coin"},
      {Some<CurrencyItem>("Tokens"), ""},
      {Some<MapItem>("desert_winter_2"), "Wide"},
      {Some<ProfileAvatarItem>("face"), "FaceReward"},
      {Some<ProfileFrameItem>("face"), ""},
      {Some<LootboxItem>("box"), "Box"},
      {Some<LootboxItem>("gift"), "Gift"},
      {Some<ListItem>("gift"), "Gift"},
      {Some<ListItem>("box"), ""},
      {Some<GrowthFundItem>("usa", false), "UsaFund"},
      {Some<GrowthFundItem>("usa", true), "Fund"},
      {Some<PassPointsItem>(""), "Points"},
      {Some<EventPassItem>("autumn"), "Autumn"},
      {Some<JokerItem>("joker_epic"), "Joker", "Epic", "joker"},
      {Some<JokerItem>("joker_odd"), "", "NoRarity", "joker"},
      {Some<MasteryJokerItem>("joker_mastery_epic"), "MasteryJoker", "Epic", "masteryJoker"},
  };
  for (const auto& [item, picture, rarity, nation] : cases) {
    SCOPED_TRACE(item ? item->Id : "none");
    // With -1 the avatar "face" gives its rewardSprite, "FaceReward"; with 0, as in a later test,
    // it gives "Face".
    EXPECT_EQ(NameOf(Finish(VisualConfigUtils::GetSprite(item, _assets, -1))), picture);
    EXPECT_EQ(GetItemRarity(item.get()).value_or("none"), rarity);
    EXPECT_EQ(GetItemNation(item.get()).value_or("none"), nation);
  }
  EXPECT_TRUE(HasItemsForPreview(*Some<LootboxItem>("box")));
  EXPECT_FALSE(HasItemsForPreview(*Some<LootboxItem>("gift")));
  // The word has to be there in full, in whatever case: "coin_box" lacks the "s".
  EXPECT_TRUE(IsCoinsLootbox(*Some<LootboxItem>("big_COINS_box")));
  EXPECT_FALSE(IsCoinsLootbox(*Some<LootboxItem>("coin_box")));
}

TEST_F(ItemWidgetsTest, ShopItemsAreSortedByTheirReward) {
  ShopItems all;
  // In order: a currency, tokens in lower case, a reward that can't be parsed, a card and no
  // reward.
  for (const char* reward : {"Coins#5", "tokens#5", "nonsense", "tank#2", ""}) {
    auto item = std::make_shared<shop::Item>();
    item->reward = reward;
    all.push_back(item);
  }
  // "nonsense", all[2], is in both lists; the empty reward, all[4], is in the second alone.
  EXPECT_THAT(GetTokenItems(all), ElementsAre(all[1], all[2]));
  EXPECT_THAT(GetCurrencyItems(all), ElementsAre(all[0], all[2], all[3], all[4]));
}

// Checks the text of the amounts and that the chance is passed on unchanged.
TEST(ItemFactsTest, MainRewardsOfDrawsGrow) {
  const player::Profile profile;
  const config::Config config;
  const struct {
    int otherLeague, min, max, increment;
    const char* expected;
  } cases[] = {{0, 0, 0, 2, "3"}, {0, 2, 5, 1, "3 - 6"}, {1, 2, 5, 1, "1"}};
  for (const auto& one : cases) {
    events::DrawConfig draw;
    draw.mainDropChance = 0.25;
    auto& amounts = draw.mainRewardAmounts[profile.LeagueIdx(config) + one.otherLeague].Set();
    amounts.minAmount = one.min;
    amounts.maxAmount = one.max;
    events::InGameEvent event;
    event.mainIncrement = one.increment;
    const auto entry = ToDrawItem(Some<CardShardItem>("tank"), profile, config, draw, event);
    EXPECT_EQ(entry.amount, one.expected);
    // 0.25 has an exact binary form, so it can be compared without a tolerance.
    EXPECT_EQ(entry.chance, 0.25);
  }
}

TEST(ItemFactsTest, MasteryAddsItsBonus) {
  using enum mastery::UnitParameter;
  cards::CardConfig card;
  // Before a bonus is set, unitParameters is absent, and the value has to come back as it was.
  EXPECT_EQ(UnitStatsUtils::CalculateMasteryParameter(100, Armor, card, 0), 100);
  for (const int level : {1, 2}) {
    auto& bonus = card.unitParameters.Set().bonusesByMasteryLevel[level].Set().bonusByParameterType[Armor].Set();
    // For a value of 100 this adds 100 * 0.1 = 10 and then 2, which gives 112. Adding 2 first
    // would give 102 * 1.1 = 112.2.
    bonus.multiplicator = 0.1;
    bonus.additiveValue = 2;
  }
  const struct {
    mastery::UnitParameter type;
    int level;
    double expected;
  } cases[] = {{Armor, 1, 112}, {FireRate, 1, 100}, {Armor, 2, 100}, {Armor, 0, 100}, {Armor, -1, 100}};
  for (const auto& [type, level, expected] : cases)
    EXPECT_DOUBLE_EQ(UnitStatsUtils::CalculateMasteryParameter(100, type, card, level), expected) << level;
}

// Follows one image through overlapping loads, an item without a picture, a repeated id and a
// failed load.
TEST_F(ItemWidgetsTest, PicturesShowTheLastItem) {
  LoadLooksWithPictures();
  const auto picture = Make<MetaItemImage>();
  const auto shown = [&] {
    const auto image = picture->GetComponent<Image>();
    return image->IsEnabled() ? NameOf(image->GetSprite()) : "nothing";
  };
  // Started but not awaited, so that the next Init overlaps it.
  const auto slow = picture->Init(Some<EventPassItem>("autumn"), 0);
  EXPECT_EQ(shown(), "nothing");  // rather than what the template or the last item has left there
  Finish(picture->Init(Some<LootboxItem>("box"), 0));
  EXPECT_FALSE(slow.IsDone());
  // The older load ends last here. By then _item is the box, so its sprite must be dropped and
  // "Box" must stay.
  Finish(slow);
  EXPECT_EQ(shown(), "Box");
  // No picture belongs to this id: the image is switched off rather than left with the box.
  Finish(picture->Init(Some<ListItem>("unknown"), 0));
  EXPECT_EQ(shown(), "nothing");

  Finish(picture->Init(Some<ProfileAvatarItem>("face"), 0));
  // The same id again does nothing, even with another option: "Face" stays, where a new load would
  // have shown "FaceReward".
  Finish(picture->Init(Some<ProfileAvatarItem>("face"), -1));
  EXPECT_EQ(shown(), "Face");

  // The sprite "Late" can't be loaded. The failure must reach the caller and also clear _item.
  EXPECT_ANY_THROW(Finish(picture->Init(Some<ProfileAvatarItem>("late"), 0)));
  MetaServer::Config()->profileAvatars["late"]->sprite = "Autumn";
  // The same id once more: had the failed Init kept its item, this call would return at once and
  // show nothing.
  Finish(picture->Init(Some<ProfileAvatarItem>("late"), 0));
  EXPECT_EQ(shown(), "Autumn");
}

// Opens the rules of jokers through the configurator and closes them in three ways: while they
// still appear, by the Escape key and by the button.
TEST_F(ItemWidgetsTest, JokersLeadToTheirRules) {
  const auto configurator = New<JokerRewardCardConfigurator>(_services->Resolve<ITooltipSystem>());
  CancellationTokenSource gone;
  // Cancelled before the window is asked for: tooltips are hidden all the same, and the window is
  // there to be looked up below.
  gone.Cancel();
  Finish(configurator->OpenRulesPopup(gone.Token()));
  EXPECT_THAT(_tooltips->log, ElementsAre("hide"));
  const auto rules = UIService::TryGetLoadedWindow<JokerPopupRulesWindow>();
  // While it still appears, too.
  configurator->GetShowDetailsCallback({})();
  // 100 ms in, the window is still on its way; Escape must close it even then. The 500 ms after
  // that let it finish, and the loop starts by checking that it isn't shown.
  Frames(2, 50ms);
  Escape();
  Frames(10, 50ms);
  for (const bool byKey : {true, false}) {
    EXPECT_FALSE(rules->Shown());
    configurator->GetShowDetailsCallback({})();
    Frames(10, 50ms);
    EXPECT_TRUE(rules->Shown());
    Paint("Joker rules");
    EXPECT_THAT(CheckScreen(), ::testing::IsEmpty());
    byKey ? Escape() : Click(rules, "CloseButton");
    Frames(10, 50ms);
  }
  EXPECT_FALSE(rules->Shown());
}

// A fund without texts must leave the log empty, except where the tooltip has something of its own
// to say.
TEST_F(ItemWidgetsTest, WhatHasNoTextsOpensNoTooltip) {
  LoadLooks();
  const auto fund = Some<GrowthFundItem>("usa", false);
  TooltipExtensions::ShowTooltip(*fund, {}, {});
  TooltipExtensions::ShowBattlePassTooltip(*fund, {}, false);
  EXPECT_THAT(_tooltips->log, ::testing::IsEmpty());
  TooltipExtensions::ShowBattlePassTooltip(*fund, {}, true);  // says that the pass is needed
  EXPECT_THAT(_tooltips->log, ElementsAre("BattlePassTooltip"));
}

// Checks that amounts follow the event for a changed profile, and that a disabled widget catches
// up once it is enabled.
TEST_F(ItemWidgetsTest, AmountsFollowTheProfile) {
  const auto tickets = Make<RankedMatchTicketsCurrencyWidget>();
  const auto general = Make<UIShardsItem>();
  general->Initialize("patton");
  // Here the type and the id come from the template, whereas "patton" is set by Initialize. The
  // "." makes the label on the same object the one for the amount.
  const auto unit = Instantiate(LoadTemplate("Unit", R"({ "Label": {},
    "UIShardsItem": { "_type": "Unit", "_itemId": "tank", "_textAmount": "." } })"))
                        ->GetComponent<UIShardsItem>();
  EXPECT_THAT(Texts(tickets), ElementsAre("0"));
  EXPECT_THAT(Texts(unit), ElementsAre("0"));

  // Changes the profile in place and then raises the event, since the widgets learn of a change
  // from that.
  const auto give = [](int amount) {
    const auto profile = MetaServer::Profile();
    profile->currencies[CurrencyId::StandardTickets] = amount;
    profile->currencies[CurrencyId::SpecialTickets] = amount - 1;
    // Set() makes the inventory if there is none, so it must come before the line below, which
    // reaches into it.
    profile->inventory.Set().generals["patton"].Set().shards = amount;
    profile->inventory->cards["tank"].Set().shards = amount * 4100;
    MetaServer::Raise<ProfileChangedEvent>();
  };
  give(3);
  // 3 standard and 2 special tickets: the special ones get a text of their own, with a plus.
  EXPECT_THAT(Texts(tickets), ElementsAre("3", "+2"));
  EXPECT_THAT(Texts(general), ElementsAre("3"));
  // 3 * 4100 = 12300 shards, shortened to thousands.
  EXPECT_THAT(Texts(unit), ElementsAre("12.3K"));
  Frames(1, 50ms);
  Paint("Amounts");

  tickets->SetEnabled(false);
  give(1);
  // The event came while the widget was disabled, so the old amounts stay.
  EXPECT_THAT(Texts(tickets), ElementsAre("3", "+2"));
  tickets->SetEnabled(true);
  // Enabling reads the profile again without a new event. With 1 - 1 = 0 special tickets, the
  // second text is gone.
  EXPECT_THAT(Texts(tickets), ElementsAre("1"));
  tickets->GetComponent<UIButton>()->Clicked.Raise();
  EXPECT_THAT(_tooltips->log, ElementsAre("RankedMatchTooltip"));
}

TEST_F(ItemWidgetsTest, ANewSubscriptionTakesTheOldOnesPlace) {
  const auto view = Make<UIShardsItem>();
  int calls = 0;
  Subscription subscription;
  // In the second round the new subscription is made before the assignment ends the old one. Both
  // have the same owner and event, so ending the old one must not take the new one with it: one
  // event, one call.
  for (int i = 0; i < 2; ++i)
    subscription = MetaServer::Listen<ProfileChangedEvent>(view.Get(), [&](const auto&) { ++calls; });
  MetaServer::Raise<ProfileChangedEvent>();
  EXPECT_EQ(calls, 1);
  // The variable still holds the subscription, but its owner is gone; after a frame the event must
  // no longer reach the handler.
  Destroy(view->GetGameObject());
  Frames(1, 50ms);
  MetaServer::Raise<ProfileChangedEvent>();
  EXPECT_EQ(calls, 1);
}

// Uses the game's own looks, so the expected titles and their order depend on its content.
TEST_F(ItemWidgetsTest, TagsComeByTheirPriority) {
  using enum EntityTag;
  LoadLooks();
  EXPECT_THAT(TestLog::Install().Text(), HasSubstr("VisualConfig is valid."));
  const auto view = Make<UnitInfoTagView>();
  const struct {
    EntityTag tags;
    std::vector<std::string> expected;
  } cases[] = {
      {~EntityTag(), {"Infantry", "Light vehicle", "Medium vehicle", "Heavy vehicle"}},
      {EntityTag(), {"Regular"}},
      {Medic | Weakening | Conqueror, {"Conqueror", "Medic", "Weakening"}},
  };
  // The same view takes the cases in turn, so titles left over from an earlier one would show up
  // in the next.
  for (const auto& [tags, expected] : cases) {
    Finish(view->SetTags(tags, _assets, {}));
    EXPECT_EQ(Texts(view), expected);
  }
  // The first button belongs to the first tag of the last case, Conqueror.
  view->GetComponentInChildren<UIButton>()->Clicked.Raise();
  EXPECT_THAT(_tooltips->log, ElementsAre("Conqueror: Captures flags, depots and crates."));
  Frames(1, 50ms);
  Paint("Tags");
}

// Each of them works with a default template, and before it is given anything.
TEST_F(ItemWidgetsTest, WidgetsNeedNoTemplate) {
  std::vector<std::string> errors;
  // Errors in tasks that nobody awaits would otherwise not fail the test. The handler is set
  // before the first widget is made.
  const auto earlier = UnobservedErrors::SetHandler([&](const auto& error) { errors.push_back(Describe(error)); });
  Make<MetaItemImage>();
  Make<UIShardsItem>();
  Make<UnitInfoTagView>();
  const auto pool = Make<CardViewPool>();
  // Gives a card back and takes one again, so that both a new card and the use after a release are
  // covered.
  pool->Release(pool->GetOrCreate(_row));
  pool->GetOrCreate(_row);
  Frames(2, 50ms);
  Paint("Plain widgets");
  // The handler refers to the local list of errors, so it has to be replaced before the test ends.
  UnobservedErrors::SetHandler(earlier);
  EXPECT_THAT(errors, ::testing::IsEmpty());
}

TEST_F(ItemWidgetsTest, IconsOfTagsTakeThePlaceOfTitles) {
  LoadLooksWithPictures();
  const auto view = Make<UnitInfoTagView>();
  Finish(view->SetTags(EntityTag::Medic | EntityTag::Fast, _assets, {}));
  // Medic has its icon in place of a title. The icon of Fast can't be loaded, so one text is left
  // and the failure is logged.
  EXPECT_EQ(Texts(view).size(), 1);
  EXPECT_EQ(NameOf(view->GetTransform()->Find("_tags 1/_iconContainer")->GetComponent<Image>()->GetSprite()), "Cross");
  EXPECT_THAT(TestLog::Install().Text(), HasSubstr("Failed to load icon: Lost"));
}

// Two of the colours are so dark behind pictures, for the colour-blind, that nobody could read a text in them.
TEST_F(ItemWidgetsTest, TheNameOfEachRarityCanBeRead) {
  // Compares the lightness of text and panel for two widgets that colour a text by rarity.
  LoadLooks();
  const auto name = Instantiate(LoadTemplate("Name", R"({"Label": {}, "UIColorRarityView": {}})"), _row);
  // Relative luminance: the channels are made linear with a power of 2.2 and weighted by how
  // bright the eye sees them. The 0.05 keeps the ratio finite for black. White gives 1.05, the
  // panel below about 0.069, a ratio of about 15.
  const auto lightOf = [](const Color& color) {
    const auto linear = [](float part) { return std::pow(part, 2.2f); };
    return 0.21f * linear(color.r) + 0.72f * linear(color.g) + 0.07f * linear(color.b) + 0.05f;
  };
  // The name goes to the object's own label and the rarity to the child "Rarity", whose colour is
  // read below.
  const auto skinLabel = Instantiate(LoadTemplate("Skin", R"({"children": {"Rarity": {"Label": {}}},
    "Label": {}, "LocalizedText": {}, "UICustomizationMetaLabel": {"_name": ".", "_rarityWithTypeText": "Rarity"}})"),
                                     _row);
  // A reference into the configuration: the loop changes the rarity there, and Init looks the skin
  // up again by its id.
  auto& skin = MetaServer::Config()->unitSkins["usa_tank_winter"].Set();
  skin.id = "usa_tank_winter";
  skin.cardId = "usa_tank";
  const Color panel{0.11f, 0.17f, 0.22f, 1};
  using enum cards::Rarity;
  for (const auto rarity : {Common, Uncommon, Rare, Epic, Legendary}) {
    name->GetComponent<UIColorRarityView>()->Setup(rarity);
    skin.rarity = rarity;
    skinLabel->GetComponent<UICustomizationMetaLabel>()->Init(skin.id);
    // The text is divided by the panel, so it has to be the lighter of the two; 4.5 is the usual
    // minimum contrast for normal text.
    for (const auto& text : {name, skinLabel->GetTransform()->Find("Rarity")->GetGameObject()})
      EXPECT_GT(lightOf(text->GetComponent<Label>()->GetColor()) / lightOf(panel), 4.5f) << ToString(rarity);
  }
}

}  // namespace
}  // namespace game
