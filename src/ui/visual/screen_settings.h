// The texts, pictures and timings that single screens read.
#pragma once

#include <optional>
#include <set>
#include <string>
#include <vector>

#include "framework/assets/asset_references.h"
#include "protomodel/match/match.proto.h"
#include "protomodel/tutorial/tutorial.proto.h"
#include "services/scenes/map_visuals.h"
#include "simulation/scenario/needs_array.h"
#include "ui/visual/look_table.h"

namespace game {

// When the player is asked for a rating in the store.
struct RateUsConfig {
  int waitingTimeInDays = 3;  // The pause after the window was last shown.
  std::vector<simulation::NeedsArray> activateRateUsNeedsOr;
  std::set<simulation::NeedType> UsingNeeds;  // The types that occur in any group.

  void Visit(Fields& fields);
  void OnLoaded();
};

// The delays of the effects at a battle's end. It is an asset of its own, which the effects' player names.
struct EndFightConfig {
  int WaitingVfxWaveInMillSec = 0;
  int CameraShakeDelayInMillSec = 0;
  int WaitingVfxHeadquarterDeathInMillSec = 0;
  void Visit(Fields& fields);
};

struct SocialVisualConfig {
  float teamInvitationResponseWaitingTimeSec = 20;
  float invitationShowingTimeSec = 10;
  float invitationPauseTimeSec = 3;
  int maxInvitationsPerMinute = 4;
  int maxInvitationsPer10Minutes = 4;
  float refreshFriendsStatusesCooldown = 5;  // In seconds.
  int recentlyOfflineUntilHours = 24;

  std::string statusOnline;
  std::string statusInTeam;
  std::string statusSearch;
  std::string statusInMatch;  // Has a place for the mode's label.
  std::string statusOffline;
  std::string statusRecentlyOffline;
  std::string statusReady;
  std::string statusTeamUp;
  std::string statusRequestToFriend;
  std::string statusWaitingTeamUp;
  std::string modeTrainingLocale;
  std::string mode1v1Locale;
  std::string mode2v2Locale;
  std::string addButtonLocale;
  std::string teamUpButtonLocale;
  std::string applyButtonLocale;
  Ref<Sprite> normalButtonBkg;
  Ref<Sprite> greenButtonBkg;
  Ref<Sprite> disableButtonBkg;

  void Visit(Fields& fields);
};

// The bars that run after a battle.
struct ProgressionViewVisualConfig {
  std::string BattlePassProgressionTitle;
  std::string RatingProgressionTitle;
  std::string DailyQuestProgressionTitle;
  Ref<Sprite> RatingProgressionIcon;
  Ref<Sprite> BattlePassProgressionIcon;
  float ProgressionElementStartAnimationDelay = 0.5f;  // In seconds, as is the duration.
  float ProgressAnimationDuration = 1;
  void Visit(Fields& fields);
};

// The banners of what players do to each other after a battle.
struct SocialInteractionVisualConfig {
  AssetReferenceSpriteAdapter LikeSprite;
  AssetReferenceSpriteAdapter ReportSprite;
  AssetReferenceSpriteAdapter FriendsSprite;
  void Visit(Fields& fields);
};

class PlayerStatisticsWindowVisualConfig {
 public:
  Color PlayerUnselectedTextColor;
  Color PlayerSelectedTextColor;
  std::string YouTextLocale;
  std::string AllyTextLocale;
  std::string EnemyTextLocale;
  std::string Enemy1X1TextLocale;

  AssetReferenceAtlasedSpriteAdapter* TryGetIconRef(protomodel::match::PlayerMatchStatisticsType type);
  void Visit(Fields& fields);

 private:
  struct StatisticsIcon {
    protomodel::match::PlayerMatchStatisticsType type{};
    AssetReferenceAtlasedSpriteAdapter iconRef;
    void Visit(Fields& fields);
  };

  std::vector<StatisticsIcon> _icons;
};

struct NotificationResource {
  std::string SmallIcon;
  std::string LargeIcon;
  std::string Channel;
  bool PreserveOnAppOpened = false;
  void Visit(Fields& fields);
};

class NotificationVisualConfig {
 public:
  const NotificationResource* GetResource(const std::string& id) { return FindLook(_resources, id); }
  void Visit(Fields& fields) { fields("_resources", _resources); }

 private:
  LooksById<NotificationResource> _resources;
};

// The names of the graphics presets. It is an asset of its own, which the settings name.
class QualityPresetVisualConfig {
 public:
  const std::string* TryGetTerm(PresetTier tier) { return FindLook(_terms, ToString(tier)); }
  void Visit(Fields& fields) { fields("_terms", _terms); }

 private:
  LooksById<std::string> _terms;
};

struct TutorialSlotData {
  protomodel::tutorial::TutorialBattle battle{};
  protomodel::tutorial::TutorialStage stage{};
  std::string mainLocale;
  std::string secondaryLocale;
  std::string defeatMainLocale;
  std::string defeatSecondaryLocale;
  void Visit(Fields& fields);
};

class TutorialFinishedWindowVisualConfig {
 public:
  // Returns the first slot that matches both, or null.
  const TutorialSlotData* GetSlotData(protomodel::tutorial::TutorialBattle battle,
                                      protomodel::tutorial::TutorialStage stage) const;
  void Visit(Fields& fields) { fields("_slots", _slots); }

 private:
  std::vector<TutorialSlotData> _slots;
};

}  // namespace game
