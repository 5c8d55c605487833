// What is wrong with the bodies: nobody should find it out in the game.
#pragma once

#include <string>
#include <vector>

namespace Qel::Quarvo {

class Bodies;

namespace Checks {

// Kinds without settings, and bodies that lack a state, a parameter, a piece or a node that the game looks up; soles
// off the ground, and heights that are far from those of their boxes; loops that do not close, and feet that slide.
std::vector<std::string> OfBodies(const Bodies& bodies);

}  // namespace Checks
}  // namespace Qel::Quarvo
