// The base of the screens that introduce something new.
#pragma once

#include "ui/states/basic_view_state.h"
#include "ui/windows/register_screen.h"

namespace game::reveals {

template <class TModel>
class IRevealView : public Implements<IUISystem> {
 public:
  // What the view begins with the token runs until its state stops.
  virtual Task<> Init(TModel model, CancellationToken token) = 0;
};

// A state that goes back without loading its window when its payload names nothing that can be shown.
template <class TView, class TPayload>
class RevealState : public BasicViewState<TView, TPayload> {
  using Base = BasicViewState<TView, TPayload>;

 public:
  using Base::Base;

  Task<> OnStart(TPayload payload, ResourcesPtr resources, ChildrenPtr children, CancellationToken token) final {
    if (CanShow(payload)) return Base::OnStart(std::move(payload), resources, children, token);
    this->GoBack();
    return CompletedTask();
  }

 protected:
  virtual bool CanShow(const TPayload& /*payload*/) const { return true; }

  void SubscribeOnInput(Ref<TView>) override {}
  void UnsubscribeOnInput(Ref<TView>) final { Subscriptions.clear(); }
  // A window that is closed while it is still covering the one below would leave that one hidden.
  Task<> ShowView(CancellationToken token) final { return this->View->ShowView(std::move(token), true); }
  Task<> HideView(CancellationToken token) final { return this->View ? Base::HideView(token) : CompletedTask(); }

  std::vector<Subscription> Subscriptions;
};

// Each registers its states and their windows.
void RegisterUnitReveals(ContainerBuilder& builder);
void RegisterGeneralReveal(ContainerBuilder& builder);
void RegisterMapReveals(ContainerBuilder& builder);
void RegisterLeagueReveal(ContainerBuilder& builder);

}  // namespace game::reveals
