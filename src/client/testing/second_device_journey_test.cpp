// The player leaves a popup open here, and goes on with another device. When he comes back, it doesn't sell him what he
// has bought there, nor at the former price, and it gives him what it shows.
#include "backend/backend.h"
#include "client/testing/journey.h"
#include "client/testing/open_features.h"
#include "client/testing/way_back.h"
#include "framework/locators/global_services.h"
#include "meta/rules/lists.h"
#include "meta/server/meta_server.h"
#include "platform/core/text.h"
#include "platform/localisation/localisation.h"
#include "platform/storage/player_prefs.h"
#include "protomodel/battlepass/battlePass.proto.h"
#include "protomodel/cards/card.proto.h"
#include "protomodel/config/config.h"
#include "protomodel/events/in_game_event.h"
#include "protomodel/leagues/league.proto.h"
#include "protomodel/player/inventory/inventory.h"
#include "protomodel/player/profile.h"
#include "protomodel/shop/offer.h"
#include "protomodel/shop/shop.proto.h"
#include "ui/routes/legacy_state_switcher.h"
#include "ui/routes/purchases.h"

namespace game {
namespace {

using namespace std::chrono_literals;

constexpr auto kInfantry = "usa_infantry";

protomodel::skill::Skill Skill(const char* id) {
  protomodel::skill::Skill skill;
  skill.id = id;
  skill.level = 1;
  skill.rarity = 1;
  return skill;
}

class SecondDevice : public Journey {
 protected:
  // The edit works on the backend's profile, not on the client's. The wait ends when the client
  // holds another profile object, so whatever was read from the former one before this call is out
  // of date after it.
  void OnOtherDevice(const std::function<void(Profile&)>& edit) {
    const auto before = MetaServer::Profile();
    StandIn().EditProfile(before->Id(), edit);
    Until([&] { return MetaServer::Profile() != before; }, "the new profile");
  }
  void PutSkill(const char* id, int slot = 0, int rarity = 1) {
    auto skill = Skill(id);
    skill.rarity = rarity;
    OnOtherDevice([&](Profile& profile) { profile.inventory->cards.At(kInfantry)->skillBySlot.Set(slot, skill); });
  }
  // The way is the text on the button: "Choose skill" while the slot is empty, "Replace" when
  // PutSkill has filled it before.
  void OpenSkillsOnOffer(const std::string& way) {
    ExpectMenu();
    GlobalServices::Get<ILegacyStateSwitcher>()->GoToUnitInfo({}, kInfantry, false, "");
    Click("Skills/ManageButton");
    ClickText(way);
    Expect("AvailableSkillsView/SpinButton");
  }
  // Looks at slot 0, where PutSkill puts a skill unless told otherwise.
  static std::string HeldSkill() {
    return MetaServer::Profile()->inventory->cards.At(kInfantry)->skillBySlot.Get(0).OrEmpty().id;
  }
};

TEST_F(SecondDevice, AnEventPassIsNotSoldTwiceNorAfterItsEvent) {
  Start({.player = "veteran"});
  Click("EventsButton");
  Click("SprintPage/BuyButton");
  Expect("BuyEventPassPopupView/BuyButton");
  // A purchase elsewhere only exchanges the button for a mark, and the popup stays. When the event
  // itself is gone, there is nothing left to show and the popup closes.
  OnOtherDevice(
      [](Profile& profile) { FindById("sprint_victory", profile.eventsCollection->activeEvents)->isPremium = true; });
  Expect("BuyEventPassPopupView/Purchased");
  ExpectGone("BuyEventPassPopupView/BuyButton");
  OnOtherDevice([](Profile& profile) { profile.eventsCollection->activeEvents.clear(); });
  ExpectGone("BuyEventPassPopupView");
}

TEST_F(SecondDevice, APassPromisesNoMoreLevelsThanAreLeft) {
  Start({.player = "veteran"});
  for (const auto* const step : {"ShopButton", "OffersTab", "BattlePassOffer/BuyButton"}) Click(step);
  Expect("AdvancedOption/BuyButton");
  // Sets the level so that just this many blocks remain: with 50 blocks, leave(2) gives level 48.
  // With none left, the option that promises levels has to go.
  const auto leave = [this](int levels) {
    OnOtherDevice([levels](Profile& profile) {
      auto& pass = *profile.battlePass;
      pass.level = static_cast<int>(MetaServer::Config()->battlePasses.At(pass.id)->blocks.size()) - levels;
    });
  };
  leave(2);
  Expect("AdvancedOption", "2 levels at once");
  leave(0);
  ExpectGone("AdvancedOption");
}

TEST_F(SecondDevice, CardsLoseTheSignOfAnOfferThatIsOver) {
  Start({.player = "veteran"});
  Click("TroopsButton");
  // The sign is seen first, so that its absence below comes from the end of the offer.
  Expect("usa_heavy_tank/OfferImage");
  OnOtherDevice([](Profile& profile) { profile.offersCollection->activeOffers.clear(); });
  ExpectGone("usa_heavy_tank/OfferImage");
}

// One of the same id, after the end of the former one.
TEST_F(SecondDevice, TheNextOfferIsShownWithItsOwnBonus) {
  Start({.player = "veteran"});
  const auto renew = [this](int bonus) {
    OnOtherDevice([=](Profile& profile) {
      auto& offers = profile.offersCollection->activeOffers;
      std::erase_if(offers, [](const auto& offer) { return offer->id != "supplies"; });
      // The later start marks this as another offer, though its id is the same.
      ++offers.front()->startTime;
      offers.front()->bonusPercent = bonus;
    });
  };
  // The second round matters most: the banner already shows 60 under this id and must change to
  // 70. Below, the shop has to do the same while it is open.
  for (const int bonus : {60, 70}) {
    renew(bonus);
    Expect("OffersBanner", Format("+{0}%", bonus));
  }
  Click("ShopButton");
  Expect("SpecialOffers", "+70%");
  renew(80);
  Expect("SpecialOffers", "+80%");
}

// He presses before his device, which has slept, knows of the purchase.
TEST_F(SecondDevice, NobodyPaysForWhatHasComeWhileHisLineWasSilent) {
  Start({.player = "veteran", .services = [](ContainerBuilder& builder) {
           builder.Register<OpenFeatures>(Lifetime::Singleton).AsImplementedInterfaces();
         }});
  PlayerPrefs::SetString("GrowthFundPopupShown", "01/01/2200 00:00:00");  // The road would offer one by itself.
  // The way leads from the menu to the button, and buy is what the other device does to the
  // profile when it pays for the same thing.
  struct Sale {
    std::vector<const char*> way;
    const char* button;
    void (*buy)(Profile&);
  };
  const Sale sales[] = {
      {{"RatingRoadButton", "NationsTab"},
       "NationsFundPanel/BuyGrowthFund",
       [](Profile& profile) { profile.growthFunds.At("USA")->isPremium = true; }},
      {{"RatingRoadButton", "GloryRoadPanel/BuyGrowthFund"},
       "GrowthFundPopupView/PurchaseButton",
       [](Profile& profile) { profile.leagues->growthFund.Set().activated = true; }},
      {{"EventsButton", "SprintPage/BuyButton"},
       "BuyEventPassPopupView/BuyButton",
       [](Profile& profile) { FindById("sprint_victory", profile.eventsCollection->activeEvents)->isPremium = true; }},
      {{"ShopButton", "OffersTab", "SpecialOffers/InfoButton"},
       "OfferSceneUIWindow/BuyButton",
       [](Profile& profile) {
         // An offer is bought in two steps: the purchase is counted, and the offer leaves the
         // active ones.
         profile.purchasedOfferAmountById["tank"] = 1;
         std::erase_if(profile.offersCollection->activeOffers, [](const auto& offer) { return offer->id == "tank"; });
       }},
      {{"ShopButton", "OffersTab", "BattlePassOffer/BuyButton"},
       "SuperbOption/BuyButton",
       [](Profile& profile) { profile.battlePass->purchased = true; }},
  };
  for (const auto& [way, button, buy] : sales) {
    SCOPED_TRACE(button);
    for (const auto* const step : way) Click(step);
    Expect(button);
    // The order matters. The note of the purchase is held up first, then he presses, and only when
    // the backend has met that call does the purchase from elsewhere arrive. Were the profile
    // changed before the press, the button would have gone and nothing would be tried.
    StandIn().SetTrouble(Backend::Trouble::Late, RpcMethod::SaveClient);
    Click(button);
    Until([this] { return StandIn().HasMetTrouble(); }, "the note of the purchase");
    OnOtherDevice(buy);
    StandIn().SetTrouble(Backend::Trouble::None);
    // The three checks below look for what must not come, so they need time in which it could. The
    // sheet would mean that he is asked to pay again.
    Wait(5s);
    EXPECT_FALSE(Find("Sheet"));
    EXPECT_FALSE(Find("UIWidgetPopupSomethingWentWrong"));
    EXPECT_FALSE(Find(button));
    ReturnToMenu(*this);
  }

  // But he can pay for a better pass than he has.
  const std::string season = MetaServer::Profile()->battlePass->id;
  // The last sale above has left the pass purchased. These products go beyond it, so the sheet
  // must still open for them; cancelling keeps the second from meeting a pass that the first has
  // changed.
  for (const auto& [item, product] : {std::pair(ItemData{season}, "battle_pass_plus"),
                                      std::pair(ItemData{"season_plus", "season"}, "battle_pass_plus_sale")}) {
    SCOPED_TRACE(product);
    GlobalServices::Get<IIAPPurchaser>()->Purchase(item, product, {}).Forget();
    Expect("Sheet");
    ClickText("Cancel");
    ExpectGone("Sheet");
  }
}

TEST_F(SecondDevice, JokersCostWhatTheirOfferSays) {
  Start({.player = "veteran"});
  const auto setShards = [&](int shards) {
    OnOtherDevice([&](Profile& profile) {
      auto& card = *profile.inventory->cards.At("usa_artillery");
      card.subLevel = 2;
      card.shards = shards;
    });
  };
  // A level takes 18, so 12 shards leave 6 for the jokers to make up. With 11 there are 7 missing
  // and the offer has to change; with 18 nothing is missing and it closes.
  setShards(12);
  Click("TroopsButton");
  Click("Deck/UnitCardSlot7/AtRest");
  Click("Deck/UpgradeButton");
  // The texts on the button are read before the change, because any difference from them counts as
  // the new price. It is used once for each way to the popup, from the deck and from the jokers'
  // button.
  const auto expectToFollow = [&](int shards) {
    Expect("JokersOfferPopup/YesButton");
    const auto price = Texts("JokersOfferPopup/YesButton");
    setShards(shards);
    Until([&] { return Texts("JokersOfferPopup/YesButton") != price; }, "the new price");
  };
  expectToFollow(11);
  Click("JokersOfferPopup/NoButton");
  Click("JokersButton");
  expectToFollow(12);
  setShards(18);  // as many as the next level takes
  ExpectGone("JokersOfferPopup");
}

// One thing the player can't afford: the way to it, the popup that then offers to make up the
// price, and the change that makes this needless.
struct Lack {
  const char* card;  // whose screen it is, or null
  std::vector<const char*> way;
  const char* question;
  void (*buy)(Profile&);
  int tokens;  // that the player has
};
// The level equals the number of blocks, so there is no next one to pay for.
void ReachTopOfPass(Profile& profile) {
  const auto season = MetaServer::Config()->battlePasses.Get(profile.battlePass->id);
  profile.battlePass->level = static_cast<int>(season->blocks.size());
}
// The tokens decide which question comes. For the next level of the pass, 100 tokens lead to the
// popup that sells it, and 0 to the one that sells currency.
const Lack kLacks[] = {
    {"usa_tank",
     {"TrainButton"},
     "ExchangeCurrencyWindow",
     [](Profile& profile) { ++profile.inventory->cards.At("usa_tank")->subLevel; },
     100},
    {kInfantry,
     {"MasteryTab", "MasteryButtons/UpgradeButton"},
     "ExchangeCurrencyWindow",
     [](Profile& profile) { ++profile.inventory->cards.At(kInfantry)->masteryLevel; },
     100},
    {"usa_tank",
     {"SkinsTab", "PriceHolder", "BuyButton"},
     "BuyCurrencyWindow",
     [](Profile& profile) {
       // Gives every skin in the configuration to its unit, so it doesn't matter which one the way
       // has picked. AddOnce keeps a skin that is already there from being entered twice.
       for (const auto& [id, skin] : MetaServer::Config()->unitSkins)
         AddOnce(std::string(id), profile.inventory->unitSkins[skin->cardId].Set().availableSkins);
     },
     0},
    {nullptr, {"BattlePassButton", "BuyNextLevelButton"}, "BattlePassBuyLevelPopup", &ReachTopOfPass, 100},
    {nullptr, {"BattlePassButton", "BuyNextLevelButton"}, "BuyCurrencyWindow", &ReachTopOfPass, 0},
    // What he lacked may also come by itself.
    {nullptr,
     {"ShopButton", "CratesTab", "Lootboxes/SlotCurrencyImage", "BuySingle"},
     "ExchangeCurrencyWindow",
     [](Profile& profile) { profile.currencies[protomodel::common::CurrencyId::Coins] = 1000; },
     100},
};

TEST_F(SecondDevice, NobodyMakesUpThePriceOfWhatHeHasGotThere) {
  Start({.player = "veteran"});
  ExpectMenu();
  // A copy and not a pointer, since every case starts by putting this state back. Otherwise a
  // level or skin from an earlier case would still be there.
  const auto untouched = *MetaServer::Profile();
  for (const auto& [card, way, question, buy, tokens] : kLacks) {
    SCOPED_TRACE(way.back());
    OnOtherDevice([&, tokens = tokens](Profile& profile) {
      profile = untouched;
      // All currencies go and only the tokens of the case come back, so that the price is sure to
      // be lacking.
      profile.currencies.Clear();
      profile.currencies[protomodel::common::CurrencyId::Tokens] = tokens;
    });
    ExpectMenu();
    if (card) GlobalServices::Get<ILegacyStateSwitcher>()->GoToUnitInfo({}, card, false, "");
    for (const auto* const step : way) Click(step);
    Expect(question);
    OnOtherDevice(buy);
    ExpectGone(question);
    // The popup has to go without having exchanged anything, so the tokens are what the case gave
    // him.
    EXPECT_EQ(MetaServer::Profile()->GetCurrencyAmount(protomodel::common::CurrencyId::Tokens), tokens);
    ReturnToMenu(*this);
  }
}

// Under the same name there may be other goods at another price, on a new day too.
TEST_F(SecondDevice, NobodyBuysWhatHasComeInTheMeantime) {
  Start({.player = "veteran"});
  for (const auto* const step : {"ShopButton", "DailyTab", "DailyOffers/SlotCurrencyImage"}) Click(step);
  Expect("ConfirmPurchaseUIWindow/YesButton");
  // Every item gets new goods and a new price and keeps the rest. The confirmation was given for
  // the former ones, so it must close without buying. Opened again, it names 765.
  OnOtherDevice([](Profile& profile) {
    for (auto& offer : profile.dailyOffers->items) {
      offer->reward = "Coins#17";
      offer->priceAmount = 765;
    }
  });
  const auto coins = [] { return MetaServer::Profile()->GetCurrencyAmount(protomodel::common::CurrencyId::Coins); };
  const auto before = coins();
  ExpectGone("ConfirmPurchaseUIWindow");
  EXPECT_EQ(coins(), before);
  Click("DailyOffers/SlotCurrencyImage");
  Expect("ConfirmPurchaseUIWindow", "765");
  Click("ConfirmPurchaseUIWindow/NoButton");
  ExpectGone("ConfirmPurchaseUIWindow");

  for (const auto* const step : {"CratesTab", "Lootboxes/SlotCurrencyImage"}) Click(step);
  Expect("BuySingle");
  // Here the window needn't close. It is enough that the open crate shows its new price.
  OnOtherDevice([](Profile& profile) {
    for (auto& crate : profile.dailyLootboxes->items) crate->priceAmount = 765;
  });
  Expect("BuySingle", "765");
}

TEST_F(SecondDevice, NoSkillIsOfferedThatTheUnitHasGotMeanwhile) {
  Start({.player = "veteran"});
  OpenSkillsOnOffer("Choose skill");
  const std::string name = Texts("AvailableSkillsView/NameText").front();
  const auto& skills = MetaServer::Config()->skillCollection->skills;
  // The screen gives only the translated name, so the id is found by translating the title of each
  // skill in the configuration.
  const auto first = std::ranges::find_if(
      skills, [&](const auto& skill) { return Translate(skill.second->localizationTitle) == name; });
  // Without a match there would be no entry to take the id from, so the test has to stop here.
  ASSERT_NE(first, skills.end());
  // The skill goes into slot 1 while one is being chosen for another slot: a unit that has it
  // anywhere isn't offered it again.
  PutSkill(std::string(first->first).c_str(), 1);
  Until([&] { return std::ranges::count(Texts("AvailableSkillsView/NameText"), name) == 0; }, "the skill to go");
}

TEST_F(SecondDevice, ARarityIsPromisedThatThePriceBuys) {
  Start({.player = "veteran"});
  PutSkill("unit_drill");
  ExpectMenu();
  GlobalServices::Get<ILegacyStateSwitcher>()->GoToUnitInfo({}, kInfantry, false, "");
  for (const auto* const step : {"Skills/ManageButton", "SkillViews1/UpgradeRarityButton"}) Click(step);
  const auto next = [this] { return Join(Texts("NextRaritySkillView"), " "); };
  Expect("NextRaritySkillView");
  const auto uncommon = next();
  PutSkill("unit_drill", 0, 2);
  // The view promised the rarity after 1. With the skill at 2 it must promise the one after that,
  // or the price would buy something else than is shown.
  Until([&] { return next() != uncommon; }, "the next rarity but one");
  // Nothing comes after Legendary, so the view has nothing left to promise.
  PutSkill("unit_drill", 0, static_cast<int>(protomodel::cards::Rarity::Legendary));
  ExpectGone("NextRaritySkillView");
}

TEST_F(SecondDevice, ADrawnSkillIsPutWhereAnotherHasComeMeanwhile) {
  Start({.player = "veteran"});
  OpenSkillsOnOffer("Choose skill");
  // The choice was opened for an empty slot, which is filled only now. So after the draw the old
  // skill must be set beside the new one, and picking the new one must replace it.
  PutSkill("unit_drill");
  Click("SpinButton");
  Click("SkipRouletteButton");
  Expect("OldSkillView");
  Click("NewSkillView/Pick");
  Until([] { return HeldSkill() != "unit_drill"; }, "the new skill");
}

// The backend keeps one drawn skill until it is taken.
TEST_F(SecondDevice, NoSkillIsTakenThatWasDrawnForAnotherUnit) {
  Start({.player = "veteran"});
  PutSkill("unit_drill");
  OpenSkillsOnOffer("Replace");
  Click("SpinButton");
  Click("SkipRouletteButton");
  Expect("NewSkillView/Pick");
  // The drawn skill is exchanged for one that waits for the tank, while the view was opened for
  // the infantry. It has to close, as what it shows can no longer be picked for this unit.
  OnOtherDevice([](Profile& profile) {
    auto& waiting = profile.inventory->temporarySkill.Set();
    waiting.cardId = "usa_tank";
    waiting.skill = Skill("unit_drill");
  });
  ExpectGone("UnitSkillLuckySpinView");
}

}  // namespace
}  // namespace game
