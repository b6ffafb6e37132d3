// The reveal of a new general: his portrait, his rank and his skills.
#include "features/collection/generals/general_skills.h"
#include "features/reveals/reveal_screen.h"
#include "framework/logging/log_manager.h"
#include "framework/scene/view_extensions.h"
#include "meta/server/meta_server.h"
#include "platform/localisation/localisation.h"
#include "protomodel/cards/general.proto.h"
#include "protomodel/config/config.h"
#include "ui/items/rarity_views.h"
#include "ui/routes/reward_states.h"
#include "ui/visual/visual_config.h"
#include "ui/widgets/show_when_loaded.h"

namespace game::reveals {
namespace {

const LoggerOf<class NewGeneralView> s_log;

struct NewGeneralViewModel {
  protomodel::cards::GeneralCardConfig config;
  NewGeneralViewStage viewStage{};
};

class INewGeneralView : public IRevealView<NewGeneralViewModel> {};

// Init has to come before ShowView: it stores _isDetails, which ShowView reads to choose the
// animation.
class NewGeneralView final : public RawLightUIWindow<NewGeneralView>, public Implements<INewGeneralView> {
 public:
  // Texts, rarity and skills are set at once. The returned task ends when the portrait and the
  // emblem have both been dealt with.
  Task<> Init(NewGeneralViewModel model, CancellationToken /*token*/) override {
    const auto& general = model.config;
    _isDetails = model.viewStage == NewGeneralViewStage::Details;
    // One of the two is visible at a time: the header in the Details stage, the continue button in
    // any other.
    SetVisible(_continueButton, !_isDetails);
    SetVisible(_header, _isDetails);
    auto& looks = VisualConfigProvider::GeneralResourcesConfig();
    auto* const look = looks.TryGetGeneralSettings(general.id);
    // A missing look isn't passed on as a failure. The caller gets a completed task, and the
    // texts, pictures and skills stay as they were, while the two switches above have already been
    // applied.
    if (!look) {
      s_log.Error("Can't find general settings {0}", general.id);
      return CompletedTask();
    }
    _generalName->SetText(Translate(look->NameLoc()));
    _battleRole->SetText(Translate(look->InfoDescLoc()));
    _rarityText->SetText(Translate(looks.GetRarityLabelLocalization(general.rarity)));
    _typeRarity->Setup(general.rarity);

    auto& nation = VisualConfigProvider::NationResourcesConfig().GetResource(general.nation);
    std::vector pictures{ShowWhenLoaded(_portrait, look->LoadPortrait()), ShowWhenLoaded(_emblem, nation.LoadEmblem())};
    _skills->Init(general.id, 0);
    return WhenAll(std::move(pictures));
  }

  Task<> ShowView(CancellationToken token, bool isAnimated) override {
    // The window is shown first, because an animator doesn't keep a trigger that it is given while
    // inactive.
    co_await RawLightWindow::ShowView(token, isAnimated);
    if (_animator && _isDetails) _animator->SetTrigger("Details");
  }

  void Visit(Fields& fields) override {
    UIWindow::Visit(fields);
    fields("_generalName", _generalName);
    fields("_rarityText", _rarityText);
    fields("_typeRarity", _typeRarity, "_rarityText");
    fields("_emblem", _emblem);
    fields("_battleRole", _battleRole);
    fields("_portrait", _portrait);
    fields("_skills", _skills);
    fields("_animator", _animator, ".");
    fields("_continueButton", _continueButton);
    fields("_header", _header);
  }

 private:
  // Continuing is the same as going back. The Details stage hides this button, so this way out
  // isn't offered there.
  void OnAwake() override { _continueButton->Clicked.Subscribe(this, &NewGeneralView::InvokeBackButton); }

  Ref<Label> _generalName;
  Ref<Label> _rarityText;
  Ref<UIRarityView> _typeRarity;
  Ref<Image> _emblem;
  Ref<Label> _battleRole;
  Ref<Image> _portrait;
  Ref<collection::SkillGroupViewBase> _skills;
  Ref<Animator> _animator;
  Ref<UIButton> _continueButton;
  Ref<GameObject> _header;
  // Kept from Init, since ShowView isn't given the model.
  bool _isDetails = false;
};

class NewGeneralState final : public OverlayState<INewGeneralView, INewGeneralState> {
 public:
  using OverlayState::OverlayState;

 private:
  // Prepare dereferences the same lookup without a check, so an id without a config has to be
  // turned away here.
  bool CanShow(const NewGeneralStatePayload& payload) override {
    if (MetaServer::Config()->generalCards.Get(payload.CardId)) return true;
    s_log.Error("Failed to find card config by id: {0}", payload.CardId);
    return false;
  }
  Task<> Prepare(NewGeneralStatePayload payload) override {
    // The config is copied into the model, so the view doesn't hold a pointer into the server's
    // config.
    return Window->Init({*MetaServer::Config()->generalCards.At(payload.CardId), payload.ViewStage}, UntilStop());
  }
};

}  // namespace

void RegisterGeneralReveal(ContainerBuilder& builder) {
  RegisterScreen<NewGeneralState, NewGeneralView, INewGeneralView>(builder);
}

}  // namespace game::reveals
