// The graphics card's library, as all drawing needs it. Only for this folder's files.
#pragma once

#include <Ogre.h>

#include <string>

#include "platform/graphics/material.h"

namespace game {

// The box only points at the pixels, so they must outlive it. Its type wants a pointer that isn't
// const; use the box to copy from, not to write into.
inline Ogre::PixelBox BoxOf(int width, int height, const Color32* pixels) {
  return {static_cast<Ogre::uint32>(width), static_cast<Ogre::uint32>(height), 1, Ogre::PF_BYTE_RGBA,
          const_cast<Color32*>(pixels)};
}

// The name must be new to Ogre's manager, and the source must be set before the program is loaded.
inline Ogre::GpuProgramPtr MakeProgram(const std::string& name, Ogre::GpuProgramType type, const std::string& source) {
  const auto program =
      Ogre::HighLevelGpuProgramManager::getSingleton().createProgram(name, Ogre::RGN_DEFAULT, "glsl", type);
  program->setSource(source);
  program->load();
  return program;
}

// Ours holds columns and Ogre's constructor takes rows, so the first row gathers the first number
// of each column. A shift kept in columns[3] thus ends up last in the rows.
inline Ogre::Matrix4 ToOgre(const Matrix4& m) {
  const auto& c = m.columns;
  return {c[0][0], c[1][0], c[2][0], c[3][0], c[0][1], c[1][1], c[2][1], c[3][1],
          c[0][2], c[1][2], c[2][2], c[3][2], c[0][3], c[1][3], c[2][3], c[3][3]};
}

// Skips constants that the shader doesn't have.
struct SetConstant {
  Ogre::GpuProgramParameters& parameters;
  const std::string& name;

  void operator()(float value) const { parameters.setNamedConstant(name, value); }
  void operator()(int value) const { parameters.setNamedConstant(name, value); }
  void operator()(const Color& c) const { parameters.setNamedConstant(name, Ogre::ColourValue(c.r, c.g, c.b, c.a)); }
  void operator()(Vector2 v) const { parameters.setNamedConstant(name, Ogre::Vector2(v.x, v.y)); }
  void operator()(const Vector3& v) const { parameters.setNamedConstant(name, Ogre::Vector3(v.x, v.y, v.z)); }
  void operator()(const Vector4& v) const { parameters.setNamedConstant(name, Ogre::Vector4(v.x, v.y, v.z, v.w)); }
  void operator()(const Matrix4& m) const { parameters.setNamedConstant(name, ToOgre(m)); }
  // Textures are no constants; the empty overload lets a visitor accept a value that holds one.
  void operator()(const Ref<Texture>& /*texture*/) const {}
};

}  // namespace game
