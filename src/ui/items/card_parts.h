// The small parts that cards are put together from.
#pragma once

#include <string>
#include <vector>

#include "framework/pools/local_pool.h"
#include "platform/localisation/localized_text.h"
#include "platform/tasks/latest_load.h"
#include "platform/ui/image.h"
#include "platform/ui/pointer.h"
#include "protomodel/cards/card.proto.h"
#include "ui/visual/shop_looks.h"

namespace game {

// A ribbon: "New", "-60%".
class UICardFlag final : public Component {
 public:
  ShopFlagType DefaultType = ShopFlagType::Free;

  void Setup(const std::string& text, ShopFlagType type);
  void Setup(ShopFlagType type);  // with the type's own text
  void Visit(Fields& fields) override;

 private:
  Ref<LocalizedText> _localizer;
  Ref<Label> _label;
  Ref<Image> _body;
};

class UICardFlagPool final : public BaseLocalPool<UICardFlag> {};

// One of a card's footers, of which one is shown.
class UICardFooterGroup final : public Component {
 public:
  enum class Types : std::uint8_t { IconText, TextOnly, IconOnly };

  Types Type() const { return _type; }
  Ref<Label> ValueLabel() const { return _valueLabel; }
  void TrySetText(const std::string& text);
  void TrySetIcon(Ref<Sprite> sprite);
  void Visit(Fields& fields) override;

 private:
  Types _type = Types::IconText;
  Ref<Label> _valueLabel;
  Ref<Image> _iconImage;
};

class UICardLevel final : public Component {
 public:
  void Setup(int levelMain, int levelSub, bool isLocked, const std::string& cardId);
  void Hide();
  void Visit(Fields& fields) override;

 private:
  Ref<Image> _image;
  Ref<Label> _label;
  bool _localized = false;  // the number has a word before it
  std::string _levelKey;
};

// A unit's name and the icon of its class.
class UICardUnitInfo final : public Component {
 public:
  void Setup(const protomodel::cards::CardConfig& cardConfig);
  void SetName(const protomodel::cards::CardConfig* cardConfig);
  void SetupMastery(const protomodel::cards::CardConfig& cardConfig);  // the name alone
  void Visit(Fields& fields) override;

 private:
  Ref<LocalizedText> _nameLocalizer;
  Ref<Image> _iconImage;
  Ref<Image> _background;
  Ref<GameObject> _holder;
};

// A unit's tier, which a click may explain.
class TierNumberView final : public Component, public Implements<IPointerClickHandler> {
 public:
  void SetTier(int tier);
  void Hide();
  void OnPointerClick(PointerEvent& event) override;
  void Visit(Fields& fields) override;

 private:
  Ref<Image> _image;
  bool _tooltipEnabled = false;
  std::string _nameLoc;
  std::string _descLoc;
};

// A card's level on the picture of its sub-level.
class MetaCardTrainingView final : public Component {
 public:
  int MaxSubLevel() const { return static_cast<int>(_subLevels.size()); }
  void SetUp(bool isLocked, int level, int subLevel);
  void Visit(Fields& fields) override;

 private:
  Ref<Image> _background;
  Ref<Label> _value;
  Ref<Sprite> _locked;
  std::vector<Ref<Sprite>> _subLevels;
};

// A card's mastery as stars. Each time that the row is full it begins again with another kind of star.
class UnitCardMasteryWidget final : public Component {
 public:
  void SetLevel(int level) { Show(level).Forget(); }
  void Visit(Fields& fields) override;

 private:
  Task<> Show(int level);

  bool _hideInactive = true;
  std::vector<Ref<Image>> _levels;
  LatestLoad _load;
};

// The same as a number; hidden without any mastery.
class UnitCardTextMasteryWidget final : public Component {
 public:
  void SetLevel(int level);
  void Visit(Fields& fields) override { fields("_levelText", _levelText); }

 private:
  Ref<Label> _levelText;
};

}  // namespace game
