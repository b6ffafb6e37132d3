/*
 * Creates a bot for a player who leaves, surrenders or is set up to have one, and destroys it when
 * he connects. A new bot usually waits first: ActivateBot sets its timer, Update counts it down
 * and Start lets it play. So a Bot entity may exist that doesn't play yet, and only isBot tells
 * the difference. The strength of buildings and units is worked out again when a bot comes or
 * goes, which is why the order of creating, destroying and scaling matters.
 */
#include "simulation/bot/bot_activation_system.h"

#include "platform/core/format.h"
#include "platform/lockstep/frame.h"
#include "simulation/bot/bot.h"
#include "simulation/bot/bot_helper.h"
#include "simulation/buildings/building.h"
#include "simulation/buildings/building_data.h"
#include "simulation/combat/damageable.h"
#include "simulation/flow/events.h"
#include "simulation/flow/players.h"
#include "simulation/model/runtime_config.h"
#include "simulation/model/runtime_player.h"
#include "simulation/skills/events.h"
#include "simulation/squads/squad.h"
#include "simulation/squads/squad_life.h"

namespace game::simulation {
namespace {

// Above zero, so that the bot starts from Update and not inside the change of the game's state.
constexpr FP kDelayAtStart = 0.01_fp;  // seconds

// The system's name fills {0}, so the arguments of a call begin at {1}, which is the method's
// name.
template <class... Arguments>
void Log(const Frame& frame, std::string_view text, const Arguments&... arguments) {
  frame.Log(Severity::Info, Format(text, "BotActivationSystem", arguments...));
}

bool IsWantedFromStart(const Frame& frame, PlayerRef player) {
  // A player without data isn't given a bot from the start.
  const auto* const data = frame.PlayerData<RuntimePlayer>(player);
  return data && data->activateBot;
}

// Buildings that stand already become as strong as new ones are with the bot, or without him. Their damage stays:
// nobody repairs his base by dropping the line. Unfinished ones get their strength when they are done. A bot's coming
// doesn't change the headquarters' pillboxes, but one that he has finished becomes as strong as the others again.
void ScaleBuildings(Frame& frame, PlayerRef player) {
  for (auto [entity, building, damageable, owner] : frame.Filter<Building, Damageable, PlayerComponent>()) {
    const auto* const data = frame.Find(building.assetConf);
    // The bot's entity has to be created or destroyed before this runs, because the lookup tells
    // coming from going.
    if (owner.value == player && building.isBuilt && data &&
        (data->buildingType != ConstructionType::HQFortification || !TryGetBotRef(frame, player)))
      PostInitialize(frame, entity, damageable, IsDamaged(damageable));
  }
}

// The squads that a weaker bot has recruited become as strong as the player's own.
void RestoreUnits(Frame& frame, PlayerRef player) {
  for (auto [entity, squad, owner] : frame.Filter<Squad, PlayerComponent>()) {
    if (owner.value != player) continue;
    for (const auto unit : frame.Resolve(squad.units)) {
      auto* const damageable = frame.Get<Damageable>(unit);
      // The dead are left out, so that they don't get health again.
      if (!damageable || !IsAlive(*damageable)) continue;
      // The old share has to be taken off before PostInitialize changes it. With three units of 80
      // that become 100 each, the squad goes from 240 to 260, 280 and 300.
      squad.maxHealth -= MaxHealth(*damageable);
      PostInitialize(frame, unit, *damageable, IsDamaged(*damageable));
      squad.maxHealth += MaxHealth(*damageable);
    }
    // Once for each squad, when all of its units have their new health.
    RecalculateValues(frame, squad, false);
  }
}

Bot* CreateBot(Frame& frame, PlayerRef player) {
  const auto entity = frame.Create(frame.Setup<RuntimeConfig>().botPrototypeRef);
  auto* const bot = frame.Get<Bot>(entity);
  if (!bot) {
    Log(frame, "{0}:{1} failed to create bot for player: {2}", "CreateBot", player);
    // Without a Bot component the entity is of no use, and nothing would find it later to remove
    // it.
    frame.Destroy(entity);
    return nullptr;
  }
  // The owner must be set before the buildings are scaled, since ScaleBuildings looks for the bot
  // by its player.
  if (auto* const owner = frame.Get<PlayerComponent>(entity)) owner->value = player;
  if (bot->buildingHealthScale > 0) ScaleBuildings(frame, player);
  return bot;
}

void Start(Frame& frame, Bot& bot) {
  bot.isBot = true;
  frame.Raise<EventBotActivated>();
}

void ActivateBot(Frame& frame, PlayerRef player, FP cooldown, bool playerDisconnected) {
  Log(frame, "{0}:{1} start. Time: {2}; Player ref: {3}; by disconnection: {4}", "ActivateBot", frame.GameTime(),
      player, playerDisconnected);
  // A bot that exists is kept, whether it plays or still waits; only the reason for it is updated.
  if (auto* const bot = frame.Get<Bot>(TryGetBotRef(frame, player))) {
    bot->isReplacingPlayer = playerDisconnected;
    // A countdown that runs isn't started again: with 12 seconds left, a second call with a
    // cooldown of 30 leaves the 12.
    if (!bot->isBot && bot->activateTimer <= 0) bot->activateTimer = cooldown;
    return Log(frame, "{0}:{1} bot existed before. Set cooldown for activation: {2}", "ActivateBot", cooldown);
  }
  auto* const bot = CreateBot(frame, player);
  if (!bot) return;
  bot->isReplacingPlayer = playerDisconnected;
  // Without a cooldown a new bot plays at once, as Update passes over timers that are not above
  // zero.
  if (cooldown > 0)
    bot->activateTimer = cooldown;
  else
    Start(frame, *bot);
  Log(frame, "{0}:{1} creates bot. Set cooldown for activation: {2}", "ActivateBot", cooldown);
}

void DeactivateBot(Frame& frame, PlayerRef player) {
  Log(frame, "{0}:{1} start deactivate bot for player: {2}", "DeactivateBot", player);
  const auto entity = TryGetBotRef(frame, player);
  // A bot that the setup wants from the start stays, even when its player connects.
  if (!entity || IsWantedFromStart(frame, player)) return;
  Log(frame, "{0}:{1} bot successfully deactivated for player: {2}", "DeactivateBot", player);
  // Has to be read now, because the component goes with the entity.
  const bool hasScaledBuildings = frame.Get<Bot>(entity)->buildingHealthScale > 0;
  frame.Destroy(entity);
  // Comes after Destroy, so that the buildings are worked out without the bot.
  if (hasScaledBuildings) ScaleBuildings(frame, player);
  RestoreUnits(frame, player);
  frame.Raise<EventBotDeactivated>();
}

}  // namespace

void BotActivationSystem::Update(Frame& frame) {
  // The countdown advances only in frames that aren't predicted.
  if (frame.IsPredicted()) return;
  for (auto [entity, bot, owner] : frame.Filter<Bot, PlayerComponent>()) {
    // Passes over bots that play already and those with no countdown.
    if (bot.isBot || bot.activateTimer <= 0) continue;
    bot.activateTimer -= frame.DeltaTime();
    if (bot.activateTimer <= 0) Start(frame, bot);
  }
}

void BotActivationSystem::OnGameStateChanged(Frame& frame, GameState gameState) {
  if (gameState != GameState::Battle) return;
  // A player who is set up with a bot gets it whether he is connected or not; the others get one
  // only if they are away.
  for (const auto [entity, avatar, owner] : frame.Filter<PlayerAvatar, PlayerComponent>())
    if (IsWantedFromStart(frame, owner.value))
      ActivateBot(frame, owner.value, kDelayAtStart, false);
    else if (!frame.IsConnected(owner.value))  // This system has slept until now, and missed his leaving.
      OnPlayerDisconnected(frame, owner.value);
}

void BotActivationSystem::OnPlayerConnected(Frame& frame, PlayerRef player) {
  Log(frame, "{0}:{1} player connected {2}", "OnPlayerConnected", player);
  // May find no bot, or one that stays; the event is raised all the same.
  DeactivateBot(frame, player);
  frame.Raise<EventOnPlayerConnected>(player);
}

void BotActivationSystem::OnPlayerDisconnected(Frame& frame, PlayerRef player) {
  const auto cooldown = frame.Setup<RuntimeConfig>().activateBotCooldown;
  Log(frame, "{0}:{1} activating bot after cooldown: {2}", "OnPlayerDisconnected", cooldown);
  ActivateBot(frame, player, cooldown, true);
  frame.Raise<EventOnPlayerDisconnected>(player);
}

void BotActivationSystem::ActivateBotOnPlayerSurrender(Frame& frame, PlayerRef player) {
  Log(frame, "{0}:{1} activate bot for player: {2}", "ActivateBotOnPlayerSurrender", player);
  // Passes true as for a disconnection, so the bot counts as replacing the player although he may
  // still be connected.
  ActivateBot(frame, player, frame.Setup<RuntimeConfig>().activateBotCooldown, true);
  frame.Raise<EventSurrenderedPlayerBotActivated>(player);
}

}  // namespace game::simulation
