/*
 * Gives each flag id a compile-time constant and offers a part of them as an array. The string,
 * not the name of the constant, is what IFeatureFlags::IsActive takes. Since an unknown flag
 * counts as off, a misspelt id switches its feature off without any error, so callers should pass
 * these constants rather than retype the text. The ids follow several spellings, and none can be
 * derived from the constant's name by a rule.
 */
#pragma once

#include <array>

namespace game {

// The ids of feature flags. A feature of the meta-game has an entry of the same name in the configuration's features.
struct FeatureNames {
  static constexpr auto offers = "Offers";
  static constexpr auto gloryRoad = "GloryRoad";
  static constexpr auto battlePass = "BattlePass";
  static constexpr auto newbieMarathon = "NewbieMarathon";
  static constexpr auto dailyReward = "DailyReward";
  static constexpr auto friends = "Friends";
  static constexpr auto chat = "Chat";
  static constexpr auto rateUs = "RateUs";
  static constexpr auto polls = "Polls";
  static constexpr auto sprintEvents = "SprintEvents";
  static constexpr auto gachaEvents = "GachaEvents";
  static constexpr auto hornOfPlenty = "HornOfPlenty";
  static constexpr auto socialNetworks = "SocialNetworks";
  static constexpr auto subscription = "Subscription";
  static constexpr auto mailRewards = "MailRewards";
  static constexpr auto deepLink = "DeepLink";
  static constexpr auto newLeague = "NewLeague";
  static constexpr auto masteryInfo = "MasteryInfo";
  // Begins with a small letter, unlike the ids above.
  static constexpr auto jokers = "jokers";
  static constexpr auto fundOfRaising = "FundOfRaising";
  static constexpr auto featurePlayerStatisticsWindowEnabled = "feature_player_statistics_window_enabled";
  static constexpr auto featureGameOverGraphicsEnabled = "feature_game_over_graphics_enabled";
  // The id has the plural and a capital inside, where the constant has the singular.
  static constexpr auto featureLocalNotificationEnabled = "feature_localNotifications_enabled";
  // The id carries no `feature_` prefix and ends in a word that the constant lacks.
  static constexpr auto featureBuildingCards = "building_cards_meta";
  static constexpr auto enableStandalone2X2CommunicationsUi = "enable_standalone_2x2_communications_ui";
  static constexpr auto featureVideoAdsItemRearSupport = "feature_videoAds_item_rear_support";
  static constexpr auto featureVideoAdsItemMatchResult = "feature_videoAds_item_match_result";
  static constexpr auto featureVideoAdsItemShop = "feature_videoAds_item_shop";
  // Not part of GetFeatureNames.
  static constexpr auto standaloneCameraMovementOnSelectionRect = "standalone_camera_movement_on_selection_rect";
  static constexpr auto customPopups = "CustomPopups";
  // The only id written with hyphens; it is not part of GetFeatureNames either.
  static constexpr auto featureSessionRecordingEnabled = "smartlook-recording-enabled";
  // Not part of GetFeatureNames.
  static constexpr auto shopReinforcementSectionEnabled = "shop_reinforcement_section_enabled";
  // The capital L sets this apart from `feature_leaderboards` below, so neither id can be built
  // from the other by adding or cutting an ending.
  static constexpr auto featureLeaderboardsEventEnd = "feature_Leaderboards_EventEnd";
  static constexpr auto featureLeaderboards = "feature_leaderboards";
  static constexpr auto featureDraw = "feature_draw";
  // Left out of GetFeatureNames, although `featureDraw` is in it.
  static constexpr auto featureDrawAds = "feature_draw_ads";
  // The id ends in `_enabled`, the constant does not.
  static constexpr auto featureWhatIf = "feature_whatIf_enabled";
  static constexpr auto featureAdditionalAdsPlacements = "feature_additional_ads_placements";
  static constexpr auto tutorialDialogsDelayEnabled = "tutorial_dialogs_delay_enabled";
  static constexpr auto enableUnitSkills = "enable_unit_skills";
  // This and the next one are not part of GetFeatureNames.
  static constexpr auto enableLoadingScreenLoading = "enable_loading_screen_loading";
  static constexpr auto enableBattleModeArtLoading = "enable_battle_mode_art_loading";
  // A flag of its own beside `jokers` and `masteryInfo`; all three are in GetFeatureNames.
  static constexpr auto masteryJokers = "mastery_jokers";
  // The id has a `feature_` prefix that the constant lacks. This flag and the next are not part of
  // GetFeatureNames.
  static constexpr auto nativeShare = "feature_native_share";
  static constexpr auto featureNationInfoWindowEnabled = "feature_nation_info_window_enabled";
  // These three are separate flags, and GetFeatureNames lists each of them.
  static constexpr auto featureGrowthFundNationsEnabled = "feature_GrowthFundNations_enabled";
  static constexpr auto featureGrowthFundMasteryEnabled = "feature_GrowthFundMastery_enabled";
  static constexpr auto featureGrowthFundSkillsEnabled = "feature_GrowthFundSkills_enabled";
  // From here to the last constant, no flag is part of GetFeatureNames.
  static constexpr auto featureAghanimShopGroup = "feature_aghanim_shop_group";
  static constexpr auto featureAghanimShopOffer = "feature_aghanim_shop_offer";
  static constexpr auto newAghanimUrl = "new_aghanim_url";
  static constexpr auto newRankedRules = "new_ranked_rules";
  static constexpr auto logChildInstructions = "log_child_instructions";
  // Apart from `feature` the id shares no word with the constant, so a search for one does not
  // find the other.
  static constexpr auto featureOfflineAdsEnabled = "feature_playgap_initialization";

  // Those by which an element of the interface can be shown or hidden.
  static constexpr auto GetFeatureNames() {
    // A new constant does not get in here by itself: of the 54 above, 40 are listed. The array
    // takes its size and element type from the list, so every entry must be a `const char*`; one
    // of another type would not compile. Comparing two elements with == compares addresses, so
    // turn one into a std::string to compare the text. The order differs from the declarations, as
    // with the three video ad flags.
    return std::array{offers,
                      gloryRoad,
                      battlePass,
                      newbieMarathon,
                      dailyReward,
                      friends,
                      chat,
                      rateUs,
                      polls,
                      sprintEvents,
                      gachaEvents,
                      hornOfPlenty,
                      socialNetworks,
                      subscription,
                      mailRewards,
                      deepLink,
                      newLeague,
                      masteryInfo,
                      jokers,
                      fundOfRaising,
                      featurePlayerStatisticsWindowEnabled,
                      featureGameOverGraphicsEnabled,
                      featureLocalNotificationEnabled,
                      featureBuildingCards,
                      enableStandalone2X2CommunicationsUi,
                      featureVideoAdsItemShop,
                      featureVideoAdsItemRearSupport,
                      featureVideoAdsItemMatchResult,
                      customPopups,
                      featureLeaderboardsEventEnd,
                      featureLeaderboards,
                      featureDraw,
                      featureWhatIf,
                      featureAdditionalAdsPlacements,
                      tutorialDialogsDelayEnabled,
                      enableUnitSkills,
                      masteryJokers,
                      featureGrowthFundNationsEnabled,
                      featureGrowthFundMasteryEnabled,
                      featureGrowthFundSkillsEnabled};
  }
};

}  // namespace game
