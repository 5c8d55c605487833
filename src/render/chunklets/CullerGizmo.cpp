/*
 * Draws two masks kept in each chunklet, VisibilityMask and WaveMask, as debug lines. Show turns
 * one choice into switches; Draw reads them, walks the chunklets that have an object and lie in
 * the slice, and passes their connections through Filter. The order of the faces decides which bit
 * stands for which pair, so the constants in Filter depend on it.
 */
#include "render/chunklets/CullerGizmo.h"

#include <cstdlib>

#include "engine/gfx/DebugDraw.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/IPlayerController.h"
#include "shell/ports/IPlayerManager.h"
#include "world/Chunk.h"
#include "world/IWorld.h"

namespace Qel::Quarvo::CullerGizmo {

namespace {

using Engine::Vec3;

constexpr int FACES = 6;  // -z, +z, -x, +x, -y, +y
constexpr Vec3 CENTRES[FACES] = {{8, 8, 0}, {8, 8, 16}, {0, 8, 8}, {16, 8, 8}, {8, 0, 8}, {8, 16, 8}};
constexpr Vec3 WAYS[FACES] = {{0, 0, -1}, {0, 0, 1}, {-1, 0, 0}, {1, 0, 0}, {0, -1, 0}, {0, 1, 0}};
constexpr Engine::Color YELLOW{1, 1, 0, 1}, MAGENTA{1, 0, 1, 1}, BLUE{0, 0, 1, 1}, WHITE{1, 1, 1, 1};

// Pairs are numbered with a <= b: bits 0 to 5 join face 0 to faces 0 to 5, bit 6 is face 1 with
// itself, bit 7 is faces 1 and 2, and so on up to bit 20.
void DrawConnections(Vec3 corner, uint32_t mask) {
  int bit = 0;
  for (int a = 0; a < FACES; ++a)
    for (int b = a; b < FACES; ++b, ++bit) {
      if (!(mask >> bit & 1)) continue;
      const Vec3 from = corner + CENTRES[a];
      // A face paired with itself has no second end, so it gets a mark one block long that lies
      // within the face.
      if (a == b)
        Engine::DebugDraw::Line(from, from + (a < 4 ? Vec3(0, 1, 0) : Vec3(0, 0, 1)), MAGENTA);
      else
        Engine::DebugDraw::Line(from, corner + CENTRES[b], YELLOW);
    }
}

void DrawWave(Vec3 corner, uint8_t mask) {
  constexpr float HALF = 6.5f;
  for (int face = 0; face < FACES; ++face) {
    if (!(mask >> face & 1)) continue;
    // The square's middle is 6.5 blocks from the centre, 1.5 inside the face, so squares of
    // neighbouring sections do not coincide.
    const Vec3 middle = corner + Vec3(8) + WAYS[face] * HALF;
    if (WavePlane)  // a flat box: the outline of a square
      Engine::DebugDraw::Box(Engine::Bounds::Around(middle, (Vec3(1) - WAYS[face] * WAYS[face]) * 2.0f * HALF), BLUE);
    if (WaveLine) Engine::DebugDraw::Line(corner + Vec3(8.5f), corner + Vec3(8.5f) + WAYS[face] * 12.0f, BLUE);
  }
}

bool IsInSlice(Vector3i corner, Vector3i player) {
  // Clearing the low four bits rounds down to a section corner, below zero too: 70 becomes 64 and
  // -1 becomes -16.
  const int here[] = {corner.x, corner.y, corner.z}, his[] = {player.x & ~15, player.y & ~15, player.z & ~15};
  return !SliceEnabled || std::abs(here[SlicePlane] - his[SlicePlane]) <= SliceCount * 16;
}

}  // namespace

uint32_t Filter(uint32_t mask) {
  // SIDES holds the bits where a == b. Each face filter holds the five pairs with other faces:
  // FilterBack's 0x3E is bits 1 to 5. Bits above 20 pass through unchanged.
  constexpr uint32_t ALL = 0x1FFFFF, SIDES = 1 | 1 << 6 | 1 << 11 | 1 << 15 | 1 << 18 | 1 << 20;
  if (!FilterEnabled) return mask;
  if (FilterAll) mask &= ~ALL;
  const struct {
    bool IsOn;
    uint32_t Bits;
  } filters[] = {{FilterSides, SIDES},   {FilterBack, 0x3E},      {FilterFront, 0x782}, {FilterLeft, 0x7084},
                 {FilterRight, 0x31108}, {FilterBottom, 0x92210}, {FilterTop, 0xA4420}};
  for (const auto& filter : filters)
    if (filter.IsOn) mask &= ~filter.Bits;
  return mask;
}

void Draw(IServiceLocator& container) {
  const IPlayerController* player = container.Network()->PlayerManager().GetLocalPlayer();
  if (!Enabled || !player) return;
  for (Chunk* column : container.World()->GetAllChunks())
    for (const Chunklet& chunklet : column->Chunklets()) {
      const Vector3i place = chunklet.WorldPos();
      if (!chunklet.ChunkletGo() || !IsInSlice(place, player->CurrentPosWorld())) continue;
      const Vec3 corner = Vec3(place.x, place.y, place.z) - 0.5f;
      if (BoxesEnabled) Engine::DebugDraw::Box({corner, corner + 16.0f}, WHITE);
      DrawConnections(corner, Filter(chunklet.VisibilityMask));
      if (WaveEnabled) DrawWave(corner, chunklet.WaveMask);
    }
}

// Leaves FilterEnabled, the filters of single faces, WavePlane and WaveLine as they are.
void Show(Choice choice) {
  Shown = choice;
  Enabled = choice != Choice::Nothing;
  BoxesEnabled = choice == Choice::Boxes;
  WaveEnabled = choice == Choice::PassedFaces;
  FilterAll = choice != Choice::Connections;
  SliceEnabled = true;  // only the layer at the player's height: more could not be told apart
  SlicePlane = 1;
  SliceCount = 0;
}

}  // namespace Qel::Quarvo::CullerGizmo
