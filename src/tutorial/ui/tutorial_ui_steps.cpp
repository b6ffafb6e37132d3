/*
 * Lets the pieces of a tutorial step appear and vanish together. Each piece wakes hidden and joins
 * a manager that groups pieces by step name; changing the step hides the old group, shows the new
 * one and calls the methods bound to each piece. A piece that wakes late still appears if its step
 * is current.
 */
#include "tutorial/ui/tutorial_ui_steps.h"

#include "platform/assets/asset_types.h"
#include "platform/localisation/localisation.h"
#include "platform/scene/component_classes.h"

namespace game::tutorial {

UITutorialManager& UITutorialManager::Get() {
  static UITutorialManager manager;
  return manager;
}

void UITutorialManager::ChangeStep(const std::string& step) {
  if (!_currentStep.empty()) SetShown(_currentStep, false);
  _currentStep = step;
  SetShown(step, true);
}

void UITutorialManager::HideAllElementsAndClearCurrentStep() {
  // Cleared before the hiding, so that a piece registering meanwhile stays hidden.
  _currentStep.clear();
  for (const auto& [step, pieces] : std::map(_steps)) SetShown(step, false);
}

void UITutorialManager::RegisterElement(UITutorialStep& piece) {
  const auto& step = piece.TutorialStep();
  if (_steps[step].insert(&piece).second && !step.empty() && step == _currentStep) piece.SetShown(true);
}

void UITutorialManager::UnregisterElement(UITutorialStep& piece) { _steps[piece.TutorialStep()].erase(&piece); }

void UITutorialManager::SetShown(const std::string& step, bool isShown) {
  // Goes over a copy, because a bound method or an object that wakes can register or unregister
  // pieces of this very step.
  for (const auto& piece : std::set(_steps[step]))
    if (piece) piece->SetShown(isShown);
}

void UITutorialStep::OnWake() {
  // Hidden directly, so the hidden methods don't run. Registering must follow: the other way
  // round, a piece of the current step would be shown and then hidden again.
  GetGameObject()->SetActive(false);
  UITutorialManager::Get().RegisterElement(*this);
}

void UITutorialStep::OnDestroy() { UITutorialManager::Get().UnregisterElement(*this); }

void UITutorialStep::SetShown(bool isShown) {
  _isShown = isShown;
  GetGameObject()->SetActive(isShown);
  for (const auto& method : isShown ? _tutorialStepShown : _tutorialStepHidden) method.Call();
}

void UITutorialStep::Visit(Fields& fields) {
  fields("_tutorialStep", _tutorialStep);
  fields("TutorialStepShown", _tutorialStepShown);
  fields("TutorialStepHidden", _tutorialStepHidden);
}

void UIElementsList::Visit(Fields& fields) { fields("Elements", Elements); }

std::string GetValueSafe(const std::string& term) {
  if (term.empty()) return "SETUP_TERM";
  const auto text = Translate(term);
  return text.empty() ? term : text;
}

std::string GetLocalizationWithCheck(const std::string& term) {
  if (term.empty()) return "<!Term wasn't set!>";
  const auto text = Translate(term);
  return text.empty() ? "<" + term + ">" : text;
}

void RegisterTutorialSteps() {
  ComponentClasses::Register<UITutorialStep>();
  AssetTypes::Register<UIElementsList>();
}

}  // namespace game::tutorial
