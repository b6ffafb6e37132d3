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
  if (!loader) throw KeyNotFoundException(Format("No loader is registered for the view {0}.", view.Name()));
  return loader;
}

}  // namespace

Task<AnyRef> ViewLoaderManager::Load(Type view, ResourcesPtr resources, CancellationToken token,
                                     Ref<Transform> parent) {
  return Get<IViewLoaderBase>(*_resolver, view)->LoadDefault(std::move(resources), std::move(token), parent);
}

Task<> ViewLoaderManager::Prewarm(Type view, ResourcesPtr resources, CancellationToken token, int size) {
  return Get<IViewLoaderBase>(*_resolver, view)->Prewarm(std::move(resources), std::move(token), size);
}

std::shared_ptr<ISharedViewLoaderBase> SharedViewLoaderManager::GetBaseViewLoader(Type view) const {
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
