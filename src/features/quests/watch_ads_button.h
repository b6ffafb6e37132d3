#pragma once

#include <optional>
#include <string>

#include "ui/widgets/button.h"

namespace protomodel::config {
struct Config;
}
namespace protomodel::quest {
struct QuestConfig;
}

namespace game::quests {

class QuestAdUtils {
 public:
  // The ad that completes a step of the quest; nullopt for quests without such a step.
  static std::optional<std::string> TryGetAvailableAds(const protomodel::quest::QuestConfig& questConfig,
                                                       const protomodel::config::Config& config);
};

// Completes a step of a quest with a video. The ad's service tells the backend, which answers with a new profile.
class WatchAdsButton final : public Component {
 public:
  // Hides the button when the quest has no ad, or when ads for quests are off.
  void Initialize(std::string questId, bool isQuestOpen);
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override { _button->ClickedAsync.Subscribe(this, &WatchAdsButton::WatchAds); }
  void OnEnable() override;
  void OnDisable() override { _onAvailability.End(); }

 private:
  void ShowAvailability();
  Task<> WatchAds();

  Ref<UIButton> _button;
  Ref<GameObject> _adsNotAvailableState;
  std::string _adId;
  std::string _questId;
  Subscription _onAvailability;
};

}  // namespace game::quests
