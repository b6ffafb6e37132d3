#pragma once

#include <string>

#include "meta/events/meta_events.h"
#include "platform/scene/component.h"

namespace game {

class Label;
class Resolver;

// Says above all windows on which device, as whom and with which build and backend the game runs. Only developers see
// it: those who have set GAME_WATERMARK.
class UIWatermark final : public Component {
 public:
  void Initialize(Resolver& services);
  void Visit(Fields& fields) override;

 private:
  void UpdateInfo();
  void ChangeConnectingState(bool isConnected);

  Ref<Label> _device;
  Ref<Label> _playerId;
  Ref<Label> _serverTagVersion;
  Ref<Label> _connectionState;
  Ref<Label> _branchName;
  std::weak_ptr<Resolver> _services;
};

Task<> ShowWatermark(Resolver& services);  // a step of start-up

}  // namespace game
