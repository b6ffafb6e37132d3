// Gives controllers their views by interface, without their knowing where the templates lie:
//
//   RegisterViewLoader<ShopView, IShopView>(builder, "Shop/View");
//
//   _view = co_await _loader->Load(resources, token, parent);      // back to its pool with the resources
#pragma once

#include <memory>
#include <string>
#include <utility>

#include "framework/assets/asset_prefabs_pool.h"

namespace game {

class IViewLoaderBase : public virtual Object {
 public:
  // Keeps so many instances ready for as long as the resources live.
  virtual Task<> Prewarm(ResourcesPtr resources, CancellationToken token, int size) = 0;
  // The view, seen as its interface.
  virtual Task<AnyRef> LoadDefault(ResourcesPtr resources, CancellationToken token, Ref<Transform> parent) = 0;
};

template <class TViewInterface>
class IViewLoader : public Implements<IViewLoaderBase> {
 public:
  virtual Task<Ref<TViewInterface>> Load(ResourcesPtr resources, CancellationToken token, Ref<Transform> parent) = 0;
  Task<AnyRef> LoadDefault(ResourcesPtr resources, CancellationToken token, Ref<Transform> parent) override {
    co_return co_await Load(std::move(resources), std::move(token), parent);
  }
};

class ISharedViewLoaderBase : public virtual Object {
 public:
  virtual Task<> Prewarm(ResourcesPtr resources, CancellationToken token) = 0;
  virtual Task<AnyRef> LoadDefault(ResourcesPtr resources, CancellationToken token, Ref<Transform> parent) = 0;
};

template <class TViewInterface>
class ISharedViewLoader : public Implements<ISharedViewLoaderBase> {
 public:
  virtual Task<Ref<TViewInterface>> Load(ResourcesPtr resources, CancellationToken token, Ref<Transform> parent) = 0;
  Task<AnyRef> LoadDefault(ResourcesPtr resources, CancellationToken token, Ref<Transform> parent) override {
    co_return co_await Load(std::move(resources), std::move(token), parent);
  }
};

// Knows the templates of window classes. Raises a key-not-found error for others.
class IWindowCatalogue : public virtual Object {
 public:
  virtual std::string KeyOf(Type windowClass) const = 0;
};

namespace detail {

// The part of a view loader that doesn't depend on its view. It isn't a template, so that a screen doesn't compile it
// again.
class ViewPool final : public Object {
 public:
  using FindView = Ref<Component> (*)(GameObject& object);

  // Without a key the view is a window. Its catalogue is asked at each load, because it may be filled later.
  ViewPool(Resolver& services, Type viewClass, FindView findView, std::string key);

  Task<> Prewarm(ResourcesPtr resources, CancellationToken token, int size);
  Task<Ref<Component>> Get(ResourcesPtr resources, CancellationToken token, Ref<Transform> parent);

 private:
  class Share;
  Task<std::shared_ptr<Share>> TakeShare(int size, CancellationToken token);

  const Type _viewClass;
  const FindView _findView;
  const std::string _key;
  const std::shared_ptr<IWindowCatalogue> _windows;
  const std::shared_ptr<PoolAssets> _assets;
  const std::shared_ptr<PrefabsPoolCore> _pool;
};

// The same for a shared view.
class SharedView final : public Object {
 public:
  explicit SharedView(std::shared_ptr<IViewLoaderBase> loader) : _loader(std::move(loader)) {}

  Task<> Prewarm(ResourcesPtr resources, CancellationToken token);
  Task<AnyRef> Load(ResourcesPtr resources, CancellationToken token, Ref<Transform> parent);

 private:
  void Leave();

  const std::shared_ptr<IViewLoaderBase> _loader;
  Task<AnyRef> _view;  // perhaps still on its way
  std::shared_ptr<ControllerResources> _resources;
  CancellationTokenSource _abandoned;
  int _referenceCount = 0;
};

}  // namespace detail

template <class TViewPrefab, class TViewInterface>
class ViewLoader final : public Implements<IViewLoader<TViewInterface>> {
 public:
  ViewLoader(Resolver& services, std::string key)
      : _pool(New<detail::ViewPool>(services, Type::Of<TViewPrefab>(), &FindView, std::move(key))) {}

  Task<> Prewarm(ResourcesPtr resources, CancellationToken token, int size) override {
    return _pool->Prewarm(std::move(resources), std::move(token), size);
  }
  Task<Ref<TViewInterface>> Load(ResourcesPtr resources, CancellationToken token, Ref<Transform> parent) override {
    const auto view = co_await _pool->Get(std::move(resources), std::move(token), parent);
    co_return Ref<TViewPrefab>(static_cast<TViewPrefab*>(view.Get()));
  }

 private:
  static Ref<Component> FindView(GameObject& object) { return object.GetComponent<TViewPrefab>(); }

  const std::shared_ptr<detail::ViewPool> _pool;
};

// One view for all who hold it: it is loaded for the first, stands where the first wanted it, and goes with the last.
template <class TViewInterface>
class SharedViewLoader final : public Implements<ISharedViewLoader<TViewInterface>> {
 public:
  explicit SharedViewLoader(std::shared_ptr<IViewLoader<TViewInterface>> loader)
      : _view(New<detail::SharedView>(std::move(loader))) {}

  Task<> Prewarm(ResourcesPtr resources, CancellationToken token) override {
    return _view->Prewarm(std::move(resources), std::move(token));
  }
  Task<Ref<TViewInterface>> Load(ResourcesPtr resources, CancellationToken token, Ref<Transform> parent) override {
    const auto view = co_await _view->Load(std::move(resources), std::move(token), parent);
    co_return Ref<TViewInterface>(static_cast<TViewInterface*>(view.Pointer()), view.Id());
  }

 private:
  const std::shared_ptr<detail::SharedView> _view;
};

// Loads views whose interface is known only when the program runs. Raises a key-not-found error when none is
// registered.
class ViewLoaderManager final : public Object {
 public:
  explicit ViewLoaderManager(std::shared_ptr<Resolver> resolver) : _resolver(std::move(resolver)) {}

  Task<AnyRef> Load(Type view, ResourcesPtr resources, CancellationToken token, Ref<Transform> parent);
  Task<> Prewarm(Type view, ResourcesPtr resources, CancellationToken token, int size);

 private:
  const std::shared_ptr<Resolver> _resolver;
};

class SharedViewLoaderManager final : public Object {
 public:
  explicit SharedViewLoaderManager(std::shared_ptr<Resolver> resolver) : _resolver(std::move(resolver)) {}

  std::shared_ptr<ISharedViewLoaderBase> GetBaseViewLoader(Type view) const;
  Task<AnyRef> Load(Type view, ResourcesPtr resources, CancellationToken token, Ref<Transform> parent);
  Task<> Prewarm(Type view, ResourcesPtr resources, CancellationToken token);

 private:
  const std::shared_ptr<Resolver> _resolver;
};

namespace detail {

// Leads from a view's interface to its loader.
template <class Loader>
struct ViewLoaderLink {
  Type view;
  std::shared_ptr<Loader> (*resolve)(Resolver& resolver);
};

template <class Loader, class TypedLoader, class TViewInterface>
void Link(ContainerBuilder& builder) {
  builder.RegisterInstance(std::make_shared<ViewLoaderLink<Loader>>(ViewLoaderLink<Loader>{
      Type::Of<TViewInterface>(),
      [](Resolver& resolver) -> std::shared_ptr<Loader> { return resolver.Resolve<TypedLoader>(); }}));
}

template <class TViewInterface>
void RegisterShared(ContainerBuilder& builder) {
  builder.Register<SharedViewLoader<TViewInterface>>(Lifetime::Singleton)
      .template As<ISharedViewLoader<TViewInterface>>();
  Link<ISharedViewLoaderBase, ISharedViewLoader<TViewInterface>, TViewInterface>(builder);
}

}  // namespace detail

// Without a key the view is a window, whose template the window catalogue knows.
template <class TViewPrefab, class TViewInterface>
void RegisterViewLoader(ContainerBuilder& builder, std::string key = {}) {
  builder.RegisterFactory<IViewLoader<TViewInterface>>(Lifetime::Singleton, [key = std::move(key)](Resolver& services) {
    return New<ViewLoader<TViewPrefab, TViewInterface>>(services, key);
  });
  detail::Link<IViewLoaderBase, IViewLoader<TViewInterface>, TViewInterface>(builder);
}

template <class TViewPrefab, class TViewInterface>
void RegisterSharedViewLoader(ContainerBuilder& builder, std::string key = {}) {
  RegisterViewLoader<TViewPrefab, TViewInterface>(builder, std::move(key));
  detail::RegisterShared<TViewInterface>(builder);
}

void RegisterViewLoaderManagers(ContainerBuilder& builder);

}  // namespace game
