/*
 * Shows another player as a row and runs what its buttons do. Setup stores the model, and
 * UpdateSlotState picks the HubSlotState for it, which decides on the text, the buttons and their
 * actions. A click goes through Run, which awaits the state's action and then calls the model's
 * callback. Rows are set up again for other players while an action may still be running, so
 * _setups tells Run whether the buttons are still its own to switch on. Setup must come before
 * clicks, PlayerId and UpdateSlotState, which read the profile that it stores.
 */
#include "features/friends/friends_hub_player_slot.h"

#include <algorithm>

#include "features/friends/online_status.h"
#include "framework/logging/log_manager.h"
#include "framework/scene/view_extensions.h"
#include "platform/localisation/localisation.h"
#include "platform/ui/canvas.h"
#include "platform/ui/image.h"
#include "platform/ui/label.h"
#include "platform/ui/pointer.h"
#include "protomodel/player/i_profile.h"
#include "ui/profile/player_portrait_controller.h"
#include "ui/visual/visual_config.h"
#include "ui/widgets/button.h"

namespace game::friends {
namespace {

const LoggerOf<FriendsHubPlayerSlot> s_log;

// A state without a text of its own has a null member pointer, and then the online status is
// shown.
std::string StatusText(const HubSlotState& state, const HubPlayer& player) {
  const auto& look = VisualConfigProvider::SocialVisualConfig();
  return state.status ? Translate(look.*state.status) : GetOnlineStatusText(player.status, *player.profile);
}

}  // namespace

void FriendsHubPlayerSlot::OnWake() {
  _applyButton->Clicked.Subscribe(this, &FriendsHubPlayerSlot::Apply);
  _denyButton->Clicked.Subscribe(this, &FriendsHubPlayerSlot::Deny);
  _openProfileButton->ClickedAsync.Subscribe(this, &FriendsHubPlayerSlot::OpenProfile);
}

void FriendsHubPlayerSlot::Setup(FriendsHubModel model) {
  const auto& player = model.player;
  s_log.Information("[Setup] playerId: {0}, name: {1}, state: {2}, data updated: {3}", player.profile->Id(),
                    player.profile->Name(), player.state, player.isDataUpdated);
  // A press that began on the former player must not end as a click on the new one. The same
  // player set up again, as at a refresh, keeps his press. This has to happen before _model is
  // replaced.
  if (_model.player.profile && PlayerId() != player.profile->Id()) PointerInput::ForgetPress(GetGameObject());
  // From here on an action begun under the old number leaves the buttons alone, so _isActing has
  // to be reset here.
  ++_setups;
  _isActing = false;
  _model = std::move(model);
  // Reads from _model, because player refers to the model that was just moved from.
  UpdateSlotState(_model.player.status, _model.player.isDataUpdated);
}

void FriendsHubPlayerSlot::UpdateSlotState(protomodel::player::PlayerStatus status, bool isDataUpdated) {
  auto& player = _model.player;
  const auto& profile = *player.profile;
  player.status = status;
  player.isDataUpdated = isDataUpdated;
  // Of looks at the whole player, so the new status and freshness are stored first.
  _state = &HubSlotState::Of(player);
  s_log.Information("[UpdateSlotState] playerId: {0}, name: {1}, stateName: {2}, data updated: {3}", profile.Id(),
                    profile.Name(), _state->name, isDataUpdated);
  _onlineStatusText->SetText(StatusText(*_state, player));
  _playerPortraitController->SetUp(profile);
  _playerPortraitController->SetSubscriptionStatus(ShowsSubscription(profile));
  _nickNameText->SetUp(profile.Name());
  SetText(_ratingText, profile.RatingTotalMax());
  SetVisible(_flagNew, _model.isFriendNew);
  ShowButtons();
}

void FriendsHubPlayerSlot::ShowButtons() {
  SetVisible(_applyButton, _state->showApplyButton);
  SetVisible(_denyButton, _state->showDenyButton);
  _applyButton->SetInteractable(_state->isApplyButtonActive && !_isActing);
  _denyButton->SetInteractable(!_isActing);
  _openProfileButton->SetInteractable(true);
  _applyButtonText->SetText(_state->ApplyButtonText());
  _applyButtonImg->SetColor(_state->isApplyButtonGreen ? _greenColor : _normalColor);
  _applyButtonCanvas->SetAlpha(_state->applyButtonAlpha);
}

void FriendsHubPlayerSlot::SetNewTag(bool isNew) {
  // Kept in the model too, or the next UpdateSlotState would bring the flag back.
  _model.isFriendNew = isNew;
  SetVisible(_flagNew, isNew);
}

// Holds until the next ShowButtons, which sets all three buttons anew.
void FriendsHubPlayerSlot::DisableInteraction() {
  for (const auto& button : {_applyButton, _denyButton, _openProfileButton}) button->SetInteractable(false);
}

std::string FriendsHubPlayerSlot::PlayerId() const { return _model.player.profile->Id(); }

void FriendsHubPlayerSlot::Apply() {
  s_log.Information("[OnApplyButtonClicked] playerId: {0}, stateName: {1}", PlayerId(), _state->name);
  Run(_state->apply, _model.onApplyButtonClicked).Forget();
}

void FriendsHubPlayerSlot::Deny() { Run(_state->deny, _model.onDenyButtonClicked).Forget(); }

Task<> FriendsHubPlayerSlot::Run(HubSlotState::Action action, Callback callback) {
  // A second click during an action finds the flag set and ends here, without a callback.
  if (std::exchange(_isActing, true)) co_return;
  ShowButtons();
  // A copy, since _model may belong to another player once the action has ended.
  const auto player = _model.player;
  const Ref here(this);
  Subscription end([self = Ref(this), setup = _setups] {
    // With a click under setup 3 and a refresh that makes it 4, nothing is done here.
    if (!self || self->_setups != setup) return;
    self->_isActing = false;
    self->ShowButtons();
  });
  if (action) co_await action(player);
  end.End();  // the callback may hide the slot, and switch its buttons off
  if (callback && here) callback(player.profile->Id());
}

Task<> FriendsHubPlayerSlot::OpenProfile() { return OpenProfileOf(_model.player); }

void FriendsHubPlayerSlot::OnFrame() {
  if (_model.onProgress) _progressBar->SetFillAmount(std::clamp(_model.onProgress(), 0.0f, 1.0f));
}

void FriendsHubPlayerSlot::Visit(Fields& fields) {
  fields("_playerPortraitController", _playerPortraitController);
  fields("_nickNameText", _nickNameText);
  fields("_onlineStatusText", _onlineStatusText);
  fields("_ratingText", _ratingText);
  fields("_applyButtonText", _applyButtonText);
  fields("_applyButton", _applyButton);
  fields("_denyButton", _denyButton);
  fields("_openProfileButton", _openProfileButton);
  fields("_progressBar", _progressBar);
  fields("_applyButtonImg", _applyButtonImg);
  fields("_applyButtonCanvas", _applyButtonCanvas);
  fields("_flagNew", _flagNew);
  fields("_greenColor", _greenColor);
  fields("_normalColor", _normalColor);
}

}  // namespace game::friends
