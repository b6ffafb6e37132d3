// Uploads the ends of this run's and the last run's log as a metric, when something may have gone wrong.
#pragma once

#include <functional>
#include <memory>

#include "platform/core/cancellation.h"
#include "platform/tasks/task.h"
#include "protomodel/sendlogs/sendLogs.proto.h"

namespace protomodel::config {
struct Config;
}

namespace game {

class IAnalyticTechStream;
class IFeatureFlags;

using protomodel::sendLogs::ReasonOfSendingLogs;

class ISendLogsToServerFacade : public virtual Object {
 public:
  virtual void TrySendLogsIfFfWasEnabled() = 0;
  // Sends the logs unless the token has been cancelled within the time that a start may take.
  virtual Task<> StartTrackingLoadingTimeToSendLogs(CancellationToken tokenOfEndLoading) = 0;
  virtual void SendLogs(ReasonOfSendingLogs reason) = 0;
};

class SendLogsToServerFacade final : public Implements<ISendLogsToServerFacade> {
 public:
  SendLogsToServerFacade(std::shared_ptr<IAnalyticTechStream> techStream, std::shared_ptr<IFeatureFlags> featureFlags)
      : _techStream(std::move(techStream)), _featureFlags(std::move(featureFlags)) {}

  void TrySendLogsIfFfWasEnabled() override;
  Task<> StartTrackingLoadingTimeToSendLogs(CancellationToken tokenOfEndLoading) override;
  void SendLogs(ReasonOfSendingLogs reason) override;

 private:
  const std::shared_ptr<IAnalyticTechStream> _techStream;
  const std::shared_ptr<IFeatureFlags> _featureFlags;
};

}  // namespace game
