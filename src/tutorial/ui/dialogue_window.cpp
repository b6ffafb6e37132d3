/*
 * Shows a character's lines in a box, one at a time, and can wait for a tap. Show stores the line
 * and either puts it on at once through ApplyData or, while the box is closing, leaves that to
 * OnHideEnd. The stored character doubles as the sign that the box is in use: Disable clears it
 * and starts the hide animation, after which OnHideEnd switches the container off. OnPointerDown
 * sets _clicked, which ShowAndWaitForClick watches.
 */
#include "tutorial/ui/dialogue_window.h"

#include <algorithm>
#include <limits>

#include "framework/feature_flags/feature_flags.h"
#include "framework/feature_flags/feature_names.h"
#include "framework/locators/global_services.h"
#include "platform/audio/sound.h"
#include "platform/localisation/localisation.h"
#include "platform/tasks/frame_loop.h"
#include "services/guidance/game_triggers.h"

namespace game::tutorial {
namespace {

// Without the feature flag service there is no delay.
bool AreClicksDelayed() {
  std::shared_ptr<IFeatureFlags> flags;
  return GlobalServices::TryGet(flags) && flags->IsActive(FeatureNames::tutorialDialogsDelayEnabled);
}

}  // namespace

void DialogueWindow::OnWake() { _animation->HideEnd.Subscribe(this, &DialogueWindow::OnHideEnd); }

void DialogueWindow::Show(Ref<CharacterData> characterData, float disableClickForSeconds, std::string text,
                          CharacterPose pose) {
  GetGameObject()->SetActive(true);
  // Blocks taps until ApplyData sets the real time, so a line that still waits for the box to
  // close can't be tapped away unseen.
  _timeWhenCanClick = std::numeric_limits<float>::max();
  // Has to be read before the new character is stored, since it decides between the update and the
  // show animation.
  const bool wasCharacterSet = IsCharacterSet();
  _characterData = characterData;
  _text = std::move(text);
  _pose = pose;
  _disableClickForSeconds = AreClicksDelayed() ? disableClickForSeconds : 0;
  _waitsForClick = false;
  _clicked = false;
  if (_animation->CurrentState() == TutorialElementAnimation::State::Hiding)
    _showAfterEndingAnimation = true;
  else
    ApplyData(wasCharacterSet);
}

void DialogueWindow::ApplyData(bool isCharacterSet) {
  _windowContainer->SetActive(true);
  isCharacterSet ? _animation->PlayUpdateAnimation() : _animation->PlayShowAnimation();
  _characterImage->SetSprite(_characterData->GetPoseSprite(_pose));
  _name->SetText(Translate(_characterData->characterName));
  _description->SetText(_text);
  SetWaitsForClick(_waitsForClick);
  // The delay counts from when the line appears, not from the call to Show.
  _timeWhenCanClick = GameTime::Now() + _disableClickForSeconds;
}

// A line that asks for nothing lets presses through: what the player is to click may lie below it.
void DialogueWindow::SetWaitsForClick(bool waitsForClick) {
  _waitsForClick = waitsForClick;
  _continue->SetActive(waitsForClick);
  _windowContainer->GetComponent<CanvasGroup>()->SetBlocksPointers(waitsForClick);
}

Task<> DialogueWindow::ShowAndWaitForClick(Ref<CharacterData> characterData, std::string text,
                                           float disableClickForSeconds, CancellationToken token, CharacterPose pose,
                                           bool closeOnClick) {
  Show(characterData, disableClickForSeconds, std::move(text), pose);
  // Has to follow Show, which resets the flag. If the line is put off, ApplyData applies the
  // stored value later.
  SetWaitsForClick(true);
  co_await WaitUntil([this] { return _clicked; }, token);
  if (closeOnClick) co_await HideWindowAndWaitAnimation(token);
}

void DialogueWindow::Disable() {
  // Comes before the early return, so a line that was put off is dropped in any case.
  _showAfterEndingAnimation = false;
  if (!IsCharacterSet()) return;
  _characterData = {};
  _text.clear();
  _animation->PlayHideAnimation();
}

// It stands high for the sake of the battle's controls, which a menu doesn't have.
void DialogueWindow::KeepClearOf(const Rect& litArea) {
  const auto rect = GetComponent<RectTransform>();
  if (!_place) _place = rect->AnchoredPosition();
  const auto unit = GetTransform()->LossyScale().x;
  auto own = ScreenRectOf(*rect);
  // Measures the box as if it stood at its template place, even when it is moved now. With a place
  // of 100, a position of 25 and a unit of 2, it goes up by 150.
  own.y += (_place->y - rect->AnchoredPosition().y) * unit;
  const bool wouldCover =
      own.x < litArea.Max().x && litArea.x < own.Max().x && own.y < litArea.Max().y && litArea.y < own.Max().y;
  // Goes down until its top meets the lower edge of the lit area, but not past the screen's
  // bottom. A box from 300 to 500 over an area starting at 350 moves min(150, 300) = 150, or 75 in
  // its own units at a unit of 2.
  const auto way = wouldCover ? std::min(own.Max().y - litArea.y, own.y) / unit : 0;
  const Vector2 place{_place->x, _place->y - way};
  if (rect->AnchoredPosition() != place) rect->SetAnchoredPosition(place);
}

// Ends at once when nothing is shown, and with any closing of the box.
Task<> DialogueWindow::HideWindowAndWaitAnimation(CancellationToken token) {
  Disable();
  co_await WaitUntil([this] { return _animation->CurrentState() != TutorialElementAnimation::State::Hiding; }, token);
}

void DialogueWindow::HideImmediately() {
  _characterData = {};
  _showAfterEndingAnimation = false;
  _windowContainer->SetActive(false);
  _animation->Reset();
}

void DialogueWindow::OnHideEnd() {
  // The flag is cleared as it is read, so a line that was put off is applied once.
  if (std::exchange(_showAfterEndingAnimation, false))
    ApplyData(IsCharacterSet());
  else if (!IsCharacterSet())
    _windowContainer->SetActive(false);
}

bool DialogueWindow::CanProcessClick() const {
  using enum TutorialElementAnimation::State;
  const auto state = _animation->CurrentState();
  // The comparison is strict, so even without a delay a tap at the very moment of showing is
  // ignored.
  return GameTime::Now() > _timeWhenCanClick && state != Showing && state != Update;
}

void DialogueWindow::OnPointerDown(PointerEvent& /*event*/) {
  if (!CanProcessClick()) return;
  _audioEmitter->Play();
  _clicked = true;
  ReportButtonClick(UIElementId::WidgetTutorial_Close);
}

void DialogueWindow::Visit(Fields& fields) {
  fields("_windowContainer", _windowContainer);
  fields("_characterImage", _characterImage);
  fields("_name", _name);
  fields("_description", _description);
  fields("_continue", _continue);
  fields("_audioEmitter", _audioEmitter, ".");
  fields("_animation", _animation, ".");
}

}  // namespace game::tutorial
