/*
 * Builds the model of a popup about a leaderboard's rewards and rules and shows it on two tabs.
 * The creator joins the configuration, the player's place and the sorted reward tiers. The window
 * then fills one pooled view for each tier and opens the requested tab. While the event is active,
 * the rules text is written again on each update, so that its countdown moves. A tab chosen by the
 * player arrives as the name of an enum value and takes the same way as the first one.
 */
#include "features/events/leaderboards/tournament_info.h"

#include <algorithm>
#include <limits>

#include "framework/localisation/localized_time.h"
#include "framework/logging/log_manager.h"
#include "framework/scene/view_extensions.h"
#include "framework/utils/stable_sort.h"
#include "meta/items/item_parser.h"
#include "platform/core/enum_names.h"
#include "platform/localisation/localisation.h"

namespace game::events {
namespace {

using PopupState = TournamentInfoModel::PopupState;
using PopupTap = TournamentInfoModel::PopupTap;

const LoggerOf<TournamentInfoView> s_log;

}  // namespace

TournamentInfoModel TournamentInfoModelCreator::Create(PopupState state, PopupTap tab,
                                                       const std::string& sprintId) const {
  const auto config = _getConfig();
  const auto configs = LeaderboardConfigFacade(_getConfig).TryGetLeaderboardConfigs(sprintId);
  // The empty model counts as finished and has neither tiers nor a refresh callback, which
  // ShowRules takes into account.
  if (!configs) {
    s_log.Error("Failed to find leaderboard config for event: {0}", sprintId);
    return {};
  }
  // The refresh rate turns from seconds into whole minutes, rounded down: 90 seconds give 1, and
  // 59 give 0. The callback holds its own pointer to the checker, which therefore lives as long as
  // the model.
  TournamentInfoModel model{.State = state,
                            .Tab = tab,
                            .PlaceModel = _models->CreatePlayerPlace(sprintId),
                            .LeaderboardUpdateCooldownMin = config->leaderboardSettings.OrEmpty().refreshRateSec / 60,
                            .GetRemainRefreshTime = [checker = _checker] { return checker->GetRemainingTime(); }};
  for (const auto& [place, reward] : configs->leaderboard->rewardsByPlace) {
    const auto items = ItemParser::Parse(reward->rewards, *config);
    model.RewardsByPlace.push_back({place, {items.begin(), items.end()}});
  }
  // Sorts by rising place, with the tier for everybody else moved to the end. Places 0, 10, 1 and
  // 3 come out as 1, 3, 10 and 0.
  StableSortBy(model.RewardsByPlace, [](const TournamentInfoModel::PlaceRewards& tier) {
    return tier.Place < 1 ? std::numeric_limits<int>::max() : tier.Place;
  });
  return model;
}

void TournamentInfoPlayerPlaceView::Init(const TournamentInfoPlayerPlaceModel& model) {
  // A known place goes before missing points. Place 0 with 25 points missing shows the 25, and
  // with none missing it says that the place will follow.
  _titleText->SetText(model.Place > 0             ? TranslateWith("Events/YOUR_PLACE", model.Place)
                      : model.RemainingPoints > 0 ? TranslateWith("Events/POINTS_TO_ENTER", model.RemainingPoints)
                                                  : Translate("Events/PLACE_SOON"));
}

void TournamentPlaceRewardsView::Init(const TournamentInfoModel::PlaceRewards& model) {
  _placeText->SetText(model.Place < 1 ? Translate("Events/PLACE_OTHERS")
                                      : TranslateWith("Events/PLACE_TOP", model.Place));
  _rewardsListView->Init(model.Rewards);
  // Place 2 shares the default colour with the later tiers and with everybody else.
  const auto& color = model.Place == 1 ? _top1Color : model.Place == 3 ? _top3Color : _topDefaultColor;
  _iconImage->SetColor(color);
  _placeText->SetColor(color);
}

void TournamentPlaceRewardsView::Visit(Fields& fields) {
  fields("_iconImage", _iconImage);
  fields("_placeText", _placeText);
  fields("_rewardsListView", _rewardsListView);
  fields("_top1Color", _top1Color);
  fields("_top3Color", _top3Color);
  fields("_topDefaultColor", _topDefaultColor);
}

void TournamentInfoView::OnAwake() {
  for (const auto& button : _closeButtons) button->Clicked.Subscribe(this, &TournamentInfoView::InvokeBackButton);
  _toggleController->OnToggleButtonSwitchEvent.Subscribe(this, &TournamentInfoView::OnTabSwitched);
}

void TournamentInfoView::Init(TournamentInfoModel model) {
  _model = std::move(model);
  SetVisible(_placeView, _model.State == PopupState::Active);
  _placeView->Init(_model.PlaceModel);
  // Matters when Init runs again: the views of the last model are disposed of before the pool can
  // lend them out for the new tiers.
  for (const auto& view : _rewardsViews) view->Dispose();
  _rewardsViewPool->ReleaseMany(_rewardsViews);
  for (const auto& tier : _model.RewardsByPlace)
    _rewardsViews.emplace_back(_rewardsViewPool->GetOrCreate(_rewardsContainer))->Init(tier);
  ShowRules();
  _toggleController->SwitchButton(ToString(_model.Tab), true);
  // Called directly as well, so the right page is open whether or not SwitchButton raises its
  // event. Showing the same tab twice changes nothing.
  Show(_model.Tab);
}

void TournamentInfoView::OnTabSwitched(Ref<UIToggleButton> button) {
  // The parameter must be the name of a PopupTap value, as ToString gives it in Init. With any
  // other the current tab stays open.
  if (const auto tab = ParseEnum<PopupTap>(button->Param(), true))
    Show(*tab);
  else
    s_log.Error("Failed to parse toggle button param: '{0}'", button->Param());
}

void TournamentInfoView::Show(PopupTap tab) {
  SetVisible(_rewardsInfoView, tab == PopupTap::Rewards);
  SetVisible(_rulesInfoView, tab == PopupTap::Rules);
}

void TournamentInfoView::OnUpdate() {
  // The text of a finished event has no countdown, so the one written by Init is enough.
  if (_model.State == PopupState::Active) ShowRules();
}

void TournamentInfoView::ShowRules() {
  // The callback is tested because a default model has none, and calling an empty std::function
  // throws.
  if (_model.State == PopupState::Finished || !_model.GetRemainRefreshTime)
    return _rulesText->SetText(TranslateWith("Events/RULES_FINISHED", _model.LeaderboardUpdateCooldownMin));
  // A refresh that is overdue shows as zero and not as a negative time.
  const auto left = std::max(_model.GetRemainRefreshTime(), TimeSpan::zero());
  auto time = GetLocalizedTime(left);
  // For a text of nothing but spaces the search gives npos, and erase then empties it.
  time.erase(0, time.find_first_not_of(' '));  // Seconds alone begin with one.
  _rulesText->SetText(TranslateWith("Events/RULES", _model.LeaderboardUpdateCooldownMin, time));
}

void TournamentInfoView::Visit(Fields& fields) {
  UIWindow::Visit(fields);
  fields("_closeButtons", _closeButtons);
  fields("_toggleController", _toggleController);
  fields("_rewardsInfoView", _rewardsInfoView);
  fields("_rulesInfoView", _rulesInfoView);
  fields("_placeView", _placeView);
  fields("_rewardsContainer", _rewardsContainer);
  fields("_rewardsViewPool", _rewardsViewPool);
  fields("_rulesText", _rulesText);
}

}  // namespace game::events
