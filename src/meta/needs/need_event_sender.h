// The bus of need events, which say that something has happened that a tutorial's condition may wait for.
//
//   NeedEventSender::SendNeedEvent(simulation::NeedType::ShopGroupSelected, NeedParam{.value = group});
//
// The battle's own need events and some events of the meta-game are relayed onto it. The static operations do nothing
// while there is no bus.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <vector>

#include "framework/events/listener.h"
#include "meta/needs/need_param.h"
#include "platform/core/object.h"
#include "platform/core/subscription.h"

namespace game {

enum class UIElementId : std::int32_t;

class INeedEventHandler : public virtual Object {
 public:
  // The parameter may be null, and lasts only for this call.
  virtual void CheckNeedEvent(simulation::NeedType type, const NeedParam* param) = 0;
};

class NeedEventSender final : public Object {
 public:
  static std::shared_ptr<NeedEventSender> Instance();  // null before Initialize

  static void SendNeedEvent(simulation::NeedType type, std::optional<NeedParam> param = std::nullopt);

  // Handlers are called in the order of their subscription, until they end or leave. The bus keeps a handler alive
  // only when it is given as a shared pointer.
  static void Subscribe(INeedEventHandler* handler);
  static void Subscribe(const std::shared_ptr<INeedEventHandler>& handler);
  static void Unsubscribe(const INeedEventHandler* handler);  // takes effect when the next dispatch has ended

  // Makes this the one bus, and begins to relay the events of battles and of the meta-game.
  void Initialize();
  // Events are dispatched while the subscription lasts; the tutorial's controller holds it. Until then they are
  // buffered.
  Subscription Open();
  void ApplyAllFalseStartedEvents();  // sends the buffered events, in their order

  UIElementId LastClickedButton{};

 private:
  struct NeedData {
    simulation::NeedType Need;
    std::optional<NeedParam> Params;
  };
  struct Entry {
    Listener listener;
    INeedEventHandler* handler;
    std::shared_ptr<INeedEventHandler> kept;
    bool isLeaving = false;
  };

  Entry* Find(const INeedEventHandler* handler);
  Entry& Add(INeedEventHandler* handler);
  void Dispatch(simulation::NeedType type, const NeedParam* param);
  void RelayMetaEvents();

  std::vector<Entry> _handlers;
  std::vector<NeedData> _falseStartNeedEvents;
  Subscription _battleEvents;
  int _dispatches = 0;  // more than one while a handler sends an event itself
  bool _isOpen = false;
};

}  // namespace game
