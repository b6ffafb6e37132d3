/*
 * Fills a unit's mastery tab and a separate counter of mastery points. The tab expects Construct
 * and Init before UpdateView(true), which starts loading the unit's base values; refreshes with
 * false await the same task again. Once the values are there, Update writes the level and the
 * button, and ShowParameters works out the current and next figures for the rows. A change of
 * mastery is copied from the profile into the held card and redrawn without a new load. The
 * counter redraws when the followed profile changes.
 */
#include "features/mastery/mastery_tab.h"

#include "framework/logging/log_manager.h"
#include "framework/scene/view_extensions.h"
#include "meta/rules/card_collection.h"
#include "meta/server/follow_profile.h"
#include "meta/server/meta_server.h"
#include "platform/localisation/localisation.h"
#include "protomodel/common/common.proto.h"
#include "protomodel/config/config.h"
#include "protomodel/player/inventory/inventory.h"
#include "protomodel/player/profile.h"
#include "ui/items/unit_stats.h"
#include "ui/visual/visual_config.h"
#include "ui/windows/ui_service.h"

namespace game::mastery {
namespace {

const LoggerOf<UIMasteryPointsCounter> s_counterLog;

struct Step {
  int level = 0;
  int subLevel = 0;
};

// The last sublevel leads to sublevel 0 of the next level. With subLevels = 4, {2, 3} gives {2, 4}
// and {2, 4} gives {3, 0}. The maximum level is tested first, so a card there gets its own step
// back and its rows show no gain.
Step NextStep(const Card& card, const CardCollection::Settings& settings) {
  if (card.level >= settings.maxLevel) return {card.level, card.subLevel};
  if (card.subLevel >= settings.subLevels) return {card.level + 1, 0};
  return {card.level, card.subLevel + 1};
}

}  // namespace

void UIUnitMastery::Visit(Fields& fields) {
  fields("_infoButton", _infoButton);
  fields("_basicParameters", _basicParameters);
  fields("_masteryWidget", _masteryWidget);
  fields("_masteryUpgradeButtonsView", _masteryUpgradeButtonsView);
  fields("_masteryParametersPool", _masteryParametersPool);
  fields("_masteryParameters", _masteryParameters);
  fields("_masteryLvlText", _masteryLvlText);
  fields("_masteryLvlTextTerm", _masteryLvlTextTerm);
  fields("_masteryTutorialArrow", _masteryTutorialArrow);
}

void UIUnitMastery::OnWake() {
  _masteryTutorialArrow->SetActive(false);
  _infoButton->ClickedAsync.Subscribe(this, &UIUnitMastery::OnInfoClick);
  UIService::Subscribe<MasteryLevelChangedEvent>(this, &UIUnitMastery::OnMasteryLevelChanged);
}

void UIUnitMastery::Construct(GoToProgression goToMasteryProgressionState, MasteryUpgradeButtonsModel model) {
  _goToMasteryProgressionState = std::move(goToMasteryProgressionState);
  _buttonsModel = std::move(model);
}

void UIUnitMastery::Init(Card card) { _card = std::move(card); }

void UIUnitMastery::UpdateMasteryUpgradeButton(MasteryUpgradeButtonsModel model) {
  _buttonsModel = std::move(model);
  _masteryUpgradeButtonsView->Init(_buttonsModel);
}

// Without a loaded or pending task nothing is drawn, so a mastery event that comes before the
// first initial call only changes the card.
void UIUnitMastery::UpdateView(bool isInitial) {
  if (isInitial) {
    _update = _updates.Begin(DestroyToken());
    _baseParameters = UnitStatsUtils::GetBaseParameters(_card.id);
  }
  if (_baseParameters) Update(isInitial, _update).Forget();
}

Task<> UIUnitMastery::Update(bool isInitial, CancellationToken update) {
  // Awaits a copy, so that the member keeps the task for later refreshes.
  const auto base = co_await Task(_baseParameters);
  // Another card may have been set during the wait, and these base values would not fit it.
  if (update.IsCancelled()) co_return;
  const auto highest = MetaServer::Config()->common.OrEmpty().maxMasteryLevel;
  _masteryLvlText->SetText(TranslateWith(_masteryLvlTextTerm, Format("{0}/{1}", _card.masteryLevel, highest)));
  _masteryWidget->SetLevel(_card.masteryLevel);
  _masteryUpgradeButtonsView->Init(_buttonsModel);
  ShowParameters(base, isInitial);
}

void UIUnitMastery::ShowParameters(const CombatValues& base, bool isInitial) {
  const auto config = MetaServer::Config();
  const auto profile = MetaServer::Profile();
  const auto card = CardCollection::GetCardConfig(_card.id, *config);
  const auto settings = CardCollection::GetCardsSettings(_card.id, *config);
  // A card that the configuration lacks leaves the rows as they were.
  if (!card || !settings) return;
  const auto& owned = profile->inventory.OrEmpty().cards.Get(_card.id);
  // Without a buff for the skin the factor is 1. It scales both steps, and so the gain too: 1000
  // and 1100 health at 1.1 become 1100 and 1210, a gain of 110.
  const auto skinFactor = config->TryGetSkinHpBuff(owned.OrEmpty().skin).value_or(1);
  const auto valuesAt = [&](const Step& step) {
    auto values = UnitStatsUtils::CalculateParameters(base, _card.id, step.level, step.subLevel, _card.masteryLevel);
    values.Health *= skinFactor;
    return values;
  };
  const auto current = valuesAt({_card.level, _card.subLevel});
  const auto next = valuesAt(NextStep(_card, *settings));
  for (const auto& row : _basicParameters) row->UpdateView(isInitial, current, owned ? &next : nullptr);
  // Has to come before the loop below, which fills the rows made here. A card that isn't owned is
  // then shown at mastery 0.
  if (isInitial) MakeRows();
  for (const auto& row : _rows) row->UpdateView(base, owned ? _card.masteryLevel : 0, *card);
}

void UIUnitMastery::MakeRows() {
  // The loop appends to _rows, so the former card's rows go back to the pool first, even when the
  // new card has no look.
  _masteryParametersPool->ReleaseMany(_rows);
  const auto* const look = VisualConfigProvider::SquadResourcesConfig().TryGetResource(_card.id);
  if (!look) return;
  for (const auto type : look->UnitInfoVisibleMasteryParameters) {
    _rows.push_back(_masteryParametersPool->GetOrCreate(_masteryParameters));
    _rows.back()->SetType(type);
  }
}

Task<> UIUnitMastery::OnInfoClick() {
  return _goToMasteryProgressionState ? _goToMasteryProgressionState(_card) : CompletedTask();
}

// The screen's card may be ahead of the profile, so only the mastery is taken from there.
void UIUnitMastery::OnMasteryLevelChanged(const MasteryLevelChangedEvent& event) {
  if (event.UnitId != _card.id) return;
  _card.masteryLevel = MetaServer::Profile()->inventory.OrEmpty().cards.Get(_card.id).OrEmpty().masteryLevel;
  UpdateView(false);
}

void UIMasteryPointsCounter::OnWake() {
  _profileChanges = FollowProfile(this, [this] { Refresh(); });
}

void UIMasteryPointsCounter::Init(std::string unitId) {
  _unitId = std::move(unitId);
  Refresh();
}

void UIMasteryPointsCounter::Refresh() {
  // The profile is followed from OnWake on, so a change can arrive before Init has named a unit.
  if (_unitId.empty()) {
    s_counterLog.Warning("_unitId is null. Probably because Init wasn't called before ProfileChangedEvent");
    return;
  }
  const auto config = MetaServer::Config();
  const auto profile = MetaServer::Profile();
  const auto& inventory = profile->inventory.OrEmpty();
  const auto next = inventory.cards.Get(_unitId).OrEmpty().masteryLevel + 1;
  const auto& level = config->masterySettings.OrEmpty().masteryConfigByMasteryLevel.Get(next);
  // The configuration has no entry beyond the last level, so a missing one means that the mastery
  // is complete.
  if (!level) {
    _counter->Set(1, 1);  // fills the bar
    _counter->Set(Translate("Common/MAX"));
    return;
  }
  // The same level can cost a different number of points for each rarity.
  const auto& price = level->masteryPriceByRarity.Get(config->cards.Get(_unitId).OrEmpty().rarity).OrEmpty();
  _counter->Set(inventory.GetMasteryPoints(_unitId), price.masteryPoints);
}

}  // namespace game::mastery
