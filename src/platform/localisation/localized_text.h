// Keeps a label in the player's language.
#pragma once

#include <string>

#include "platform/core/subscription.h"
#include "platform/ui/label.h"

namespace game {

// The term's form for fingers, if these are in use and it has one: its name has "_TOUCH" behind it.
std::string TermForDevice(const std::string& term);

// Shows a term's text in the label beside it. What belongs to no table, such as "80%", is the text itself.
class LocalizedText final : public Component {
 public:
  using Needs = Components<Label>;

  const std::string& Term() const { return _term; }
  void SetTerm(std::string term);

  void Visit(Fields& fields) override { fields("term", _term); }

  static void Register();  // makes it known to templates

 protected:
  void OnEnable() override;
  void OnDisable() override { _onLanguageChange.End(); }

 private:
  void Show() const;

  std::string _term;
  Subscription _onLanguageChange;
};

}  // namespace game
