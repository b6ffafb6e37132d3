// The tooltip system, which holds a view of every family of tooltips, and the bases of those families.
#pragma once

#include <functional>
#include <memory>
#include <unordered_map>
#include <vector>

#include "platform/tasks/latest_load.h"
#include "platform/ui/canvas.h"
#include "platform/ui/pointer.h"
#include "ui/tooltips/tooltips.h"

namespace game {

class IAssetProvider;
class Label;

class TooltipViewBase : public UIBehaviour {
 public:
  using Needs = Components<CanvasGroup>;

  virtual void Initialize() {}  // once; a view notes its own colours and widths here

  // Gives false when it was cancelled, or when a later show has taken the view over.
  Task<bool> ShowAnimated(CancellationToken token, Vector3 position);
  // The nearer the position is to an edge of the screen, the more the view extends away from that edge.
  void SetViewPosition(const Vector3& position);
  void Hide();

  void Visit(Fields& fields) override { fields("_alphaSpeed", _alphaSpeed); }

 protected:
  static void SetLine(Ref<Label> label, const std::string& text);  // a blank text hides the label

 private:
  float _alphaSpeed = 8;  // each second
  int _shows = 0;
};

class ITooltipPresenter : public virtual Object {
 public:
  using ConfigPtr = std::shared_ptr<const protomodel::config::Config>;

  virtual bool Shown() const = 0;  // from the end of its fade-in on
  virtual Task<bool> TryShow(std::shared_ptr<ITooltipModel> model, ConfigPtr metaConfig, Vector3 position,
                             CancellationToken token) = 0;
  virtual void Hide() = 0;
  virtual bool IsProperModel(const ITooltipModel* model) const = 0;
  virtual void LateTick() {}  // in every frame while it is shown, after all updates
};

namespace detail {

// The base of presenters, whatever their view and their model are.
class TooltipPresenter : public Implements<ITooltipPresenter> {
 public:
  explicit TooltipPresenter(Ref<TooltipViewBase> view);

  bool Shown() const override { return _shown; }
  Task<bool> TryShow(std::shared_ptr<ITooltipModel> model, ConfigPtr metaConfig, Vector3 position,
                     CancellationToken token) override;
  void Hide() override;

 protected:
  Task<bool> FadeIn(Vector3 position, CancellationToken token);

 private:
  virtual void Fill(const ITooltipModel& model, const protomodel::config::Config* metaConfig) = 0;

  const Ref<TooltipViewBase> _view;
  bool _shown = false;
};

}  // namespace detail

template <class TView, class TModel>
class TooltipPresenterBase : public detail::TooltipPresenter {
 public:
  using View = TView;
  using Model = TModel;

  explicit TooltipPresenterBase(Ref<TView> view) : TooltipPresenter(view), _view(view) {}
  bool IsProperModel(const ITooltipModel* model) const final { return dynamic_cast<const TModel*>(model) != nullptr; }

 protected:
  // The configuration is null before the first login.
  virtual void SetData(const TModel& model, const protomodel::config::Config* metaConfig) = 0;

  const Ref<TView> _view;

 private:
  void Fill(const ITooltipModel& model, const protomodel::config::Config* metaConfig) final {
    SetData(dynamic_cast<const TModel&>(model), metaConfig);
  }
};

// For families whose view reads the model by itself.
template <class TView, class TModel>
class PassingTooltipPresenter : public TooltipPresenterBase<TView, TModel> {
 public:
  using TooltipPresenterBase<TView, TModel>::TooltipPresenterBase;

 private:
  void SetData(const TModel& model, const protomodel::config::Config*) final { this->_view->Setup(model); }
};

// The presenters that a template can name.
class TooltipPresenters {
 public:
  struct Kind {
    Type type;
    std::shared_ptr<ITooltipPresenter> (*make)(TooltipViewBase& view);
  };

  template <class... T>
  static void Register() {
    (Add({Type::Of<T>(),
          [](TooltipViewBase& view) -> std::shared_ptr<ITooltipPresenter> {
            return New<T>(Ref(&*view.As<typename T::View>()));
          }}),
     ...);
  }
  static const Kind& Get(const std::string& name);  // raises a KeyNotFoundException

 private:
  static void Add(const Kind& kind);
};

// Holds the one model of each family.
class TooltipModelKeeper final : public Object {
 public:
  explicit TooltipModelKeeper(const std::vector<std::shared_ptr<ITooltipModel>>& tooltipModels);
  std::shared_ptr<ITooltipModel> Find(Type type) const;

 private:
  std::unordered_map<Type, std::shared_ptr<ITooltipModel>> _models;
};

// Runs a show once the pointer has rested for long enough. The time counts on until Reset, so that going from one
// tooltip straight to the next takes no second wait.
class TooltipDelayedActivator {
 public:
  explicit TooltipDelayedActivator(float delay = 0) : _delay(delay) {}

  void SetDelayedActivationFunc(std::function<Task<bool>()> func) { _tooltipFunc = std::move(func); }
  void Tick(float dt);
  void Reset();

 private:
  float _delay;
  std::function<Task<bool>()> _tooltipFunc;
  float _currentTime = 0;
};

// Its canvas takes pointers only while a tooltip waits for the touch that closes it.
class TooltipSystem final : public Component, public Implements<ITooltipSystem, IPointerDownHandler> {
 public:
  void Initialize(std::shared_ptr<TooltipModelKeeper> tooltipModelKeeper) { _keeper = std::move(tooltipModelKeeper); }

  void HideTooltips() override;
  Subscription OnTooltipsHidden(std::function<void()> handler) override {
    return _hidden.Subscribe(std::move(handler));
  }
  void OnPointerDown(PointerEvent& /*event*/) override { HideTooltips(); }

  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnFrame() override;
  void OnLateFrame() override;
  void OnDestroy() override;

 private:
  struct TooltipSettings {
    Ref<TooltipViewBase> view;
    std::string presenterType;
    void Visit(Fields& fields);
  };

  std::shared_ptr<ITooltipModel> FindModel(Type model) override;
  Task<bool> Show(TooltipRequest request) override;
  Task<bool> ShowNow(std::shared_ptr<ITooltipPresenter> presenter, TooltipRequest request);
  std::shared_ptr<ITooltipPresenter> FindPresenter(Type type) const;

  std::vector<TooltipSettings> _settings;
  Ref<GraphicRaycaster> _raycaster;
  float _tooltipShowDelay = 0.3f;  // seconds

  std::shared_ptr<TooltipModelKeeper> _keeper;
  std::vector<std::pair<Type, std::shared_ptr<ITooltipPresenter>>> _presenters;  // in the order of the settings
  LatestLoad _latestShow;
  TooltipDelayedActivator _delayedActivator;
  Subscription _closeKey;  // while a tooltip waits for its touch
  Event<> _hidden;
};

// Loads the template that suits the device, and hands its system to the wrapper.
class TooltipSystemInitializer final : public Object {
 public:
  TooltipSystemInitializer(std::shared_ptr<IAssetProvider> assetProvider,
                           std::shared_ptr<ITooltipSystemWrapper> wrapper, std::shared_ptr<TooltipModelKeeper> keeper)
      : _assetProvider(std::move(assetProvider)), _wrapper(std::move(wrapper)), _keeper(std::move(keeper)) {}

  Task<> Initialize();

 private:
  const std::shared_ptr<IAssetProvider> _assetProvider;
  const std::shared_ptr<ITooltipSystemWrapper> _wrapper;
  const std::shared_ptr<TooltipModelKeeper> _keeper;
};

}  // namespace game
