/*
 * Runs two ground marks: a pooled circle held from Initialize to Uninitialize, and an attack mark
 * spawned anew by ShowAttackMark. Select and Deselect change the circle's state, from which it
 * derives its own renderer, colour and pulse, while the view switches the circle as a whole. Both
 * timed marks work alike: a call raises a counter, waits, and ends the mark only if the counter
 * hasn't moved since, so that a newer call prolongs it. Initialize has to come first, since
 * without a circle Select only plays its sound.
 */
#include "battle/views/select_view.h"

#include "battle/views/view_helpers.h"
#include "framework/scene/view_extensions.h"
#include "platform/tasks/frame_loop.h"
#include "platform/world/object_renderer.h"
#include "services/audio/entity_audio.h"

namespace game::views {
namespace {

constexpr float kAttackAreaDuration = 2;
constexpr float kSelectionAreaDuration = 2;

const PropertyId s_tintColor("_TintColor");

// A vector counts as unset when its squared length is below 1e-10, that is when it is shorter than
// 0.00001, so tiny leftovers from editing don't pass for a setting.
Vector3 Either(const Vector3& configured, const Vector3& otherwise) {
  return Dot(configured, configured) < 1e-10f ? otherwise : configured;
}

}  // namespace

void SelectionCircle::Visit(Fields& fields) {
  fields("_renderer", _renderer);
  fields("_renderMode", _renderMode);
  fields("_selectedColor", _selectedColor);
  fields("_deselectedColor", _deselectedColor);
  fields("_animateScale", _animateScale);
  fields("_targetTransform", _targetTransform);
  fields("_targetAnimationScale", _targetAnimationScale);
  fields("_scaleAnimationDuration", _scaleAnimationDuration);
  fields("_scaleAnimationCurve", _scaleAnimationCurve);
}

// Setting the time to 0 is all that starts a pulse; OnFrame does the rest. Selecting again
// restarts it, and deselecting lets a running one finish.
void SelectionCircle::SetSelected(bool isSelected) {
  if (_renderMode == RenderModes::Never) return;
  _isSelected = isSelected;
  if (isSelected && _animateScale && _targetTransform) _pulseTime = 0;
  Show();
}

// Disabling can cut a pulse short and leave the target enlarged, so the scale starts afresh here.
void SelectionCircle::OnEnable() {
  if (_targetTransform) _targetTransform->SetLocalScale(kVectorOne);
  Show();
}

void SelectionCircle::Show() {
  if (!_renderer) return;
  const auto isShown = _renderMode == RenderModes::Always || (_renderMode == RenderModes::SelectedOnly && _isSelected);
  _renderer->SetEnabled(isShown);
  if (isShown) _renderer->Properties.Set(s_tintColor, _isSelected ? _selectedColor : _deselectedColor);
}

void SelectionCircle::OnFrame() {
  if (_pulseTime < 0) return;
  _pulseTime += GameTime::Delta();
  // With a duration of 0.3, a time of 0.15 gives part 0.5. A duration of 0 goes straight to 1
  // without dividing, and that exact 1 is what ends the pulse below.
  const auto part = _pulseTime < _scaleAnimationDuration ? _pulseTime / _scaleAnimationDuration : 1;
  _targetTransform->SetLocalScale(kVectorOne * Lerp(1, _targetAnimationScale, _scaleAnimationCurve.Evaluate(part)));
  if (part == 1) _pulseTime = -1;
}

void SelectView::Visit(Fields& fields) {
  fields("_audio", _audio);
  fields("_areaOffsetY", _areaOffsetY);
  fields("_attackArea", _attackArea);
  fields("_attackAreaScale", _attackAreaScale);
  fields("_selectionArea", _selectionArea);
  fields("_selectionAreaScale", _selectionAreaScale);
  fields("_selectionAreaScaleVector", _selectionAreaScaleVector);
  fields("_selectionAreaOffset", _selectionAreaOffset);
}

void SelectView::Initialize() {
  if (_currentSelectionArea) return;
  _currentSelectionArea = Spawn(_selectionArea, GetTransform(), false);
  if (!_currentSelectionArea) return;
  // A circle from the pool can still hold the selected state of its previous user.
  _currentSelectionArea->SetSelected(false);
  const auto circle = _currentSelectionArea->GetTransform();
  // A configured offset replaces the whole default, height included: _areaOffsetY then no longer
  // counts for the circle.
  circle->SetLocalPosition(Either(_selectionAreaOffset, kVectorUp * _areaOffsetY));
  circle->SetLocalScale(Either(_selectionAreaScaleVector, kVectorOne * _selectionAreaScale));
}

void SelectView::Uninitialize() {
  _isShownForAWhile = false;
  Despawn(_currentSelectionArea);
  UninitializeAttackMark();
}

void SelectView::Select() {
  if (_currentSelectionArea) _currentSelectionArea->SetSelected(true);
  if (_audio) _audio->PlaySelection();
}

void SelectView::Deselect() {
  if (_currentSelectionArea) _currentSelectionArea->SetSelected(false);
  // Hides the circle only if ShowSelection had shown it; one made visible through
  // SetSelectionVisibility stays.
  if (std::exchange(_isShownForAWhile, false)) SetSelectionVisibility(false);
}

void SelectView::SetSelectionVisibility(bool isVisible) { SetVisible(_currentSelectionArea, isVisible); }

void SelectView::ShowSelection() {
  _isShownForAWhile = true;
  SetSelectionVisibility(true);
  HideSelectionLater().Forget();
}

Task<> SelectView::HideSelectionLater() {
  const auto shown = ++_selectionsShown;
  co_await DelaySeconds(kSelectionAreaDuration, DestroyToken());
  // Calls at 0 and 1.5 seconds: the first wait wakes at 2, finds the count at 2 instead of 1 and
  // does nothing; the second hides the circle at 3.5. The flag stops a wait whose mark was already
  // ended by Deselect, OnDisable or Uninitialize.
  if (shown == _selectionsShown && std::exchange(_isShownForAWhile, false)) SetSelectionVisibility(false);
}

void SelectView::ShowAttackMark() {
  // The previous mark goes back first, as the field can hold only one.
  UninitializeAttackMark();
  _currentAttackArea = Spawn(_attackArea, GetTransform());
  if (!_currentAttackArea) return;
  _currentAttackArea->GetTransform()->SetPosition(GetTransform()->Position() + kVectorUp * _areaOffsetY);
  _currentAttackArea->GetTransform()->SetLocalScale(kVectorOne * _attackAreaScale);
  ReleaseAttackMarkLater().Forget();
}

Task<> SelectView::ReleaseAttackMarkLater() {
  const auto mark = ++_attackMarks;
  co_await DelaySeconds(kAttackAreaDuration, DestroyToken());
  if (mark == _attackMarks) UninitializeAttackMark();
}

void SelectView::UninitializeAttackMark() { Despawn(_currentAttackArea); }

void SelectView::OnDisable() {
  UninitializeAttackMark();
  _isShownForAWhile = false;
  SetSelectionVisibility(false);
}

}  // namespace game::views
