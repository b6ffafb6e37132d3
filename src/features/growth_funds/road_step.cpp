/*
 * Draws one step of a road from a RoadStepModel and passes the player's clicks back to the actions
 * in it. Show replaces the model and then sets every part of the view, because the same step may
 * have shown another one before. Clicks are connected once, on waking, and read the model that is
 * current at that moment. The step itself knows neither the road nor the fund it belongs to.
 */
#include "features/growth_funds/road_step.h"

#include <algorithm>

#include "framework/logging/log_manager.h"
#include "framework/scene/view_extensions.h"
#include "meta/items/item.h"
#include "meta/server/meta_server.h"
#include "platform/localisation/localisation.h"
#include "protomodel/config/config.h"
#include "protomodel/maps/map.proto.h"
#include "protomodel/player/inventory/items.proto.h"
#include "ui/visual/visual_config.h"

namespace game::growth_funds {
namespace {

const LoggerOf<RoadStep> s_log;

// Big are maps, and lists of the independent type. An id without a list configuration is read as
// an empty one.
bool IsBig(const Item& item) {
  if (item.As<MapItem>()) return true;
  using protomodel::player::inventory::ItemListConfig;
  return item.As<ListItem>() &&
         MetaServer::Config()->itemsLists.Get(item.Id).OrEmpty().type == ItemListConfig::ItemListType::Independent;
}

void Fill(Ref<RewardSlot> slot, const RoadStepModel::Reward& reward, std::size_t index, bool isUsed) {
  // Null if the slot isn't used in this layout or there are fewer items than slots. It is set all
  // the same, which removes the item of an earlier model.
  const auto item = isUsed && index < reward.items.size() ? reward.items[index] : nullptr;
  slot->SetItem(item);
  if (item) slot->SetState(reward.state);
}

}  // namespace

void RoadStep::Visit(Fields& fields) {
  fields("_basicSlot", _basicSlot);
  fields("_smallBasicSlots", _smallBasicSlots);
  fields("_bigBasicSlot", _bigBasicSlot);
  fields("_flag1X1", _flag1X1, "_bigBasicSlot/");
  fields("_flag2X2", _flag2X2, "_bigBasicSlot/");
  fields("_premiumSlot", _premiumSlot);
  fields("_smallPremiumSlots", _smallPremiumSlots);
  fields("_indexItem", _indexItem);
  fields("_farthestLeft", _farthestLeft);
  fields("_farthestRight", _farthestRight);
  fields("_sliderLeft", _sliderLeft);
  fields("_sliderRight", _sliderRight);
  fields("_thumb", _thumb);
  fields("_thumbText", _thumbText, "_thumb/");
  fields("_leagueSign", _leagueSign);
  fields("_leagueIcon", _leagueIcon, "_leagueSign/");
  fields("_leagueName", _leagueName, "_leagueSign/");
  fields("_unlockedUnitsWidget", _unlockedUnitsWidget);
}

void RoadStep::OnWake() {
  // Every basic slot takes the whole basic reward, whichever of its items was clicked, and
  // likewise the premium ones.
  for (const auto& slot : {_basicSlot, _bigBasicSlot}) slot->TakeClicked.Subscribe(this, &RoadStep::TakeBasic);
  _premiumSlot->TakeClicked.Subscribe(this, &RoadStep::TakePremium);
  for (const auto& slot : _smallBasicSlots) slot->TakeClicked.Subscribe(this, &RoadStep::TakeBasic);
  for (const auto& slot : _smallPremiumSlots) slot->TakeClicked.Subscribe(this, &RoadStep::TakePremium);
  _leagueSign->Clicked.Subscribe(this, &RoadStep::OpenLeague);
}

void RoadStep::Show(RoadStepModel model) {
  // Stored first, as all the methods below read it from the field.
  _model = std::move(model);
  ShowBasicRewards();
  ShowMapMode();
  ShowPremiumRewards();
  _indexItem->Initialize(_model.number);
  _indexItem->SetState(_model.isReached);
  // Each step draws only the half lines next to it. A part of 0.75 before it fills the left half
  // to 0.5, and 0.3 gives -0.4, which becomes 0. Behind it 0.25 fills the right half to 0.5, and
  // 0.8 gives 1.6, which becomes 1.
  const auto fill = [](Ref<Image> left, Ref<Image> right, const RoadStepModel::Way& way) {
    left->SetFillAmount(std::clamp(SecondHalf(way.before), 0.f, 1.f));
    right->SetFillAmount(std::clamp(FirstHalf(way.behind), 0.f, 1.f));
  };
  fill(_sliderLeft, _sliderRight, _model.now);
  fill(_farthestLeft, _farthestRight, _model.farthest);
  _thumb->SetActive(_model.progress.has_value());
  SetText(_thumbText, _model.progress.value_or(0));
  ShowLeague();
  _unlockedUnitsWidget->Show(_model.unlocksUnitsOf, _model.areUnitsLocked);
}

void RoadStep::ShowBasicRewards() {
  const auto& reward = _model.basic;
  // Exactly one layout gets items. No reward at all counts as not single, so the small slots are
  // emptied too.
  const bool isSingle = reward.items.size() == 1;
  const bool isBig = isSingle && IsBig(*reward.items.front());
  Fill(_basicSlot, reward, 0, isSingle && !isBig);
  Fill(_bigBasicSlot, reward, 0, isBig);
  // Items beyond the number of small slots aren't shown.
  for (std::size_t i = 0; i < _smallBasicSlots.size(); ++i) Fill(_smallBasicSlots[i], reward, i, !isSingle);
}

void RoadStep::ShowPremiumRewards() {
  const auto& reward = _model.premium;
  const bool isSingle = reward.items.size() == 1;
  Fill(_premiumSlot, reward, 0, isSingle);
  for (std::size_t i = 0; i < _smallPremiumSlots.size(); ++i) Fill(_smallPremiumSlots[i], reward, i, !isSingle);
}

void RoadStep::ShowMapMode() {
  using protomodel::requests::BattleMode;
  // Only the first item is looked at. Without a map, or without its configuration, both flags are
  // hidden.
  const auto* const map = _model.basic.items.empty() ? nullptr : _model.basic.items.front()->As<MapItem>();
  const auto config = MetaServer::Config();
  const auto* const mapConfig = map ? config->maps.Find(map->Id) : nullptr;
  if (map && !mapConfig) s_log.Error("Cannot find map config for id {0}", map->Id);
  SetVisible(_flag1X1, mapConfig && (*mapConfig)->battleMode == BattleMode::PvpMode1X1);
  SetVisible(_flag2X2, mapConfig && (*mapConfig)->battleMode == BattleMode::PvpMode2X2);
}

void RoadStep::ShowLeague() {
  SetVisible(_leagueSign, !_model.leagueId.empty());
  auto* const look =
      _model.leagueId.empty() ? nullptr : VisualConfigProvider::LeagueResourcesConfig().TryGet(_model.leagueId);
  // The sign is already visible here if the step has a league, but without a look its name and
  // icon stay unchanged.
  if (!look) return;
  _leagueName->SetText(Translate(look->NameLoc));
  _leagueIcon->SetSprite(look->LoadIcon());
}

void RoadStep::OpenLeague() {
  if (_model.onLeagueClicked) _model.onLeagueClicked();
}

// The step may show something else before the answer is there.
Task<> RoadStep::Take(RoadStepModel::Reward reward) {
  // Works on its own copy of the reward, so the action outlives a new model. Steps without an
  // action ignore the click.
  if (reward.onTake) co_await reward.onTake();
}

}  // namespace game::growth_funds
