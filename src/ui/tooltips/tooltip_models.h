// Models of all families of tooltips but that of skills, whose model fills itself. The usual ones are opened by
// ui/items/tooltip_extensions.h.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "platform/core/date_time.h"
#include "platform/graphics/sprite.h"
#include "platform/ui/layout.h"
#include "protomodel/mastery/mastery.proto.h"
#include "simulation/buffs/effect.h"
#include "ui/tooltips/tooltips.h"

namespace protomodel::match {
struct MatchUnitStatistics;
}

namespace game {

// A model is its values, which Reset gives their defaults again.
template <class Values>
struct TooltipModel final : Implements<ITooltipModel>, Values {
  Type ModelType() const override { return Type::Of<TooltipModel>(); }
  void Reset() override { static_cast<Values&>(*this) = {}; }
};

// In all of them an absent colour, width or alignment is the one that the view has by itself.

struct SimpleTooltipValues {
  std::string title;
  std::string description;
  std::optional<double> chance;  // in percent
  std::string requireText;
  std::string warnText;
  std::optional<Color> titleColor;
  std::optional<float> containerWidth;
  std::function<void()> itemsPreviewCallback;  // for a button that leads to details
};
using SimpleTooltipModel = TooltipModel<SimpleTooltipValues>;
class SimpleTooltip;

struct OneLineFlexibleTooltipValues {
  std::string text;
  std::optional<Color> textColor;
  std::optional<float> maxContainerWidth;
  std::optional<HorizontalAlignment> textAlignmentOptions;
};
using OneLineFlexibleTooltipModel = TooltipModel<OneLineFlexibleTooltipValues>;
class OneLineFlexibleTooltip;

struct BattlePassTooltipValues {
  std::string title;
  std::string description;
  bool needBattlePass = false;
  std::optional<Color> titleColor;
  std::optional<float> containerWidth;
  std::function<void()> itemsPreviewCallback;
};
using BattlePassTooltipModel = TooltipModel<BattlePassTooltipValues>;
class BattlePassTooltip;

struct LeagueInfoTooltipValues {
  std::string LeagueId;
};
using LeagueInfoTooltipModel = TooltipModel<LeagueInfoTooltipValues>;
class LeagueInfoTooltip;

// The tickets for ranked matches are read from the profile.
struct RankedMatchTooltipValues {};
using RankedMatchTooltipModel = TooltipModel<RankedMatchTooltipValues>;
class RankedMatchTooltip;

struct UnitLevelTooltipValues {
  int Level = 0;
  int MaxLevel = 0;
};
using UnitLevelTooltipModel = TooltipModel<UnitLevelTooltipValues>;
class UnitLevelTooltip;

// A rarity's name in its colour.
struct RarityModel {
  game::Color Color;
  std::string Name;
};

// Its texts are translated already.
struct UnitSkillTooltipValues {
  std::string Name;
  std::string Description;
  int Level = 0;
  game::RarityModel RarityModel;
};
using UnitSkillTooltipModel = TooltipModel<UnitSkillTooltipValues>;
class UnitSkillTooltip;

struct MasteryParameterTooltipValues {
  protomodel::mastery::UnitParameter type{};
  double currentValue = 0;
  double nextValue = 0;
  int level = 0;
  int nextMasteryUpgrade = 0;
};
using MasteryParameterTooltipModel = TooltipModel<MasteryParameterTooltipValues>;
class MasteryParameterTooltipPresenter;

struct CardStatisticsTooltipValues {
  std::shared_ptr<const protomodel::match::MatchUnitStatistics> cardStatistics;
  bool isMVP = false;
};
using CardStatisticsTooltipModel = TooltipModel<CardStatisticsTooltipValues>;
class CardStatisticsTooltip;

struct CardTooltipValues {
  std::string id;
  int level = 0;
  int sublevel = 0;
  int masteryLevel = 0;
  std::optional<double> chance;
  bool showNotFound = false;        // marks a card that isn't in the collection
  bool showLimitationHint = false;  // says where a limited card can be won
};
using CardTooltipModel = TooltipModel<CardTooltipValues>;
class CardTooltip;

struct TierTooltipValues {
  int Tier = 0;
  int SupplyIncome = 0;
  int SupplyIncomeIncrement = 0;
  int TeamPoints = 0;
  int TeamPointsIncrement = 0;
  int MinCost = 0;
  bool ErrorActive = false;
};
using TierTooltipModel = TooltipModel<TierTooltipValues>;
class TierTooltip;

// An effect on a squad. It lasts for a time, or else while a condition holds; both are asked for in every frame.
struct EffectModel {
  simulation::EffectType EffectType{};
  Ref<Sprite> Icon;
  std::string Title;
  std::function<TimeSpan(simulation::EffectType)> Timer;
  bool HasDuration = false;
  game::Color Color;
  std::function<bool(simulation::EffectType)> IsConditionalEffectApplied;

  bool IsActive() const {
    return HasDuration ? Timer(EffectType) != TimeSpan() : IsConditionalEffectApplied(EffectType);
  }
};

struct UnitBuffsTooltipValues {
  std::vector<EffectModel> EffectModels;
};
using UnitBuffsTooltipModel = TooltipModel<UnitBuffsTooltipValues>;
class UnitBuffsTooltip;

}  // namespace game
