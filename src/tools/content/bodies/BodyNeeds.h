// What the game looks up in the bodies of its entities, by kind: every kind that it can put into the world is here.
#pragma once

#include <span>
#include <string_view>

#include "kitlo/enums/EntityId.h"

namespace Qel::Quarvo {

struct BodyNeeds {
  KitloCore::EntityId Kind;
  std::string_view Family;       // of clips, for a body that nobody has drawn yet
  std::string_view Pieces = {};  // separated by spaces; "?Wool": any piece with that in its name
  std::string_view Nodes = {};   // paths below the body
  std::string_view Params = {};  // besides those that every creature has
};

std::span<const BodyNeeds> AllBodyNeeds();

}  // namespace Qel::Quarvo
