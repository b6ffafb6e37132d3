/*
 * Tells the player what he lacks, through one tooltip that the buttons share. A placement listens
 * to its buttons and hands its resource and its own transform to the shared instance, which
 * chooses the text, plays the animation and moves there. The instance is set when a tooltip wakes,
 * so a click before that does nothing.
 */
#include "battle/hud/not_enough_tooltip.h"

#include "platform/animation/animator.h"
#include "platform/core/format.h"
#include "platform/localisation/localisation.h"
#include "platform/ui/label.h"
#include "ui/widgets/button.h"

namespace game::hud {
namespace {

using views::BattleResource;

Ref<UITooltipNotEnoughBattleResources> s_instance;

}  // namespace

Ref<UITooltipNotEnoughBattleResources> UITooltipNotEnoughBattleResources::Instance() { return s_instance; }

void UITooltipNotEnoughBattleResources::Visit(Fields& fields) {
  fields("_animator", _animator, ".");
  fields("_text", _text);
  fields("_term", _term);
  fields("_supplyTerm", _supplyTerm);
  fields("_ammoTerm", _ammoTerm);
  fields("_teampointsTerm", _teampointsTerm);
  fields("_cooldownTerm", _cooldownTerm);
}

void UITooltipNotEnoughBattleResources::OnWake() {
  // The first to wake keeps the role; a later one takes it only if the reference no longer holds.
  if (!s_instance) s_instance = this;
}

void UITooltipNotEnoughBattleResources::Show(BattleResource resource, const Transform& placement) {
  if (resource == BattleResource{}) return;
  _text->SetText(MessageFor(resource));
  _animator->Play("Show");
  GetTransform()->SetPosition(placement.Position());
}

std::string UITooltipNotEnoughBattleResources::MessageFor(BattleResource resource) const {
  const auto lacking = [&](const std::string& nameTerm) {
    // The template is filled with the translated name first and the result goes into _term, so the
    // colour is put round the name and not round the sentence.
    const auto& colored = views::GameAppearance::ColorScheme().battle.resources[resource].GetColorTextTemplate(true);
    return TranslateWith(_term, Format(colored, Translate(nameTerm)));
  };
  switch (resource) {
    // Time can't be lacking like a stock, so its sentence is used whole, with no name put in.
    case BattleResource::Time: return Translate(_cooldownTerm);
    case BattleResource::Teampoints: return lacking(_teampointsTerm);
    case BattleResource::Supply: return lacking(_supplyTerm);
    case BattleResource::Ammo: return lacking(_ammoTerm);
  }
  return {};
}

void UITooltipNotEnoughPlacement::Visit(Fields& fields) {
  fields("resource", resource);
  fields("_buttons", _buttons);
}

void UITooltipNotEnoughPlacement::OnWake() {
  for (const auto& button : _buttons) button->Clicked.Subscribe(this, &UITooltipNotEnoughPlacement::Click);
}

void UITooltipNotEnoughPlacement::Click() {
  if (s_instance) s_instance->Show(resource, *GetTransform());
}

}  // namespace game::hud
