// The lootbox in its reveal, with its animations and sounds.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "platform/animation/animator.h"
#include "platform/tasks/one_at_a_time.h"
#include "ui/items/reward_card.h"

namespace game {

// One animated element. Its animator has the triggers "In" and "Out" and the switches "Final" and "Immediately".
class UILootboxItem : public Component, public Implements<IAnimationListener> {
 public:
  Event<> OnInSpawnEdgeFlashEvent;
  Event<> OnInPreFinishEvent;
  Event<> OnInFinishEvent;
  Event<> OnOutFinishEvent;

  // These two activate the object.
  void ShowAnimated();
  void ShowImmediately();
  void FinishShow() { PlayIn(true, false); }
  void FinishShowInstant() { PlayIn(true, true); }
  void HideAnimated();
  void HideInstant() { PlayOut(true); }
  void SetActive(bool isActive) { GetGameObject()->SetActive(isActive); }

  void VisitAnimation(AnimationEvents& events) override;
  void Visit(Fields& fields) override { fields("_animator", _animator, "."); }

 private:
  void PlayIn(bool isFinal, bool isImmediate);
  void PlayOut(bool isImmediate);

  Ref<Animator> _animator;
};

class UICardGlow final : public UILootboxItem {
 public:
  void ApplyRarity(protomodel::cards::Rarity rarity);
  void Visit(Fields& fields) override;

 private:
  Ref<Image> _glow;
  Ref<Transform> _glowTransform;
};

// A card with its reveal. A unit that is new, or a skin, leads to a screen of its own once it has been revealed.
class UIRewardCardSlot final : public Component {
 public:
  using GoToState = std::function<Task<>(std::string id)>;

  void SetCard(std::shared_ptr<const Item> item, GoToState onGoToNewUnitSkinState, GoToState onGoToNewUnitState,
               bool isSpecialReward);
  void Show() { _animationController->ShowAnimated(); }
  void Hide();
  void SetActive(bool isActive);
  bool IsShown() const { return _isShown; }
  bool IsIntroducing() const { return _introduction.IsBusy(); }  // from a moment before that screen until its end
  Ref<UILootboxItem> AnimationController() const { return _animationController; }

  void Visit(Fields& fields) override;

 protected:
  void OnEnable() override;
  void OnDisable() override { _subscriptions.clear(); }

 private:
  void OnInFinish();
  Task<> Introduce(GoToState goToState, std::string id);

  Ref<UILootboxRewardCard> _card;
  Ref<UILootboxItem> _animationController;
  bool _isShown = false;
  GoToState _onGoToNewUnitSkinState;
  GoToState _onGoToNewUnitState;
  OneAtATime _introduction;
  std::vector<Subscription> _subscriptions;
};

enum class LootBoxSoundEvent : std::uint8_t {
  CardAppear,
  FallLarge,
  FallMedium,
  FallSmall,
  OpenLarge,
  OpenMedium,
  OpenSmall,
  AllRewards,
  AllRewardsCardAppear,
};

// An asset: the sound of each moment of a reveal.
class LootBoxSounds {
 public:
  void Play(LootBoxSoundEvent dataEvent, std::optional<int> rarity = {}) const;  // silent for a moment without one
  void Visit(Fields& fields) { fields("_soundEvents", _soundEvents); }

 private:
  struct LootBoxSoundData {
    LootBoxSoundEvent dataEvent{};
    std::string sound;
    void Visit(Fields& fields);
  };

  std::vector<LootBoxSoundData> _soundEvents;
};

// Stands in the scene in which a lootbox is opened.
class LootBoxHangar final : public Component {
 public:
  template <class TModel>  // the class belongs to the reveal's feature
  Ref<TModel> LootBoxModel() const {
    return _lootBoxModel->GetComponent<TModel>();
  }
  Ref<Animator> CameraAnimator() const { return _cameraAnimator; }
  const std::string& CameraStateName() const { return _cameraStateName; }

  void Visit(Fields& fields) override;

 private:
  Ref<GameObject> _lootBoxModel;
  std::string _cameraStateName;
  Ref<Animator> _cameraAnimator;
};

}  // namespace game
