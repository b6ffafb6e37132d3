// Makes films of staged battles, for clues and the intro. It needs a display, and ffmpeg with libsvtav1.
//
//   game_films SCENE.json usa FILM.ivf             the film, with that nation as the player's
//   game_films SCENE.json usa FOLDER 0.5 2 4.5     only the pictures at these seconds, to look at
#include <chrono>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <iostream>
#include <memory>
#include <nlohmann/json.hpp>
#include <span>

#include "battle/land/map_land.h"
#include "battle/views/fog_of_war.h"
#include "battle/views/testing/watched_battle.h"
#include "battle/views/view_helpers.h"
#include "platform/core/format.h"
#include "platform/core/json_document.h"
#include "platform/lockstep_view/conversions.h"
#include "platform/picture/window.h"
#include "platform/storage/files.h"
#include "platform/ui/screen.h"
#include "platform/world/camera.h"
#include "simulation/combat/damage_area.h"
#include "simulation/combat/damageable.h"
#include "simulation/covers/commands.h"
#include "simulation/covers/cover.h"
#include "simulation/economy/capture_point.h"
#include "simulation/squads/commands.h"
#include "simulation/squads/recruitment.h"
#include "simulation/squads/squad.h"
#include "simulation/squads/unit.h"
#include "tools/films/film_scene.h"

namespace game::films {
namespace {

using namespace simulation;
using namespace std::chrono_literals;

constexpr int kRate = 30;              // pictures a second
constexpr Vector2 kDrawn{1920, 1080};  // twice the film's size: finer edges
constexpr auto kSize = "960:540";
constexpr auto kLook = "eq=contrast=1.06:saturation=1.1,vignette=PI/8";

// The battle on which a film is shot.
class Set {
 public:
  Set(const FilmScene& scene, std::string nation)
      : _scene(scene), _nation(std::move(nation)), _battle({.matchup = {.map = scene.map, .players = 2}}) {
    land::RegisterLandClasses();
    _camera = GameObject::Create("Camera")->AddComponent<Camera>();
    _camera->Background = {0.66f, 0.8f, 0.9f, 1};
    const auto land = GameObject::Create("Land")->AddComponent<land::MapLand>(scene.map);
    _battle.Game().SetPaused(true);
    _battle.RunUntil([&] { return land->IsPainted(); }, 1ms);
    _battle.Game().SetPaused(false);
    _battle.RunUntil([&] { return views::IsInBattleState(_battle.State()); });
    if (scene.isAllSeen)
      for (const auto& fog : _battle.Root()->GetComponentsInChildren<views::FoWController>(true))
        fog->GetGameObject()->SetActive(false);
    Clear();
    for (const auto& actor : scene.squads) _squads.push_back(Add(actor));
    _fired.resize(_squads.size());
    for (_time = -scene.before; _time < 0;) Run();
  }

  float Time() const { return _time; }
  void Run() {
    for (const auto& order : _scene.orders)
      if (order.time > _time - 1.0f / kRate && order.time <= _time) Give(order);
    const auto place = _scene.CameraAt(_time);
    const auto eye = _camera->GetTransform();
    eye->SetAngles({place.pitch, place.yaw, 0});
    eye->SetPosition(place.at - eye->Forward() * place.distance);
    _camera->FieldOfView = place.fieldOfView;
    _battle.RunFrame(std::chrono::nanoseconds(1s) / kRate);
    _time += 1.0f / kRate;
    for (std::size_t i = 0; i < _squads.size(); ++i) Tell(i);
  }

 private:
  // Whoever directs the film cuts by these moments.
  void Tell(std::size_t index) {
    const auto& frame = _battle.State();
    const auto isThere = frame.IsValid(_squads[index]);
    const auto fired = isThere ? frame.Get<Squad>(_squads[index])->lastFireTime : FP(-1);
    const auto before = std::exchange(_fired[index], fired);
    if (before == fired || (isThere && before > 0)) return;
    std::cout << Format("{0} s: squad {1}, {2}, {3}\n", _time, index, _scene.squads[index].card,
                        isThere ? "fires" : "falls");
  }

  void Clear() {
    auto& frame = _battle.Stage();
    frame.Globals<Globals>().freezeBotLogic = true;
    frame.Globals<Globals>().freezeVictoryPoints = true;
    for (const auto [entity, unit] : frame.Filter<Unit>()) {
      frame.Destroy(unit.squad);
      frame.Destroy(entity);
    }
    for (const auto [entity, fire] : frame.Filter<DamageArea>()) frame.Destroy(entity);
    if (_scene.hasFlags) return;
    for (const auto [entity, point] : frame.Filter<CapturePoint>()) frame.Destroy(entity);
  }

  EntityRef Add(const Actor& actor) {
    auto& frame = _battle.Stage();
    const auto place = ToFPVector3(actor.at);
    const std::string nation = (actor.player == 0) == (_nation == "usa") ? "usa_" : "germany_";
    const auto squad = InstantiateUnitSquad(frame, {AssetIdOf("Battle/Units/" + nation + actor.card + "/Squad")},
                                            {.player = PlayerRef(actor.player),
                                             .position = place,
                                             .rotation = FPQuaternion::Yaw(ToFP(actor.facing)),
                                             .destination = place,
                                             .findFreeSpawnPoint = false});
    if (!frame.IsValid(squad)) throw FormatException(Format("There is no \"{0}\".", nation + actor.card));
    for (const auto unit : frame.Resolve(frame.Get<Squad>(squad)->units))
      frame.Get<Damageable>(unit)->health *= ToFP(actor.health);
    return squad;
  }

  template <class C>
  void Send(C command, int squad) {
    const auto ref = _squads[static_cast<std::size_t>(squad)];
    auto& frame = _battle.Stage();
    if (!frame.IsValid(ref)) return;
    command.selected = {ref};
    command.Execute(frame, PlayerRef(_scene.squads[static_cast<std::size_t>(squad)].player));
  }

  void Give(const Order& order) {
    if (order.does == "move" || order.does == "charge") {
      MoveCommand command;
      command.target = ToFPVector3(order.to);
      command.attackAllowed = order.does == "charge";
      Send(command, order.squad);
    } else if (order.does == "attack") {
      AttackUnit command;
      const auto& frame = _battle.State();
      const auto other = _squads[static_cast<std::size_t>(order.other)];
      if (frame.IsValid(other)) command.unitRef = frame.Get<Squad>(other)->leader;
      Send(command, order.squad);
    } else if (order.does == "repair") {
      RepairSquad command;
      command.targetRef = _squads[static_cast<std::size_t>(order.other)];
      Send(command, order.squad);
    } else if (order.does == "deploy") {
      SwitchDeploymentModeCommand command;
      command.deployed = true;
      Send(command, order.squad);
    } else if (order.does == "cover") {
      const auto& frame = _battle.State();
      FP nearest = 10000;
      InCoverCommand command;
      for (const auto [entity, cover] : frame.Filter<Cover>()) {
        const auto distance = Distance(frame.Get<Transform3D>(entity)->position, ToFPVector3(order.to));
        if (distance >= nearest) continue;
        nearest = distance;
        command.coverEntity = entity;
      }
      Send(command, order.squad);
    } else if (order.does == "retreat") {
      Send(RetreatCommand(), order.squad);
    } else {
      throw FormatException(Format("No squad can \"{0}\".", order.does));
    }
  }

  const FilmScene _scene;
  const std::string _nation;
  views::WatchedBattle _battle;
  Ref<Camera> _camera;
  std::vector<EntityRef> _squads;
  std::vector<FP> _fired;
  float _time = 0;
};

void SavePictures(Set& set, const std::filesystem::path& folder, std::span<char*> times) {
  create_directories(folder);
  for (const std::string time : times) {
    while (set.Time() < std::stof(time)) set.Run();
    const auto file = folder / (time + ".png");
    std::ofstream(file, std::ios::binary) << Screen::Capture()->ToPng();
    std::cout << file.string() << '\n';
  }
}

void Encode(Set& set, const FilmScene& scene, const std::string& file) {
  const auto command = Format(
      "ffmpeg -v error -y -f rawvideo -pix_fmt rgba -s {0}x{1} -r {2} -i - "
      "-vf 'scale={3}:flags=lanczos:out_color_matrix=bt709:out_range=tv,{4},format=yuv420p' -colorspace bt709 "
      "-c:v libsvtav1 -preset 5 -crf 40 -g {5} -svtav1-params tune=0 -f ivf '{6}' 2>&1",
      kDrawn.x, kDrawn.y, kRate, kSize, kLook, 10 * kRate, file);
  const std::unique_ptr<FILE, int (*)(FILE*)> pipe(popen(command.c_str(), "w"), pclose);
  std::chrono::nanoseconds drawing{};
  const auto begin = std::chrono::steady_clock::now();
  while (set.Time() < scene.seconds) {
    const auto start = std::chrono::steady_clock::now();
    set.Run();
    const auto picture = Screen::Capture();
    drawing += std::chrono::steady_clock::now() - start;
    fwrite(picture->Pixels().data(), sizeof(Color32), picture->Pixels().size(), pipe.get());
  }
  const auto seconds = [](auto duration) { return std::chrono::duration<double>(duration).count(); };
  std::cout << "drawn in " << seconds(drawing) << " s of " << seconds(std::chrono::steady_clock::now() - begin)
            << " s\n";
}

int Main(std::span<char*> arguments) {
  if (arguments.size() < 3) {
    std::cerr << "game_films SCENE.json NATION FILM.ivf|FOLDER [SECOND...]\n";
    return 2;
  }
  FilmScene scene;
  ReadFields(ParseJson(ReadFile(arguments[0])), &scene, FieldTypeOf<FilmScene>(),
             [](const auto&, void*, const auto&) {});
  const auto window = Window::OpenHidden();
  if (!window) return 1;
  Screen::SetSize(kDrawn);
  WorldSettings::SetQuality(WorldQuality::High);
  Set set(scene, arguments[1]);
  if (arguments.size() > 3)
    SavePictures(set, arguments[2], arguments.subspan(3));
  else
    Encode(set, scene, arguments[2]);
  return 0;
}

}  // namespace
}  // namespace game::films

int main(int count, char** arguments) {
  return game::films::Main(std::span(arguments, static_cast<std::size_t>(count)).subspan(1));
}
