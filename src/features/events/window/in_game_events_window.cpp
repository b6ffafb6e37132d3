/*
 * Shows one page at a time and arranges the side bar, tabs and header around it. ShowPage takes
 * the first subscreen that accepts the model, and hides the others. Choosing a tab doesn't switch
 * the page here: the choice goes to the state through the context's actions, and the state answers
 * with another ShowPage. Init has to come first, since pages and side bar receive the context it
 * stores, and Clear drops that context once the window is hidden.
 */
#include "features/events/window/in_game_events_window.h"

#include <algorithm>

#include "framework/logging/log_manager.h"
#include "framework/scene/view_extensions.h"
#include "platform/core/text.h"
#include "platform/localisation/localisation.h"
#include "platform/ui/pointer.h"

namespace game::events {
namespace {

// The tab's name in capitals follows, so a tab "weekly" looks up "Draw/TAB_WEEKLY".
constexpr auto TabLocale = "Draw/TAB_";

const LoggerOf<InGameEventsUIWindow> s_log;

}  // namespace

void InGameEventsUIWindow::OnAwake() {
  _toggleController->OnToggleButtonSwitchEvent.Subscribe(this, &InGameEventsUIWindow::OnTabChanged);
}

// A mode without an entry in the list gets an empty header.
void InGameEventsUIWindow::Init(InGameEventsUIWindowMode mode, EventPageContext context) {
  _mode = mode;
  _context = std::move(context);
  const auto header = std::ranges::find(_headerLocalizationsByMode, mode, &HeaderLocalization::_mode);
  _header->SetText(header != _headerLocalizationsByMode.end() ? Translate(header->_term) : "");
}

void InGameEventsUIWindow::ShowPage(SubScreenModelPtr model, const EventsByTab& events, bool isUpdate) {
  _events = events;
  // A null model matches no subscreen, so it takes the same way as a model that no page can show.
  const auto page =
      std::ranges::find_if(_subScreens, [&](const auto& subScreen) { return model && subScreen->CanShow(*model); });
  const auto next = page != _subScreens.end() ? *page : nullptr;
  if (_currentSubScreen && _currentSubScreen != next) _currentSubScreen->UnInitialize();
  const auto round = model ? std::pair(std::string(model->InGameEvent->id), model->InGameEvent->startTime) : Round();
  // Stores the new round and compares it with the former one. The same id with a later start is
  // another round, so a returning event is initialised as a new page even by an update.
  const bool isSameRound = std::exchange(_round, round) == round;
  const bool isSamePage = isUpdate && _currentSubScreen == next && isSameRound;
  _currentSubScreen = next;
  for (const auto& subScreen : _subScreens) SetVisible(subScreen, subScreen == next);
  SetVisible(_notAvailableBlock, !next);
  SetVisible(_mainImage, static_cast<bool>(next));
  if (!next) {
    _sideBarController->UnInitialize();
    SetVisible(_tabsContainer, false);
    SetVisible(_header, true);
    return;
  }

  // If the category has no tab, the first one stands in; with no tabs at all the side bar gets an
  // empty list.
  const auto category = ActiveEventsGetter::GetCategoryName(*model->InGameEventConfig);
  auto tab = events.find(category);
  if (tab == events.end()) tab = events.begin();
  _sideBarController->Init(tab != events.end() ? tab->second : Events(), model->InGameEvent->id, _context);
  SetVisible(_header, !TryCreateTabs(tab != events.end() ? tab->first : "", events));
  if (!isSameRound) PointerInput::ForgetPress(next->GetGameObject());  // Its buttons sell something else now.
  next->Initialize(std::move(model), _context, isSamePage);
  next->Show(!isSamePage);
}

// Tabs appear in draw mode only, and a single tab with the default name isn't worth showing. The
// result tells ShowPage to hide the header, which gives way to the tabs.
bool InGameEventsUIWindow::TryCreateTabs(const std::string& activeTab, const EventsByTab& events) {
  const bool hasTabs = _mode == InGameEventsUIWindowMode::Draw && !events.empty() &&
                       (events.size() > 1 || events.begin()->first != InGameEvent::kDefaultTabName);
  SetVisible(_tabsContainer, hasTabs);
  if (!hasTabs) return false;
  if (std::ssize(events) > MaxTabsCount) s_log.Error("Too many tabs. Max tabs count is {0}", MaxTabsCount);
  auto tab = events.begin();
  // Buttons and tabs are walked side by side. With two tabs and five buttons, the last three
  // buttons are hidden.
  for (const auto& toggle : _toggleController->Buttons()) {
    SetVisible(toggle, tab != events.end());
    if (tab == events.end()) continue;
    toggle->SetParam(tab->first);
    toggle->SetTitle(TabLocale + ToUpper(tab->first));
    toggle->Toggle(tab->first == activeTab);
    ++tab;
  }
  return true;
}

// The subscription is made on awake, so a switch can come before Init or after Clear, when there
// are no actions. A tab opens its first event.
void InGameEventsUIWindow::OnTabChanged(Ref<UIToggleButton> tab) {
  const auto events = _events.find(tab->Param());
  if (_context.actions && events != _events.end() && !events->second.empty())
    _context.actions->OnEventChanged(events->second.front()->id).Forget();
}

Task<> InGameEventsUIWindow::HideView(CancellationToken token, bool isAnimated) {
  // The page keeps its content until the base has finished hiding, and is cleared only then.
  co_await LightUIWindow::HideView(std::move(token), isAnimated);
  Clear();
}

// The window stays loaded; what it holds of its state must not.
void InGameEventsUIWindow::Clear() {
  if (_sideBarController) _sideBarController->UnInitialize();
  if (_currentSubScreen) _currentSubScreen->UnInitialize();
  _currentSubScreen = nullptr;
  _context = {};
  _events.clear();
}

void InGameEventsUIWindow::HeaderLocalization::Visit(Fields& fields) {
  fields("_mode", _mode);
  fields("_term", _term);
}

void InGameEventsUIWindow::Visit(Fields& fields) {
  UIWindow::Visit(fields);
  fields("_notAvailableBlock", _notAvailableBlock);
  fields("_mainImage", _mainImage);
  fields("_subScreens", _subScreens);
  fields("_sideBarController", _sideBarController);
  fields("_headerLocalizationsByMode", _headerLocalizationsByMode);
  fields("_header", _header);
  fields("_tabsContainer", _tabsContainer);
  fields("_toggleController", _toggleController);
}

}  // namespace game::events
