#pragma once

namespace game::online {

// Of the sources that decide a battle: the simulation's, and those of its settings and of the records that players
// bring into it. Each build writes it anew.
const char* RulesHash();

}  // namespace game::online
