// The windows of a reveal, and the widget that both of them hold.
#pragma once

#include <optional>

#include "features/reveals/show_modes.h"
#include "ui/windows/critical_service.h"
#include "ui/windows/reward_receive_window.h"
#include "ui/windows/ui_input_controller.h"

namespace game {
class HorizontalLayoutGroup;
}

namespace game::reveals {

// Lays the cards out in a row, which scrolls when they are many, and hands them to the mode that the data asks for.
class UILootboxRewardWidget final : public Component {
 public:
  ShowingState State() const { return _lootboxMode ? _lootboxMode->State() : ShowingState::None; }

  Task<> ShowReward(RewardScreenData data);
  void Tap();  // as on the background
  Task<> UnloadLootboxAsync() { return _lootboxMode->UnloadLootboxAsync(); }
  void Visit(Fields& fields) override;

 private:
  Ref<Transform> ChooseContainer(std::size_t cardCount);
  void CutLastCardInSight(float room, float width);
  void SetupSourceOfReward(SourceOfRewardToShow source);

  RewardWidgetParts _parts;
  Ref<Label> _sourceOfRewardText;
  Ref<LootboxRewardsShowMode> _lootboxMode;  // A template has only the modes that its window is asked for.
  Ref<PopupRewardsShowMode> _popupMode;
  Ref<HorizontalLayoutGroup> _cardsManyContainer;  // Both may be left out.
  Ref<RectTransform> _cardsManyScroll;
  float _gap = 0;  // the least one between cards
};

class LootboxRewardUIWindow final : public UIWindow {
 public:
  Ref<UILootboxRewardWidget> Logic() const { return _widget; }
  // The next opening shows it, once: coming back from a reveal above this window begins nothing anew.
  void SetModel(RewardScreenData model) { _model = std::move(model); }

  bool CanCloseByEsc() const override { return false; }
  void Visit(Fields& fields) override;

 private:
  Task<> OnBeforeShow() override;
  Task<> OnBeforeCloseAsync() override { return _widget->UnloadLootboxAsync(); }

  Ref<UILootboxRewardWidget> _widget;
  std::optional<RewardScreenData> _model;
};

class RewardReceiveUIWindow final : public LightUIWindowCritical<RewardReceiveUIWindow>,
                                    public Implements<IRewardReceiveWindow, IUIWindowInputCancel> {
 public:
  Ref<UILootboxRewardWidget> Logic() const { return _widget; }
  Task<> ShowReward(std::shared_ptr<RewardScreenData> data) override { return _widget->ShowReward(*data); }
  bool CanCloseByEsc() const override { return true; }
  void TryCancel() override { _widget->Tap(); }  // Its state waits for a tap, and would wait forever were it hidden.
  void Visit(Fields& fields) override;

 private:
  Ref<UILootboxRewardWidget> _widget;
};

}  // namespace game::reveals
