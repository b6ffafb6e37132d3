/*
 * Opens and closes tooltips, and fills the one that describes a unit card. An activator hands
 * itself to its body on waking; from then on the body never hides itself when the mask, the close
 * key or its own disabling asks for it, but goes through Close to the activator's HideTooltip.
 * That keeps the tooltip and the button that opens it in step. The unit card activator has two
 * bodies and needs SetState before a click, since its initial state opens neither.
 */
#include "ui/items/meta_tooltips.h"

#include <map>

#include "framework/locators/find_service.h"
#include "framework/logging/log_manager.h"
#include "meta/server/meta_server.h"
#include "platform/localisation/localisation.h"
#include "platform/ui/selectable.h"
#include "protomodel/cards/card.proto.h"
#include "protomodel/config/config.h"
#include "ui/input/ui_input_actions.h"
#include "ui/items/card_parts.h"
#include "ui/visual/visual_config.h"
#include "ui/widgets/pointer_events.h"

namespace game {
namespace {

using simulation::EntityTag;

const LoggerOf<MetaUnitCardInfoBody> s_log;

}  // namespace

// The activator is stored first because the final Close works through it, and so the tooltip
// starts hidden whatever the template shows.
void MetaTooltipBody::Init(std::weak_ptr<ITooltipHidable> activator) {
  _activator = std::move(activator);
  _onMaskClick = _invisibleFront->onClick.Subscribe([this] { Close(); });
  Close();
}

// The close key is held only while the body is enabled, so a hidden tooltip doesn't react to it.
// Without the input service the mask still closes the tooltip.
void MetaTooltipBody::OnEnable() {
  if (const auto keys = FindService<IUIInputActions>()) _closeKey = keys->OnCloseWindow([this] { Close(); });
}

// Its screen may have gone with it, and comes back without it.
void MetaTooltipBody::OnDisable() {
  _closeKey.End();
  // HideTooltip deactivates the body and so can lead here itself; the repeated call only sets the
  // same states again.
  Close();
}

void MetaTooltipBody::SetChance(const std::string& chance) {
  if (!_chance) return;
  _chance->GetGameObject()->SetActive(true);
  _chance->ApplyValue(chance);
}

void MetaTooltipBody::Close() {
  // Does nothing before Init or once the activator is gone, as the body doesn't own it.
  if (const auto activator = _activator.lock()) activator->HideTooltip();
}

void MetaTooltipBody::Visit(Fields& fields) {
  TextView::Visit(fields);
  fields("_description", _description);
  fields("_invisibleFront", _invisibleFront);
  fields("_chance", _chance, "");
}

void MetaUnitCardInfoBody::SetUp(const std::string& cardId) {
  if (const auto card = MetaServer::Config()->cards.Get(cardId).Hold()) return FillData(*card);
  s_log.Error("The configuration has no card {0}", cardId);
  GetGameObject()->SetActive(false);
}

// A card without a look is logged and keeps the previous title and artistic description, while
// everything below is still filled from the configuration.
void MetaUnitCardInfoBody::FillData(const protomodel::cards::CardConfig& card) {
  if (const auto* const look = VisualConfigProvider::SquadResourcesConfig().TryGetResource(card.id)) {
    ApplyValue(Translate(look->nameLocKey));
    if (_artisticDesc) _artisticDesc->ApplyValue(Translate(look->descLocKey));
  } else {
    s_log.Error("Card {0} resource is null", card.id);
  }
  ApplyDescription(RarityResolver::GetRarityTranslationByUnitType(card.rarity, card.type));
  ApplyDescriptionColor(
      VisualConfigProvider::RarityResourcesConfig().GetRaritySettings(card.rarity).glowSettings.nameColor);
  _tier->SetTier(card.combatParameters.OrEmpty().tier);
  _conquerorMarker->SetActive(HasAny(static_cast<EntityTag>(card.visibleTags), EntityTag::Conqueror));
  SetTags(static_cast<std::uint64_t>(card.visibleTags));
  _cardTypeImage->SetSprite(VisualConfigProvider::CardTypeResourcesConfig().GetCardTypeInfo(card.type).icon);
}

// Collects the set bits by falling priority and deals them out to the slots in order. With bits 1
// and 4 set, priorities 2 and 5, and three slots, the first slot shows bit 4, the second bit 1,
// and the third is hidden. Tags of equal priority keep the order of their bits.
void MetaUnitCardInfoBody::SetTags(std::uint64_t mask) {
  std::multimap<int, const TagSettings*, std::greater<>> byPriority;
  // Shifting the highest bit out leaves 0, which ends the loop after all 64 bits.
  for (std::uint64_t bit = 1; bit != 0; bit <<= 1) {
    if (!(mask & bit)) continue;
    const auto& look = VisualConfigProvider::TagResourcesConfig().GetResource(static_cast<EntityTag>(bit));
    byPriority.emplace(look.priority, &look);
  }
  auto next = byPriority.begin();
  for (const auto& slot : _tags) {
    slot->GetGameObject()->SetActive(next != byPriority.end());
    if (next == byPriority.end()) continue;
    const auto& look = *(next++)->second;
    slot->ApplyValue(Translate(look.nameLocKey));
    slot->ApplyValueColor(look.textColor);
  }
}

void MetaUnitCardInfoBody::Visit(Fields& fields) {
  MetaTooltipBody::Visit(fields);
  fields("_tier", _tier);
  fields("_conquerorMarker", _conquerorMarker);
  fields("_tags", _tags);
  fields("_artisticDesc", _artisticDesc, "");
  fields("_cardTypeImage", _cardTypeImage);
}

void MetaTooltipActivator::OnWake() {
  // The call is virtual, so a derived activator's own version answers the click.
  _onClick = _button->Clicked.Subscribe([this] { ShowDescription(); });
  _descriptionRoot->Init(SharedOf<ITooltipHidable>(this));
}

void MetaTooltipActivator::ShowDescription() {
  if (!canActivate) return;
  _descriptionRoot->GetGameObject()->SetActive(true);
  // Stays disabled until HideTooltip, so an open tooltip can't be opened again by its button.
  _button->SetEnabled(false);
  // Runs a copy, so the action may replace itself through SetOnShowDescriptionAction while it is
  // running.
  if (const auto onShow = _onShowDescription) onShow();
}

void MetaTooltipActivator::HideTooltip() {
  _descriptionRoot->GetGameObject()->SetActive(false);
  _button->SetEnabled(true);
}

void MetaTooltipActivator::Visit(Fields& fields) {
  fields("_button", _button, ".");
  fields("_descriptionRoot", _descriptionRoot);
  fields("canActivate", canActivate);
}

void MetaUnitCardTooltipActivator::OnWake() {
  MetaTooltipActivator::OnWake();
  // Both bodies report to the same activator, so closing either one hides both.
  _cardInfoBody->Init(SharedOf<ITooltipHidable>(this));
}

void MetaUnitCardTooltipActivator::SetChance(const std::string& chance) {
  DefaultTooltipBody()->SetChance(chance);
  _cardInfoBody->SetChance(chance);
}

// The card's body opens without disabling the button or running the show action; both belong to
// the default tooltip.
void MetaUnitCardTooltipActivator::ShowDescription() {
  if (_currentState == TooltipState::Default) MetaTooltipActivator::ShowDescription();
  if (_currentState == TooltipState::UnitInfo && canActivate) _cardInfoBody->GetGameObject()->SetActive(true);
}

// Hides both bodies whatever the state, so a state changed while a tooltip is open leaves nothing
// behind.
void MetaUnitCardTooltipActivator::HideTooltip() {
  MetaTooltipActivator::HideTooltip();
  _cardInfoBody->GetGameObject()->SetActive(false);
}

void MetaUnitCardTooltipActivator::Visit(Fields& fields) {
  MetaTooltipActivator::Visit(fields);
  fields("_cardInfoBody", _cardInfoBody);
}

}  // namespace game
