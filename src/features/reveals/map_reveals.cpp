// The reveals of a new map, and of the game mode that its first map opens.
#include "features/reveals/map_states.h"
#include "features/reveals/reveal_screen.h"
#include "features/team_hub/maps/cake_map_kit.h"
#include "platform/localisation/localisation.h"
#include "platform/ui/image.h"
#include "platform/ui/label.h"
#include "ui/visual/visual_config.h"

namespace game::reveals {
namespace {

class INewMapView : public IRevealView<NewMapStatePayload> {};

// The map is a live preview: a kit made from a template renders into a texture that _mapViewImage
// displays. This view owns the kit from Init until ReleasePreview, which runs on hiding and on
// destruction.
class NewMapView final : public RawLightUIWindow<NewMapView>, public Implements<INewMapView> {
 public:
  Task<> Init(NewMapStatePayload model, CancellationToken token) override {
    // Dereferenced without a check, because NewMapState::CanShow turns away scenes that have no
    // resource.
    const auto& look = *VisualConfigProvider::MapResourcesConfig().GetResource(model.SceneName);
    _mapName->SetText(Translate(look.nameLocKey));
    // The kit goes into the field before Setup is awaited, so that ReleasePreview can find it if
    // the view is hidden in the meantime.
    const auto kit = _cakeMapKit = co_await _mapKitTemplate.Instantiate();
    co_await kit->Setup(look, true, false);
    // During the waits above the view may have been hidden and the kit destroyed. The image must
    // not be given a texture then.
    if (!kit || token.IsCancelled()) co_return;
    _mapViewImage->SetTexture(kit->RenderTexture());
    kit->ResetCamera();
    kit->AnimatePinsGeneric();
  }

  Task<> HideView(CancellationToken token, bool isAnimated) override {
    // The preview is released only after the window has gone, so the picture doesn't turn blank
    // while it is still in view.
    co_await RawLightWindow::HideView(token, isAnimated);
    ReleasePreview();
  }

  void Visit(Fields& fields) override {
    UIWindow::Visit(fields);
    fields("_mapName", _mapName);
    fields("_mapKitTemplate", _mapKitTemplate);
    fields("_mapViewImage", _mapViewImage);
    fields("_continueButton", _continueButton);
  }

 private:
  void OnAwake() override { _continueButton->Clicked.Subscribe(this, &NewMapView::InvokeBackButton); }
  // Covers a window that is destroyed without being hidden first. After a normal hide the field is
  // already empty, and nothing more happens.
  void OnDestroy() override { ReleasePreview(); }

  void ReleasePreview() {
    // Emptying the field first makes a second call return at once, so the kit is destroyed only
    // once.
    const auto kit = std::exchange(_cakeMapKit, nullptr);
    if (!kit) return;
    // The image drops the texture before the kit that supplied it is cleared. On destruction the
    // image itself may already be gone.
    if (_mapViewImage) _mapViewImage->SetTexture(nullptr);
    kit->Clear();
    Destroy(kit->GetGameObject());
  }

  Ref<Label> _mapName;
  AssetReference<team_hub::CakeMapKit> _mapKitTemplate;
  Ref<RawImage> _mapViewImage;
  Ref<UIButton> _continueButton;
  Ref<team_hub::CakeMapKit> _cakeMapKit;
};

class NewMapState final : public OverlayState<INewMapView, INewMapState> {
 public:
  using OverlayState::OverlayState;

 private:
  bool CanShow(const NewMapStatePayload& payload) override {
    return VisualConfigProvider::MapResourcesConfig().GetResource(payload.SceneName) != nullptr;
  }
  Task<> Prepare(NewMapStatePayload payload) override { return Window->Init(std::move(payload), UntilStop()); }
};

class INewGameModeView : public Implements<IUISystem> {
 public:
  Event<> ContinueClicked;
};

// What it announces is written in its template.
class NewGameModeView final : public RawLightUIWindow<NewGameModeView>, public Implements<INewGameModeView> {
 public:
  Task<> ShowView(CancellationToken token, bool isAnimated) override {
    co_await RawLightWindow::ShowView(token, isAnimated);
    // Set only after the base has shown the window, since an animator that is inactive would not
    // keep it.
    if (_animator) _animator->SetBool("Shown", true);
  }
  Task<> HideView(CancellationToken token, bool isAnimated) override {
    _animator->SetBool("Shown", false);
    return RawLightWindow::HideView(token, isAnimated);
  }

  void Visit(Fields& fields) override {
    UIWindow::Visit(fields);
    fields("_continueButton", _continueButton);
    fields("_animator", _animator, ".");
  }

 private:
  void OnAwake() override { _continueButton->Clicked.PassTo(this, ContinueClicked); }

  Ref<UIButton> _continueButton;
  Ref<Animator> _animator;
};

class NewGameModeState final : public OverlayState<INewGameModeView, INewGameModeState> {
 public:
  using OverlayState::OverlayState;

 private:
  Task<> Prepare(NewGameModeStatePayload payload) override {
    // The scene is copied into the handler, because the payload no longer exists when the button
    // is clicked. An empty scene leads back. Any other leads on to the reveal of that map, marked
    // to be left out of the history.
    Listen(Window->ContinueClicked, [this, scene = payload.SceneName] {
      End(scene.empty() ? StateMachineInstruction::GoBack : GoTo<INewMapState>(Services, {scene})->IgnoreInHistory());
    });
    return CompletedTask();
  }
};

}  // namespace

void RegisterMapReveals(ContainerBuilder& builder) {
  RegisterScreen<NewMapState, NewMapView, INewMapView>(builder);
  RegisterScreen<NewGameModeState, NewGameModeView, INewGameModeView>(builder);
}

}  // namespace game::reveals
