// A unit's figures, its mastery and the button that raises it.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "features/mastery/parameter_rows.h"
#include "features/mastery/upgrade_buttons.h"
#include "ui/items/card_parts.h"
#include "ui/widgets/labeled_bars.h"

namespace game::mastery {

class UIUnitMastery final : public Component {
 public:
  using GoToProgression = std::function<Task<>(Card)>;

  void Construct(GoToProgression goToMasteryProgressionState, MasteryUpgradeButtonsModel model);
  void Init(Card card);  // The card may be ahead of the profile's.
  // The initial one reads the unit's battle data, and is due for every other card.
  void UpdateView(bool isInitial);
  void UpdateMasteryUpgradeButton(MasteryUpgradeButtonsModel model);
  void ShowMasteryButtonArrow() { _masteryTutorialArrow->SetActive(true); }
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnDisable() override { _masteryTutorialArrow->SetActive(false); }

 private:
  Task<> Update(bool isInitial, CancellationToken update);
  void ShowParameters(const CombatValues& base, bool isInitial);
  void MakeRows();
  Task<> OnInfoClick();
  void OnMasteryLevelChanged(const MasteryLevelChangedEvent& event);

  Ref<UIButton> _infoButton;
  std::vector<Ref<UIUnitInfoBasicParameter>> _basicParameters;
  Ref<UnitCardMasteryWidget> _masteryWidget;
  Ref<MasteryUpgradeButtonsView> _masteryUpgradeButtonsView;
  Ref<UIUnitInfoMasteryParameterPool> _masteryParametersPool;
  Ref<Transform> _masteryParameters;  // where the rows stand
  Ref<Label> _masteryLvlText;
  std::string _masteryLvlTextTerm;
  Ref<GameObject> _masteryTutorialArrow;

  GoToProgression _goToMasteryProgressionState;
  MasteryUpgradeButtonsModel _buttonsModel;
  Card _card;
  Task<CombatValues> _baseParameters;
  LatestLoad _updates;
  CancellationToken _update;
  std::vector<Ref<UIUnitInfoMasteryParameter>> _rows;
};

// How many of the points for the next level the player has.
class UIMasteryPointsCounter final : public Component {
 public:
  void Init(std::string unitId);
  void Visit(Fields& fields) override { fields("_counter", _counter, "."); }

 protected:
  void OnWake() override;

 private:
  void Refresh();

  Ref<UILabeledBar> _counter;
  std::string _unitId;
  Subscription _profileChanges;
};

}  // namespace game::mastery
