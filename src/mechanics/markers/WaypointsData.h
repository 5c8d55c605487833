// Ways of a camera that flies over the land for those who make the game: places one after another, and several ways
// under their ids. Nothing here is stored. Main thread.
#pragma once

#include <memory>
#include <vector>

#include "engine/base/Maths.h"
#include "engine/scene/Ref.h"
#include "kitlo/Guid.h"

namespace Qel::Quarvo {

struct WaypointData {
  Engine::Vec3 Position{0};
  Engine::Quat Rotation = Engine::NO_ROTATION;
  Engine::ObjectRef Target;  // to look at; none: TargetPosition
  bool UseTarget = false;    // look at the target, else along Rotation
  Engine::Vec3 TargetPosition{0};
};

struct WaypointsData {
  std::vector<WaypointData> Points;

  static std::shared_ptr<WaypointsData> Get() { return std::make_shared<WaypointsData>(); }  // a new way without points
  void Clear() { Points.clear(); }
  void Save() const {}  // does nothing: ways are lost when the game ends
  void Dispose() { Clear(); }
};

struct WaypointsDataItem {
  KitloCore::Guid Guid;
  std::shared_ptr<WaypointsData> WaypoinsData;
};

class WaypointsDataContainer {
 public:
  std::vector<WaypointsDataItem> Container;  // in the order of adding; each id once

  std::vector<std::shared_ptr<WaypointsData>> Values() const;
  std::shared_ptr<WaypointsData>& operator[](const KitloCore::Guid& id);  // std::out_of_range: there is none
  bool ContainsKey(const KitloCore::Guid& id) const;
  void Add(const KitloCore::Guid& id, std::shared_ptr<WaypointsData> data);  // does nothing when there is one
  void Remove(const KitloCore::Guid& id);
  void Clear() { Container.clear(); }
};

}  // namespace Qel::Quarvo
