// Tells the player that a nation has reached another level.
#include "features/growth_funds/providers/growth_fund_provider.h"
#include "features/growth_funds/rating_road.h"
#include "framework/controllers_tree/controller_registration.h"
#include "framework/scene/view_extensions.h"
#include "meta/server/meta_server.h"
#include "platform/audio/sound.h"
#include "platform/localisation/localisation.h"
#include "platform/scene/component_classes.h"
#include "platform/ui/image.h"
#include "ui/routes/card_states.h"
#include "ui/routes/progress_states.h"
#include "ui/states/window_state.h"
#include "ui/visual/visual_config.h"
#include "ui/windows/light_window.h"

namespace game::growth_funds {
namespace {

// The view alone: it shows what NationLevelUpState sets and reports the click on its button
// through GoToRewardsClicked, without knowing where that leads.
class NationLevelUpUIWindow final : public LightUIWindow<NationLevelUpUIWindow> {
 public:
  Event<> GoToRewardsClicked;

  void SetRewards(int rewardsCount) {
    _buttonText->SetText(TranslateWith("Common/GO_TO_REWARDS_WITH_AMOUNT", rewardsCount));
  }
  void SetNationSprite(Ref<Sprite> sprite) { _background->SetSprite(sprite); }
  // Only the new level is passed in, so the previous one is derived from it: 5 is shown with 4
  // beside it, even if several levels were gained at once.
  void SetFinalLevel(int finalLevel) {
    SetText(_currentLevelText, finalLevel);
    SetText(_prevLevelText, finalLevel - 1);
  }
  void SetNation(const std::string& name) { _nationName->SetText(name); }
  // Esc doesn't close the window; the state below ends when the rewards button is clicked.
  bool CanCloseByEsc() const override { return false; }
  void Visit(Fields& fields) override {
    UIWindow::Visit(fields);
    fields("_background", _background);
    fields("_nationName", _nationName);
    fields("_prevLevelText", _prevLevelText);
    fields("_currentLevelText", _currentLevelText);
    fields("_goToRewardsButton", _goToRewardsButton);
    fields("_buttonText", _buttonText, "_goToRewardsButton/");
  }

 protected:
  void OnAwake() override { _goToRewardsButton->Clicked.PassTo(this, GoToRewardsClicked); }

 private:
  Ref<Image> _background;
  Ref<Label> _nationName;
  Ref<Label> _prevLevelText;
  Ref<Label> _currentLevelText;
  Ref<UIButton> _goToRewardsButton;
  Ref<Label> _buttonText;
};

// Fills the window before it is shown, then waits for the click and hands over to the rating
// reward state.
class NationLevelUpState final : public WindowState<NationLevelUpUIWindow, INationLevelUpState> {
 public:
  NationLevelUpState(std::shared_ptr<Resolver> resolver, std::shared_ptr<IGrowthFundProvider> funds,
                     std::shared_ptr<IGrowthFundRewardsProvider> rewards)
      : WindowState(std::move(resolver)), _funds(std::move(funds)), _rewards(std::move(rewards)) {}

 private:
  bool CoversScene() const override { return false; }

  Task<> Prepare(NationLevelUpData payload) override {
    // Stored first, because Look and GoToRewards both read it.
    _nation = payload.nation;
    int waiting = 0;
    // Adds up items over all funds of the nation, so 2 in one fund and 3 in another give 5. The
    // false leaves out premium rewards of funds whose premium isn't active.
    for (const auto& fund : _funds->GetGrowthFundsByNation(_nation))
      waiting += static_cast<int>(_rewards->GetAllReadyToTakeRewards(fund.config->id, false).size());
    Window->SetRewards(waiting);
    Window->SetFinalLevel(payload.finalLevel);
    Window->SetNation(Translate(Look().nameLocKey));
    // The texts are set before this wait, and clicks are listened to only after it, once the
    // window is completely filled.
    Window->SetNationSprite(co_await Look().LoadPoster());
    Listen(Window->GoToRewardsClicked, [this] { GoToRewards(); });
  }
  void OnShown() override { Sound::PlayOneShot(Look().levelUpJingle); }
  // At once: the menu lies behind it until the next screen is there.
  Task<> Hide() override { return UIService::CloseWindow<NationLevelUpUIWindow>(false); }

  void GoToRewards() {
    // The funds are looked up again at the click. The first one decides which page opens; a nation
    // without any passes an empty id.
    const auto funds = _funds->GetGrowthFundsByNation(_nation);
    End(GoTo<IRatingRewardState>(
        Services, {.growthFundId = funds.empty() ? std::string() : std::string(funds.front().config->id)}));
  }
  NationResource& Look() const { return VisualConfigProvider::NationResourcesConfig().GetResource(_nation); }

  const std::shared_ptr<IGrowthFundProvider> _funds;
  const std::shared_ptr<IGrowthFundRewardsProvider> _rewards;
  Nation _nation{};
};

}  // namespace

void RegisterNationLevelUp(ContainerBuilder& builder) {
  ComponentClasses::Register<NationLevelUpUIWindow>();
  RegisterController<NationLevelUpState>(builder);
}

}  // namespace game::growth_funds
