/*
 * Derives a price in tokens for single goods and uses it to judge whether things on sale are worth
 * what they cost. PriceList makes one buyer for each rating, then sets the prices, and only then
 * can Tell weigh shop items, offers, funds, passes and draws. What a reward holds is found by
 * granting it to a copy of a buyer and subtracting what he had before, so the buyers stay the same
 * from one item to the next. The answer is printed for each league beside the price, with remarks
 * where a label or the worth falls short.
 */
#include "tools/economy/price_list.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <limits>
#include <map>
#include <ostream>
#include <string>
#include <vector>

#include "backend/draws.h"
#include "backend/game_content.h"
#include "backend/rewards.h"
#include "backend/starting_player.h"
#include "meta/rules/in_game_events_ops.h"
#include "meta/rules/lists.h"
#include "platform/core/format.h"
#include "protomodel/battlepass/battlePass.proto.h"
#include "protomodel/cards/joker.proto.h"
#include "protomodel/config/config.h"
#include "protomodel/events/draw.proto.h"
#include "protomodel/events/gacha.proto.h"
#include "protomodel/events/sprint.proto.h"
#include "protomodel/growthfund/growthfund.proto.h"
#include "protomodel/leagues/league.proto.h"
#include "protomodel/shop/offers.proto.h"
#include "protomodel/shop/shop.proto.h"
#include "protomodel/unitskin/unitSkin.proto.h"
#include "tools/economy/goods.h"

namespace game::economy {
namespace {

using protomodel::cards::Rarity;
using protomodel::common::CurrencyId;

constexpr int kRatings[] = {100, 700, 2500};  // of buyers in the first, the third and the last league
constexpr int kTimes = 200;                   // that each buys it, as chance may decide what he gets
constexpr int kOpenings = 60;                 // of a draw in a row: some rewards come after a number of them
constexpr int kWeeksPoints = 150;             // in a sprint, with three battles a day

// What a label promises: so many percent off the price, or so many on top of it.
struct Label {
  int discount = 0;
  int profit = 0;

  // What it should say at most where the goods are worth so many times their price.
  int Truth(double ratio) const {
    // At a ratio of 1.25 a discount may say 20 % (1 - 1 / 1.25) and a profit 25 %. Goods worth
    // less than their price give a negative number.
    return static_cast<int>(std::lround(100 * (discount > 0 ? 1 - 1 / ratio : ratio - 1)));
  }
};

class PriceList {
 public:
  explicit PriceList(std::ostream& out) : _out(out), _config(LoadGameContent()) {
    for (const int rating : kRatings) {
      // The buyers are made alike and differ in the rating set below, so the columns differ by
      // league or by chance.
      auto profile = StartingPlayer(GameContentFolder(), "recruit").CreateProfile(_config);
      for (const auto& [id, card] : _config.cards) Grant(id, _config, profile);
      profile.rating[protomodel::cards::Nation::USA] = rating;
      _buyers.push_back(std::move(profile));
    }
    PriceGoods();
  }

  void Tell() {
    // The prices are tokens for one piece, so a token buys 1 / price of them: 0.05 is shown as
    // 20.00. Goods with a price of 0 are left out, which also avoids dividing by it.
    _out << "A token is worth";
    for (const auto& [good, price] : _prices)
      if (price > 0 && !good.starts_with("Coat")) _out << Format("\n{0,10:F2} {1}", 1 / price, good);
    _out << Format("\n\n{0,-40} {1,8} {2,10} {3,8} {4,8} {5,10} {6,7}\n", "In tokens", "price", "league 1", "3", "5",
                   "label", "true");
    // An empty productId means that the item is sold for a currency of the game; otherwise its
    // price is that of the product.
    for (const auto& [id, item] : _config.shopItems)
      Weigh(id, item->productId.empty() ? InTokens(item->priceCurrency, item->priceAmount) : InTokens(item->productId),
            item->reward, {item->discount, item->bonus});
    TellOffers();
    TellFunds();
    TellPasses();
    TellDraws();
  }

 private:
  using Give = std::function<void(Profile& buyer)>;

  double InTokens(CurrencyId currency, std::int64_t amount) const {
    // at() throws for a currency without a price, so a gap stops the report instead of passing for
    // something free.
    return static_cast<double>(amount) * _prices.at(std::string(ToString(currency)));
  }
  double InTokens(const std::string& productId) const {
    // At 100 tokens for a dollar, a product with a price of 5 costs 500.
    return _config.products.At(productId)->price * _tokensForDollar;
  }

  Goods GoodsIn(const std::string& reward) const {
    auto buyer = _buyers.front();
    Grant(reward, _config, buyer);
    return GoodsOf(buyer, _config) - GoodsOf(_buyers.front(), _config);
  }

  // A good costs what the smallest pack that holds nothing else asks for it, and a card what the cheapest offer does.
  void PriceGoods() {
    // The order matters: tokens are the unit, the rate for a dollar follows from packs of tokens,
    // packs sold for money need that rate, and daily offers and coats need the prices of the
    // currencies that they ask for.
    const std::string tokens(ToString(CurrencyId::Tokens));
    _prices[tokens] = 1;
    _tokensForDollar = std::numeric_limits<double>::max();
    // The pack with the fewest tokens for a dollar sets the rate: 500 for 5 and 1200 for 10 give
    // 100 and 120, and 100 is kept.
    for (const auto& [id, item] : _config.shopItems)
      if (const auto goods = GoodsIn(item->reward);
          !item->productId.empty() && goods.size() == 1 && goods.contains(tokens))
        _tokensForDollar = std::min(
            _tokensForDollar, static_cast<double>(goods.at(tokens)) / _config.products.At(item->productId)->price);
    for (const auto& [id, item] : _config.shopItems) {
      const auto goods = GoodsIn(item->reward);
      const bool isForTokens = item->priceCurrency == CurrencyId::Tokens && item->priceAmount > 0;
      // Only a pack with a single good tells what that good costs, and only if it is sold for
      // money or tokens.
      if (goods.size() != 1 || (item->productId.empty() && !isForTokens)) continue;
      const auto& [good, amount] = *goods.begin();
      const double price = item->productId.empty() ? item->priceAmount : InTokens(item->productId);
      // The dearest rate is kept: 1000 coins for 50 tokens are 0.05 each, 5000 for 200 are 0.04,
      // and 0.05 stays. Tokens keep their price of 1.
      if (good != tokens) _prices[good] = std::max(_prices[good], price / static_cast<double>(amount));
    }
    for (const auto& [id, item] : _config.dailyOffersItems) {
      using Kind = protomodel::shop::RewardType;
      if (item->type != Kind::Shards && item->type != Kind::Mastery) continue;
      auto& price = _prices[item->type == Kind::Shards ? CardsOf(item->rarity) : kMasteryPoints];
      const double asked = InTokens(item->priceCurrency, item->pricePerUnit);
      // Here the cheapest wins, also against a price that a pack has set above; 0 means that there
      // is none yet.
      price = price == 0 ? asked : std::min(price, asked);
    }
    // emplace leaves an existing price alone, so the rate of the jokers serves only for cards that
    // nothing above has priced.
    for (const auto& [rarity, rate] : _config.jokersSettings->byRarity)
      _prices.emplace(CardsOf(static_cast<Rarity>(rarity)), rate->exchangeRateFromHardByLeague.Get(0));
    for (const auto& [id, skin] : _config.unitSkins)
      _prices[CoatOf(id)] = InTokens(skin->currencyId, skin->priceAmount);
  }

  double WorthOf(const Goods& goods) const {
    // Goods without a price count as nothing.
    double worth = 0;
    for (const auto& [good, amount] : goods)
      if (const auto price = _prices.find(good); price != _prices.end())
        worth += price->second * static_cast<double>(amount);
    return worth;
  }

  void Weigh(const std::string& name, double price, const std::string& reward, Label label = {}) {
    Weigh(name, price, [&](Profile& buyer) { Grant(reward, _config, buyer); }, label);
  }
  void Weigh(const std::string& name, double price, const Give& give, Label label = {}, int pieces = 1) {
    // What costs nothing is not weighed, which also keeps the ratio below from dividing by zero.
    if (price <= 0) return;
    double least = std::numeric_limits<double>::max();
    _out << Format("{0,-40} {1,8:F0}  ", name, price);
    for (const auto& player : _buyers) {
      double worth = 0;
      // Takes the mean over kTimes grants, each to a fresh copy, so no trial builds on an earlier
      // one. Where one grant holds several pieces, the worth is that of one: 60 openings worth
      // 6000 count as 100.
      for (int i = 0; i < kTimes; ++i) {
        auto buyer = player;
        give(buyer);
        worth += WorthOf(GoodsOf(buyer, _config) - GoodsOf(player, _config)) / kTimes / pieces;
      }
      // The league that gets the least decides whether a label holds.
      least = std::min(least, worth);
      _out << Format(" {0,8:F0}", worth);
    }
    if (const int promised = std::max(label.discount, label.profit); promised > 0) {
      // With a price of 100, a least worth of 125 and a discount of 30, the truth is 20, so the
      // line shows -30 % beside -20 % and says that it promises too much.
      const int truth = label.Truth(least / price);
      const int sign = label.discount > 0 ? -1 : 1;
      _out << Format(" {0,8} % {1,5} %{2}", sign * promised, sign * truth,
                     promised > truth ? "  promises too much" : "");
    }
    if (least < price / 2) _out << "  worth less than half";
    _out << "\n";
  }

  void TellOffers() {
    for (const auto& [id, offer] : _config.subOffers) {
      if (offer->slots.Get(1) == "PassPremium") continue;  // the season's pass itself, for less
      std::string goods;
      // Joined with commas, the slots are granted as one reward.
      for (const auto& [slot, item] : offer->slots) goods += item + ",";
      Weigh(id,
            offer->productId.empty() ? InTokens(offer->firstCurrencyId, offer->firstPriceAmountInt)
                                     : InTokens(offer->productId),
            goods, {.discount = offer->discount});
    }
  }

  void TellFunds() {
    for (const auto& [id, fund] : _config.growthFunds) {
      // A fund for a nation that is not enabled is left out; one without such a condition goes on.
      if (fund->nationLevelCondition && !IsListed(fund->nationLevelCondition->nation, _config.common->nationsEnabled))
        continue;
      std::string goods;
      // All steps are counted, so the worth is that for a buyer who reaches the last one.
      for (const auto& [step, reward] : fund->rewards) goods += reward->premiumReward + ",";
      Weigh(Format("fund {0}", id), InTokens(fund->productId), goods, {.profit = fund->profitPercent});
    }
    std::string goods;
    for (const auto& reward : _config.ratingRewards) goods += reward->growthFundReward + ",";
    // The number in discount is passed as a profit here, so it is judged as so much on top of the
    // price.
    Weigh("fund of the road", InTokens(_config.growthFund->productId), goods, {.profit = _config.growthFund->discount});
  }

  void TellPasses() {
    for (const auto& [id, season] : _config.battlePasses) {
      if (season->typeForReset != protomodel::battlepass::TypeForReset::Initial) continue;
      std::string goods;
      for (const auto& [level, block] : season->blocks) goods += block->rewardPremium + ",";
      Weigh(Format("season {0}", id), InTokens(season->productId), goods);
      // Weighs the step up alone: the difference between the two prices against superbAdvReward.
      Weigh(Format("season {0}, elite on top of plus", id),
            InTokens(season->superbProductId) - InTokens(season->advProductId), season->superbAdvReward);
    }
    for (const auto& [id, sprint] : _config.sprintEvents) {
      // Rewards up to kWeeksPoints are counted: one at 150 points is in, one at 151 is not.
      std::string goods;
      for (const auto& [points, reward] : sprint->premiumRewards)
        if (points <= kWeeksPoints) goods += reward->reward + ",";
      if (!sprint->productId.empty()) Weigh(Format("pass of {0}", id), InTokens(sprint->productId), goods);
    }
  }

  void TellDraws() {
    // Both kinds of draw share this and differ in openOnce. The openings of a trial run on one
    // buyer, so whatever depends on their number can take effect, and Weigh divides by kOpenings
    // because the price is for one.
    const auto open = [this](const std::string& id, const auto& config, const auto& openOnce) {
      Weigh(
          id, InTokens(config.currencyId, config.priceAmount),
          [&](Profile& buyer) {
            // The event has to be active before it is looked up, as the result is dereferenced.
            InGameEventsOps::ActivateEventById(id, buyer, _config);
            FeatureItems(_config, buyer);
            auto& event = *FindById(id, buyer.eventsCollection->activeEvents);
            for (int i = 0; i < kOpenings; ++i) openOnce(config, event, _config, buyer);
          },
          {}, kOpenings);
    };
    for (const auto& [id, draw] : _config.eventsCollection->draws) open(id, *draw, OpenDraw);
    for (const auto& [id, gacha] : _config.gachaEvents) open(id, *gacha, OpenGacha);
  }

  std::ostream& _out;
  const Config _config;
  // In the order of kRatings, so the first one, with whom GoodsIn measures, has the lowest rating.
  std::vector<Profile> _buyers;
  std::map<std::string, double> _prices;  // in tokens, by good
  double _tokensForDollar = 0;
};

}  // namespace

void TellWhatIsSold(std::ostream& out) { PriceList(out).Tell(); }

}  // namespace game::economy
