#pragma once

#include <functional>
#include <memory>
#include <utility>

#include "framework/pools/local_pool.h"
#include "platform/tasks/latest_load.h"
#include "platform/ui/layout.h"
#include "ui/widgets/infinite_scroll.h"

namespace game {

// Fills a recycling list with the items of a pool.
//
//   _steps.Connect(_infiniteScroll, _itemPool, [this](int index, StepItem& item) { item.Show(StepAt(index)); });
//   _steps.Show(stepCount, currentStep);
template <class T>
class PooledScroll {
 public:
  using Bind = std::function<void(int index, T& item)>;

  void Connect(Ref<InfiniteScrollRect> scroll, Ref<BaseLocalPool<T>> pool, Bind bind) {
    _scroll = scroll;
    _pool = pool;
    _bind = std::make_shared<Bind>(std::move(bind));
    scroll->OnAddItem = [pool, bind = _bind, content = scroll->ScrollRect()->Content()](int index) {
      const auto item = pool->GetOrCreate(content);
      (*bind)(index, *item);
      return item->GetTransform()->template As<RectTransform>();
    };
    scroll->OnRemoveItem = [pool](Ref<RectTransform> rect) { GiveBack(pool, rect); };
  }

  // Builds the list anew, with this entry in the middle.
  void Show(int count, int featured) {
    Clear();
    auto* top = _scroll->GetRect().Get();
    while (auto* const above = top->RectAbove()) top = above;
    Layout::RebuildNow(*top);  // The list asks how much room it has.
    _scroll->InitializeContentSize(count);
    _scroll->InitializeItems(featured, 0.5f, 0.5f);
  }
  void Clear() {
    StopScrolling();
    _scroll->ClearItems([pool = _pool](Ref<RectTransform> rect) { GiveBack(pool, rect); });
  }

  // Fills the present items once more.
  void Refresh() {
    ForEach([this](int index, T& item) { (*_bind)(index, item); });
  }
  void ForEach(const Bind& action) {
    _scroll->UpdateVisibleItems([&](int index, Ref<RectTransform> rect) {
      if (const auto item = rect ? rect->GetComponent<T>() : nullptr) action(index, *item);
    });
  }

  // Brings the entry into the middle. Another scroll, or StopScrolling, ends this one.
  void ScrollTo(int index, float seconds) {
    const auto token = _scrolling.Begin(_scroll->DestroyToken());
    _scroll->ScrollToElementSmoothly(index, seconds, token, 0.5f, 0.5f).Forget();
  }
  void StopScrolling() {
    _scrolling.Cancel();
    if (_scroll) _scroll->ScrollRect()->StopMovement();
  }

  bool IsBefore(int index) const { return index < _scroll->ItemsFirstVisibleIndex(); }
  bool IsBehind(int index) const {
    return index >= _scroll->ItemsFirstVisibleIndex() + std::max(_scroll->ItemsVisibleCount() - 1, 1);
  }

 private:
  static void GiveBack(Ref<BaseLocalPool<T>> pool, Ref<RectTransform> rect) {
    const auto item = rect ? rect->GetComponent<T>() : nullptr;
    if (item && pool && pool->ContainsActive(item)) pool->Release(item);
  }

  Ref<InfiniteScrollRect> _scroll;
  Ref<BaseLocalPool<T>> _pool;
  std::shared_ptr<Bind> _bind;
  LatestLoad _scrolling;
};

}  // namespace game
