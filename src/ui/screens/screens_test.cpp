#include "ui/screens/screens.h"

#include <gmock/gmock.h>

#include "platform/core/container.h"
#include "platform/scene/scenes.h"
#include "platform/scene/template.h"
#include "platform/ui/ui_classes.h"
#include "ui/screens/window_buttons.h"
#include "ui/windows/ui_service.h"

namespace game {
namespace {

TEST(ScreenPartsTest, ScreensHearOfMissedClicksAndCameraDrags) {
  RegisterUIClasses();
  ContainerBuilder builder;
  RegisterScreenParts(builder);
  builder.Register<Dispatcher<IUIControllerEvent>>(Lifetime::Singleton);
  const auto container = builder.Build();
  const auto top = GameObject::Create<RectTransform>("Top")->GetTransform();
  const auto blocker = GameObject::Create("Blocker", top)->AddComponent<Canvas>();
  const auto service =
      New<UIService>(top, blocker, container->Resolve<Dispatcher<IUIControllerEvent>>(), [] { return 5; });

  const auto button = Instantiate(
      LoadTemplate("Button", R"({ "Button": {}, "UIButtonMissClick": {}, "CameraDragSelectableDisabler": {} })"));
  struct Listener : Object {
    void OnMissClick(const MissClicked& event) { position = event.position; }
    Vector2 position;
  };
  const auto listener = New<Listener>();
  UIService::Subscribe<MissClicked>(listener.get(), &Listener::OnMissClick);
  button->GetTransform()->SetPosition({30, 40, 0});
  button->GetComponent<Button>()->Clicked.Raise();
  EXPECT_EQ(listener->position, (Vector2{30, 40}));

  for (const bool isDragged : {true, false}) {
    UIService::RaiseNew<CameraDragStateChanged>([&](CameraDragStateChanged& event) { event.value = isDragged; });
    EXPECT_EQ(button->GetComponent<Button>()->IsInteractable(), !isDragged);
  }
  Scenes::Clear();
}

}  // namespace
}  // namespace game
