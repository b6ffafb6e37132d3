/*
 * Runs a battle with views whose inputs come from a second battle that has none. The constructor
 * registers the classes, sets up looks and services, loads the view template, warms the pool up
 * and only then starts the session. Whenever the session asks for a tick's inputs, Inputs advances
 * the unwatched battle that far and answers from its record, so both simulate the same match.
 * Unload shuts the session down before it clears the pool and the services; the destructor calls
 * it and then clears the scene.
 */
#include "battle/views/testing/watched_battle.h"

#include <algorithm>

#include "battle/camera/camera_extensions.h"
#include "battle/content/engine_db.h"
#include "battle/contracts/battle_objects_container.h"
#include "battle/contracts/battle_profile_holder.h"
#include "battle/effects/effect_classes.h"
#include "battle/sound/voice_manager.h"
#include "battle/views/registration.h"
#include "battle/views/view_helpers.h"
#include "framework/assets/asset_provider.h"
#include "framework/pools/pooling_installer.h"
#include "framework/testing/test_log.h"
#include "platform/animation/animation_classes.h"
#include "platform/device/application.h"
#include "platform/lockstep/bit_stream.h"
#include "platform/lockstep_view/conversions.h"
#include "platform/scene/scenes.h"
#include "platform/scene/template.h"
#include "platform/testing/frames.h"
#include "platform/world/world_classes.h"
#include "services/audio/entity_audio.h"
#include "simulation/squads/recruitment.h"
#include "simulation/squads/squad_data.h"
#include "ui/visual/visual_config.h"

namespace game::views {

using namespace simulation;

namespace {

// Built at first use and shared by the watched battles of the process.
const Arena& SharedArena() {
  static const Arena s_arena;
  return s_arena;
}

void RegisterClasses() {
  RegisterAnimationClasses();
  RegisterWorldClasses();
  RegisterAudioClasses();
  PoolingInstaller::RegisterComponents();
  ContainerBuilder unused;
  RegisterVisuals(unused);
  camera::RegisterCameraClasses();
  effects::RegisterEffectClasses();
  sound::RegisterVoiceClasses();
  RegisterViewClasses();
}

// As they come from a room, where the local player needn't be the first.
battle::BattleProfiles MakeParticipants(const Recording& battle) {
  const auto holder = New<battle::BattleProfileHolder>();
  // Runs from the last seat to the first: four players give 3, 2, 1, 0, so the local one is cached
  // last.
  for (auto seat = battle.start.playerCount; seat-- > 0;) {
    // Each seat needs its PlayerData input in the record, as the result is dereferenced unchecked.
    const auto input = std::ranges::find_if(battle.inputs, [&](const Input& one) {
      return one.kind == InputKind::PlayerData && one.player.Index() == seat;
    });
    RuntimePlayer player;
    FromBytes(input->bytes, player);
    const auto profile = std::make_shared<battle::RoomPlayerProfile>();
    profile->id = player.id;
    // Ten cards a player; in seats 0 and 1 a card such as usa_tank wears usa_tank_winter.
    for (const std::string nation : {"usa_", "germany_"})
      for (const auto* const kind : {"tank", "infantry", "machine_gun", "rocket_team", "anti_tank_gun"})
        profile->AddCard({.Id = nation + kind}, seat < 2 ? nation + kind + "_winter" : "");
    holder->CacheProfile(profile, seat == 0);
  }
  BattleServices::Register(holder);
  return holder->CachedBattleProfiles();
}

}  // namespace

class WatchedBattle::Inputs final : public IInputSource {
 public:
  explicit Inputs(const Matchup& matchup) : unwatched(SharedArena().Start(matchup)) {}

  BattleStart Start() const override { return unwatched.Record().start; }
  std::int32_t LastTick() const override { return 0; }
  void Send(Input) override {}
  // No value means that the inputs haven't come yet, while an empty span means that nobody acted
  // in that tick. While held, the unwatched battle isn't advanced either.
  std::optional<std::span<const Input>> InputsOf(std::int32_t tick) override {
    if (isHeld) return std::nullopt;
    if (beforeTick) beforeTick();
    while (unwatched.State().Number() < tick) unwatched.Advance();
    // Needs the record sorted by tick: of ticks 1, 2, 2, 5, asking for 2 gives the middle two and
    // asking for 3 gives an empty range.
    const auto inputs = std::ranges::equal_range(unwatched.Record().inputs, tick, {}, &Input::tick);
    // The span looks into the record itself, so it is to be used before the unwatched battle
    // advances and may add to it.
    return std::span(inputs.begin(), inputs.end());
  }

  LocalBattle unwatched;
  std::function<void()> beforeTick, afterTick;
  bool isHeld = false;

 private:
  // It listens before the views do.
  const Subscription _tickEnds = SessionRunner::Events()->advanced.Subscribe([this](Session&) {
    if (afterTick) afterTick();
  });
};

WatchedBattle::WatchedBattle(const Options& options) : _inputs(std::make_shared<Inputs>(options.matchup)) {
  RegisterClasses();
  _visuals = New<VisualConfigProviderInitializer>(New<AddressedAssetProvider>(nullptr));
  Finish(_visuals->Initialize());
  TestLog::Install().Clear();  // of the notes about the players and the looks
  BattleServices::Initialize();
  BattleServices::Register(New<battle::BattleObjectsContainer>());
  _template = Assets::Load<GameObject>("Views/Battle");
  _template.Wait();
  _root = Instantiate(_template.Result());
  _updater = _root->GetComponentInChildren<PooledEntityViewUpdater>();
  WarmUp(options.wearsSkins);
  _runner = SessionRunner::StartGame(
      battle::EngineDB::Rules(), _inputs,
      {.localPlayers = {PlayerRef(0)}, .mode = options.isOnline ? GameMode::Multiplayer : GameMode::Local});
}

WatchedBattle::~WatchedBattle() {
  Unload();
  Scenes::Clear();
}

void WatchedBattle::WarmUp(bool wearsSkins) {
  const auto& assets = battle::EngineDB::Assets();
  CardLabels cards;
  for (const auto* const asset : assets.All())
    if (const auto* const squad = AssetAs<SquadData>(asset); squad && squad->TeamPointsCost > 0)  // no mines
      cards.emplace_back(squad->metaConnector.id, 1);
  const auto participants = wearsSkins ? MakeParticipants(_inputs->unwatched.Record()) : battle::BattleProfiles();
  // Told the number of players before BuildLookUp fills their places by index; without skins there
  // are none.
  _updater->ClearLookUp(static_cast<int>(participants.size()));
  Finish(_updater->Warmup(&assets, {"Usa", "Germany"}, cards, false));
  for (int index = 0; const auto& profile : participants)
    Finish(_updater->BuildLookUp(index++, profile->cards, profile->skins));
}

void WatchedBattle::Unload() {
  // A second call, such as the destructor's after a test's own, does nothing. _runner is null once
  // the game is shut down, so Game, State and RunFrame can't be used afterwards.
  if (!_runner) return;
  std::exchange(_runner, nullptr)->Shutdown();
  _updater->ClearPool();
  BattleServices::DeInitialise();
  Frames(2);
}

bool WatchedBattle::RunFrame(std::chrono::nanoseconds duration) {
  FrameLoop::RunFrame(duration);
  // Relies on the order of GameState: Ending and what follows it count as over.
  return State().Globals<Globals>().gameState < GameState::Ending;
}

bool WatchedBattle::RunUntil(const std::function<bool()>& isSo, std::chrono::nanoseconds frame) {
  // Asked before the first frame, so a condition that already holds runs none.
  while (!isSo())
    if (!RunFrame(frame)) return false;
  return true;
}

void WatchedBattle::RunFor(float seconds, std::chrono::nanoseconds frame) {
  // Goes on past the battle's end, since RunFrame's result is ignored.
  for (const auto end = GameTime::Now() + seconds; GameTime::Now() < end;) RunFrame(frame);
}

void WatchedBattle::AroundTicks(std::function<void()> before, std::function<void()> after) {
  _inputs->beforeTick = std::move(before);
  _inputs->afterTick = std::move(after);
}

void WatchedBattle::HoldInputs(bool isHeld) { _inputs->isHeld = isHeld; }

const Frame& WatchedBattle::Unwatched() const { return _inputs->unwatched.State(); }

EntityRef WatchedBattle::AddSquad(const std::string& card, int player, const Vector3& position) const {
  const auto place = ToFPVector3(position);
  // The destination is the position itself, so the squad has nowhere to go.
  return InstantiateUnitSquad(Stage(), {AssetIdOf("Battle/Units/" + card + "/Squad")},
                              {.player = PlayerRef(player), .position = place, .destination = place});
}

}  // namespace game::views
