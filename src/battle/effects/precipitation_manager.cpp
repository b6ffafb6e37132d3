/*
 * Draws rain and snow around the camera from one shared mesh of points. GridHandler watches the
 * camera and raises an event when its cell changes; PrecipitationManager answers by placing 27
 * matrices, one for each cell around it. In every frame Show hands the settings to a material and
 * gives its renderer those matrices as instances. Apart from this, CameraSnowVFXJobBehaviour sets
 * up a particle system whose velocities come from a job.
 */
#include "battle/effects/precipitation_manager.h"

#include <bit>
#include <utility>

#include "battle/camera/home_camera_controller.h"
#include "platform/core/random.h"
#include "platform/logging/console.h"
#include "platform/scene/game_object.h"
#include "platform/world/camera.h"
#include "platform/world/particle_system.h"

namespace game::effects {
namespace {

constexpr float kGreatestTilt = 45;
constexpr float kMeshReach = 250;

Vector4 Padded(Vector2 pair) { return {pair.x, pair.y, 0, 0}; }

class Xorshift {
 public:
  // The seed must not be zero: shifts and exclusive ors would keep the state at zero for good.
  explicit Xorshift(std::uint32_t seed) : _state(seed) { Advance(); }

  // In [0, 1).
  float Next() {
    // The upper 23 bits become the fraction of a float whose exponent is that of 1, which gives
    // [1, 2), and taking away 1 gives [0, 1). A state of 0x80000000 yields 1.5 - 1 = 0.5.
    const auto value = std::bit_cast<float>(0x3F800000u | (_state >> 9)) - 1;
    Advance();
    return value;
  }

 private:
  void Advance() {
    _state ^= _state << 13;
    _state ^= _state >> 17;
    _state ^= _state << 5;
  }

  std::uint32_t _state;
};

}  // namespace

Vector3 GridHandler::GetGridCenter(Cell cell) const {
  const Vector3 cells{static_cast<float>(cell[0]), static_cast<float>(cell[1]), static_cast<float>(cell[2])};
  // The half leads from a cell's corner to its middle: with a size of 10 and no offset, cell 2 has
  // its centre at 25.
  return (kVectorOne * 0.5f + offsetCenter + cells) * gridSize;
}

void GridHandler::Visit(Fields& fields) {
  fields("gridSize", gridSize);
  fields("offsetCenter", offsetCenter);
}

void GridHandler::OnFrame() {
  const auto controller = camera::HomeCameraController::Instance();
  if (!controller) {
    // The flag keeps the warning from coming back in every frame without a controller.
    if (!std::exchange(_hasWarned, true)) Console::Warning("Grid Handler Has No Player Transform!");
    return;
  }
  const auto position = controller->GetCamera()->GetTransform()->Position();
  // Rounds down rather than towards zero. With a size of 10, -3 belongs to cell -1; a plain cast
  // would put it in cell 0 together with 3, and that cell would be twice as wide.
  const auto cellOf = [this](float coordinate) { return static_cast<int>(std::floor(coordinate / gridSize)); };
  const Cell cell{cellOf(position.x), cellOf(position.y), cellOf(position.z)};
  // The last cell starts at -99999 on each axis, so the first camera position found near the
  // origin counts as a change too and gets the matrices filled.
  if (cell == _lastPlayerGrid) return;
  onPlayerGridChange.Raise(cell);
  _lastPlayerGrid = cell;
}

void EnvironmentParticlesSettings::Visit(Fields& fields) {
  fields("amount", amount);
  fields("color", color);
  fields("colorVariation", colorVariation);
  fields("fallSpeed", fallSpeed);
  fields("cameraRange", cameraRange);
  fields("flutterFrequency", flutterFrequency);
  fields("flutterSpeed", flutterSpeed);
  fields("flutterMagnitude", flutterMagnitude);
  fields("sizeRange", sizeRange);
}

void PrecipitationManager::Visit(Fields& fields) {
  fields("mainTexture", mainTexture);
  fields("noiseTexture", noiseTexture);
  fields("SnowMaterial", SnowMaterial);
  fields("RainMaterial", RainMaterial);
  fields("windStrength", windStrength);
  fields("windYRotation", windYRotation);
  fields("meshSubdivisions", meshSubdivisions);
  fields("rain", rain);
  fields("snow", snow);
}

void PrecipitationManager::OnEnable() {
  _gridHandler = GetComponent<GridHandler>();
  _gridHandler->onPlayerGridChange.Subscribe(this, &PrecipitationManager::OnPlayerGridChange);
}

void PrecipitationManager::OnFrame() {
  // Built once and then kept, so a later change of meshSubdivisions does not alter it.
  if (!_meshToDraw) RebuildPrecipitationMesh();
  Show(_rainRenderer, RainMaterial, rain);
  Show(_snowRenderer, SnowMaterial, snow);
}

void PrecipitationManager::OnDisable() {
  if (_gridHandler) _gridHandler->onPlayerGridChange.Unsubscribe(this, &PrecipitationManager::OnPlayerGridChange);
  // The renderers are components of their own and would go on showing their last instances once
  // OnFrame no longer runs. One that was never needed is null.
  for (const auto& renderer : {_rainRenderer, _snowRenderer})
    if (renderer) renderer->SetEnabled(false);
}

void PrecipitationManager::OnPlayerGridChange(GridHandler::Cell cell) {
  for (int index = 0; auto& matrix : _renderMatrices) {
    // Reads the index as three digits of base 3, each lowered by 1. Index 0 is (-1, -1, -1), 5 is
    // (-1, 0, 1), 13 is the camera's own cell and 26 is (1, 1, 1).
    const GridHandler::Cell neighbour{cell[0] + index / 9 - 1, cell[1] + index / 3 % 3 - 1, cell[2] + index % 3 - 1};
    matrix = Matrix4::FromPlacement(_gridHandler->GetGridCenter(neighbour), {}, kVectorOne);
    ++index;
  }
}

void PrecipitationManager::RebuildPrecipitationMesh() {
  Geometry points;
  // At least one step, as the coordinates are divided by it. With 200 steps there are 201 * 201 =
  // 40401 points.
  const auto steps = std::max(meshSubdivisions, 1);
  for (int a = 0; a <= steps; ++a) {
    for (int b = 0; b <= steps; ++b) {
      const auto u = static_cast<float>(a) / static_cast<float>(steps);
      const auto v = static_cast<float>(b) / static_cast<float>(steps);
      points.indices.push_back(static_cast<std::uint32_t>(points.vertices.size()));
      // The points span a square of side 1 around the origin. The third coordinate sorts them into
      // four levels, 0, 0.25, 0.5 and 0.75: a = 5 and b = 2 give max(1, 2) = 2, so 0.5.
      points.vertices.push_back(
          {.position = {u - 0.5f, 0, v - 0.5f}, .uv = {u, v, 0.25f * static_cast<float>(std::max(a % 4, b % 4))}});
    }
  }
  _meshToDraw = New<Mesh>("Precipitation", std::move(points));
  _meshToDraw->Topology = MeshTopology::Points;
  // Set by hand, because the points themselves are flat and span one unit, while the shader moves
  // them far from there.
  _meshToDraw->SetBounds({{}, kVectorOne * kMeshReach});
}

void PrecipitationManager::Show(Ref<MeshRenderer>& renderer, Ref<Material> material,
                                const EnvironmentParticlesSettings& settings) {
  const bool falls = material && settings.amount > 0;
  // The renderer is made when something first falls; after that it is kept and just switched on
  // and off.
  if (!renderer && falls) renderer = GetGameObject()->AddComponent<MeshRenderer>();
  if (renderer) renderer->SetEnabled(falls);
  if (!falls) return;

  // Clamping keeps the tilt between 0 and 45 degrees, so the cosine that divides the grid size
  // below stays above 0.7. At full wind, a cell of 10 gives a slanted path of about 14.1.
  const auto tilt = Clamp01(windStrength) * kGreatestTilt;
  const std::pair<const char*, PropertyValue> values[] = {
      {"_MainTex", mainTexture},
      {"_NoiseTex", noiseTexture},
      {"_GridSize", _gridHandler->gridSize},
      {"_Amount", settings.amount},
      {"_Color", settings.color},
      {"_ColorVariation", settings.colorVariation},
      {"_FallSpeed", settings.fallSpeed},
      {"_FlutterFrequency", Padded(settings.flutterFrequency)},
      {"_FlutterSpeed", Padded(settings.flutterSpeed)},
      {"_FlutterMagnitude", Padded(settings.flutterMagnitude)},
      {"_CameraRange", Padded(settings.cameraRange)},
      {"_SizeRange", Padded(settings.sizeRange)},
      {"_MaxTravelDistance", _gridHandler->gridSize / std::cos(tilt * kRadiansPerDegree)},
      {"_WindRotationMatrix",
       Matrix4::FromPlacement({}, Quaternion::FromAngles({-tilt, windYRotation, 0}), kVectorOne)},
  };
  for (const auto& [name, value] : values) material->Set(PropertyId(name), value);
  renderer->SetMesh(Ref(_meshToDraw.get()));
  renderer->SetSharedMaterial(material);
  // The matrices are in world space but the instances count from this object, so its own placement
  // is taken out first. Where that has no inverse, the matrices are used as they are.
  const auto toOwn = GetTransform()->LocalToWorld().InversePlacement().value_or(Matrix4());
  renderer->Instances.clear();
  for (const auto& matrix : _renderMatrices) renderer->Instances.push_back(toOwn * matrix);
}

void UpdateParticlesVelocitiesJob::operator()(std::span<Particle> particles) const {
  for (std::uint32_t index = 0; auto& particle : particles) {
    // An odd number plus a multiple of an even one is odd, even after overflow, so no index gives
    // the seed zero.
    Xorshift random(1508833277u + 1508833276u * index++);
    // Braces evaluate from left to right, which fixes the order of the draws. Sideways speeds lie
    // in (-1, 1], and the fall in (-2, -1].
    particle.velocity = {1 - 2 * random.Next(), -1 - random.Next(), 1 - 2 * random.Next()};
  }
}

void CameraSnowVFXJobBehaviour::OnFirstFrame() {
  const auto system = GetComponent<ParticleSystem>();
  auto& settings = system->Settings;
  settings.Space = SimulationSpace::World;
  settings.Loop = true;
  settings.Prewarm = true;
  settings.Lifetime = 2;
  // The job below sets the velocities, so the particles need no speed of their own at the start.
  settings.Speed = 0;
  settings.Size = Random::Between(0.1f, 0.25f);
  // Over a lifetime of 2 seconds a flake fades in during the first 0.4 and fades out from 1.7 on.
  settings.ColorOverLifetime = {{{0, {}}, {1, {}}}, {{0, 0}, {0.2f, 1}, {0.85f, 1}, {1, 0}}};
  settings.SizeOverLifetime = AnimationCurve({{0, 0.05f}, {0.25f, 0.75f}, {1, 0.35f}});
  system->UpdateJob = UpdateParticlesVelocitiesJob();
  system->Play();
}

}  // namespace game::effects
