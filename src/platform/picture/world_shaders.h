// Shaders of the world. Only for this folder's files.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace game {

enum class WorldProgram : std::uint8_t {
  Lit,     // instanced meshes
  Caster,  // the same into the shadow map
  Ground,
  Water,
  ShadowCatcher,
  Unlit,
  Overlay,
  Clouds,
  Rain,
  Snow,
  Sprite,
  Band,  // of a ring, instanced
  Copy,
};

// Every program but Copy writes colours that are multiplied by their alpha.
struct WorldSources {
  std::string vertices;
  std::string fragments;

  static WorldSources Of(WorldProgram program, bool hasShadowMap);
};

// The program for a material that isn't lit.
WorldProgram ProgramOf(std::string_view shader);
// Whether time alone changes what it draws.
bool MovesByItself(WorldProgram program);

}  // namespace game
