// The reveals of a new unit and of a new skin, with the model in the hangar behind them.
#include "features/collection/cards/unit_signs.h"
#include "features/hangar/hangar_controller.h"
#include "features/hangar/hangar_slot_loader.h"
#include "features/reveals/reveal_screen.h"
#include "framework/locators/global_services.h"
#include "framework/logging/log_manager.h"
#include "framework/scene/view_extensions.h"
#include "meta/rules/card_collection.h"
#include "meta/server/meta_server.h"
#include "platform/localisation/localisation.h"
#include "platform/tasks/frame_loop.h"
#include "protomodel/config/config.h"
#include "protomodel/player/inventory/inventory.h"
#include "protomodel/player/profile.h"
#include "protomodel/unitskin/unitSkin.proto.h"
#include "services/guidance/game_triggers.h"
#include "ui/items/card_parts.h"
#include "ui/items/item_picture.h"
#include "ui/items/item_titles.h"
#include "ui/items/meta_voice_player.h"
#include "ui/items/rarity_views.h"
#include "ui/items/skin_bonuses.h"
#include "ui/items/tag_views.h"
#include "ui/items/unit_figures.h"
#include "ui/items/unit_stats.h"
#include "ui/routes/reward_states.h"
#include "ui/visual/visual_config.h"
#include "ui/widgets/text_view.h"

namespace game::reveals {
namespace {

using hangar::CameraHorizontalPosition;
using hangar::HangarSlotLoader;
using protomodel::cards::Card;
using protomodel::cards::CardConfig;

const LoggerOf<class NewUnitState> s_log;

// Its complement is the mask with which ShowCard takes this tag out of a card's visible tags.
constexpr auto kConquerorTag = static_cast<std::int64_t>(simulation::EntityTag::Conqueror);
constexpr float kSkinMoveSeconds = 1;

// Both states ask this in CanShow, so that Prepare can take the card from the configuration with
// At.
bool IsConfigured(const std::string& cardId) {
  if (MetaServer::Config()->cards.Get(cardId)) return true;
  s_log.Error("Failed to find card config by id: {0}", cardId);
  return false;
}

std::string UnitName(const std::string& cardId) {
  const auto* const look = VisualConfigProvider::SquadResourcesConfig().TryGetResource(cardId);
  return look ? Translate(look->nameLocKey) : "";
}

// The player's card, or a new one if the unit isn't his yet.
Card CardToShow(const std::string& cardId) {
  // The card is returned as a copy, so the screen doesn't change with the inventory while it is
  // open. A unit that isn't owned gets a fresh card, or an empty one if none can be created.
  const auto profile = MetaServer::Profile();
  if (const auto& card = profile->inventory.OrEmpty().cards.Get(cardId)) return *card;
  s_log.Warning("Failed to find card by id: {0}", cardId);
  return CardCollection::Create(cardId, *MetaServer::Config()).value_or(Card());
}

// What the state hands to the view, as copies of the configuration and the card. With
// useAlreadyLoadedUnitScene the hangar holds the unit already, and the view neither loads it nor
// resets it on hiding.
struct NewUnitUIViewModel {
  CardConfig cardConfig;
  Card card;
  NewUnitViewStage viewStage{};
  bool useAlreadyLoadedUnitScene = false;
};

class INewUnitUIView : public IRevealView<NewUnitUIViewModel> {};

// Puts the unit in the middle of the hangar, and later moves the camera aside to make room for the texts.
class NewUnitSceneLoader final : public Component {
 public:
  // The id is taken by value because the coroutine still needs it after its first wait, when the
  // caller's string may be gone.
  Task<> Load(std::string cardId, NewUnitViewStage stage, CancellationToken token) {
    const auto slot = co_await HangarSlotLoader::Instance()->LoadSingleHangar(
        cardId, CameraHorizontalPosition::Center, HangarModelType::Unit, false, true, token);
    if (token.IsCancelled()) co_return;
    // The slot may come back empty or with another unit. The load then ends here, and no skin,
    // voice or camera move follows.
    if (!slot->Unit() || slot->Unit()->cardId != cardId) co_return s_log.Error("Unit {0} resource is null", cardId);
    slot->Unit()->SetShowImmediately(true);
    co_await slot->Unit()->ApplyCurrentSkin();
    _rotator->Init(slot);
    // The voice player is optional: where none is registered, the reveal goes on without a voice.
    if (std::shared_ptr<IMetaVoicePlayer> voices; GlobalServices::TryGet(voices))
      voices->TryPlayVoice(cardId, MetaVoiceTarget::NewWindow, token);
    // Not awaited, so Load ends once the model is in place. With the default times the camera
    // would hold it back for 3 + 1.5 = 4.5 seconds in the NewUnit stage.
    WaitAndPlayCameraMoveAnimation(slot, stage, token).Forget();
  }

  // The view calls this directly when the scene is there already. In the NewUnit stage the unit
  // stays in the middle for _stage1AnimTime first; otherwise the move starts at once.
  Task<> WaitAndPlayCameraMoveAnimation(Ref<hangar::HangarSlot> slot, NewUnitViewStage stage, CancellationToken token) {
    if (stage == NewUnitViewStage::NewUnit) co_await DelaySeconds(_stage1AnimTime, token);
    co_await slot->MoveSlotAnimated(CameraHorizontalPosition::UnitInfo, _stage2AnimTime, token);
  }

  void Visit(Fields& fields) override {
    fields("_rotator", _rotator, ".");
    fields("_stage1AnimTime", _stage1AnimTime);
    fields("_stage2AnimTime", _stage2AnimTime);
  }

 private:
  Ref<hangar::UnitRotator> _rotator;
  float _stage1AnimTime = 3;
  float _stage2AnimTime = 1.5f;
};

// The unit's figures at its present level.
class NewUnitInfo final : public Component {
 public:
  // The two costs come straight from the configuration, while the other figures must have been
  // worked out for the card's level beforehand.
  void SetUp(const protomodel::cards::CombatValues& calculated, const protomodel::cards::CombatParameters& configured) {
    _figures.Show(calculated);
    _supplyCost->ApplyValue(configured.supplyCost);
    _teamPointsCost->ApplyValue(configured.teamPointCost);
  }

  void Show() { SetVisible(Ref(this), true); }
  void Hide() { SetVisible(Ref(this), false); }

  void Visit(Fields& fields) override {
    _figures.Visit(fields);
    fields("_supplyCost", _supplyCost);
    fields("_teamPointsCost", _teamPointsCost);
  }

 private:
  UnitFigures _figures;
  Ref<TextView> _supplyCost;
  Ref<TextView> _teamPointsCost;
};

// Shows a unit in one of two stages: NewUnit has the announcement and a continue button, Details
// has a header and the figures.
class NewUnitUIView final : public RawLightUIWindow<NewUnitUIView>, public Implements<INewUnitUIView> {
 public:
  // The returned task is the hangar's load, so whoever awaits Init waits for the model too. With a
  // scene that is there already, the task is complete at once.
  Task<> Init(NewUnitUIViewModel model, CancellationToken token) override {
    // Stored first, since ShowCard and ShowInfo read the card from _model.
    _model = std::move(model);
    const bool isNew = _model.viewStage == NewUnitViewStage::NewUnit;
    SetVisible(_newUnitBlock, isNew);
    SetVisible(_continueButton, isNew);
    SetVisible(_header, !isNew);
    ShowCard(_model.cardConfig, token);
    // Hidden until ShowInfo has filled it, so that figures of an earlier unit can't be seen. In
    // the NewUnit stage ShowInfo isn't called.
    _info->Hide();
    if (!isNew) ShowInfo(token).Forget();
    if (!_model.useAlreadyLoadedUnitScene) return _unitSceneLoader->Load(_model.cardConfig.id, _model.viewStage, token);
    // Load is skipped, and with it the voice, the skin and the rotator's setup: the slot is used
    // as it stands.
    _unitSceneLoader->WaitAndPlayCameraMoveAnimation(HangarSlotLoader::Instance()->Slot(), _model.viewStage, token)
        .Forget();
    return CompletedTask();
  }

  Task<> ShowView(CancellationToken token, bool isAnimated) override {
    co_await RawLightWindow::ShowView(token, isAnimated);
    if (_animator && _model.viewStage == NewUnitViewStage::Details) _animator->SetTrigger("Details");
  }
  Task<> HideView(CancellationToken token, bool isAnimated) override {
    // Resets the hangar only if this view had the unit loaded. A scene that was there before the
    // window keeps its unit.
    if (!_model.useAlreadyLoadedUnitScene) HangarSlotLoader::Instance()->ResetPreviousUnitResource();
    return RawLightWindow::HideView(token, isAnimated);
  }

  void Visit(Fields& fields) override {
    UIWindow::Visit(fields);
    fields("_unitSceneLoader", _unitSceneLoader);
    fields("_titleView", _titleView);
    fields("_emblem", _emblem);
    fields("_battleRole", _battleRole);
    fields("_mastery", _mastery);
    fields("_unitSignsView", _unitSignsView);
    fields("_tags", _tags);
    fields("_info", _info);
    fields("_animator", _animator, ".");
    fields("_continueButton", _continueButton);
    fields("_header", _header);
    fields("_newUnitBlock", _newUnitBlock);
  }

 private:
  void OnAwake() override { _continueButton->Clicked.Subscribe(this, &NewUnitUIView::InvokeBackButton); }
  void OnDestroy() override { _assets.Release(); }

  void ShowCard(const CardConfig& card, CancellationToken token) {
    _titleView->Init(ItemTitleModel::Of(card.id));
    _emblem->SetSprite(VisualConfigProvider::NationResourcesConfig().GetResource(card.nation).UnitInfoWindowIcon);
    const auto* const look = VisualConfigProvider::SquadResourcesConfig().TryGetResource(card.id);
    // The card's own role text comes first. If it is empty, the visual resource's description
    // takes its place; with neither, the empty text is passed on.
    _battleRole->SetText(
        Translate(card.BattleRoleText.empty() && look ? look->descLocKey : std::string(card.BattleRoleText)));
    _mastery->SetLevel(_model.card.masteryLevel);
    _unitSignsView->Init(collection::UnitSignsModelCreator().Create(card.id));
    // If the Conqueror bit were 4, visible tags of 13 (8 + 4 + 1) would be shown as 9 (8 + 1). The
    // other tags stay as they are.
    _tags->SetTags(static_cast<simulation::EntityTag>(card.visibleTags & ~kConquerorTag), _assets.Get(), token)
        .Forget();
  }

  // The base parameters have to be waited for. The card's level, sublevel and mastery are then
  // applied to them, and the panel appears once its texts are set.
  Task<> ShowInfo(CancellationToken token) {
    const auto base = co_await WithCancellation(UnitStatsUtils::GetBaseParameters(_model.cardConfig.id), token);
    const auto& card = _model.card;
    _info->SetUp(UnitStatsUtils::CalculateParameters(base, card.id, card.level, card.subLevel, card.masteryLevel),
                 _model.cardConfig.combatParameters.OrEmpty());
    _info->Show();
  }

  Ref<NewUnitSceneLoader> _unitSceneLoader;
  Ref<ItemTitleView> _titleView;
  Ref<Image> _emblem;
  Ref<Label> _battleRole;
  Ref<UnitCardMasteryWidget> _mastery;
  Ref<collection::UnitSignsView> _unitSignsView;
  Ref<UnitInfoTagView> _tags;
  Ref<NewUnitInfo> _info;
  Ref<Animator> _animator;
  Ref<UIButton> _continueButton;
  Ref<GameObject> _header;
  Ref<GameObject> _newUnitBlock;
  NewUnitUIViewModel _model;
  OwnAssets _assets;
};

class NewUnitState final : public OverlayState<INewUnitUIView, INewUnitState> {
 public:
  using OverlayState::OverlayState;

 private:
  bool CanShow(const NewUnitStatePayload& payload) override { return IsConfigured(payload.CardId); }

  Task<> Prepare(NewUnitStatePayload payload) override {
    // At relies on CanShow having refused an id that isn't configured. The window's work gets the
    // state's own token, so it doesn't outlast the state.
    return Window->Init({*MetaServer::Config()->cards.At(payload.CardId), CardToShow(payload.CardId), payload.ViewStage,
                         payload.UseAlreadyLoadedUnitScene},
                        UntilStop());
  }

  void OnCloseClick() override {
    // Fired before the base class handles the click, so the trigger doesn't depend on what closing
    // does.
    GameTriggersManager::Fire(NewUnitWindowClosed());
    OverlayState::OnCloseClick();
  }
};

class INewUnitSkinView : public IRevealView<NewUnitSkinStatePayload> {
 public:
  Event<> DetailsClicked;
};

class NewUnitSkinView final : public RawLightUIWindow<NewUnitSkinView>, public Implements<INewUnitSkinView> {
 public:
  // Completes without waiting for the hangar, unlike NewUnitUIView::Init: the texts are set while
  // the model may still be loading behind them.
  Task<> Init(NewUnitSkinStatePayload model, CancellationToken token) override {
    _model = std::move(model);
    const auto skin = *MetaServer::Config()->unitSkins.At(_model.SkinId);
    const auto* const look =
        VisualConfigProvider::CustomizationCardVisualConfig().TryGetCustomizationItemConfigContainer(skin.cardId,
                                                                                                     skin.id);
    _skinName->SetText(look ? Translate(look->CustomNameKey()) : "");
    _unitName->SetText(UnitName(skin.cardId));
    _rarityText->SetText(Translate(RarityResolver::GetRarityLocKeyByCustomization(skin.rarity)));
    _rarityView->Setup(skin.rarity);
    _skinBonuses->SetSkin(skin.id);
    SetVisible(_detailsButton, !_model.HideDetailsButton);
    ShowInHangar(skin.cardId, std::move(token)).Forget();
    return CompletedTask();
  }

  Task<> HideView(CancellationToken token, bool isAnimated) override {
    if (!_model.UseAlreadyLoadedScene) HangarSlotLoader::Instance()->ResetPreviousUnitResource();
    return RawLightWindow::HideView(token, isAnimated);
  }

  void Visit(Fields& fields) override {
    UIWindow::Visit(fields);
    fields("_skinName", _skinName);
    fields("_unitName", _unitName);
    fields("_rarityText", _rarityText);
    fields("_rarityView", _rarityView, "_rarityText");
    fields("_skinBonuses", _skinBonuses);
    fields("_detailsButton", _detailsButton);
    fields("_continueButton", _continueButton);
    fields("_hangarController", _hangarController);
  }

 private:
  void OnAwake() override {
    _continueButton->Clicked.Subscribe(this, &NewUnitSkinView::InvokeBackButton);
    _detailsButton->Clicked.PassTo(this, DetailsClicked);
  }

  // The id is taken by value: it comes from a local of Init, which returns while this coroutine
  // may still be waiting. With a loaded scene just the one-second move is left to do.
  Task<> ShowInHangar(std::string cardId, CancellationToken token) {
    if (!_model.UseAlreadyLoadedScene) {
      co_await _hangarController->LoadHangar(cardId, CameraHorizontalPosition::Center, false, true, token);
      if (token.IsCancelled()) co_return;
      co_await _hangarController->ApplySkin(_model.SkinId);
    }
    co_await _hangarController->MoveSlotAnimated(CameraHorizontalPosition::Center, kSkinMoveSeconds, token);
  }

  Ref<Label> _skinName;
  Ref<Label> _unitName;
  Ref<Label> _rarityText;
  Ref<UIRarityView> _rarityView;
  Ref<SkinBonuses> _skinBonuses;
  Ref<UIButton> _detailsButton;
  Ref<UIButton> _continueButton;
  Ref<hangar::HangarController> _hangarController;
  NewUnitSkinStatePayload _model;
};

class NewUnitSkinState final : public OverlayState<INewUnitSkinView, INewUnitSkinState> {
 public:
  using OverlayState::OverlayState;

 private:
  // A skin needs its own entry and that of its unit. The skin is tested first, since its cardId
  // can't be read without it.
  bool CanShow(const NewUnitSkinStatePayload& payload) override {
    const auto& skin = MetaServer::Config()->unitSkins.Get(payload.SkinId);
    if (!skin) s_log.Error("Failed to find skin config by id: {0}", payload.SkinId);
    return skin && IsConfigured(skin->cardId);
  }

  Task<> Prepare(NewUnitSkinStatePayload payload) override {
    // The payload is captured by copy, because the click comes after Prepare has returned.
    Listen(Window->DetailsClicked, [this, payload] {
      const std::string cardId = MetaServer::Config()->unitSkins.Get(payload.SkinId).OrEmpty().cardId;
      if (cardId.empty()) return;  // The configuration may have been replaced since.
      // The scene flag is passed on as it came. If it is false, the next window loads the unit
      // itself, although this one has had it in the hangar.
      const NewUnitStatePayload unit{cardId, NewUnitViewStage::Details, payload.UseAlreadyLoadedScene};
      End(GoTo<INewUnitState>(Services, unit)->IgnoreInHistory());
    });
    return Window->Init(payload, UntilStop());
  }
};

}  // namespace

// The two components are registered by class because they are parts of the unit's window and no
// screens of their own.
void RegisterUnitReveals(ContainerBuilder& builder) {
  ComponentClasses::Register<NewUnitSceneLoader, NewUnitInfo>();
  RegisterScreen<NewUnitState, NewUnitUIView, INewUnitUIView>(builder);
  RegisterScreen<NewUnitSkinState, NewUnitSkinView, INewUnitSkinView>(builder);
}

}  // namespace game::reveals
