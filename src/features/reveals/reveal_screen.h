// Screens that introduce something new.
#pragma once

#include "ui/states/overlay_state.h"
#include "ui/windows/register_screen.h"

namespace game::reveals {

template <class TModel>
class IRevealView : public Implements<IUISystem> {
 public:
  // What the view begins with the token runs until its state stops.
  virtual Task<> Init(TModel model, CancellationToken token) = 0;
};

// Each registers its states and their windows.
void RegisterUnitReveals(ContainerBuilder& builder);
void RegisterGeneralReveal(ContainerBuilder& builder);
void RegisterMapReveals(ContainerBuilder& builder);
void RegisterLeagueReveal(ContainerBuilder& builder);

}  // namespace game::reveals
