/*
 * Connects the event bus with the rules that react to it, and registers them with the container.
 * TriggeredRules gives each kind of rule its own subscriber and passes timer updates on to the
 * offers. It gets the prediction facade through its interface, which is why both are registered
 * here.
 */
#include "meta/triggers/registration.h"

#include "framework/feature_flags/feature_flags.h"
#include "framework/http/network_http_client.h"
#include "framework/services/device_info.h"
#include "meta/server/triggered_rules.h"
#include "meta/triggers/custom_popups_ops.h"
#include "meta/triggers/in_game_events_processor.h"
#include "meta/triggers/offers_ops.h"
#include "meta/triggers/offers_prediction_facade.h"
#include "meta/triggers/polls_ops.h"
#include "platform/core/container.h"

namespace game {
namespace {

class TriggeredRules final : public Implements<ITriggeredRules> {
 public:
  explicit TriggeredRules(std::shared_ptr<IOffersPredictionFacade> prediction)
      : _offers(New<OffersOps>(std::move(prediction))) {}

  void Subscribe(const std::shared_ptr<MetaEventBus>& events) override {
    _offerSubscriber->Subscribe(_offers, *events);
    _inGameEventsSubscriber->Subscribe(New<InGameEventsProcessor>(), *events);
    _customPopupsSubscriber->Subscribe(New<CustomPopupsOps>(), *events);
    _pollSubscriber->Subscribe(*events);
  }

  Task<> UpdateTimers(CancellationToken line) override { return _offers->UpdateTimers(std::move(line)); }

 private:
  // The subscriber and UpdateTimers must share this one object, since the lock and the count of
  // running updates live in it.
  std::shared_ptr<OffersOps> _offers;
  // A TriggerSubscriber holds a single processor, and a second Subscribe would replace it, so
  // offers, in-game events and popups need one each.
  std::shared_ptr<TriggerSubscriber> _offerSubscriber = New<TriggerSubscriber>();
  std::shared_ptr<TriggerSubscriber> _inGameEventsSubscriber = New<TriggerSubscriber>();
  std::shared_ptr<TriggerSubscriber> _customPopupsSubscriber = New<TriggerSubscriber>();
  std::shared_ptr<PollSubscriber> _pollSubscriber = New<PollSubscriber>();
};

}  // namespace

void RegisterTriggeredRules(ContainerBuilder& builder) {
  // The settings are read now, at registration, and handed to the facade's constructor.
  builder.Register<OffersPredictionFacade>(Lifetime::Singleton, OffersPredictionSettings::Load())
      .As<IOffersPredictionFacade>();
  builder.Register<TriggeredRules>(Lifetime::Singleton).As<ITriggeredRules>();
}

}  // namespace game
