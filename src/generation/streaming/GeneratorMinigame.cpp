/*
 * Two generators that bring in saved columns and never ask for new land. The first streams around
 * the player as its base does, but IsThere decides which places are counted, wanted and requested,
 * so gaps in the map hold nothing up. The second ignores the player: BuildWorld requests the saved
 * columns of the Upper dimension that the world lacks, and the count needed for the start comes
 * from the same list.
 */
#include "generation/streaming/GeneratorMinigame.h"

#include <algorithm>

#include "kitlo/records/PlayerData.h"
#include "shell/GameData.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IPlayerController.h"
#include "shell/ports/ISaveManager.h"
#include "shell/settings/IGameSettings.h"
#include "world/BlockHelper.h"
#include "world/IWorld.h"
#include "world/OvalHelper.h"

namespace Qel::Quarvo {

namespace {

// Visits a square of 2 * sideSize + 1 columns a side, so 25 for sideSize 2, and each `true` of the
// predicate adds 1.
template <class F>
int CountAround(const Chunk2i& center, int sideSize, F&& counts) {
  int count = 0;
  for (int x = -sideSize; x <= sideSize; ++x)
    for (int z = -sideSize; z <= sideSize; ++z)
      count += counts(Chunk2i(center.Pos + Vector2i(x * 16, z * 16), center.Dimension));
  return count;
}

int SideSize(IServiceLocator& container) {
  return OvalHelper::WorldSizeToSideSize(container.GameSettings()->RenderDistance());
}

}  // namespace

// --- GeneratorMinigame

bool GeneratorMinigame::IsThere(const Chunk2i& place) const {
  return Container.SaveManager() && Container.SaveManager()->IsChunkSaved(place);
}

int GeneratorMinigame::RequiredChunksCountForStart() const {
  const IPlayerController* player = LocalPlayer();
  const Vector3i place =
      player ? player->CurrentPosChunk() : Container.GameData()->WorldData.WorldSpawnPosition;  // before he has spawned
  const Chunk2i center(BlockHelper::WorldToChunkPosition(place), DimensionType::Upper);
  // The override below leaves out unsaved places; with them, the start would wait for columns that
  // no request can bring.
  return CountAround(center, SideSize(Container),
                     [&](const Chunk2i& column) { return IsChunkInMinimalRange(center, column); });
}

int GeneratorMinigame::GetPotentiallyVisibleChunksCount() {
  const Chunk2i center(BlockHelper::WorldToChunkPosition(Container.GameData()->WorldData.WorldSpawnPosition),
                       DimensionType::Upper);
  // The smaller count wins: with 30 saved columns in the square around the spawn, the result is at
  // most 30, however far the view reaches.
  return std::min(GeneratorBase::GetPotentiallyVisibleChunksCount(),
                  CountAround(center, SideSize(Container), [&](const Chunk2i& column) { return IsThere(column); }));
}

bool GeneratorMinigame::IsChunkInMinimalRange(const Chunk2i& centralPos, const Chunk2i& pos) const {
  return GeneratorBase::IsChunkInMinimalRange(centralPos, pos) && IsThere(pos);
}

bool GeneratorMinigame::IsWanted(const Chunk2i& place) const {
  return IsThere(place) && GeneratorBase::IsWanted(place);
}

void GeneratorMinigame::CreateChunkRequest(const Chunk2i& place) {
  if (!IsRequested(place) && IsThere(place)) CreateChunkData(place, true, false);
}

// --- GeneratorWholeWorld

std::vector<Chunk2i> GeneratorWholeWorld::Columns() const {
  std::vector<Chunk2i> columns =
      Container.SaveManager() ? Container.SaveManager()->SavedColumns() : std::vector<Chunk2i>();
  // Columns of other dimensions would also raise the count for the start, since it is the size of
  // this list.
  std::erase_if(columns, [](const Chunk2i& place) { return place.Dimension != DimensionType::Upper; });
  return columns;
}

void GeneratorWholeWorld::BuildWorld(IPlayerController&) {
  for (const Chunk2i& place : Columns())
    if (!Container.World()->GetChunk(place)) CreateChunkRequest(place);
}

void GeneratorWholeWorld::CreateChunkRequest(const Chunk2i& place) {
  const ISaveManager* saves = Container.SaveManager();
  // The last `true` lifts the restrictions by distance, because a column of the map may lie far
  // from the player.
  if (!IsRequested(place) && saves && saves->IsChunkSaved(place)) CreateChunkData(place, true, true);
}

}  // namespace Qel::Quarvo
