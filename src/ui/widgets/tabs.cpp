/*
 * Ties each page to a toggle and lets a change of page run through the toggle's event. Opening a
 * tab from code stores the parameters in _showParamsBuffer and turns the toggle on; the event then
 * comes back to the group, which reveals the content and hands it what was stored, as it does
 * after a click. The default tab is set silently, past that path, and at the first frame only if
 * no tab has been opened before.
 */
#include "ui/widgets/tabs.h"

#include <algorithm>
#include <utility>

#include "framework/logging/log_manager.h"
#include "framework/scene/view_extensions.h"
#include "platform/logging/console.h"

namespace game {
namespace {

const LoggerOf<TabGroup> s_log;
constexpr std::string_view kNoSuchTab = "There is no tab content of type '{0}'";

}  // namespace

void TabToggle::Visit(Fields& fields) {
  fields("_toggle", _toggle, ".");
  fields("_groupOn", _groupOn, "");
  fields("_groupOff", _groupOff, "");
  fields("_groupLocked", _groupLocked, "");
  fields("_notificator", _notificator, "");
}

void TabToggle::OnWake() { _toggle->ValueChanged.Subscribe(this, &TabToggle::OnToggleValueChanged); }

// The locked look wins: with it both others are hidden, whatever value is passed.
void TabToggle::ShowLook(bool isOn) {
  const bool isLocked = IsLocked();
  SetVisible(_groupOn, isOn && !isLocked);
  SetVisible(_groupOff, !isOn && !isLocked);
  SetVisible(_groupLocked, isLocked);
}

void TabToggle::OnToggleValueChanged(bool value) {
  ShowLook(value);
  onValueChanged.Raise(this, value);
}

void TabToggle::SetValueNoCallback(bool value) {
  _toggle->SetOnSilently(value && !IsLocked());
  ShowLook(value);
}

// Raises the present value again though only the lock has changed, so that a group shows or hides
// the content anew.
void TabToggle::SetLocked(bool isLocked) {
  if (std::exchange(_isLocked, isLocked) == isLocked) return;
  _toggle->SetInteractable(!IsLocked());
  OnToggleValueChanged(IsOn());
}

void TabToggle::SetGroupVisual(bool isOn) {
  SetVisible(_groupOn, isOn);
  SetVisible(_groupOff, !isOn);
}

void Tab::Visit(Fields& fields) {
  fields("_toggle", _toggle);
  fields("_content", _content);
  fields("_isDefault", _isDefault);
}

void Tab::SetActive(bool value) const {
  // The first call lets listeners hear of a change; the silent one settles toggle and look even if
  // the first changed nothing.
  _toggle->SetValue(value);
  _toggle->SetValueNoCallback(value);
  SetVisible(_content, value);
}

void TabGroup::Visit(Fields& fields) {
  fields("_tabs", _tabs);
  fields("_switchDefaultOnEnable", _switchDefaultOnEnable);
}

void TabGroup::OnWake() {
  if (const auto group = GetComponent<ToggleGroup>()) group->SetAllowsSwitchOff(false);
  for (const auto& tab : _tabs) tab.Toggle()->onValueChanged.Subscribe(this, &TabGroup::OnToggleValueChanged);
  // A second loop, so that a content which flips any toggle while it initializes is already heard.
  for (const auto& tab : _tabs) tab.Content()->Initialize();
}

// Code that opens a window at one of its tabs does so before the first frame.
void TabGroup::OnFirstFrame() {
  if (!_isOpened) return TrySetDefaultState();
  for (const auto& tab : _tabs)
    if (!tab.Toggle()->IsOn()) SetVisible(tab.Content(), false);
}

void TabGroup::OnEnable() {
  if (_switchDefaultOnEnable) TrySetDefaultState();
}

// Every toggle takes its look anew: a group that has switched others off silently hasn't told them.
void TabGroup::TrySetDefaultState() {
  for (const auto& tab : _tabs) {
    tab.Toggle()->SetValueNoCallback(tab.IsDefault());
    SetVisible(tab.Content(), tab.IsDefault());
    if (tab.IsDefault()) tab.Content()->Show();
  }
}

void TabGroup::OnToggleValueChanged(Ref<TabToggle> toggle, bool isOn) {
  // Used without a check for the end, since only toggles of _tabs are subscribed.
  const auto tab = std::ranges::find(_tabs, toggle, &Tab::Toggle);
  if (isOn) TabActivated.Raise(*tab);
  SetVisible(tab->Content(), isOn);
  if (isOn) ShowContent(*tab);
}

void TabGroup::ShowContent(const Tab& tab) {
  // Emptied before Show runs, so parameters serve one showing and a later click gets the plain
  // Show.
  const auto parameters = std::exchange(_showParamsBuffer, {});
  if (parameters.empty())
    tab.Content()->Show();
  else
    tab.Content()->Show(parameters);
}

void TabGroup::Switch(const Tab* tab, Type content) {
  if (!tab) return s_log.Warning(kNoSuchTab, content.Name());
  Open(*tab, {});
}

void TabGroup::SwitchWith(const Tab* tab, Type content, TabParameters parameters) {
  // ShowContent reads an empty buffer as "no parameters", so an empty list can't be passed on as
  // such.
  if (parameters.empty()) return s_log.Warning("Parameters array shouldn't be null or empty!");
  if (!tab) return Console::Error(kNoSuchTab, content.Name());
  Open(*tab, std::move(parameters));
}

void TabGroup::Open(const Tab& tab, TabParameters parameters) {
  // Left before anything is stored, so a refused call neither counts as opened nor leaves
  // parameters for the next tab.
  if (tab.Toggle()->IsLocked()) return s_log.Warning("Tab '{0}' is locked", tab.Toggle()->Name());
  _isOpened = true;
  _showParamsBuffer = std::move(parameters);
  // In a window that is hidden the toggles don't switch each other off.
  if (!IsActiveAndEnabled())
    for (const auto& other : _tabs)
      if (&other != &tab) {
        other.Toggle()->SetValueNoCallback(false);
        SetVisible(other.Content(), false);
      }
  // A toggle that is already on has no change to report, so the content is shown directly, without
  // TabActivated.
  if (tab.Toggle()->IsOn())
    ShowContent(tab);
  else
    tab.Toggle()->SetValue(true);
}

void TabGroup::SwitchNextTab() {
  const auto count = _tabs.size();
  const auto current =
      std::ranges::find_if(_tabs, [](const Tab& tab) { return tab.Content()->GetGameObject()->IsActiveInHierarchy(); });
  const bool hasCurrent = current != _tabs.end();
  // With four tabs and the third current (index 2), first is 3 and the order is 3, 0, 1, 2: the
  // current one comes last.
  const auto first = hasCurrent ? static_cast<std::size_t>(current - _tabs.begin()) + 1 : 0;
  for (std::size_t i = 0; i < count; ++i) {
    const auto& next = _tabs[(first + i) % count];
    if (next.Toggle()->IsLocked()) continue;
    if (hasCurrent) current->SetActive(false);
    return next.SetActive(true);
  }
  if (count > 0) s_log.Warning("All tabs are locked and cannot be switched.");
}

}  // namespace game
