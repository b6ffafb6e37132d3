// Weighs all that is sold: what it brings for its price, beside what its label promises.
#pragma once

#include <iosfwd>

namespace game::economy {

// Needs a stopped clock. All is told in tokens; a good is worth what the smallest pack or the cheapest daily offer asks
// for it.
void TellWhatIsSold(std::ostream& out);

}  // namespace game::economy
