// The game's design, as the backend tunes it.
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "protomodel/config/config.proto.h"

namespace protomodel::matchmaking {
struct MatchmakingConfig;
}
namespace protomodel::player {
struct Profile;
}
namespace protomodel::shop {
struct IOfferConfig;
}

namespace protomodel::config {

enum class PurchaseType : std::uint8_t { Item, Offer, BattlePass, GrowthFund, SteamDlc, EventPass, Playgap };

// The item that pays the battle pass with a video.
inline constexpr std::string_view kPlayGapBpItemId = "iap_video_bp_premium";

// The entries that were available at the last refresh, by section, in their order.
struct AvailableItems {
  template <class T>
  struct Section {
    Map<std::string, Part<T>> entries;  // shared with the configuration
    std::int64_t refreshed = 0;
  };
  Section<cards::CardConfig> cards;
  Section<cards::GeneralCardConfig> generals;
  Section<customization::AvatarFrameConfig> profileFrames;
  Section<customization::AvatarConfig> avatars;
  Section<unitSkin::UnitSkinConfig> unitsSkins;
};

// A login replaces the whole configuration: what must last longer is held. Queries answer null where nothing matches.
struct Config final : ConfigFields {
  bool IsFeatureEnabled(std::string_view featureId) const;

  // What is available now. The sections are refreshed at most once a minute, and are empty before the first time.
  void RefreshItemsAvailabilityCache();
  const Map<std::string, Part<cards::CardConfig>>& GetAvailableCards() const { return _available.cards.entries; }
  const Map<std::string, Part<cards::GeneralCardConfig>>& GetAvailableGeneralCards() const;
  const Map<std::string, Part<customization::AvatarFrameConfig>>& GetAvailableProfileFrames() const;
  const Map<std::string, Part<customization::AvatarConfig>>& GetAvailableAvatars() const;
  const Map<std::string, Part<unitSkin::UnitSkinConfig>>& GetAvailableUnitsSkins() const;
  bool IsCardAvailable(std::string_view cardId) const;
  bool IsGeneralAvailable(std::string_view cardId) const;

  // Shop and offers.
  std::optional<PurchaseType> FindPurchaseTypeByItemId(std::string_view itemId, std::string_view productId) const;
  std::optional<std::string> FindOfferIdsBySubOfferId(std::string_view subOfferId) const;
  std::optional<std::string> RetrieveProductId(std::string_view itemId, const player::Profile& profile) const;
  std::shared_ptr<const shop::Item> GetShopItem(std::string_view itemId) const;
  std::vector<std::shared_ptr<const shop::Item>> RetrieveBankItems(const player::Profile& profile) const;
  std::shared_ptr<const shop::IOfferConfig> GetOfferConfig(std::string_view offerId) const;  // static offers first
  std::shared_ptr<const shop::IOfferConfig> TryGetOfferConfig(std::string_view id) const { return GetOfferConfig(id); }

  // Leagues and the rating road. Where no reward matches, its index is that of the last one; -1 in an empty list.
  int GetLeagueIndex(int rating) const;  // -1 below the first league
  std::shared_ptr<const leagues::League> GetLeague(int rating) const;
  int GetNextRatingRewardIndex(int rating) const;
  int GetFirstUnclaimedRewardIndex(const player::Profile& profile) const;
  int GetRatingRewardIndex(std::string_view id) const;
  int GetRatingRewardIndex(std::string_view fundId, std::string_view id) const;  // of a growth fund that must exist
  std::int64_t GetLevelExperienceCost(int level) const;                          // -1 for an unknown level

  // Matchmaking: the tier that applies to a rating.
  std::shared_ptr<const matchmaking::MatchmakingConfig> FindMatchmakingByModeConfig(
      float rating, requests::BattleMode battleMode) const;
  bool IsPlayWithBotEnabled(float rating, requests::BattleMode battleMode) const;

  // Unit skins. Only available skins have a buff.
  std::optional<std::string> TryGetCardIdBySkinId(std::string_view skinId) const;
  std::optional<double> TryGetSkinHpBuff(std::string_view skinId) const;  // a factor above 1
  std::optional<int> TryGetSkinHpBuffInPercentage(std::string_view skinId) const;
  std::optional<shop::Item> TryGetItemForSkin(std::string_view skinId) const;  // as the shop sells it

 private:
  NotCopied<AvailableItems> _available;
};

// Gives the current configuration; null before the first login. Services take it as a registered function.
using GetConfig = std::function<std::shared_ptr<Config>()>;

}  // namespace protomodel::config
