/*
 * Works out what each mastery level adds to a unit and shows it as a table.
 * MasteryProgressionState hands its payload to CreateModel, which loads the portrait and base
 * values and has GetMasteryProgression turn the card's config into rows. The window then takes a
 * pooled item for each row, and the item fills two parameter views. That fixed pair shapes the
 * data too: rows are cut or padded to two gains.
 */
#include "features/mastery/mastery_progression.h"

#include <algorithm>
#include <map>

#include "battle/views/game_appearance.h"
#include "framework/logging/log_manager.h"
#include "meta/figures/card_figures.h"
#include "meta/server/meta_server.h"
#include "platform/localisation/localisation.h"
#include "platform/scene/component_classes.h"
#include "protomodel/config/config.h"
#include "ui/items/unit_stats.h"
#include "ui/states/overlay_state.h"
#include "ui/visual/unit_parameters.h"
#include "ui/visual/visual_config.h"
#include "ui/widgets/show_when_loaded.h"
#include "ui/windows/register_screen.h"

namespace game::mastery {
namespace {

using protomodel::mastery::UnitMasteryLevelParameterBonusesConfig;
using protomodel::mastery::UnitParameterBonusConfig;

const LoggerOf<class MasteryProgressionParametersMapFiller> s_log;

// Matches the two parameter views of MasteryProgressionItemView, which reads the gains by index
// without a check. A change here needs one there too.
constexpr std::size_t kGainsInRow = 2;

// What the level has gained since the last row that names the parameter.
MasteryGain GainOf(UnitParameter type, const CombatValues& base, const CombatValues& mastered,
                   const std::vector<MasteryLevelGains>& earlier) {
  // Take a value of 100 that is 110 at level 1 and 125 at level 2. The first row reads 100 and 10
  // more; the second starts from 110 with 15 more, where measuring from the base would count the
  // first gain twice.
  const auto value = UnitStatsUtils::GetValue(base, type);
  const auto total = UnitStatsUtils::GetValue(mastered, type);
  // The newest row comes first, and rows that don't name the parameter are skipped, so a gain at
  // level 3 can follow on from level 1.
  for (auto row = earlier.rbegin(); row != earlier.rend(); ++row) {
    const auto before = std::ranges::find(row->Gains, type, &MasteryGain::Type);
    if (before == row->Gains.end()) continue;
    // A reached value of 0 or less is no starting point: the search ends there and the gain is
    // measured from the base.
    if (const auto reached = before->BaseValue + before->Increment; reached > 0)
      return {type, reached, total - reached};
    break;
  }
  return {type, value, total - value};
}

bool Improves(std::int32_t type, const UnitParameterBonusConfig& bonus,
              const UnitMasteryLevelParameterBonusesConfig* previous) {
  // Level 1 has nothing to compare with, so its bonuses all count. Later, a bonus at 2 that was at
  // 2 in the level below is left out, and one raised to 3 is listed.
  if (!previous) return true;
  const auto& before = previous->bonusByParameterType.Get(type);
  return !before || before->currentMasteryLevel < bonus.currentMasteryLevel;
}

}  // namespace

std::vector<MasteryLevelGains> GetMasteryProgression(const CombatValues& base, const CardConfig& card) {
  // Ordered by level whatever the order in the config, since a row builds on those before it. The
  // bonuses are pointed to, not copied, so the card must stay alive during the call.
  std::map<int, const UnitMasteryLevelParameterBonusesConfig*> levels;
  for (const auto& [level, bonuses] : card.unitParameters.OrEmpty().bonusesByMasteryLevel)
    levels[level] = &bonuses.OrEmpty();
  std::vector<MasteryLevelGains> rows;
  for (const auto& [level, bonuses] : levels) {
    if (level == 0) continue;
    const auto previous = levels.find(level - 1);
    // The rows before the gap are kept: levels 1, 2 and 4 give rows for 1 and 2. Level 1 is
    // exempt, as it is compared with nothing.
    if (level > 1 && previous == levels.end()) {
      s_log.Error("Mastery config is misconfigured for [{0}]. No previous level for level [{1}]", card.id, level);
      break;
    }
    MasteryLevelGains row{.Level = level};
    // The unit's whole values at this level, not a step from the one below; GainOf works out the
    // step.
    const auto mastered = CardFigures::WithMastery(base, card, level);
    for (const auto& [type, bonus] : bonuses->bonusByParameterType)
      if (Improves(type, *bonus, level > 1 ? previous->second : nullptr))
        row.Gains.push_back(GainOf(static_cast<UnitParameter>(type), base, mastered, rows));
    if (row.Gains.size() != kGainsInRow)
      s_log.Error(row.Gains.size() > kGainsInRow
                      ? "Bonuses count more than 2 is unsupported for mastery progression. Take first 2"
                      : "Bonuses count less than 2 is unsupported for mastery progression");
    // Of three gains the last found is dropped, and a single one gets a default gain beside it. A
    // dropped gain is missing from rows, so the next row with that parameter counts from an
    // earlier one or from the base.
    row.Gains.resize(kGainsInRow);
    rows.push_back(std::move(row));
  }
  return rows;
}

namespace {

class MasteryProgressionParameterView final : public Component {
 public:
  void Initialize(const MasteryGain& gain) {
    auto* const look = VisualConfigProvider::UnitParameterVisualConfig().TryGetConfig(gain.Type);
    // Set both ways, because a view in a pooled item that was hidden for one gain must show again
    // for the next.
    GetGameObject()->SetActive(look != nullptr);
    if (!look) return s_log.Error("Unable to find parameter visual [{0}]", gain.Type);
    _nameText->SetText(Translate(look->nameLocKey));
    _currentParameterText->SetText(FormatUnitParameter(gain.Type, gain.BaseValue));
    _parameterIncrementationText->SetText((gain.Increment > 0 ? "+" : "") +
                                          FormatUnitParameter(gain.Type, gain.Increment));
    // The icon arrives later; the texts don't wait for it.
    ShowWhenLoaded(_icon, look->icon.LoadAsync()).Forget();
  }

  void Visit(Fields& fields) override {
    fields("_icon", _icon);
    fields("_nameText", _nameText);
    fields("_currentParameterText", _currentParameterText);
    fields("_parameterIncrementationText", _parameterIncrementationText);
  }

 private:
  Ref<Image> _icon;
  Ref<Label> _nameText;
  Ref<Label> _currentParameterText;
  Ref<Label> _parameterIncrementationText;
};

class MasteryProgressionItemView final : public Component {
 public:
  void Initialize(const MasteryLevelGains& row, bool isCurrent) {
    _levelText->SetText(std::to_string(row.Level));
    _parameter1->Initialize(row.Gains[0]);
    _parameter2->Initialize(row.Gains[1]);
    // Both cases set a colour, since the item may come from the pool with that of another row.
    _bg->SetColor(isCurrent ? views::GameAppearance::CurrentMasteryLevelBackColor()
                            : views::GameAppearance::DefaultMasteryLevelBackColor());
  }

  void Visit(Fields& fields) override {
    fields("_levelText", _levelText);
    fields("_parameter1", _parameter1);
    fields("_parameter2", _parameter2);
    fields("_bg", _bg, ".");
  }

 private:
  Ref<Label> _levelText;
  Ref<MasteryProgressionParameterView> _parameter1;
  Ref<MasteryProgressionParameterView> _parameter2;
  Ref<Graphic> _bg;
};

class MasteryProgressionItemViewPool final : public BaseLocalPool<MasteryProgressionItemView> {};

struct MasteryProgressionViewModel {
  std::string CardCallsign;
  Ref<Sprite> CardIcon;
  std::vector<MasteryLevelGains> Rows;
  // At 0 no row is marked as current, for the table leaves level 0 out.
  int CardMasteryLevel = 0;
};

class IMasteryProgressionView : public Implements<IUISystem> {
 public:
  virtual void Initialize(const MasteryProgressionViewModel& model) = 0;
};

class MasteryProgressionView final : public RawLightUIWindow<MasteryProgressionView>,
                                     public Implements<IMasteryProgressionView> {
 public:
  void Initialize(const MasteryProgressionViewModel& model) override {
    _cardIcon->SetSprite(model.CardIcon);
    _cardCallsignText->SetText(model.CardCallsign);
    _descriptionText->SetText(TranslateWith("UnitInfoScreen/MASTERY_PROGRESSION_DESCRIPTION", model.CardCallsign));
    // The items of an earlier call go back to the pool before new ones are taken from it.
    _itemPool->ReleaseMany(_items);
    for (const auto& row : model.Rows) {
      _items.push_back(_itemPool->GetOrCreate(_itemViewContainer));
      _items.back()->Initialize(row, row.Level == model.CardMasteryLevel);
    }
  }

  void Visit(Fields& fields) override {
    UIWindow::Visit(fields);
    fields("_itemPool", _itemPool);
    fields("_itemViewContainer", _itemViewContainer);
    fields("_descriptionText", _descriptionText);
    fields("_cardCallsignText", _cardCallsignText);
    fields("_cardIcon", _cardIcon);
  }

 private:
  Ref<MasteryProgressionItemViewPool> _itemPool;
  Ref<Transform> _itemViewContainer;
  Ref<Label> _descriptionText;
  Ref<Label> _cardCallsignText;
  Ref<Image> _cardIcon;
  std::vector<Ref<MasteryProgressionItemView>> _items;
};

// Without the unit's look or data the table is empty.
Task<MasteryProgressionViewModel> CreateModel(MasteryProgressionStatePayload payload) {
  auto* const look = VisualConfigProvider::SquadResourcesConfig().TryGetResource(payload.CardId);
  if (!look) {
    s_log.Error("Unable to find squad resource for card [{0}]", payload.CardId);
    co_return {};
  }
  MasteryProgressionViewModel model{.CardCallsign = Translate(look->shieldNameLocKey),
                                    .CardIcon = co_await look->LoadSquadPortrait(),
                                    .CardMasteryLevel = payload.CardMasteryLevel};
  const auto base = co_await UnitStatsUtils::GetBaseParameters(payload.CardId);
  // Looked up last, so a card without config still shows its name and portrait above an empty
  // table, while one without a look gets a blank model.
  if (const auto& card = MetaServer::Config()->cards.Get(payload.CardId))
    model.Rows = GetMasteryProgression(base, *card);
  else
    s_log.Error("Unable to find card config for id [{0}]", payload.CardId);
  co_return model;
}

class MasteryProgressionState final : public OverlayState<IMasteryProgressionView, IMasteryProgressionState> {
 public:
  using OverlayState::OverlayState;

 private:
  Task<> Prepare(MasteryProgressionStatePayload payload) override {
    // The window is filled in one go, once the portrait and the figures are there.
    Window->Initialize(co_await CreateModel(std::move(payload)));
  }
};

}  // namespace

void RegisterMasteryProgression(ContainerBuilder& builder) {
  ComponentClasses::Register<MasteryProgressionItemView, MasteryProgressionItemViewPool,
                             MasteryProgressionParameterView>();
  RegisterScreen<MasteryProgressionState, MasteryProgressionView, IMasteryProgressionView>(builder);
}

}  // namespace game::mastery
