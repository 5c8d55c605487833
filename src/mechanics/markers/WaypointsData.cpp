/*
 * Keeps ways by id in a plain list, so a lookup walks through it, and Add has to refuse a known id
 * to keep ids single.
 */
#include "mechanics/markers/WaypointsData.h"

#include <algorithm>
#include <stdexcept>

namespace Qel::Quarvo {

// The result shares the ways but not the list, so the container may change while a caller walks
// through it.
std::vector<std::shared_ptr<WaypointsData>> WaypointsDataContainer::Values() const {
  std::vector<std::shared_ptr<WaypointsData>> values;
  for (const WaypointsDataItem& item : Container) values.push_back(item.WaypoinsData);
  return values;
}

// Unlike std::map, this does not create a missing entry. The reference ends when Container grows
// or loses items.
std::shared_ptr<WaypointsData>& WaypointsDataContainer::operator[](const KitloCore::Guid& id) {
  const auto found = std::ranges::find(Container, id, &WaypointsDataItem::Guid);
  if (found == Container.end()) throw std::out_of_range("There is no such way");
  return found->WaypoinsData;
}

bool WaypointsDataContainer::ContainsKey(const KitloCore::Guid& id) const {
  return std::ranges::count(Container, id, &WaypointsDataItem::Guid) > 0;
}

void WaypointsDataContainer::Add(const KitloCore::Guid& id, std::shared_ptr<WaypointsData> data) {
  // For a known id the old way stays and the new one is dropped.
  if (!ContainsKey(id)) Container.push_back({id, std::move(data)});
}

void WaypointsDataContainer::Remove(const KitloCore::Guid& id) {
  std::erase_if(Container, [&](const WaypointsDataItem& item) { return item.Guid == id; });
}

}  // namespace Qel::Quarvo
