#include "benchmarks/PlacesScene.h"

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
#include "entities/effects/IEffectManager.h"
#include "helpers/values/VectorExtension.h"
#include "input/body/PlayerMob.h"
#include "mechanics/potions/PotionSet.h"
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

struct View {
  const char* Name;
  Vec3 Eye, Aim;
};

Vec3 Toward(Direction side) {
  const Vector3i step = side == Direction::South   ? Vector3i::Back
                        : side == Direction::North ? Vector3i::Forward
                        : side == Direction::East  ? Vector3i::Right
                                                   : Vector3i::Left;
  return Vec3(step.x, step.y, step.z);
}

// Before the first spot, and before the first thing that one comes for.
std::vector<View> ViewsOf(const Native::Plan& plan, const IWorld& world) {
  const Native::Site& site = *plan.Where;
  const Vec3 middle(float(site.X), float(site.Y) + 4, float(site.Z));
  const auto far = float(site.Reach);
  std::vector<View> views{{"afar", middle + Vec3(-0.7f * far - 8, 0.5f * far + 8, -0.9f * far - 8), middle}};
  bool hasDoor = false, hasChest = false;
  for (const Native::Plan::Part& part : plan.Parts)
    for (int y = 0; y < part.What->SizeY; ++y)
      for (int x = 0; x < part.What->SizeX; ++x)
        for (int z = 0; z < part.What->SizeZ; ++z) {
          const Mark& mark = part.What->At(x, y, z);
          const Vector3i at(part.X + x, part.Y + y, part.Z + z);
          const Vec3 front = Toward(mark.Block.FaceDirection()), spot(float(at.x), float(at.y), float(at.z));
          if (!hasDoor && (mark.Holds(ItemId::Wooden_door) || mark.Holds(ItemId::Iron_Door))) {
            hasDoor = true;
            views.push_back({"entrance", spot - front * 7.f + Vec3(2, 2.5f, 2), spot + Vec3(0, 1, 0)});
          } else if (!hasChest && mark.Holds(ItemId::Chest)) {
            hasChest = true;
            int room = 1;
            auto isFree = [&](int ahead) {
              return world.GetBlock(at + Vector3i::Up + RoundToV3i(front * float(ahead))).ItemId() == ItemId::Air;
            };
            while (room < 6 && isFree(room + 1)) ++room;
            views.push_back({"inside", spot + front * float(room) + Vec3(0, 1.2f, 0), spot + Vec3(0, 0.6f, 0)});
          }
        }
  return views;
}

Routine Look(ClientPlayerController& player, View view, std::string file) {
  constexpr double PATIENCE = 30;  // s
  const IServiceLocator& game = *IServiceLocator::Instance;
  const Vec3 way = view.Aim - view.Eye;
  constexpr float DEGREES = 180 / std::numbers::pi_v<float>;
  const float yaw = std::atan2(way.x, way.z) * DEGREES, pitch = -std::atan2(way.y, std::hypot(way.x, way.z)) * DEGREES;
  const double start = Engine::Time::Now();
  for (int frame = 0; frame < 10 || (!MissingInView(game).empty() && Engine::Time::Now() - start < PATIENCE); ++frame) {
    player.CarryEyesTo(view.Eye);
    player.PutLook(yaw, pitch);
    co_await Engine::NextFrame();
    if (!game.GameInjected()) co_return;
  }
  Engine::Files::Write(file, Engine::Screen::Capture().EncodePng());
  std::printf("%s\n", file.c_str());
  std::fflush(stdout);
}

Routine VisitPlaces(ClientPlayerController& player, FrameTimes&) {
  const IServiceLocator& game = *IServiceLocator::Instance;
  const Native::Places places(game.Generator()->Land()->Options());
  const Vector3i start = player.CurrentPosWorld();
  player.PlayerMob()->Effects()->AddPotion(PotionSet::GetPotion(PotionType::NightVision, 1, false, 1 << 20));
  for (int i = 0; i < Native::SITE_KINDS; ++i) {
    const auto kind = SiteKind(i);
    const auto site = places.Where().Nearest(kind, start.x, start.z, 4000);
    if (!site || !Native::IsBuilt(kind)) continue;
    if (kind == SiteKind::NetherBridge) {
      player.TeleportToAnotherDimension(DimensionType::Nether, [] {});
      co_await Engine::Seconds(5);
    }
    const auto plan = places.PlanOf(*site);
    std::printf("%s: %d, %d, %d\n", Native::NameOf(kind), site->X, site->Y, site->Z);
    const size_t count = ViewsOf(*plan, *game.World()).size();
    for (size_t view = 0; view < count; ++view) {
      const View next = ViewsOf(*plan, *game.World())[view];  // the land is there by now
      co_await Look(player, next, std::string(Native::NameOf(kind)) + "-" + next.Name + ".png");
      if (!game.GameInjected()) co_return;
    }
  }
}

}  // namespace

int RunPlaces(const CommandLine& line) {
  CommandLine tour = line;
  tour.UntilBuilt = true;
  tour.FreeCamera = true;
  if (!tour.World.Time) tour.World.Time = 5000;
  return PlayWorld(tour, VisitPlaces);
}

}  // namespace Qel::Quarvo
