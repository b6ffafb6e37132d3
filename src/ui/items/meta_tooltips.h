// Tooltips that stand in a screen's own template. A button opens one, and a touch beside it or the close key closes it.
#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <vector>

#include "ui/widgets/text_view.h"

namespace protomodel::cards {
struct CardConfig;
}

namespace game {

class Button;
class CloseMask;
class TierNumberView;

class ITooltipHidable : public virtual Object {
 public:
  virtual void HideTooltip() = 0;
};

// The view's own value is the title.
class MetaTooltipBody : public TextView {
 public:
  void Init(std::weak_ptr<ITooltipHidable> activator);  // closes it
  void ApplyDescription(const std::string& text) { _description->ApplyValue(text); }
  void ApplyDescriptionColor(const Color& color) { _description->ApplyValueColor(color); }
  void SetChance(const std::string& chance);
  void Close();
  void Visit(Fields& fields) override;

 protected:
  void OnEnable() override;
  void OnDisable() override;

 private:
  Ref<TextView> _description;
  Ref<CloseMask> _invisibleFront;
  Ref<TextView> _chance;  // may be null
  std::weak_ptr<ITooltipHidable> _activator;
  Subscription _onMaskClick;
  Subscription _closeKey;
};

class MetaUnitCardInfoBody final : public MetaTooltipBody {
 public:
  void SetUp(const std::string& cardId);  // a card that the configuration lacks is logged, and hides the body
  void FillData(const protomodel::cards::CardConfig& card);
  void Visit(Fields& fields) override;

 private:
  void SetTags(std::uint64_t mask);

  Ref<TierNumberView> _tier;
  Ref<GameObject> _conquerorMarker;
  std::vector<Ref<TextView>> _tags;  // where they are too few, the least important tags are left out
  Ref<TextView> _artisticDesc;       // may be null
  Ref<Image> _cardTypeImage;
};

class MetaTooltipActivator : public Component, public Implements<ITooltipHidable> {
 public:
  bool canActivate = true;

  Ref<MetaTooltipBody> DefaultTooltipBody() const { return _descriptionRoot; }
  void ApplyTitle(const std::string& text) { _descriptionRoot->ApplyValue(text); }
  void ApplyTitleColor(const Color& color) { _descriptionRoot->ApplyValueColor(color); }
  void ApplyDescription(const std::string& text) { _descriptionRoot->ApplyDescription(text); }
  void SetOnShowDescriptionAction(std::function<void()> action) { _onShowDescription = std::move(action); }

  virtual void ShowDescription();
  void HideTooltip() override;
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  Ref<Button> _button;
  Ref<MetaTooltipBody> _descriptionRoot;
  std::function<void()> _onShowDescription;
  Subscription _onClick;
};

// Has a card's body beside the plain one, and opens that which its state names.
class MetaUnitCardTooltipActivator final : public MetaTooltipActivator {
 public:
  enum class TooltipState : std::uint8_t { None, Default, UnitInfo };

  Ref<MetaUnitCardInfoBody> CardInfoBody() const { return _cardInfoBody; }
  void SetState(TooltipState state) { _currentState = state; }
  void SetChance(const std::string& chance);

  void ShowDescription() override;
  void HideTooltip() override;
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  Ref<MetaUnitCardInfoBody> _cardInfoBody;
  TooltipState _currentState = TooltipState::None;
};

}  // namespace game
