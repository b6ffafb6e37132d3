#pragma once

#include <string>

#include "platform/localisation/localized_text.h"
#include "platform/ui/image.h"
#include "ui/widgets/button.h"

namespace game::unit_info {

// Names the league in which a card can be had, and leads to its rewards.
class InfoScreenLockedStateView final : public Component {
 public:
  void Initialize(int currentIndex);  // among the leagues; one that there isn't changes nothing
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override { _showLeagues->ClickedAsync.Subscribe(this, &InfoScreenLockedStateView::ShowLeagues); }

 private:
  Task<> ShowLeagues();

  Ref<Image> _image;
  Ref<LocalizedText> _name;
  Ref<UIButton> _showLeagues;
  std::string _leagueId;
};

}  // namespace game::unit_info
