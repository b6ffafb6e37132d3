// The step tutorial as data: a start record leads to a chain of steps, each of which may show something on the
// interface and do something on the map. Every record is a file of its own.
#pragma once

#include <cstdint>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "framework/ui/ui_element_id.h"
#include "meta/needs/need_checker.h"
#include "platform/scene/class_reference.h"
#include "platform/scene/math.h"

namespace game {

class Sprite;
struct TutorialStepData;

enum class TutorialType : std::uint8_t { Meta, Battle, None };
enum class CheckpointType : std::uint8_t { SavedInProfile, SavedDuringTutorial };
enum class AllowMoveMode : std::uint8_t { None, Move, Attack, Any };
enum class CharacterPose : std::uint8_t { Default, Confidence, Thankfulness, Amazement };
enum class FingerType : std::uint8_t { Single, Double, Long, Pointing, Arrow, LeftMouse, MiddleMouse, RightMouse };

enum class BlockElements : std::int32_t {
  Camera = 1,
  SquadSelection = 2,
  BuildingSelectionThroughScene = 4,
  GroundClicking = 8,
  BotLogic = 16,
  VictoryPoints = 32,
  MisclickClose = 64,
  TapOfTapHoldTrigger = 128,
  HoldOfTapHoldTrigger = 256,
  Notifications = 512,
  HideTooltipSquad = 1024,
  SquadSelectionEnemy = 2048,
  BuildingSelectionEnemy = 4096,
};
constexpr bool HasFlagNoBoxing(BlockElements mask, BlockElements value) {
  return (static_cast<int>(mask) & static_cast<int>(value)) == static_cast<int>(value);
}
constexpr bool HasAnyFlagsNoBoxing(BlockElements mask, BlockElements value) {
  return (static_cast<int>(mask) & static_cast<int>(value)) > 0;
}
constexpr BlockElements AddFlags(BlockElements mask, BlockElements value) {
  return BlockElements{static_cast<int>(mask) | static_cast<int>(value)};
}
constexpr BlockElements RemoveFlags(BlockElements mask, BlockElements value) {
  return BlockElements{static_cast<int>(mask) & ~static_cast<int>(value)};
}

// A character who speaks to the player.
struct CharacterData {
  struct CharacterPoseData {
    CharacterPose Pose{};
    Ref<Sprite> Image;
    void Visit(Fields& fields);
  };

  Ref<Sprite> characterImage;
  std::string characterName;  // a term
  std::vector<CharacterPoseData> Poses;

  Ref<Sprite> GetPoseSprite(CharacterPose pose) const;  // a missing pose is logged, and gives the usual portrait
  void Visit(Fields& fields);
};

struct TutorialUIData {
  enum class SelectionType : std::uint8_t { None, Box, Circle };
  enum class Pivot : std::uint8_t { None, Left, Right };
  struct SelectionAreaData {
    SelectionType type{};
    UIElementId elementId{};  // without one the area is attached to the tutorial's widget
    Vector2 size;
    Vector2 localPosition;
    void Visit(Fields& fields);
  };

  UIElementId fingerElement{};
  bool fingerParentedTo = false;  // the finger moves and grows with the element, whose units its offset has
  Vector2 fingerOffset;
  bool follow = false;  // the finger goes where the element goes, instead of where it was first
  FingerType fingerType{};
  int angle = 0;  // degrees
  std::vector<simulation::Need> fingerHideNeedsOr;
  int overrideFingerOrderSorting = -1;  // -1 shows the finger unless something lies on its element

  UIElementId ringElement{};
  Vector2 ringOffset;
  bool ringFollow = false;

  std::string hintText;  // a term
  bool bigHint = false;
  UIElementId hintAnchoredTo{};
  Pivot hintPivot{};
  Vector2 hintPosition;

  SelectionAreaData selectionArea;
  bool enableInvisibleBackground = false;
  ClassReference openingWindowType;   // is opened by the step, and closed when it finishes
  ClassReference parentedWindowType;  // the step is hidden while another window lies on this one

  void Visit(Fields& fields);
};

struct TutorialMapData {
  struct EntityFilterContainer {
    std::vector<lockstep::AssetRef<simulation::EntityFilterData>> filtersAnd;
    void Visit(Fields& fields);
  };
  // The entity of a card. Without a card nothing is targeted, and the fixed position beside the target counts.
  struct Target {
    bool myPlayer = false;
    std::vector<EntityFilterContainer> filtersOr;  // for the camera's target only
    Vector3 mapFingerOffset;
    simulation::MetaConnector MetaConnector;
    void Visit(Fields& fields);
  };

  BlockElements blockElements{};

  Vector3 mapFingerPosition;
  FingerType fingerType{};
  Target target;
  std::vector<simulation::Need> fingerHideNeedsOr;
  int overrideFingerOrderSorting = -1;  // otherwise windows of a higher order hide the finger

  Vector3 cameraPosition;
  Target cameraTarget;
  float zoom = 0;  // 0 keeps it

  // Orders are limited to this region, unless its centre or its size is zero.
  Vector3 blockPosition;
  Vector2 blockBound;
  AllowMoveMode allowMoveMode = AllowMoveMode::Any;

  Target minimapTarget;
  Vector3 minimapPosition;
  float minimapPeriod = 1;  // seconds
  Color minimapColor{1, 0.92156863f, 0.015686275f, 1};

  void Visit(Fields& fields);
};

// Conditions that several steps share.
struct TutorialStepsContainer {
  struct NeedsArray {
    std::vector<Ref<NeedAsset>> needsAnd;
    void Visit(Fields& fields);
  };
  struct NextStepWithCondition {
    std::vector<Ref<NeedAsset>> activateNeedsAnd;
    Ref<TutorialStepData> nextStep;
    void Visit(Fields& fields);
  };

  std::vector<NextStepWithCondition> nextSteps;  // the last one that holds overrides the step's own choice
  std::vector<NeedsArray> completeStepNeedsOr;
  std::vector<Ref<NeedAsset>> skipNeeds;

  void Visit(Fields& fields);
};

struct TutorialStepData {
  struct NextStepWithCondition {
    std::vector<simulation::Need> activateNeedsAnd;
    Ref<TutorialStepData> nextStep;
    void Visit(Fields& fields);
  };

  std::string name;  // for logs and analytics
  bool skip = false;
  bool pause = false;  // holds the battle
  Ref<TutorialUIData> uiData;
  Ref<TutorialMapData> mapData;
  TutorialType overrideType = TutorialType::None;  // Meta lets a battle's tutorial begin with this step in the lobby
  Ref<TutorialStepData> defaultNextStep;
  std::vector<NextStepWithCondition> nextSteps;  // the first one that holds wins
  std::vector<UIElementId> hiddenElements;
  std::vector<UIElementId> notInteractElements;
  std::vector<Ref<NeedAsset>> needDisableAssets;  // any one of them completes the step
  std::vector<simulation::Need> needsForSkip;
  bool needsForSkipOr = false;
  Ref<TutorialStepsContainer> stepsDataContainer;
  Ref<CharacterData> characterData;
  std::string characterReplica;  // a term
  CheckpointType checkpointType{};
  std::string checkpoint;
  bool allowPopupsInOffer = false;

  std::set<simulation::NeedType> UsingNeeds() const;  // the types of all needs that can complete the step
  void Visit(Fields& fields);
};

// One variant of one tutorial.
struct TutorialStartData {
  bool disabled = false;
  simulation::TutorialId id{};
  TutorialType type{};
  Ref<TutorialStepData> stepData;
  std::vector<simulation::Need> needs;  // it starts when all of them hold
  bool completeTutorialOnBattleWin = false;
  bool closeTutorialOnBattleLose = false;

  void Visit(Fields& fields);
};

}  // namespace game
