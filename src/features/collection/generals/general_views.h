// Views of a general that his screen shares with others: his portrait, his shards and his voice.
#pragma once

#include <memory>
#include <string>

#include "platform/animation/animator.h"
#include "platform/audio/sound.h"
#include "platform/ui/image.h"
#include "ui/items/meta_tooltips.h"
#include "ui/visual/general_looks.h"
#include "ui/widgets/button.h"
#include "ui/widgets/labeled_bars.h"

namespace game::collection {

class GeneralPortraitWidget final : public Component {
 public:
  Task<> SetPortrait(GeneralSettings* look, CancellationToken token);  // null for none. The latest one counts.
  void Dispose();
  Ref<CanvasGroup> GetCanvasGroup() const { return _canvasGroup; }
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  bool _dispose = false;  // then Dispose clears the picture too
  float _alphaDuration = 0.1f;
  Ref<Image> _portrait;
  Ref<Animator> _levelUpAnimator;
  Ref<CanvasGroup> _canvasGroup;
};

// Shards of a general, with the way to more.
class GeneralShardsCounter final : public Component {
 public:
  void Initialize(std::string generalId);
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  void UpdateDisplay();
  Task<> BuyShards();

  Ref<UILabeledBar> _bar;
  Ref<UIButton> _button;
  std::string _generalId;
  Subscription _onProfileChange;
};

// Explains how far the player's nation has come.
class TooltipNationLevel final : public MetaTooltipBody {
 public:
  void Setup(int nationLevel, std::int64_t currentExperience, std::int64_t totalExperience);
  void Visit(Fields& fields) override;

 private:
  Ref<Label> _nationLevelText;
  Ref<Label> _nationExpText;
  std::string _nationLevelLocale;
  std::string _nationExpLocale;
};

// One line at a time: a new one ends the one before.
class IOfficerInfoSoundsService : public virtual Object {
 public:
  virtual void PlayOfficerGreeting(const std::string& generalId) = 0;
  virtual void PlayOfficerLevelUp(const std::string& generalId) = 0;
  virtual void Reset() = 0;
};

class OfficerInfoSoundsService final : public Implements<IOfficerInfoSoundsService> {
 public:
  void PlayOfficerGreeting(const std::string& generalId) override { Play(generalId, "greetings"); }
  void PlayOfficerLevelUp(const std::string& generalId) override { Play(generalId, "level_up"); }
  void Reset() override;

 private:
  void Play(const std::string& generalId, const std::string& line);

  Sound _current;
};

}  // namespace game::collection
