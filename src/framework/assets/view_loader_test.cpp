/*
 * Checks that views go back when their caller's resources end, and that a shared view lasts from
 * its first holder to its last. The fixture builds a container with one window view and one view
 * with a key, and the first test loads through it. The second test puts a loader that is answered
 * by hand beneath a shared one, so that cancelling and leaving can come before the answer.
 */
#include "framework/assets/view_loader.h"

#include <gmock/gmock.h>

#include "framework/logging/log_manager.h"
#include "platform/device/application.h"
#include "platform/scene/component_classes.h"
#include "platform/scene/scenes.h"
#include "platform/tasks/frame_loop.h"
#include "platform/testing/frames.h"
#include "platform/testing/temporary_folder.h"

namespace game {
namespace {

class IShopView : public virtual Object {};
class ShopView final : public Component, public Implements<IShopView> {};
class IBankView : public virtual Object {};
class BankView final : public Component, public Implements<IBankView> {};

class Windows final : public Implements<IWindowCatalogue> {
 public:
  std::string KeyOf(Type windowClass) const override { return windowClass.Name(); }
};

class ViewLoaderTest : public ::testing::Test {
 protected:
  ViewLoaderTest() {
    ComponentClasses::Register<ShopView, BankView>();
    PoolingInstaller::RegisterComponents();
    Assets::UseFolder(_folder.Path());
    ContainerBuilder builder;
    builder.RegisterFunction<std::shared_ptr<ILogger>(Type)>(
        [](Type type) { return LogManager::GetLogger(type.Name()); });
    builder.RegisterFunction<std::shared_ptr<IAssetProvider>()>([] { return New<AddressedAssetProvider>(nullptr); });
    PoolingInstaller::RegisterDefaultPoolStrategy(builder);
    builder.Register<Windows>(Lifetime::Singleton).AsImplementedInterfaces();
    // Without a key, so its template key comes from Windows and is the class's name. This
    // registers a plain and a shared loader, while BankView gets only the plain one.
    RegisterSharedViewLoader<ShopView, IShopView>(builder);
    RegisterViewLoader<BankView, IBankView>(builder, "Bank/BankView");
    builder.Register<ViewLoaderManager>(Lifetime::Singleton);
    builder.Register<SharedViewLoaderManager>(Lifetime::Singleton);
    container = builder.Build();
  }
  ~ViewLoaderTest() override {
    container->Dispose();
    FrameLoop::RunFrame({});
    Scenes::Clear();
    // The members are destroyed after this body, so the assets have left the temporary folder
    // before it goes.
    Assets::UseFolder(Application::ContentFolder());
  }

  TemporaryFolder _folder;
  std::shared_ptr<Resolver> container;
  Ref<Transform> parent = GameObject::Create("Parent")->GetTransform();
};

TEST_F(ViewLoaderTest, ViewsGoBackWithTheirResources) {
  const auto resources = New<ControllerResources>();
  EXPECT_TRUE(Finish(container->Resolve<IViewLoader<IBankView>>()->Load(resources, {}, parent)));
  EXPECT_EQ(parent->ChildCount(), 1);
  resources->Dispose();
  EXPECT_EQ(parent->ChildCount(), 0);

  const auto manager = container->Resolve<ViewLoaderManager>();
  const auto shop = Finish(manager->Load(Type::Of<IShopView>(), New<ControllerResources>(), {}, parent));
  // Pointer() carries no type, so it has to be cast to the interface it was stored as before the
  // class can be checked.
  EXPECT_TRUE(dynamic_cast<ShopView*>(static_cast<IShopView*>(shop.Pointer())));
  // Links are kept by interface, so the class itself finds none, and the call throws before there
  // is a task.
  EXPECT_THROW(manager->Load(Type::Of<ShopView>(), resources, {}, parent).Forget(), KeyNotFoundException);
  EXPECT_FALSE(container->Resolve<SharedViewLoaderManager>()->GetBaseViewLoader(Type::Of<IBankView>()));
}

// Answers when the test wants it to.
class SlowLoader final : public Implements<IViewLoader<IShopView>> {
 public:
  Task<> Prewarm(ResourcesPtr, CancellationToken, int) override { return CompletedTask(); }
  Task<Ref<IShopView>> Load(ResourcesPtr resources, CancellationToken token, Ref<Transform>) override {
    ++loads;
    // A new source for each load, so that the test's answer goes to the latest one.
    answer = {};
    tokens.push_back(token);
    const auto view = co_await answer.Task();
    // Runs at once if the resources ended during the wait, which is how a late view counts as
    // returned.
    resources->Attach([this] { ++returned; });
    co_return view;
  }
  TaskCompletionSource<Ref<IShopView>> answer;
  std::vector<CancellationToken> tokens;
  int loads = 0;
  int returned = 0;
};

TEST_F(ViewLoaderTest, ASharedViewIsLoadedForTheFirstAndGoesWithTheLast) {
  const auto inner = New<SlowLoader>();
  const auto loader = New<SharedViewLoader<IShopView>>(inner);
  const Ref<IShopView> view = parent->GetGameObject()->AddComponent<ShopView>();
  auto a = New<ControllerResources>();
  auto b = New<ControllerResources>();
  CancellationTokenSource impatient;
  const auto first = loader->Load(a, impatient.Token(), parent);
  const auto second = loader->Load(b, {}, parent);
  impatient.Cancel();
  EXPECT_EQ(first.Status(), TaskStatus::Cancelled);
  a->Dispose();
  inner->answer.TrySetResult(view);
  EXPECT_EQ(Finish(second), view);
  // The count went 1, 2, then 1 when a ended, and is now 2 again with b holding twice. The end of
  // b therefore leaves twice, but returns the view once.
  EXPECT_EQ(Finish(loader->Load(b, {}, parent)), view);
  EXPECT_EQ(inner->loads, 1);
  EXPECT_EQ(inner->returned, 0);
  b->Dispose();
  EXPECT_EQ(inner->returned, 1);

  // All leave while it is on its way: it goes back at once, and the next gets another one.
  auto c = New<ControllerResources>();
  const auto late = loader->Load(c, {}, parent);
  c->Dispose();
  EXPECT_TRUE(inner->tokens.back().IsCancelled());
  inner->answer.TrySetResult(view);
  EXPECT_EQ(inner->returned, 2);
  // The resources have ended, so the count falls back to 0 within the call and the inner loader
  // isn't asked. That makes the next load the third, not the fourth.
  EXPECT_EQ(loader->Load(c, {}, parent).Status(), TaskStatus::Cancelled);
  const auto next = loader->Load(New<ControllerResources>(), {}, parent);
  EXPECT_EQ(inner->loads, 3);
  EXPECT_FALSE(next.IsDone());
  // Lets the last load finish, so that its coroutine isn't left waiting.
  inner->answer.TrySetResult(view);
}

}  // namespace
}  // namespace game
