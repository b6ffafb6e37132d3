/*
 * Fills the scrolling list of leagues. The panel binds pooled rows by league index; each row shows
 * its league against the player's rating and hands every enabled nation to a group, which picks
 * the nation's units for that league and passes them on to the unit widgets. Configuration and
 * profile are read anew on each binding, so a refresh is enough to follow a changed profile. The
 * highlighted index lives in the panel, since rows are reused for different leagues.
 */
#include "features/growth_funds/leagues_page.h"

#include <algorithm>

#include "framework/feature_flags/feature_flags.h"
#include "framework/feature_flags/feature_names.h"
#include "framework/locators/global_services.h"
#include "framework/logging/log_manager.h"
#include "framework/scene/view_extensions.h"
#include "framework/utils/stable_sort.h"
#include "meta/items/item.h"
#include "meta/rules/card_collection.h"
#include "meta/server/follow_profile.h"
#include "meta/server/meta_server.h"
#include "platform/localisation/localisation.h"
#include "protomodel/config/config.h"
#include "protomodel/leagues/league.proto.h"
#include "protomodel/player/profile.h"
#include "ui/items/tooltip_extensions.h"
#include "ui/visual/visual_config.h"

namespace game::growth_funds {
namespace {

const LoggerOf<UILeagueInfoPanel> s_log;

// The rarest first.
std::vector<std::string> UnitsOf(protomodel::cards::Nation nation, const std::string& leagueId) {
  const auto config = MetaServer::Config();
  const bool hasBuildings = GlobalServices::Get<IFeatureFlags>()->IsActive(FeatureNames::featureBuildingCards);
  std::vector<std::string> ids;
  // Buildings are listed only while their feature is switched on.
  for (const auto& [id, card] : config->GetAvailableCards())
    if (card->nation == nation && card->leagueId == leagueId && (hasBuildings || !CardCollection::IsBuilding(*card)))
      ids.push_back(id);
  // The sort is ascending, so the rarity is negated: 3 becomes -3 and comes before 1 as -1. Being
  // stable, it leaves units of equal rarity in the order in which they were collected.
  StableSortBy(ids, [&](const std::string& id) { return -static_cast<int>(config->cards.At(id)->rarity); });
  return ids;
}

}  // namespace

void UILeagueUnit::Show(const std::string& cardId, bool isLeagueReached) {
  constexpr float kMissingAlpha = 0.5f;
  const bool isOwned = MetaServer::Profile()->IsCardInInventory(cardId);
  // Kept for Explain, which runs later, on a click.
  _cardId = cardId;
  _portrait->Init(std::make_shared<CardShardItem>(cardId, 1), 0).Forget();
  // Only a unit that is missing although its league is reached is dimmed here. In a league not yet
  // reached the whole row is dimmed already, by UILeagueInfoItem::Show.
  _canvasGroup->SetAlpha(isOwned || !isLeagueReached ? 1 : kMissingAlpha);
  SetVisible(_owned, isOwned);
}

void UILeagueUnit::Explain() {
  auto values = TooltipExtensions::Card(_cardId);
  // Ownership is asked again at the click, as it may have changed since the widget was filled.
  values.showNotFound = !MetaServer::Profile()->IsCardInInventory(_cardId);
  values.showLimitationHint = true;
  TooltipExtensions::Show<CardTooltip>(std::move(values), GetTransform()->Position());
}

void UILeagueUnit::Visit(Fields& fields) {
  fields("_button", _button, ".");
  fields("_canvasGroup", _canvasGroup, ".");
  fields("_portrait", _portrait);
  fields("_owned", _owned);
}

void UIUnitsGroup::Show(protomodel::cards::Nation nation, const std::string& leagueId, bool isLeagueReached) {
  const auto units = UnitsOf(nation, leagueId);
  _nation->SetSprite(VisualConfigProvider::NationResourcesConfig().GetResource(nation).SocialHubIcon);
  // The number of widgets is fixed. With 4 widgets and 3 units the last widget is hidden; with 5
  // units the last one is left out, which is among the least rare thanks to the order of UnitsOf.
  for (std::size_t i = 0; i < _units.size(); ++i) {
    SetVisible(_units[i], i < units.size());
    if (i < units.size()) _units[i]->Show(units[i], isLeagueReached);
  }
}

void UIUnitsGroup::Visit(Fields& fields) {
  fields("_nation", _nation);
  fields("_units", _units);
}

// The league is an index into the configured leagues and must be within range, as it isn't checked
// here.
void UILeagueInfoItem::Show(int league, int rating) {
  const auto config = MetaServer::Config();
  const auto& leagueConfig = *config->leagues[static_cast<std::size_t>(league)];
  // Being reached and being current are separate: with a rating of 1200, leagues at 500 and 1000
  // points are both reached and shown at full alpha, while the current-league graphics go by
  // GetLeagueIndex alone.
  const bool isReached = rating >= leagueConfig.points;
  _leagueId = leagueConfig.id;
  _canvasGroup->SetAlpha(isReached ? 1 : _alphaLocked);
  _currentLeagueGraphics->SetActive(config->GetLeagueIndex(rating) == league);
  // A league that starts at 0 points takes nothing to enter, so its value is hidden.
  SetVisible(_valueGroup, leagueConfig.points > 0);
  SetText(_valueLabel, leagueConfig.points);
  if (auto* const look = VisualConfigProvider::LeagueResourcesConfig().TryGet(_leagueId)) {
    _nameText->SetText(Translate(look->NameLoc));
    _iconImage->SetSprite(look->LoadIcon());
  }
  const auto& nations = config->common.OrEmpty().nationsEnabled;
  // Groups and nations are matched by position. Groups without a nation are hidden, and nations
  // beyond the last group aren't shown.
  for (std::size_t i = 0; i < _unitsGroups.size(); ++i) {
    SetVisible(_unitsGroups[i], i < nations.size());
    if (i < nations.size()) _unitsGroups[i]->Show(nations[i], _leagueId, isReached);
  }
}

void UILeagueInfoItem::Explain() {
  TooltipExtensions::Show<LeagueInfoTooltip>(LeagueInfoTooltipValues{_leagueId}, _header->GetTransform()->Position());
}

void UILeagueInfoItem::Visit(Fields& fields) {
  fields("_canvasGroup", _canvasGroup, ".");
  fields("_currentLeagueGraphics", _currentLeagueGraphics);
  fields("_frameGlow", _frameGlow);
  fields("_header", _header);
  fields("_iconImage", _iconImage);
  fields("_nameText", _nameText);
  fields("_valueGroup", _valueGroup);
  fields("_valueLabel", _valueLabel, "_valueGroup/");
  fields("_unitsGroups", _unitsGroups);
  fields("_alphaLocked", _alphaLocked);
}

void UILeagueInfoPanel::OnWake() {
  _leagues.Connect(_infiniteScroll, _itemPool, [this](int index, UILeagueInfoItem& item) {
    item.Show(index, MetaServer::Profile()->RatingTotalCurrent());
    item.Highlight(index == _highlighted);
  });
  _scrollEventTrigger->onBeginDrag.Subscribe(this, &UILeagueInfoPanel::OnScrollBeginDrag);
  // A hidden page ignores the change, since showing it reads the profile anyway. With an unchanged
  // number of leagues the rows are just refreshed and the highlight stays; if there were 12 and
  // now are 14, Show starts over at the player's own league without a highlight.
  _onProfile = FollowProfile(this, [this] {
    if (!IsActiveAndEnabled()) return;
    // A login may bring another configuration.
    std::ssize(MetaServer::Config()->leagues) == _leagueCount ? _leagues.Refresh() : Show();
  });
}

void UILeagueInfoPanel::Show(const TabParameters& parameters) {
  // The pointer form of any_cast gives null for a value of another type instead of throwing, so a
  // wrong parameter ends in the log line below and leaves the list as it was.
  const auto* const id = parameters.empty() ? nullptr : std::any_cast<std::string>(&parameters.front());
  if (!id || id->empty()) return s_log.Error("Couldn't parse League.Id!");
  const auto& leagues = MetaServer::Config()->leagues;
  const auto league = std::ranges::find_if(leagues, [id](const auto& each) { return each->id == *id; });
  // An unknown id becomes -1, which opens the player's own league with no highlight.
  ShowLeague(league == leagues.end() ? -1 : static_cast<int>(league - leagues.begin()));
}

void UILeagueInfoPanel::ShowLeague(int highlighted) {
  const auto config = MetaServer::Config();
  // Set before the list is shown, because the row callback from OnWake compares each index with
  // it.
  _highlighted = highlighted;
  _leagueCount = static_cast<int>(config->leagues.size());
  // A negative index, meaning no league for this rating, falls back to the first one.
  const int own = std::max(config->GetLeagueIndex(MetaServer::Profile()->RatingTotalCurrent()), 0);
  _leagues.Show(_leagueCount, highlighted < 0 ? own : highlighted);
}

void UILeagueInfoPanel::OnScrollBeginDrag(PointerEvent& /*event*/) {
  // Both steps are needed: the field keeps rows bound later from lighting up, and the loop turns
  // off the ones already in use.
  _highlighted = -1;
  _leagues.ForEach([](int /*index*/, UILeagueInfoItem& item) { item.Highlight(false); });
}

void UILeagueInfoPanel::Visit(Fields& fields) {
  fields("_infiniteScroll", _infiniteScroll);
  fields("_scrollEventTrigger", _scrollEventTrigger);
  fields("_itemPool", _itemPool);
}

}  // namespace game::growth_funds
