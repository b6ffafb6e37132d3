// Tooltips, which appear over what they explain. Each family has one model, which callers fill and hand back:
//
//   if (const auto model = tooltips->TryGetModel<SimpleTooltipModel>()) {
//     model->title = title;
//     tooltips->TryShow<SimpleTooltip>(model, MetaServer::Config(), position, true, false).Forget();
//   }
#pragma once

#include <functional>
#include <memory>
#include <utility>

#include "platform/core/subscription.h"
#include "platform/scene/math.h"
#include "platform/tasks/task.h"

namespace protomodel::config {
struct Config;
}

namespace game {

class ITooltipModel : public virtual Object {
 public:
  virtual Type ModelType() const = 0;
  virtual void Reset() = 0;
};

struct TooltipRequest {
  Type presenter;
  std::shared_ptr<ITooltipModel> model;
  std::shared_ptr<const protomodel::config::Config> metaConfig;
  Vector3 position;    // of the element that it belongs to
  bool enableRaycast;  // then the next touch anywhere hides it
  bool withDelay;      // as for a pointer that rests on something
};

class ITooltipSystem : public virtual Object {
 public:
  // The model that a tooltip of this kind is filled with. It is emptied for each caller, and shared by all of them: it
  // belongs to the caller until the next call. Null when no tooltip takes such a model.
  template <class TModel>
  std::shared_ptr<TModel> TryGetModel() {
    return std::dynamic_pointer_cast<TModel>(FindModel(Type::Of<TModel>()));
  }
  template <class TPresenter>
  Task<bool> TryShow(std::shared_ptr<ITooltipModel> model, std::shared_ptr<const protomodel::config::Config> metaConfig,
                     const Vector3& position, bool enableRaycast, bool withDelay) {
    return Show({Type::Of<TPresenter>(), std::move(model), std::move(metaConfig), position, enableRaycast, withDelay});
  }
  virtual void HideTooltips() = 0;
  virtual Subscription OnTooltipsHidden(std::function<void()> handler) = 0;  // after every HideTooltips

 private:
  friend class TooltipSystemWrapper;
  virtual std::shared_ptr<ITooltipModel> FindModel(Type model) = 0;
  virtual Task<bool> Show(TooltipRequest request) = 0;
};

class ITooltipSystemWrapper : public virtual Object {
 public:
  virtual bool Initialized() const = 0;
  virtual void Initialize(std::shared_ptr<ITooltipSystem> tooltipSystem) = 0;  // the first one counts
};

// Is there from the beginning, and shows nothing until it is given a system.
class TooltipSystemWrapper final : public Implements<ITooltipSystem, ITooltipSystemWrapper> {
 public:
  bool Initialized() const override { return _tooltipSystem != nullptr; }
  void Initialize(std::shared_ptr<ITooltipSystem> tooltipSystem) override;
  void HideTooltips() override;
  Subscription OnTooltipsHidden(std::function<void()> handler) override;

 private:
  std::shared_ptr<ITooltipModel> FindModel(Type model) override;
  Task<bool> Show(TooltipRequest request) override;

  std::shared_ptr<ITooltipSystem> _tooltipSystem;
};

}  // namespace game
