#pragma once

#include <algorithm>
#include <functional>
#include <set>
#include <string>
#include <vector>

#include "meta/server/of_player.h"
#include "platform/core/object.h"

namespace game::lobby {

// Something in the profile that wants to pop up in the lobby: an offer, a poll, a piece of news.
template <class T>
concept WrappedData = requires(const T& entry) {
  { entry.Id() } -> std::convertible_to<std::string>;
  { entry.IsTimerActive() } -> std::same_as<bool>;
  { entry.IsInsideActiveCollection() } -> std::same_as<bool>;
  { entry.GetPriority() } -> std::same_as<int>;
};

// The entries of one kind that wait to pop up, highest priority first. One that has been shown doesn't come again
// before the client is restarted.
template <WrappedData T>
class DataPopulator : public Object {
 public:
  virtual void Populate() = 0;  // builds the queue anew from the profile

  // Both first drop the entries that have expired, were withdrawn or have been shown.
  bool CanShowPopup() {
    std::erase_if(triggeredPopups, [this](const T& entry) {
      return !entry.IsTimerActive() || !entry.IsInsideActiveCollection() || _shownPopups->contains(entry.Id());
    });
    return !triggeredPopups.empty();
  }
  int GetPriority() { return CanShowPopup() ? triggeredPopups.front().GetPriority() : 0; }

  T GetPopupDataToShow() const { return triggeredPopups.at(0); }
  std::vector<T> GetPopupDataToShow(std::size_t count) const {
    return {triggeredPopups.begin(), triggeredPopups.begin() + std::min(count, triggeredPopups.size())};
  }
  void MarkDataAsShown(const T& entry) {
    const auto& id = *_shownPopups->insert(entry.Id()).first;
    std::erase_if(triggeredPopups, [&](const T& queued) { return queued.Id() == id; });
  }

 protected:
  bool NeedToSkip(const T& entry) const {
    return _shownPopups->contains(entry.Id()) || std::ranges::count(triggeredPopups, entry.Id(), &T::Id) > 0;
  }
  // Entries of equal priority keep the order of their arrival.
  void InsertByPriority(T entry) {
    const auto priority = entry.GetPriority();
    const auto lower =
        std::ranges::find_if(triggeredPopups, [&](const T& other) { return other.GetPriority() < priority; });
    triggeredPopups.insert(lower, std::move(entry));
  }

  std::vector<T> triggeredPopups;

 private:
  OfPlayer<std::set<std::string>> _shownPopups;
};

}  // namespace game::lobby
