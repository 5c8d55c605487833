// A building plan: a box of blocks with a name, a picture and the data of the online services. After it was captured or
// read it never changes, so workers and lists share it as BlueprintPtr. The turned blocks of a building lie in its
// BlueprintInfo. Take, Build and the picture: main thread only.
//
// Plans are turned by quarter turns clockwise, seen from above.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "engine/gfx/Pointers.h"
#include "kitlo/enums/DimensionType.h"
#include "kitlo/math/Vector3i.h"
#include "native/BlockData.h"
#include "shell/records/SharedInfo.h"

namespace Qel::Quarvo {

class Blueprint;
class IServiceLocator;
class IWorld;
struct BlueprintInfo;
struct RawSerializationData;

using BlueprintPtr = std::shared_ptr<const Blueprint>;

class Blueprint {
 public:
  enum class Rotation : uint8_t { Degree0, Degree90, Degree180, Degree270 };
  static constexpr int InstantPlacePrice = 50;  // coins

  Blueprint();  // empty, with an id of its own
  Blueprint(std::vector<BlockData> items, std::vector<uint8_t> additionalData, Vector3i size);

  Vector3i Size;
  // z fastest, then x, then y. Empty if the blocks are not loaded, as in lists of the catalogue.
  std::vector<BlockData> Items;
  std::vector<uint8_t> AdditionalData;  // contents of blocks, only in plans of older builds
  std::string LocalId;                  // a Guid
  std::string IconDigest;
  ClientSharedBlueprintInfo SharedInfo;
  bool IsBought = false;
  bool AllowedToBuild = false;  // the player may build it without buying or unlocking it
  int32_t CachedBlocksCount = 0;
  Engine::TexturePtr Icon;

  const std::string& Name() const;  // a shared plan without its own name has that of the catalogue
  void SetName(std::string name) { _name = std::move(name); }

  const std::string& Uid() const { return SharedInfo.IsShared() ? SharedInfo.UniqeId : LocalId; }  // names its folder
  bool IsUser() const { return !SharedInfo.IsShared(); }
  int Price() const { return SharedInfo.Price; }
  bool NeedToBuy(const IServiceLocator& container) const;

  size_t IndexOf(int x, int y, int z) const { return size_t(z + Size.z * (x + Size.x * y)); }
  int32_t GetSolidBlocksCount() const;
  Vector2i GetActualCenter2D() const { return {Size.x / 2, Size.z / 2}; }
  std::vector<BlockData> BaseBlocks() const;  // the highest block of each column, as a layer of one block
  Vector2i BasementCenter() const;            // the middle of the columns that hold blocks

  Blueprint Copy() const;                              // with everything that the plan's file holds, and nothing else
  bool CheckIfLessThen(const Blueprint& other) const;  // by the order of the catalogue; false unless both are shared

  // Holds the bytes of a file until the plan is read from them, when it is a copy of another one.
  void StoreRawSerializationData(std::shared_ptr<RawSerializationData> data);
  std::shared_ptr<RawSerializationData> RetiveRawSerializationData();  // null: it holds none

  // --- Turning. `pos` is the place of the plan's cell 0, 0, 0.
  static Vector3i ToWorld(Vector3i pos, Rotation dir, int x, int y, int z);
  static void RotateBlock(BlockData& block, Rotation dir);
  static Rotation Back(Rotation dir) { return Rotation((4 - int(dir)) & 3); }

  struct Placement {
    Vector3i EntityPos, EntitySize;  // lowest corner and size in the world
    std::vector<BlockData> Blocks;   // turned, in the order of Items, for EntitySize; empty with `skipBlocks`
  };
  Placement CalcEntityTransformData(Vector3i pos, Rotation dir, bool rotateIndividualBlocks, bool skipBlocks) const;

  // --- Capturing a plan from the world, and building it
  // Captures a box of the world, as the player sees it with that turn. Blocks that reach out of the box are left out,
  // and lit or powered ones are captured in their plain state.
  void Take(const IWorld& world, DimensionType dimension, Vector3i start, Vector3i size, Rotation dir);
  // Writes the plan into the world in one batch, with ground below: as real blocks (`instant`), or as ghosts, of which
  // only the lowest layer shows. Cells in which players stand stay free.
  static BlueprintInfo Build(IServiceLocator& container, BlueprintPtr plan, DimensionType dimension, Vector3i pos,
                             bool instant, Rotation dir);

 private:
  std::string _name;
  std::shared_ptr<RawSerializationData> _rawSerializationData;
};

// A plan that was built, and its place.
struct BlueprintInfo {
  BlueprintPtr Blueprint;
  DimensionType Dimension = DimensionType::Upper;
  Blueprint::Placement Placement;
  Blueprint::Rotation Direction = Blueprint::Rotation::Degree0;
  std::vector<Vector3i> Positions;          // of the ghosts, from the lowest layer up
  std::vector<Vector3i> BasementPositions;  // of the ground that was filled below it
};

}  // namespace Qel::Quarvo
