/*
 * Shows over a cover whether the selected squads may enter or leave it, how full it is and how
 * damaged. Changes of selection, of squads in cover and of the owner lead to UpdateButtons, which
 * works out the offer and sets the buttons and the counter from it. The late frame handles
 * position, visibility and the health bar, and refreshes the buttons when the garrison becomes
 * hidden or visible. A garrison hidden from the player is treated as absent throughout, so that
 * offer, counter and bar do not betray it. Clicks go out as input commands.
 */
#include "battle/plates/ui_cover_panel_item.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "battle/input/input_controller.h"
#include "battle/plates/plate_elements.h"
#include "battle/plates/ui_squad_shield_item.h"
#include "battle/views/cover_view.h"
#include "framework/locators/find_service.h"
#include "framework/scene/view_extensions.h"
#include "platform/core/format.h"
#include "platform/ui/label.h"
#include "simulation/covers/cover.h"
#include "simulation/model/runtime_config.h"
#include "simulation/scenario/need.h"
#include "simulation/squads/events.h"
#include "simulation/squads/unit.h"
#include "ui/widgets/button.h"

namespace game::plates {

using simulation::Cover;
using views::GameplayObjectView;

// For cover A, squads in {A, A} may leave, while {A, open} and {A, B} may enter, since not all are
// inside. {B} alone gets None: nobody is in A or in the open. An empty selection also ends at the
// first return, so the comparison below does not turn 0 == 0 into Leave.
CoverOffer OfferOf(EntityRef cover, std::span<const EntityRef> coversOfSquads) {
  const auto inside = std::ranges::count(coversOfSquads, cover);
  if (inside == 0 && std::ranges::count(coversOfSquads, EntityRef()) == 0) return CoverOffer::None;
  return inside == std::ssize(coversOfSquads) ? CoverOffer::Leave : CoverOffer::Enter;
}

void UICoverPanelItem::Visit(Fields& fields) {
  UIBaseShieldItem::Visit(fields);
  fields("_goInOutButtonsParent", _goInOutButtonsParent);
  fields("_goIn", _goIn);
  fields("_goInDisabled", _goInDisabled);
  fields("_goOut", _goOut);
  fields("_emptyShieldParent", _emptyShieldParent);
  fields("_healthBar", _healthBar);
  fields("_counter", _counter);
}

void UICoverPanelItem::OnWake() {
  _goIn->Clicked.Subscribe(this, &UICoverPanelItem::GoIn);
  _goIn->RightClicked.Subscribe(this, &UICoverPanelItem::GoIn);
  _goOut->Clicked.Subscribe(this, &UICoverPanelItem::GoOut);
  _goOut->RightClicked.Subscribe(this, &UICoverPanelItem::GoOut);
  // This subscription is made once at wake and not per cover, so the handler can run while no view
  // is bound. UpdateButtons therefore checks View itself.
  lockstep::SessionRunner::Events()->Subscribe(this, &UICoverPanelItem::OnSquadCover);
}

void UICoverPanelItem::Init(Session& game, const Frame& frame, Ref<GameplayObjectView> view) {
  UIBaseShieldItem::Init(game, frame, view);
  if (const auto input = Input())
    input->Subscribe<battle::SquadSelectionChangedEvent>(this, &UICoverPanelItem::OnSelectionChanged);
  _events.On<&UICoverPanelItem::OnOwnerChanged>(view->Entity());
  UpdateButtons();
}

void UICoverPanelItem::CleanUp() {
  // Squad plates are parented under this one by AddChildShield, so they must leave before this
  // plate is cleaned up.
  for (const auto& child : _emptyShieldParent->Children())
    if (const auto squadPlate = child->GetComponent<UISquadShieldItem>()) squadPlate->LeaveCoverPlate();
  _events.Clear();
  if (const auto input = Input()) input->UnsubscribeListener(this);
  UIBaseShieldItem::CleanUp();
}

void UICoverPanelItem::AddChildShield(RectTransform& squadPlate) const {
  squadPlate.SetParent(_emptyShieldParent, Placement::Local);
}

// Without a button it is no more than a thin bar.
bool UICoverPanelItem::IsFixed() const { return IsVisible() && _goInOutButtonsParent->IsActive(); }

void UICoverPanelItem::OnOwnerChanged(const simulation::EventOnCoverOwnerChanged& /*event*/) {
  // The view's player number is refreshed first, because CurrentOffer decides by it whether the
  // cover is the enemy's.
  if (const auto cover = View->As<views::CoverView>()) cover->ForceUpdatePlayerNumber();
  UpdateButtons();
}

CoverOffer UICoverPanelItem::CurrentOffer() const {
  const auto input = Input();
  const bool isEnemys = View->GetPlayerNumber() && View->GetOwnerType() == battle::OwnerType::Enemy;
  // An enemy's cover offers nothing, except when its garrison is hidden. Then it makes the same
  // offer as an empty one, since a missing button would reveal the enemy.
  if (!input || (isEnemys && !IsGarrisonHidden())) return CoverOffer::None;
  std::vector<EntityRef> covers;
  bool canAnyEnter = false;
  for (const auto& squad : input->SelectedSquads()) {
    const auto* const coverable = squad ? squad->Read<simulation::Coverable>() : nullptr;
    canAnyEnter = canAnyEnter || coverable;
    // A squad that is in no cover, or cannot use one, adds an empty reference and so counts as
    // being in the open. That alone would produce Enter, which is why canAnyEnter demands at least
    // one squad able to take cover.
    covers.push_back(coverable && coverable->isInCover ? coverable->cover : EntityRef());
  }
  return canAnyEnter ? OfferOf(View->Entity(), covers) : CoverOffer::None;
}

void UICoverPanelItem::UpdateButtons() {
  const auto* const cover = View ? View->Read<Cover>() : nullptr;
  const auto offer = cover ? CurrentOffer() : CoverOffer::None;
  game::SetVisible(_goInOutButtonsParent, offer != CoverOffer::None);
  // The buttons may keep their old state here, as their parent is hidden.
  if (offer == CoverOffer::None) return;
  // A hidden garrison counts as 0, so the counter reads "0/2" although someone is inside.
  const auto inside = IsGarrisonHidden() ? 0 : View->Game()->VerifiedFrame().Resolve(cover->squad).Count();
  // With a capacity of 2, one squad inside gives an active button and "1/2"; two inside give the
  // disabled one and "2/2".
  game::SetVisible(_goIn, offer == CoverOffer::Enter && inside < cover->squadCapacity);
  game::SetVisible(_goInDisabled, offer == CoverOffer::Enter && inside >= cover->squadCapacity);
  game::SetVisible(_goOut, offer == CoverOffer::Leave);
  _counter->SetText(Format("{0}/{1}", inside, cover->squadCapacity));
}

void UICoverPanelItem::OnLateFrame() {
  if (!View || !View->IsAlive() || !View->IsVisibleOnMap()) return SetVisible(false);
  // Must precede IsBetweenBars, which measures the rectangle at its new place.
  PlaceAboveView();
  if (IsBetweenBars()) return SetVisible(false);
  if (!TrySetVisible()) return;
  // Whether the garrison is hidden is polled here, and the buttons are rebuilt just when the
  // answer changes.
  if (const bool isHidden = IsGarrisonHidden(); std::exchange(_isGarrisonHidden, isHidden) != isHidden) UpdateButtons();
  _healthBar->UpdateWith(*View);
  game::SetVisible(_healthBar, IsHealthShown());
}

// There it would pass for one of their buttons.
bool UICoverPanelItem::IsBetweenBars() const {
  // Compares upper edges: with the area ending at 900, a plate reaching 950 is hidden. Without an
  // area nothing is.
  const auto place = PlaceOf(*GetRect());
  return _area && place.Max().y > PlaceOf(*_area).Max().y;
}

// The bar must not give away who sits in a cover unseen.
bool UICoverPanelItem::IsHealthShown() const {
  if (!View->IsDamaged()) return false;
  // Empty covers and hidden garrisons follow the same rule, showing damage just while the buttons
  // are up, so the two look alike.
  const bool isEmpty = !View->GetPlayerNumber() || IsGarrisonHidden();
  return !isEmpty || _goInOutButtonsParent->IsActive();
}

bool UICoverPanelItem::IsGarrisonHidden() const {
  const auto cover = View->As<views::CoverView>();
  return cover && cover->HidesEnemies();
}

void UICoverPanelItem::OnSingleTap() {
  if (const auto input = Input(); input && View)
    input->ExecuteCommand(input::CoverSingleTapInputCommand{View, View->GetTransform()->Position()});
}

void UICoverPanelItem::GoIn() {
  if (const auto input = Input(); input && View) input->ExecuteCommand(input::InCoverInputCommand{View});
}

void UICoverPanelItem::GoOut() {
  // The command names no cover, so unlike GoIn this needs no view.
  if (const auto input = Input()) input->ExecuteCommand(input::OutOfCoverInputCommand());
}

void UICoverShieldsPanel::Visit(Fields& fields) {
  fields("_pool", _pool);
  fields("_area", _area);
}

void UICoverShieldsPanel::OnEntityCreated(Session& game, GameplayObjectView& view) {
  const auto tutorial = game.VerifiedFrame().Setup<simulation::RuntimeConfig>().currentTutorialId;
  if (tutorial == static_cast<std::int32_t>(simulation::TutorialId::FTUE2)) return;
  // Needs a Cover component, and leaves out units that have one.
  if (!view.Read<Cover>() || view.Read<simulation::Unit>()) return;
  Add(_pool, game, view);
  // The plate can be found once Add has made it, so the area is handed over afterwards.
  Find(view)->SetArea(_area);
}

}  // namespace game::plates
