// All parts of the loaded circuits, by column and cell. Memory of parts that have gone is used again from the next tick
// on, so that lists of a tick may still name them; their kind is None then.
#pragma once

#include <deque>
#include <memory>
#include <ranges>
#include <span>
#include <unordered_map>
#include <vector>

#include "mechanics/circuits/IRedstoneBlockHelper.h"
#include "mechanics/circuits/RedstoneComponent.h"

namespace Qel::Quarvo {

struct RedstoneColumn {
  Chunk2i Corner;
  IRedstoneBlockHelper::ColumnState State;
  RedstoneColumn* Around[3][3] = {};  // by steps in x and z; this one in the middle
  int Count = 0;
  int WoodenButtons = 0;
  int Edits = -1;  // index of its edits in RedstoneWriter; -1: none
  int Search = 0;  // the last one of RedstoneRings that has come here
  // A hash table by cell; its size is a power of two.
  std::vector<uint16_t> Cells;
  std::vector<RedstoneComponent*> Parts;

  RedstoneComponent* Find(int cell) const;
  RedstoneComponent* Find(int x, int y, int z) const;  // from this corner on; may lie in a column beside it
  std::vector<RedstoneComponent*> All() const;         // in the order of their cells

  // A part rests while its column has no light yet, or one that it reaches is not loaded.
  bool HasRestingParts() const { return !State.HasLight || State.Missing; }  // it may have some
  bool MustRest(const RedstoneComponent& part) const;
};

class RedstoneParts {
 public:
  RedstoneColumn* FindColumn(const Chunk2i& corner) const;
  RedstoneComponent* Find(DimensionType dimension, Vector3i worldPos) const;
  RedstoneComponent& Add(DimensionType dimension, Vector3i worldPos);  // at a place without a part
  void Remove(RedstoneComponent& part);  // one without links; a column goes with its last part
  void Recycle();                        // reuses removed parts, which no list names any more
  int Count() const { return _count; }
  std::vector<const RedstoneComponent*> GetAllRedstoneComponents() const;
  // The parts at those steps from a place, in this order. Each is looked up when the caller comes to it.
  auto GetRedstoneNeighbours(DimensionType dimension, Vector3i worldPos, std::span<const Vector3i> coordinates) const {
    return coordinates | std::views::transform([=, this](Vector3i step) { return Find(dimension, worldPos + step); }) |
           std::views::filter([](const RedstoneComponent* part) { return part != nullptr; });
  }

  template <class F>
  void ForEachColumn(F visit) const {
    for (const auto& [corner, column] : _columns) visit(*column);
  }

 private:
  RedstoneColumn& TakeColumn(const Chunk2i& corner);

  std::unordered_map<Chunk2i, std::unique_ptr<RedstoneColumn>> _columns;
  mutable RedstoneColumn* _last = nullptr;  // most questions are about the same column as the one before
  std::deque<RedstoneComponent> _memory;
  std::vector<RedstoneComponent*> _free, _removed;
  int _count = 0;
};

}  // namespace Qel::Quarvo
