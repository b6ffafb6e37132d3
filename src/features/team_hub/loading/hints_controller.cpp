/*
 * Steps through shuffled hints by timer, button or key, and shows an explanation of the map in
 * place of the versus screen. A step moves the randomizer's index at once and sets an animator
 * trigger; the picture and text follow when the animation's event calls ShowHint. The map view
 * works apart from this and changes the versus screen and the battle camera only while it is
 * enabled.
 */
#include "features/team_hub/loading/hints_controller.h"

#include <algorithm>
#include <utility>

#include "battle/camera/home_camera_controller.h"
#include "features/team_hub/maps/cake_map_kit.h"
#include "framework/locators/global_services.h"
#include "framework/scene/view_extensions.h"
#include "platform/core/random.h"
#include "platform/localisation/localisation.h"
#include "platform/tasks/frame_loop.h"
#include "ui/input/ui_input_actions.h"

namespace game::team_hub {
namespace {

constexpr AnimationId kChangeHint = "ChangeHint";

}  // namespace

void HintInfo::Visit(Fields& fields) {
  fields("icon", icon, "");
  fields("textLocale", textLocale);
}

void NewHintsRandomizer::Visit(Fields& fields) {
  fields("_hintInfos", _hintInfos);
  fields("_iconImage", _iconImage);
  fields("_text", _text);
}

void NewHintsRandomizer::VisitAnimation(AnimationEvents& events) {
  events("ShowHint", [this] { ShowHint(); }, kChangeHint);
}

// The extra hint goes in after the shuffle, so it is sure to be first. It is copied, so the
// pointer is needed only during the call. ShowHint is called directly here, without waiting for
// the animation.
void NewHintsRandomizer::Init(const HintInfo* prependHintInfo) {
  _index = 0;
  _shuffledHints = _hintInfos;
  std::ranges::shuffle(_shuffledHints, Random());
  if (prependHintInfo) _shuffledHints.insert(_shuffledHints.begin(), *prependHintInfo);
  ShowHint();
}

void NewHintsRandomizer::Step(int direction) {
  // Adding count keeps the dividend from going negative: with 5 hints, a step of -1 from 0 gives 4
  // % 5 = 4, and a step of 1 from 4 gives 10 % 5 = 0. An empty list skips the division.
  if (const auto count = static_cast<int>(_shuffledHints.size())) _index = (_index + direction + count) % count;
}

void NewHintsRandomizer::ShowHint() {
  // An empty list falls back to a blank hint, which hides the icon and clears the text.
  const auto hint = _shuffledHints.empty() ? HintInfo() : _shuffledHints[static_cast<std::size_t>(_index)];
  _iconImage->SetSprite(hint.icon);
  SetVisible(_iconImage, hint.icon != nullptr);
  _text->SetText(hint.textLocale.empty() ? "" : Translate(hint.textLocale));
}

void HintsController::Visit(Fields& fields) {
  fields("_animator", _animator, ".");
  fields("_randomizer", _randomizer, ".");
  fields("_splitMatchmakingNotification", _splitMatchmakingNotification);
  fields("_showTime", _showTime);
  fields("_btnNext", _btnNext);
  fields("_btnPrev", _btnPrev);
}

// Begin(false) forgets an earlier notice, so Setup(true) has to come after enabling for its notice
// to stay. OnDisable clears the subscriptions, which keeps them from piling up.
void HintsController::OnEnable() {
  const auto keys = GlobalServices::Get<IUIInputActions>();
  for (auto* const next : {&_btnNext->Clicked, &keys->OnNextContent})
    _subscriptions.push_back(next->Subscribe([this] { NextTip(); }));
  for (auto* const previous : {&_btnPrev->Clicked, &keys->OnPrevContent})
    _subscriptions.push_back(previous->Subscribe([this] { PrevTip(); }));
  Begin(false);
}

void HintsController::Setup(bool matchmakingPoolWasSplit) {
  // Without the check on _hasNotice, a repeated call would shuffle again and jump back to the
  // notice.
  if (matchmakingPoolWasSplit && !_hasNotice) Begin(true);
}

void HintsController::Begin(bool withNotice) {
  _hasNotice = withNotice;
  // With the default of 6 seconds the notice stays for 12; ChangeHint then sets the single time
  // again.
  _timer = withNotice ? 2 * _showTime : _showTime;
  _randomizer->Init(withNotice ? &_splitMatchmakingNotification : nullptr);
}

void HintsController::OnFrame() {
  _timer -= GameTime::Delta();
  if (_timer <= 0) NextTip();
}

void HintsController::NextTip() {
  _randomizer->NextHint();
  ChangeHint();
}

void HintsController::PrevTip() {
  _randomizer->PrevHint();
  ChangeHint();
}

void HintsController::ChangeHint() {
  // Steps by hand come through here too, so a hint chosen with a button gets its full time.
  _timer = _showTime;
  _animator->SetTrigger(kChangeHint);
}

void MapHintsView::Visit(Fields& fields) {
  fields("_ready", _ready);
  fields("_versusScreen", _versusScreen);
  fields("_points", _points);
}

void MapHintsView::Show(std::function<void()> onClose) {
  _onCloseAction = std::move(onClose);
  SetVisible(this, true);
}

void MapHintsView::OnEnable() {
  SetVisible(_versusScreen, false);
  SetVisible(_points, HasStrategyPoints());
  const auto battle = camera::HomeCameraController::Instance();
  // Keeping the camera in a field lets OnDisable switch on the same one that was switched off
  // here.
  _battleCamera = battle ? battle->GetCamera() : nullptr;
  if (_battleCamera) _battleCamera->SetEnabled(false);
}

// The battle may begin before the player is ready.
void MapHintsView::OnDisable() {
  if (_battleCamera) _battleCamera->SetEnabled(true);
  SetVisible(_versusScreen, true);
}

void MapHintsView::OnClickReady() {
  SetVisible(this, false);
  // The field is emptied before the call, so the action runs once per Show, and an action that
  // calls Show again doesn't lose its new callback.
  if (const auto onClose = std::exchange(_onCloseAction, nullptr)) onClose();
}

}  // namespace game::team_hub
