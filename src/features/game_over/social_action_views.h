// The button by which the player likes, reports or befriends another one, and the selectors that choose among these.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "platform/core/event.h"
#include "platform/scene/component.h"
#include "platform/tasks/task.h"

namespace game {
class Animator;
class Image;
class Label;
class UIButton;
}  // namespace game

namespace game::game_over {

enum class SocialActionType : std::uint8_t { Like, Report, AddToFriends };

// Has one look while its action is available, and another once it is used.
class SocialActionView : public Component {
 public:
  Event<SocialActionType> Clicked;  // only while it is available

  SocialActionType ActionType() const { return _socialActionType; }
  virtual void UpdateView(SocialActionType type, bool isAvailable);
  virtual void SetTooltipLocale(const std::string& /*locale*/) {}  // shown until the next update
  void SetActiveState(bool isAvailable, bool isAnimated);
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnEnable() override { SetActiveState(_isAvailable, false); }

 private:
  void OnClick();

  Ref<UIButton> _socialActionButton;
  Ref<Image> _activeImage;
  Ref<Image> _inactiveImage;
  Ref<Animator> _animator;
  SocialActionType _socialActionType{};
  bool _isAvailable = false;
};

// Has a tooltip that says what has been done.
class SocialActionViewWithTooltip final : public SocialActionView {
 public:
  void UpdateView(SocialActionType type, bool isAvailable) override;
  void SetTooltipLocale(const std::string& locale) override;
  void Visit(Fields& fields) override;

 private:
  std::string _actionMadeLikeTerm;
  std::string _actionMadeAddTerm;
  std::string _actionMadeReportTerm;
  Ref<Label> _tooltipText;
};

class SocialActionSelectorViewBase : public Component {
 public:
  Event<SocialActionType> OnSwitchSocialActionType;

  virtual SocialActionType CurrentSocialActionType() const = 0;
  virtual void SetCurrentSocialActionType(SocialActionType type) = 0;  // one that it doesn't offer changes nothing
};

// One button that steps through the actions.
class SocialActionSelectorView final : public SocialActionSelectorViewBase {
 public:
  SocialActionType CurrentSocialActionType() const override { return _socialActions.at(_current).type; }
  void SetCurrentSocialActionType(SocialActionType type) override;
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  struct Action {
    SocialActionType type{};
    Ref<GameObject> activeState;
    Ref<GameObject> inactiveState;
    void Visit(Fields& fields);
  };

  void SelectNext() { Select((_current + 1) % _socialActions.size()); }
  void Select(std::size_t index);

  std::vector<Action> _socialActions;
  Ref<UIButton> _button;
  std::size_t _current = 0;
};

// A button for each action, with a highlight that glides to the place which the animator's "Next" names, from 1.
// Setting the current action announces it again.
class SocialActionSelectorViewDivided final : public SocialActionSelectorViewBase {
 public:
  SocialActionType CurrentSocialActionType() const override { return _socialActions.at(_current).type; }
  void SetCurrentSocialActionType(SocialActionType type) override;
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  struct Action {
    SocialActionType type{};
    Ref<UIButton> button;
    std::string locale;
    void Visit(Fields& fields);
  };

  void ShowCurrent();

  std::vector<Action> _socialActions;
  Ref<Animator> _animator;
  Ref<Label> _tooltipText;  // may be null
  std::size_t _current = 0;
  std::vector<Subscription> _clicks;
};

}  // namespace game::game_over
