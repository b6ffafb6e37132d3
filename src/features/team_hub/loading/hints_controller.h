// The hints that follow each other while a battle is searched for and loaded.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "platform/animation/animator.h"
#include "platform/core/object.h"
#include "platform/graphics/sprite.h"
#include "platform/scene/component.h"
#include "platform/scene/game_object.h"
#include "platform/scene/ref.h"
#include "platform/ui/image.h"
#include "platform/ui/label.h"
#include "platform/world/camera.h"
#include "ui/widgets/button.h"

namespace game::team_hub {

struct HintInfo {
  Ref<Sprite> icon;  // may be null
  std::string textLocale;

  void Visit(Fields& fields);
};

// Goes round one shuffled order. A step changes what is seen only with the next ShowHint.
class NewHintsRandomizer final : public Component, public Implements<IAnimationListener> {
 public:
  void Init(const HintInfo* prependHintInfo);
  void NextHint() { Step(1); }
  void PrevHint() { Step(-1); }
  void ShowHint();
  void VisitAnimation(AnimationEvents& events) override;
  void Visit(Fields& fields) override;

 private:
  void Step(int direction);

  std::vector<HintInfo> _hintInfos;
  Ref<Image> _iconImage;
  Ref<Label> _text;
  std::vector<HintInfo> _shuffledHints;
  int _index = 0;
};

class HintsController final : public Component {
 public:
  // The hints begin anew whenever they are enabled. While they are shown, only the notice about a split takes the place
  // of the one that is being read: it comes first, and stays twice as long.
  void Setup(bool matchmakingPoolWasSplit);
  void NextTip();
  void PrevTip();
  void Visit(Fields& fields) override;

 protected:
  void OnEnable() override;
  void OnFrame() override;
  void OnDisable() override { _subscriptions.clear(); }

 private:
  void Begin(bool withNotice);
  void ChangeHint();

  Ref<Animator> _animator;
  Ref<NewHintsRandomizer> _randomizer;
  HintInfo _splitMatchmakingNotification;
  float _showTime = 6;  // seconds
  Ref<UIButton> _btnNext;
  Ref<UIButton> _btnPrev;
  float _timer = 0;
  bool _hasNotice = false;
  std::vector<Subscription> _subscriptions;
};

// Marks the object that shows a hint.
class LoadingHint final : public Component {};

// Explains the map in place of the versus screen, until the player is ready or the battle begins.
class MapHintsView final : public Component {
 public:
  void Show(std::function<void()> onClose);
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override { _ready->Clicked.Subscribe(this, &MapHintsView::OnClickReady); }
  void OnEnable() override;
  void OnDisable() override;

 private:
  void OnClickReady();

  Ref<UIButton> _ready;
  Ref<GameObject> _versusScreen;
  Ref<GameObject> _points;
  Ref<Camera> _battleCamera;  // the one that is switched off meanwhile
  std::function<void()> _onCloseAction;
};

}  // namespace game::team_hub
