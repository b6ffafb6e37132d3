/*
 * Chooses a custom popup for the lobby, shows it and follows its buttons.
 * CustomPopupFeaturePrioritization refills CustomPopupPopulator with the popups that the player
 * has, and turns its pick into an instruction that leads to CustomPopupState. The state sets up
 * the window, marks the popup as watched once it is shown, and sends clicks on to other pages,
 * links or screens. Both work on the same populator, whose WasShown stops further offers after one
 * popup has been shown.
 */
#include "features/lobby/custom_popup/custom_popup_state.h"

#include "features/lobby/custom_popup/custom_popup_banner.h"
#include "features/lobby/custom_popup/custom_popup_window.h"
#include "features/lobby/custom_popup/window_switcher.h"
#include "features/lobby/feature_control/data_populator.h"
#include "framework/assets/asset_provider.h"
#include "framework/controllers_tree/controller_registration.h"
#include "framework/logging/log_manager.h"
#include "meta/server/meta_server.h"
#include "meta/server/of_player.h"
#include "platform/device/application.h"
#include "platform/scene/component_classes.h"
#include "protomodel/clock.h"
#include "protomodel/common/triggers.proto.h"
#include "protomodel/config/config.h"
#include "protomodel/player/profile.h"
#include "telemetry/analytics/zell_analytics.h"
#include "ui/routes/feature_control.h"
#include "ui/routes/lobby_states.h"
#include "ui/states/window_state.h"
#include "ui/windows/ui_service.h"

namespace game::lobby {
namespace {

using protomodel::custompopup::CustomPopupButtonType;
using protomodel::custompopup::CustomPopupStateType;

const LoggerOf<class CustomPopupState> s_log;

// Null when the player doesn't have the popup.
std::shared_ptr<protomodel::custompopup::CustomPopupState> ProgressOf(const std::string& popupId) {
  return MetaServer::Profile()->clientInfo.OrEmpty().customPopups.OrEmpty().popups.Get(popupId).Hold();
}

struct CustomPopupWrappedData {
  CustomPopupConfigPtr config;

  std::string Id() const { return config->id; }
  bool IsInsideActiveCollection() const { return ProgressOf(Id()) != nullptr; }
  int GetPriority() const { return config->priority; }
  // Without a lifeTime there is no limit. Both ends are inclusive: from 100 to 200 the popup is
  // active at 200 but not at 201, and with an end of -1 it is active from 100 on.
  bool IsTimerActive() const {
    constexpr std::int64_t kNoEnd = -1;
    const auto& life = config->conditions.OrEmpty().lifeTime;
    const auto now = protomodel::SynchronizedNow();
    return !life || (life->startTime <= now && (life->endTime == kNoEnd || now <= life->endTime));
  }
};

// A disposable popup waits here until it has been watched, any other one for as long as the player has it.
class CustomPopupPopulator final : public DataPopulator<CustomPopupWrappedData> {
 public:
  OfPlayer<bool> WasShown;  // any custom popup, in this run of the client

  void Populate() override {
    // Each call builds the list anew, so popups from an earlier call don't stay in it.
    triggeredPopups.clear();
    const auto profile = MetaServer::Profile();
    for (const auto& [id, popup] : profile->clientInfo.OrEmpty().customPopups.OrEmpty().popups) {
      const auto config = MetaServer::Config()->customPopupTriggers.Get(id).Hold();
      // A popup without pages has nothing to show. Once watched, a disposable popup is left out
      // here, while any other stays in the list.
      if (config && !config->composition.empty() &&
          (popup->state == CustomPopupStateType::Active || !config->isDisposable))
        InsertByPriority({config});
    }
  }
};

// Keeps the order of the ids. Unknown ones are logged and skipped, so the result can be shorter
// than the input or even empty, which Prepare checks for through the page count.
std::vector<CustomPopupPageConfig> PageConfigs(const std::vector<protomodel::String>& pageIds) {
  std::vector<CustomPopupPageConfig> pages;
  for (const auto& id : pageIds) {
    if (const auto page = MetaServer::Config()->customPopupPages.Get(id).Hold())
      pages.push_back(*page);
    else
      s_log.Error("Failed to find config for page: {0}", id);
  }
  return pages;
}

void TryMarkPopupAsWatched(const std::string& popupId) {
  // Spares a change to the client info when a popup that isn't disposable is shown again.
  if (const auto progress = ProgressOf(popupId); progress && progress->state == CustomPopupStateType::Watched) return;
  MetaServer::ModifyClientInfo([popupId](auto& clientInfo) {
    // The popup is looked up afresh in the data being changed. If it or the whole collection is
    // missing, nothing is changed.
    if (auto* const popup = clientInfo.customPopups ? clientInfo.customPopups->popups.Find(popupId) : nullptr)
      (*popup)->state = CustomPopupStateType::Watched;
  });
}

// Stays the lobby's state while the screen that a button leads to runs, and shows its window again afterwards.
class CustomPopupState final : public WindowState<CustomPopupWindow, ICustomPopupState> {
 public:
  CustomPopupState(std::shared_ptr<Resolver> resolver, std::shared_ptr<IAssetProvider> assetProvider,
                   std::shared_ptr<WindowSwitcher> switcher, std::shared_ptr<CustomPopupPopulator> populator)
      : WindowState(std::move(resolver)),
        _assetProvider(std::move(assetProvider)),
        _switcher(std::move(switcher)),
        _populator(std::move(populator)) {}

 private:
  Task<> Prepare(CustomPopupStatePayload payload) override {
    Resources()->Attach(_assetProvider);
    Resources()->Attach(SharedOf<IDisposable>(Window.Get()));
    _popup = payload.customPopupConfig;
    co_await Window->Setup(
        PageConfigs(_popup->composition),
        [weak = std::weak_ptr(SharedOf(this))](const auto& button) {
          // The weak pointer doesn't keep the state alive for the sake of its buttons. A click
          // that comes after its end does nothing.
          if (const auto self = weak.lock()) self->OnButtonClicked(button);
        },
        [this](const std::string& pageId) { SendShowAnalyticsEvent(pageId); }, _assetProvider, UntilStop());
    // WasShown is set only if there is a page to see, so an empty popup doesn't use up the one
    // showing of this run.
    if (Window->PageCount() > 0) {
      *_populator->WasShown = true;
    } else {  // A later version may have other kinds of pages. The next news have their turn.
      _populator->MarkDataAsShown({_popup});
      End(StateMachineInstruction::GoBack);
    }
  }
  void OnShown() override {
    // Marked here and not in Prepare, so that a popup whose setup never got as far as showing the
    // window remains unwatched.
    TryMarkPopupAsWatched(_popup->id);
    SendShowAnalyticsEvent(Window->CurrentPageId());
  }
  bool CoversScene() const override { return false; }

  void OnButtonClicked(const CustomPopupButtonConfig& button) {
    if (button.type == CustomPopupButtonType::GoToPopupPage) {
      SendShowAnalyticsEvent(button.action);  // for the click; the page that is then shown sends its own
      return Window->GoToPage(button.action);
    }
    if (button.type == CustomPopupButtonType::GoToLink) return Application::OpenUrl(button.action);
    // The other button types lead to a screen. The instruction has to exist and its state has to
    // be registered before it can run. A click while a child is already running is ignored, so a
    // quick second click doesn't open a second screen.
    const auto target = _switcher->TryGetInstruction(button.type, button.action, Type::Of<CustomPopupWindow>());
    if (!target)
      s_log.Error("Failed to get instruction when click on popup button");
    else if (!Services->IsRegistered(target->GetTypeOfState()))
      s_log.Warning("This client has no screen {0}", target->GetTypeOfState().Name());
    else if (!IsChildRunning())
      Visit(target).Forget();
  }

  // Waits for the child to end and then shows the window again, unless the popup itself was closed
  // in the meantime. The child's own result is awaited last, when the window is already back.
  Task<> Visit(InstructionPtr instruction) {
    LogInstruction(instruction, s_log);
    const auto target = RunChild(instruction);
    co_await target.Ended();
    if (IsOpen()) co_await Show();
    co_await target;
  }

  void SendShowAnalyticsEvent(const std::string& pageId) const {
    ZellAnalytics::ShowWindowWithTab("MetaMainUIWindow", pageId, _popup->id, "customPopup");
  }

  const std::shared_ptr<IAssetProvider> _assetProvider;
  const std::shared_ptr<WindowSwitcher> _switcher;
  const std::shared_ptr<CustomPopupPopulator> _populator;
  CustomPopupConfigPtr _popup;
};

class CustomPopupFeaturePrioritization final : public Implements<IPrioritizingFeature> {
 public:
  CustomPopupFeaturePrioritization(std::shared_ptr<CustomPopupPopulator> populator, std::shared_ptr<Resolver> resolver)
      : _populator(std::move(populator)), _resolver(std::move(resolver)) {}

  std::string FeatureName() const override { return FeatureNames::customPopups; }
  // Goes by what the populator held after its last filling; in this class only
  // TryGetStateMachineInstruction refills it.
  int Priority() override { return _populator->GetPriority(); }
  InstructionPtr TryGetStateMachineInstruction() override {
    _populator->Populate();
    // CanShowPopup has to come after Populate, as it judges what was just collected. Null means
    // that there is nothing to open.
    if (!_populator->CanShowPopup() || *_populator->WasShown) return nullptr;
    return GoTo<ICustomPopupState>(_resolver, {_populator->GetPopupDataToShow().config});
  }

 private:
  const std::shared_ptr<CustomPopupPopulator> _populator;
  const std::shared_ptr<Resolver> _resolver;
};

}  // namespace

void RegisterCustomPopups(ContainerBuilder& builder) {
  ComponentClasses::Register<CustomPopupWindow, CustomPopupPage, CustomPopupLeaderboardPage, CustomPopupButton,
                             CustomPopupBanner>();
  RegisterController<CustomPopupState>(builder);
  builder.Register<WindowSwitcher>(Lifetime::Transient);
  // Has to be a single instance: CustomPopupState sets WasShown and
  // CustomPopupFeaturePrioritization reads it. With an instance each, the second would never learn
  // that a popup was shown.
  builder.Register<CustomPopupPopulator>(Lifetime::Singleton);
  builder.Register<CustomPopupFeaturePrioritization>(Lifetime::Singleton).AsImplementedInterfaces();
}

}  // namespace game::lobby
