/*
 * Keeps the row of squad items in step with the battle's squad views. A battle's start or a resync
 * rebuilds the row and renews the subscriptions to added and removed views. A new squad gets an
 * item at the end; a lost one leaves its item empty and starts a timer, by which OnLateFrame
 * closes the gap and then drops the item. Adding and dropping end in Renumber, which brings order,
 * empty slots, width and hotkeys in line with _squadItems.
 */
#include "battle/hud/troops_list.h"

#include <algorithm>
#include <cmath>

#include "battle/contracts/battle_objects_container.h"
#include "battle/hud/hud_helpers.h"
#include "battle/plates/ui_squad_effect_status_updater.h"
#include "battle/views/squad_view.h"
#include "framework/utils/stable_sort.h"
#include "platform/tasks/frame_loop.h"
#include "platform/ui/layout.h"

namespace game::hud {

void UITroopsPlaceholdersList::Visit(Fields& fields) {
  fields("_placeholdersCount", _placeholdersCount);
  fields("_root", _root);
  fields("_placeholdersPool", _placeholdersPool);
}

void UITroopsPlaceholdersList::UpdateCount(int squads) {
  // With 5 slots, 3 squads leave 2 placeholders; 7 squads would give -2, which becomes 0.
  const int wanted = std::max(_placeholdersCount - squads, 0);
  while (std::ssize(_placeholders) < wanted) _placeholders.push_back(_placeholdersPool->GetOrCreate(_root));
  for (; std::ssize(_placeholders) > wanted; _placeholders.pop_back()) _placeholdersPool->Release(_placeholders.back());
}

void UITroopsList::Visit(Fields& fields) {
  fields("_root", _root);
  fields("_widest", _widest);
  fields("_squadTemplatePool", _squadTemplatePool);
  fields("_placeholders", _placeholders, ".");
  fields("_effectIconPool", _effectIconPool);
}

void UITroopsList::OnWake() {
  BattleEvents().started.Subscribe(this, &UITroopsList::InitializeExistingUnits);
  BattleEvents().resynced.Subscribe(this, &UITroopsList::InitializeExistingUnits);
  BattleEvents().destroyed.Subscribe(this, &UITroopsList::ReleaseAll);
}

void UITroopsList::InitializeExistingUnits(lockstep::Session& game) {
  ReleaseAll(game);
  const auto objects = BattleServices::Get<battle::BattleObjectsContainer>();
  // On a resync the subscriptions from the start may still stand, and a second set would report
  // views twice.
  objects->UnsubscribeListener(this);
  objects->Subscribe<battle::BattleViewAddedEvent>(this, &UITroopsList::OnViewAdded);
  objects->Subscribe<battle::BattleViewRemovedEvent>(this, &UITroopsList::OnViewRemoved);
  auto squads = objects->SquadViews();
  // The key is the place in _joined. With A, B, C known and views coming as C, D, A, the keys are
  // 2, 3, 0 and the row is A, C, D: unknown squads go last. A null view gets 0, and AddSquad skips
  // it.
  StableSortBy(squads, [this](const auto& squad) {
    return squad ? std::ranges::find(_joined, squad->Entity()) - _joined.begin() : 0;
  });
  for (const auto& squad : squads) AddSquad(squad);
  Renumber();
}

void UITroopsList::ReleaseAll(lockstep::Session& /*game*/) {
  _lastLoss.reset();
  for (const auto& item : std::exchange(_squadItems, {})) Release(item);
  _placeholders->UpdateCount(0);
}

void UITroopsList::OnViewAdded(const battle::BattleViewAddedEvent& event) {
  if (!event.Squad) return;
  AddSquad(event.Squad);
  Renumber();
}

void UITroopsList::OnViewRemoved(const battle::BattleViewRemovedEvent& event) {
  const auto item = std::ranges::find(_squadItems, event.Squad, &UISquadItem::Squad);
  // Lost items have a null squad too, so a null one in the event would match them.
  if (!event.Squad || item == _squadItems.end()) return;
  (*item)->OnRelease();
  // Another loss starts the second anew: after losses at 0 and 0.5 s, both items go at 1.5 s.
  _lastLoss = GameTime::Now();
  _places.clear();
  Layout::Mark(*_root->GetComponent<RectTransform>());  // the row may have been closing up
}

void UITroopsList::OnLateFrame() {
  if (!_lastLoss) return;
  constexpr float kRest = 0.7f;  // seconds
  const auto time = static_cast<float>(GameTime::Now() - *_lastLoss);
  if (time >= 1)
    RemoveLost();
  else if (time > kRest)
    CloseUp((time - kRest) / (1 - kRest));
}

void UITroopsList::RemoveLost() {
  _lastLoss.reset();
  const auto isLost = [](const auto& item) { return !item->Squad(); };
  // OnViewRemoved has already called OnRelease for these, so they go straight to the pool.
  for (const auto& item : _squadItems | std::views::filter(isLost)) _squadTemplatePool->Release(item);
  std::erase_if(_squadItems, isLost);
  Renumber();
}

// Each squad moves to the place that it will have.
void UITroopsList::CloseUp(float part) {
  const auto rectOf = [](const auto& item) { return item->template GetComponent<RectTransform>(); };
  // Measured once for a closing, on a fresh layout, because the loop below moves the items away
  // from these places.
  if (_places.size() != _squadItems.size()) {
    Layout::RebuildNow(*_root->GetComponent<RectTransform>());
    _places.clear();
    for (const auto& item : _squadItems) _places.push_back(rectOf(item)->AnchoredPosition());
  }
  // With A, a lost one, C and D, A stays, C moves from place 2 to 1 and D from 3 to 2.
  for (std::size_t place = 0, next = 0; place < _squadItems.size(); ++place)
    if (const auto& item = _squadItems[place]; item->Squad())
      rectOf(item)->SetAnchoredPosition(Lerp(_places[place], _places[next++], part));
}

void UITroopsList::AddSquad(Ref<views::SquadView> squad) {
  if (!squad || !squad->IsOwnedByPlayer() || squad->DontDisplayAtTroopsList() ||
      std::ranges::count(_squadItems, squad, &UISquadItem::Squad) > 0)
    return;
  // Kept when the row is released, so that a rebuild finds the old order.
  if (std::ranges::count(_joined, squad->Entity()) == 0) _joined.push_back(squad->Entity());
  const auto index = static_cast<int>(_squadItems.size());
  _squadItems.push_back(_squadTemplatePool->GetOrCreate(_root, index));
  _squadItems.back()->Set(squad, index, _effectIconPool);
}

void UITroopsList::Release(Ref<UISquadItem> item) {
  item->OnRelease();
  _squadTemplatePool->Release(item);
}

void UITroopsList::Renumber() {
  for (int index = 0; const auto& item : _squadItems) item->SetSiblingIndex(index++);
  _placeholders->UpdateCount(static_cast<int>(_squadItems.size()));
  FitWidth();
  if (const auto desktop = StandaloneInputController::Find())
    desktop->SquadSelection().RecalculateHotkeys(
        std::vector<Ref<battle::ISquadItem>>(_squadItems.begin(), _squadItems.end()));
}

// The list has two rows and grows in width. A third row would push the order buttons over the general. Where the tiers
// leave no more room, the squads get narrower.
void UITroopsList::FitWidth() {
  const auto grid = _root->GetComponent<GridLayoutGroup>();
  const auto width = _root->GetComponent<LayoutElement>();
  if (!grid || !width) return;
  // Read before the first change, since the lines below overwrite both values.
  if (_narrowWidth == 0) {
    _narrowWidth = width->Get(Axis::Horizontal).preferred;
    _widestCell = grid->CellSize().x;
  }
  const auto columns = std::max((static_cast<int>(_squadItems.size()) + 1) / 2, _placeholders->Count());
  const auto count = static_cast<float>(columns);
  const auto step = _widestCell + grid->Spacing().x;
  // Say 500 is the narrow width for 5 slots, a cell is 90, the spacing 10 and _widest 640. 13
  // squads need 7 columns and want 700; the 60 too many make 8.6 a column, rounded up to 9. The
  // list gets 637, its cells 81.
  const auto wanted = _narrowWidth + (count - static_cast<float>(_placeholders->Count())) * step;
  const auto less = std::ceil(std::max(wanted - _widest, 0.0f) / count);  // broken widths would leave seams
  width->SetPreferredWidth(wanted - count * less);
  grid->SetCellSize({_widestCell - less, grid->CellSize().y});
}

}  // namespace game::hud
