// The view model between the unit's screen and its window.
#pragma once

#include <functional>
#include <optional>
#include <string>

#include "features/collection/cards/card_slot.h"
#include "features/collection/cards/unit_signs.h"
#include "features/mastery/upgrade_buttons.h"
#include "features/unit_info/unit_card_upgrader.h"

namespace game::unit_info {

using collection::CardSlot;

struct UnitInfoViewModel {
  Ref<CardSlot> Slot;  // that the screen was opened from, if any
  std::string CardId;
  std::string SkinId;  // opens the customization tab with it
  mastery::MasteryUpgradeButtonsModel MasteryButtons;
  std::function<collection::UnitSignsModel(const std::string& cardId)> GetUnitSigns;
  // The player's card with all taps so far; nullopt when he lacks it.
  std::function<std::optional<SimulatedCard>(const std::string& cardId)> GetCard;
  std::function<void(const std::string& cardId, UpgradeAction)> OnSendUpgradeIntention;
  std::function<Task<>()> WaitCardUpgrade;  // ends when the backend has answered the taps
  std::function<void()> ClearUpgradeActions;
  std::function<void(Ref<CardSlot>)> OnBeforeSlotSwitched;
  std::function<void(const std::string& skinId)> OnNewSkinBought;
  std::function<Task<>(Card)> GoToMasteryProgressionState;
  std::function<Task<>(Card)> GoToMasteryInfo;
};

}  // namespace game::unit_info
