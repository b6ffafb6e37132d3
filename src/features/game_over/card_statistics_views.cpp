/*
 * Fills the cards that show how each unit of a player's deck did in the battle. A list takes one
 * card from its pool per unit, up to the configured limit; the card copies the unit's figures and
 * hands one to each of its small views. The same copy feeds the tooltip that a click opens, so
 * SetUp has to come before the first click.
 */
#include "features/game_over/card_statistics_views.h"

#include "features/team_hub/loading/deck_views.h"
#include "framework/logging/log_manager.h"
#include "framework/scene/view_extensions.h"
#include "meta/server/meta_server.h"
#include "platform/ui/image.h"
#include "platform/ui/label.h"
#include "protomodel/cards/deck.proto.h"
#include "protomodel/config/config.h"
#include "ui/items/tooltip_extensions.h"
#include "ui/visual/visual_config.h"
#include "ui/widgets/button.h"
#include "ui/widgets/show_when_loaded.h"

namespace game::game_over {
namespace {

using namespace protomodel::match;
using enum PlayerMatchStatisticsType;

// The order here is the order on the card: the view at index i shows the type at index i, so one
// more type needs one more view.
constexpr PlayerMatchStatisticsType kListedTypes[] = {SquadsCreated,  SquadsLost,   DamageMade,
                                                      DamageReceived, DamageAbsorb, HealthRecovered};

const LoggerOf<CardView> s_log;

double ValueOf(const MatchUnitStatistics& statistics, PlayerMatchStatisticsType type) {
  return statistics.statistics.Get(static_cast<int>(type)).OrEmpty().value;
}

}  // namespace

void CardStatisticsView::SetUp(PlayerMatchStatisticsType type, double value) {
  // The cast drops the fraction rather than rounding, so 12.9 is shown as 12.
  _text->SetText(std::to_string(static_cast<int>(value)));
  if (auto* const icon = VisualConfigProvider::PlayerStatisticsWindowVisualConfig().TryGetIconRef(type))
    ShowWhenLoaded(_icon, icon->LoadAsync()).Forget();
}

void CardStatisticsView::Visit(Fields& fields) {
  fields("_icon", _icon);
  fields("_text", _text);
}

void CardView::SetUp(const protomodel::cards::Card& card, const MatchUnitStatistics& statistics, bool isMostValuable) {
  _statistics = std::make_shared<MatchUnitStatistics>(statistics);
  _mvpStatus->SetActive(isMostValuable);
  // The value is a fraction of one: 0.756 becomes 75.6 and, cut off, 75%.
  _efficiency->SetText(Format("{0}%", static_cast<int>(ValueOf(statistics, Efficiency) * 100)));

  if (_statisticsViews.size() < std::size(kListedTypes)) s_log.Error("Add more statistics views");
  // The loop runs over the views, so too few of them only cost the last types, and surplus ones
  // are hidden.
  for (std::size_t i = 0; i < _statisticsViews.size(); ++i) {
    SetVisible(_statisticsViews[i], i < std::size(kListedTypes));
    if (i < std::size(kListedTypes)) _statisticsViews[i]->SetUp(kListedTypes[i], ValueOf(statistics, kListedTypes[i]));
  }
  _cardView
      ->SetUp(card.id, card.skin, card.level, card.subLevel, card.masteryLevel,
              static_cast<int>(card.skillBySlot.size()))
      .Forget();
}

void CardView::OnWake() { _button->Clicked.Subscribe(this, &CardView::ShowTooltip); }

void CardView::ShowTooltip() {
  TooltipExtensions::Show<CardStatisticsTooltip>(CardStatisticsTooltipValues{_statistics, _mvpStatus->IsActive()},
                                                 _button->GetTransform()->Position());
}

void CardView::Visit(Fields& fields) {
  fields("_cardView", _cardView);
  fields("_statisticsViews", _statisticsViews);
  fields("_efficiency", _efficiency);
  fields("_mvpStatus", _mvpStatus);
  fields("_button", _button);
}

void CardsListView::SetUp(const PlayerProfileSnapshot& player, const MatchUnitsStatistics& statistics) {
  // The cards of the player shown before go back first; otherwise they would count towards the
  // limit below.
  ReleaseAllActive();
  for (const auto& [id, card] : player.cards) {
    if (ActiveObjectsCount() >= MetaServer::Config()->deckSettings.OrEmpty().maxCards) break;
    GetOrCreate()->SetUp(*card, statistics.statisticsByCardId.Get(id).OrEmpty(), id == statistics.MostValuableCardId);
  }
}

}  // namespace game::game_over
