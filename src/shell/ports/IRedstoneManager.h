// The circuits of the loaded world. Changes and activations are only noted when they come; the next circuit tick, every
// second game tick, takes them in. Main thread.
#pragma once

#include <span>

#include "kitlo/enums/DimensionType.h"
#include "kitlo/math/Vector3i.h"
#include "native/BlockData.h"

namespace Qel::Quarvo {

class Chunk;
class RedstoneComponent;

class IRedstoneManager {
 public:
  virtual ~IRedstoneManager() = default;

  virtual int64_t RedstoneTick() const = 0;  // of the last circuit tick

  // Somebody pulls the lever, steps on the plate, rolls over the rail: with that power, 0 to 15.
  virtual void Activate(DimensionType dimension, Vector3i worldPos, uint8_t activationPower) = 0;
  virtual void Activate(DimensionType dimension, std::span<const Vector3i> worldPositions, uint8_t activationPower) = 0;

  virtual void AddChunkToRedstone(Chunk& chunk) = 0;  // one that has come
  virtual void RegisterFromSave(Chunk& chunk, Vector3i worldPos, BlockData block) = 0;

  virtual RedstoneComponent* GetRedstone(DimensionType dimension, Vector3i worldPos) const = 0;  // null: no part there
  virtual bool IsRedstone(BlockData block) const = 0;                                            // can be a part
  virtual bool IsPoweredRedstone(BlockData block) const = 0;

  // --- By the parts, inside a circuit tick: written at once, announced at its end.
  virtual void SetBlock(DimensionType dimension, Vector3i worldPos, BlockData block) = 0;
  virtual void UpdateAdditionalData(DimensionType dimension, Vector3i worldPos, uint8_t value, bool render) = 0;
  virtual void UpdateExtraData(DimensionType dimension, Vector3i worldPos, uint8_t value, bool render) = 0;
};

}  // namespace Qel::Quarvo
