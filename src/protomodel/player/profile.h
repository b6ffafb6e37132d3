// The own player.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "platform/core/date_time.h"
#include "protomodel/cards/common.proto.h"
#include "protomodel/common/common.proto.h"
#include "protomodel/events/common.proto.h"
#include "protomodel/player/i_profile.h"
#include "protomodel/player/profile.proto.h"
#include "protomodel/requests/requests.proto.h"

namespace protomodel::cards {
struct Deck;
struct General;
}  // namespace protomodel::cards
namespace protomodel::config {
struct Config;
}
namespace protomodel::leagues {
struct League;
}
namespace protomodel::shop {
struct Item;
struct Offer;
}  // namespace protomodel::shop

namespace protomodel::player {

// Whether a battle mode may be played, and where a closed one opens: at a rating, and through a reward if it has an id.
struct BattleModeAvailability {
  bool isAvailable = false;
  int battleModeRating = 0;
  std::string rewardId;

  explicit operator bool() const { return isAvailable; }
};

// The backend replaces the whole profile; edits live until then. A record that is absent reads as an empty one.
struct Profile final : ProfileFields, IProfile {
  // Identity and look.
  const String& Id() const override;
  const String& Name() const override;
  const String& Icon() const override;
  const String& Frame() const override;
  const String& Tag() const override;
  const String& SimVersion() const override;
  std::int64_t Modified() const override;
  std::int64_t GetPreviousSession() const;
  const String& SelectedAvatar() const { return Icon(); }
  const String& SelectedFrame() const { return Frame(); }
  bool HasNewIcon() const override;
  bool HasNewFrame() const override;
  void SetName(std::string name);
  void SetAvatar(std::string id);
  void SetFrame(std::string id);

  // Ratings and statistics. A nation that is asked for gets its entry.
  int CurrentRating();  // of the selected nation
  void SetCurrentRating(int value);
  int RatingByNation(cards::Nation nation);
  int RatingTotalCurrent() const;
  int RatingTotalMax() const override { return ratingTotalMax; }
  int BattlesByNation(cards::Nation nation);
  int WinRatePercentage() const;
  int LeagueIdx(const config::Config& config) const;
  std::shared_ptr<const leagues::League> League(const config::Config& config) const;

  // Nation, deck and cards, as in the inventory.
  cards::Nation SelectedNation() const;
  void SetSelectedNation(cards::Nation nation);
  cards::Faction SelectedFaction() const { return ResolveFactionByNation(SelectedNation()); }
  static cards::Faction ResolveFactionByNation(cards::Nation nation);
  int SelectedNationLevel() const;
  int LevelByNation(cards::Nation nation) const;
  std::int64_t ExperienceByNation(cards::Nation nation) const;
  std::shared_ptr<cards::Deck> GetCurrentDeck() const;
  std::vector<String>& GetCurrentDeckCards() const;
  std::shared_ptr<cards::General> GetCurrentGeneral() const;
  bool IsCardInInventory(std::string_view cardId) const;
  bool IsGeneralInInventory(std::string_view generalId) const;

  // Currencies, offers and subscription.
  std::int64_t GetCurrencyAmount(common::CurrencyId currencyId) const;
  bool IsEnoughCurrency(common::CurrencyId currencyId, std::int64_t value) const;
  std::shared_ptr<shop::Item> GetDailyOfferItem(std::string_view itemId) const;
  std::shared_ptr<shop::Offer> GetOffer(std::string_view offerId) const;
  bool GetSubscriptionStatus(std::int64_t now, bool respectPrivacy) const override;

  // Timers. Without such a timer no time is left.
  std::int64_t GetTimeLeftMilli(std::string_view id) const;      // 0 once it has ended
  std::int64_t GetTimeEndedMilli(std::string_view id) const;     // Unix milliseconds
  game::TimeSpan GetAdCooldown(std::string_view eventId) const;  // negative once it has ended

  // Progress.
  bool IsTutorialCompleted(int tutorialId) const;
  // Rewards that wait in the events of the matching types; of all types without a predicate.
  int CalculateEventsAttentionPointsByType(const config::Config& config,
                                           const std::function<bool(events::InGameEventType)>& matchExpr = {}) const;

  // Battle modes.
  bool IsBattleModeVisible(requests::BattleMode battleMode, const config::Config& config) const;
  BattleModeAvailability IsBattleModeAvailable(requests::BattleMode battleMode, const config::Config& config) const;
  bool IsGameModeAvailable(requests::BattleMode battleMode, const config::Config& config, int battleModeRating) const;
  // Whether no other map of the player has this map's mode.
  bool IsFirstBattleModeMap(std::string_view mapName, const config::Config& config) const;
};

// Gives the current profile; null before the first login. Services take it as a registered function.
using GetProfile = std::function<std::shared_ptr<Profile>()>;

}  // namespace protomodel::player
