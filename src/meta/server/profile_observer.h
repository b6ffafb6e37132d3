// Finds out what is new in each profile that the backend sends.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "meta/events/meta_events.h"
#include "meta/rules/messages.h"
#include "meta/server/of_player.h"
#include "platform/core/object.h"

namespace game {

// Compares every profile with the one before it, raises an event for each difference, and marks what screens shall
// show as new. An edit in place goes unnoticed, since both profiles are then the same object.
class ProfileObserver final : public Object {
 public:
  explicit ProfileObserver(std::shared_ptr<MetaEventBus> dispatcher) : _dispatcher(std::move(dispatcher)) {}

  // Returns the one observer, which is made when there is none. The static members speak of it for as long as the
  // caller keeps it; without it nothing is new.
  [[nodiscard]] static std::shared_ptr<ProfileObserver> Initialize(std::shared_ptr<MetaEventBus> dispatcher);
  static void Subscribe();
  static void CacheProfile(std::shared_ptr<const Profile> profile);

  static bool IsNewCard(std::string_view cardId);
  static bool IsNewGeneral(std::string_view generalId);
  static bool IsNewSkin(std::string_view skinId);
  static void ForgetNewCard(std::string_view cardId);
  static void ForgetNewCards();
  static void ForgetNewGenerals();
  static void ForgetNewSkins();

  // The league that the player has left for a new one; -1 when there is no promotion to show.
  static int PreviousLeagueIdx();
  static void ForgetPreviousLeague();

 private:
  class Comparison;

  void OnAuthenticated(const AuthenticatedEvent& event);
  void OnProfileChanged(const ProfileChangedEvent& event);

  std::shared_ptr<MetaEventBus> _dispatcher;
  LastPlayer _player;
  std::shared_ptr<const Profile> _cachedProfile;

  std::vector<std::string> _newCards;
  std::vector<std::string> _newGenerals;
  std::vector<std::string> _newSkins;
  int _previousLeagueIdx = -1;
};

}  // namespace game
