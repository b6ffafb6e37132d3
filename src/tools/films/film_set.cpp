/*
 * Stages a scene in a running battle and moves it on picture by picture. The constructor loads the
 * map, clears it, sets down the scene's squads and runs the time before the first picture. After
 * that each Run gives the orders that are due, aims the camera, moves the battle on and prints who
 * fires or falls. Changes are made in _battle.Stage(), while most reading goes through
 * _battle.State(). _squads, _places and _fired share the index of the scene's squads.
 */
#include "tools/films/film_set.h"

#include <algorithm>
#include <iostream>
#include <utility>

#include "battle/land/map_land.h"
#include "battle/views/fog_of_war.h"
#include "battle/views/skill_visual_zone.h"
#include "battle/views/view_helpers.h"
#include "platform/core/errors.h"
#include "platform/core/format.h"
#include "platform/core/id_hash.h"
#include "platform/core/random.h"
#include "platform/lockstep_view/conversions.h"
#include "platform/scene/scenes.h"
#include "simulation/bot/bot.h"
#include "simulation/buffs/triggers.h"
#include "simulation/combat/damage_area.h"
#include "simulation/combat/damageable.h"
#include "simulation/combat/detection.h"
#include "simulation/covers/commands.h"
#include "simulation/covers/cover.h"
#include "simulation/economy/capture_point.h"
#include "simulation/economy/resource_system.h"
#include "simulation/flow/players.h"
#include "simulation/skills/commands.h"
#include "simulation/squads/commands.h"
#include "simulation/squads/recruitment.h"
#include "simulation/squads/squad.h"
#include "simulation/squads/squad_life.h"
#include "simulation/squads/unit.h"

namespace game::films {

using namespace simulation;
using namespace std::chrono_literals;

namespace {

constexpr float kStep = 1.0f / FilmSet::kRate;
constexpr int kTeam = 1;  // the player's

}  // namespace

// _scene must stay declared before _battle, which is built from its map and generals: the
// parameter has been moved from by then.
FilmSet::FilmSet(FilmScene scene, std::string nation)
    : _scene(std::move(scene)),
      _nation(std::move(nation)),
      _battle({.matchup = {.map = _scene.map, .players = 2, .generals = _scene.generals}}) {
  game::Random::Seed(1);  // the same scene gives the same film
  land::RegisterLandClasses();
  _camera = GameObject::Create("Camera")->AddComponent<Camera>();
  _camera->Background = _scene.sky;
  const auto land = GameObject::Create("Land")->AddComponent<land::MapLand>(_scene.map);
  _battle.Game().SetPaused(true);
  _battle.RunUntil([&] { return land->IsPainted(); }, 1ms);
  _battle.Game().SetPaused(false);
  _battle.RunUntil([&] { return views::IsInBattleState(_battle.State()); });
  // This takes away only the fog that is drawn. Run also has to mark what has a ViewRange as
  // detected by the player's team.
  if (_scene.isAllSeen)
    for (const auto& fog : _battle.Root()->GetComponentsInChildren<views::FoWController>(true))
      fog->GetGameObject()->SetActive(false);
  Clear();
  // These are 8 s of battle. The scene's squads come only afterwards, so they take no part in
  // them.
  for (int i = 0; i < 80; ++i) _battle.RunFrame(100ms);  // until what they left has burnt out
  for (const auto& actor : _scene.squads) {
    _squads.push_back(Add(actor));
    _places.push_back(actor.at);
  }
  _fired.resize(_squads.size());
  // The time before the first picture counts below zero, so an order at -1 is carried out here if
  // "before" is at least 1. With 2 this makes about 60 steps.
  for (_time = -_scene.before; _time < 0;) Run();
}

void FilmSet::Run() {
  // Each order is given once, in the first step whose time has reached it. _lastOrders starts at
  // the lowest float, so the first step also gives those that lie further back.
  for (const auto& order : _scene.orders)
    if (order.time > _lastOrders && order.time <= _time) Give(order);
  _lastOrders = _time;
  if (_scene.isAllSeen)
    for (auto [entity, view] : _battle.Stage().Filter<ViewRange>()) view.AddDetection(kTeam, 1);
  // The camera is aimed before the battle moves on, so a followed squad counts from where the last
  // frame left it.
  const auto place = _scene.CameraAt(_time, [this](int squad) { return WhereIs(squad); });
  PlaceCamera(place);
  // Only the battle slows down: at speed 0.5 it gets 16.7 ms, while _time still grows by 33.3 ms.
  // Times of orders and cameras are thus seconds of the film, not of the battle.
  _battle.RunFrame(std::chrono::nanoseconds(static_cast<std::int64_t>(1e9f * kStep * place.speed)));
  // A film shows what a skill does, and not where it was aimed.
  for (const auto& zone : Scenes::FindComponents<views::BaseSkillVisualZone>())
    if (const auto mark = zone->GetTransform()->Find("Area")) mark->GetGameObject()->SetActive(false);
  _time += kStep;
  TellOfFights();
}

void FilmSet::PlaceCamera(const Place& place) {
  const auto eye = _camera->GetTransform();
  eye->SetAngles({place.pitch, place.yaw, 0});
  // Steps back from the target against the line of sight, so the angles must be set first. Pitch
  // 30 and distance 40 put the eye 20 m above the target.
  eye->SetPosition(place.at - eye->Forward() * place.distance);
  _camera->FieldOfView = place.fieldOfView;
}

// Whoever directs the film cuts by these moments.
void FilmSet::TellOfFights() {
  const auto& frame = _battle.State();
  for (std::size_t i = 0; i < _squads.size(); ++i) {
    constexpr FP kFallen = -1;
    const auto now = frame.IsValid(_squads[i]) ? frame.Get<Squad>(_squads[i])->lastFireTime : kFallen;
    const auto before = std::exchange(_fired[i], now);
    // Lets through only the first shot and the fall. If the fire times read 0, 4.2, 4.5, -1, -1,
    // it prints "fires" at 4.2 and "falls" at the first -1.
    if (now == before || (now != kFallen && before > 0)) continue;
    std::cout << Format("{0} s: squad {1}, {2}, {3}\n", _time, i, _scene.squads[i].card,
                        now == kFallen ? "falls" : "fires");
  }
}

// Nobody but the scene's own squads is there, and nobody but the scene commands them.
void FilmSet::Clear() {
  auto& frame = _battle.Stage();
  frame.Globals<Globals>().freezeBotLogic = true;
  frame.Globals<Globals>().freezeVictoryPoints = true;
  for (const auto [entity, bot] : frame.Filter<Bot>()) frame.Destroy(entity);  // it would call weak squads back
  // Squads are found through their units, and both have to go.
  for (const auto [entity, unit] : frame.Filter<Unit>()) {
    frame.Destroy(unit.squad);
    frame.Destroy(entity);
  }
  for (const auto [entity, fire] : frame.Filter<DamageArea>()) frame.Destroy(entity);
  for (const auto [entity, skill] : frame.Filter<TriggerTarget>()) frame.Destroy(entity);  // some heal who is to fall
  for (auto [entity, point, owner] : frame.Filter<CapturePoint, PlayerComponent>()) {
    // Without an owner the flags are removed altogether; otherwise all go to one player, with the
    // capture completed and its timer full.
    if (_scene.flagsOf < 0) {
      frame.Destroy(entity);
      continue;
    }
    owner.value = PlayerRef(_scene.flagsOf);
    point.state = CaptureState::Captured;
    point.timer = frame.Find(point.capturePointData)->timerMax;
  }
}

EntityRef FilmSet::Add(const Actor& actor) {
  auto& frame = _battle.Stage();
  const auto place = ToFPVector3(actor.at);
  // Player 0 has the film's nation and player 1 the other one: for "germany", a "tank" of player 1
  // becomes "usa_tank".
  const std::string nation = (actor.player == 0) == (_nation == "usa") ? "usa_" : "germany_";
  const auto squad = InstantiateUnitSquad(frame, {AssetIdOf("Battle/Units/" + nation + actor.card + "/Squad")},
                                          {.player = PlayerRef(actor.player),
                                           .position = place,
                                           .rotation = FPQuaternion::Yaw(ToFP(actor.facing)),
                                           .destination = place,
                                           .findFreeSpawnPoint = false});
  if (!frame.IsValid(squad)) throw FormatException(Format("There is no \"{0}\".", nation + actor.card));
  for (const auto unit : frame.Resolve(frame.Get<Squad>(squad)->units)) {
    auto& body = *frame.Get<Damageable>(unit);
    // Strength lowers the maximum first, and health is then a part of that lowered maximum. At
    // strength 0.1 and health 1 a unit can bear a tenth, yet its health is full, so it looks
    // unhurt.
    body.maxHealthBase *= ToFP(actor.strength);
    body.health = MaxHealth(body) * ToFP(actor.health);
  }
  // Comes after the loop, because the squad's values have to follow the changed units.
  RecalculateValues(frame, *frame.Get<Squad>(squad), true);
  return squad;
}

// Gives the place of the leader's view and remembers it, so that the camera stays there once the
// squad has fallen. The memory is renewed only when a camera asks: a squad that fell before that
// is still sought where the scene set it down. An index outside the list throws.
Vector3 FilmSet::WhereIs(int squad) {
  const auto index = static_cast<std::size_t>(squad);
  const auto& frame = _battle.State();
  auto& place = _places.at(index);
  if (!frame.IsValid(_squads[index])) return place;
  const auto view = _battle.Updater().GetView(frame.Get<Squad>(_squads[index])->leader);
  if (view) place = view->GetTransform()->Position();
  return place;
}

template <class C>
void FilmSet::Send(int squad, C command) {
  const auto index = static_cast<std::size_t>(squad);
  auto& frame = _battle.Stage();
  // An order to a squad that has fallen is dropped without a word, so a scene may go on commanding
  // it.
  if (!frame.IsValid(_squads.at(index))) return;
  command.selected = {_squads[index]};
  command.Execute(frame, PlayerRef(_scene.squads[index].player));
}

void FilmSet::Give(const Order& order) {
  const auto& frame = _battle.State();
  // Looked up for every order, even one that has no use for it. As `other` is 0 by default, a
  // scene with orders needs at least one squad, even if they are all skills.
  const auto other = _squads.at(static_cast<std::size_t>(order.other));
  if (order.does == "move" || order.does == "charge") {
    MoveCommand command;
    command.target = ToFPVector3(order.to);
    command.attackAllowed = order.does == "charge";
    Send(order.squad, command);
  } else if (order.does == "attack") {
    AttackUnit command;
    // An attack is aimed at the leader of the other squad, not at the squad itself.
    if (frame.IsValid(other)) command.unitRef = frame.Get<Squad>(other)->leader;
    Send(order.squad, command);
  } else if (order.does == "repair") {
    RepairSquad command;
    command.targetRef = other;
    Send(order.squad, command);
  } else if (order.does == "deploy") {
    SwitchDeploymentModeCommand command;
    command.deployed = true;
    Send(order.squad, command);
  } else if (order.does == "cover") {
    InCoverCommand command;
    command.coverEntity = NearestCover(order.to);
    Send(order.squad, command);
  } else if (order.does == "retreat") {
    Send(order.squad, RetreatCommand());
  } else if (order.does.starts_with("skill_")) {
    UseSkill(order);
  } else {
    throw FormatException(Format("No squad can \"{0}\".", order.does));
  }
}

// Of covers equally far away the first one found stays. Without any cover on the map the result is
// an empty reference.
EntityRef FilmSet::NearestCover(const Vector3& place) const {
  const auto& frame = _battle.State();
  EntityRef nearest;
  FP shortest = FP::kMax;
  for (const auto [entity, cover, transform] : frame.Filter<Cover, Transform3D>()) {
    const auto distance = Distance(transform.position, ToFPVector3(place));
    if (distance >= shortest) continue;
    shortest = distance;
    nearest = entity;
  }
  return nearest;
}

void FilmSet::UseSkill(const Order& order) {
  auto& frame = _battle.Stage();
  // Here `squad` is the number of a player and not an index into _squads.
  const PlayerRef player(order.squad);
  // Set anew before each skill, so earlier skills in the scene don't use up the points of later
  // ones.
  TryGetPlayerState(frame, player)->battlePoints = 100;
  ActivateSkillCommand command;
  command.skillHashCode = IdHash(order.does);
  // Turns the angle into a direction on the ground: 0 gives {0, 1} and 90 gives {1, 0}, as x and
  // z.
  const auto ahead = FPQuaternion::Yaw(ToFP(order.facing)) * FPVector3{0, 0, 1};
  command.skillInput = {.position = ToFPVector3(order.to), .direction = {ahead.x, ahead.z}};
  command.Execute(frame, player);
}

}  // namespace game::films
