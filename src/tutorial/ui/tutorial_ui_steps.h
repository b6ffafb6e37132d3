// Pieces of screens that are there only during one step of a tutorial.
#pragma once

#include <map>
#include <set>
#include <string>
#include <vector>

#include "framework/ui/ui_element_id.h"
#include "platform/animation/animator.h"
#include "platform/scene/game_object.h"

namespace game::tutorial {

class UITutorialStep;

// Steps are known by their names.
class UITutorialManager {
 public:
  static UITutorialManager& Get();

  void ChangeStep(const std::string& step);
  void HideAllElementsAndClearCurrentStep();
  void RegisterElement(UITutorialStep& piece);
  void UnregisterElement(UITutorialStep& piece);

 private:
  void SetShown(const std::string& step, bool isShown);

  std::map<std::string, std::set<Ref<UITutorialStep>>> _steps;
  std::string _currentStep;
};

class UITutorialStep final : public Component {
 public:
  const std::string& TutorialStep() const { return _tutorialStep; }
  bool IsShown() const { return _isShown; }
  void SetShown(bool isShown);

  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnDestroy() override;

 private:
  std::string _tutorialStep;
  std::vector<BoundMethod> _tutorialStepShown;
  std::vector<BoundMethod> _tutorialStepHidden;
  bool _isShown = false;
};

// Several graphs can hide and show the same elements.
struct UIElementsList {
  std::vector<UIElementId> Elements;
  void Visit(Fields& fields);
};

// The text of a term that may be missing: the term itself, or a mark that something has to be set up.
std::string GetValueSafe(const std::string& term);
std::string GetLocalizationWithCheck(const std::string& term);

void RegisterTutorialSteps();

}  // namespace game::tutorial
