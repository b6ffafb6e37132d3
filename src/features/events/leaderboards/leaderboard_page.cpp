/*
 * Builds the model of a sprint's leaderboard page and fills the views that show it. The creator
 * joins configuration, awaited status and stored crossing into one model; the page hands the parts
 * of that model to its child views and asks its actions for the time left until a refresh. Clicks
 * go the other way, to the page's actions or to events that the smaller views offer. Views
 * subscribe in OnWake and get their content later, so code that runs on a frame or a language
 * change first checks that there is a model.
 */
#include "features/events/leaderboards/leaderboard_page.h"

#include "framework/scene/view_extensions.h"
#include "platform/localisation/localisation.h"
#include "platform/tasks/combine.h"
#include "platform/tasks/frame_loop.h"
#include "protomodel/events/sprint.proto.h"

namespace game::events {

// The configuration entries are looked up before the wait and kept in shared pointers, so they
// stay usable after it even if the configuration has been replaced meanwhile.
Task<SubScreenModelPtr> LeaderboardSubScreenModelCreator::CreateOrNull(
    EventPtr event, std::shared_ptr<const protomodel::events::InGameEventConfig> eventConfig,
    CancellationToken token) const {
  const auto configs = LeaderboardConfigFacade(_getConfig).TryGetLeaderboardConfigs(event->id);
  if (!configs) co_return nullptr;
  // The entry that was pressed for it stays busy as long as this, and the player may have chosen another one since.
  const auto status = co_await WithCancellation(_models->GetLeaderboardStatus(*configs), token);
  // Read after the wait, so that a line recorded in the meantime is already in the model.
  const auto [crossedTop, isUp] = _storage->IsPlayerCrossedRewardLine(configs->Key());

  auto model = std::make_shared<LeaderboardEventSubScreenModel>();
  model->LeaderboardModel =
      CreateLeaderboardModel(event->progress, configs->sprint->thresholdPoints, status, *_getProfile());
  model->PreviewRewards = _models->CreatePreviewRewards(event->id);
  // The direction has a meaning only together with a line above 0. Without one it may be left over
  // from an earlier crossing, and the page doesn't show it.
  model->CrossedLine = {isUp ? PlayerCrossedRewardLineModel::State::Up : PlayerCrossedRewardLineModel::State::Down,
                        crossedTop};
  model->BackgroundImage = configs->leaderboard->eventCompletedPopupBackgroundImage;
  // Moved from last: the progress and the id are read through this pointer above.
  model->InGameEvent = std::move(event);
  model->InGameEventConfig = std::move(eventConfig);
  co_return model;
}

// Both presets are of one type, so the members named "_up..." also hold the colours for a fall
// when the down preset is chosen.
void PlayerCrossedRewardLineView::Init(const PlayerCrossedRewardLineModel& model) {
  const auto& look = model.ViewState == PlayerCrossedRewardLineModel::State::Up ? _upColorPreset : _downColorPreset;
  _titleText->SetText(TranslateWith(look._titleFormatLocale, model.CrossedTop));
  _titleText->SetColor(look._textColor);
  for (const auto& image : _foregroundImages) image->SetColor(look._upForegroundColor);
  for (const auto& image : _backgroundImages) image->SetColor(look._upBackgroundColor);
}

// Hides the object and nothing else. The model and the stored line stay as they are, so a later
// Fill with a line above 0 brings the notice back.
void PlayerCrossedRewardLineView::Hide() { GetGameObject()->SetActive(false); }

// The names are strings of their own: renaming a member doesn't change the name under which its
// value is handed over.
void PlayerCrossedRewardLineView::ColorPreset::Visit(Fields& fields) {
  fields("_upBackgroundColor", _upBackgroundColor);
  fields("_upForegroundColor", _upForegroundColor);
  fields("_textColor", _textColor);
  fields("_titleFormatLocale", _titleFormatLocale);
}

void PlayerCrossedRewardLineView::Visit(Fields& fields) {
  fields("_titleText", _titleText);
  fields("_foregroundImages", _foregroundImages);
  fields("_backgroundImages", _backgroundImages);
  fields("_invisibleButton", _invisibleButton);
  fields("_upColorPreset", _upColorPreset);
  fields("_downColorPreset", _downColorPreset);
}

// Handlers that return a task are subscribed to ClickedAsync, the plain one to Clicked.
void LeaderboardSubscreenView::OnWake() {
  _infoButton->ClickedAsync.Subscribe(this, &LeaderboardSubscreenView::ShowRules);
  _showRewardsButton->ClickedAsync.Subscribe(this, &LeaderboardSubscreenView::ShowRewards);
  _eventInfoButton->Clicked.Subscribe(this, &LeaderboardSubscreenView::GoToEvent);
}

void LeaderboardSubscreenView::Fill(bool isUpdate) {
  // The callback holds the actions weakly: a click on a player that comes after they are gone does
  // nothing, and the list doesn't keep them alive.
  _leaderboardView->Init(
      Model().LeaderboardModel,
      [actions = std::weak_ptr(Context().actions)](const std::string& playerId) {
        if (const auto alive = actions.lock()) alive->OnProfileClicked(playerId);
      },
      isUpdate);
  _rewardsListView->Init(Model().PreviewRewards);
  // Looking at the leaderboard forgets the crossing: the notice stays until the player has taken it away.
  if (Model().CrossedLine.CrossedTop > 0) _playerCrossedRewardLineView->Init(Model().CrossedLine);
  if (!isUpdate || Model().CrossedLine.CrossedTop > 0)
    SetVisible(_playerCrossedRewardLineView, Model().CrossedLine.CrossedTop > 0);
  // Sets the time at once; from then on OnLateFrame carries it forward.
  _refreshTimer->SetTime(Actions().GetRemainRefreshTime());
  _backgroundImage->Show(Model().BackgroundImage, Context().assets);
}

void LeaderboardSubscreenView::OnLateFrame() {
  // Frames may come before the page has been filled, and the timer is left alone until then.
  if (HasModel()) _refreshTimer->UpdateTimer(GameTime::Delta(), Actions().GetRemainRefreshTime());
}

void LeaderboardSubscreenView::Visit(Fields& fields) {
  // The base class has fields of its own to hand over, which would be missing without this call.
  EventPage::Visit(fields);
  fields("_leaderboardView", _leaderboardView);
  fields("_rewardsListView", _rewardsListView);
  fields("_refreshTimer", _refreshTimer);
  fields("_infoButton", _infoButton);
  fields("_showRewardsButton", _showRewardsButton);
  fields("_eventInfoButton", _eventInfoButton);
  fields("_backgroundImage", _backgroundImage);
  fields("_playerCrossedRewardLineView", _playerCrossedRewardLineView);
}

// The view decides nothing about the clicks. It passes them on to its two public events, and
// whoever owns the view subscribes there.
void LeaderboardPlaceAndRewardsPreviewView::OnWake() {
  _goToLeaderboardButton->ClickedAsync.PassTo(this, GoToLeaderboard);
  _showRewardsButton->ClickedAsync.PassTo(this, ShowRewards);
}

void LeaderboardPlaceAndRewardsPreviewView::Init(const LeaderboardPlaceAndRewardsPreviewModel& model) {
  _playerPlaceView->Init(model.PlayerPlace);
  _rewardsListView->Init(model.Rewards);
}

void LeaderboardPlaceAndRewardsPreviewView::Visit(Fields& fields) {
  fields("_playerPlaceView", _playerPlaceView);
  fields("_rewardsListView", _rewardsListView);
  fields("_goToLeaderboardButton", _goToLeaderboardButton);
  fields("_showRewardsButton", _showRewardsButton);
}

void LeaderboardLobbyStatusView::OnWake() {
  _button->Clicked.Subscribe(this, &LeaderboardLobbyStatusView::RaiseClick);
  // The title is set as finished text, so it has to be translated again when the language changes.
  Localisation::LanguageChanges().Subscribe(this, &LeaderboardLobbyStatusView::ShowTexts);
}

// Keeps the model, because a language change and a click both need it after this call.
void LeaderboardLobbyStatusView::Init(const std::optional<LeaderboardLobbyStatusModel>& model) {
  _model = model;
  GetGameObject()->SetActive(_model.has_value());
  ShowTexts();
}

void LeaderboardLobbyStatusView::ShowTexts() {
  // Reached without a model from Init(nullopt) and from a language change while the view is
  // hidden.
  if (!_model) return;
  _title->SetText(Translate(_model->EventTitleLocale));
  _placeView->Init(_model->PlaceModel);
}

void LeaderboardLobbyStatusView::Visit(Fields& fields) {
  fields("_title", _title);
  fields("_placeView", _placeView);
  fields("_button", _button, ".");
}

}  // namespace game::events
