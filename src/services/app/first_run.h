#pragma once

#include <memory>
#include <utility>

#include "framework/time/time_service.h"
#include "protomodel/player/profile.h"

namespace game {

class ContainerBuilder;

class IFirstRunChecker : public virtual Object {
 public:
  // True once, on a device without earlier runs and with an account that isn't a minute old.
  virtual bool IsFirstRun() = 0;
};

class FirstRunChecker final : public Implements<IFirstRunChecker> {
 public:
  FirstRunChecker(protomodel::player::GetProfile getProfile, std::shared_ptr<ITimeService> timeService)
      : _getProfile(std::move(getProfile)), _timeService(std::move(timeService)) {}

  bool IsFirstRun() override;

 private:
  protomodel::player::GetProfile _getProfile;
  std::shared_ptr<ITimeService> _timeService;
};

void RegisterFirstRunServices(ContainerBuilder& builder);

}  // namespace game
