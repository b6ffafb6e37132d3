// Detection, which says which teams see which entities.
#pragma once

#include <array>

#include "simulation/model/engine.h"

namespace game::simulation {

struct HighlightableData;
struct ViewRangeData;

// The layers of colliders.
enum class EngineLayers : std::int32_t {
  Default = 0,
  Water = 4,
  Terrain = 13,
  Interactive = 14,
  InvisibleObstacle = 20,
  ViewObstacle = 22,
};

// The layer -1 stands for none. Numbers count modulo 32.
template <class... Layer>
constexpr std::uint32_t LayerMask(Layer... layers) {
  const auto bit = [](std::int32_t layer) { return layer == -1 ? 0u : 1u << (static_cast<std::uint32_t>(layer) % 32); };
  return (bit(static_cast<std::int32_t>(layers)) | ... | 0u);
}

struct ViewRange {
  AssetRef<ViewRangeData> assetRef;
  std::array<FP, 2> detected;  // by team: seconds for which it still sees the entity; -1 while it can't
  FP occupyRadius;

  // Teams count from 1; "no team" (0) detects everything.
  FP GetDetectionTimeout(std::int32_t teamIdx) const { return detected.at(static_cast<std::size_t>(teamIdx) - 1); }
  void AddDetection(std::int32_t teamIdx, FP seconds) { detected.at(static_cast<std::size_t>(teamIdx) - 1) = seconds; }
  bool IsDetectedBy(std::int32_t teamIdx) const {
    return teamIdx < 1 || (GetDetectionTimeout(teamIdx) > 0 && GetDetectionTimeout(teamIdx) != FP::kMax);
  }
  bool IsDetectedBy(const Frame& frame, PlayerRef player) const;  // false for players who aren't there yet

  void Visit(Fields& fields);
};

// The queries of this tick from a damager to its target.
struct DamagerLoSRaycast {
  std::int32_t queryIndex = 0;
  Bool32 queryIndexValid;
  Bool32 updateEveryFrame;
  void Visit(Fields& fields);
};

// The queries of this tick for what stands before and behind a vehicle.
struct SideRaycasts {
  std::int32_t forwardRaycast = 0;
  std::int32_t backwardRaycast = 0;
  void Visit(Fields& fields);
};

// On an entity that is shown for a moment to the players whom it hits.
struct Highlightable {
  AssetRef<HighlightableData> assetRef;
  FP timestamp;         // battle time of its last hit
  EntityRef entityRef;  // what is shown: a squad or building
  Bool32 highlighted;
  std::int32_t reserved = 0;
  void Visit(Fields& fields);
};

struct LastCheckedSquadPosition {
  FPVector3 position;
  void Visit(Fields& fields);
};

struct ViewRangeData : Asset {
  FP radius;
  FP damageDetectionDelay;
  FP posYRadiusCoef;  // the higher it stands, the less far it sees
  void Visit(Fields& fields);
};

struct HighlightableData : Asset {
  FP highlightTime;  // seconds
  void Visit(Fields& fields);
};

}  // namespace game::simulation
