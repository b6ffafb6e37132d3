/*
 * Shows a card's tooltip: its names, rarity, type, tier, tags, statistics and, for a limited card,
 * a way to the draw that gives it. TryShow checks and copies the request, waits for the base
 * parameters, and then fills the view and fades it in. One view serves card after card, so each
 * setter must also clear what the previous card left. Looks come from the visual configs, the
 * card's facts from the meta config.
 */
#include "ui/tooltips/families/card_tooltip.h"

#include <algorithm>

#include "framework/locators/find_service.h"
#include "framework/logging/log_manager.h"
#include "framework/scene/view_extensions.h"
#include "meta/server/meta_server.h"
#include "platform/localisation/localisation.h"
#include "ui/items/higher_services.h"
#include "ui/items/tag_views.h"
#include "ui/items/tooltip_extensions.h"
#include "ui/items/unit_stats.h"
#include "ui/routes/legacy_state_switcher.h"
#include "ui/visual/visual_config.h"

namespace game {
namespace {

using simulation::EntityTag;

const LoggerOf<CardTooltip> s_log;

// Opens the draw that is sure to give the card; empty when there is none.
std::function<void()> WayToDraw(const std::string& cardId, const protomodel::config::Config& config) {
  const auto draws = FindService<IDrawGuaranteedCardsCache>();
  // The profile is read only when the cache exists. Without a cache or an event the function
  // returned is empty, which callers take as "no button".
  const auto eventId = draws ? draws->TryFindEventIdByCard(cardId, *MetaServer::Profile(), config) : std::nullopt;
  if (!eventId) return nullptr;
  // The id is copied, because the handler runs at a later click, when the local value is gone.
  return [id = *eventId] {
    GlobalServices::Get<ILegacyStateSwitcher>()->GoToDraw(id);
    TooltipExtensions::HideTooltips();
  };
}

}  // namespace

void CardTooltipView::Visit(Fields& fields) {
  TooltipViewBase::Visit(fields);
  fields("_title", _title);
  fields("_description", _description);
  fields("_callSign", _callSign);
  fields("_tier", _tier);
  fields("_cardType", _cardType);
  fields("_conquerorMarker", _conquerorMarker);
  fields("_tags", _tags);
  _figures.Visit(fields);
  fields("_chance", _chance);
  fields("_notFound", _notFound);
  fields("_limitedGroup", _limitedGroup);
  fields("_onLimitedButtonClick", _onLimitedButtonClick);
}

void CardTooltipView::SetCard(const std::string& id, const protomodel::cards::CardConfig& card) {
  const auto* const look = VisualConfigProvider::SquadResourcesConfig().GetResource(id);
  // A card without a look is still shown: name and call sign lose their text, while rarity, type,
  // tier and tags come from the card's config.
  if (!look) s_log.Error("Card {0} resource is null", id);
  _title->SetText(look ? Translate(look->nameLocKey) : "");
  _callSign->SetText(TranslateWith("Common/CALLSIGN", look ? Translate(look->shieldNameLocKey) : ""));
  _description->SetText(RarityResolver::GetRarityTranslationByUnitType(card.rarity, card.type));
  _description->SetColor(
      VisualConfigProvider::RarityResourcesConfig().GetRaritySettings(card.rarity).glowSettings.nameColor);
  _cardType->SetSprite(VisualConfigProvider::CardTypeResourcesConfig().GetCardTypeInfo(card.type).icon);
  _tier->SetTier(card.combatParameters.OrEmpty().tier);
  SetTags(static_cast<EntityTag>(card.visibleTags));
}

void CardTooltipView::SetTags(EntityTag tags) {
  _conquerorMarker->SetActive(HasAny(tags, EntityTag::Conqueror));
  // All labels are hidden first, so a card with fewer tags shows none of the previous card's.
  for (const auto& label : _tags) SetVisible(label, false);
  const auto visibleTags = TagsByPriority(tags);
  for (std::size_t i = 0; i < visibleTags.size(); ++i) {
    // Tags beyond the labels are logged and skipped. With three labels and five tags, indexes 3
    // and 4 are reported and the first three in order of priority are shown.
    if (i >= _tags.size()) {
      s_log.Error("Not enough tag views. Wanted to get view at index {0}", i);
      continue;
    }
    const auto& look = VisualConfigProvider::TagResourcesConfig().GetResource(visibleTags[i]);
    SetLine(_tags[i], Translate(look.nameLocKey));
    _tags[i]->SetColor(look.textColor);
  }
}

void CardTooltipView::SetMarks(std::optional<double> chance, bool isNotFound) {
  // Tests for presence, so a chance of 0 is still written out; an absent one gives empty text.
  SetLine(_chance, chance ? TranslateWith("Shop/CHANCE_AMOUNT", *chance) : "");
  SetVisible(_notFound, isNotFound);
}

void CardTooltipView::SetLimited(bool isLimited, const std::function<void()>& onButtonClick) {
  _limitedGroup->SetGroupActive(isLimited);
  _limitedGroup->SetEventActive(onButtonClick != nullptr);
  // Assigning replaces the previous card's subscription. Without that, a click could open the draw
  // of a card shown earlier; the empty one clears it when there is no draw.
  _onLimitedClick = onButtonClick ? _onLimitedButtonClick->Clicked.Subscribe(onButtonClick) : Subscription();
}

// The shared model may be filled for another card during the wait, so this request keeps a copy.
Task<bool> CardTooltip::TryShow(std::shared_ptr<ITooltipModel> model, ConfigPtr metaConfig, Vector3 position,
                                CancellationToken token) {
  // Must come before the cast below, which throws for a model of another type.
  if (!IsProperModel(model.get())) {
    s_log.Error("Tried to call tooltip with wrong model");
    co_return false;
  }
  const CardTooltipValues request = dynamic_cast<const CardTooltipModel&>(*model);
  const auto base = co_await UnitStatsUtils::GetBaseParameters(request.id);
  // Checked after the wait and before the view is touched, so a request given up meanwhile can't
  // overwrite what the view shows by then.
  if (token.IsCancelled()) co_return false;
  Show(request, *metaConfig);
  // Statistics come last because they need the awaited base as well as the card's level, sublevel
  // and mastery from the copied request.
  _view->SetStatistics(
      UnitStatsUtils::CalculateParameters(base, request.id, request.level, request.sublevel, request.masteryLevel));
  co_return co_await FadeIn(position, std::move(token));
}

void CardTooltip::Show(const CardTooltipValues& request, const protomodel::config::Config& config) {
  // The cache is looked up only if the request wants the hint. Otherwise, or without a cache, the
  // card counts as not limited.
  const auto limitedCards = request.showLimitationHint ? FindService<ILimitedCardsCache>() : nullptr;
  const bool isLimited = limitedCards && limitedCards->IsCardLimited(request.id);
  _view->SetCard(request.id, *config.cards.At(request.id));
  _view->SetMarks(request.chance, request.showNotFound);
  // The draw is searched for limited cards only. A limited card without a draw still shows the
  // limited group, but with its event part off.
  _view->SetLimited(isLimited, isLimited ? WayToDraw(request.id, config) : nullptr);
}

}  // namespace game
