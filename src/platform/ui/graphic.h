// Graphics, the visible elements of the interface.
#pragma once

#include <chrono>
#include <cstdint>

#include "platform/graphics/material.h"
#include "platform/ui/mesh.h"
#include "platform/ui/rect_transform.h"

namespace game {

// How much room something wants along an axis.
struct LayoutSize {
  float min = 0;
  float preferred = 0;
  float flexible = 0;  // its share of what is left over
};

// A plain coloured rectangle; others draw more into theirs. What a change asks for is made anew once, before the
// interface is drawn.
class Graphic : public UIBehaviour {
 public:
  const Color& GetColor() const { return _color; }
  void SetColor(const Color& color);
  float Alpha() const { return _color.a; }
  void SetAlpha(float alpha) { SetColor({_color.r, _color.g, _color.b, alpha}); }
  // Multiplies the colour: controls show their state with it.
  const Color& Tint() const { return _tint; }
  void SetTint(const Color& tint) { FadeTint(tint, 0); }
  void FadeTint(const Color& tint, float seconds);
  void EndFade();

  bool IsPointerTarget() const { return _isPointerTarget; }
  void SetPointerTarget(bool isPointerTarget) { _isPointerTarget = isPointerTarget; }

  // Null for the interface's own way to draw.
  virtual Ref<Material> GetMaterial() { return _material; }
  virtual void SetMaterial(Ref<Material> material);
  virtual Ref<Texture> MainTexture() { return nullptr; }

  Ref<Canvas> GetCanvas() const;
  virtual void SetNativeSize() {}  // that at which its picture keeps its size
  virtual LayoutSize GetLayoutSize(Axis /*axis*/) { return {}; }

  void SetVerticesDirty();
  void SetMaterialDirty();

  void Visit(Fields& fields) override;

  // As of the last time when the interface was drawn.
  const UIMesh& Mesh() const { return _mesh; }
  const Rect& MeshBounds() const { return _meshBounds; }
  Ref<Material> RenderedMaterial() const { return _renderedMaterial; }
  std::uint64_t Version() const { return _version; }  // different from that of every other look
  bool SnapsToPixels() const { return _snapsToPixels; }
  // The scale, within its canvas, at which the mesh is sharp. An enlarged graphic gets a new mesh once its scale has
  // lasted for a moment, so that no animation pays for it.
  float SharpScale() const { return _sharpScale; }
  void NoteScale(float scale);
  static void StepFades();
  // Makes anew what has changed since.
  static void RebuildChanged();

 protected:
  virtual void BuildMesh(UIMesh& mesh);
  virtual Ref<Material> MaterialForRendering() { return GetMaterial(); }
  float PixelsPerUnit() const;  // at the scale for which its mesh is made, not at that of the moment

  void Validate() override;
  void OnEnable() override;
  void OnDisable() override;

  bool _snapsToPixels = false;  // its mesh fits the screen's pixels, as letters do

 private:
  void Rebuild();
  void Queue();

  // First what is read in each frame.
  bool _isPointerTarget = true;
  bool _areVerticesDirty = true;
  bool _isMaterialDirty = true;
  bool _isQueued = false;
  float _sharpScale = 1;
  Color _tint;
  std::uint64_t _version = 0;
  Ref<Material> _renderedMaterial;
  Rect _meshBounds;
  UIMesh _mesh;

  Ref<Material> _material;
  Color _color;
  Color _tintBefore;
  Color _tintAfter;
  float _fadeTime = 0;
  float _faded = 1;  // part of the way from one to the other
  float _notedScale = 1;
  std::chrono::nanoseconds _notedAt{};
};

}  // namespace game
