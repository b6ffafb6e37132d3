/*
 * Rebuilds the meshes and materials of graphics, but only of those that changed. A change sets a
 * flag and queues the graphic; RebuildChanged takes the whole queue, and Rebuild makes what is
 * flagged and gives the graphic a new version. Tints fade apart from this: FadeTint starts a fade
 * and StepFades moves it on by the frame's time, without touching the mesh. Both lists hold
 * handles that are checked before use, since a graphic may be gone by then.
 */
#include "platform/ui/graphic.h"

#include <algorithm>
#include <chrono>
#include <utility>
#include <vector>

#include "platform/core/call_safely.h"
#include "platform/core/fields.h"
#include "platform/tasks/frame_loop.h"
#include "platform/ui/canvas.h"
#include "platform/ui/layout.h"

namespace game {
namespace {

constexpr std::chrono::milliseconds kRest(100);  // after which a scale is no longer taken for an animation's

std::vector<Ref<Graphic>> s_changed;
std::vector<Ref<Graphic>> s_fading;
// Shared by all graphics, so that no two rebuilds have the same number.
std::uint64_t s_lastVersion = 0;

Rect BoundsOf(const std::vector<UIVertex>& vertices) {
  if (vertices.empty()) return {};
  auto min = vertices.front().position;
  auto max = min;
  for (const auto& vertex : vertices) {
    min = {std::min(min.x, vertex.position.x), std::min(min.y, vertex.position.y)};
    max = {std::max(max.x, vertex.position.x), std::max(max.y, vertex.position.y)};
  }
  return {min.x, min.y, max.x - min.x, max.y - min.y};
}

}  // namespace

void Graphic::Visit(Fields& fields) {
  fields("color", _color);
  fields("material", _material);
  fields("pointerTarget", _isPointerTarget);
}

void Graphic::SetColor(const Color& color) {
  if (color == _color) return;
  _color = color;
  SetVerticesDirty();
}

void Graphic::FadeTint(const Color& tint, float seconds) {
  const bool isFading = _faded < 1;
  // A fade that interrupts another starts from the tint reached so far, and so does not jump.
  _tintBefore = _tint;
  _tintAfter = tint;
  _fadeTime = seconds;
  // A fade without time ends at once, which also keeps StepFades from dividing by zero.
  _faded = tint == _tint || seconds <= 0 ? 1 : 0;
  if (_faded >= 1)
    _tint = tint;
  else if (!isFading)
    s_fading.emplace_back(this);
}

void Graphic::EndFade() {
  _faded = 1;
  _tint = _tintAfter;
}

void Graphic::StepFades() {
  const auto seconds = GameTime::Delta();
  std::erase_if(s_fading, [seconds](const Ref<Graphic>& handle) {
    if (!handle || handle->_faded >= 1) return true;
    auto& graphic = *handle;
    // A fade of 0.2 seconds gains 0.25 in a frame of 0.05 and ends with the fourth; a long frame
    // cannot carry it past its goal.
    graphic._faded = std::min(graphic._faded + seconds / graphic._fadeTime, 1.0f);
    const auto& from = graphic._tintBefore;
    const auto& to = graphic._tintAfter;
    const auto part = graphic._faded;
    graphic._tint = {from.r + (to.r - from.r) * part, from.g + (to.g - from.g) * part, from.b + (to.b - from.b) * part,
                     from.a + (to.a - from.a) * part};
    return part >= 1;
  });
}

void Graphic::SetMaterial(Ref<Material> material) {
  _material = material;
  SetMaterialDirty();
  SetVerticesDirty();
}

Ref<Canvas> Graphic::GetCanvas() const { return GetComponentInParent<Canvas>(); }

float Graphic::PixelsPerUnit() const {
  // The search goes on to the top, because the scale of the outermost canvas counts and not that
  // of the nearest, which GetCanvas returns.
  const Canvas* outermost = nullptr;
  for (const auto* above = GetRect().Get(); above; above = above->RectAbove())
    if (above->GetParts().canvas) outermost = above->GetParts().canvas;
  return (outermost ? outermost->ScaleFactor() : 1) * _sharpScale;
}

// What is shrunken stays as it is: it would be soft as soon as it grows.
void Graphic::NoteScale(float scale) {
  scale = std::max(scale, 1.0f);
  if (scale == _sharpScale) return;
  const auto now = GameTime::SinceStart();
  // Each new scale starts the wait again, so an animation that changes it in every frame causes no
  // rebuilds. The same scale has to be noted again after the rest before it takes effect.
  if (std::exchange(_notedScale, scale) != scale) _notedAt = now;
  if (now - _notedAt < kRest) return;
  _sharpScale = scale;
  SetVerticesDirty();
}

void Graphic::SetVerticesDirty() {
  _areVerticesDirty = true;
  Queue();
}

void Graphic::SetMaterialDirty() {
  _isMaterialDirty = true;
  Queue();
}

void Graphic::Queue() {
  // A graphic that is off keeps its flags but is not queued; OnEnable flags and queues it again.
  if (_isQueued || !IsActiveAndEnabled()) return;
  _isQueued = true;
  s_changed.emplace_back(this);
}

void Graphic::Validate() {
  SetVerticesDirty();
  SetMaterialDirty();
}

void Graphic::OnEnable() {
  GetRect()->GetParts().graphics.push_back(this);
  SetVerticesDirty();
  SetMaterialDirty();
  Layout::Mark(*GetRect());
}

void Graphic::OnDisable() {
  // Only its own entry goes, as other graphics may share the rectangle.
  std::erase(GetRect()->GetParts().graphics, this);
  Layout::Mark(*GetRect());
}

// Without an override, a graphic is its whole texture stretched over its rectangle.
void Graphic::BuildMesh(UIMesh& mesh) {
  mesh.AddQuad(MainTexture(), GetRect()->LocalRect(), {0, 0, 1, 1}, Color32::From(_color));
}

void Graphic::RebuildChanged() {
  // Graphics that change meanwhile are made anew the next time.
  for (const auto& graphic : std::exchange(s_changed, {})) {
    if (!graphic) continue;
    // Cleared before the rebuild, so that a change made during it can queue the graphic again.
    graphic->_isQueued = false;
    if (!graphic->IsActiveAndEnabled()) continue;
    CallSafely([&] { graphic->Rebuild(); });
  }
}

void Graphic::Rebuild() {
  // Each flag falls before its work is done, so a change made meanwhile stays noted for the next
  // time.
  if (std::exchange(_isMaterialDirty, false)) _renderedMaterial = MaterialForRendering();
  if (std::exchange(_areVerticesDirty, false)) {
    _mesh.Clear();
    BuildMesh(_mesh);
    _meshBounds = BoundsOf(_mesh.Vertices);
  }
  // Rises even when only the material was renewed.
  _version = ++s_lastVersion;
}

}  // namespace game
