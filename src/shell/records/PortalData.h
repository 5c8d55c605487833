// A portal between dimensions, as the world record keeps it.
#pragma once

#include "shell/records/EntityData.h"

namespace Qel::Quarvo {

// The corner cells of the inside of a frame: bottom and top at the low end of its width, top and bottom at the high
// end.
struct PortalCorners : std::vector<Vector3i> {
  using std::vector<Vector3i>::vector;

  std::string ToString() const;  // "[ [1,64,5], [1,66,5], [2,66,5], [2,64,5] ]"
};

struct PortalData {
  KitloCore::DimensionType DimensionType = KitloCore::DimensionType::Upper;
  Vector3i Position;
  bool IsDirectionX = false;  // the frame runs along the x axis
  Vector3i PlayerPosition;
  PortalCorners Corners;
  bool IsMainInArea = false;
  std::vector<EntityData> Entities;  // creatures that wait inside

  std::string ToString() const;
};

}  // namespace Qel::Quarvo
