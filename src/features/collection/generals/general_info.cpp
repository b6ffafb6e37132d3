// The screen of one general.
#include "features/collection/generals/general_level_up.h"
#include "features/collection/generals/general_skills.h"
#include "features/collection/generals/general_views.h"
#include "features/collection/generals/generals.h"
#include "features/collection/generals/skill_descriptions.h"
#include "features/collection/generals/skill_row.h"
#include "framework/controllers_tree/controller_registration.h"
#include "framework/locators/global_services.h"
#include "meta/server/meta_server.h"
#include "platform/localisation/localisation.h"
#include "platform/scene/component_classes.h"
#include "platform/ui/scroll_view.h"
#include "protomodel/config/config.h"
#include "telemetry/analytics/zell_analytics.h"
#include "ui/items/higher_services.h"
#include "ui/items/rarity_views.h"
#include "ui/routes/card_states.h"
#include "ui/routes/jokers.h"
#include "ui/states/window_state.h"
#include "ui/visual/visual_config.h"
#include "ui/widgets/show_when_loaded.h"
#include "ui/windows/light_window.h"
#include "ui/windows/ui_service.h"

namespace game::collection {

// Initialize has to run before the window is shown, since ShowView uses the id stored there for
// the analytics, the greeting and the joker offer.
class GeneralInfoUIWindow final : public LightUIWindow<GeneralInfoUIWindow> {
 public:
  void Initialize(const std::string& generalId) {
    _generalId = generalId;
    const auto config = MetaServer::Config();
    auto& looks = VisualConfigProvider::GeneralResourcesConfig();
    // The look may be null: name and description are then cleared, and the portrait widget is
    // handed the null as it is.
    auto* const look = looks.GetGeneralSettings(generalId);
    _generalPortrait->SetPortrait(look, DestroyToken()).Forget();
    _name->SetText(look ? Translate(look->NameLoc()) : "");
    _description->SetText(look ? Translate(look->InfoDescLoc()) : "");
    // If the configuration doesn't know the id, the type, the rarity views and the emblem are left
    // as they were.
    if (const auto& general = config->generalCards.Get(generalId)) {
      _type->SetText(Translate(looks.GetRarityLabelLocalization(general->rarity)));
      for (const auto& view : _rarityViews) view->Setup(general->rarity);
      ShowWhenLoaded(_nationEmblem,
                     VisualConfigProvider::NationResourcesConfig().GetResource(general->nation).LoadEmblem())
          .Forget();
    }
    // The group takes only the id and finds the general in the profile by itself, so it can
    // refresh later without this window.
    _levelUp->Initialize(generalId);
    _shardsCounter->Initialize(generalId);
    _skills->Init(generalId, 0);
    _skills->GetComponent<ScrollView>()->SetVerticalNormalizedPosition(1);
  }

  // The window is reported before it appears, while the greeting and the joker offer wait until
  // the base class has finished showing it. If that wait ends in an exception, neither of them
  // happens.
  Task<> ShowView(CancellationToken token, bool isAnimated) override {
    ZellAnalytics::ShowWindow("General", _generalId, "uiWindow");
    co_await LightWindow::ShowView(token, isAnimated);
    GlobalServices::Get<IOfficerInfoSoundsService>()->PlayOfficerGreeting(_generalId);
    GlobalServices::Get<IJokerOfferService>()->TryShowOfferOnWindowOpen(_generalId, *MetaServer::Config(),
                                                                        *MetaServer::Profile());
  }

  // Not a coroutine: the joker service is told and the sounds are reset at once, before the base
  // class starts to hide the window. The caller then awaits the base class's task directly.
  Task<> HideView(CancellationToken token, bool isAnimated) override {
    GlobalServices::Get<IJokerOfferService>()->WindowClosed();
    GlobalServices::Get<IOfficerInfoSoundsService>()->Reset();
    return LightWindow::HideView(std::move(token), isAnimated);
  }

  void Visit(Fields& fields) override {
    // The base class has fields of its own to visit, which would be left out without this call.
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
  Ref<GeneralPortraitWidget> _generalPortrait;
  Ref<Label> _name;
  Ref<Label> _type;
  Ref<Label> _description;
  Ref<Image> _nationEmblem;
  Ref<GeneralShardsCounter> _shardsCounter;
  Ref<SkillGroupViewBase> _skills;
  Ref<GeneralMetaLevelUpGroup> _levelUp;
  std::vector<Ref<UIRarityView>> _rarityViews;
  // Set by Initialize and kept for ShowView, which gets no id of its own.
  std::string _generalId;
};

namespace {

// Connects the window with the IGeneralInfoState route, whose payload carries the general's id.
class GeneralInfoState final : public WindowState<GeneralInfoUIWindow, IGeneralInfoState> {
 public:
  using WindowState::WindowState;

 private:
  // Filling the window starts its loads without waiting for them, so there is nothing to await and
  // the task is already complete.
  Task<> Prepare(GeneralInfoPayload payload) override {
    Window->Initialize(payload.GeneralId);
    return CompletedTask();
  }
  bool CoversScene() const override { return false; }
};

}  // namespace

// Makes the component classes known, then registers the services and the screen's state. Both
// services are singletons behind interfaces: the sounds are used by the window and by the level-up
// group, and HideView must reset the same instance that ShowView asked for the greeting.
void RegisterGenerals(ContainerBuilder& builder) {
  ComponentClasses::Register<GeneralInfoUIWindow, GeneralPortraitWidget, TooltipNationLevel, GeneralShardsCounter,
                             GeneralMetaLevelUpGroup, SkillGroupUIElement, SkillInfoUIElement, SkillGroupViewBase,
                             SkillGroupView, SkillViewBase, SkillViewState, SkillViewDoubleState,
                             SkillViewUpgradable>();
  builder.Register<OfficerInfoSoundsService>(Lifetime::Singleton).As<IOfficerInfoSoundsService>();
  builder.Register<SkillDescriptions>(Lifetime::Singleton).As<ISkillDescriptions>();
  RegisterController<GeneralInfoState>(builder);
}

}  // namespace game::collection
