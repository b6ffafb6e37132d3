/*
 * Moves the column of shop groups and keeps the row of group buttons in step with it. A click, an
 * item or a request for the next group sets a target, and OnLateFrame eases the column towards it
 * until it arrives or the player scrolls. When the player scrolls, the group seen near the top
 * becomes the selected one. _lastPosition holds the last position known here, and a difference
 * from it is how the player's own movement is recognised. _lastTop does the same for the selected
 * group, whose place shifts when others appear or vanish.
 */
#include "features/shop/shop_groups_scroll.h"

#include <algorithm>
#include <cmath>

#include "framework/ui/tween_extensions.h"
#include "meta/needs/need_event_sender.h"
#include "platform/tasks/frame_loop.h"
#include "platform/ui/layout.h"
#include "services/guidance/game_triggers.h"

namespace game::shop {
namespace {

constexpr float kMoveOfTabs = 0.2f;  // seconds

}  // namespace

void ShopGroupButton::OnWake() {
  _button->Clicked.Subscribe(this, &ShopGroupButton::OnClick);
  // A tutorial may hide a button, but not show that of an empty group.
  _uiObject->VisibilityOverriddenFunc = [this](bool isVisible) { return isVisible && _isActive; };
}

void ShopGroupButton::SetActive(bool value) {
  // Kept apart from the object's own state, since the visibility function set in OnWake reads it
  // to refuse showing the button of an empty group.
  _isActive = value;
  GetGameObject()->SetActive(value);
}

void ShopGroupButton::OnClick() {
  GroupButtonClick.Raise(_group);
  if (_uiObject->Id() != UIElementId::None) ReportButtonClick(_uiObject->Id());
}

void ShopGroupButton::Visit(Fields& fields) {
  fields("_group", _group);
  fields("_uiObject", _uiObject, ".");
  fields("_button", _button, ".");
  fields("_selected", _selected);
  fields("_counter", _counter);
}

void ShopGroupsScroll::OnWake() {
  for (const auto& button : _buttons)
    _clicks.push_back(button->GroupButtonClick.Subscribe([this](ShopGroup group) { ScrollToGroup(group, false); }));
}

void ShopGroupsScroll::Init(std::vector<Ref<ShopGroupView>> groups) {
  _groups = std::move(groups);
  UpdateButtons();
}

// Has to run again after groups appear, vanish or change their free items, as the buttons don't
// watch them.
void ShopGroupsScroll::UpdateButtons() {
  for (const auto& button : _buttons) {
    const auto group = Find(button->Group());
    button->SetActive(static_cast<bool>(group));
    if (group) button->UpdateFreeSlotsCounter(group->FreeSlots());
    button->ToggleSelection(button->Group() == _currentGroup);
  }
}

Ref<ShopGroupView> ShopGroupsScroll::Find(ShopGroup group) const {
  const auto isIt = [&](const auto& view) {
    // The bank has no single section: asking for it also accepts the tokens, whichever active one
    // comes first in _groups.
    const bool isPartOfBank = group == ShopGroup::Bank && view->Group() == ShopGroup::Tokens;
    return (view->Group() == group || isPartOfBank) && view->GetGameObject()->IsActive();
  };
  const auto found = std::ranges::find_if(_groups, isIt);
  return found == _groups.end() ? Ref<ShopGroupView>() : *found;
}

void ShopGroupsScroll::ScrollToGroup(ShopGroup group, bool immediately) {
  const auto view = Find(group);
  if (!view) return;
  // Takes the group of the view found, not the one asked for, as a request for Bank may have led
  // to Tokens.
  SetGroup(view->Group());
  SnapTo(view->GetRect(), immediately);
}

bool ShopGroupsScroll::ScrollToItem(const std::string& itemId) {
  for (const auto& view : _groups) {
    const auto area = view->GetItemRectTransform(itemId);
    if (!area) continue;
    SetGroup(view->Group());
    SnapTo(area, false);
    // Raised here and in ScrollToNextGroup, but not in ScrollToGroup, so a click on a button
    // doesn't raise it.
    GroupReached.Raise(view->Group());
    return true;
  }
  return false;
}

void ShopGroupsScroll::ScrollToNextGroup() {
  // The current group is found even if it is hidden by now, so the search for the next one still
  // starts from its place.
  const auto current = std::ranges::find(_groups, _currentGroup, [](const auto& view) { return view->Group(); });
  const auto isActive = [](const auto& view) { return view->GetGameObject()->IsActive(); };
  if (current == _groups.end()) return;
  const auto next = std::find_if(current + 1, _groups.end(), isActive);
  if (next == _groups.end()) return;
  ScrollToGroup((*next)->Group(), false);
  GroupReached.Raise((*next)->Group());
}

void ShopGroupsScroll::ScrollToStart() {
  _scroll->StopMovement();
  _target = nullptr;
  MoveTo(0);
  SelectWhatIsSeen();
}

void ShopGroupsScroll::ScrollVertical(float units) {
  const float before = Position();
  _target = nullptr;
  MoveTo(before + units);
  // At the end of the column MoveTo changes nothing, and the selection then stays as it was.
  if (_lastPosition != before) SelectWhatIsSeen();  // The last groups can't reach the line.
}

float ShopGroupsScroll::TopOf(Ref<RectTransform> area) const {
  const auto content = _scroll->Content();
  const auto corners = content->WorldCorners();
  // World units per unit of the content. If 2000 units span 1000 in the world, the scale is 0.5,
  // and an area 300 lower in the world has its top at 600. The lower bounds prevent a division by
  // zero.
  const float scale = (corners[1].y - corners[0].y) / std::max(content->Size().y, 1.f);
  return (corners[1].y - area->WorldCorners()[1].y) / std::max(scale, 0.001f);
}

void ShopGroupsScroll::MoveTo(float position) {
  const auto content = _scroll->Content();
  // Content shorter than the viewport gives 0, so it can't be scrolled at all.
  const float end = std::max(content->Size().y - _scroll->Viewport()->Size().y, 0.f);
  _lastPosition = std::clamp(position, 0.f, end);
  content->SetAnchoredPosition({content->AnchoredPosition().x, _lastPosition});
}

void ShopGroupsScroll::SnapTo(Ref<RectTransform> area, bool immediately) {
  _scroll->StopMovement();
  _target = area;
  // Takes the present position as known, so that movement before this call isn't mistaken for the
  // player's and doesn't drop the new target.
  _lastPosition = Position();
  if (immediately) MoveTo(TopOf(area));
}

// Groups above may come and go while the player looks at this one.
void ShopGroupsScroll::KeepPlace() {
  const auto view = Find(_currentGroup);
  if (!view) return;
  Layout::RebuildMarked();  // Otherwise one picture would show them before the column has moved.
  const float top = TopOf(view->GetRect());
  // If a group of 300 above vanishes, the top goes from 800 to 500 and a position of 850 becomes
  // 550, so the picture stays still. A running target or a movement by the player takes
  // precedence, but _lastTop is updated even then.
  const float moved = top - std::exchange(_lastTop, top);
  if (!_target && Position() == _lastPosition) MoveTo(_lastPosition + moved);
}

void ShopGroupsScroll::OnLateFrame() {
  // Goes first, because its MoveTo also updates _lastPosition and so isn't taken for the player's
  // movement below.
  KeepPlace();
  const float position = Position();
  const bool isMovedByPlayer = std::abs(position - _lastPosition) > 0.5f;
  if (isMovedByPlayer) _target = nullptr;
  _lastPosition = position;
  if (_target) {
    const float left = TopOf(_target) - position;
    // Covers a share of the way left: with a speed of 10 and a frame of 0.02 s, 80 of 400 units.
    // The limit of 1 keeps a long frame from overshooting.
    MoveTo(position + left * std::min(_speed * GameTime::Delta(), 1.f));
    // The last groups can't reach the top.
    if (std::abs(left) < 1 || std::abs(_lastPosition - position) < 0.05f) _target = nullptr;
  } else if (isMovedByPlayer || !Find(_currentGroup)) {
    SelectWhatIsSeen();
  }
}

// Selects the group that crosses a line a little below the top.
void ShopGroupsScroll::SelectWhatIsSeen() {
  const float line = _lastPosition + _scroll->Viewport()->Size().y / 4;
  for (const auto& view : _groups) {
    const auto area = view->GetRect();
    // Picks the first active group whose bottom lies below the line. If none does, the selection
    // stays.
    if (view->GetGameObject()->IsActive() && TopOf(area) + area->Size().y > line) return SetGroup(view->Group());
  }
}

void ShopGroupsScroll::SetGroup(ShopGroup group) {
  const bool isNew = std::exchange(_currentGroup, group) != group;
  // Needed even if the group is the same: otherwise KeepPlace would take the distance between two
  // groups for a shift and move the column.
  if (const auto view = Find(group)) _lastTop = TopOf(view->GetRect());
  for (const auto& button : _buttons) button->ToggleSelection(button->Group() == group);
  if (!isNew) return;
  ShowSelectedButton();
  NeedEventSender::SendNeedEvent(simulation::NeedType::ShopGroupSelected, NeedParam{.value = static_cast<int>(group)});
}

// The list of buttons may be longer than its place.
void ShopGroupsScroll::ShowSelectedButton() {
  const auto isShown = [](const auto& button) { return button->GetGameObject()->IsActive(); };
  const auto selected = std::ranges::find(_buttons, _currentGroup, [](const auto& button) { return button->Group(); });
  // Hidden buttons take no room, so only shown ones count. If the fourth of five is selected and
  // the second is hidden, this gives 2 above out of 4.
  const auto above = std::count_if(_buttons.begin(), selected, isShown);
  ScrollListTo(_tabs, ScrollPositionOf(above, std::ranges::count_if(_buttons, isShown)), kMoveOfTabs);
}

void ShopGroupsScroll::Visit(Fields& fields) {
  fields("_scroll", _scroll);
  fields("_tabs", _tabs);
  fields("_buttons", _buttons);
  fields("_speed", _speed);
}

}  // namespace game::shop
