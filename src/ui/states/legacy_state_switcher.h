// Sends the player to another screen on behalf of code that isn't a state: windows, widgets, services.
//
//   _switcher->GoToState(GoTo<ShopState>(_resolver, payload));
//
// States that can be left this way listen while they run, and usually end with the instruction. What nobody listens to
// is lost.
#pragma once

#include <utility>

#include "framework/state_machine/instruction.h"
#include "platform/core/event.h"

namespace game {

class ILegacyStateSwitcherObserver : public virtual Object {
 public:
  Event<InstructionPtr> OnStateRequested;
  Event<InstructionPtr> OnRunChildrenStateRequested;
  Event<InstructionPtr> OnGameOverStateRequested;
  Event<InstructionPtr> OnLobbyStateRequested;
  Event<InstructionPtr> OnSettingsRequested;
};

class ILegacyStateSwitcher : public virtual Object {
 public:
  virtual void GoToState(InstructionPtr instruction) = 0;
  virtual void GoToStateRunnedAsChildren(InstructionPtr instruction) = 0;  // the listening state's own child
  virtual void GoToGameOverWindow(InstructionPtr instruction) = 0;
  virtual void GoToLobby(InstructionPtr instruction) = 0;
  virtual void GoToSettings(InstructionPtr instruction) = 0;
};

// Registered once, for those who ask and those who listen.
class LegacyStateSwitcher final : public Implements<ILegacyStateSwitcher, ILegacyStateSwitcherObserver> {
 public:
  void GoToState(InstructionPtr instruction) override { OnStateRequested.Raise(std::move(instruction)); }
  void GoToStateRunnedAsChildren(InstructionPtr instruction) override {
    OnRunChildrenStateRequested.Raise(std::move(instruction));
  }
  void GoToGameOverWindow(InstructionPtr instruction) override {
    OnGameOverStateRequested.Raise(std::move(instruction));
  }
  void GoToLobby(InstructionPtr instruction) override { OnLobbyStateRequested.Raise(std::move(instruction)); }
  void GoToSettings(InstructionPtr instruction) override { OnSettingsRequested.Raise(std::move(instruction)); }
};

}  // namespace game
