// The exchange button, and the gain of the selected card.
#pragma once

#include "features/jokers/joker_targets.h"
#include "platform/animation/tween.h"
#include "platform/ui/image.h"
#include "platform/ui/label.h"
#include "ui/widgets/button.h"
#include "ui/widgets/progress_bars.h"

namespace game::jokers {

// "12/60" beside the icon of what is counted.
class CardsCountWidget final : public Component {
 public:
  void Setup(CardKind kind, int value, int max);
  void SetupMax(CardKind kind);  // for a card at its top
  void ShowAnimated(int from, int to, float duration, float delay);
  void Hide();
  Tween FadeOut(float seconds) { return FadeTo(_group, 0, seconds); }
  void Visit(Fields& fields) override;

 private:
  void ShowValue(int value);

  Ref<Label> _label;
  Ref<Image> _image;
  Ref<CanvasGroup> _group;
  Color _valueColor;
  std::string _maxLocale = "Common/MAX_LEVEL";
  int _max = 0;
  Tween _count;
};

struct ExchangeButtonViewData {
  CardProgress Progress;
  CardKind CardType{};
  int JokersCount = 0;
};

class ExchangeButtonView final : public Component, public Implements<IPointerDownHandler> {
 public:
  Event<> ExchangeClicked;

  void Refresh(const ExchangeButtonViewData& viewData);
  void SetCardsCount(CardKind kind, int value, int max) { _cardsCount->Setup(kind, value, max); }
  void ShowAnimated();     // what the jokers would add comes in
  void AnimateExchange();  // it becomes the card's own
  void ResetAnimation();

  void OnPointerDown(PointerEvent& /*event*/) override { HideTooltip(); }
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnDisable() override { HideTooltip(); }

 private:
  void OnLocked();
  void HideTooltip();
  float OwnedShare() const;
  float ShareWithJokers() const;

  Ref<Image> _arrow;
  Ref<UIButton> _applyButton;
  Ref<UIButton> _lockedButton;
  Ref<CardsCountWidget> _cardsCount;
  Ref<CardsCountWidget> _withJokersCount;
  Ref<ProgressBar> _topProgress;     // what the card has
  Ref<ProgressBar> _bottomProgress;  // with the jokers
  Ref<GameObject> _maxLevelTooltip;
  Ref<Label> _maxLevelText;
  float _arrowDuration = 0.3f;
  float _arrowWidthPercent = 0.5f;  // the part of its width that the arrow grows from
  float _counterDuration = 0;
  float _counterDelay = 0;
  float _progressDuration = 0;
  float _progressDelay = 0;
  ExchangeButtonViewData _data;
};

}  // namespace game::jokers
