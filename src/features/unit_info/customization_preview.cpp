/*
 * Shows the skins of a payload one after another, each on its unit's model in the hangar. The
 * state keeps the rewards and the position among them, and calls the window's Initialize for each
 * one it shows; the window fills its texts and loads the model in the background. Closing moves on
 * to the next reward, and ends the state after the last. The battle pass button is another way
 * out: the window raises BattlePassRequested, and the state turns it into a route.
 */
#include "features/hangar/hangar_controller.h"
#include "features/hangar/hangar_slot_loader.h"
#include "features/unit_info/unit_customization_widget.h"
#include "features/unit_info/unit_info_state.h"
#include "framework/logging/log_manager.h"
#include "framework/scene/view_extensions.h"
#include "meta/server/meta_server.h"
#include "platform/localisation/localisation.h"
#include "protomodel/config/config.h"
#include "protomodel/unitskin/unitSkin.proto.h"
#include "ui/items/tooltip_extensions.h"
#include "ui/routes/legacy_state_switcher.h"
#include "ui/routes/progress_states.h"
#include "ui/states/overlay_state.h"
#include "ui/visual/visual_config.h"
#include "ui/windows/register_screen.h"

namespace game::unit_info {
namespace {

using hangar::CameraHorizontalPosition;
using hangar::HangarSlotLoader;
using Reward = CustomizationPreviewPayload::Reward;

const LoggerOf<class CustomizationPreviewState> s_log;

class ICustomizationPreview : public Implements<IUISystem> {
 public:
  Event<int> BattlePassRequested;  // at this level
  virtual void Initialize(const Reward& reward) = 0;
};

class CustomizationPreviewWindow final : public RawLightUIWindow<CustomizationPreviewWindow>,
                                         public Implements<ICustomizationPreview> {
 public:
  // Runs again on the same window for each further reward, so what one reward shows has to be
  // hidden for the next if need be, as the SetActive calls do.
  void Initialize(const Reward& reward) override {
    const auto skin = *MetaServer::Config()->unitSkins.At(reward.SkinId);
    _unitId = skin.cardId;
    _label->Init(skin.id);
    // A reward without a chance counts as 0, which hides the block.
    const auto chance = reward.Chance.value_or(0);
    _chanceBlock->SetActive(chance > 0);
    _chanceText->SetText(TranslateWith("Shop/CHANCE_AMOUNT", chance));
    const auto* const look = VisualConfigProvider::SquadResourcesConfig().TryGetResource(_unitId);
    // A missing look costs only the name, which stays empty: the label, the button and the model
    // are still set up.
    if (!look) s_log.Error("Card {0} resource is null", _unitId);
    _unitName->SetText(look ? Translate(look->nameLocKey) : "");
    _battlePassBlockId = FindBattlePassBlock(skin.id);
    _openBattlePassButton->GetGameObject()->SetActive(_battlePassBlockId.has_value());
    ShowModel(skin.id, skin.cardId).Forget();
  }

  Task<> HideView(CancellationToken token, bool isAnimated) override {
    // Cancelled first, so that a load still under way fails the check in ShowModel and applies no
    // skin once the window is being hidden.
    _load.Cancel();
    HangarSlotLoader::Instance()->ResetPreviousUnitResource();
    return RawLightWindow::HideView(std::move(token), isAnimated);
  }

  void Visit(Fields& fields) override {
    UIWindow::Visit(fields);
    fields("_chanceBlock", _chanceBlock);
    fields("_unitName", _unitName);
    fields("_chanceText", _chanceText, "_chanceBlock/");
    fields("_label", _label);
    fields("_hangarController", _hangarController);
    fields("_infoButton", _infoButton);
    fields("_continueButton", _continueButton);
    fields("_openBattlePassButton", _openBattlePassButton);
  }

 private:
  void OnAwake() override {
    _infoButton->Clicked.Subscribe(this, &CustomizationPreviewWindow::OnInfoClick);
    _continueButton->Clicked.Subscribe(this, &CustomizationPreviewWindow::InvokeBackButton);
    _openBattlePassButton->Clicked.Subscribe(this, &CustomizationPreviewWindow::OnBattlePassClick);
  }
  void OnInfoClick() { TooltipExtensions::ShowCardTooltip(_unitId, _infoButton->GetTransform()->Position()); }
  // The button is active only when _battlePassBlockId holds a value, and the dereference depends
  // on that.
  void OnBattlePassClick() { BattlePassRequested.Raise(*_battlePassBlockId); }

  // Takes the ids by value: nobody awaits this coroutine, and the local skin in Initialize is gone
  // once that returns.
  Task<> ShowModel(std::string skinId, std::string cardId) {
    const auto load = _load.Begin(DestroyToken());
    co_await _hangarController->LoadHangar(cardId, CameraHorizontalPosition::Center, false, true, load);
    const auto slot = hangar::HangarController::Slot();
    // Much may have changed during the wait. If the load was cancelled, or the slot is empty or
    // holds another card, the skin has no unit to go on and is dropped.
    if (load.IsCancelled() || !slot->Unit() || slot->Unit()->cardId != cardId) co_return;
    co_await _hangarController->ApplySkin(skinId);
  }

  Ref<GameObject> _chanceBlock;
  Ref<Label> _unitName;
  Ref<Label> _chanceText;
  Ref<UICustomizationMetaLabel> _label;
  Ref<hangar::HangarController> _hangarController;
  Ref<UIButton> _infoButton;
  Ref<UIButton> _continueButton;
  Ref<UIButton> _openBattlePassButton;
  std::string _unitId;
  std::optional<int> _battlePassBlockId;
  LatestLoad _load;
};

class CustomizationPreviewState final : public OverlayState<ICustomizationPreview, ICustomizationPreviewState> {
 public:
  using OverlayState::OverlayState;

 private:
  // Prepare calls front(), which needs at least one reward, so an empty payload is logged and
  // refused here.
  bool CanShow(const CustomizationPreviewPayload& payload) override {
    if (payload.Rewards.empty())
      s_log.Error("Attempt to show {0} but rewards count is zero", "CustomizationPreviewState");
    return !payload.Rewards.empty();
  }
  Task<> Prepare(CustomizationPreviewPayload payload) override {
    _rewards = std::move(payload.Rewards);
    Window->Initialize(_rewards.front());
    Listen(Window->BattlePassRequested, [this](int blockId) {
      End(GoTo<IBattlePassWindowState>(Services, {.BlockId = blockId, .OpenOnRewardsPage = true}));
    });
    return CompletedTask();
  }
  // Where it lies on a screen, that one follows them, and ends too.
  bool HearsRequests(const CustomizationPreviewPayload& /*payload*/) override {
    return !Services->Resolve<ILegacyStateSwitcherObserver>()->OnStateRequested.HasHandlers();
  }

  void OnCloseClick() override {
    // With two rewards the first click makes _shown 1 and shows _rewards[1]; the second makes it
    // 2, which isn't below the size, and goes back. A single reward goes back at once.
    if (++_shown < _rewards.size())
      Window->Initialize(_rewards[_shown]);
    else
      End(StateMachineInstruction::GoBack);
  }

  std::vector<CustomizationPreviewPayload::Reward> _rewards;
  std::size_t _shown = 0;
};

}  // namespace

void RegisterCustomizationPreview(ContainerBuilder& builder) {
  RegisterScreen<CustomizationPreviewState, CustomizationPreviewWindow, ICustomizationPreview>(builder);
}

}  // namespace game::unit_info
