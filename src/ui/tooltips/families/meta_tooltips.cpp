/*
 * Fills the tooltips for leagues, ranked tickets, unit levels, unit skills, mastery parameters and
 * a card's battle statistics. Each view's Visit ties its fields to their string keys, and its
 * Setup then writes the texts and switches objects on or off. The league tooltip has a presenter
 * step here, which looks the league up and works out the player's standing before it calls Setup.
 * The ticket view ignores the values it is passed and reads the profile and config from
 * MetaServer, then keeps its countdown current through ShowTime.
 */
#include "ui/tooltips/families/meta_tooltips.h"

#include <algorithm>

#include "framework/feature_flags/feature_flags.h"
#include "framework/feature_flags/feature_names.h"
#include "framework/localisation/localized_time.h"
#include "framework/locators/global_services.h"
#include "framework/scene/view_extensions.h"
#include "framework/time/time_service.h"
#include "meta/server/meta_server.h"
#include "platform/localisation/localisation.h"
#include "ui/items/tooltip_extensions.h"
#include "ui/routes/legacy_state_switcher.h"
#include "ui/visual/unit_parameters.h"
#include "ui/visual/visual_config.h"

namespace game {

void LeagueInfoTooltipView::Visit(Fields& fields) {
  TooltipViewBase::Visit(fields);
  fields("_title", _title);
  fields("_globalRankRequired", _globalRankRequired);
  fields("_description", _description);
  fields("_achievedGroup", _achievedGroup);
  fields("_currentGroup", _currentGroup);
  fields("_notAchievedGroup", _notAchievedGroup);
  fields("_goToDrawButton", _goToDrawButton);
}

void LeagueInfoTooltipView::Setup(const protomodel::leagues::League& league, Standing standing) {
  _title->SetText(Translate(league.name));
  _globalRankRequired->SetText(TranslateWith("WidgetTooltips/LEAGUE_INFO_REQUIRED_RANK_TEXT", league.points));
  _description->SetText(Translate("WidgetTooltips/LEAGUE_INFO_DESCRIPTION"));
  // The groups are listed in the order of Standing's members, because the standing picks which one
  // is shown. Changing one order means changing the other.
  ShowOnly({_achievedGroup, _currentGroup, _notAchievedGroup}, standing);
  // The flag is read at each Setup, so a change of the feature takes effect the next time the
  // tooltip is filled.
  SetVisible(_goToDrawButton, GlobalServices::Get<IFeatureFlags>()->IsActive(FeatureNames::featureDraw));
}

// Runs on a click of the draw button. The tooltips are hidden as well, so that this one doesn't
// linger after the switch.
void LeagueInfoTooltipView::GoToDraw() {
  GlobalServices::Get<ILegacyStateSwitcher>()->GoToDraw("");
  TooltipExtensions::HideTooltips();
}

// An unknown league id throws before the view is touched, so no half-filled tooltip results.
void LeagueInfoTooltip::SetData(const LeagueInfoTooltipModel& model, const protomodel::config::Config* metaConfig) {
  using enum LeagueInfoTooltipView::Standing;
  const auto& leagues = metaConfig->leagues;
  const auto found = std::ranges::find_if(leagues, [&](const auto& one) { return one->id == model.LeagueId; });
  if (found == leagues.end()) throw KeyNotFoundException(Format("There is no league {0}.", model.LeagueId));
  const auto& league = **found;
  // The player may have no current league. Both uses below test for that before they read from it.
  const auto current = metaConfig->GetLeague(MetaServer::Profile()->RatingTotalCurrent());
  const bool isCurrent = current && current->id == league.id;
  // Leagues are compared by the points they ask for. If the player's league asks for 1000, one at
  // 500 is Achieved and one at 2000 is NotAchieved. Without a current league the result is
  // NotAchieved.
  _view->Setup(league, isCurrent ? Current : current && league.points < current->points ? Achieved : NotAchieved);
}

void RankedMatchTooltipView::Visit(Fields& fields) {
  TooltipViewBase::Visit(fields);
  fields("_freeTickets", _freeTickets);
  fields("_premiumTickets", _premiumTickets);
  fields("_timerTextRow", _timerTextRow);
  fields("_timerText", _timerText);
  fields("_freeTicketsLocale", _freeTicketsLocale);
  fields("_premiumTicketsLocale", _premiumTicketsLocale);
}

// A kind of ticket that the player has never had has no line.
void RankedMatchTooltipView::Setup(const RankedMatchTooltipValues& /*values*/) {
  using protomodel::common::CurrencyId;
  const auto profile = MetaServer::Profile();
  const auto show = [&](Ref<Label> line, const std::string& term, CurrencyId kind) {
    // The lookup gives a pointer so that "no entry" can be told from "none left": a count of 0
    // still gets its line.
    const auto* const tickets = profile->currencies.Find(kind);
    SetLine(line, tickets ? TranslateWith(term, *tickets) : "");
  };
  show(_freeTickets, _freeTicketsLocale, CurrencyId::StandardTickets);
  show(_premiumTickets, _premiumTicketsLocale, CurrencyId::SpecialTickets);
  // The countdown matters only while free tickets are missing: with a replenish count of 5, the
  // row shows at 4 tickets and is hidden at 5. This is decided in Setup alone and not renewed by
  // the frame updates.
  SetVisible(_timerTextRow, profile->GetCurrencyAmount(CurrencyId::StandardTickets) <
                                MetaServer::Config()->common.OrEmpty().standardTicketsReplenishCount);
  ShowTime();
}

// Called once by Setup, so the text is right from the start, and then by OnFrame to keep it
// running.
void RankedMatchTooltipView::ShowTime() {
  const auto now = GlobalServices::Get<ITimeService>()->GetCurrentUtcTime();
  // Rounds down to the start of the UTC day and adds one day. At 21:30 UTC this leaves 2 hours 30
  // minutes, and exactly at midnight it leaves a full 24 hours, not 0.
  const auto midnight = std::chrono::floor<std::chrono::days>(now) + std::chrono::days(1);
  _timerText->SetText(GetLocalizedTime(midnight - now));
}

void UnitLevelTooltipView::Visit(Fields& fields) {
  TooltipViewBase::Visit(fields);
  fields("_unitLevelText", _unitLevelText);
}

void UnitLevelTooltipView::Setup(const UnitLevelTooltipValues& values) {
  const auto text = TranslateWith("UnitSkills/TOOLTIP_UNIT_LEVEL_CURRENT_LEVEL", values.Level, values.MaxLevel);
  // An empty translation leaves the label's earlier text in place.
  if (!text.empty()) _unitLevelText->SetText(text);
}

void UnitSkillTooltipView::Visit(Fields& fields) {
  TooltipViewBase::Visit(fields);
  fields("_skillName", _skillName);
  fields("_skillLevel", _skillLevel);
  fields("_skillDescription", _skillDescription);
  fields("_rarityView", _rarityView);
}

// The name and description arrive ready to show, while the level is only a number and has to be
// put into a translated phrase.
void UnitSkillTooltipView::Setup(const UnitSkillTooltipValues& values) {
  _skillName->SetText(values.Name);
  _skillDescription->SetText(values.Description);
  _skillLevel->SetText(TranslateWith("UnitSkills/TOOLTIP_UNIT_SKILL_LEVEL", values.Level));
  _rarityView->Init(values.RarityModel);
}

void MasteryParameterTooltipView::Visit(Fields& fields) {
  TooltipViewBase::Visit(fields);
  fields("_title", _title);
  fields("_description", _description);
  fields("_level", _level);
  fields("_bonus", _bonus);
  fields("_nextLevelAtMastery", _nextLevelAtMastery);
  fields("_masteryStars", _masteryStars);
  fields("_disableOnMaxLevel", _disableOnMaxLevel);
}

void MasteryParameterTooltipView::Setup(const MasteryParameterTooltipValues& values) {
  const auto* const look = VisualConfigProvider::UnitParameterVisualConfig().TryGetConfig(values.type);
  // The check comes before the first write, so a rejected parameter leaves no mix of old and new
  // texts. None is rejected even if a look exists for it.
  if (values.type == protomodel::mastery::UnitParameter::None || !look) return;
  // No difference between the two values is taken as the highest level. Going from 120 to 135
  // gives 15, while 135 to 135 gives 0 and hides the objects in _disableOnMaxLevel.
  const auto bonus = values.nextValue - values.currentValue;
  _title->SetTerm(look->nameLocKey);
  _description->SetTerm(look->descLocKey);
  for (const auto& object : _disableOnMaxLevel) object->SetActive(bonus != 0);
  _level->SetText(TranslateWith("UnitInfoScreen/UNIT_STAT_LEVEL", values.level));
  // The plus sign is added here for 0 and above; a negative bonus gets no sign from this line.
  _bonus->SetText((bonus >= 0 ? "+" : "") + FormatUnitParameter(values.type, bonus));
  _nextLevelAtMastery->SetText(TranslateWith("UnitInfoScreen/UNIT_STAT_NEXT_MASTERY", values.nextMasteryUpgrade));
  _masteryStars->SetLevel(values.nextMasteryUpgrade);
}

// Binds one row, so that the statistic's type is set together with the icon and label that display
// it.
void CardStatisticsViewTooltip::StatisticsText::Visit(Fields& fields) {
  fields("type", type);
  fields("icon", icon);
  fields("label", label);
}

void CardStatisticsViewTooltip::Visit(Fields& fields) {
  TooltipViewBase::Visit(fields);
  fields("_mvpGOs", _mvpGOs);
  fields("_statisticsTexts", _statisticsTexts);
}

void CardStatisticsViewTooltip::Setup(const CardStatisticsTooltipValues& values) {
  // The bound rows decide what is shown: a statistic in the values without a row here is passed
  // over.
  for (const auto& [type, icon, label] : _statisticsTexts) {
    // A type without a configured icon keeps the sprite that its image already has.
    if (auto* const sprite = VisualConfigProvider::PlayerStatisticsWindowVisualConfig().TryGetIconRef(type))
      icon->SetSprite(sprite->Load());
    const bool isPercentage = type == protomodel::match::PlayerMatchStatisticsType::Efficiency;
    // Missing statistics, or a missing entry for this type, count as 0, so the row still gets a
    // number.
    const auto value = values.cardStatistics ? values.cardStatistics->statistics.Get(type).OrEmpty().value : 0;
    // Efficiency is a fraction and is shown in percent. The cast cuts off decimals and doesn't
    // round: 0.256 becomes 25.6 and is shown as 25%.
    label->SetText(
        Format(" {0}{1}", static_cast<std::int64_t>(isPercentage ? value * 100 : value), isPercentage ? "%" : ""));
  }
  for (const auto& object : _mvpGOs) object->SetActive(values.isMVP);
}

}  // namespace game
