#include "telemetry/metrics/registration.h"

#include "framework/feature_flags/feature_flags.h"
#include "framework/services/application_lifecycle_notifier.h"
#include "framework/services/device_info.h"
#include "framework/time/time_service.h"
#include "net/auth/authenticator.h"
#include "net/settings/server_settings.h"
#include "platform/core/container.h"
#include "platform/http/http.h"
#include "platform/tasks/frame_loop.h"
#include "services/app/build_info.h"
#include "telemetry/collector/collector.h"
#include "telemetry/metrics/analytic_tech_stream.h"
#include "telemetry/metrics/message_queue_client.h"
#include "telemetry/metrics/message_queue_publisher.h"
#include "telemetry/metrics/metrics_queue.h"
#include "telemetry/metrics/performance_metrics.h"
#include "telemetry/metrics/send_logs_to_server_facade.h"
#include "telemetry/metrics/tech_metric_event_factory.h"

namespace game {
namespace {

using namespace std::chrono_literals;

// Publishes what has gathered whenever the player may not come back.
class ManualAnalyticsFlush final : public Object {
 public:
  // The lifecycle is needed only to subscribe, but the publisher is kept, because the handlers use
  // it later.
  ManualAnalyticsFlush(const std::shared_ptr<IMessageQueuePublisher>& publisher,
                       const std::shared_ptr<IApplicationLifecycleNotifier>& lifecycle)
      : _publisher(publisher) {
    lifecycle->ApplicationFocuses().Subscribe(this, &ManualAnalyticsFlush::OnFocus);
    lifecycle->ApplicationPauses().Subscribe(this, &ManualAnalyticsFlush::OnPause);
    lifecycle->ApplicationQuit().Subscribe(this, &ManualAnalyticsFlush::Flush);
  }

 private:
  // Losing the focus counts as a pause: OnFocus(false) becomes OnPause(true) and flushes, while
  // OnFocus(true) becomes OnPause(false) and does nothing. Where both events arrive for one switch
  // of applications, the flush is triggered twice.
  void OnFocus(bool hasFocus) { OnPause(!hasFocus); }
  void OnPause(bool isPaused) {
    if (isPaused) Flush();
  }
  void Flush() { _publisher->TriggerFlush(); }

  const std::shared_ptr<IMessageQueuePublisher> _publisher;
};

// The stand-in makes a throw-away key. It may not be up yet, so this asks until it answers.
Task<std::string> FetchStandInKeyFile(std::string url, CancellationToken token) {
  // Only status 200 ends the loop with a key. Another status or a lost connection leads to the
  // next try, while other exceptions leave the function, and with them the loop.
  for (;;) {
    try {
      auto response = co_await SendHttp({.method = HttpMethod::POST, .url = url, .timeLimit = 10s}, token);
      if (response.status == 200) co_return std::move(response.body);
    } catch (const ConnectionToServerException&) {
    }
    // A catch block may not contain co_await, so the wait stands behind it and serves both kinds
    // of failure.
    co_await Delay(2s, token);
  }
}

// The settings are taken by value, since the coroutine still reads its own copy after the caller's
// may have gone.
Task<std::string> DecryptKeyFile(MetricsQueueSettings settings) {
  const auto bytes = co_await LoadMetricsCredentials(settings.credentialsKey);
  co_return std::string(bytes.begin(), bytes.end());
}

// For a backend that another player shares: he has no queue, and nobody reads the metrics. Nor does anybody those of a
// build whose settings name none, and they would wait for it in vain, ever more of them.
class NoMessageQueue final : public Implements<IMessageQueueClient> {
 public:
  // Both calls report success at once, so the caller sees its messages as delivered and they are
  // dropped.
  Task<> Initialize(CancellationToken) override { return CompletedTask(); }
  Task<> Publish(std::vector<std::string>, CancellationToken) override { return CompletedTask(); }
};

std::shared_ptr<IMessageQueueClient> MakeClient(Resolver& services) {
  const auto settings = *services.Resolve<MetricsQueueSettings>();
  // A topicPath of "a/b" gives "/v1/a/b:publish", which is appended to whichever base address is
  // chosen below.
  const auto path = Format("/v1/{0}:publish", settings.topicPath);
  const auto backend = services.Resolve<ServerSettings>();
  const auto standIn = StandInUrl(*backend, "/queue");
  const bool isSetUp = !settings.url.empty() && !settings.credentialsKey.empty();
  if (standIn.empty() && (!isSetUp || backend->Server() == ServerType::Local)) return New<NoMessageQueue>();
  // Captures by value, because the client's options carry this function beyond the end of
  // MakeClient. It is no coroutine itself: it passes copies on to the two that are, so their
  // frames do not depend on its captures.
  const auto loadKeyFile = [=](CancellationToken token) {
    return standIn.empty() ? DecryptKeyFile(settings) : FetchStandInKeyFile(standIn + "/key", token);
  };
  return New<MessageQueueClient>(
      MessageQueueClient::Options{(standIn.empty() ? settings.url : standIn) + path, settings.scope, loadKeyFile});
}

// The id is asked for anew on each call, so a login after the factory was made is noticed. The
// function refers to the resolver, which therefore has to outlive the factory.
std::shared_ptr<TechMetricEventFactory> MakeFactory(Resolver& services) {
  // The authenticator is resolved late, because its own services send metrics.
  const auto getPlayerId = [&services] { return services.Resolve<Authenticator>()->PlayerId(); };
  return New<TechMetricEventFactory>(services.Resolve<IDeviceInfo>(), getPlayerId,
                                     DevSettingsProvider().GetBuildInfo().BuildNumber);
}

}  // namespace

void RegisterMetrics(ContainerBuilder& builder) {
  const auto settings = std::make_shared<MetricsQueueSettings>(MetricsQueueSettings::Load());
  builder.RegisterInstance(settings);
  builder.Register<Collector>(Lifetime::Singleton).As<ICollector>();
  builder.RegisterFactory<IMessageQueueClient>(Lifetime::Singleton, &MakeClient);
  builder.Register<MessageQueuePublisher>(Lifetime::Singleton, settings->publishPeriod).As<IMessageQueuePublisher>();
  // The constructor does the subscribing, so the object has to be made even though nobody asks for
  // it here.
  builder.Register<ManualAnalyticsFlush>(Lifetime::Singleton).Eager();
  builder.RegisterFactory<TechMetricEventFactory>(Lifetime::Singleton, &MakeFactory);
  builder.Register<AnalyticTechStream>(Lifetime::Singleton).As<IAnalyticTechStream>();
  builder.Register<AssetProviderAnalytics>(Lifetime::Singleton).AsImplementedInterfaces();
  builder.Register<LowMemoryTracker>(Lifetime::Singleton);
  builder.Register<SendLogsToServerFacade>(Lifetime::Singleton).AsImplementedInterfaces();
  // A tracker holds the counts of one span. A shared one would mix the frames of controllers that
  // run at the same time.
  builder.Register<FpsAnalyticTracker>(Lifetime::Transient);
  builder.RegisterInstance(std::make_shared<DecorateRunner>([](Resolver& services, RunnerPtr runner) {
    return New<FpsAnalyticsControllerRunner>(services.Resolve<FpsAnalyticTracker>(), std::move(runner));
  }));
}

}  // namespace game
