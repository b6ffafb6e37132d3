// The skills of unit cards: what they are, and the screens where players buy, spin for and upgrade them.
#pragma once

namespace game {
class ContainerBuilder;
}

namespace game::skills {

void RegisterSkills(ContainerBuilder& builder);

}  // namespace game::skills
