// Events between screens, battle controls and the hangar, on the interface's event bus:
//
//   UIService::RaiseNew<MissClicked>([&](MissClicked& event) { event.position = position; });
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <utility>

#include "framework/assets/asset_references.h"
#include "protomodel/common/common.proto.h"
#include "ui/windows/ui_events.h"

namespace protomodel::cards {
struct CardConfig;
}
namespace protomodel::player {
struct IProfile;
}

namespace game {

// An event that says all with its name.
struct UISignal : IUIControllerEvent {
  void Reset() override {}
};

struct HangarInitialized final : UISignal {};
struct CameraLookAtCalled final : UISignal {};
struct MetaCardsOpened final : UISignal {};
struct UnitInfoClosed final : UISignal {};
struct CardCollectionExited final : UISignal {};
struct RallyPointSet final : UISignal {};
struct GeneralLevelUppedUIEvent final : UISignal {};
struct ShopLootboxRefreshedEvent final : UISignal {};

// A card's shards are others than before, without a screen that said so.
struct CardLevelSilentChangedEvent final : IUIControllerEvent {
  std::string UnitId;
  void Reset() override { UnitId.clear(); }
};

// The player has clicked an avatar or a frame in the choice of his portrait. One of the two is set.
struct PortraitSelectionChanged final : IUIControllerEvent {
  std::string avatarId;
  std::string frameId;
  void Reset() override {
    avatarId.clear();
    frameId.clear();
  }
};

// A reward of this day of the newbie marathon has been collected.
struct QuestRewardCollectedEvent final : IUIControllerEvent {
  int Day = 0;
  QuestRewardCollectedEvent& SetUp(int day) {
    Day = day;
    return *this;
  }
  void Reset() override { SetUp(0); }
};

struct CameraDragStateChanged final : IUIControllerEvent {
  bool value = false;  // whether the camera is being dragged
  void Reset() override { value = false; }
};

// A touch that was meant for no control: what is open closes.
struct MissClicked final : IUIControllerEvent {
  Vector2 position;                    // on the screen
  std::function<void()> consumeInput;  // for handlers that use the touch; may be null
  void Reset() override {
    position = {};
    consumeInput = nullptr;
  }
};

// Others of its kind go back to their first state.
struct BattleDoubleStateButtonSelected final : IUIControllerEvent {
  Ref<Component> sender;
  void Reset() override { sender = nullptr; }
};

struct UnitInfoOpened final : IUIControllerEvent {
  std::shared_ptr<const protomodel::cards::CardConfig> cardConfig;
  UnitInfoOpened& Set(std::shared_ptr<const protomodel::cards::CardConfig> card) {
    cardConfig = std::move(card);
    return *this;
  }
  void Reset() override { cardConfig = nullptr; }
};

// Keeps the values that it had last, so set both before you raise it.
struct ProfileLoadingStatusChangedEvent final : IUIControllerEvent {
  bool isReady = false;
  std::string profileId;
  void Reset() override {}
};

// The player's future amount of a currency, before the backend says so.
struct FakeCurrencyChanged final : IUIControllerEvent {
  protomodel::common::CurrencyId currencyId{};
  std::int64_t amount = 0;
  FakeCurrencyChanged& SetUp(protomodel::common::CurrencyId currency, std::int64_t newAmount) {
    currencyId = currency;
    amount = newAmount;
    return *this;
  }
  void Reset() override { SetUp({}, 0); }
};

struct BuildingSpecializationUIVisibilityChanged final : IUIControllerEvent {
  bool visible = false;
  void Reset() override { visible = false; }
};

enum class UnitSelectedMode : std::uint8_t { None, Screen, All, Nobody };
struct UnitSelectedEvent final : IUIControllerEvent {
  UnitSelectedMode Mode = UnitSelectedMode::None;
  void Reset() override { Mode = UnitSelectedMode::None; }
};

struct AssetsLifeTimeScopeEndEvent final : IUIControllerEvent {
  AssetReferenceLifeTimeScope scope{};
  void Reset() override { scope = {}; }
};

enum class BattleButtonState : std::uint8_t {
  Available = 1,
  AvailableSelected,
  Unavailable,
  UnavailableSelected,
  InProgress,
  InProgressSelected,
  Locked,
  Unlocked,
};
struct TierButtonStateChanged final : IUIControllerEvent {
  Ref<Component> sender;
  BattleButtonState state = BattleButtonState::Locked;
  void Reset() override {
    sender = nullptr;
    state = BattleButtonState::Locked;
  }
};

// A listener that needs it for longer keeps a clone.
struct FriendInviteClickedInfo final : IUIControllerEvent {
  std::shared_ptr<const protomodel::player::IProfile> profile;  // of the other player
  bool isAccepted = false;
  bool isClickedInFriendsHub = false;
  FriendInviteClickedInfo& Setup(bool accepted, std::shared_ptr<const protomodel::player::IProfile> other, bool inHub) {
    isAccepted = accepted;
    profile = std::move(other);
    isClickedInFriendsHub = inHub;
    return *this;
  }
  std::shared_ptr<FriendInviteClickedInfo> Clone() const {
    auto copy = New<FriendInviteClickedInfo>();
    copy->Setup(isAccepted, profile, isClickedInFriendsHub);
    return copy;
  }
  void Reset() override { Setup(false, nullptr, false); }
};

}  // namespace game
