// Views of the league that a rating belongs to.
#pragma once

#include <string>

#include "platform/scene/component.h"

namespace protomodel::leagues {
struct League;
}
namespace protomodel::player {
struct Profile;
}

namespace game {

class Image;
class Label;

// A league without a look leaves the icon as it is.
class UILeagueIcon final : public Component {
 public:
  void Initialize(int leagueIndex);
  void Initialize(const protomodel::leagues::League& league);
  void Visit(Fields& fields) override;

 private:
  Ref<Image> _icon;
  std::string _leagueId;
};

// The player's own total rating and league, which it keeps up to date.
class UIProfileRatingPanel final : public Component {
 public:
  void UpdateData(const protomodel::player::Profile& profile);
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnFirstFrame() override;

 private:
  Ref<UILeagueIcon> _leagueIcon;
  Ref<Label> _ratingText;
  Subscription _onProfile;
};

}  // namespace game
