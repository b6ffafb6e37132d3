// A player's portrait and name, wherever he is shown.
#pragma once

#include <functional>
#include <memory>
#include <string>

#include "platform/scene/component.h"
#include "platform/tasks/latest_load.h"
#include "platform/tasks/task.h"

namespace protomodel::player {
struct IProfile;
}

namespace game {

class IAssetProvider;
class Label;
class PlayerAvatarView;
class UIButton;

// Writes the name into both of its looks.
class PlayerNameController final : public Component {
 public:
  void SetUp(const std::string& playerName);
  void Visit(Fields& fields) override;

 private:
  Ref<Label> _textViewNormal;
  Ref<Label> _textViewSubscription;  // may be null
};

// In place of an avatar or a frame that the configuration doesn't know it shows the template's own, and not that of the
// player whom it has shown before.
class PlayerPortraitController final : public Component {
 public:
  using ClickAction = std::function<void(const std::string& playerId)>;

  void SetUp(const protomodel::player::IProfile& profile, ClickAction onClick = nullptr);
  // These end when the pictures are there, and leave the mark for a new portrait alone.
  Task<> SetUpUnchangeable(std::string iconId, std::string frameId, std::string id, ClickAction onClick = nullptr);
  Task<> SetUpUnchangeable(int iconHash, int frameHash, std::string id, ClickAction onClick = nullptr);
  void SetSubscriptionStatus(bool isActive);
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnDestroy() override;

 private:
  Task<> ApplySprite(std::string iconId, std::string frameId);
  void OnButtonClicked();

  Ref<PlayerAvatarView> _playerAvatarView;
  Ref<UIButton> _button;     // may be null
  Ref<GameObject> _flagNew;  // may be null
  std::string _id;
  ClickAction _onClick;
  std::shared_ptr<IAssetProvider> _assetProvider;
  LatestLoad _load;
};

}  // namespace game
