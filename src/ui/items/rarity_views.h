// The parts of a card that show its rarity.
#pragma once

#include "platform/ui/image.h"
#include "platform/ui/label.h"
#include "protomodel/cards/common.proto.h"
#include "ui/tooltips/tooltip_models.h"

namespace game {

// Lets a card keep its rarity parts in one list and set them all up with one call, whatever each
// of them changes.
class UIRarityView : public Component {
 public:
  using Rarity = protomodel::cards::Rarity;
  virtual void Setup(Rarity rarity) = 0;
};

class UIColorRarityView final : public UIRarityView {
 public:
  void Setup(Rarity rarity) override;
  void Visit(Fields& fields) override { fields("_graphic", _graphic, "."); }

 private:
  // Held as a Graphic so that one class serves labels and other graphics; Setup finds out which it
  // has.
  Ref<Graphic> _graphic;
};

// The glow of a higher rarity may be larger too.
class UIGlowRarityView final : public UIRarityView {
 public:
  void Setup(Rarity rarity) override;
  void Visit(Fields& fields) override;

 private:
  Ref<Image> _image;
  Ref<Transform> _transform;
};

// Shows one of a rarity's two pictures, or the glow colour where that picture is missing.
class UISpriteRarityView final : public UIRarityView {
 public:
  enum class Types : std::uint8_t { Background, Fill };

  void Setup(Rarity rarity) override;
  void Visit(Fields& fields) override;

 private:
  Ref<Image> _image;
  // Belongs to the view and not to the rarity, so it stays the same from one Setup to the next.
  Types _type = Types::Background;
};

// Names the kind of skin that has this rarity.
class UITextRarityView final : public UIRarityView {
 public:
  void Setup(Rarity rarity) override;
  void Visit(Fields& fields) override { fields("_label", _label, "."); }

 private:
  Ref<Label> _label;
};

// Looks like a UISpriteRarityView of type Background, but isn't a UIRarityView, so it can't join a
// card's list and its owner has to call SetRarity.
class RarityBackgroundView final : public Component {
 public:
  void SetRarity(protomodel::cards::Rarity rarity);
  void Visit(Fields& fields) override { fields("_image", _image, "."); }

 private:
  Ref<Image> _image;
};

class IRarityModelCreator : public virtual Object {
 public:
  virtual RarityModel CreateSkillRarityModel(protomodel::cards::Rarity rarity) const = 0;
};

class RarityModelCreator final : public Implements<IRarityModelCreator> {
 public:
  RarityModel CreateSkillRarityModel(protomodel::cards::Rarity rarity) const override;
};

class IRarityView : public virtual Object {
 public:
  virtual void Init(const RarityModel& model) = 0;
};

// Looks nothing up itself: name and colour both come from the model.
class RarityView final : public Component, public Implements<IRarityView> {
 public:
  void Init(const RarityModel& model) override;
  void Visit(Fields& fields) override { fields("_text", _text, "."); }

 private:
  Ref<Label> _text;
};

}  // namespace game
