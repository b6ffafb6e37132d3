// Lets the player pass an invitation on through the device's share sheet.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>

#include "platform/core/cancellation.h"
#include "platform/core/object.h"

namespace game {

class IFeatureFlags;

enum class ShareResult : std::uint8_t { Unknown, Shared, NotShared };

struct ShareMessage {
  std::string text;
  std::string url;
  std::function<void(ShareResult)> callback;  // may be left out
};

// The port of the device's share sheet.
class IShareSheet : public virtual Object {
 public:
  virtual bool IsReady() const = 0;
  virtual void Show(ShareMessage message) = 0;
};

class NoShareSheet final : public Implements<IShareSheet> {
 public:
  bool IsReady() const override { return false; }
  void Show(ShareMessage) override {}
};

class IShareService : public virtual Object {
 public:
  virtual bool IsEnabled() const = 0;
  // Returns at once and never fails. The callback is called only when the sheet has been shown.
  virtual void Share(ShareMessage message, const CancellationToken& token = {}) = 0;
};

class ShareService final : public Implements<IShareService> {
 public:
  ShareService(std::shared_ptr<IShareSheet> sheet, std::shared_ptr<IFeatureFlags> featureFlags)
      : _sheet(std::move(sheet)), _featureFlags(std::move(featureFlags)) {}

  bool IsEnabled() const override;
  void Share(ShareMessage message, const CancellationToken& token) override;

 private:
  const std::shared_ptr<IShareSheet> _sheet;
  const std::shared_ptr<IFeatureFlags> _featureFlags;
};

}  // namespace game
