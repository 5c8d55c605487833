// The circuits of the loaded world. Changes and activations are only noted when they come; the next circuit tick, every
// second game tick, takes them in. In shared games it does nothing. Main thread.
#pragma once

#include <span>
#include <vector>

#include "kitlo/enums/DimensionType.h"
#include "kitlo/math/Vector3i.h"
#include "native/BlockData.h"

namespace Qel::Quarvo {

class Chunk;
class RedstoneComponent;

// The activation of a circuit part: somebody pulls the lever, steps on the plate, rolls over the rail.
struct RedstoneActivationData {
  uint8_t Data = 0;                        // the power, 0 to 15
  uint8_t AditionalDataForChestCarts = 0;  // how full the cart is: what a comparator reads from the rail below it

  static constexpr uint8_t ActivationPower(bool isOn) { return isOn ? 15 : 0; }
  bool IsActive() const { return Data != 0; }
};

class IRedstoneManager {
 public:
  virtual ~IRedstoneManager() = default;

  virtual int64_t RedstoneTick() const = 0;  // of the last circuit tick: game ticks by two
  virtual void RunTick() = 0;                // in Slot::Changes, once the frame's changes are told; if one is due

  virtual void Activate(DimensionType dimension, Vector3i worldPos, const RedstoneActivationData& data) = 0;
  void Activate(DimensionType dimension, Vector3i worldPos, uint8_t activationPower) {
    Activate(dimension, worldPos, RedstoneActivationData{.Data = activationPower});
  }
  void Activate(DimensionType dimension, std::span<const Vector3i> worldPositions, uint8_t activationPower) {
    for (Vector3i place : worldPositions) Activate(dimension, place, activationPower);
  }

  virtual void BreakCircuit(DimensionType dimension, Vector3i hookPos) = 0;  // the wire of that tripwire hook is cut

  // --- Columns. `cells`: blocks of a new column that can be parts. Observers, hooks and plates hear of it from here.
  virtual void AddChunkToRedstone(Chunk& chunk, std::span<const uint16_t> cells) = 0;
  // The places of the circuit parts in a column, which are saved with it.
  virtual std::vector<Vector3i> Pivots(const Chunk& chunk) const = 0;

  virtual const RedstoneComponent* GetRedstone(DimensionType dimension, Vector3i worldPos) const = 0;  // null: no part
  virtual bool IsRedstone(BlockData block) const = 0;                                                  // can be a part
  virtual bool IsPoweredRedstone(BlockData block) const = 0;  // one with a power of its own
};

}  // namespace Qel::Quarvo
