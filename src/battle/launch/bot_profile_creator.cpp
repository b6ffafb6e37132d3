/*
 * Decides which bot the player meets and builds a profile for it. BotComplexityController picks a
 * prototype by its needs, and Request::For draws the variants of its build orders.
 * CreateBotProfile then gives a new profile a look, a nation and a rating near the player's, and
 * passes it to BotDeckGenerator, which needs nation and rating to be there.
 * GenerateBotProfilesPool repeats this for several places with one request.
 * CreateFakeProfileForBot goes the other way and makes up a profile from what the battle knows of
 * a bot.
 */
#include "battle/launch/bot_profile_creator.h"

#include <algorithm>

#include "battle/content/engine_db.h"
#include "battle/contracts/battle_profile_holder.h"
#include "battle/launch/bot_deck_generator.h"
#include "battle/session/completed_tutorial_battles.h"
#include "framework/locators/global_services.h"
#include "framework/time/time_service.h"
#include "framework/utils/display_text.h"
#include "meta/needs/need_checker.h"
#include "meta/rules/local_profile_manager.h"
#include "meta/server/meta_server.h"
#include "platform/core/guid.h"
#include "platform/core/random.h"
#include "platform/lockstep/prototype.h"
#include "protomodel/config/config.h"
#include "protomodel/customization/customization.proto.h"
#include "protomodel/find_by_hash.h"
#include "protomodel/player/profile.h"
#include "protomodel/subscription/subscription.proto.h"
#include "simulation/bot/bot.h"
#include "ui/visual/visual_config.h"

namespace game::launch {
namespace {

using battle::EngineDB;
using protomodel::cards::Nation;
using protomodel::config::Config;
using protomodel::player::Profile;

constexpr int kBattlesAgainstNamedBots = 5;  // after these, bots pass for people outside training

std::int64_t NowMilli() { return ToEpochMilli(GlobalServices::Get<ITimeService>()->GetCurrentUtcTime()); }

bool CanUseBot(const battle::BotComplexity& entry) {
  const auto needs = entry.Needs(EngineDB::Assets());
  return EngineNeedChecker::CheckNeed(needs, nullptr, true);
}

template <class Entries>
std::string DrawId(const Entries& entries) {
  return entries.empty() ? "" : std::string(GetRandom(entries).second->id);
}

// A bot with a configured look shows it in training and during the player's first five battles
// against bots, with battlesBot from 0 to 4. After that the function returns early and leaves what
// CreateProfile set. A bot without such a look gets a random name, avatar and frame in either
// case.
void SetBotNameAndCustomization(Profile& bot, const Profile& player, const Config& config,
                                const BotProfileCreator::Request& request) {
  const auto* const look = VisualConfigProvider::BotVisualConfig().TryGetBotContainer(request.botPrototype.id);
  if (look && !request.isTraining && player.clientInfo.OrEmpty().battlesBot >= kBattlesAgainstNamedBots) return;
  bot.SetName(look ? look->GetLocalizedBotName() : GetRandomPlayerName(""));
  bot.SetAvatar(look ? look->iconId : DrawId(config.profileAvatars));
  bot.SetFrame(look ? look->frameId : DrawId(config.profileFrames));
}

// Follows the tutorial: Germany until the first three battles are completed, the USA for the
// fourth and Germany again for the fifth. After that, one of the enabled nations is drawn.
Nation GetBotNation(const Config& config, battle::TutorialBattles completed) {
  if (!completed.first || !completed.second || !completed.third) return Nation::Germany;
  if (!completed.fourth) return Nation::USA;
  return completed.fifth ? GetRandom(config.common->nationsEnabled) : Nation::Germany;
}

// The spread grows with the rating of the player's selected nation, so a player at 0 meets a bot
// at 0.
std::int32_t CalculateBotRating(const Profile& player) {
  const auto rating = static_cast<float>(player.rating.Get(player.SelectedNation()));
  const auto variance = battle::BotStrength::kRatingVariance * rating;
  return static_cast<std::int32_t>(Random::Between(rating - variance, rating + variance));
}

}  // namespace

BotComplexityController::Choice BotComplexityController::GetBot(const battle::BotComplexityConfigurationData& data,
                                                                std::int32_t botIndex) {
  // The order of the settings matters, as the first entry whose needs are met wins, whatever the
  // index. Just this branch sets isFtue.
  if (const auto necessary = std::ranges::find_if(data.settings, CanUseBot); necessary != data.settings.end())
    return {necessary->bot, true};
  const auto& bots = data.dynamicComplexityBots;
  // Starts at the player's index, or at the last bot if the index is beyond it, and goes down to
  // easier ones: with 4 bots and index 9 it tries 3, 2, 1 and 0. An empty list or a negative index
  // skips the loop and leads to the default.
  for (auto i = std::min<std::ptrdiff_t>(botIndex, std::ssize(bots) - 1); i >= 0; --i)
    if (const auto& entry = *(bots.begin() + i); CanUseBot(entry)) return {entry.bot};
  return {data.defaultBot};
}

BotProfileCreator::Request BotProfileCreator::Request::For(battle::AssetRefEntityPrototype botPrototype,
                                                           bool isTraining, Nation botNation) {
  // The variants are drawn here and kept in the request, so that all profiles made from it follow
  // the same build orders.
  return {botPrototype, isTraining, botNation,
          battle::PrepareBotVariantIndexes(EngineDB::Assets(), EngineDB::Get(botPrototype),
                                           [] { return Random::Between(0.0f, 1.0f); })};
}

Profile BotProfileCreator::CreateBotProfile(const Profile& playerProfile, const Config& metaConfig,
                                            const Request& request) {
  const auto& prototype = EngineDB::Get(request.botPrototype);
  // Null if the prototype has no Bot component. The deck size then counts as 0, which leaves it to
  // CalculateBotDeckSize.
  const auto* const settings = prototype.Get<simulation::Bot>();
  const auto completed = session::CompletedTutorialBattles();

  auto bot = LocalProfileManager::CreateProfile(metaConfig);
  SetBotNameAndCustomization(bot, playerProfile, metaConfig, request);
  // The new GUID keeps bots of the same prototype apart, for instance within one pool.
  bot.info.Set().id = prototype.Path() + NewGuid();
  bot.SetSelectedNation(request.botNation == Nation::NoNation ? GetBotNation(metaConfig, completed)
                                                              : request.botNation);
  bot.subscription = protomodel::subscription::Subscription();
  // Has to precede Generate, which derives the levels of cards and buildings from this rating.
  bot.SetCurrentRating(CalculateBotRating(playerProfile));
  BotDeckGenerator::Generate(
      bot, metaConfig,
      {.buildOrders = battle::FindBuildOrders(EngineDB::Assets(), prototype, request.chosenBotBuildingOrderIndexes),
       .deckSize = BotDeckGenerator::CalculateBotDeckSize(playerProfile, metaConfig, settings ? settings->deckSize : 0,
                                                          completed.first),
       .nowMilli = NowMilli()});
  return bot;
}

std::vector<battle::RoomPlayerProfile> BotProfileCreator::GenerateBotProfilesPool(const Profile& playerProfile,
                                                                                  const Config& metaConfig,
                                                                                  const Request& request,
                                                                                  int maxPlayers) {
  std::vector<battle::RoomPlayerProfile> pool;
  // Rating, cards and levels are drawn anew for each bot. With maxPlayers at 0 the pool stays
  // empty.
  for (int i = 0; i < maxPlayers; ++i)
    pool.push_back(battle::MakeBattleProfile(CreateBotProfile(playerProfile, metaConfig, request), metaConfig));
  return pool;
}

Profile BotProfileCreator::CreateFakeProfileForBot(const simulation::RuntimePlayer& bot) {
  const auto config = MetaServer::Config();
  Profile profile;
  auto& info = profile.info.Set();
  info.id = bot.id;
  info.name = bot.name;
  info.modified = NowMilli();
  for (const auto nation : config->common->nationsEnabled) {
    const bool isOwn = static_cast<std::int32_t>(nation) == bot.nation;
    // The bot's own nation gets its real rating, the others a random one below it, such as 0 to
    // 999 for 1000. A rating of 0 or less is used for all nations, as there is no range to draw
    // from.
    profile.rating[nation] = isOwn || bot.rating <= 0 ? bot.rating : Random::Between(0, bot.rating);
  }
  profile.gameInfo.Set().battlesWon = Random::Between(5, 20);
  profile.gameInfo->battlesLost = Random::Between(5, 20);
  profile.customization.Set().avatars.Set();
  // A default that stays if no frame in the config matches the hash in bot.frame. The config is
  // searched because the battle's data holds hashes of icon and frame instead of their ids.
  profile.customization->frames.Set().selected = "Frame0";
  if (const auto avatar = TryGetByHashcode(config->profileAvatars, bot.icon))
    profile.customization->avatars->selected = avatar->id;
  if (const auto frame = TryGetByHashcode(config->profileFrames, bot.frame))
    profile.customization->frames->selected = frame->id;
  return profile;
}

}  // namespace game::launch
