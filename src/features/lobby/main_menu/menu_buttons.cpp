/*
 * Turns the profile and the config into the marks, counts and texts on the menu's buttons. The
 * free functions work out what can be upgraded, collected or reached, and the components put the
 * results on their widgets. The battle button and the upgrade mark follow the profile by
 * themselves, while the draw and road buttons wait for a call of UpdateView. The road button's
 * update also settles which fund its next click will open.
 */
#include "features/lobby/main_menu/menu_buttons.h"

#include <algorithm>

#include "features/events/draw/draw_model.h"
#include "features/growth_funds/providers/growth_fund_provider.h"
#include "features/lobby/ranked_match_status_keeper.h"
#include "framework/feature_flags/feature_flags.h"
#include "framework/feature_flags/feature_names.h"
#include "framework/locators/global_services.h"
#include "framework/scene/view_extensions.h"
#include "meta/items/item.h"
#include "meta/rules/card_collection.h"
#include "meta/rules/league_ops.h"
#include "meta/rules/lists.h"
#include "meta/server/follow_profile.h"
#include "meta/server/meta_server.h"
#include "platform/localisation/localisation.h"
#include "protomodel/config/config.h"
#include "protomodel/events/in_game_event.h"
#include "protomodel/leagues/league.proto.h"
#include "protomodel/mastery/mastery.proto.h"
#include "protomodel/player/inventory/inventory.h"
#include "protomodel/player/profile.h"
#include "ui/items/item_facts.h"
#include "ui/visual/item_looks.h"
#include "ui/widgets/progress_bars.h"

namespace game::lobby {
namespace {

using protomodel::cards::Card;
using protomodel::config::Config;
using protomodel::player::Profile;

bool IsMasteryUpgradeAvailable(const Card& card, const Profile& profile, const Config& config) {
  if (card.masteryLevel >= config.common.OrEmpty().maxMasteryLevel) return false;
  // The settings are those of the level to be reached: a card at mastery 2 is judged by the entry
  // for 3. Without such an entry, or with a card level below its unitLevel, there is no upgrade.
  const auto& next = config.masterySettings.OrEmpty().masteryConfigByMasteryLevel.Get(card.masteryLevel + 1);
  if (!next || card.level < next->unitLevel) return false;
  const auto& price = next->masteryPriceByRarity.Get(CardCollection::GetCardRarity(card.id, config));
  // A rarity without a price can't be upgraded. The inventory is read without a check because the
  // cards that get here come out of it.
  return price && profile.inventory->GetMasteryPoints(card.id) >= price->masteryPoints;
}

// The troops show neither nations nor buildings that are switched off.
bool IsShown(const Card& card, const Config& config) {
  const auto& settings = config.cards.Get(card.id);
  return settings && CardExt::IsShown(*settings, config) &&
         (!CardCollection::IsBuilding(*settings) ||
          GlobalServices::Get<IFeatureFlags>()->IsActive(FeatureNames::featureBuildingCards));
}

bool CanUpgrade(const Card& card, const Profile& profile, const Config& config) {
  if (!IsShown(card, config)) return false;
  // Mastery is asked before the card's level, since a card at its highest level may still gain
  // mastery and would be turned away below.
  if (IsMasteryUpgradeAvailable(card, profile, config)) return true;
  const auto settings = CardCollection::GetCardsSettings(card, config);
  if (!settings || card.level >= settings->maxLevel) return false;
  // Sub-levels cost coins, and the step to the next level costs shards once they are all done.
  // With four sub-levels, a card at sub-level 3 needs coins, and at 4 it needs shards by the price
  // of its present level.
  if (card.subLevel >= settings->subLevels) return card.shards >= settings->upCostByLevel.Get(card.level);
  return profile.IsEnoughCurrency(protomodel::common::CurrencyId::Coins,
                                  CardCollection::CardSubLevelUpCost(card, config));
}

// How far the player has come from one reward to the next, and how far that is. At the road's end that is its last
// part.
std::pair<int, int> WayToNextReward(int rating, const Config& config) {
  const int next = config.GetNextRatingRewardIndex(rating);
  // Without a next reward both numbers are zero, which the button takes as a sign to hide its
  // progress text.
  if (next < 0) return {};
  const int from = next > 0 ? config.ratingRewards[next - 1]->points : 0;
  const int length = config.ratingRewards[next]->points - from;
  // With rewards at 100 and 250 and a rating of 160, the way is 60 of 150; a rating of 300
  // measured against the same part stays at 150. The inner max keeps the upper bound from falling
  // below the lower one, which std::clamp doesn't allow.
  return {std::clamp(rating - from, 0, std::max(length, 0)), length};
}

struct FundRewards {
  Items items;
  std::string firstFund;  // with the first of them
};

// The funds are bought and collected on the rating road's own screen.
FundRewards FindFundRewards(const Config& config) {
  const auto funds = GlobalServices::Get<growth_funds::IGrowthFundProvider>();
  const auto provider = GlobalServices::Get<growth_funds::IGrowthFundRewardsProvider>();
  FundRewards rewards;
  for (const auto& [id, fund] : config.growthFunds) {
    if (funds->IsFundLocked(id)) continue;
    std::ranges::move(provider->GetAllReadyToTakeRewards(id, false), std::back_inserter(rewards.items));
    // The list is empty until some fund adds to it, so the first id to find it filled is that of
    // the fund whose rewards stand at the front. FindGoal names the front item, and the click
    // leads to the same fund.
    if (rewards.firstFund.empty() && !rewards.items.empty()) rewards.firstFund = id;
  }
  return rewards;
}

// What the player can collect on the road, first by his rating and then from funds, or else what comes next there.
std::shared_ptr<Item> FindGoal(const Profile& profile, const Config& config, const Items& fundRewards, int waiting) {
  const auto isOpen = [&](const auto& reward) {
    return !IsListed(reward->id, profile.leagues.OrEmpty().collectedRatingRewards);
  };
  const auto reached = std::ranges::find_if(config.ratingRewards, [&](const auto& reward) {
    // A reward is reached by ratingTotalMax, while the next one is sought by the current rating. A
    // player who has fallen thus keeps his claim to what he reached before.
    return reward->points <= profile.ratingTotalMax && isOpen(reward);
  });
  if (reached != config.ratingRewards.end()) return FirstItemOf((*reached)->reward);
  if (!fundRewards.empty()) return fundRewards.front();
  const int next = config.GetNextRatingRewardIndex(profile.RatingTotalCurrent());
  // A next reward that is already collected is no goal. With a highest rating of 210, a current
  // one of 150 and a collected reward at 200, the result is null and the league is named. The same
  // holds if something waits that neither search above has found.
  if (waiting > 0 || next < 0 || !isOpen(config.ratingRewards[next])) return nullptr;
  return FirstItemOf(config.ratingRewards[next]->reward);
}

// His league is named where that is nothing: at the road's end, after a fall below rewards that he has, and while only
// the road's own fund has something for him.
std::string NameOfGoal(const Profile& profile, const Config& config, const Items& fundRewards, int waiting) {
  if (const auto item = FindGoal(profile, config, fundRewards, waiting)) {
    const auto name = VisualConfigUtils::GetName(*item);
    // An item without a name of its own is called by its title.
    return name.empty() ? VisualConfigUtils::GetTitleAndDescription(*item).title : name;
  }
  const auto league = profile.League(config);
  return league ? Translate(league->name) : "";
}

}  // namespace

void LobbyBattleButton::OnWake() {
  // The profile's changes and OnEnable lead to the same update, so the button is right both when
  // it appears and while it is on show.
  _onProfile = FollowProfile(this, [this] { Update(); });
}

void LobbyBattleButton::Update() {
  const auto ranked = GlobalServices::Get<IRankedMatchStatusKeeper>();
  const bool isActive = ranked->IsRankedMatchActive();
  _rankedMark->SetActive(isActive);
  // The badge needs an active match as well, so it can't outlast the mark.
  _newBadge->SetActive(isActive && !ranked->IsRankedFeatureViewed());
}

void LobbyBattleButton::Visit(Fields& fields) {
  fields("_newBadge", _newBadge);
  fields("_rankedMark", _rankedMark);
}

void TroopsButtonView::Init(TroopsButtonModel model) {
  // A later call replaces the handler, so there is one at a time and the button itself needs no
  // new subscription.
  _onClick = std::move(model.OnClick);
  _tutorialFinger->SetActive(model.ShowTutorial);
}

void TroopsButtonView::OnWake() { _button->Clicked.Subscribe(this, &TroopsButtonView::OnClick); }

void TroopsButtonView::OnClick() {
  // The copy keeps the handler alive while it runs, even if it leads to Init and so replaces the
  // stored one.
  if (const auto onClick = _onClick) onClick();
  _tutorialFinger->SetActive(false);
}

void TroopsButtonView::Visit(Fields& fields) {
  fields("_tutorialFinger", _tutorialFinger);
  fields("_button", _button, ".");
}

void UpgradeNotificator::OnWake() {
  _onProfile = FollowProfile(this, [this] { Update(); });
}

void UpgradeNotificator::Update() {
  const auto profile = MetaServer::Profile();
  const auto config = MetaServer::Config();
  // The search stops at the first card that can be upgraded, and no cards mean no mark. Each
  // change of the profile goes through the cards anew, as coins, shards or points may have changed
  // for any of them.
  _mark->SetActive(std::ranges::any_of(profile->inventory.OrEmpty().cards, [&](const auto& entry) {
    return CanUpgrade(*entry.second, *profile, *config);
  }));
}

void DrawMainMenuButton::UpdateView() {
  const int freeDraws = MetaServer::Profile()->CalculateEventsAttentionPointsByType(
      *MetaServer::Config(), [](auto type) { return type == protomodel::events::InGameEventType::Draw; });
  // With the feature off the badge is set to 0 and not left alone, so that an older count doesn't
  // stay.
  _badge->SetValue(GlobalServices::Get<events::DrawAdsFeature>()->IsEnabled() ? freeDraws : 0);
}

void DrawMainMenuButton::Visit(Fields& fields) {
  fields("_button", _button, ".");
  fields("_badge", _badge);
}

void RoadToGloryMainMenuButton::UpdateView(const Profile& profile) {
  const auto config = MetaServer::Config();
  const auto [fundRewards, firstFund] = FindFundRewards(*config);
  const int waitingOnRoad = LeagueOps::GetAllRatingRewardsAmount(profile, *config);
  const int waiting = waitingOnRoad + static_cast<int>(std::ssize(fundRewards));
  // The road's own rewards come first: a fund is remembered only if the road has none waiting.
  // Open passes this on at the click, so it is as fresh as the last update.
  _fundToOpen = waitingOnRoad > 0 ? "" : firstFund;
  _badge->SetValue(waiting);
  const auto [gone, length] = WayToNextReward(profile.RatingTotalCurrent(), *config);
  // The test avoids a division by zero where there is no next reward. A way of 60 out of 150 fills
  // 0.4 of the bar.
  const auto part = length > 0 ? static_cast<float>(gone) / static_cast<float>(length) : 0;
  // Anything that waits fills the bar and turns its text into a call to collect, whatever the
  // rating.
  _progress->SetValueImmediate(waiting > 0 ? 1 : part);
  _goal->SetText(NameOfGoal(profile, *config, fundRewards, waiting));
  SetVisible(_progressText, waiting > 0 || length > 0);
  _progressText->SetText(waiting > 0 ? Translate("Rewards/COLLECT") : Format("{0} / {1}", gone, length));
}

void RoadToGloryMainMenuButton::Visit(Fields& fields) {
  fields("_button", _button, ".");
  fields("_badge", _badge);
  fields("_progress", _progress);
  fields("_goal", _goal);
  fields("_progressText", _progressText);
}

}  // namespace game::lobby
