// Little things that many screens show.
#pragma once

#include <string>
#include <vector>

#include "framework/pools/local_pool.h"
#include "platform/animation/tween.h"
#include "platform/ui/image.h"
#include "platform/ui/label.h"

namespace game {

class ScrollView;
class UIButton;

// A number that counts up or down to its new value.
class AnimatedValueText final : public Component {
 public:
  // While it counts, a newer value is shown at once.
  void SetValue(int newValue, const std::string& prefix);
  void SetCurrentValue(int value) { _currentValue = value; }  // where the next count begins
  void SetColor(const Color& color) { _valueText->SetColor(color); }

  void Visit(Fields& fields) override;

 private:
  Ref<Label> _valueText;
  float _duration = 3;  // seconds
  int _currentValue = 0;
  int _newValue = 0;
  Tween _count;
};

class PaginatorElement final : public Component {
 public:
  void SetMark(Ref<Image> selected) { _selected = selected; }
  void SetSelected(bool selected) { _selected->SetAlpha(selected ? 1 : 0); }
  void Visit(Fields& fields) override { fields("_selected", _selected); }

 private:
  Ref<Image> _selected;
};

class PaginatorElementPool final : public BaseLocalPool<PaginatorElement> {};

// Dots that say which of several pages is shown.
class Paginator final : public Component {
 public:
  void Initialize(int count);
  void SwitchIndicator(int index);  // none for an index that there isn't

  void Visit(Fields& fields) override { fields("_pool", _pool); }

 protected:
  void OnDestroy() override;

 private:
  Ref<PaginatorElementPool> _pool;
  std::vector<Ref<PaginatorElement>> _paginatorElements;
};

// Holds the parts of a list of pages together. Whoever owns it turns the pages.
class SnappedScrollView final : public Component {
 public:
  Ref<ScrollView> ScrollRect() const { return _scrollRect; }
  Ref<UIButton> PreviousButton() const { return _previousButton; }
  Ref<UIButton> NextButton() const { return _nextButton; }
  Ref<Paginator> GetPaginator() const { return _paginator; }

  void Visit(Fields& fields) override;

 private:
  Ref<ScrollView> _scrollRect;
  Ref<UIButton> _previousButton;
  Ref<UIButton> _nextButton;
  Ref<Paginator> _paginator;
};

// Marks cards that take part in an event.
class LimitedCardGroupView final : public Component {
 public:
  void SetGroupActive(bool isActive);
  void SetEventActive(bool isActive);

  void Visit(Fields& fields) override;

 private:
  Ref<GameObject> _eventActive;
  Ref<GameObject> _eventInactive;
};

}  // namespace game
