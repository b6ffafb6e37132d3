// The page of a draw.
#pragma once

#include "features/events/draw/draw_model.h"
#include "features/purchases/plates.h"
#include "framework/pools/local_pool.h"
#include "framework/scene/timer.h"
#include "platform/tasks/latest_load.h"
#include "platform/ui/label.h"
#include "platform/ui/slider.h"
#include "platform/ui/toggle.h"
#include "ui/widgets/button.h"
#include "ui/widgets/progress_bars.h"

namespace game::events {

// A text with how far the player is in the place of its "{0}", on a ground of its own: "A sure hit in [12/30]".
class HighlightedProgressText final : public Component {
 public:
  // The format should hold "{0}" where the progress goes. Below 1, current isn't shown, and the
  // required number stands alone.
  void Show(const std::string& format, int current, int required);
  void Visit(Fields& fields) override;

 private:
  Task<> PlaceHighlight(std::u16string value);

  Ref<Label> _text;
  Ref<RectTransform> _highlight;
  Color _progressColor;
  // Added on both sides of the characters, so the highlight is 10 wider and 8 higher than they
  // are.
  Vector2 _margin{5, 4};
  // Lets a new Show call off a placing that still waits for its frame.
  LatestLoad _placing;
};

// Needs Init before it shows anything; from then on it keeps the timer going by itself.
class EventTitleView final : public Component {
 public:
  void Init(const DrawSubscreenModel& model);
  void Visit(Fields& fields) override;

 protected:
  void OnLateFrame() override;

 private:
  Ref<Label> _title;
  Ref<Label> _description;
  Ref<Label> _pointsDescription;
  Ref<HighlightedProgressText> _guaranteedDescription;
  Ref<HighlightedProgressText> _featuredDescription;
  Ref<purchases::TimerPlate> _timer;
  // Null until Init. Kept because the remaining time is asked of it in every late frame.
  EventPtr _event;
};

// Serves both the guaranteed and the featured rewards, which differ only in the model they are
// given.
class GuaranteedUnitsListView final : public Component {
 public:
  void Init(const GuaranteedUnitsListModel& model);
  // Lets go of the rewards only; the bar keeps its value, which the next Init compares with the
  // new progress.
  void Dispose() { _rewardsListView->Dispose(); }
  void Visit(Fields& fields) override;

 private:
  Ref<ProgressBar> _slider;
  Ref<RewardsListView> _rewardsListView;
};

// Holds a pay button and an ad button, of which Init shows one. Either click raises the same
// event, and the flag tells them apart.
class PurchaseButtonView final : public Component {
 public:
  AsyncEvent<int, bool> OnClicked;  // with the openings, and whether an ad pays for them

  void Init(const PurchaseButtonModel& model, protomodel::common::CurrencyId currency, const std::string& eventId);
  int Multiplier() const { return _model.Multiplier; }
  // The one of the two that Init has made visible.
  Ref<Button> ActiveButton() const;
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  void ShowLabel(const std::string& eventId);
  // The returned task is that of the subscribers, so the clicked button can wait until the
  // purchase is over.
  Task<> Buy() { return OnClicked.Raise(_model.Multiplier, false); }
  Task<> WatchAd() { return OnClicked.Raise(_model.Multiplier, true); }

  Ref<UIButton> _payButton;
  Ref<UIButton> _adButton;
  Ref<Label> _multiplierText;
  Ref<Label> _priceText;
  Ref<Image> _currencyImage;
  Ref<Label> _labelText;
  Color _enoughColor;
  Color _notEnoughColor;
  PurchaseButtonModel _model;
};

class PurchaseButtonViewPool final : public BaseLocalPool<PurchaseButtonView> {};

class DrawSubscreenView final : public EventPage<DrawSubscreenModel> {
 public:
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnFrame() override;

 private:
  void Fill(bool isUpdate) override;
  void Clear() override;
  Task<> ShowFeaturedList();
  void ShowButtons();
  void MarkForTutorial() const;
  Task<> Draw(int multiplier, bool wantWatchAd);
  Task<> SelectUnit() { return Actions().OnSelectFeatureUnit(EventId()); }
  Task<> ShowRules() { return Actions().OnDrawInfoButtonClicked(EventId()); }
  void OnSkipAnimationChanged(bool isOn);

  // Set through Visit, like the other references here down to _infoButton.
  Ref<EventPicture> _backgroundImage;
  Ref<EventTitleView> _eventTitleView;
  Ref<GuaranteedUnitsListView> _guaranteedUnitsListView;
  Ref<GuaranteedUnitsListView> _featuredUnitsListView;
  Ref<UIButton> _selectButton;
  Ref<UIButton> _replaceButton;
  Ref<Transform> _buttonsContainer;
  Ref<PurchaseButtonViewPool> _buttonsPool;
  Ref<Toggle> _skipAnimationCheckBox;
  Ref<UIButton> _infoButton;

  // In the order of the models: button i shows model i, and the first is the one the tutorial
  // points at. They outlive Clear and are reused by the next fill.
  std::vector<Ref<PurchaseButtonView>> _buttons;
  // Guards the wait for the backend in ShowFeaturedList; Clear cancels it.
  LatestLoad _featuredList;
  // Paces OnFrame, so the button models aren't built anew in each frame.
  AutoRepeatingTimer _refresh{0.5f};
};

}  // namespace game::events
