// The models of content/Models, built from their solids at first use. content/Models/README.md describes the files.
#pragma once

#include <string>
#include <vector>

#include "platform/world/mesh_renderer.h"

namespace game {

struct ModelShape {
  struct Part {
    std::string name;
    int parent = -1;  // comes before its children
    Vector3 pivot;    // in the model's space; the vertices are relative to it
    Geometry fine;
    Geometry coarse;
  };
  // How its picture for cards is taken.
  struct Portrait {
    float yaw = 142;
    float pitch = 24;
    bool isBust = false;  // fills the picture's height and has no ground
    Color team;
  };

  std::vector<Part> parts;
  float scale = 1;
  bool isFlat = false;  // throws no shadow
  PaintedShadow lowShadow = PaintedShadow::Blob;
  Bounds bounds;  // with the scale
  Portrait portrait;
};

// A name may join several with "+": "usa_tank+winter" is the tank with all that the second file changes. A model that
// is missing or damaged is logged once, and a plain box stands for it.
struct Models {
  static bool Exists(const std::string& name);
  static std::vector<std::string> Names();                  // of all files that have parts of their own or a base
  static const ModelShape& Shape(const std::string& name);  // on any thread; lives as long as the program
  // Of such a shape; null for a point. In a close-up it has no coarse form.
  static Ref<Mesh> MeshOf(const ModelShape::Part& part, bool isCloseUp = false);
};

}  // namespace game
