/*
 * Puts a flag at the rally point that the predicted frame holds for a recruiter, and tints, shows
 * and hides it through its renderers.
 */
#include "battle/views/rally_point_view.h"

#include "battle/views/building_view.h"
#include "battle/views/view_helpers.h"
#include "platform/world/object_renderer.h"
#include "simulation/squads/recruiter.h"

namespace game::views {

void RallyPointView::Visit(Fields& fields) { fields("_flagRenderer", _flagRenderer); }

void RallyPointView::OnWake() {
  _renderersList = GetComponentsInChildren<ObjectRenderer>(true);
  // Applies the state recorded so far. A SetVisible call before waking finds an empty list and
  // only stores the flag, which takes effect here; otherwise the flag starts hidden.
  SetVisible(_isVisible);
}

void RallyPointView::Init(const Color& color) {
  _flagRenderer->Properties.Set(properties::kColor, color);
  GetTransform()->SetRotation({});
  SetVisible(true);
}

void RallyPointView::SetVisible(bool isVisible) {
  _isVisible = isVisible;
  for (const auto& renderer : _renderersList) renderer->SetEnabled(isVisible);
}

void RallyPointView::UpdatePosition(const BuildingView& building) { UpdatePosition(building.Entity()); }

void RallyPointView::UpdatePosition(EntityRef recruiter) {
  const auto* const game = RunningGame();
  if (const auto* const found = game ? game->PredictedFrame().Get<simulation::Recruiter>(recruiter) : nullptr)
    GetTransform()->SetPosition(ToVector3(found->rallyPoint));
}

}  // namespace game::views
