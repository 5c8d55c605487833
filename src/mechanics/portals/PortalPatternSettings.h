// The shape of a portal in one of its two directions: finds the frame of obsidian around a cell, tells which cells
// belong to it, and builds it. A plain geometry, made anew for each question. Main thread.
//
// "Low" and "high" are the ends of the frame's width; "across" leads through it.
#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "native/BlockData.h"
#include "shell/records/PortalData.h"

namespace Qel::Quarvo {

class Chunk;
class EvolvedBlocks;
class PortalManager;

class PortalPatternSettings {
 public:
  using Cells = std::vector<Vector3i>;
  using Condition = std::function<bool(ItemId)>;  // on the block that is there

  bool IsDirrectionX() const { return _along.x != 0; }
  DimensionType Dimension() const { return _dimension; }
  Vector3i PlayerPosition;  // of who arrives
  Vector3i PortalPosition;  // the block of the frame under its middle
  PortalCorners Corners;
  Vector3i PortalSize;  // with the frame; to build

  // --- Finding
  struct Frame {
    Vector3i PortalPosition;
    Cells Blocks;  // its obsidian, without the four corners
  };
  std::optional<Frame> FindPortalFrame(Vector3i blockWorldPos);  // around a cell that touches it; sets Corners
  bool SelectNextPattern();                                      // that the cell may fit; false: it was the last
  bool ValidateCorners(const PortalCorners& corners);            // do they fit this direction? Sets Corners
  bool CheckIfEmptyInside() const;
  bool CheckIfFrameOutside() const;
  bool HasTwin() const;  // the same frame right before or behind it: then both are parts of a room of obsidian

  // --- Its cells, in the order in which they are built or tried
  Cells InnerBlocksPositionEnumerable() const;
  Cells ExpectedOuterFrameBlocksPositionEnumerable() const;
  Cells FrameBlocksPositionEnumerable() const;  // with its corners and a floor five blocks deep
  Cells SpaceGapForFrameEnumerable() const;     // room before and behind it
  Cells PossiblePlayerPositionEnumerable() const;

  // --- Sizes: along the frame, up, and 1 through it
  Vector3i CalculatePortalSize(const PortalCorners& corners) const;  // with the frame
  Vector3i CalculateInnerPortalSize(Vector3i portalSize) const;
  Vector3i CorrectPortalSize(Vector3i portalSize, bool isOutput) const;  // within the limits of a frame, or of an exit

  static bool IsFrame(ItemId id) { return id == ItemId::Obsidian; }
  static bool IsEmpty(ItemId id) { return id == ItemId::Air || id == ItemId::Fire || id == ItemId::Portal; }
  static bool IsBlockForPortalCouldBePlaced(BlockData block);  // whether a frame may stand in its place
  static bool IsPlayerPositionBodyValid(ItemId id) { return id == ItemId::Air; }

  Vector3i CalculatePortalPosition() const;
  Vector3i GetDefaultPlayerPos(Vector3i portalPos) const;  // in front of it, whatever is there
  Vector3i CalucatePlayerPosition() const;

  // --- Building. The blocks are written, and gathered in `updated`.
  void PlaceInnerBlocks(ItemId itemId, EvolvedBlocks& updated, const Condition& condition = {});
  void PlaceFrame(EvolvedBlocks& updated);
  void PlaceSpaceGapForFrame(EvolvedBlocks& updated);

  // Chooses where the exit of `inPortal` goes, near a place: sets the size, the corners and both positions.
  void FindSpaceForPortal(const PortalData& inPortal, Vector3i worldPos);

 protected:
  PortalPatternSettings(PortalManager& manager, DimensionType dimension, Vector3i along, Vector3i across)
      : _manager(manager), _dimension(dimension), _along(along), _across(across) {}

 private:
  struct Rim;

  bool IsFrame(Vector3i pos) const;
  std::optional<PortalCorners> GetCorners(Vector3i start, Cells& frame) const;
  Vector3i At(int width, int height, int depth) const;  // a cell of the world
  int WidthOf(Vector3i pos) const { return IsDirrectionX() ? pos.x : pos.z; }
  int DepthOf(Vector3i pos) const { return IsDirrectionX() ? pos.z : pos.x; }
  enum class Footing { Bare, Covered, Low };  // a whole block, also below something low, also a slab or stairs
  bool IsPlayerPositionValid(Vector3i pos, Footing footing) const;
  bool IsPlayerPositionSafe(Vector3i pos) const;
  int ViewFrom(Vector3i pos) const;
  PortalCorners PositionToCorners(Vector3i pos) const;
  int StartHeight(const Chunk& chunk, int x, int z) const;                  // local
  std::optional<Vector3i> FindRoom(const Chunk& chunk, Vector3i worldPos);  // local
  void PlaceBlocks(ItemId itemId, const Cells& cells, EvolvedBlocks& updated, const Condition& condition);

  PortalManager& _manager;
  const DimensionType _dimension;
  const Vector3i _along, _across;
  int _currentPatternIndex = 0;  // index in Rim::PATH: the part of the frame where the search begins
};

class PortalPatternSettingsX final : public PortalPatternSettings {
 public:
  PortalPatternSettingsX(PortalManager& manager, DimensionType dimension)
      : PortalPatternSettings(manager, dimension, Vector3i::Right, Vector3i::Forward) {}
};
class PortalPatternSettingsZ final : public PortalPatternSettings {
 public:
  PortalPatternSettingsZ(PortalManager& manager, DimensionType dimension)
      : PortalPatternSettings(manager, dimension, Vector3i::Forward, Vector3i::Right) {}
};

}  // namespace Qel::Quarvo
