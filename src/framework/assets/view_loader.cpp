/*
 * Finds the loader linked to a view's interface and ties each view to its caller's resources. A
 * pooled load takes a share of the template and the pool, gets a view through it, and attaches the
 * return of both to the resources. A shared load counts its holders around a single load, which
 * has resources and a token of its own, and gives that up when the count falls to 0.
 */
#include "framework/assets/view_loader.h"

namespace game {
namespace {

template <class Loader>
std::shared_ptr<Loader> Find(Resolver& resolver, Type view) {
  for (const auto& link : resolver.ResolveAll<detail::ViewLoaderLink<Loader>>())
    if (link->view == view) return link->resolve(resolver);
  return nullptr;
}

template <class Loader>
std::shared_ptr<Loader> Get(Resolver& resolver, Type view) {
  auto loader = Find<Loader>(resolver, view);
  // Reaches callers of the managers directly and not through a task, because the managers' methods
  // aren't coroutines.
  if (!loader) throw KeyNotFoundException(Format("No loader is registered for the view {0}.", view.Name()));
  return loader;
}

}  // namespace

namespace detail {

// Keeps the template loaded and the pool filled until it is disposed.
class ViewPool::Share final : public Implements<IDisposable> {
 public:
  Share(Subscription hold, std::shared_ptr<PrefabsPoolCore> pool) : views(std::move(pool)), _hold(std::move(hold)) {}

  void Dispose() override {
    _hold.End();
    views.Dispose();
  }

  PoolShare views;

 private:
  Subscription _hold;
};

// The catalogue is resolved only for an empty key, so a view with a key needs none registered.
ViewPool::ViewPool(Resolver& services, Type viewClass, FindView findView, std::string key)
    : _viewClass(viewClass),
      _findView(findView),
      _key(std::move(key)),
      _windows(_key.empty() ? services.Resolve<IWindowCatalogue>() : nullptr),
      _assets(New<PoolAssets>(*services.Resolve<AssetProviderFactory>())),
      _pool(New<PrefabsPoolCore>(
          viewClass, services.Resolve<ICreatePoolStrategy>(), services.Resolve<IGetPoolStrategy>(),
          services.Resolve<IReturnPoolStrategy>(),
          (*services.Resolve<std::function<std::shared_ptr<ILogger>(Type)>>())(Type::Of<ViewPool>()))) {}

Task<std::shared_ptr<ViewPool::Share>> ViewPool::TakeShare(int size, CancellationToken token) {
  const auto key = _windows ? _windows->KeyOf(_viewClass) : _key;
  // Taken before the load and then moved into the share, so that the hold has no gap.
  auto hold = _assets->Hold();
  const auto prefab = _findView(*co_await _assets->LoadTemplate(key, token));
  if (!prefab)
    throw AssetsPrefabsPoolProviderException(
        Format("LoadAsync returned prefab without {0} component for ${1}", _viewClass.Name(), key));
  // A load cancelled meanwhile stops here, before it adds to a pool for which it would get no
  // share.
  token.ThrowIfCancelled();
  _pool->AddReference(prefab, size);
  co_return New<Share>(std::move(hold), _pool);
}

Task<> ViewPool::Prewarm(ResourcesPtr resources, CancellationToken token, int size) {
  resources->Attach(co_await TakeShare(size, std::move(token)));
}

Task<Ref<Component>> ViewPool::Get(ResourcesPtr resources, CancellationToken token, Ref<Transform> parent) {
  const auto share = co_await TakeShare(1, std::move(token));
  Ref<Component> view;
  try {
    view = share->views.Get(parent);
  } catch (...) {
    // Nothing is attached to the resources yet, so their end wouldn't dispose this share.
    share->Dispose();
    throw;
  }
  resources->Attach([share, view] {
    share->views.Return(view);
    share->Dispose();
  });
  co_return view;
}

Task<> SharedView::Prewarm(ResourcesPtr resources, CancellationToken token) {
  return _loader->Prewarm(std::move(resources), std::move(token), 1);
}

Task<AnyRef> SharedView::Load(ResourcesPtr resources, CancellationToken token, Ref<Transform> parent) {
  // Counted first, because Attach() runs its action at once when the resources have already ended:
  // for a sole caller the count then goes 0, 1, 0.
  ++_referenceCount;
  resources->Attach([self = SharedOf(this)] { self->Leave(); });
  if (_referenceCount == 0) throw OperationCancelledException();  // the caller has ended: it would never return it
  // A load that is running or has succeeded is shared. It starts again after an error, or when the
  // view is no longer there.
  if (!_view || (_view.IsDone() && (_view.Error() || !_view.Result()))) {
    _resources = New<ControllerResources>();
    // The token is the shared view's own, so one impatient caller can't stop the load for the
    // others.
    _view = _loader->LoadDefault(_resources, _abandoned.Token(), parent);
  }
  // Cancelling ends only this caller's wait. It still counts as a holder until its resources end.
  co_return co_await WithCancellation(_view, std::move(token));
}

void SharedView::Leave() {
  if (--_referenceCount > 0) return;
  // The new source is in place before the old one is cancelled, so the next load doesn't begin
  // with a cancelled token.
  std::exchange(_abandoned, {}).Cancel();
  _view = {};
  if (const auto resources = std::exchange(_resources, nullptr)) resources->Dispose();
}

}  // namespace detail

Task<AnyRef> ViewLoaderManager::Load(Type view, ResourcesPtr resources, CancellationToken token,
                                     Ref<Transform> parent) {
  return Get<IViewLoaderBase>(*_resolver, view)->LoadDefault(std::move(resources), std::move(token), parent);
}

Task<> ViewLoaderManager::Prewarm(Type view, ResourcesPtr resources, CancellationToken token, int size) {
  return Get<IViewLoaderBase>(*_resolver, view)->Prewarm(std::move(resources), std::move(token), size);
}

std::shared_ptr<ISharedViewLoaderBase> SharedViewLoaderManager::GetBaseViewLoader(Type view) const {
  // Null when no shared loader is linked to the view, where Load() and Prewarm() throw.
  return Find<ISharedViewLoaderBase>(*_resolver, view);
}

Task<AnyRef> SharedViewLoaderManager::Load(Type view, ResourcesPtr resources, CancellationToken token,
                                           Ref<Transform> parent) {
  return Get<ISharedViewLoaderBase>(*_resolver, view)->LoadDefault(std::move(resources), std::move(token), parent);
}

Task<> SharedViewLoaderManager::Prewarm(Type view, ResourcesPtr resources, CancellationToken token) {
  return Get<ISharedViewLoaderBase>(*_resolver, view)->Prewarm(std::move(resources), std::move(token));
}

void RegisterViewLoaderManagers(ContainerBuilder& builder) {
  builder.Register<ViewLoaderManager>(Lifetime::Singleton);
  builder.Register<SharedViewLoaderManager>(Lifetime::Singleton);
}

}  // namespace game
