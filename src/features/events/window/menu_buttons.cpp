/*
 * Fills the main menu's two event buttons from the given profile and the current config. Each
 * UpdateDataAndView works out badge, flags, picture and progress anew and keeps none of it for the
 * next call, so callers have to repeat it when the data changes.
 */
#include "features/events/window/menu_buttons.h"

#include <algorithm>

#include "features/events/leaderboards/leaderboard_statuses.h"
#include "framework/locators/global_services.h"
#include "framework/scene/view_extensions.h"
#include "meta/rules/in_game_events_ops.h"
#include "meta/server/meta_server.h"
#include "protomodel/events/gacha.proto.h"

namespace game::events {

using EventType = protomodel::events::InGameEventType;

void EventMainMenuButton::UpdateDataAndView(const Profile& profile) {
  // Draws are left out of the number, though a new draw can still raise the flag below.
  const int count = profile.CalculateEventsAttentionPointsByType(
      *MetaServer::Config(), [](EventType type) { return type != EventType::Draw; });
  _badge->SetValue(count);
  const bool isLeaderboardNew = GlobalServices::Get<LeaderboardsFeature>()->IsEnabled() &&
                                GlobalServices::Get<LeaderboardStatusStorage>()->IsAnyLeaderboardNew();
  const auto hasNew = [events = GlobalServices::Get<ActiveEventsGetter>()](InGameEventsUIWindowMode mode) {
    return std::ranges::any_of(events->GetActiveEvents(mode),
                               [](const auto& event) { return InGameEventsOps::IsNew(*event); });
  };
  // A new leaderboard raises the flag whatever the count is. New events do so only without a
  // count: with 2 on the badge a new event adds nothing, with 0 it shows the flag.
  SetVisible(_newFlag, isLeaderboardNew || (count < 1 && (hasNew(InGameEventsUIWindowMode::Other) ||
                                                          hasNew(InGameEventsUIWindowMode::Draw))));
}

void EventMainMenuButton::ActivateOrangeFlag(bool isActive) { SetVisible(_orangeFlag, isActive); }

void EventMainMenuButton::Visit(Fields& fields) {
  fields("_button", _button, ".");
  fields("_badge", _badge);
  fields("_newFlag", _newFlag);
  fields("_orangeFlag", _orangeFlag);
}

void GachaMainMenuButton::UpdateDataAndView(const Profile& profile, std::shared_ptr<IAssetProvider> assetProvider) {
  const auto config = MetaServer::Config();
  Events gachas;
  // Only gachas found in both configs are kept, so the At calls below have an entry to find.
  for (const auto& event : profile.eventsCollection.OrEmpty().activeEvents)
    if (config->events.Get(event->id).OrEmpty().type == EventType::Gacha && config->gachaEvents.Find(event->id))
      gachas.push_back(event.Hold());
  const auto event = InGameEventUtils::TryFindFirstSuitableEventPrioritized(gachas, *config);
  SetVisible(_unactiveGachaGraphic, !event);
  SetVisible(_eventImage, static_cast<bool>(event));
  // Zero stands for no event as well, so the check below guards both the division and the access
  // to the event. A progress of 3 with 10 attempts fills 0.3 of the slider.
  const int attempts = event ? config->gachaEvents.At(event->id)->guarantAttempts : 0;
  _progressSlider->SetValueImmediate(attempts > 0 ? static_cast<float>(event->progress) / static_cast<float>(attempts)
                                                  : 0);
  if (const auto address = event ? config->events.At(event->id)->bannerFront : ""; !address.empty())
    _eventImage->Show(address, std::move(assetProvider));
  // Looks at all the running gachas, so the flag may be due to one that isn't pictured.
  SetVisible(_newFlag,
             std::ranges::any_of(gachas, [](const EventPtr& gacha) { return InGameEventsOps::IsNew(*gacha); }));
}

void GachaMainMenuButton::Visit(Fields& fields) {
  fields("_button", _button, ".");
  fields("_progressSlider", _progressSlider);
  fields("_eventImage", _eventImage);
  fields("_unactiveGachaGraphic", _unactiveGachaGraphic);
  fields("_newFlag", _newFlag);
}

}  // namespace game::events
