// Invites the player once on each device to follow the game's pages.
#include <algorithm>

#include "features/lobby/popups/lobby_popups.h"
#include "features/lobby/popups/subscribe_for_update_ui_window.h"
#include "framework/storage/player_prefs_wrap.h"
#include "meta/server/meta_server.h"
#include "platform/scene/component_classes.h"
#include "platform/storage/player_keys.h"
#include "protomodel/player/profile.h"
#include "ui/popups/something_went_wrong.h"
#include "ui/states/popup_state.h"

namespace game::lobby {
namespace {

// The window stays open while rewards are collected: Collect reveals the items but doesn't end the
// state, so the player can go on to another page.
class SocialNetworksSubscribeState final : public PopupState<SubscribeForUpdateUIWindow> {
 public:
  using PopupState::PopupState;

  bool ShouldControllerRun() override { return !_wasShown; }

 private:
  Task<> Prepare(EmptyPayloadType) override {
    // The local keeps the profile alive while the list of collected rewards is copied out of it by
    // reference.
    const auto profile = MetaServer::Profile();
    const auto& collected = profile->collectedOneTimeRewards;
    // The window may call back after the state is gone. The weak pointer then yields nothing, and
    // the click gets a finished task.
    Window->Init({{collected.begin(), collected.end()}, [weak = std::weak_ptr(SharedOf(this))](std::string rewardId) {
                    const auto self = weak.lock();
                    return self ? self->Collect(std::move(rewardId)) : CompletedTask();
                  }});
    // Set once the window is filled, so the invitation counts as shown even if no reward is
    // collected.
    _wasShown.SetValue(true);
    return CompletedTask();
  }

  Task<> Collect(std::string rewardId) {
    const auto items = co_await MetaServer::AddOneTimeReward(rewardId, ItemSource::SourceType::JoinUs);
    // The profile decides whether the grant worked. If the id isn't among the collected rewards,
    // the player gets a message and no reveal.
    if (std::ranges::count(MetaServer::Profile()->collectedOneTimeRewards, rewardId) == 0)
      co_return TellOfFailure(SomethingWentWrongSeverity::NonBlockingNotification);
    co_await Reveal({.addedItems = items, .obtainSource = ObtainSource::OneTimeReward});
  }

  // Stored outside the state, which is transient, so the next instance still knows that the
  // invitation was shown.
  PlayerPrefsWrapBool _wasShown{KeyOfPlayer("UIPopupSubscribeForUpdatesWidgetShown"), false, nullptr, true};
};

using SocialNetworksSubscribeFeaturePrioritization = OnDemandFeature<SocialNetworksSubscribeState>;

}  // namespace

void RegisterSocialNetworks(ContainerBuilder& builder) {
  ComponentClasses::Register<SubscribeForUpdateUIWindow, UIPopupSubscribeForUpdatesWidget, UIOneTimeReward>();
  builder.Register<SocialNetworksSubscribeState>(Lifetime::Transient);
  builder.Register<SocialNetworksSubscribeFeaturePrioritization>(Lifetime::Singleton, FeatureNames::socialNetworks)
      .AsImplementedInterfaces();
}

}  // namespace game::lobby
