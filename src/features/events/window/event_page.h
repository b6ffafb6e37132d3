// The pages of the events window, one for each kind of event, and what the player can do on them.
//
// A page only shows its model. Everything that changes something is asked of the state behind the window.
#pragma once

#include <memory>
#include <string>

#include "features/events/window/active_events.h"
#include "framework/assets/asset_provider.h"
#include "platform/animation/animator.h"
#include "platform/scene/component.h"
#include "platform/ui/image.h"

namespace protomodel::events {
struct GachaConfig;
}

namespace game::events {

struct PurchaseButtonModel;

struct EventWindowSubScreenModelBase {
  EventPtr InGameEvent;
  std::shared_ptr<const protomodel::events::InGameEventConfig> InGameEventConfig;

  virtual ~EventWindowSubScreenModelBase() = default;
};
using SubScreenModelPtr = std::shared_ptr<const EventWindowSubScreenModelBase>;

// Actions of the state behind the window, for its pages. Its tasks end when the window has been brought up to date.
class IEventPageActions : public virtual Object {
 public:
  virtual Task<> OnEventChanged(std::string eventId) = 0;  // the player has chosen it
  virtual void OnSwitchToEventInfo() = 0;                  // from a leaderboard to the page of its event
  virtual Task<> OnGoToLeaderboard(std::string eventId) = 0;
  virtual Task<> OnShowTournamentInfo(bool showRules, std::string sprintId) = 0;
  virtual void OnProfileClicked(const std::string& playerId) = 0;
  virtual TimeSpan GetRemainRefreshTime() = 0;  // until the leaderboards are asked for again
  virtual bool WasPlaceChanged(const InGameEvent& event) = 0;
  virtual bool IsLeaderboardNew(const InGameEvent& event) = 0;

  virtual std::vector<PurchaseButtonModel> GetPurchaseButtons(const std::string& eventId) = 0;
  virtual bool IsDrawAnimationSkipped() = 0;  // as the player has chosen on this device
  virtual void SetDrawAnimationSkipped(bool isSkipped) = 0;
  virtual Task<> OnDrawButtonClicked(std::string eventId, int multiplier, bool wantWatchAd) = 0;
  virtual Task<> OnSelectFeatureUnit(std::string eventId) = 0;
  virtual Task<> OnDrawInfoButtonClicked(std::string eventId) = 0;
  virtual Task<bool> CanSelectDrawItem(std::string eventId) = 0;

  virtual Task<> OnBuyLootbox(std::shared_ptr<const protomodel::events::GachaConfig> gachaConfig, int amount) = 0;
  virtual Task<> OnGoToUnitState(std::string cardId) = 0;
  virtual Task<> OnBuyEventPass(std::string eventId, bool isProposal) = 0;  // a proposal never covers another screen
  virtual Task<> WatchSprintAds(std::string eventId) = 0;
};

struct EventPageContext {
  std::shared_ptr<IEventPageActions> actions;
  std::shared_ptr<IAssetProvider> assets;
};

class InGameSubScreenBase : public Component {
 public:
  virtual bool CanShow(const EventWindowSubScreenModelBase& model) const = 0;
  // An update keeps what is on its way from the last showing, a bar that grows for example.
  virtual void Initialize(SubScreenModelPtr model, EventPageContext context, bool isUpdate) = 0;
  virtual void UnInitialize() = 0;

  void Show(bool isAnimated);
  void Visit(Fields& fields) override { fields("_animation", _animation, "."); }

 private:
  Ref<Animator> _animation;  // plays "Show"
};

// Has the model and the context at hand while it is shown.
template <class TModel>
class EventPage : public InGameSubScreenBase {
 public:
  bool CanShow(const EventWindowSubScreenModelBase& model) const final {
    return dynamic_cast<const TModel*>(&model) != nullptr;
  }
  void Initialize(SubScreenModelPtr model, EventPageContext context, bool isUpdate) final {
    UnInitialize();
    _model = std::dynamic_pointer_cast<const TModel>(model);
    _context = std::move(context);
    Fill(isUpdate);
  }
  void UnInitialize() final {
    if (!_model) return;
    Clear();
    _model = nullptr;
    _context = {};
  }

 protected:
  virtual void Fill(bool isUpdate) = 0;
  virtual void Clear() {}

  const TModel& Model() const { return *_model; }
  bool HasModel() const { return _model != nullptr; }
  std::string EventId() const { return _model->InGameEvent->id; }
  IEventPageActions& Actions() const { return *_context.actions; }
  const EventPageContext& Context() const { return _context; }

 private:
  std::shared_ptr<const TModel> _model;
  EventPageContext _context;
};

// A picture that the configuration names. There is nothing to see until it is there, and without an address.
class EventPicture final : public Component {
 public:
  void Show(std::string address, std::shared_ptr<IAssetProvider> assets);
  void Visit(Fields& fields) override { fields("_image", _image, "."); }

 private:
  Ref<Image> _image;
};

}  // namespace game::events
