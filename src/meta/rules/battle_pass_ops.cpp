/*
 * Carries a player through battle pass seasons: it picks the season, turns matches and purchases
 * into points and levels, and hands out the level rewards. The state lives in the profile's
 * `battlePass`, beside a timer that counts matches; the configuration is only read. A season
 * starts in two steps, PrepareSeason, which may fail and changes nothing, then BeginSeason, which
 * overwrites the pass. Matches reach the pass through AddPassPoints, bought levels through
 * RaiseLevel, and both keep points and level in step. Level rewards go through TakeBlockReward,
 * which sets the claimed flag that its callers test first.
 */
#include "meta/rules/battle_pass_ops.h"

#include <algorithm>

#include "framework/logging/log_manager.h"
#include "meta/items/amounts.h"
#include "meta/items/item_parser.h"
#include "meta/rules/condition_checker.h"
#include "meta/rules/item_effects.h"
#include "platform/core/event.h"
#include "platform/core/text.h"
#include "protomodel/clock.h"
#include "protomodel/config/config.h"
#include "protomodel/player/profile.h"
#include "protomodel/subscription/subscription.proto.h"

namespace game {
namespace {

using namespace protomodel::battlepass;
using namespace protomodel::rpc;
using protomodel::SynchronizedNow;
using protomodel::common::CurrencyId;
using Season = BattlePassOps::Season;

// Stands for "no season runs" in the result of GetActiveFamily; Update compares against it, so a
// real family must not use this name.
constexpr std::string_view kNoFamily = "NONE";
// The key isn't tied to a season, and Reset leaves the timer alone, so a count that has begun
// carries over into the next season.
constexpr std::string_view kBattlesTimer = "bp_battle";

const LoggerOf<BattlePassOps> s_log;

// Logs and hands the result back, so that a refusal fits into one return statement. The result may
// be an enum value, false, 0 or nullptr.
template <class Result, class... Values>
Result Fail(Result result, std::string_view message, const Values&... values) {
  s_log.Error(message, values...);
  return result;
}

// Takes the number of blocks for the highest level, which holds as long as the configuration
// numbers its levels 1, 2, 3 and so on without gaps.
int TopLevel(const Season& season) { return static_cast<int>(season.blocks.size()); }

bool CheckActive(const Season& season, std::string_view operation) {
  return BattlePassOps::IsActive(season) ||
         Fail(false, "BattlePassOps.{0}: pass \"{1}\" is not active", operation, season.id);
}

// The player keeps the same distance above the threshold of the level.
void RaiseLevel(BattlePass& pass, const Season& season, int levels) {
  // With thresholds of 0 and 100, a player at level 1 with 30 points gets to level 2 with 30 +
  // (100 - 0) = 130. The points have to change before `pass.level`, since the old threshold is
  // looked up by it. Nothing is clamped here: the callers keep the new level within TopLevel.
  const auto pointsOf = [&](int level) -> std::int64_t { return season.blocks.Get(level).OrEmpty().points; };
  AddWrapping(pass.points, pointsOf(pass.level + levels) - pointsOf(pass.level));
  pass.level += levels;
}

// A season that is ready to begin. Nothing in the profile changes before all of it is known.
struct SeasonStart {
  // Points into the configuration, and stays null when no season suits. `quests.error` is set in
  // that case, so test the error before using the season.
  const Season* season = nullptr;
  BattlePassOps::GeneratedWeeks quests;
};

SeasonStart PrepareSeason(const Profile& profile, const Config& config, const Season* oldSeason,
                          std::string_view family, bool fresh) {
  const auto* const season = BattlePassOps::ChooseSuitable(profile, config, oldSeason, family, fresh);
  if (!season) return {.quests = {.error = "suitable battle pass config was not found"}};
  return {season, BattlePassOps::GenerateWeeksQuests(config, *season, profile.battlePass.OrEmpty(), fresh)};
}

// Needs a start without an error, because the season is dereferenced unchecked. `purchasedType`
// and `reloadAmount` aren't reset here: the first is read by ChooseSuitable at a restart, the
// second counts the restarts.
void BeginSeason(SeasonStart start, Profile& profile, const Config& config) {
  auto& pass = profile.battlePass.Set();
  pass.id = start.season->id;
  pass.purchased = false;
  pass.points = 0;
  pass.level = 1;
  pass.blocks.Clear();
  // Each configured level gets an empty, unclaimed entry. GetBlockReward answers NoSuchLevel for a
  // level without one, and TakeAllAvailableBattlePassRewards walks these entries, not the
  // configuration.
  for (const auto& [level, block] : start.season->blocks) pass.blocks[level].Set();
  pass.weeks = std::move(start.quests.weeks);
  // Has to come last, since it works on the quests of the weeks that were stored just above.
  BattlePassOps::CheckProfileStateNeedEvent(profile, config);
}

bool IsClaimed(const BattlePassBlock& block, bool premium) {
  return premium ? block.rewardPremiumClaimed : block.rewardClaimed;
}

const protomodel::String& RewardOf(const BattlePassBlockConfig& block, bool premium) {
  return premium ? block.rewardPremium : block.reward;
}

// The caller has checked that the level is reached, that its entry exists in the pass and that the
// reward is unclaimed. A level missing from the configuration is reported before the flag is set,
// so it stays unclaimed. New items are appended to those already in `items`.
BattlePassOps::Error TakeBlockReward(Profile& profile, const Config& config, const Season& season, int level,
                                     bool premium, Items& items) {
  const auto& blockConfig = season.blocks.Get(level);
  if (!blockConfig) return Format("block {0} config not found", level);
  auto& block = *profile.battlePass->blocks.At(level);
  (premium ? block.rewardPremiumClaimed : block.rewardClaimed) = true;
  std::ranges::move(GrantItems(RewardOf(*blockConfig, premium), profile, config), std::back_inserter(items));
  return std::nullopt;
}

// Returns how many of a level's two rewards are worth the player's attention.
int CountRewards(int level, const Season& season, const Profile& profile, const Config& config) {
  const auto& pass = *profile.battlePass;
  // A reward counts when it is unclaimed, its token can be parsed, and it isn't a skin the player
  // has. This affects the counts alone: TakeAllAvailableBattlePassRewards still claims a skin that
  // is owned.
  const auto counts = [&](bool premium) {
    if (IsClaimed(pass.blocks.Get(level).OrEmpty(), premium)) return false;
    const auto item = ItemParser::TryParseToken(RewardOf(season.blocks.Get(level).OrEmpty(), premium), config);
    return item && !(item->As<UnitSkinItem>() && HasInProfile(*item, profile, config));
  };
  return (counts(false) ? 1 : 0) + (pass.purchased && counts(true) ? 1 : 0);
}

}  // namespace

const Season* BattlePassOps::FindSeason(const Profile& profile, const Config& config, std::string_view operation) {
  if (!profile.battlePass) return Fail(nullptr, "BattlePassOps.{0}: BattlePass is null", operation);
  const auto& id = profile.battlePass->id;
  // The returned pointer refers to the season inside `config` and doesn't keep it alive, unlike
  // the shared pointer from GetConfig.
  if (const auto& season = config.battlePasses.Get(id)) return &*season;
  return Fail(nullptr, "BattlePassOps.{0}: pass config for ID \"{1}\" not found", operation, id);
}

std::shared_ptr<const Season> BattlePassOps::GetConfig(const Config& config, std::string_view passId) {
  return config.battlePasses.Get(passId).Hold();
}

bool BattlePassOps::IsActive(const Season& season) { return IsActive(season, SynchronizedNow()); }

bool BattlePassOps::IsActive(const Season& season, std::int64_t now) {
  // Both ends belong to the season: with an `endTime` of 2592000000 it is still active at that
  // millisecond and over at the next.
  return season.startTime <= now && now <= season.endTime;
}

bool BattlePassOps::IsActive(const Config& config, std::string_view passId) {
  const auto& season = config.battlePasses.Get(passId);
  // The order matters: `season` may be null for an unknown ID and is dereferenced only after the
  // test.
  return !IsBlank(passId) && season && IsActive(*season);
}

std::string BattlePassOps::GetActiveFamily(const Config& config) {
  const auto now = SynchronizedNow();
  // When several seasons run at once, the first in the order of the map decides.
  for (const auto& [id, season] : config.battlePasses)
    if (season->startTime < now && now <= season->endTime) return season->family;
  return std::string(kNoFamily);
}

const Season* BattlePassOps::ChooseSuitable(const Profile& profile, const Config& config, const Season* oldSeason,
                                            std::string_view family, bool fresh) {
  // A fresh start, or one without a family, looks for an Initial season. Otherwise it is Superb if
  // the player bought the superb pass or the old season was itself a Superb one, and Base in the
  // remaining cases.
  auto wanted = TypeForReset::Initial;
  if (!fresh && !family.empty()) {
    const bool wasSuperb = profile.battlePass.OrEmpty().purchasedType == PurchasedType::SuperbPurchase ||
                           (oldSeason && oldSeason->typeForReset == TypeForReset::Superb);
    wanted = wasSuperb ? TypeForReset::Superb : TypeForReset::Base;
  }
  // The first season that has the wanted type, is active and fits the player's purchases wins.
  // Without one the result is null, which PrepareSeason turns into an error.
  for (const auto& [id, season] : config.battlePasses)
    if (season->typeForReset == wanted && IsActive(*season) &&
        ConditionChecker::SuitePurchasesPriceRange(season->priceOfPurchasesMin, season->priceOfPurchasesMax,
                                                   profile.gameInfo.OrEmpty()))
      return &*season;
  return nullptr;
}

BattlePassOps::Error BattlePassOps::InitializeNew(Profile& profile, const Config& config, const Season* oldSeason,
                                                  std::string_view family, bool fresh) {
  auto start = PrepareSeason(profile, config, oldSeason, family, fresh);
  if (start.quests.error) return start.quests.error;
  BeginSeason(std::move(start), profile, config);
  return std::nullopt;
}

void BattlePassOps::Update(Profile& profile, const Config& config) {
  const auto family = GetActiveFamily(config);
  // With no season running the old pass stays as it is, even after its end. Its rewards are
  // granted once another season runs.
  if (family == kNoFamily) return;
  const auto id = profile.battlePass.OrEmpty().id;
  const auto oldSeason = id.empty() ? nullptr : GetConfig(config, id);
  if (oldSeason) {
    // The family is compared, not the ID, so a player who restarted into another season of the
    // same family stays there.
    if (oldSeason->family == family && IsActive(*oldSeason)) return;
    CompleteOld(profile, *oldSeason, config);
  } else if (!id.empty()) {
    s_log.Warning("BattlePassOps.Update: battle pass config for ID \"{0}\" not found", id);
    Reset(profile);
  }
  // If this fails, the pass has already been reset and keeps an empty ID. The next Update then
  // skips the branches above and tries again without granting anything twice.
  if (const auto error = InitializeNew(profile, config, oldSeason.get(), family, true))
    s_log.Error("BattlePassOps.Update: {0}", *error);
}

void BattlePassOps::CompleteOld(Profile& profile, const Season& season, const Config& config) {
  // Runs Reset when the function is left, after the grants. Resetting earlier would clear the ID,
  // level and claimed flags that the grants are based on.
  const Subscription reset([&] { Reset(profile); });
  TakeAllAvailableBattlePassRewards(profile, season, config);
}

void BattlePassOps::Reset(Profile& profile) {
  auto& pass = profile.battlePass.Set();
  pass = {};
  // Levels count from 1, so a cleared pass has to be put on the first one explicitly.
  pass.level = 1;
}

RefreshBattlePassResponse::Result BattlePassOps::Refresh(Profile& profile, const Config& config) {
  using Result = RefreshBattlePassResponse::Result;
  const auto* const season = FindSeason(profile, config, "Refresh");
  if (!season) return Result::Failed;
  auto& pass = *profile.battlePass;
  if (!pass.purchased) return Fail(Result::PremiumLocked, "BattlePassOps.Refresh: pass in not purchased");
  if (pass.level < TopLevel(*season))
    return Fail(Result::LevelUnavailable, "BattlePassOps.Refresh: level {0} not reached yet", TopLevel(*season));
  // Prepared before the grants, so that a failure leaves the pass and its rewards untouched.
  // Passing false for `fresh` asks for a restart season and lets begun quests survive.
  auto start = PrepareSeason(profile, config, season, season->family, false);
  if (start.quests.error) return Fail(Result::Failed, "BattlePassOps.Refresh: {0}", *start.quests.error);
  // The grants need the old blocks and their claimed flags, which BeginSeason replaces.
  TakeAllAvailableBattlePassRewards(profile, *season, config);
  AddWrapping(pass.reloadAmount, 1);
  BeginSeason(std::move(start), profile, config);
  return Result::Success;
}

std::optional<std::string> BattlePassOps::ProcessMatchEnd(Profile& profile, const Config& config, bool win) {
  const auto* const season = profile.battlePass ? FindSeason(profile, config, "ProcessMatchEnd") : nullptr;
  if (!season) return std::nullopt;
  // The match is counted before the season is checked, so matches after its end count too. With
  // `battlesPerDay` of 2, the third match gives a count of 3 and is over the limit; it earns
  // `pointsMin`, whether won or lost.
  const bool isOverLimit = IncBattlesCount(profile, *season, SynchronizedNow()) > season->battlesPerDay;
  if (!IsActive(*season)) return std::nullopt;
  const int fullPoints = win ? season->pointsPerWin : season->pointsPerLose;
  const auto delta = static_cast<int>(WithBonus(isOverLimit ? season->pointsMin : fullPoints, profile, config));
  if (delta <= 0) return std::nullopt;
  AddPassPoints(profile, config, delta);
  return Format("{0}#{1}", PassPointsItem::PassPointsId, delta);
}

int BattlePassOps::IncBattlesCount(Profile& profile, const Season& season, std::int64_t now) {
  auto& timer = profile.timers[kBattlesTimer];
  // The window opens with the first match after the previous one has ended, not at midnight. A
  // match exactly at the end still belongs to the old window. The length is stored in the timer,
  // so a changed `battlesResetPeriod` applies from the next window on.
  if (!timer || protomodel::EndOf(timer->started, timer->value) < now) {
    timer.Set().started = now;
    timer->value = season.battlesResetPeriod;
    timer->payloadLong = 0;
  }
  AddWrapping(timer->payloadLong, 1);
  return static_cast<int>(timer->payloadLong);
}

std::int64_t BattlePassOps::WithBonus(std::int64_t points, const Profile& profile, const Config& config) {
  // Without subscription settings or an active subscription the points stay as they are. With a
  // multiplier of 1.5, 10 points become 15.
  if (!config.subscriptionSettings || !profile.GetSubscriptionStatus(SynchronizedNow(), false)) return points;
  return Scale(points, config.subscriptionSettings->passPointsMultiplier);
}

void BattlePassOps::AddPassPoints(Profile& profile, const Config& config, int delta) {
  if (!profile.battlePass) return s_log.Error("BattlePassOps.AddPassPoints: BattlePass is null");
  if (delta <= 0) return s_log.Error("BattlePassOps.AddPassPoints: Delta is not positive, skipped");
  auto& pass = *profile.battlePass;
  const auto* const season = pass.id.empty() ? nullptr : FindSeason(profile, config, "AddPassPoints");
  if (!season || !IsActive(*season)) return;
  AddWrapping(pass.points, delta);
  // One gain may pass several levels: with thresholds 0, 100 and 250, a player at level 1 who gets
  // to 300 points lands on level 3. Taking the maximum keeps the level from falling, for instance
  // when a new configuration raises the thresholds.
  for (const auto& [level, block] : season->blocks)
    if (block->points <= pass.points) pass.level = std::max(pass.level, level);
}

BuyBattlePassLevelResponse::Result BattlePassOps::AddPassLevels(Profile& profile, const Config& config, int delta,
                                                                bool forFree) {
  using Result = BuyBattlePassLevelResponse::Result;
  const auto* const season = FindSeason(profile, config, "AddPassLevels");
  if (!season) return Result::Failed;
  if (delta <= 0) return Fail(Result::Failed, "BattlePassOps.AddPassLevels: Delta is not positive, skipped");
  if (!CheckActive(*season, "AddPassLevels")) return Result::PassUnavailable;
  auto& pass = *profile.battlePass;
  const int top = TopLevel(*season);
  if (pass.level >= top)
    return Fail(Result::MaxLevelReached, "BattlePassOps.AddPassLevels: max level {0} reached", top);
  // Computed in 64 bits, because a large `delta` could overflow an int and slip past the limit. A
  // request that goes too far is refused whole, not cut down: 3 levels from level 1 of 3 would
  // give 4.
  if (const auto level = std::int64_t{pass.level} + delta; level > top)
    return Fail(Result::MaxLevelReached, "BattlePassOps.AddPassLevels: level {0} exceeds max available {1}", level,
                top);
  if (!forFree) {
    const auto cost = std::int64_t{delta} * season->levelUpCost;
    if (const auto tokens = profile.GetCurrencyAmount(CurrencyId::Tokens); tokens < cost)
      return Fail(Result::NotEnoughResources, "BattlePassOps.AddPassLevels: not enough currency: have {0}, need {1}",
                  tokens, cost);
    // The last check is behind us here, so tokens are taken only when the levels are sure to be
    // added.
    AddWrapping(profile.currencies[CurrencyId::Tokens], -cost);
  }
  RaiseLevel(pass, *season, delta);
  return Result::Success;
}

bool BattlePassOps::ApplyLevelItem(Profile& profile, const Config& config, int amount) {
  if (!profile.battlePass) return Fail(false, "BattlePassOps.ApplyLevelItem: BattlePass is nil");
  const auto* const season = FindSeason(profile, config, "ApplyLevelItem");
  if (!season || !CheckActive(*season, "ApplyLevelItem")) return false;
  // Unlike a purchase, an item is cut down to the levels that are left: 5 levels at level 2 of 3
  // add one. At the top `delta` is 0, which AddPassLevels refuses, so the result is false.
  const int delta = std::min(amount, TopLevel(*season) - profile.battlePass->level);
  return AddPassLevels(profile, config, delta, true) == BuyBattlePassLevelResponse::Result::Success;
}

PurchaseBattlePassResponse::Result BattlePassOps::PreparePurchase(const Profile& profile, const Config& config,
                                                                  std::string_view passId, std::string_view productId) {
  using Result = PurchaseBattlePassResponse::Result;
  const auto& pass = profile.battlePass;
  // A missing pass gets past this test and is reported by FindSeason, after which `pass` can be
  // dereferenced.
  if (pass && pass->id != passId)
    return Fail(Result::Failed, R"(BattlePassOps.PreparePurchase: wrong passId "{0}", expected "{1}")", passId,
                pass->id);
  const auto* const season = FindSeason(profile, config, "PreparePurchase");
  if (!season) return Result::Failed;
  if (!CheckActive(*season, "PreparePurchase")) return Result::PassUnavailable;
  if (pass->purchased) return Fail(Result::AlreadyApplied, "BattlePassOps.PreparePurchase: pass already purchased");
  if (season->productId != productId && season->advProductId != productId && season->superbProductId != productId)
    return Fail(Result::WrongProduct, "BattlePassOps.PreparePurchase: wrong product ID \"{0}\"", productId);
  return Result::Success;
}

// Checks neither the product nor whether the pass was bought already; PreparePurchase answers
// those questions and changes nothing itself.
void BattlePassOps::Purchase(Profile& profile, const Config& config, const Season& season, bool advanced, bool superb) {
  auto& pass = profile.battlePass.Set();
  pass.purchased = true;
  pass.purchasedType = superb ? PurchasedType::SuperbPurchase : PurchasedType::StandardPurchase;
  // Cuts the bonus to the levels that are left: 10 levels at level 1 of 3 add 2. The lower bound
  // of 0 keeps a pass above the top level, as after a shortened configuration, from losing levels.
  if (advanced) RaiseLevel(pass, season, std::max(std::min(season.advLevels, TopLevel(season) - pass.level), 0));
  if (superb) GrantItems(season.superbAdvReward, profile, config);
}

bool BattlePassOps::ApplyPremiumItem(Profile& profile, const Config& config) {
  if (!profile.battlePass) return Fail(false, "ApplyPremiumItem: BattlePass is nil");
  const auto* const season = FindSeason(profile, config, "ApplyPremiumItem");
  if (!season || !CheckActive(*season, "ApplyPremiumItem")) return false;
  if (profile.battlePass->purchased)
    return Fail(false, "BattlePassOps.ApplyPremiumItem: try add premium item when \"{0}\" pass already purchased",
                season->id);
  // Opens the premium track but leaves `purchasedType` alone, so the item doesn't count as a
  // superb purchase in ChooseSuitable.
  profile.battlePass->purchased = true;
  return true;
}

BattlePassOps::Reward<TakeBattlePassRewardResponse> BattlePassOps::GetBlockReward(Profile& profile,
                                                                                  const Config& config, int level,
                                                                                  bool premium) {
  using Result = TakeBattlePassRewardResponse::Result;
  const auto refuse = [](Result result, std::string_view reason) -> Reward<TakeBattlePassRewardResponse> {
    return {{}, Fail(result, "BattlePassOps.GetBlockReward: {0}", reason)};
  };
  const auto* const season = FindSeason(profile, config, "GetBlockReward");
  if (!season) return {{}, Result::Failed};
  const auto& pass = *profile.battlePass;
  if (level > pass.level) return refuse(Result::LevelUnavailable, Format("level {0} not reached yet", level));
  if (premium && !pass.purchased)
    return refuse(Result::PremiumLocked, "trying to get a premium reward from a free pass");
  // Level 0 or a negative one passes the test against the reached level and is caught here.
  // TakeBlockReward relies on the entry being there.
  const auto& block = pass.blocks.Get(level);
  if (!block) return refuse(Result::NoSuchLevel, Format("block {0} not found", level));
  if (IsClaimed(*block, premium))
    return refuse(Result::AlreadyTaken, Format("block {0} {1}reward already taken", level, premium ? "premium " : ""));
  Items items;
  if (const auto error = TakeBlockReward(profile, config, *season, level, premium, items))
    return refuse(Result::Failed, *error);
  return {std::move(items), Result::Success};
}

// Doesn't ask whether the season is active, since Update calls it for seasons that are over. The
// `season` must be the one of the player's pass. The items returned have already been granted.
Items BattlePassOps::TakeAllAvailableBattlePassRewards(Profile& profile, const Season& season, const Config& config) {
  const auto& pass = profile.battlePass.OrEmpty();
  Items items;
  if (IsBlank(pass.id)) return items;
  for (const auto& [level, block] : pass.blocks) {
    for (const bool premium : {false, true}) {
      if (level > pass.level || (premium && !pass.purchased) || IsClaimed(*block, premium)) continue;
      // A level that fails is logged and skipped, so that it doesn't hold back the rewards of the
      // others.
      if (const auto error = TakeBlockReward(profile, config, season, level, premium, items))
        s_log.Error("BattlePassOps.CompleteOld: unable to pick up reward: {0}", *error);
    }
  }
  return items;
}

int BattlePassOps::GetAvailableRewardsCount(const Profile& profile, const Config& config) {
  const auto& pass = profile.battlePass;
  if (!pass) return Fail(0, "BattlePassOps.GetAvailableRewardsCount: BattlePass is null");
  const auto& season = config.battlePasses.Get(pass->id);
  if (!season) return Fail(0, "GetAvailableRewardsCount: BattlePass config is null");
  int count = 0;
  for (const auto& [level, block] : pass->blocks)
    if (level <= pass->level) count += CountRewards(level, *season, profile, config);
  return count;
}

int BattlePassOps::GetFirstRewardOrCurrentLevelIndex(const Profile& profile, const Config& config) {
  const auto* const season = FindSeason(profile, config, "GetFirstRewardOrCurrentLevelIndex");
  if (!season) return 0;
  const auto& pass = *profile.battlePass;
  // The current level isn't looked at, because it is the answer anyway when no earlier level has a
  // reward waiting. The result is a level counted from 1, and 0 means that there is no season.
  for (int level = 1; level < std::min(pass.level, static_cast<int>(pass.blocks.size())); ++level)
    if (CountRewards(level, *season, profile, config) > 0) return level;
  return pass.level;
}

}  // namespace game
