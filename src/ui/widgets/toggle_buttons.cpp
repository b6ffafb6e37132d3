/*
 * Keeps one button of several selected, and in UITabController shows the page that belongs to it.
 * A click travels from the platform button through Click and OnToggleButtonClickEvent to the
 * controller, which then calls Toggle on its buttons, so a button never selects itself. Selected
 * and locked aren't stored as flags: they are read from whether the objects for those looks are
 * active. Both controllers unsubscribe before they subscribe, so wiring a button twice still gives
 * one call for each click.
 */
#include "ui/widgets/toggle_buttons.h"

#include <algorithm>
#include <utility>

#include "framework/scene/view_extensions.h"
#include "platform/localisation/localisation.h"

namespace game {

void UINotificationCounter::SetValue(int amount) {
  SetText(_counterText, amount);
  SetVisible(this, amount > 0);
}

void UIToggleButton::Visit(Fields& fields) {
  fields("_buttons", _buttons);
  fields("param", _param);
  fields("_titleTexts", _titleTexts);
  fields("_selectedState", _selectedState);
  fields("_deselectedState", _deselectedState);
  fields("_unavailable", _unavailable);
  fields("_ignoreDisablingFlagNewOnClick", _ignoreDisablingFlagNewOnClick);
  fields("_flagNew", _flagNew);
  fields("_notificator", _notificator);
  fields("_titleLocale", _titleLocale);
}

void UIToggleButton::OnWake() {
  _buttons->Clicked.Subscribe(this, &UIToggleButton::Click);
  Localisation::LanguageChanges().Subscribe(this, &UIToggleButton::OnLanguageChanged);
}

void UIToggleButton::SetParts(Ref<Button> button, Ref<GameObject> selected, Ref<Label> title) {
  _buttons = button;
  _selectedState = selected;
  _titleTexts = {title};
}

// A button without the object for a look never counts as being in that state.
bool UIToggleButton::IsSelected() const { return _selectedState && _selectedState->IsActive(); }
bool UIToggleButton::IsLocked() const { return _unavailable && _unavailable->IsActive(); }

void UIToggleButton::Toggle(bool value) {
  SetVisible(_selectedState, value);
  SetVisible(_deselectedState, !value);
  // Toggling also lifts the lock, so a caller that wants to keep it has to ask IsLocked first.
  SetVisible(_unavailable, false);
  // Selecting a button counts as having seen what is new, unless the template opts out.
  // UpdateNewStatus can bring the marker back.
  if (value && !_ignoreDisablingFlagNewOnClick) SetFlagNewState(false);
}

// Doesn't wait for the handlers' tasks to end.
void UIToggleButton::Click() { OnToggleButtonClickEvent.Raise(this).Forget(); }

void UIToggleButton::SetUnavailable() {
  SetVisible(_unavailable, true);
  SetVisible(_selectedState, false);
  SetVisible(_deselectedState, false);
}

void UIToggleButton::Init(std::function<bool()> getNewStatus) {
  _getNewStatus = std::move(getNewStatus);
  UpdateNewStatus();
}

void UIToggleButton::UpdateNewStatus() {
  if (_flagNew && _getNewStatus) SetFlagNewState(_getNewStatus());
}

void UIToggleButton::SetFlagNewState(bool isNew) { SetVisible(_flagNew, isNew); }

void UIToggleButton::SetTitle(std::string titleLocale) {
  _titleLocale = std::move(titleLocale);
  ShowTitle();
}

void UIToggleButton::OnLanguageChanged() {
  // Without a term the labels keep the text they have.
  if (!_titleLocale.empty()) ShowTitle();
}

void UIToggleButton::ShowTitle() {
  for (const auto& text : _titleTexts) text->SetText(Translate(_titleLocale));
}

void ToggleController::Visit(Fields& fields) {
  fields("_buttons", _buttons);
  fields("_defaultToggle", _defaultToggle, "");
}

void ToggleController::OnWake() {
  for (const auto& button : _buttons) ListenTo(*button);
}

// Once, also when the button was added before the controller woke.
void ToggleController::ListenTo(UIToggleButton& button) {
  button.OnToggleButtonClickEvent.Unsubscribe(this, &ToggleController::ToggleButtonClick);
  button.OnToggleButtonClickEvent.Subscribe(this, &ToggleController::ToggleButtonClick);
}

Task<> ToggleController::ToggleButtonClick(Ref<UIToggleButton> sender) {
  // The switch is done at once; the finished task is there only because the click event is
  // asynchronous.
  SwitchButton(sender, false);
  return CompletedTask();
}

void ToggleController::SwitchButton(Ref<UIToggleButton> target, bool silent) {
  // A target that isn't in the list, or is null, leaves all unlocked buttons deselected. The event
  // comes after the loop, so listeners find the looks settled.
  for (const auto& button : _buttons)
    if (!button->IsLocked()) button->Toggle(button == target);
  if (!silent) OnToggleButtonSwitchEvent.Raise(target);
}

void ToggleController::SwitchButton(const std::string& param, bool silent) {
  // Searches from the back, whereas TryGetButton searches from the front: with params a, b, a this
  // finds index 2 for "a" and TryGetButton index 0. An unknown param changes nothing and raises
  // nothing.
  const auto found = std::find_if(_buttons.rbegin(), _buttons.rend(),
                                  [&](const Ref<UIToggleButton>& button) { return button->Param() == param; });
  if (found != _buttons.rend()) SwitchButton(*found, silent);
}

void ToggleController::SwitchToDefault() {
  if (_defaultToggle) SwitchButton(_defaultToggle, false);
}

bool ToggleController::TryGetButton(const std::string& param, Ref<UIToggleButton>& button) const {
  const auto found = std::ranges::find_if(_buttons, [&](const auto& one) { return one->Param() == param; });
  // Overwritten on failure too, so the caller's former button is lost when the result is false.
  button = found == _buttons.end() ? nullptr : *found;
  return button != nullptr;
}

void ToggleController::AddButton(Ref<UIToggleButton> button) {
  ListenTo(*button);
  // A new button starts deselected and unlocked, whatever look it came with.
  button->Toggle(false);
  _buttons.push_back(button);
}

void ToggleController::RemoveButton(Ref<UIToggleButton> button) {
  button->OnToggleButtonClickEvent.Unsubscribe(this, &ToggleController::ToggleButtonClick);
  // Removes every entry of this button, also when it was added twice.
  std::erase(_buttons, button);
}

void ToggleController::ClearButtons() {
  // The loop owns the old list and _buttons is empty by then, so the erasing in RemoveButton can't
  // disturb the iteration.
  for (const auto& button : std::exchange(_buttons, {})) {
    if (!button) continue;
    RemoveButton(button);
    Destroy(button->GetGameObject());
  }
}

void TabElement::Visit(Fields& fields) {
  fields("uiToggleButton", uiToggleButton);
  fields("tab", tab);
  fields("name", name);
}

void UITabController::Visit(Fields& fields) {
  fields("_tabElements", _tabElements);
  fields("_defaultTab", _defaultTab, "");
}

void UITabController::OnWake() {
  // Without tabs from the template, nothing is selected until CreateTabs brings some.
  if (!_tabElements.empty()) Init();
}

void UITabController::Init() {
  for (const auto& element : _tabElements) {
    auto& clicks = element.uiToggleButton->OnToggleButtonClickEvent;
    // Needed because CreateTabs runs this again over tabs that are already wired.
    clicks.Unsubscribe(this, &UITabController::UIToggleButtonClick);
    clicks.Subscribe(this, &UITabController::UIToggleButtonClick);
  }
  const auto first = std::ranges::find_if(
      _tabElements, [](const TabElement& element) { return element.uiToggleButton->GetGameObject()->IsActive(); });
  if (_defaultTab)
    SwitchTab(_defaultTab);
  else if (first != _tabElements.end())
    SwitchTab(first->uiToggleButton);
}

void UITabController::Init(const std::unordered_map<std::string, std::function<bool()>>& newStatuses) {
  // A tab whose name isn't in the map keeps the function it had; names without a tab are ignored.
  for (const auto& element : _tabElements)
    if (const auto found = newStatuses.find(element.name); found != newStatuses.end())
      element.uiToggleButton->Init(found->second);
}

void UITabController::CreateTabs(const std::vector<TabElement>& elements) {
  // Adds to the tabs that are there. The Init that follows selects anew, so the tab chosen before
  // isn't kept.
  _tabElements.insert(_tabElements.end(), elements.begin(), elements.end());
  Init();
}

void UITabController::DeInit() {
  _currentTabName.clear();
  // Only lets go of the buttons; they and their pages stay as they are.
  for (const auto& element : std::exchange(_tabElements, {}))
    element.uiToggleButton->OnToggleButtonClickEvent.Unsubscribe(this, &UITabController::UIToggleButtonClick);
}

Task<> UITabController::UIToggleButtonClick(Ref<UIToggleButton> sender) {
  SwitchTab(sender);
  return CompletedTask();
}

void UITabController::SwitchTab(const std::string& tabName) {
  const auto found = std::ranges::find(_tabElements, tabName, &TabElement::name);
  if (found != _tabElements.end()) SwitchTab(found->uiToggleButton);
}

void UITabController::SwitchTab(Ref<UIToggleButton> target) {
  // Goes over a copy, since a listener of onTabSwitched may add or drop tabs during the loop.
  for (const auto& element : std::vector(_tabElements)) {
    const bool isSelected = element.uiToggleButton == target;
    SetVisible(element.tab, isSelected);
    element.uiToggleButton->Toggle(isSelected);
    // Changes only when the loop reaches the target: going from a to c among a, b, c, the events
    // for a and b are raised while CurrentTabName is still a.
    if (isSelected) _currentTabName = element.name;
    onTabSwitched.Raise(element.name, isSelected);
  }
}

void UITabController::SwitchNextTab() {
  if (!_isSwitchTabByInputEnabled) return;
  const auto current = std::ranges::find(_tabElements, _currentTabName, &TabElement::name);
  const auto count = _tabElements.size();
  // With three tabs and index 1 current, first is 2 and the order is 2, 0, 1; reaching the current
  // name ends the search. If no tab has that name, it starts at 0.
  const auto first = current == _tabElements.end() ? 0 : static_cast<std::size_t>(current - _tabElements.begin()) + 1;
  for (std::size_t i = 0; i < count; ++i) {
    const auto& next = _tabElements[(first + i) % count];
    if (next.name == _currentTabName) return;
    if (next.uiToggleButton->GetGameObject()->IsActiveInHierarchy()) return SwitchTab(next.uiToggleButton);
  }
}

}  // namespace game
