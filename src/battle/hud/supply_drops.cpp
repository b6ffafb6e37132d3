/*
 * Keeps a plate with the reward over the supply packages on the map, and plays an effect where the
 * local player collects one. The panel adds an item for a package as its entity appears; the item
 * then decides in each late frame which of its looks to show. The widget works from battle events
 * instead: a collection spawns an effect from the template, and "_effects" holds it until the
 * effect releases itself or a defeat clears them together.
 */
#include "battle/hud/supply_drops.h"

#include "battle/hud/hud_helpers.h"
#include "battle/input/input_helper.h"
#include "battle/views/squad_view.h"
#include "framework/scene/view_extensions.h"
#include "platform/lockstep/transform.h"
#include "simulation/economy/events.h"

namespace game::hud {
namespace {

// Keeps the target of the order off the package itself: the squads are sent to a point three units
// down the z axis from it.
constexpr Vector3 kApproachOffset{0, 0, -3};

}  // namespace

void UIDropSupplyCostItem::Visit(Fields& fields) {
  UIBaseShieldItem::Visit(fields);
  fields("_countTexts", _countTexts);
  fields("_nonActiveState", _nonActiveState);
}

void UIDropSupplyCostItem::Init(lockstep::Session& game, const lockstep::Frame& frame,
                                Ref<views::ResourcePackagePointView> view) {
  UIBaseShieldItem::Init(game, frame, view);
  for (const auto& text : _countTexts) text->SetText(std::to_string(view->Point().rewardSupply));
}

void UIDropSupplyCostItem::OnLateFrame() {
  // Without a view there is nothing to stand over, so both looks go off. With one, exactly one of
  // the two shows, and a single conqueror in a mixed selection is enough for the active look.
  const bool isActive = View && std::ranges::any_of(SelectedSquads(), &views::SquadView::IsConqueror);
  SetVisible(isActive);
  game::SetVisible(_nonActiveState, View && !isActive);
  if (View) PlaceAboveView();
}

void UIDropSupplyCostItem::OnSingleTap() {
  using input::InputHelper;
  const bool isDoubleTap = InputHelper::HasTapMode(TapModeType::DoubleTapOnly);
  Execute(input::MoveToInputCommand{.point = View->GetTransform()->Position() + kApproachOffset,
                                    .doubleClick = isDoubleTap});
}

void UIDropSupplyCostPanel::Visit(Fields& fields) { fields("_pool", _pool, "."); }

void UIDropSupplyCostPanel::OnEntityCreated(lockstep::Session& game, views::ResourcePackagePointView& view) {
  // An entity can appear with its package already taken, and such a package gets no plate.
  if (view.Point().state != simulation::ResourcePackagePointState::Collected) Add(_pool, game, view);
}

void UIResourcesReceivedWidget::Visit(Fields& fields) {
  fields("_uiResourceReceivedTemplate", _uiResourceReceivedTemplate);
}

void UIResourcesReceivedWidget::OnWake() {
  BattleEvents().Subscribe(this, &UIResourcesReceivedWidget::OnPackageCollected);
  BattleEvents().Subscribe(this, &UIResourcesReceivedWidget::OnPlayerDefeated);
}

void UIResourcesReceivedWidget::OnPackageCollected(const simulation::EventOnResourcePackagePointCollected& event) {
  const auto battle = LocalBattle::Find();
  if (!battle || event.player != battle->player || event.reward < 1) return;
  // The effect is placed where the entity stands in the current frame. An entity without a
  // transform there gives no place, and so no effect.
  const auto* const place = battle->frame.Get<lockstep::Transform3D>(event.entityRef);
  const auto effect = place ? views::Spawn(_uiResourceReceivedTemplate) : nullptr;
  if (!effect) return;
  effect->Show(lockstep::ToVector3(place->position), event.reward, plates::ResourceReceivedEffect::ResourceType::Supply,
               GetTransform());
  effect->onRelease.Subscribe(this, &UIResourcesReceivedWidget::Release);
  _effects.push_back(effect);
}

void UIResourcesReceivedWidget::OnPlayerDefeated(const simulation::EventOnPlayerDefeated& /*event*/) {
  // Release erases from "_effects", which would upset a loop over that same list. The exchange
  // empties the member first, and the loop runs over the list taken out of it.
  for (const auto& effect : std::exchange(_effects, {})) {
    effect->CleanReleaseEvents();
    Release(effect);
  }
}

// Serves both ends of an effect. After a defeat the list is already empty, so the erase finds
// nothing and only the despawn counts.
void UIResourcesReceivedWidget::Release(Ref<plates::UIResourceReceived> effect) {
  std::erase(_effects, effect);
  views::Despawn(effect);
}

}  // namespace game::hud
