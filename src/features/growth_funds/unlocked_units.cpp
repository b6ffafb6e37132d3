/*
 * Shows the units that a league brings as a row of portraits, with a lock and a count of those
 * that don't fit. Show picks and sorts the cards at once, then ShowPortraits loads and reveals one
 * portrait after another. A new call may overtake a load that still runs, so the wait for a
 * portrait is followed by a check.
 */
#include "features/growth_funds/unlocked_units.h"

#include "framework/logging/log_manager.h"
#include "framework/scene/view_extensions.h"
#include "framework/utils/stable_sort.h"
#include "meta/rules/card_collection.h"
#include "meta/server/meta_server.h"
#include "protomodel/config/config.h"
#include "ui/visual/visual_config.h"

namespace game::growth_funds {
namespace {

const LoggerOf<UIUnlockedUnitsGroup> s_log;

}  // namespace

void UIUnlockedUnitIcon::Show(Ref<Sprite> portrait, UIRarityView::Rarity rarity) {
  _portrait->SetSprite(portrait);
  for (const auto& view : _rarityViews) view->Setup(rarity);
}

void UIUnlockedUnitIcon::Visit(Fields& fields) {
  fields("_portrait", _portrait);
  fields("_rarityViews", _rarityViews);
}

void UIUnlockedUnitsGroup::Show(const std::string& leagueId, bool isLocked) {
  std::vector<std::string> ids;
  const auto config = MetaServer::Config();
  // An empty id stands for no league and mustn't match cards that have none.
  if (!leagueId.empty())
    for (const auto& [id, card] : config->cards)
      if (card->leagueId == leagueId && CardExt::IsShown(*card, *config)) ids.push_back(id);
  SetVisible(this, !ids.empty());
  if (ids.empty()) return;
  // Negated, so the highest rarity value comes first; equals keep the order of the configuration.
  StableSortBy(ids, [&](const std::string& id) { return -static_cast<int>(config->cards.At(id)->rarity); });
  _lockImage->SetSprite(isLocked ? _lockOnSprite : _lockOffSprite);
  // Signed, as 3 cards on 5 widgets give -2 and hide the label, while 8 cards give +3.
  const int more = static_cast<int>(ids.size()) - static_cast<int>(_widgets.size());
  SetVisible(_moreLabel, more > 0);
  _moreLabel->SetText(Format("+{0}", more));
  ShowPortraits(std::move(ids)).Forget();
}

// The step may show another league before all of them are there.
Task<> UIUnlockedUnitsGroup::ShowPortraits(std::vector<std::string> cardIds) {
  const auto load = _portraits.Begin(DestroyToken());
  for (std::size_t i = 0; i < _widgets.size(); ++i) {
    SetVisible(_widgets[i], false);
    if (i >= cardIds.size()) continue;
    auto* const look = VisualConfigProvider::SquadResourcesConfig().TryGetResource(cardIds[i]);
    if (!look) {
      // A card without a look leaves its widget hidden as a gap, and the loop goes on.
      s_log.Error("{0} doesn't have {1} matching id '{2}'", "SquadResourcesConfig", "SquadResource", cardIds[i]);
      continue;
    }
    const auto portrait = co_await look->LoadSmallCirclePortrait();
    // Once this load is cancelled, the widgets are no longer its to change.
    if (load.IsCancelled()) co_return;
    _widgets[i]->Show(portrait, MetaServer::Config()->cards.Get(cardIds[i]).OrEmpty().rarity);
    SetVisible(_widgets[i], true);
  }
}

void UIUnlockedUnitsGroup::Visit(Fields& fields) {
  fields("_widgets", _widgets);
  fields("_lockImage", _lockImage);
  fields("_lockOnSprite", _lockOnSprite);
  fields("_lockOffSprite", _lockOffSprite);
  fields("_moreLabel", _moreLabel);
}

}  // namespace game::growth_funds
