// Technical metrics: timings and facts that the developers watch, apart from the product's analytics.
//
//   struct LowMemoryMetricEvent {
//     std::string Name = "lowMemory";
//     int FreeMegabytes = 0;
//     void Visit(Fields& fields) {
//       fields("name", Name);
//       fields("freeMegabytes", FreeMegabytes);
//     }
//   };
//   _techStream->Send(LowMemoryMetricEvent{.FreeMegabytes = 90});
#pragma once

#include <memory>
#include <string>
#include <utility>

#include "platform/core/fields.h"
#include "platform/core/object.h"
#include "platform/tasks/task.h"

namespace game {

// A metric behind its list of fields, as the stream keeps it until it is sent.
struct MetricEvent {
  std::string name;
  std::shared_ptr<void> record;
  const FieldType* type;
};

class IAnalyticTechStream : public virtual Object {
 public:
  virtual Task<> Initialize() = 0;

  // Never fails; what is sent before Initialize waits.
  template <class T>
  void Send(T metric) {
    auto name = metric.Name;
    SendEvent({std::move(name), std::make_shared<T>(std::move(metric)), &FieldTypeOf<T>()});
  }

 private:
  virtual void SendEvent(MetricEvent metric) = 0;
};

}  // namespace game
