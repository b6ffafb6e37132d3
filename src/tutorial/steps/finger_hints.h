// Finger hints, which point at something new, and elements that stay hidden until the player has come far enough. Need
// events decide about both, beside the step tutorial.
#pragma once

#include <memory>
#include <set>
#include <vector>

#include "framework/events/dispatcher.h"
#include "meta/needs/need_checker.h"
#include "meta/needs/need_event_sender.h"
#include "meta/server/of_player.h"
#include "platform/assets/asset_reference.h"
#include "platform/core/subscription.h"
#include "services/guidance/tutorial_step_data.h"
#include "ui/visual/hidden_ui_elements_config.h"
#include "ui/windows/ui_events.h"

namespace game {
class ContainerBuilder;
class UIObjectDecorator;
}  // namespace game

namespace game::tutorial {

struct FingerHintsConfig {
  // A finger that is shown while the first needs hold, until an event fulfils one of the second.
  struct FingerActivationData {
    std::vector<Ref<NeedAsset>> showNeedsAnd;
    std::vector<Ref<NeedAsset>> hideNeedsOr;
    Ref<TutorialUIData> uiData;
    void Visit(Fields& fields);
  };

  std::vector<Ref<NeedAsset>> activateNeedsAnd;   // for any finger
  std::vector<Ref<NeedAsset>> deactivateNeedsOr;  // end them all for this run, when a finger goes
  std::vector<FingerActivationData> data;         // the first one that can be shown is
  void Visit(Fields& fields);
};

class FingerShowController final : public Implements<INeedEventHandler> {
 public:
  static std::shared_ptr<FingerShowController> Instance();  // null before Initialize

  Task<> Initialize();
  bool IsTutorialActive() const { return _current != nullptr; }
  void ResetFinger();
  void CheckNeedEvent(simulation::NeedType type, const NeedParam* param) override;

 private:
  void TryShow();
  void TryRemove(simulation::NeedType type, const NeedParam* param);

  AssetReference<FingerHintsConfig> _reference{"Tutorial/FingerHints"};
  Ref<FingerHintsConfig> _config;
  const FingerHintsConfig::FingerActivationData* _current = nullptr;
  OfPlayer<std::set<UIElementId>> _showedElements;
  OfPlayer<bool> _tutorialCompleted;
};

class UIElementsActivityByNeedsController final : public Implements<INeedEventHandler> {
 public:
  // It listens before there is a window service.
  UIElementsActivityByNeedsController(std::shared_ptr<UIObjectDecorator> decorator,
                                      std::shared_ptr<Dispatcher<IUIControllerEvent>> uiEvents)
      : _decorator(std::move(decorator)), _uiEvents(std::move(uiEvents)) {}

  Task<> Initialize();
  void CheckNeedEvent(simulation::NeedType type, const NeedParam* param) override;

 private:
  using Element = HiddenUIElementsConfig::HideableElement;

  void CheckElements() const;
  void CheckElement(UIElementId id) const;
  static void Check(const Element& element);
  void OnWindowOpened(const game::OnWindowOpened& /*event*/) { CheckElements(); }

  const std::shared_ptr<UIObjectDecorator> _decorator;
  const std::shared_ptr<Dispatcher<IUIControllerEvent>> _uiEvents;
  AssetReference<HiddenUIElementsConfig> _reference{"Tutorial/HiddenElements"};
  Ref<HiddenUIElementsConfig> _config;
  std::set<simulation::NeedType> _usingNeeds;
  Subscription _enabled;
};

void RegisterFingerHints(ContainerBuilder& builder);

}  // namespace game::tutorial
