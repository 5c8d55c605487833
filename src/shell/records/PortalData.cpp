/*
 * Describes a portal as text, with its corners and waiting entities joined by the same helper.
 */
#include "shell/records/PortalData.h"

namespace Qel::Quarvo {

namespace {

template <class List>
std::string Join(const List& list) {
  std::string text = "[ ";
  // The opening bracket and space are two characters, so a longer text already has an element and
  // needs a comma. An empty list gives "[  ]".
  for (const auto& element : list) text += (text.size() > 2 ? ", " : "") + element.ToString();
  return text + " ]";
}

}  // namespace

std::string PortalCorners::ToString() const { return Join(*this); }

std::string PortalData::ToString() const {
  return "{ Position: " + Position.ToString() + ", PlayerPosition: " + PlayerPosition.ToString() +
         ", DimensionType: " + KitloCore::ToString(DimensionType) +
         ", IsDirectionX: " + (IsDirectionX ? "True" : "False") + ", Corners: " + Corners.ToString() +
         ", IsMainInArea: " + (IsMainInArea ? "True" : "False") + ", Entities: " + Join(Entities) + " }";
}

}  // namespace Qel::Quarvo
