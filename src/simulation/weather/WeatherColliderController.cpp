/*
 * Keeps a square grid of surface heights around the player and hands it to the particle blocker.
 * SetActive fills the grid and then subscribes; from there MoveTo shifts it when the player enters
 * another column, OnChunkRenderer reads one column anew, and OnBlockChanged corrects single
 * places. _corner is the lowest world x and z of the grid, and Index and IsInside count from it,
 * so heights and corner have to change together.
 */
#include "simulation/weather/WeatherColliderController.h"

#include <algorithm>

#include "blocks/Is.h"
#include "engine/scene/Scenes.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/INetworkPlayer.h"
#include "world/BlockChangedData.h"
#include "world/Chunk.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

namespace {

constexpr float NOT_LOADED = 0;

// The height of the surface at a place: the highest solid block, or the liquid above it.
float Surface(const Chunk& chunk, int x, int z) {
  int y = std::max(chunk.GetHeight(x, z), 0);
  while (Is::Liquid(chunk.GetBlock(x, y + 1, z).ItemId())) ++y;
  // A Height() of 1 at y 63 gives 63.5, as blocks reach half a unit to either side of their whole
  // coordinate.
  return float(y) - 0.5f + chunk.GetBlock(x, y, z).Height();
}

}  // namespace

WeatherColliderController::WeatherColliderController(IServiceLocator& container, INetworkPlayer& player)
    : _container(container), _player(player), _blocker(uint8_t(Engine::Layers::Find("Ground"))) {
  _blocker.SetEnabled(false);
}

void WeatherColliderController::SetActive(bool on) {
  if (std::exchange(_isActive, on) == on) return;
  _blocker.SetEnabled(on);
  _subscriptions.Clear();
  if (!on) return;
  // Changes were not heard while this was off, so the old heights may be stale. With an empty grid
  // MoveTo finds nothing known and asks the world for each column.
  _heights.clear();
  MoveTo(_player.CurrentPosChunk());
  IWorld& world = *_container.World();
  _subscriptions.Add<&WeatherColliderController::OnPlayerChunkPosChange>(_player.OnPlayerChunkPosChange, this);
  _subscriptions.Add<&WeatherColliderController::OnBlockChanged>(world.BlockChanged, this);
  _subscriptions.Add<&WeatherColliderController::OnBlockChanged>(world.LiquidBlockChanged, this);
  _subscriptions.Add<&WeatherColliderController::OnChunkRenderer>(world.OnChunkRenderer, this);
}

// Moves the area to another column. Heights that are known already are taken along.
void WeatherColliderController::MoveTo(Vector3i playerChunk) {
  const Vector2i from = _corner;
  std::swap(_heights, _before);
  _heights.assign(SIZE * SIZE, NOT_LOADED);
  // A player column at x 32 gives a corner of 0 and a grid from x 0 to 79.
  _corner = Vector2i(playerChunk.x - SIDE * 16, playerChunk.z - SIDE * 16);
  for (int x = _corner.x; x < _corner.x + SIZE; x += 16)
    for (int z = _corner.z; z < _corner.z + SIZE; z += 16) {
      // A place before the old corner gives a negative difference, which is huge as unsigned, so
      // one comparison tests both ends. After a step from column 32 to 48, x 16 to 79 is copied
      // and only 80 to 95 is read.
      const bool isKnown =
          !_before.empty() && unsigned(x - from.x) < unsigned(SIZE) && unsigned(z - from.z) < unsigned(SIZE);
      if (!isKnown) {
        if (const Chunk* chunk = _container.World()->GetChunk({x, 0, z})) Read(*chunk);
        continue;
      }
      // The source is indexed from the old corner, the target from the new one. Places of one row
      // lie side by side along z, so 16 are copied at once.
      for (int row = x; row < x + 16; ++row)
        std::copy_n(_before.begin() + (row - from.x) * SIZE + z - from.z, 16, _heights.begin() + long(Index(row, z)));
    }
  Apply();
}

void WeatherColliderController::Read(const Chunk& chunk) {
  const Vector2i corner = chunk.WorldPos().Pos;
  for (int x = 0; x < 16; ++x)
    for (int z = 0; z < 16; ++z) _heights[Index(corner.x + x, corner.z + z)] = Surface(chunk, x, z);
}

void WeatherColliderController::Apply() { _blocker.SetHeights({float(_corner.x), float(_corner.z)}, SIZE, _heights); }

void WeatherColliderController::OnPlayerChunkPosChange(INetworkPlayer&, Vector3i, Vector3i to) { MoveTo(to); }

void WeatherColliderController::OnBlockChanged(const BlockChangedData& changes) {
  for (const BlockChangedDataItem& change : changes) {
    const Vector3i at = change.WorldBlockPos;
    if (!change.Chunk || change.Dimension != _container.World()->CurrentDimension() || !IsInside(at.x, at.z)) continue;
    float& height = _heights[Index(at.x, at.z)];
    // The mask gives the place within the column for negative coordinates too: -1 becomes 15.
    const float now = Surface(*change.Chunk, at.x & 15, at.z & 15);
    if (std::exchange(height, now) != now) _blocker.SetHeight(at.x - _corner.x, at.z - _corner.z, now);
  }
}

void WeatherColliderController::OnChunkRenderer(Chunk& chunk) {
  const Vector2i corner = chunk.WorldPos().Pos;
  // Testing the corner is enough: columns and grid both start at multiples of 16, so a column lies
  // wholly inside or wholly outside.
  if (chunk.WorldPos().Dimension != _container.World()->CurrentDimension() || !IsInside(corner.x, corner.z)) return;
  Read(chunk);
  Apply();
}

}  // namespace Qel::Quarvo
