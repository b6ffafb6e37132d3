// Renderers of objects in space. Renderers are records: they keep what they are given also when nothing draws them.
#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <vector>

#include "platform/graphics/material.h"
#include "platform/scene/component.h"
#include "platform/scene/math.h"

namespace game {

class WorldPicture;

// In templates: "color", "sortingOrder", and "materials" as a list of addresses. None of them is needed.
class ObjectRenderer : public Component {
 public:
  static std::span<ObjectRenderer* const> All();  // those that are on, in no order

  // The materials that it shares with others. The first is the main one, and may be missing.
  std::vector<Ref<Material>> SharedMaterials;
  Ref<Material> SharedMaterial() const { return SharedMaterials.empty() ? nullptr : SharedMaterials.front(); }
  void SetSharedMaterial(Ref<Material> material);
  // A material of its own: the first call puts a copy in the shared one's place, or a plain one where there is none.
  Material& OwnMaterial(std::size_t index = 0);

  // Values for this renderer alone, which go before the material's.
  PropertyBlock Properties;
  // The value from the block, or else from the main material; null when neither has it.
  const PropertyValue* FindProperty(PropertyId property) const;
  float Number(PropertyId property, float otherwise) const;
  Color ColorOf(PropertyId property, const Color& otherwise) const;

  Color BaseColor;
  int SortingOrder = 0;  // what is transparent is drawn by this, then from back to front

  bool IsVisible() const;  // whether a camera saw it in the last frame that was drawn

  // The box that holds it, along its own axes and along those of the world.
  virtual Bounds LocalBounds() const { return _bounds; }
  void SetLocalBounds(const Bounds& bounds) { _bounds = bounds; }
  Bounds WorldBounds() const;

  void Visit(Fields& fields) override;

 protected:
  // Adds what the camera sees of it to the picture, and returns whether there was anything.
  virtual bool Draw(WorldPicture& /*picture*/) { return false; }

  // The base colour times each of "_Color", "_color", "_Tint", "_TintColor" and "_BaseColor" that is set, with its
  // alpha times "_Fade".
  Color Tint() const;

  void OnEnable() override;
  void OnDisable() override;

 private:
  friend class WorldPicture;

  std::vector<std::shared_ptr<Material>> _ownMaterials;
  Bounds _bounds;
  std::size_t _place = 0;  // in the list of all
  std::int64_t _seenInFrame = -2;
};

}  // namespace game
