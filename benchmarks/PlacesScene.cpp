/*
 * Tours the built kinds of sites and saves pictures of each as PNG files. VisitPlaces finds the
 * site nearest to the start, changes the dimension if needed, carries the player there and waits
 * for the land. ViewsOf then derives viewpoints from the plan and the blocks that really stand in
 * the world, which is why the land has to be there first. TakePicture aims the camera, waits again
 * for what the new view lacks, and writes the file. Each wait is followed by a check of
 * GameInjected, which ends the tour early.
 */
#include "benchmarks/PlacesScene.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <numbers>
#include <string>

#include "app/CommandLine.h"
#include "app/ViewCheck.h"
#include "benchmarks/FlightScene.h"
#include "engine/assets/Bitmap.h"
#include "engine/frame/Time.h"
#include "engine/gfx/RenderTarget.h"
#include "engine/platform/Files.h"
#include "helpers/values/VectorExtension.h"
#include "native/places/Places.h"
#include "player/ClientPlayerController.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IGenerator.h"
#include "world/Chunk.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

namespace {

using Engine::Routine;
using Engine::Vec3;
using Native::Mark;
using Native::SiteKind;

// Gives the step of one block towards a side. Whatever is not South, North or East counts as West.
Vec3 Toward(Direction side) {
  const Vector3i step = side == Direction::South   ? Vector3i::Back
                        : side == Direction::North ? Vector3i::Forward
                        : side == Direction::East  ? Vector3i::Right
                                                   : Vector3i::Left;
  return Vec3(step.x, step.y, step.z);
}

// Views of a place: from afar, at a door, and at a chest inside; of all doors and chests those that are seen from
// furthest away. Places without a door are seen from their foot.
std::vector<View> ViewsOf(const Native::Plan& plan, const IWorld& world) {
  // The plan must have its site set, as Where is used without a check.
  const Native::Site& site = *plan.Where;
  const Vec3 middle(float(site.X), float(site.Y) + 4, float(site.Z));
  const auto far = float(site.Reach);
  View entrance{"entrance", {}, {}}, inside{"inside", {}, {}};
  // Both start at 1, so a door or chest needs at least two free steps in front of it to give a
  // view.
  int entranceRoom = 1, insideRoom = 1;
  auto look = [&](Vector3i at, Vec3 way, View& view, int& most) {
    constexpr int FURTHEST = 9;
    // Tests the cells one and two above the mark's own level. Cells are centred on whole numbers,
    // so an eye 1.6 above the mark lies in the upper of the two.
    auto isFree = [&](int ahead) {
      const Vector3i cell = at + Vector3i::Up + RoundToV3i(way * float(ahead));
      return world.GetBlock(cell).ItemId() == ItemId::Air &&
             world.GetBlock(cell + Vector3i::Up).ItemId() == ItemId::Air;
    };
    int room = 0;
    while (room < FURTHEST && isFree(room + 1)) ++room;
    // A tie keeps the earlier mark, so the result depends on the order of the parts and cells.
    if (room <= most) return;
    const Vec3 spot(float(at.x), float(at.y), float(at.z));
    most = room, view.Eye = spot + way * float(room) + Vec3(0, 1.6f, 0), view.Aim = spot + Vec3(0, 0.9f, 0);
  };
  for (const Native::Plan::Part& part : plan.Parts)
    for (int y = 0; y < part.What->SizeY; ++y)
      for (int x = 0; x < part.What->SizeX; ++x)
        for (int z = 0; z < part.What->SizeZ; ++z) {
          const Mark& mark = part.What->At(x, y, z);
          const Vector3i at(part.X + x, part.Y + y, part.Z + z);
          const Vec3 front = Toward(mark.Block.FaceDirection());
          // An odd variant is the upper half of a door, so only lower halves count. A door is
          // viewed against its facing, a chest from the side it faces.
          if ((mark.Holds(ItemId::Wooden_door) || mark.Holds(ItemId::Iron_Door)) && !(mark.Block.DecorId() & 1))
            look(at, -front, entrance, entranceRoom);
          else if (mark.Holds(ItemId::Chest))
            look(at, front, inside, insideRoom);
        }
  std::vector<View> views;
  // Sites at or below sea level get no view from afar, except bridges in the Nether.
  if (site.Kind == SiteKind::NetherBridge || site.Y > Native::SEA_LEVEL) {
    // With a reach of 20 the eye is 22 to the left, 18 up and 26 back from the middle, so the
    // distance grows with the site.
    views.push_back({"afar", middle + Vec3(-0.7f * far - 8, 0.5f * far + 8, -0.9f * far - 8), middle});
    // No door had enough room: look from the edge of the site instead, and set the room to 2 so
    // that the view passes the test below.
    if (entranceRoom == 1) entrance.Eye = middle + Vec3(2, 0, -far), entrance.Aim = middle, entranceRoom = 2;
  }
  if (entranceRoom > 1) views.push_back(entrance);
  if (insideRoom > 1) views.push_back(inside);
  return views;
}

// Brightens pictures of vaults, which are dark.
Engine::Bitmap Brightened(Engine::Bitmap picture) {
  // The median decides the factor. A median of 9 gives 60 / 10 = 6, a black picture would give 60
  // and is held to 8, and from 30 upwards the factor is 1, so bright pictures stay as they are.
  constexpr int ENOUGH = 60, MOST = 8;
  const std::span<uint8_t> values = picture.Pixels();
  std::vector<uint8_t> greens;
  // Pixels have four bytes, so this takes the green of every fourth pixel, which is enough for a
  // median.
  for (size_t i = 1; i < values.size(); i += 16) greens.push_back(values[i]);
  const auto middle = greens.begin() + std::ptrdiff_t(greens.size() / 2);
  std::ranges::nth_element(greens, middle);
  const int factor = std::clamp(ENOUGH / (*middle + 1), 1, MOST);
  // The product is an int and is cut to 255 before the cast, so bright values cannot wrap round to
  // dark ones.
  for (uint8_t& value : values) value = uint8_t(std::min(value * factor, 255));
  return picture;
}

}  // namespace

// The view and the file name are taken by value, so they live in the routine while it is
// suspended. The player is a reference and must outlive it.
Routine TakePicture(ClientPlayerController& player, View view, std::string file, bool isDark) {
  constexpr double PATIENCE = 30;  // s
  const IServiceLocator& game = *IServiceLocator::Instance;
  const Vec3 way = view.Aim - view.Eye;
  constexpr float DEGREES = 180 / std::numbers::pi_v<float>;
  // Yaw is 0 along +z and 90 along +x. Pitch is negated, so looking up is negative: a way of (0,
  // 1, 1) gives -45.
  const float yaw = std::atan2(way.x, way.z) * DEGREES, pitch = -std::atan2(way.y, std::hypot(way.x, way.z)) * DEGREES;
  const double start = Engine::Time::Now();
  // Runs for ten frames at least, then until nothing is missing. After 30 seconds the picture is
  // taken even if land is still missing.
  for (int frame = 0; frame < 10 || (!MissingInView(game).empty() && Engine::Time::Now() - start < PATIENCE); ++frame) {
    // Eyes and look are set again in each frame, so that nothing moves the view during the wait.
    player.CarryEyesTo(view.Eye);
    player.PutLook(yaw, pitch);
    co_await Engine::NextFrame();
    if (!game.GameInjected()) co_return;
  }
  Engine::Bitmap picture = Engine::Screen::Capture();
  if (isDark) picture = Brightened(std::move(picture));
  Engine::Files::Write(file, picture.EncodePng());
  std::printf("%s\n", file.c_str());
  std::fflush(stdout);
}

namespace {

Routine VisitPlaces(ClientPlayerController& player, FrameTimes&) {
  const IServiceLocator& game = *IServiceLocator::Instance;
  const Native::Places places(game.Generator()->Land()->Options());
  // Kept from before the first move, so that each search starts from the same point and not from
  // the last place visited.
  const Vector3i home = player.CurrentPosWorld();
  for (int i = 0; i < Native::SITE_KINDS; ++i) {
    const auto kind = SiteKind(i);
    const auto site = places.Where().Nearest(kind, home.x, home.z, 4000);
    if (!site || !Native::IsBuilt(kind)) continue;
    const auto dimension = kind == SiteKind::NetherBridge ? DimensionType::Nether : DimensionType::Upper;
    // Also brings the player back when a kind of the upper world follows one of the Nether.
    if (game.World()->CurrentDimension() != dimension) {
      player.TeleportToAnotherDimension(dimension, [] {});
      co_await Engine::Seconds(5);
    }
    const auto plan = places.PlanOf(*site);
    std::printf("%s: %d, %d, %d\n", Native::NameOf(kind), site->X, site->Y, site->Z);
    player.CarryEyesTo(Vec3(float(site->X), float(site->Y) + 2, float(site->Z)));
    const double start = Engine::Time::Now();
    // Is also true once the game is gone; otherwise the wait would never end. The first three
    // seconds do not count, as the land around the new position may not be asked for yet.
    auto isThere = [&] {
      return !game.GameInjected() || (Engine::Time::Now() > start + 3 && MissingInView(game).empty());
    };
    co_await Engine::Until(isThere);
    if (!game.GameInjected()) co_return;
    for (const View& next : ViewsOf(*plan, *game.World())) {
      // Passing true is harmless for bright views, since their factor is 1. The file is named
      // after the kind and the view, so a second tour writes the same names.
      co_await TakePicture(player, next, std::string(Native::NameOf(kind)) + "-" + next.Name + ".png", true);
      if (!game.GameInjected()) co_return;
    }
  }
}

}  // namespace

// UntilBuilt and the free camera are forced; the time of day is only a default.
int RunPlaces(const CommandLine& line) {
  CommandLine tour = line;
  tour.UntilBuilt = true;
  tour.FreeCamera = true;
  if (!tour.World.Time) tour.World.Time = 5000;
  return PlayWorld(tour, VisitPlaces);
}

}  // namespace Qel::Quarvo
