// Recruiters: the squads that a player can recruit, and the places where they appear.
#pragma once

#include "simulation/model/engine.h"

namespace game::simulation {

struct RecruitConfig;
struct RecruiterConfig;

// Squads are named by the hash of their card's id.
struct Recruiter {
  AssetRef<RecruiterConfig> config;
  FPVector3 rallyPoint;
  FPVector3 spawnPoint;  // in the space of the team's headquarters
  FP spawnRotation;      // degrees
  DictionaryRef<std::int32_t, AssetRef<RecruitConfig>> recruits;
  DictionaryRef<std::int32_t, FP> recruitCooldowns;  // seconds left; holds what can be recruited here
  DictionaryRef<std::int32_t, std::int32_t> recruitTeampointsPriceCache;
  ListRef<std::int32_t> recruitHashIndexes;  // in the order of the deck
  Bool32 globalSpawn;
  std::int32_t reserved = 0;

  void Prepare(Frame& frame);
  void Visit(Fields& fields);
};

}  // namespace game::simulation
