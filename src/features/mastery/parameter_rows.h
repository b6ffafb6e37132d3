// The lines of a unit's figures on its screen: what it has, and what the next step adds.
#pragma once

#include <string>

#include "framework/pools/local_pool.h"
#include "platform/animation/tween.h"
#include "platform/ui/image.h"
#include "platform/ui/label.h"
#include "protomodel/cards/card.proto.h"
#include "protomodel/cards/combat_parameters.h"
#include "protomodel/mastery/mastery.proto.h"
#include "ui/widgets/button.h"
#include "ui/widgets/number_views.h"

namespace game::mastery {

using protomodel::cards::CardConfig;
using protomodel::cards::CombatValues;
using protomodel::mastery::UnitParameter;

// A parameter that mastery improves at some levels.
struct MasteredParameter {
  double current = 0;
  double next = 0;           // at the next mastery level that improves it; as now when none does
  int parameterLevel = 0;    // how often it has been improved
  int nextMasteryLevel = 0;  // 0 when none improves it any more

  static MasteredParameter Of(const CombatValues& base, UnitParameter type, const CardConfig& card, int masteryLevel);
};

// Damage or health, which the card's own levels raise.
class UIUnitInfoBasicParameter final : public Component {
 public:
  // Without `next` nothing is said about the next level.
  void UpdateView(bool isInitial, const CombatValues& current, const CombatValues* next);
  void Visit(Fields& fields) override;

 private:
  enum class BasicParameterType : std::uint8_t { Damage, Health };

  BasicParameterType _type = BasicParameterType::Damage;
  Ref<AnimatedRaisingParameterView> _animatedProgress;
};

class UIUnitInfoMasteryParameter final : public Component {
 public:
  void SetType(UnitParameter type);
  void UpdateView(const CombatValues& base, int cardMasteryLevel, const CardConfig& card);
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  void ShowIcon();
  void ShowValue(bool isAnimated);
  void ShowTooltip();

  Ref<Image> _icon;
  Ref<Graphic> _bg;
  Color _defaultColor;
  Color _nextLevelColor;
  Ref<Label> _text;
  Color _normalColor;
  Color _incrementColor;
  float _duration = 0.15f;  // seconds
  UnitParameter _type{};
  Ref<UIButton> _tooltipButton;
  Ref<GameObject> _newFlag;
  Ref<Label> _incValueText;
  Ref<Label> _masteryNameText;

  std::string _cardId;
  MasteredParameter _value;
  float _shownValue = 0;
  Tween _count;
};

class UIUnitInfoMasteryParameterPool final : public BaseLocalPool<UIUnitInfoMasteryParameter> {};

}  // namespace game::mastery
