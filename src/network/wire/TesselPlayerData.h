// The part of a player's state that the host saves. The fields are sent in the order of their declaration.
#pragma once

#include "network/wire/CompressedNetworkData.h"

namespace Qel::Quarvo {

// Acts as a single field of PlayerState: it offers the same methods as the other fields and passes
// each call on to its own. It takes no lock in them; PlayerState holds the mutex while writing and
// marking.
struct TesselPlayerData {
  explicit TesselPlayerData(std::mutex& lock) : _lock(lock) {}

  void Serialize(UdpPacket& packet) {
    Visit([&](auto& field) { field.Serialize(packet); });
  }
  void Deserialize(UdpPacket& packet) {
    Visit([&](auto& field) { field.Deserialize(packet); });
  }
  void MarkDataAsDirty() {
    Visit([](auto& field) { field.MarkDataAsDirty(); });
  }
  // PlayerState finds this method by its exact name at compile time. Under another name it would
  // be skipped without an error, and changes of these fields would not be marked.
  void AddDirtyFlag() {
    Visit([](auto& field) { field.AddDirtyFlag(); });
  }
  int32_t GetSize() const { return 0; }

 private:
  // Stands before the fields because members are initialized in the order of declaration, and each
  // field is given this reference.
  std::mutex& _lock;

 public:
  CompressedNetworkData<Vector3i> SpawnPosition{_lock}, RespawnPosition{_lock};
  CompressedNetworkData<float> PlayerRotation{_lock};
  CompressedNetworkData<int32_t> FoodLevel{_lock};
  CompressedNetworkData<float> SaturationLevel{_lock}, ExhaustionLevel{_lock}, HealthLevel{_lock};
  CompressedNetworkData<int32_t> ArmorLevel{_lock}, OxygenLevel{_lock};
  CompressedNetworkData<float> Absorption{_lock}, TotalExperience{_lock};
  CompressedNetworkData<bool> IsFlying{_lock};
  CompressedNetworkData<int32_t> Dimension{_lock};
  CompressedNetworkArrayData<ItemData> InventoryItems{_lock, 40};
  CompressedNetworkArrayData<int32_t> HotbarIds{_lock, 8};
  CompressedNetworkData<int32_t> SelectedId{_lock};
  CompressedNetworkArrayData<ItemData> ArmorItems{_lock, 4};

  // A new field must be added to this list too, or it is neither sent nor marked. The fold over
  // the comma runs from left to right, so the list is the order of the bytes, and both devices
  // must have the same one.
  void Visit(auto&& visit) {
    auto all = [&](auto&... fields) { (visit(fields), ...); };
    all(SpawnPosition, RespawnPosition, PlayerRotation, FoodLevel, SaturationLevel, ExhaustionLevel, HealthLevel,
        ArmorLevel, OxygenLevel, Absorption, TotalExperience, IsFlying, Dimension, InventoryItems, HotbarIds,
        SelectedId, ArmorItems);
  }
};

}  // namespace Qel::Quarvo
