/*
 * Keeps the registry of portals in the world's data in step with the frames in the world. FindExit
 * chooses an exit from the registry and the saved columns without changing anything; CreatePortal
 * schedules BuildExit, which lights a frame, takes a known portal or builds one, and answers
 * through PortalCreated. ActivatePortal registers what it lights. Destroyed blocks are queued in
 * DestroyPortal, and TearDown looks for their frames while GetBlockData still shows the lost
 * block. Records also hold waiting creatures, which move to a replacing record or come out when
 * theirs is removed.
 */
#include "mechanics/portals/PortalManager.h"

#include <algorithm>
#include <cstdlib>
#include <optional>
#include <stdexcept>
#include <utility>

#include "blocks/Is.h"
#include "core/DebugQel.h"
#include "core/jobs/ThreadProcessorExtentions.h"
#include "entities/explosions/ExplosionManager.h"
#include "helpers/values/Conversions.h"
#include "kitlo/records/PlayerData.h"
#include "mechanics/portals/PortalPatternSettings.h"
#include "persistence/ISavedColumn.h"
#include "persistence/columns/ColumnRecords.h"
#include "shell/GameData.h"
#include "shell/GameRules.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/IPlayerController.h"
#include "shell/ports/IPlayerManager.h"
#include "shell/ports/ISaveManager.h"
#include "world/Chunk.h"
#include "world/EvolvedBlocks.h"
#include "world/IWorld.h"
#include "world/NewColumn.h"

namespace Qel::Quarvo {

using Core::DebugQel::LogError;

namespace {

constexpr int NEAR = 128;  // blocks between an exit and the place where it is wanted, at most
constexpr int NOWHERE = -1000;

// Asks both directions of a portal, along x first.
template <class F>
bool AnyDirection(PortalManager& manager, DimensionType dimension, F&& test) {
  // The pattern along z is not built when x passes. Neither outlives the call, so a test has to
  // copy what it wants to keep.
  PortalPatternSettingsX x(manager, dimension);
  if (test(x)) return true;
  PortalPatternSettingsZ z(manager, dimension);
  return test(z);
}

PortalData ToPortalData(const PortalPatternSettings& pattern) {
  return {.DimensionType = pattern.Dimension(),
          .Position = pattern.PortalPosition,
          .IsDirectionX = pattern.IsDirrectionX(),
          .PlayerPosition = pattern.PlayerPosition,
          .Corners = pattern.Corners};
}

PortalResult Found(const PortalData& portal) { return {true, portal, 0}; }

EntityData At(const PortalData& portal, EntityData creature) {
  creature.Pos = portal.PlayerPosition;
  creature.Dimension = portal.DimensionType;
  return creature;
}

// Around a cell that touches it.
bool IsWholeFrame(PortalPatternSettings& pattern, Vector3i cell) {
  // The two checks are given no cell: they go by what FindPortalFrame has left in the pattern, so
  // it has to come first.
  return pattern.FindPortalFrame(cell) && pattern.CheckIfEmptyInside() && pattern.CheckIfFrameOutside();
}

bool IsInside(const PortalData& portal, Vector3i cell) {
  const PortalCorners& corners = portal.Corners;
  // A record without four corners is known by the cell above its position alone. With them, the
  // first must be the lowest and the third the highest on every axis.
  if (corners.size() != 4) return cell == portal.Position + Vector3i::Up;
  const Vector3i low = corners[0], high = corners[2];
  return cell.x >= low.x && cell.x <= high.x && cell.y >= low.y && cell.y <= high.y && cell.z >= low.z &&
         cell.z <= high.z;
}

int64_t SquaredDistance(Vector3i a, Vector3i b, bool withHeight) {
  // Widened before the subtraction: 50000 blocks squared are 2500000000, more than 32 bits with a
  // sign can hold.
  const int64_t x = int64_t(a.x) - b.x, y = withHeight ? int64_t(a.y) - b.y : 0, z = int64_t(a.z) - b.z;
  return x * x + y * y + z * z;
}

// Height is left out, and the limit itself is too far: 127 blocks along one axis are near, 128 are
// not.
bool IsNear(Vector3i a, Vector3i b) { return SquaredDistance(a, b, false) < NEAR * NEAR; }

// Heights say little about the other dimension: they count where portals stand above each other.
bool IsNearerTo(Vector3i place, Vector3i a, Vector3i b) {
  // Pairs compare their first members first. A portal 3 blocks away and 60 higher is nearer than
  // one 4 blocks away at the same height.
  const auto distance = [&](Vector3i p) {
    return std::pair(SquaredDistance(p, place, false), std::abs(p.y - place.y));
  };
  return distance(a) < distance(b);
}

// The lowest cells between two blocks of obsidian that are as far above each other as in a frame, near a place.
std::vector<Vector3i> FindGateways(const Chunk2i& column, const ColumnCells& cells, Vector3i place) {
  // A floor at 64 and a ceiling at 68 leave the cells 65 to 67: 68 - 65 = 3, which is just enough.
  constexpr int LEAST = 3;  // cells of height inside
  // Answers Void from the top of the world on, so that climbing from a high floor does not read
  // past the last section.
  const auto idAt = [&](Vector3i p) {
    return p.y < Native::COLUMN_HEIGHT ? cells[size_t(p.y >> 4)][Native::CellIndex(p.x, p.y & 15, p.z)].ItemId()
                                       : ItemId::Void;
  };
  std::vector<Vector3i> found;
  for (int section = 0; section < Native::SECTIONS; ++section)
    for (int i = 0; i < Native::SECTION_CELLS && !cells[size_t(section)].IsUniform(); ++i) {
      if (cells[size_t(section)][i].ItemId() != ItemId::Obsidian) continue;
      // Undoes the cell index: the height is in the bits from 8 up, x in the next four, z in the
      // lowest four. Cell 933 is height 3, x 10, z 5; in section 4 the cell above it lies at 64 +
      // 3 + 1 = 68.
      const Vector3i lowest(i >> 4 & 15, section * Native::SECTION_SIZE + (i >> 8) + 1, i & 15);
      Vector3i above = lowest;
      while (PortalPatternSettings::IsEmpty(idAt(above))) ++above.y;
      const Vector3i cell = lowest + Vector3i(column.Pos.x, 0, column.Pos.z);
      if (above.y - lowest.y >= LEAST && idAt(above) == ItemId::Obsidian && IsNear(cell, place)) found.push_back(cell);
    }
  return found;
}

}  // namespace

// The substitute is there for one round of a teardown, so that a frame which has just lost a block
// can still be recognized as whole.
BlockData PortalManager::GetBlockData(DimensionType dimension, Vector3i pos) const {
  if (_fakeBlock && _fakeBlock->Dimension == dimension && _fakeBlock->Pos == pos) return _fakeBlock->BlockData;
  return _container.World()->GetBlock(dimension, pos);
}

// --- The registry

std::vector<PortalData>& PortalManager::Registry() const { return _container.GameData()->WorldData.Portals; }
const std::vector<PortalData>& PortalManager::Portals() const { return Registry(); }

// The records that stay keep their order. Pointers and references into the registry are no longer
// valid after this, as records are shifted and erased.
std::vector<PortalData> PortalManager::Take(const std::function<bool(const PortalData&)>& isMeant) {
  std::vector<PortalData>& all = Registry();
  const auto taken = std::stable_partition(all.begin(), all.end(), [&](const PortalData& p) { return !isMeant(p); });
  std::vector<PortalData> result(std::make_move_iterator(taken), std::make_move_iterator(all.end()));
  all.erase(taken, all.end());
  return result;
}

// Creatures that wait in the former record wait in the new one.
void PortalManager::AddPortal(const PortalData& portal) {
  PortalData added = portal;
  // Creatures that come with the given portal are dropped; the ones in replaced records are taken
  // over below.
  added.Entities.clear();
  // A record whose inside holds the cell above the new position describes the same portal, even if
  // its own position differs. Without this test one frame could have two records.
  const std::vector<PortalData> replaced = Take([&](const PortalData& other) {
    return other.DimensionType == portal.DimensionType &&
           (other.Position == portal.Position || IsInside(other, portal.Position + Vector3i::Up));
  });
  for (const PortalData& old : replaced)
    added.Entities.insert(added.Entities.end(), old.Entities.begin(), old.Entities.end());
  // It has to go to the end: BuildExit reads the last record right after lighting a frame.
  Registry().push_back(std::move(added));
  PortalsCountChanged.Raise();
}

bool PortalManager::RemovePortal(Vector3i portalPos, DimensionType dimension) {
  // The records leave the registry before any creature is loaded, so whatever that sets off finds
  // the portal gone.
  const std::vector<PortalData> removed =
      Take([&](const PortalData& portal) { return portal.Position == portalPos && portal.DimensionType == dimension; });
  if (removed.empty()) return false;
  for (PortalData portal : removed) {
    // The place for the player may lie in a neighboring column that is not loaded. The cell above
    // the portal's position is tried instead.
    if (!_container.World()->GetChunk(dimension, portal.PlayerPosition))
      portal.PlayerPosition = portalPos + Vector3i::Up;
    Chunk* chunk = _container.World()->GetChunk(dimension, portal.PlayerPosition);
    IEntityLifeCycleSystem* entities = _container.EntityLifeCycleSystem();
    for (const EntityData& creature : portal.Entities) {
      const EntityData arrived = At(portal, creature);
      if (!chunk || !entities)
        LogError("Nobody comes out at " + portal.PlayerPosition.ToString());
      else if (!entities->Load(*chunk, arrived))  // a shared world may be full: they wait in their column then
        AddWaitingEntities(*chunk, {arrived});
    }
  }
  PortalsCountChanged.Raise();
  return true;
}

// Looks in the registry and creates nothing. Of two portals equally near, the one registered
// earlier wins.
PortalResult PortalManager::FindOrCreateNew(Vector3i desiredPosition, DimensionType dimension) const {
  const PortalData* nearest = nullptr;
  for (const PortalData& portal : Registry())
    if (portal.DimensionType == dimension && IsNear(portal.Position, desiredPosition) &&
        (!nearest || IsNearerTo(desiredPosition, portal.Position, nearest->Position)))
      nearest = &portal;
  return nearest ? Found(*nearest) : PortalResult::IsNotFound;
}

// A block below is eight above, so that one portal below serves all those above it. Whoever goes back through it comes
// out where he went in, and so does whoever has lost his way below and builds another one.
PortalResult PortalManager::FindExit(const PortalData& inPortal, Vector3i cameFrom) const {
  const PortalData target = TranslateCoordinates(inPortal.Position, inPortal.DimensionType);
  const PortalResult nearest = FindOrCreateNew(target.Position, target.DimensionType);
  // A known portal is held back when an unregistered frame seems to stand closer, because
  // BuildExit can light that one.
  if (target.DimensionType != DimensionType::Upper)
    return nearest.PortalIsFound && IsFrameCloser(target, nearest) ? PortalResult::IsNotFound : nearest;
  // The entrance is recognized by the exact place where its player stands, so a cameFrom one block
  // off finds none and the nearest portal is used.
  const auto entrance = std::ranges::find_if(Registry(), [&](const PortalData& portal) {
    return portal.DimensionType == DimensionType::Upper && portal.PlayerPosition == cameFrom;
  });
  if (entrance == Registry().end()) return nearest;
  const Vector3i below = TranslateCoordinates(entrance->Position, DimensionType::Upper).Position;
  if (!IsNear(below, inPortal.Position)) return nearest;  // he has come far: this is a way to elsewhere
  // Asks the way in reverse: would the entrance, used now, lead to this very portal?
  const bool leadsHere = FindOrCreateNew(below, inPortal.DimensionType).PortalData.Position == inPortal.Position;
  const bool isBesideTarget = IsNear(entrance->Position, target.Position);
  // A function, so that saved columns are read only if the two cheaper answers are no.
  const auto isLost = [&] { return !nearest.PortalIsFound && !IsFrameCloser(target, nearest); };
  return leadsHere || isBesideTarget || isLost() ? Found(*entrance) : nearest;
}

// Whether one that is not registered seems to stand in saved land, closer to where it is wanted than the nearest that
// is. It may have gone out, and is lit when somebody comes.
bool PortalManager::IsFrameCloser(const PortalData& wanted, const PortalResult& nearest) const {
  const Vector3i place = wanted.Position;
  // The frame has to be strictly closer: with the nearest portal 20 blocks away the limit is 400,
  // and a cell at 20 blocks does not count.
  const int64_t limit =
      nearest.PortalIsFound ? SquaredDistance(nearest.PortalData.Position, place, false) : NEAR * NEAR;
  const auto isClose = [&](Vector3i cell) { return SquaredDistance(cell, place, false) < limit; };
  // Cells inside registered portals are passed over, or a known portal would be taken for a
  // forgotten frame.
  const auto isNew = [&](Vector3i cell) {
    return std::ranges::none_of(Registry(), [&](const PortalData& portal) {
      return portal.DimensionType == wanted.DimensionType && IsInside(portal, cell);
    });
  };
  ISaveManager* saves = _container.SaveManager();
  const std::vector<Chunk2i> columns = saves ? saves->SavedColumns() : std::vector<Chunk2i>();
  return std::ranges::any_of(columns, [&](const Chunk2i& column) {
    const Vector3i corner(column.Pos.x, 0, column.Pos.z), far = corner + Vector3i(15, 0, 15);
    // The point of the column closest to the place. For x 100 and a column from 112 to 127 it is
    // 112, 12 blocks away. Columns that are too far are thus ruled out without being read.
    const Vector3i closest(std::clamp(place.x, corner.x, far.x), 0, std::clamp(place.z, corner.z, far.z));
    if (column.Dimension != wanted.DimensionType || !isClose(closest)) return false;
    // A column that cannot be read counts as one without a frame, and the search goes on with the
    // next.
    try {
      NewColumn land;
      const auto saved = saves->ReadColumn(column);
      return saved && saved->Load(land) == SerializationResult::Success &&
             std::ranges::any_of(FindGateways(column, land.Cells, place),
                                 [&](Vector3i cell) { return isClose(cell) && isNew(cell); });
    } catch (...) {
      Core::DebugQel::LogCaught("Looking for a portal at " + column.ToString());
      return false;
    }
  });
}

// Older worlds have registered only one of several portals near each other. The others are registered when they are
// asked for.
PortalResult PortalManager::Find(DimensionType dimension, Vector3i pos) {
  if (!_container.World()->GetChunk(dimension, pos)) return PortalResult::IsNotFound;
  const auto isPortal = [&](Vector3i cell) { return GetBlockData(dimension, cell).ItemId() == ItemId::Portal; };
  const auto find = [&] {
    return std::ranges::find_if(Registry(), [&](const PortalData& portal) {
      return portal.DimensionType == dimension && IsInside(portal, pos);
    });
  };
  auto found = find();
  if (found == Registry().end() && isPortal(pos)) {
    Vector3i lowest = pos;  // touches the frame
    while (isPortal(lowest + Vector3i::Down)) lowest += Vector3i::Down;
    ActivatePortal(nullptr, dimension, lowest);
    // Searched anew, since lighting changes the registry and the old iterator may point nowhere.
    // If nothing was lit, the nearest portal answers below.
    found = find();
  }
  return found == Registry().end() ? FindOrCreateNew(pos, dimension) : Found(*found);
}

// Unlike FindOrCreateNew it has no limit of distance, and height counts as much as the other axes.
PortalResult PortalManager::FindClosestFromPos(Vector3i pos, DimensionType dimension) const {
  const PortalData* closest = nullptr;
  for (const PortalData& portal : Registry())
    if (portal.DimensionType == dimension &&
        (!closest || SquaredDistance(portal.Position, pos, true) < SquaredDistance(closest->Position, pos, true)))
      closest = &portal;
  return closest ? Found(*closest) : PortalResult::IsNotFound;
}

// The pointer leads into the registry and holds only until records are added or removed.
PortalData* PortalManager::FindPortal(Vector3i position, DimensionType dimension) const {
  const auto found = std::ranges::find_if(Registry(), [&](const PortalData& portal) {
    return portal.Position == position && portal.DimensionType == dimension;
  });
  return found == Registry().end() ? nullptr : &*found;
}

PortalData PortalManager::TranslateCoordinates(Vector3i inPos, DimensionType inDimension) {
  const bool isUpper = inDimension == DimensionType::Upper;
  if (!isUpper && inDimension != DimensionType::Nether) throw std::invalid_argument("Unexpected argument value");
  // x 800 above becomes 100 below, and 100 below becomes 800 above. The height stays as it is.
  const float factor = isUpper ? 0.125f : 8;
  return {.DimensionType = isUpper ? DimensionType::Nether : DimensionType::Upper,
          .Position = Vector3i(float(inPos.x) * factor, float(inPos.y), float(inPos.z) * factor)};
}

// --- Frames

bool PortalManager::ActivatePortal(IPlayerController*, DimensionType dimension, Vector3i blockWorldPos) {
  // Holds for Find and BuildExit too: while the rule is off, they cannot light a frame either.
  if (!RulesOf(_container).PortalsOpen) return false;
  return AnyDirection(*this, dimension, [&](PortalPatternSettings& pattern) {
    if (!IsWholeFrame(pattern, blockWorldPos)) return false;
    EvolvedBlocks updated;
    pattern.PlaceInnerBlocks(ItemId::Portal, updated);
    _container.World()->RaiseUpdatedBlockEvents(updated);
    // Both positions have to be set before ToPortalData copies them into the record.
    pattern.PortalPosition = pattern.CalculatePortalPosition();
    pattern.PlayerPosition = pattern.CalucatePlayerPosition();
    AddPortal(ToPortalData(pattern));
    return true;
  });
}

void PortalManager::CreatePortal(Vector3i desiredPosition, const PortalData& inPortal) {
  // The job runs later, so it owns copies of its arguments. The weak pointer tells it whether the
  // manager still lives; if not, `this` must not be touched.
  Core::ScheduleToMainThread(
      [this, desiredPosition, inPortal, life = std::weak_ptr(_life)] {
        if (!life.expired()) BuildExit(desiredPosition, inPortal);
      },
      true);
}

// A cell inside of the nearest whole frame. Rooms of obsidian are passed over: each of their cross-sections looks like
// one.
std::optional<Vector3i> PortalManager::FindFrame(Vector3i place, DimensionType dimension) {
  std::optional<Vector3i> nearest;
  const auto look = [&](Vector3i cell) {
    // Distance goes first, so frames are examined only around cells that would replace the best
    // one so far.
    if (nearest && !IsNearerTo(place, cell, *nearest)) return;
    const auto isGate = [&](auto& pattern) { return IsWholeFrame(pattern, cell) && !pattern.HasTwin(); };
    if (AnyDirection(*this, dimension, isGate)) nearest = cell;
  };
  // Goes through the chunks that the world holds now, whereas IsFrameCloser reads saved columns.
  for (const Chunk* column : _container.World()->GetAllChunks()) {
    if (column->WorldPos().Dimension != dimension || !column->Sections().HasCells()) continue;
    for (const Vector3i& cell : FindGateways(column->WorldPos(), column->Sections().Cells, place)) look(cell);
  }
  return nearest;
}

void PortalManager::BuildExit(Vector3i desiredPosition, const PortalData& inPortal) {
  // Called for the dimension alone; the position is of no interest here.
  const DimensionType dimension = TranslateCoordinates({}, inPortal.DimensionType).DimensionType;
  // A portal that has gone out is lit again.
  if (const auto frame = FindFrame(desiredPosition, dimension); frame && ActivatePortal(nullptr, dimension, *frame)) {
    // A copy, because a listener may change the registry while the event is being raised.
    const PortalData lit = Registry().back();
    return PortalCreated.Raise(inPortal, PortalResult{false, lit, 0});
  }
  // What had seemed to be a closer frame is none.
  if (const PortalResult known = FindOrCreateNew(desiredPosition, dimension);
      known.PortalIsFound && _container.World()->GetChunk(dimension, known.PortalData.PlayerPosition))
    return PortalCreated.Raise(inPortal, PortalResult{false, known.PortalData, 0});
  PortalPatternSettingsX x(*this, dimension);
  PortalPatternSettingsZ z(*this, dimension);
  // The new frame takes the direction in which the corners of the entrance are valid. If they are
  // valid in neither, it is built along x.
  const bool isAlongZ = !x.ValidateCorners(inPortal.Corners) && z.ValidateCorners(inPortal.Corners);
  if (x.Corners.empty() && !isAlongZ) LogError("Portal creation failed");
  PortalPatternSettings& pattern = isAlongZ ? static_cast<PortalPatternSettings&>(z) : x;
  pattern.FindSpaceForPortal(inPortal, desiredPosition);

  // Collects the changes of all steps, so that they are announced once, when the portal is
  // complete. Space is cleared before the frame is placed, since clearing later would take parts
  // of it away.
  EvolvedBlocks updated;
  updated.Success = true;
  _container.ExplosionManager()->ActivateController().ExcavateSemisphere(dimension, ToV3(pattern.PortalPosition),
                                                                         updated);
  pattern.PlaceSpaceGapForFrame(updated);
  pattern.PlaceFrame(updated);
  pattern.PlaceInnerBlocks(ItemId::Portal, updated);
  _container.World()->RaiseUpdatedBlockEvents(updated);

  PortalData built = ToPortalData(pattern);
  // Nothing is registered here. If a record exists at that place by now, it is sent instead, with
  // the creatures that wait in it.
  if (const PortalData* known = FindPortal(built.Position, dimension)) built = *known;
  PortalCreated.Raise(inPortal, PortalResult{false, built, 0});
}

bool PortalManager::CheckPortalData(PortalData& portal, bool checkPlayerPos) {
  const auto refresh = [&](PortalPatternSettings& pattern) {
    // Matters for the check by corners; the search for a frame sets the player's place in any
    // case.
    if (checkPlayerPos) portal.PlayerPosition = pattern.CalucatePlayerPosition();
    portal.IsDirectionX = pattern.IsDirrectionX();
    portal.Corners = pattern.Corners;
    portal.IsMainInArea = false;
    return true;
  };
  const auto byCorners = [&](PortalPatternSettings& pattern) {
    return pattern.ValidateCorners(portal.Corners) && refresh(pattern);
  };
  const auto byFrame = [&](PortalPatternSettings& pattern) {
    if (!IsWholeFrame(pattern, portal.Position + Vector3i::Up)) return false;
    portal.Position = pattern.CalculatePortalPosition();
    portal.PlayerPosition = pattern.CalucatePlayerPosition();
    return refresh(pattern);
  };
  // The stored corners are tried in both directions before a frame is searched around the
  // position. The search may also move the position, so a record can come back changed.
  if (AnyDirection(*this, portal.DimensionType, byCorners) || AnyDirection(*this, portal.DimensionType, byFrame))
    return true;
  LogError("Portal is not valid");
  return false;
}

void PortalManager::CheckPortals(GameData& gameData) {
  std::erase_if(gameData.WorldData.Portals, [&](const PortalData& portal) {
    // The check corrects what it is given. Here only its verdict is wanted, so the corrections go
    // into a copy and are dropped.
    PortalData copy = portal;
    return !CheckPortalData(copy, false);
  });
}

// --- Creatures

bool PortalManager::AddPortalEntity(const PortalData& portal, const EntityData& entity) {
  PortalData* record = FindPortal(portal.Position, portal.DimensionType);
  if (record) record->Entities.push_back(entity);
  return record;
}

bool PortalManager::RemovePortalEntity(const PortalData& portal, const EntityData& entity) {
  PortalData* record = FindPortal(portal.Position, portal.DimensionType);
  if (!record) return false;
  // Compared by Guid, so a creature is found even if its other data has changed since it was
  // added.
  const auto found = std::ranges::find(record->Entities, entity.Guid, &EntityData::Guid);
  if (found == record->Entities.end()) return false;
  record->Entities.erase(found);
  return true;
}

// False leaves the creature with the caller, as when the column of the exit is not loaded.
bool PortalManager::ComeOut(const EntityData& creature, const PortalData& where) {
  Chunk* chunk = _container.World()->GetChunk(where.DimensionType, where.PlayerPosition);
  IEntityLifeCycleSystem* entities = _container.EntityLifeCycleSystem();
  if (!chunk || !entities) return false;
  return entities->SpawnEntity(*chunk, At(where, creature), EntitySpawnPolicy::OnlyPeacefulChecks,
                               EntitySpawnRules::SendToServer | EntitySpawnRules::ComesBack);
}

// Creatures that are refused go on waiting.
void PortalManager::SpawnPortalEntities(const PortalData& inPortal, const PortalData& outPortal) {
  const PortalData* record = FindPortal(inPortal.Position, inPortal.DimensionType);
  if (!record) return;
  // A copy, as each creature that comes out is erased from the record during the loop.
  const std::vector<EntityData> waiting = record->Entities;
  for (const EntityData& creature : waiting)
    if (ComeOut(creature, outPortal)) RemovePortalEntity(inPortal, creature);
}

// --- Tearing down

// Changes of blocks by a teardown are announced, and may lead here again.
void PortalManager::DestroyPortal(const BlockDataExt& lost) {
  _portalsIsBeingDestroyed.push_back(lost);
  // Called from within a teardown, it leaves the block in the queue, and the loop of the outer
  // call gets to it.
  if (_fakeBlock) return;
  while (!_portalsIsBeingDestroyed.empty()) {
    // Copied out, because the queue may grow and move its elements while the substitute points at
    // this block.
    const BlockDataExt next = _portalsIsBeingDestroyed.front();
    _portalsIsBeingDestroyed.erase(_portalsIsBeingDestroyed.begin());
    // Takes the substitute away at the end of each round, also when an exception leaves it.
    // Declared after `next`, it is destroyed first, so the pointer does not outlast the block.
    struct Restore {
      const BlockDataExt*& FakeBlock;
      ~Restore() { FakeBlock = nullptr; }
    } restore{_fakeBlock};
    _fakeBlock = &next;
    TearDown(next);
    // A friend who breaks a frame sends it together with the cells inside, so that there is no whole frame to be found.
    if (next.BlockData.ItemId() == ItemId::Portal) RemovePortal(next.Pos + Vector3i::Down, next.Dimension);
  }
}

void PortalManager::TearDown(const BlockDataExt& lost) {
  std::vector<Vector3i> inside;  // cells that may lie in its frame
  Vector3i frame = lost.Pos;     // a block of it
  if (lost.BlockData.ItemId() == ItemId::Obsidian) {
    // A block of the frame may border the inside on any side, so all six neighbors are tried.
    for (const Vector3i& side : Vector3i::Directions6) inside.push_back(frame + side);
  } else {
    // From a lost cell inside it goes down to the obsidian below: lost at 67 with the floor at 64,
    // it tries cell 65. A floor lower than 2 is not considered.
    do --frame.y;
    while (frame.y >= 2 && GetBlockData(lost.Dimension, frame).ItemId() != ItemId::Obsidian);
    if (frame.y < 2) return;
    inside = {frame + Vector3i::Up};
  }
  for (const Vector3i& cell : inside)
    for (const bool isX : {true, false}) {
      // New patterns for each attempt, so that nothing found around one cell carries over to the
      // next.
      PortalPatternSettingsX x(*this, lost.Dimension);
      PortalPatternSettingsZ z(*this, lost.Dimension);
      PortalPatternSettings& pattern = isX ? static_cast<PortalPatternSettings&>(x) : z;
      const auto found = pattern.FindPortalFrame(cell);
      // A neighboring cell can belong to another frame that is still complete. Only a frame that
      // contains the lost block is torn down.
      if (!found || std::ranges::find(found->Blocks, frame) == found->Blocks.end()) continue;
      IPlayerController* player = _container.Network()->PlayerManager().GetLocalPlayer();
      if (RemovePortal(found->PortalPosition, lost.Dimension) && player) {
        // A height of -1000 lies outside the world, so the remembered position matches no portal.
        player->PlayerData().PortalPosition.y = NOWHERE;
        // RemovePortal has raised this already, but before the player's position was reset;
        // listeners need to look again.
        PortalsCountChanged.Raise();
      }
      EvolvedBlocks updated;
      // The filter picks the cells that are still portal, so other blocks inside the frame stay.
      pattern.PlaceInnerBlocks(ItemId::Air, updated, [](ItemId id) { return id == ItemId::Portal; });
      _container.World()->RaiseUpdatedBlockEvents(updated);
    }
}

}  // namespace Qel::Quarvo
