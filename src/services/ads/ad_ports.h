// The ports of the outside services behind ads. All call back on the main thread.
#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "platform/core/event.h"
#include "platform/core/fields.h"
#include "services/ads/ads_manager.h"

namespace game {

struct AdError {
  int code = 0;
  std::string message;

  std::string ToString() const { return std::to_string(code) + ": " + message; }
};

struct AdReward {
  std::string name;
  int amount = 0;
  void Visit(Fields& fields);
};

// One slot of the mediation service, which holds one ad at a time.
class IAdUnit : public virtual Object {
 public:
  Event<const ImpressionData&> Loaded;
  Event<const AdError&> LoadFailed;
  Event<const ImpressionData&> Displayed;
  Event<const AdError&, const ImpressionData&> DisplayFailed;
  Event<const ImpressionData&> Clicked;
  Event<const ImpressionData&, const AdReward&> Rewarded;
  Event<const ImpressionData&> Closed;
  Event<const ImpressionData&> InfoChanged;

  virtual void Load() = 0;
  virtual bool IsReady() const = 0;
  virtual void Show(const std::string& placement) = 0;
};

class IAdMediation : public virtual Object {
 public:
  struct User {
    std::string id;
    bool hasConsented = false;
    double purchaseTotal = 0;  // US dollars; a player with any is a paying one
  };

  Event<> Started;
  Event<const AdError&> StartFailed;
  Event<const ImpressionData&> Impression;

  virtual void Start(const User& user) = 0;
  virtual void SetUserId(const std::string& id) = 0;  // who gets the next rewards
  virtual void SetPaused(bool isPaused) = 0;
  virtual std::shared_ptr<IAdUnit> CreateUnit(AdsType type) = 0;
  virtual bool IsPlacementCapped(const std::string& placement) const = 0;
  // The service passes them to the game's backend when it confirms a reward.
  virtual void SetRewardedServerParameters(std::map<std::string, std::string> parameters) = 0;
};

enum class ConsentStatus : std::uint8_t { Unknown, NotRequired, Required, Obtained };

class IAdConsent : public virtual Object {
 public:
  using Done = std::function<void(std::optional<AdError>)>;

  virtual ConsentStatus Status() const = 0;
  virtual bool HasAgreed() const = 0;  // or needn't be asked: either answer settles the question
  virtual void Refresh(Done done) = 0;
  virtual void ShowFormIfRequired(Done done) = 0;

  bool IsSettled() const { return Status() == ConsentStatus::Obtained || Status() == ConsentStatus::NotRequired; }
};

// Shows ads of its own through the mediation service when that has none.
class IOfflineAds : public virtual Object {
 public:
  Event<const std::string&> StartCompleted;  // with an error, or with an empty text
  Event<const std::string&> ShowImpression;  // with the impression's id
  Event<const std::string&> ShowFailed;
  Event<> ShowCompleted;
  Event<const std::string&> UserEarnedReward;
  Event<const std::string&> PlaybackPeriod;  // how far an ad has come
  Event<const std::vector<std::string>&> UserPurchasedProducts;

  virtual void SetIntegrationEnabled(bool isEnabled) = 0;
};

class IOfferwall : public virtual Object {
 public:
  Event<const std::string&> Notices;  // what has happened, for the log

  virtual std::string Version() const = 0;
  virtual void Connect(const std::string& userId) = 0;
  virtual bool IsConnected() const = 0;
  virtual void SetUser(const std::string& userId, bool hasConsented) = 0;
  virtual void RequestContent(const std::string& placement) = 0;
  virtual bool IsContentReady(const std::string& placement) const = 0;
  virtual void ShowContent(const std::string& placement) = 0;
};

}  // namespace game
