/*
 * Polls whether the followed view is visible on the map, at least 0.3 seconds apart, and switches
 * cached renderers and colliders to match. Colliders need a followed view as well, so the order of
 * clearing _view and updating decides whether the object can be hit.
 */
#include "battle/views/render_detected_view.h"

#include "battle/views/gameplay_object_view.h"
#include "battle/views/view_helpers.h"
#include "framework/scene/view_extensions.h"
#include "platform/tasks/frame_loop.h"
#include "platform/world/collider.h"
#include "platform/world/object_renderer.h"

namespace game::views {
namespace {

constexpr float kDetectionTimeUpdateMax = 0.3f;

}  // namespace

void RenderDetectedView::Visit(Fields& fields) { fields("_fowObject", _fowObject); }

void RenderDetectedView::Init(Ref<GameplayObjectView> view) {
  _view = view;
  _isVisible = view->IsOwnedByTeam();
  // Makes the first check due at once: even at time 0 the difference is 0.3, which isn't below the
  // limit.
  _detectionUpdateTime = -kDetectionTimeUpdateMax;
  SetEnabled(true);
  UpdateRenderList();
}

void RenderDetectedView::Release() {
  // Cleared before the update, which thereby turns the colliders off.
  _view = nullptr;
  SetEnabled(false);
  UpdateVisibility(_isVisible, true);
}

void RenderDetectedView::Reset() {
  // Runs while _view is still set, or the colliders would stay off.
  UpdateVisibility(true, true);
  _view = nullptr;
  SetEnabled(false);
}

void RenderDetectedView::UpdateRenderList() {
  _colliders.clear();
  _renderersList.clear();
  CollectOwn(*GetTransform(), Search::All, _colliders);
  CollectOwn(*GetTransform(), Search::All, _renderersList);
  std::erase_if(_renderersList, [](const auto& renderer) { return renderer->template GetComponent<FowObject>(); });
  UpdateVisibility(_isVisible, true);
}

void RenderDetectedView::HandleSkinChanged() {
  UpdateRenderList();
  if (_view) UpdateVisibility(_view->IsVisibleOnMap() && _view->IsOwnedByTeam(), true);
}

void RenderDetectedView::UpdateVisibility(bool isVisible, bool force) {
  // Force is for changed lists or a changed _view, where an equal flag doesn't mean that nothing
  // is to be done.
  if (isVisible == _isVisible && !force) return;
  _isVisible = isVisible;
  SetVisible(_fowObject, !isVisible);
  for (const auto& renderer : _renderersList)
    if (renderer) renderer->SetEnabled(isVisible);
  for (const auto& collider : _colliders)
    if (collider) collider->SetEnabled(isVisible && _view);
}

void RenderDetectedView::OnFrame() {
  if (!_view || GameTime::Now() - _detectionUpdateTime < kDetectionTimeUpdateMax) return;
  _detectionUpdateTime = GameTime::Now();
  UpdateVisibility(_view->IsVisibleOnMap(), false);
}

}  // namespace game::views
