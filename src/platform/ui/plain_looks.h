#pragma once

namespace game {

// How the interface looks in templates that nobody has drawn; see platform/scene/plain_template.h. Every control works,
// and everything is named after the field that it is for.
void SetPlainLooks();

}  // namespace game
