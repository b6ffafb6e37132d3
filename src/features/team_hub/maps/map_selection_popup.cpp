/*
 * Runs the popup in which a map is chosen: its tabs, its list and its opening and closing. A model
 * has to be set before Show, because Refresh does nothing without one. Refresh settles on a usable
 * tab and ShowMode rebuilds the entries for it; tab clicks and SwitchNextTab lead to ShowMode as
 * well. A picked entry reports to OnPicked, which moves the mark and raises MapSelectionChanged.
 * Profile changes repeat Refresh while the popup is active.
 */
#include "features/team_hub/maps/map_selection_popup.h"

#include <algorithm>

#include "features/team_hub/maps/cake_map_kit.h"
#include "features/team_hub/maps/map_preview.h"
#include "meta/events/meta_events.h"
#include "meta/server/follow_profile.h"
#include "meta/server/meta_server.h"
#include "platform/animation/tween.h"
#include "platform/core/errors.h"
#include "platform/core/format.h"
#include "platform/scene/component_classes.h"
#include "platform/tasks/combine.h"
#include "platform/tasks/frame_loop.h"
#include "ui/windows/register_screen.h"

namespace game::team_hub {

// A custom mode opens the tab of its ordinary counterpart, so CustomPvpMode2X2 gives the same
// model as PvpMode2X2.
MapSelectionPopupModel MapSelectionPopupModel::For(BattleMode mode) {
  switch (mode) {
    case BattleMode::AiMode1X1: return {.IsTrainingToggleAvailable = true};
    case BattleMode::PvpMode1X1:
    case BattleMode::CustomPvpMode1X1: return {.IsSoloToggleAvailable = true};
    case BattleMode::PvpMode2X2:
    case BattleMode::CustomPvpMode2X2: return {.IsTeamToggleAvailable = true};
    default: throw ArgumentOutOfRangeException(Format("mode: {0}", mode));
  }
}

// Knows the modes of the tabs and no others: a custom mode yields false even if For has enabled
// its tab.
bool MapSelectionPopupModel::IsAvailable(BattleMode mode) const {
  return (mode == BattleMode::PvpMode1X1 && IsSoloToggleAvailable) ||
         (mode == BattleMode::PvpMode2X2 && IsTeamToggleAvailable) ||
         (mode == BattleMode::AiMode1X1 && IsTrainingToggleAvailable);
}

void MapSelectionPopup::Visit(Fields& fields) {
  UIWindow::Visit(fields);
  fields("_elementPool", _elementPool);
  fields("_randomMapElement", _randomMapElement);
  fields("_animationEvents", _animationEvents, ".");
  fields("_backButtons", _backButtons);
  fields("_scrollRect", _scrollRect);
  fields("_toggleSoloMode", _toggleSoloMode);
  fields("_toggleTeamMode", _toggleTeamMode);
  fields("_toggleTrainingMode", _toggleTrainingMode);
  fields("_scrollToMapDuration", _scrollToMapDuration);
  fields("_scrollToMapEaseType", _scrollToMapEaseType);
}

// This order matters: Refresh takes the first usable tab in it, and SwitchNextTab walks along it.
std::array<std::pair<BattleMode, Ref<UIToggleButton>>, 3> MapSelectionPopup::Tabs() const {
  return {{{BattleMode::PvpMode1X1, _toggleSoloMode},
           {BattleMode::PvpMode2X2, _toggleTeamMode},
           {BattleMode::AiMode1X1, _toggleTrainingMode}}};
}

void MapSelectionPopup::OnAwake() {
  // The object is switched off when the animation reports its end, so that the hiding can be seen.
  _animationEvents->onHidden.Subscribe(this, &MapSelectionPopup::Deactivate);
  for (const auto& button : _backButtons) button->Clicked.Subscribe(this, &MapSelectionPopup::OnBack);
  for (const auto& [mode, tab] : Tabs())
    tab->OnToggleButtonClickEvent.Subscribe(this, &MapSelectionPopup::OnTabClicked);
  // A hidden popup can skip the change, since Show refreshes the list anyway.
  _onProfile = FollowProfile(this, [this] {
    if (IsActive()) Refresh().Forget();
  });
}

// The list is filled before the object is switched on, so the popup doesn't open with the entries
// of an earlier visit.
Task<> MapSelectionPopup::Show() {
  const auto destroyed = DestroyToken();
  co_await Refresh();
  // The popup may have been destroyed during the loading. The token was taken before the wait, so
  // it can be asked before the object is touched.
  destroyed.ThrowIfCancelled();
  GetGameObject()->SetActive(true);
  co_await NextFrame(destroyed);
  co_await _animationEvents->Show(false);
  ScrollToSelectedMap();
}

Task<> MapSelectionPopup::Hide() { return IsActive() ? _animationEvents->Hide(false) : CompletedTask(); }

Task<> MapSelectionPopup::ShowView(CancellationToken token, bool isAnimated) {
  co_await RawLightWindow::ShowView(token, isAnimated);
  co_await Show();
}

Task<> MapSelectionPopup::HideView(CancellationToken token, bool isAnimated) {
  co_await RawLightWindow::HideView(token, isAnimated);
  co_await Hide();
}

// The close event is raised at once and doesn't wait for the hiding animation.
void MapSelectionPopup::OnBack() {
  Hide().Forget();
  OnCloseClick.Raise();
}

// Keeps the last tab if the model allows it. With a model for AiMode1X1 and the initial
// PvpMode1X1, the search passes the solo and team tabs and shows training.
Task<> MapSelectionPopup::Refresh() {
  if (!_model) return CompletedTask();
  if (!_model->IsAvailable(_currentBattleMode))
    for (const auto& [mode, tab] : Tabs())
      if (_model->IsAvailable(mode)) return ShowMode(mode);
  return ShowMode(_currentBattleMode);
}

// Needs a model, which decides which tabs can be used. The returned task ends when the random
// entry and all map entries have finished loading.
Task<> MapSelectionPopup::ShowMode(BattleMode mode) {
  _currentBattleMode = mode;
  for (const auto& [tabMode, tab] : Tabs()) {
    tab->Toggle(tabMode == mode);
    tab->SetInteractable(_model->IsAvailable(tabMode));
    if (!_model->IsAvailable(tabMode)) tab->SetUnavailable();
  }

  // The former entries go back to the pool first, or the new maps would be added behind them.
  UnInitialize();
  const auto onPicked = [this](const std::string& mapId) { OnPicked(mapId); };
  std::vector loads{_randomMapElement->Initialize(nullptr, mode, onPicked)};
  for (const auto& map : MapsOf(mode, *MetaServer::Profile(), *MetaServer::Config())) {
    _elements.push_back(_elementPool->GetOrCreate(_scrollRect->Content()));
    loads.push_back(_elements.back()->Initialize(map, mode, onPicked));
  }
  return WhenAll(std::move(loads));
}

Task<> MapSelectionPopup::OnTabClicked(Ref<UIToggleButton> clicked) {
  for (const auto& [mode, tab] : Tabs())
    if (tab == clicked) return ShowMode(mode);
  return CompletedTask();
}

// From the team tab at place 1, the steps try places 2 and 0 and stop before coming back to 1. If
// no other tab is usable, nothing changes.
void MapSelectionPopup::SwitchNextTab() {
  const auto tabs = Tabs();
  // The search has no bound of its own: it relies on _currentBattleMode being the mode of one of
  // the tabs.
  std::size_t current = 0;
  while (tabs[current].first != _currentBattleMode) ++current;
  for (std::size_t step = 1; _model && step < tabs.size(); ++step)
    if (const auto mode = tabs[(current + step) % tabs.size()].first; _model->IsAvailable(mode))
      return ShowMode(mode).Forget();
}

// Setting every entry anew clears the former mark without having to remember where it was.
void MapSelectionPopup::OnPicked(const std::string& mapId) {
  _randomMapElement->SetSelected(mapId.empty());
  for (const auto& element : _elements) element->SetSelected(element->MapId() == mapId);
  MapSelectionChanged.Raise(mapId);
}

// The entry at sibling index 3 of 8 children gives (3 + 1) / 8 = 0.5, and the last one gives 1. If
// no listed map is selected, as with the random one, the list scrolls to 0.
void MapSelectionPopup::ScrollToSelectedMap() {
  const auto selected = std::ranges::find_if(_elements, [](const auto& element) { return element->IsSelected(); });
  const auto target = selected == _elements.end()
                          ? 0.f
                          : static_cast<float>((*selected)->GetTransform()->SiblingIndex() + 1) /
                                static_cast<float>(_scrollRect->Content()->ChildCount());
  // The functions hold the scroll view and not the popup, and the tween is bound to that same
  // view.
  TweenTo([list = _scrollRect] { return list->HorizontalNormalizedPosition(); },
          [list = _scrollRect](float position) { list->SetHorizontalNormalizedPosition(position); }, target,
          _scrollToMapDuration)
      .SetEase(_scrollToMapEaseType)
      .BindTo(_scrollRect);
}

Task<> MapSelectionController::SetInitialViewState(MapSelectionPopupModel model, Ref<IMapSelectionView> view,
                                                   CancellationToken) {
  // This hands over the model without building the list, which waits for Show.
  view->SetModel(model);
  return CompletedTask();
}

void RegisterMapSelection(ContainerBuilder& builder) {
  ComponentClasses::Register<MapPreview, MapSelectionButton, GoToLeagueRewardButton, NeededRatingForReward,
                             RandomMapElement, MapElement, ModeFlagElement, MapElementLocalPool, CakeMapKit,
                             CakeMapVisuals, CakeMapPinGroup>();
  RegisterScreen<MapSelectionController, MapSelectionPopup, IMapSelectionView>(builder);
}

}  // namespace game::team_hub
