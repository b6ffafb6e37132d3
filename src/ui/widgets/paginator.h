// The controls of a list of pages.
#pragma once

#include <vector>

#include "framework/pools/local_pool.h"
#include "platform/ui/image.h"

namespace game {

class ScrollView;
class UIButton;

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
  void SwitchIndicator(int index);  // an index without a dot lights none

  void Visit(Fields& fields) override { fields("_pool", _pool); }

 protected:
  void OnDestroy() override;

 private:
  Ref<PaginatorElementPool> _pool;
  std::vector<Ref<PaginatorElement>> _paginatorElements;
};

// Holds the parts of a list of pages together. Its owner turns the pages.
class SnappedScrollView final : public Component {
 public:
  Ref<ScrollView> ScrollRect() const { return _scrollRect; }

  void Visit(Fields& fields) override;

 private:
  Ref<ScrollView> _scrollRect;
  Ref<UIButton> _previousButton;
  Ref<UIButton> _nextButton;
  Ref<Paginator> _paginator;
};

}  // namespace game
