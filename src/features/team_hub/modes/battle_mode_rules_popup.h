// Explains the battle modes, and the rules of the what-if contest that can be played now. The hub lists these too.
#pragma once

#include <string>
#include <vector>

#include "battle/launch/battle_modifiers_config.h"
#include "framework/assets/asset_references.h"
#include "framework/pools/local_pool.h"
#include "platform/assets/asset_reference.h"
#include "platform/core/cancellation.h"
#include "platform/graphics/sprite.h"
#include "platform/scene/component.h"
#include "platform/scene/game_object.h"
#include "platform/scene/ref.h"
#include "platform/tasks/task.h"
#include "platform/ui/image.h"
#include "platform/ui/label.h"
#include "platform/ui/scroll_view.h"
#include "ui/effects/popup_tween_animation.h"
#include "ui/features/controlled_features_ui_element.h"
#include "ui/windows/ui_window.h"

namespace game::team_hub {

// Show switches the object on before it animates; Hide only animates, and Deactivate follows from
// the animation's event. Whoever tests IsActive therefore still sees an open popup while it is
// closing.
class BattleModeRulesPopup final : public Component {
 public:
  Task<> Show();
  Task<> Hide() { return _animationEvents->Hide(false); }
  bool IsActive() const { return GetGameObject()->IsActive(); }
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  void Deactivate() { GetGameObject()->SetActive(false); }

  Ref<PopupTweenAnimation> _animationEvents;
  Ref<UIBackButton> _uiBackButton;
  Ref<UIBackButton> _uiBackgroundButton;
  // Refreshed at each Show, before the animation starts.
  std::vector<Ref<ControlledFeaturesUIElement>> _controlledFeatures;
};

// A modifier prepared for display: the text is already translated, while the icon is still a
// reference that the row loads itself.
struct Rule {
  std::string text;
  AssetReference<Sprite> icon;
};

// A row of the list. The pool hands it out again for other rules, so Show has to replace
// everything the previous one left.
class RuleItem final : public Component {
 public:
  Task<> Show(Rule rule, CancellationToken token);
  void Visit(Fields& fields) override;

 private:
  Ref<Image> _icon;
  Ref<Label> _text;
  AssetReferenceSpriteAdapter _iconRef;
};

// A named class without template arguments, which can be registered as a component class and
// referenced by the view.
class RuleItemPool final : public BaseLocalPoolExtended<RuleItem> {};

// Names the contest that can be played now, and lists its modifiers.
class WhatIfModeRuleView final : public Component {
 public:
  void Visit(Fields& fields) override;

 protected:
  // Each enabling starts a loop of its own, and the token ends it when the view is disabled, so
  // loops don't pile up.
  void OnEnable() override { ListRules(DisableToken()).Forget(); }

 private:
  Task<> ListRules(CancellationToken token);
  // The preset is taken by value, because the coroutine still needs it after its first wait.
  Task<> ListRulesOf(std::string preset, CancellationToken token);

  Ref<Label> _name;
  Ref<GameObject> _modeUnavailable;
  std::vector<Ref<GameObject>> _modeAvailable;
  Ref<RuleItemPool> _itemPool;
  Ref<ScrollView> _scrollRect;
};

}  // namespace game::team_hub
