// A strip of items that runs from right to left and comes to rest on the one that the caller has chosen.
//
//   class SkillCell final : public UIBehaviour { public: void Initialize(int idx, const SkillModel& model); ... };
//   class SkillRoulette final : public LuckySpinRouletteBase<SkillCell, SkillModel> {};
//   _roulette->Initialize({.ItemModels = skills, .TargetItemModel = won, .OnSpinFinished = [this] { ShowReward(); }});
//   _roulette->ResetState();
//   _roulette->Run();
#pragma once

#include <functional>
#include <utility>
#include <vector>

#include "platform/core/event.h"
#include "platform/ui/rect_transform.h"

namespace game {

namespace detail {

// How the strip moves, whatever it shows.
class Roulette : public UIBehaviour {
 public:
  Event<> OnRouletteFinishStarted;  // the chosen item comes in
  Event<> OnItemPositionReset;      // an item has left on one side and comes back on the other

  void Run();
  void ResetState();
  void GoToFinishIteration();  // skips to the last pass

  void Visit(Fields& fields) override;

 protected:
  void SetItems(std::vector<Ref<RectTransform>> items);
  bool Accepts(std::size_t modelCount) const;
  void OnLateFrame() override;

 private:
  virtual void ShowItem(std::size_t place, bool isTarget) = 0;
  virtual void Finish() = 0;  // calls back

  bool IsFinishing() const { return _currentIterations >= _iterations; }
  void RememberPositions();
  void Approach(float seconds);
  void Step(std::size_t place, float seconds);
  void Wrap(std::size_t place);

  int _iterations = 3;              // how often the chosen item comes by before
  int _targetIdx = 0;               // the item that becomes the chosen one
  float _speed = 5;                 // units a second
  Ref<RectTransform> _removePoint;  // without these two the edges of the strip
  Ref<RectTransform> _respawnPoint;
  float _smoothTime = 3;  // of the last approach, in seconds
  float _stopEpsilon = 0.001f;

  std::vector<Ref<RectTransform>> _rects;  // empty when the template is wrong
  std::vector<Vector2> _itemsPositions;
  float _currentSpeed = 0;
  int _currentIterations = 0;
  float _currentSmoothTime = 0;
  bool _isRunning = false;
};

}  // namespace detail

template <class TItemModel>
struct LuckySpinRouletteModel {
  std::vector<TItemModel> ItemModels;  // take turns in the strip
  TItemModel TargetItemModel;
  std::function<void()> OnSpinFinished;
};

// The items are rectangles with a function Initialize(int idx, const TItemModel& model).
template <class TItem, class TItemModel>
class LuckySpinRouletteBase : public detail::Roulette {
 public:
  void Initialize(LuckySpinRouletteModel<TItemModel> model) {
    if (!Accepts(model.ItemModels.size())) return;
    _model = std::move(model);
    for (std::size_t i = 0; i < _items.size(); ++i) ShowItem(i, false);
  }

  void Visit(Fields& fields) override {
    Roulette::Visit(fields);
    fields("_items", _items, "5");
  }

 protected:
  void OnWake() override {
    std::vector<Ref<RectTransform>> rects;
    for (const auto& item : _items) rects.push_back(item->GetRect());
    SetItems(std::move(rects));
  }

 private:
  void ShowItem(std::size_t place, bool isTarget) final {
    const auto& models = _model.ItemModels;
    if (models.empty()) return;
    _items[place]->Initialize(static_cast<int>(place),
                              isTarget ? _model.TargetItemModel : models[place % models.size()]);
  }
  void Finish() final {
    if (const auto onFinished = _model.OnSpinFinished) onFinished();
  }

  std::vector<Ref<TItem>> _items;
  LuckySpinRouletteModel<TItemModel> _model;
};

}  // namespace game
