// Tags of a unit, as a row of chips that say what it is good for.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "platform/ui/image.h"
#include "simulation/model/entity_tag.h"
#include "ui/widgets/button.h"

namespace game {

class IAssetProvider;

// Each of the tags by itself, the most important first.
std::vector<simulation::EntityTag> TagsByPriority(simulation::EntityTag tags);

// Shows an icon, or its title when there is none. A click explains it.
class MetaTagView final : public Component {
 public:
  Task<> Init(std::string title, std::string description, std::string iconKey, Color titleColor,
              std::shared_ptr<IAssetProvider> assetProvider, CancellationToken token);
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  void OnClick();

  Ref<Label> _title;
  Ref<UIButton> _button;  // may be left out
  Ref<Image> _icon;       // likewise
  Ref<Image> _iconContainer;
  std::string _titleText;
  std::string _descriptionText;
  Color _titleColor;
  std::string _iconKey;
};

class UnitInfoTagView final : public Component {
 public:
  // As many as there are chips, the most important first. A unit without any shows the tag None.
  Task<> SetTags(simulation::EntityTag tags, const std::shared_ptr<IAssetProvider>& assetProvider,
                 CancellationToken token);
  static int CompareTagPriority(simulation::EntityTag x, simulation::EntityTag y);  // below 0 when x comes first

  void Visit(Fields& fields) override { fields("_tags", _tags, "4"); }

 private:
  std::vector<Ref<MetaTagView>> _tags;
};

}  // namespace game
