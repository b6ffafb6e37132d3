#pragma once

#include <string>
#include <vector>

#include "platform/scene/component.h"

namespace game {

// Stands on an object whose template leaves something undone, so that the screen check can tell of it.
class TemplateGaps final : public Component {
 public:
  bool IsPlain = false;                  // the template is a default one
  std::vector<std::string> EmptyFields;  // as "ShopWindow._title"

  void Visit(Fields& fields) override;
};

}  // namespace game
