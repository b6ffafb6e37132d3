// The health that a skin adds, as screens show it.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "platform/localisation/localized_text.h"
#include "platform/ui/image.h"
#include "protomodel/cards/common.proto.h"

namespace game {

// A badge with the skin's icon and its bonus, in the colour of its rarity.
class SkinBonuses final : public Component {
 public:
  Event<> SkinBonusChanged;  // after every SetSkin

  void SetSkin(const std::string& skinId);        // an empty id, or a skin that isn't available, hides the badge
  void SetSkinByCard(const std::string& cardId);  // the skin that the player's card wears
  bool HasSkin() const { return !_skinId.empty(); }
  bool HasBonus() const { return _hasBonus; }
  const Color& BonusColor() const { return _skinEffectColor; }

  void Visit(Fields& fields) override;

 private:
  void Show();

  Ref<GameObject> _mainPanel;
  Ref<GameObject> _buffView;
  Ref<Label> _buffText;
  Ref<Image> _icon;
  std::vector<Ref<Image>> _imagesForRarityColouring;
  bool _hideIfSkinBonusIsNotPresent = false;
  std::string _skinId;
  bool _hasBonus = false;
  Color _skinEffectColor;
};

// Gives a text the badge's colour while that shows a bonus.
class SkinBonusToTextColourApplier final : public Component {
 public:
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnDestroy() override { _onChange.End(); }

 private:
  void Apply();

  Ref<SkinBonuses> _skinBonuses;
  Ref<Label> _text;
  Color _defaultColor;
  Subscription _onChange;
};

// A skin's name, its rarity and its badge.
class UICustomizationMetaLabel final : public Component {
 public:
  void Init(const std::string& id);  // an empty id stands for the default look; an unknown one changes nothing
  void Visit(Fields& fields) override;

 private:
  void Fill(const std::string& cardId, const std::string& skinId, protomodel::cards::Rarity rarity);

  Ref<LocalizedText> _name;
  Ref<LocalizedText> _rarityWithType;
  Ref<Label> _rarityWithTypeText;
  Ref<SkinBonuses> _skinBonuses;
};

}  // namespace game
