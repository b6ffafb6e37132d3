// The screen of one general.
#include "features/collection/generals/general_level_up.h"
#include "features/collection/generals/general_skills.h"
#include "features/collection/generals/general_views.h"
#include "features/collection/generals/generals.h"
#include "features/collection/generals/skill_descriptions.h"
#include "features/collection/generals/skill_row.h"
#include "framework/locators/global_services.h"
#include "meta/server/meta_server.h"
#include "platform/localisation/localisation.h"
#include "platform/scene/component_classes.h"
#include "protomodel/config/config.h"
#include "telemetry/analytics/zell_analytics.h"
#include "ui/items/higher_services.h"
#include "ui/items/rarity_views.h"
#include "ui/routes/card_states.h"
#include "ui/routes/jokers.h"
#include "ui/routes/legacy_state_switcher.h"
#include "ui/states/basic_view_state.h"
#include "ui/states/child_states.h"
#include "ui/states/register_screen.h"
#include "ui/visual/visual_config.h"

namespace game::collection {

class IGeneralInfoUIWindow : public Implements<IUISystem> {
 public:
  virtual void Initialize(const std::string& generalId) = 0;
};

class GeneralInfoUIWindow final : public RawLightUIWindow<GeneralInfoUIWindow>,
                                  public Implements<IGeneralInfoUIWindow> {
 public:
  void Initialize(const std::string& generalId) override {
    _generalId = generalId;
    const auto config = MetaServer::Config();
    auto& looks = VisualConfigProvider::GeneralResourcesConfig();
    auto* const look = looks.GetGeneralSettings(generalId);
    _generalPortrait->SetPortrait(look, DestroyToken()).Forget();
    _name->SetText(look ? Translate(look->NameLoc()) : "");
    _description->SetText(look ? Translate(look->InfoDescLoc()) : "");
    if (const auto& general = config->generalCards.Get(generalId)) {
      _type->SetText(Translate(looks.GetRarityLabelLocalization(general->rarity)));
      for (const auto& view : _rarityViews) view->Setup(general->rarity);
      ShowEmblem(general->nation).Forget();
    }
    _levelUp->Initialize(generalId);
    _shardsCounter->Initialize(generalId);
    _skills->Init(generalId, 0);
  }

  Task<> ShowView(CancellationToken token, bool isAnimated) override {
    ZellAnalytics::ShowWindow("General", _generalId, "uiWindow");
    co_await RawLightWindow::ShowView(token, isAnimated);
    GlobalServices::Get<IOfficerInfoSoundsService>()->PlayOfficerGreeting(_generalId);
    GlobalServices::Get<IJokerOfferService>()->TryShowOfferOnWindowOpen(_generalId, *MetaServer::Config(),
                                                                        *MetaServer::Profile());
  }

  Task<> HideView(CancellationToken token, bool isAnimated) override {
    GlobalServices::Get<IJokerOfferService>()->WindowClosed();
    GlobalServices::Get<IOfficerInfoSoundsService>()->Reset();
    return RawLightWindow::HideView(std::move(token), isAnimated);
  }

  void Visit(Fields& fields) override {
    UIWindow::Visit(fields);
    fields("_generalPortrait", _generalPortrait);
    fields("_name", _name);
    fields("_type", _type);
    fields("_description", _description);
    fields("_nationEmblem", _nationEmblem);
    fields("_shardsCounter", _shardsCounter);
    fields("_skills", _skills);
    fields("_levelUp", _levelUp);
    fields("_rarityViews", _rarityViews);
  }

 private:
  Task<> ShowEmblem(protomodel::cards::Nation nation) {
    const auto load = _emblemLoad.Begin(DestroyToken());
    const auto emblem = co_await VisualConfigProvider::NationResourcesConfig().GetResource(nation).LoadEmblem();
    if (!load.IsCancelled()) _nationEmblem->SetSprite(emblem);
  }

  Ref<GeneralPortraitWidget> _generalPortrait;
  Ref<Label> _name;
  Ref<Label> _type;
  Ref<Label> _description;
  Ref<Image> _nationEmblem;
  Ref<GeneralShardsCounter> _shardsCounter;
  Ref<SkillGroupViewBase> _skills;
  Ref<GeneralMetaLevelUpGroup> _levelUp;
  std::vector<Ref<UIRarityView>> _rarityViews;
  std::string _generalId;
  LatestLoad _emblemLoad;
};

namespace {

class GeneralInfoState final : public BasicViewState<IGeneralInfoUIWindow, GeneralInfoPayload>,
                               public virtual IGeneralInfoState {
 public:
  GeneralInfoState(std::shared_ptr<ISharedViewLoader<IGeneralInfoUIWindow>> loader,
                   std::shared_ptr<IUIContainer> container, std::shared_ptr<IUIInputActions> input,
                   std::shared_ptr<ILegacyStateSwitcherObserver> requests, std::shared_ptr<ChildStates> childStates)
      : BasicViewState(std::move(loader), std::move(container), std::move(input)),
        _requests(std::move(requests)),
        _childStates(std::move(childStates)) {}

 private:
  Task<> SetInitialViewState(GeneralInfoPayload payload, Ref<IGeneralInfoUIWindow> view, CancellationToken) override {
    view->Initialize(payload.GeneralId);
    return CompletedTask();
  }

  void SubscribeOnInput(Ref<IGeneralInfoUIWindow>) override {
    _subscriptions.push_back(_requests->OnStateRequested.Subscribe(
        [this](InstructionPtr instruction) { CompletionSource.TrySetResult(std::move(instruction)); }));
    _subscriptions.push_back(_requests->OnRunChildrenStateRequested.Subscribe([this](InstructionPtr instruction) {
      _childStates->Run(std::move(instruction), ControllerChildren, LifecycleCancellationToken()).Forget();
    }));
  }
  void UnsubscribeOnInput(Ref<IGeneralInfoUIWindow>) override { _subscriptions.clear(); }

  const std::shared_ptr<ILegacyStateSwitcherObserver> _requests;
  const std::shared_ptr<ChildStates> _childStates;
  std::vector<Subscription> _subscriptions;
};

}  // namespace

void RegisterGenerals(ContainerBuilder& builder) {
  ComponentClasses::Register<GeneralPortraitWidget, TooltipNationLevel, GeneralShardsCounter, GeneralMetaLevelUpGroup,
                             SkillGroupUIElement, SkillInfoUIElement, SkillGroupViewBase, SkillGroupView, SkillViewBase,
                             SkillViewState, SkillViewDoubleState, SkillViewUpgradable>();
  builder.Register<OfficerInfoSoundsService>(Lifetime::Singleton).As<IOfficerInfoSoundsService>();
  builder.Register<SkillDescriptions>(Lifetime::Singleton).As<ISkillDescriptions>();
  RegisterScreen<IGeneralInfoState, GeneralInfoState, GeneralInfoUIWindow, IGeneralInfoUIWindow>(builder);
}

}  // namespace game::collection
