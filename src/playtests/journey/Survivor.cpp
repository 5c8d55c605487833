#include "playtests/journey/Survivor.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <set>

#include "blocks/Block.h"
#include "blocks/Is.h"
#include "engine/base/Log.h"
#include "engine/base/Maths.h"
#include "engine/gfx/Camera.h"
#include "engine/platform/Screen.h"
#include "engine/ui/Control.h"
#include "engine/ui/RectNode.h"
#include "engine/ui/Ui.h"
#include "entities/DamageableEntity.h"
#include "entities/EntityRef.h"
#include "entities/LivingCreature.h"
#include "entities/drops/DropableItem.h"
#include "entities/lifecycle/EntityIds.h"
#include "entities/species/tame/Tameable.h"
#include "entities/trade/Bargain.h"
#include "entities/trade/Trader.h"
#include "helpers/values/VectorExtension.h"
#include "input/body/PlayerMob.h"
#include "input/camera/CameraController.h"
#include "items/Hotbar.h"
#include "items/ItemSet.h"
#include "mechanics/containers/Chest.h"
#include "mechanics/quests/QuestsJournal.h"
#include "mechanics/stations/Furnace.h"
#include "native/Terrain.h"
#include "network/console/ConsoleController.h"
#include "persistence/worlds/WorldHelper.h"
#include "player/ClientPlayerController.h"
#include "player/stats/IArmor.h"
#include "player/stats/IPlayerStats.h"
#include "playtests/framework/Assert.h"
#include "playtests/framework/PlaySession.h"
#include "playtests/framework/PlayTestUtils.h"
#include "playtests/framework/Routes.h"
#include "playtests/suites/WorldSteps.h"
#include "shell/GameData.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IDropManager.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "simulation/DayNightTimeManager.h"
#include "ui/framework/UIManager.h"
#include "ui/items/BaseItemViewer.h"
#include "world/Chunk.h"
#include "world/ITileEntityManager.h"
#include "world/IWorld.h"

namespace Qel::Quarvo::PlayTests {

using Engine::Key;
using Engine::Vec2;
using Engine::Vec3;
using std::string;
using Utils = PlayTestUtils;

namespace {

constexpr Vector3i UP(0, 1, 0);
constexpr int FAR = 18;  // blocks from which somebody may shoot at him
constexpr std::initializer_list<EntityId> TOO_STRONG = {EntityId::PolarBear, EntityId::GrizzlyBear, EntityId::Lion,
                                                        EntityId::Scorpion, EntityId::Witch};
constexpr Vector3i SIDES[] = {{1, 0, 0}, {-1, 0, 0}, {0, 0, 1}, {0, 0, -1}};

Vec3 Middle(Vector3i block) { return {block.x, block.y, block.z}; }

int64_t SquaredDistance(Vector3i a, Vector3i b) {
  const Vector3i way = a - b;
  return int64_t(way.x) * way.x + int64_t(way.y) * way.y + int64_t(way.z) * way.z;
}

string Text(Vector3i p) { return std::to_string(p.x) + " " + std::to_string(p.y) + " " + std::to_string(p.z); }

bool IsFree(Vector3i cell) { return !BlockAt(cell).Block().IsCollider(); }
bool IsWet(Vector3i cell) { return BlockAt(cell).Block().IsLiquid(); }

bool IsSitting(const Entity& pet) {
  const auto* living = dynamic_cast<const LivingCreature*>(&pet);
  const auto* brain = living ? dynamic_cast<const Tameable*>(living->Controller()) : nullptr;
  return brain && brain->IsSitting();
}

}  // namespace

ClientPlayerController& Survivor::Body() const { return Utils::Player(); }
Vector3i Survivor::Feet() const { return Body().CurrentPosWorld(); }
int Survivor::Has(ItemId id, int decor) const {
  return Body().Backpack()->GetItemsCount(
      [&](const Item& item) { return item.ItemId == id && (decor < 0 || item.DecorId == decor); });
}
int Survivor::HasAny(Ids ids) const {
  int count = 0;
  for (ItemId id : ids) count += Has(id);
  return count;
}
void Survivor::Note(const string& what) const { Engine::Log::Info("He " + what); }
void Survivor::Wait(double seconds) { Utils::Sleep({}, seconds); }

string Survivor::Belongings() const {
  constexpr int NEAR = 24 * 24;
  const auto list = [](const auto& items) {
    std::map<string, int> counts;
    for (const ItemPtr& item : items)
      if (item) counts[ToString(item->ItemId) + "[" + std::to_string(item->DecorId) + "]"] += item->StackCount();
    string text;
    for (const auto& [name, count] : counts) text += " " + std::to_string(count) + " " + name;
    return text;
  };
  std::set<string> lines;
  for (Vector3i place : Find({ItemId::Chest, ItemId::Furnace, ItemId::Burning_Furnace, ItemId::Crops}, 500)) {
    if (SquaredDistance(place, Feet()) > NEAR) break;
    ITileEntity* station = Services().TileEntityManager()->GetTileEntity(
        Services().World()->GetBlockDataPosition(Services().World()->CurrentDimension(), place));
    if (const auto* chest = dynamic_cast<const Quarvo::Chest*>(station))
      lines.insert("in the chest at " + Text(place) + list(chest->Items()));
    else if (const auto* furnace = dynamic_cast<const Quarvo::Furnace*>(station))
      lines.insert("in the furnace at " + Text(place) +
                   list(std::initializer_list<ItemPtr>{furnace->Ingredient(), furnace->Fuel(), furnace->Product()}));
    else
      lines.insert("sown at " + Text(place));
  }
  for (const Entity* pet : Pets())  // others may come after him later
    if (IsSitting(*pet)) lines.insert("friend of a " + ToString(pet->Id()));
  for (const KitloCore::QuestData& task : Body().QuestsJournal()->Serialize()) {
    string line = "task " + std::to_string(task.Id) + ":";
    for (const KitloCore::ConditionData& condition : task.ConditionDatas)
      line += " " + std::to_string(condition.CurrentProgress);
    lines.insert(line);
  }
  string text = "at " + Text(Feet()) + "\nwith" + list(Body().Backpack()->Items()) + "\nin" +
                list(Body().PlayerMob()->Armor()->ArmorItems()) + "\n";
  for (const string& line : lines) text += line + "\n";
  return text;
}

void Survivor::SetTime(const char* name) {
  Command(string("/time set ") + name);
  Wait(1);
}

// --- Land

std::vector<Vector3i> Survivor::Find(Ids blocks, int most) const {
  const Vector3i here = Feet();
  std::vector<Vector3i> found;
  for (Chunk* chunk : Services().World()->GetAllChunks()) {
    const Vector3i corner(chunk->WorldPos().Pos.x, 0, chunk->WorldPos().Pos.z);
    if (chunk->WorldPos().Dimension != Services().World()->CurrentDimension()) continue;
    for (int y = 1; y < Chunk::SIZE_Y - 1; ++y)
      for (int x = 0; x < 16; ++x)
        for (int z = 0; z < 16; ++z)
          if (std::ranges::count(blocks, chunk->GetBlock(x, y, z).ItemId()))
            found.push_back(corner + Vector3i(x, y, z));
  }
  std::ranges::sort(found, {}, [&](Vector3i place) { return SquaredDistance(place, here); });
  if (int(found.size()) > most) found.resize(size_t(most));
  return found;
}

Vector3i Survivor::Seek(Ids blocks, const string& what) {
  constexpr int WAYS = 24;
  for (int i = 0; i < WAYS; ++i, Wander())
    if (const std::vector<Vector3i> found = Find(blocks, 1); !found.empty()) return found.front();
  throw AssertionFailed("He has found no " + what);
}

void Survivor::GoTo(Vector3i feet) {
  Assert::IsTrue(Body().Teleportation()->TryTeleportTo(feet, true, true), "There is no room for him at " + Text(feet));
  const auto hasLand = [&] {
    return Services().World()->GetChunk(Feet()) && Services().World()->IsSettled() &&
           !UIManager::Instance().LoadingScreenPanel.IsOpen();
  };
  Utils::WaitForConditionTrue({}, hasLand, 60);
  Wait(0.5);
  Assert::IsFalse(Body().PlayerStats()->IsDead(), "He has died");
  if (const float health = Body().PlayerStats()->Health(); health < 20)
    Note("has health " + std::to_string(health) + " at " + Text(Feet()));
}

void Survivor::Wander() {  // along a growing spiral
  constexpr int STEP = 96;
  const int side = _ways % 4;
  const int length = STEP * (1 + _ways++ / 2);
  const Vector3i there = Feet() + SIDES[side == 0 ? 0 : side == 1 ? 2 : side == 2 ? 1 : 3] * length;
  Note("goes on to " + Text(there));
  GoToLand(there.x, there.z);
}

void Survivor::GoToLand(int x, int z) {
  constexpr int HIGH = 120;
  const Vector3i there(x, HIGH, z);
  Body().Teleportation()->TeleportTo(there, true);
  // He must not fall for long.
  Utils::WaitForConditionTrue(
      {}, [&] { return IsStable(Services().World()->GetChunk(there)); }, 30);
  int y = HIGH;
  while (y > 1 && IsFree({x, y - 1, z}) && !IsWet({x, y - 1, z})) --y;
  const Vector3i feet(x, y, z);
  if (IsWet(feet - UP)) Command("/setblock " + Text(feet - UP) + " oakplanks");  // a raft
  GoTo(feet);
  Wait(2);
}

bool Survivor::StandBeside(Vector3i block) {
  struct Place {
    Vector3i Feet;
    int Work;  // cells that are in the way
  };
  std::vector<Place> places;
  for (int down : {0, 1, -1})
    for (Vector3i side : SIDES) {
      const Vector3i feet = block + side - UP * down;
      if (feet.y < 3 || !BlockAt(feet - UP).Block().IsCollider()) continue;
      const ItemId ceiling = BlockAt(feet + UP * 2).ItemId();
      bool isDry = ceiling != ItemId::Sand && ceiling != ItemId::Gravel;  // that would bury him
      for (Vector3i cell : {feet, feet + UP})
        for (Vector3i next : {Vector3i(0, 0, 0), UP, SIDES[0], SIDES[1], SIDES[2], SIDES[3]})
          isDry = isDry && !IsWet(cell + next);
      if (isDry) places.push_back({feet, !IsFree(feet) + !IsFree(feet + UP)});
    }
  if (places.empty()) return false;
  const Place best = *std::ranges::min_element(places, {}, &Place::Work);
  for (Vector3i cell : {best.Feet, best.Feet + UP})
    if (!IsFree(cell)) Services().ConsoleController()->CommandExecute("/setblock " + Text(cell) + " air");
  if (!IsFree(best.Feet) || !IsFree(best.Feet + UP)) return false;
  GoTo(best.Feet);
  return true;
}

bool Survivor::StandNear(Vector3i cell) {
  constexpr int REACH = 3;
  constexpr float EYES = 1.1f;  // above the middle of the cell in which the feet are
  for (int up = REACH - 1; up >= -1; --up)
    for (int x = -REACH; x <= REACH; ++x)
      for (int z = -REACH; z <= REACH; ++z) {
        const Vector3i feet = cell + Vector3i(x, up, z);
        if (feet.y < 3 || !BlockAt(feet - UP).Block().IsCollider() || !IsFree(feet) || !IsFree(feet + UP)) continue;
        if (IsWet(feet) || IsWet(feet + UP) || (x == 0 && z == 0)) continue;
        const Vec3 eyes = Middle(feet) + Vec3(0, EYES, 0), way = Middle(cell) - eyes;
        bool isSeen = glm::length(way) < 4;
        for (float at = 0; at < 1 && isSeen; at += 0.02f) {
          const Vector3i between = RoundToV3i(eyes + way * at);
          isSeen = between == cell || (IsFree(between) && !IsWet(between));
        }
        if (!isSeen) continue;
        GoTo(feet);
        return true;
      }
  return false;
}

Vector3i Survivor::FindGround(int width, Ids soil) {
  constexpr int WAYS = 16, SKY = 30;
  for (int i = 0; i < WAYS; ++i, Wander()) {
    const Vector3i here = Feet();
    for (int ring = 0; ring < 40; ring += 4)
      for (int x = -ring; x <= ring; x += 4)
        for (int z = -ring; z <= ring; z += 4) {
          if (std::max(std::abs(x), std::abs(z)) != ring) continue;
          Vector3i corner = here + Vector3i(x, 12, z);
          while (corner.y > 1 && IsFree(corner - UP)) --corner.y;
          bool isLevel = true;
          for (int dx = 0; dx < width && isLevel; ++dx)
            for (int dz = 0; dz < width && isLevel; ++dz) {
              const Vector3i cell = corner + Vector3i(dx, 0, dz);
              const ItemId ground = BlockAt(cell - UP).ItemId();
              isLevel = std::ranges::count(soil, ground) > 0;
              for (int up = 0; up < 4 && isLevel; ++up) isLevel = IsFree(cell + UP * up);
            }
          for (int dx = -3; dx < width + 3 && isLevel; ++dx)  // and no water comes
            for (int dz = -3; dz < width + 3 && isLevel; ++dz)
              for (int up = -1; up < 3 && isLevel; ++up) isLevel = !IsWet(corner + Vector3i(dx, up, dz));
          if (!isLevel) continue;
          int sky = corner.y;
          while (sky < corner.y + SKY && IsFree({corner.x + width / 2, sky, corner.z + width / 2})) ++sky;
          if (sky < corner.y + SKY || IsDangerous(corner)) continue;
          Level(corner, width, 3);  // grass
          GoTo(corner + Vector3i(width / 2, 0, width / 2));
          return corner;
        }
  }
  throw AssertionFailed("He has found no level ground");
}

void Survivor::GoToVillage() {
  constexpr int FAR = 4000;
  const std::optional<Vector3i> village =
      WorldHelper::StartGenerator(Services().GameData()->WorldData)->FindNearestVillage(Feet(), FAR);
  Assert::IsTrue(village.has_value(), "There is no village");
  Note("goes to the village at " + Text(*village));
  GoToLand(village->x, village->z);
}

void Survivor::GoThrough(Vector3i portal, DimensionType there) {
  while (BlockAt(portal - UP).ItemId() == ItemId::Portal) portal.y -= 1;  // there is room for his head
  Note("goes through the portal at " + Text(portal));
  const auto isThere = [&] { return Services().World()->CurrentDimension() == there; };
  for (int i = 0; i < 3 && !isThere(); ++i) {
    if (StandNear(portal)) Wait(1);
    Body().Teleportation()->TryTeleportTo(portal, true, false);
    for (int wait = 0; wait < 15 && !isThere(); ++wait) Wait(1);
  }
  Assert::IsTrue(isThere(), "The portal leads nowhere");
  Utils::WaitForWorldLoaded({}, 60);
  Wait(3);
}

bool Survivor::IsDangerous(Vector3i place) const {
  constexpr int NEAR = 20 * 20;
  return std::ranges::any_of(FindFoes(),
                             [&](const Entity* foe) { return SquaredDistance(foe->VoxelPosition(), place) < NEAR; });
}

void Survivor::Level(Vector3i corner, int width, int height) {
  Command("/fill " + Text(corner) + " " + Text(corner + Vector3i(width - 1, height - 1, width - 1)) + " air");
}

// --- Blocks

void Survivor::LookAt(Vec3 point) {
  constexpr float EXACT = 0.1f;                 // degrees
  constexpr float FARTHEST = 400, TELLING = 8;  // pixels: in one go, and from which on one sees how far they lead
  const auto look = [&] { return Engine::ToEuler(Body().Camera()->MainCamera()->Pose().Rotation()); };
  for (int i = 0; i < 60; ++i) {
    const Vec3 way = point - Body().Eyes(), now = look();
    const float yaw = std::atan2(way.x, way.z) * Engine::RADIANS_TO_DEGREES;
    const float pitch = -std::atan2(way.y, std::hypot(way.x, way.z)) * Engine::RADIANS_TO_DEGREES;
    const Vec2 error(std::remainder(yaw - now.y, 360.0f), std::remainder(now.x - pitch, 360.0f));
    if (std::abs(error.x) < EXACT && std::abs(error.y) < EXACT) return;
    const Vec2 pixels = glm::clamp(error / _degreesAPixel, Vec2(-FARTHEST), Vec2(FARTHEST));
    _hands.Turn(pixels);
    const float turned = std::remainder(look().y - now.y, 360.0f) / pixels.x;
    if (std::abs(pixels.x) > TELLING && turned > 0.01f) _degreesAPixel = turned;
  }
}

// The quickest of his tools that yields something, or the bare hand. He spares those of iron and diamond.
void Survivor::HoldToolFor(Vector3i block) {
  constexpr float SPARED = 5;  // s
  const Block& kind = BlockAt(block).Block();
  ItemPtr best;
  const auto time = [&](const ItemPtr& item) {
    if (!kind.CanDrop(item.get())) return 1000.0f;
    const ItemProperties* of = item ? &item->ItemProperties : nullptr;
    const ItemMaterial material = item ? GetItemMaterial(*item) : ItemMaterial::None;
    const bool isPrecious = material == ItemMaterial::Iron || material == ItemMaterial::Dimond;
    return (isPrecious ? SPARED : 0) + kind.DiggingTime(nullptr, of ? of->Tool.ToolType : ToolType::None,
                                                        of ? of->Weapon.WeaponType : WeaponType::None, material);
  };
  for (int slot = 0; slot < Body().Backpack()->Size(); ++slot)
    if (const ItemPtr item = Body().Backpack()->GetByIndex(slot);
        item && item->ItemProperties.MaxDurability() > 0 && time(item) < time(best) - 0.01f)
      best = item;
  if (best) Hold(best->ItemId);
}

bool Survivor::IsSeen(Vec3 point) const {
  constexpr float STEP = 0.05f;
  const Vec3 eyes = Body().Eyes(), way = point - eyes;
  const float length = glm::length(way);
  for (float at = 0; at < length - STEP; at += STEP)
    if (!IsFree(RoundToV3i(eyes + way * (at / length)))) return false;
  return true;
}

// The middle of a face that he sees, so that nothing else is hit on the way.
Vec3 Survivor::FaceOf(Vector3i block) const {
  const Vec3 eyes = Body().Eyes();
  for (Vector3i side : {UP, SIDES[0], SIDES[1], SIDES[2], SIDES[3], UP * -1}) {
    const Vec3 face = Middle(block) + Middle(side) * 0.49f;
    if (IsFree(block + side) && glm::dot(eyes - face, Middle(side)) > 0.05f && IsSeen(face + Middle(side) * 0.02f))
      return face;
  }
  return Middle(block);
}

bool Survivor::Dig(Vector3i block) {
  constexpr double PATIENCE = 40;
  const BlockData before = BlockAt(block);
  if (before.ItemId() == ItemId::Air) return true;
  HoldToolFor(block);
  const double end = Engine::Time::Now() + PATIENCE;
  const float health = Body().PlayerStats()->Health();
  const auto isHurt = [&] { return Body().PlayerStats()->Health() < health - 1; };
  while (BlockAt(block).ItemId() == before.ItemId() && Engine::Time::Now() < end && !isHurt()) {
    LookAt(IsFree(block) ? Middle(block) - Vec3(0, 0.25f, 0) : FaceOf(block));  // plants are small
    _hands.SetDigging(true);
    for (int i = 0; i < 1000 && BlockAt(block).ItemId() == before.ItemId() && !isHurt(); ++i) Wait(0.02);
    _hands.SetDigging(false);
    Wait(0.04);
  }
  return BlockAt(block).ItemId() != before.ItemId();
}

void Survivor::PickUp() {
  constexpr int REACH = 8;
  Wait(0.7);  // what has just been dug cannot be taken yet
  for (int i = 0; i < 12; ++i) {
    std::optional<Vector3i> nearest;
    for (const auto& item : Services().DropManager()->Items()) {
      const Vector3i place = RoundToV3i(item->ItemPosition);
      if (SquaredDistance(place, Feet()) < (nearest ? SquaredDistance(*nearest, Feet()) : REACH * REACH))
        nearest = place;
    }
    if (!nearest) return;
    const Vector3i there = *nearest;
    if (!IsFree(there) || !IsFree(there + UP) || !Body().Teleportation()->TryTeleportTo(there, true, false)) return;
    Wait(0.6);
  }
}

void Survivor::Gather(Ids blocks, Ids products, int count, const string& what, int most) {
  Note("gathers " + what);
  const int goal = count;
  for (int i = 0; i < most && HasAny(products) < goal; ++i) {
    if (Services().DayNightTime()->IsNight()) SetTime("day");  // outside it is dangerous
    bool isDug = false;
    LookAfterHimself();
    for (Vector3i block : Find(blocks, 400)) {
      if (!StandBeside(block)) continue;
      Note("digs at " + Text(block));
      isDug = Dig(block);
      if (isDug) break;
      LookAfterHimself();
    }
    if (isDug)
      PickUp();
    else
      Wander();
  }
  LookAfterHimself();
  Assert::IsTrue(HasAny(products) >= goal,
                 "He wanted " + std::to_string(goal) + " " + what + " and has " + std::to_string(HasAny(products)));
}

bool Survivor::TryPut(Vector3i wall, Vector3i side, ItemId item) {
  const Vector3i place = wall + side;
  const BlockData before = BlockAt(place);
  Hold(item);
  for (int i = 0; i < 3 && BlockAt(place) == before; ++i) {
    LookAt(Middle(wall) + Middle(side) * 0.5f);
    _hands.UseOnce();
    Wait(0.3);
  }
  return BlockAt(place) != before;
}

void Survivor::PutAgainst(Vector3i wall, Vector3i side, ItemId item) {
  Assert::IsTrue(TryPut(wall, side, item), "He cannot place " + ToString(item) + " at " + Text(wall + side));
}

void Survivor::PutOn(Vector3i ground, ItemId item) { PutAgainst(ground, UP, item); }

void Survivor::Use(Vector3i block) {
  LookAt(IsFree(block) ? Middle(block) - Vec3(0, 0.3f, 0) : FaceOf(block));  // levers are small
  _hands.UseOnce();
  Wait(0.3);
}

// Where he can put a block from here: against a face that he sees.
std::optional<Vector3i> Survivor::FindWallFor(Vector3i cell) const {
  constexpr float REACH = 4.3f, MARGIN = 0.12f;
  const Vec3 eyes = Body().Eyes();
  std::optional<Vector3i> best;
  float bestAngle = 0.12f;  // cosine; flatter ones are easily missed
  for (Vector3i side : {UP * -1, SIDES[0], SIDES[1], SIDES[2], SIDES[3], UP}) {
    const Vec3 face = Middle(cell) + Middle(side) * 0.48f, way = face - eyes;
    const float length = glm::length(way), angle = glm::dot(way, Middle(side)) / length;
    if (IsFree(cell + side) || length > REACH || angle <= bestAngle) continue;
    bool isSeen = true;
    for (Vec3 off : {Vec3(MARGIN, 0, 0), Vec3(0, MARGIN, 0), Vec3(0, 0, MARGIN)})
      if (glm::dot(off, Middle(side)) == 0) isSeen = isSeen && IsSeen(face + off) && IsSeen(face - off);
    if (!isSeen) continue;
    best = cell + side;
    bestAngle = angle;
  }
  return best;
}

void Survivor::Build(std::vector<Vector3i> cells, const std::vector<Vector3i>& stands, ItemId item) {
  if (Services().DayNightTime()->IsNight()) SetTime("day");
  for (int round = 0; round < 4; ++round)
    for (Vector3i stand : stands) {
      const auto isLeft = [](Vector3i cell) { return IsFree(cell); };
      if (std::ranges::none_of(cells, isLeft)) return;
      if (!IsFree(stand) || !IsFree(stand + UP) || IsFree(stand - UP)) continue;
      LookAfterHimself();
      GoTo(stand);
      for (bool hasBuilt = true; std::exchange(hasBuilt, false);)
        for (Vector3i cell : cells)
          if (IsFree(cell) && cell != Feet() && cell != Feet() + UP)
            if (const std::optional<Vector3i> wall = FindWallFor(cell)) {
              hasBuilt |= TryPut(*wall, cell - *wall, item);
              if (LookAfterHimself()) GoTo(stand);
            }
    }
  for (Vector3i cell : cells) Assert::IsFalse(IsFree(cell), "He could not build at " + Text(cell));
}

// Around a room of 3 x 3, so high that one can sleep in it. The door is in the middle of the eastern wall.
void Survivor::BuildHut(Vector3i middle, ItemId walls) {
  constexpr int HEIGHT = 3;
  std::vector<Vector3i> around, roof;
  for (int y = 0; y <= HEIGHT; ++y)
    for (int x = -2; x <= 2; ++x)
      for (int z = -2; z <= 2; ++z) {
        const bool isCorner = std::abs(x) == 2 && std::abs(z) == 2;
        const bool isInside = std::abs(x) < 2 && std::abs(z) < 2, isDoor = x == 2 && z == 0 && y < 2;
        if (!isCorner && !isInside && !isDoor) around.push_back(middle + Vector3i(x, y, z));
        if (isInside && y == HEIGHT) roof.push_back(middle + Vector3i(x, y, z));
      }
  // From two blocks in the middle he sees over the walls.
  const std::vector<Vector3i> floor = {middle + SIDES[0], middle + SIDES[1], middle + SIDES[2], middle + SIDES[3]};
  GoTo(floor[0]);
  PutOn(middle - UP, walls);
  PutOn(middle, walls);
  Build(around, {middle + UP * 2, floor[0], floor[1], floor[2], floor[3]}, walls);
  Build(roof, floor, walls);
  GoTo(floor[1]);
  Dig(middle + UP);
  Dig(middle);
  PickUp();
  GoTo(floor[1]);
}

void Survivor::FillBucket(ItemId liquid, ItemId filled) {
  Note("fills a bucket");
  const int before = Has(filled);
  for (int i = 0; i < 8 && Has(filled) == before; ++i, Wander())
    for (Vector3i source : Find({liquid}, 300)) {
      if (BlockAt(source).Depth() != 0 || BlockAt(source + UP).ItemId() != ItemId::Air || !StandNear(source)) continue;
      Hold(ItemId::Bucket);
      LookAt(Middle(source));
      _hands.UseOnce();
      Wait(0.3);
      if (Has(filled) > before) return;
    }
  Assert::IsTrue(Has(filled) > before, "He cannot fill his bucket");
}

void Survivor::Pour(Vector3i cell, ItemId filled) {
  const std::optional<Vector3i> wall = FindWallFor(cell);
  Assert::IsTrue(wall.has_value(), "He does not see into the hole at " + Text(cell));
  PutAgainst(*wall, cell - *wall, filled);
}

void Survivor::Till(Vector3i ground, ItemId hoe) {
  Hold(hoe);
  LookAt(Middle(ground) + Middle(UP) * 0.5f);
  _hands.UseOnce();
  Wait(0.3);
  Assert::AreEqual(ItemId::Farmland, BlockAt(ground).ItemId(), "His hoe does not till the ground");
}

void Survivor::Ripen(Vector3i crop) {
  constexpr int RIPE = 7;
  for (int i = 0; i < 6 && BlockAt(crop).DecorId() < RIPE; ++i) {
    Hold(ItemId::Dye, BONE_MEAL);
    LookAt(Middle(crop) - Vec3(0, 0.3f, 0));
    _hands.UseOnce();
    Wait(0.3);
  }
  Assert::AreEqual(RIPE, int(BlockAt(crop).DecorId()), "What he has sown does not ripen");
}

void Survivor::MakeObsidian(int count) {
  for (int i = 0; i < 3 * count && Has(ItemId::Obsidian) < count; ++i) {
    if (Services().DayNightTime()->IsNight()) SetTime("day");
    MakeRoom();
    LookAfterHimself();
    if (Has(ItemId::Water_Bucket) == 0) FillBucket(ItemId::Flowing_Water, ItemId::Water_Bucket);
    if (Has(ItemId::Lava_Bucket) == 0) FillBucket(ItemId::Flowing_Lava, ItemId::Lava_Bucket);
    const Vector3i corner = FindGround(5, {ItemId::Dirt, ItemId::Grass_Block, ItemId::Stone}),
                   hole = corner + Vector3i(2, -1, 2), edge = hole + UP + SIDES[2], stand = corner + Vector3i(2, 0, 1);
    GoTo(stand);
    if (!Dig(hole)) continue;
    Pour(hole, ItemId::Lava_Bucket);
    PutOn(edge - UP, ItemId::Water_Bucket);
    const auto waitFor = [&](const auto& isSo) {
      constexpr int PATIENCE = 12;  // s
      for (int second = 0; second < PATIENCE && !isSo(); ++second) Wait(1);
    };
    waitFor([&] { return BlockAt(hole).ItemId() == ItemId::Obsidian; });
    GoTo(stand);  // the water has pushed him
    Hold(ItemId::Bucket);
    LookAt(Middle(edge));
    _hands.UseOnce();
    waitFor([&] { return !IsWet(hole + UP) && !IsWet(stand); });  // the rest flows away
    for (int tries = 0; tries < 3 && BlockAt(hole).ItemId() == ItemId::Obsidian; ++tries) {
      GoTo(stand);
      if (Dig(hole)) PickUp();
    }
  }
  Assert::IsTrue(Has(ItemId::Obsidian) >= count, "He has too little obsidian");
}

// --- Things

void Survivor::Hold(ItemId item, int decor) {
  Hotbar& slots = *Body().Hotbar();
  const auto holds = [&] {
    const ItemPtr held = slots.SelectedItem();
    return item == ItemId::Air ? !held : held && held->ItemId == item && (decor < 0 || held->DecorId == decor);
  };
  for (int slot = 0; slot < slots.Size() && !holds(); ++slot) {
    const ItemPtr shown = slots.GetItemInSlot(slot);
    if (item == ItemId::Air ? !shown : shown && shown->ItemId == item && (decor < 0 || shown->DecorId == decor))
      SelectSlot(slot);
  }
  if (!holds() && item != ItemId::Air) {  // out of the bag into the last slot
    SelectSlot(slots.Size() - 1);
    WorkOn("InventoryPanel", [&] {
      OpenBackpack();
      ClickItem("InventoryPanel/BackpackPage", item, decor);
    });
    CloseScreens();
  }
  Assert::IsTrue(holds(), "He cannot take " + ToString(item) + " into his hand");
}

// What he will never need would fill his bag.
void Survivor::ThrowAwayJunk() {
  using enum ItemId;
  constexpr ItemId USEFUL[] = {
      Apple,   Bone,  Bread,      Bucket,       Coal,     Cobblestone, Cooked_Chicken, Cooked_Porkchop, Diamond,
      Emerald, Flint, Iron_Ingot, Lava_Bucket,  Obsidian, Raw_Beef,    Raw_Porkchop,   Redstone,        Seeds,
      Steak,   Stick, Torch,      Water_Bucket, Wheat,    Wood,        Wooden_Planks,  Wooden_Pickaxe};
  const auto isJunk = [&](const ItemPtr& item) {
    if (!item || std::ranges::find(USEFUL, item->ItemId) != std::end(USEFUL)) return false;
    const ItemProperties& of = item->ItemProperties;
    return item->ItemId == Bow || (of.Tool.ToolType == ToolType::None && of.Weapon.WeaponType == WeaponType::None);
  };
  bool hasThrown = false;
  for (int slot = 0; slot < Body().Backpack()->Size(); ++slot) {
    const ItemPtr item = Body().Backpack()->GetByIndex(slot);
    if (!isJunk(item)) continue;
    Note("throws away " + ToString(item->ItemId));
    Hold(item->ItemId, item->DecorId);
    for (int i = 0; i < 64 && Has(item->ItemId, item->DecorId) > 0; ++i) _hands.Press(Key::Q);
    hasThrown = true;
  }
  if (hasThrown) Wander();  // or he would pick it up again
}

// Who empties one of several buckets needs a place for it.
void Survivor::MakeRoom() {
  constexpr int FEW = 4;
  int free = 0;
  for (int slot = 0; slot < Body().Backpack()->Size(); ++slot) free += !Body().Backpack()->GetByIndex(slot);
  if (free < FEW) ThrowAwayJunk();
}

void Survivor::SelectSlot(int slot) {
  if (!_hands.UsesFingers()) return _hands.Press(Key(int(Key::Digit1) + slot));
  const Engine::ObjectRef cell = Utils::GetObjectByIndexInParent(Paths::HOTBAR_SLOTS, slot);
  _hands.Click(Engine::RectNode::Of(*cell).PixelRect().Center());
}

// The nearest of his, or a new one. Whoever has a pickaxe works in the rock, where nobody comes.
Vector3i Survivor::GoToStation(Ids blocks, ItemId item) {
  constexpr int FAR = 60;  // blocks
  const bool canDig = HasAny({ItemId::Wooden_Pickaxe, ItemId::Stone_Pickaxe, ItemId::Iron_Pickaxe}) > 0;
  for (Vector3i known : Find(blocks, 10))
    if (SquaredDistance(known, Feet()) < FAR * FAR && (!canDig || !IsFree(known + UP)) && StandBeside(known))
      return known;
  constexpr int PLANKS = 4, STONES = 8;  // of a table, of a furnace
  if (Has(item) == 0 && Has(ItemId::Wooden_Planks) < PLANKS && Has(ItemId::Wood) > 0)
    Craft(ItemId::Wooden_Planks, PLANKS);
  if (Has(item) == 0 && item == ItemId::Furnace)
    Gather({ItemId::Stone, ItemId::Cobblestone}, {ItemId::Cobblestone}, STONES, "stones");
  if (Has(item) == 0) Craft(item, 1, item != ItemId::Crafting_Table);
  const auto put = [&](Vector3i place) -> std::optional<Vector3i> {
    if (TryPut(place - UP, UP, item)) return place;
    constexpr int NEAR = 6;
    const std::vector<Vector3i> there = Find(blocks, 1);  // somebody was in the way, and it stands beside
    if (Has(item) > 0 || there.empty() || SquaredDistance(there.front(), place) > NEAR * NEAR) return {};
    return there.front();
  };
  int failures = 0;
  if (canDig)
    for (Vector3i rock : Find({ItemId::Stone}, 400)) {
      bool isDeep = true;
      for (int x = -2; x <= 2 && isDeep; ++x)
        for (int y = -1; y <= 3 && isDeep; ++y)
          for (int z = -2; z <= 2 && isDeep; ++z) isDeep = !IsFree(rock + Vector3i(x, y, z));
      if (!isDeep || !StandBeside(rock)) continue;
      if (Dig(rock))
        if (const std::optional<Vector3i> place = put(rock)) return *place;
      if (++failures == 4) break;  // it is no good rock
    }
  constexpr int TRIES = 5;
  for (int i = 0; i < TRIES && Has(item) > 0; ++i, Wander()) {
    const Vector3i corner = FindGround(3);
    GoTo(corner + Vector3i(0, 0, 1));
    if (const std::optional<Vector3i> place = put(corner + Vector3i(2, 0, 1))) return *place;
  }
  throw AssertionFailed("He finds no place for his " + ToString(item));
}

// Whoever is struck sees the world again, and begins anew when he is alone.
void Survivor::WorkOn(std::string_view screen, const std::function<void()>& work) {
  constexpr int TRIES = 6;
  for (int i = 0;; ++i) try {
      return work();
    } catch (const std::exception& failure) {  // what he was about to press may be gone
      if (i == TRIES || Utils::IsActive(screen) || Body().PlayerStats()->IsDead()) throw;
      Note(string("is disturbed: ") + failure.what());
      LookAfterHimself(FAR);
    }
}

void Survivor::Craft(ItemId product, int count, bool atTable, int decor) {
  constexpr int MOST = 80;
  if (count <= 0) return;
  LookAfterHimself(FAR);
  const int goal = Has(product, decor) + count;
  Note("makes " + std::to_string(count) + " " + ToString(product));
  WorkOn("InventoryPanel", [&] {
    if (atTable) {
      Use(GoToStation({ItemId::Crafting_Table}, ItemId::Crafting_Table));
    } else {
      OpenBackpack();
      ClickPart("InventoryPanel/Tabs/Craft");
    }
    WaitForScreen(PanelType::InventoryPanel);
    for (int i = 0; i < MOST && Has(product, decor) < goal; ++i) {
      ClickItem("InventoryPanel/CraftPage/Items", product, decor);
      ClickPart("InventoryPanel/CraftPage/Craft");
      Wait(1);
    }
  });
  CloseScreens();
  Assert::IsTrue(Has(product, decor) >= goal,
                 "He could not make " + std::to_string(count) + " " + ToString(product) + "\n" + Belongings());
}

void Survivor::Smelt(ItemId source, ItemId fuel, ItemId product, int count) {
  LookAfterHimself(FAR);
  const int goal = Has(product) + count, otherSource = Has(source) - count, otherFuel = Has(fuel) - count / 4 - 1;
  WorkOn("FurnacePanel", [&] {
    Use(GoToStation({ItemId::Furnace, ItemId::Burning_Furnace}, ItemId::Furnace));
    WaitForScreen(PanelType::FurnacePanel);
    while (Has(source) > otherSource) ClickItem("FurnacePanel/BackpackItems", source);
    ClickPart("FurnacePanel/Fuel");
    while (Has(fuel) > otherFuel && Has(fuel) > 0) ClickItem("FurnacePanel/BackpackItems", fuel);
    ClickPart("FurnacePanel/Result");  // from now on a press takes out what there is
    for (int i = 0; i < 3 * count && Has(product) < goal; ++i) {
      Wait(8);
      WaitForScreen(PanelType::FurnacePanel);
      ClickPart("FurnacePanel/Result");
    }
    Wait(0.2);
  });
  Assert::IsTrue(Has(product) >= goal,
                 "The furnace has not made " + std::to_string(count) + " " + ToString(product) + "\n" + Belongings());
  CloseScreens();
}

void Survivor::Eat() {
  constexpr ItemId FOOD[] = {ItemId::Cooked_Porkchop, ItemId::Steak, ItemId::Cooked_Chicken, ItemId::Cooked_Rabbit,
                             ItemId::Bread,           ItemId::Apple, ItemId::Raw_Beef,       ItemId::Raw_Porkchop};
  for (ItemId food : FOOD)
    while (Has(food) > 0 && Body().PlayerStats()->Hunger() < 18) {
      Hold(food);
      const int before = Has(food);
      LookAt(Body().Eyes() + Vec3(0, 3, 1));  // nothing is in reach
      _hands.SetUsing(true);
      for (int i = 0; i < 150 && Has(food) == before; ++i) Wait(0.02);
      _hands.SetUsing(false);
      Assert::IsTrue(Has(food) < before, "He cannot eat " + ToString(food));
    }
}

void Survivor::PutOnArmour(ItemId item) {
  WorkOn("InventoryPanel", [&] {
    OpenBackpack();
    ClickPart("InventoryPanel/Tabs/Armor");
    Wait(0.2);
    ClickItem("InventoryPanel/ArmorPage/Items", item);
  });
  CloseScreens();
  const auto& worn = Body().PlayerMob()->Armor()->ArmorItems();
  Assert::IsTrue(std::ranges::any_of(worn, [&](const ItemPtr& piece) { return piece && piece->ItemId == item; }),
                 "He does not wear his " + ToString(item));
}

void Survivor::Sleep() {
  const std::vector<Vector3i> beds = Find({ItemId::Bed}, 1);
  Assert::IsFalse(beds.empty(), "He has no bed");
  constexpr int TRIES = 15, NEAR = 11 * 11;
  const Vector3i beside = Feet();
  for (int i = 0; i < TRIES && Services().DayNightTime()->IsNight(); ++i) {
    if (i % 3 == 0) SetTime("night");
    Use(beds.front());
    Wait(6);
    if (!Services().DayNightTime()->IsNight()) break;
    // Nobody sleeps while foes are about.
    for (const EntityRef<Entity> foe : FindFoes()) {
      if (!foe || SquaredDistance(foe.Get()->VoxelPosition(), beds.front()) > NEAR) continue;
      Note("is kept awake by " + ToString(foe.Get()->Id()) + " at " + Text(foe.Get()->VoxelPosition()));
      Kill(*foe.Get());
      break;
    }
    GoTo(beside);
  }
  CloseScreens();
  Assert::IsFalse(Services().DayNightTime()->IsNight(), "He cannot sleep");
}

void Survivor::FallToDeath() {
  constexpr int HIGH = 60;
  Note("falls");
  Body().Teleportation()->TeleportTo(Feet() + UP * HIGH, true);
  Utils::WaitForConditionTrue(
      {}, [&] { return Body().PlayerStats()->IsDead(); }, 20);
  WaitForScreen(PanelType::DeathPanel);
  Wait(1);
  ClickPart("DeathPanel/Ok");
  Utils::WaitForConditionTrue(
      {}, [&] { return !Body().PlayerStats()->IsDead(); }, 20);
  Wait(3);
}

void Survivor::GetHungry() {
  constexpr int JUMPS = 600;
  for (int i = 0; i < JUMPS && Body().PlayerStats()->Hunger() > 15; ++i) {
    _hands.Press(Key::Space, 0.1);
    Wait(0.5);
  }
}

// Nobody fights those.
bool Survivor::Flee() {
  constexpr int NEAR = 14 * 14, FUSE = 9 * 9;
  const auto isNear = [&](std::initializer_list<EntityId> kinds, int squared) {
    const std::vector<Entity*> all = FindCreatures(kinds);
    return !all.empty() && SquaredDistance(all.front()->VoxelPosition(), Feet()) < squared;
  };
  if (!isNear(TOO_STRONG, NEAR) && !isNear({EntityId::Creeper}, FUSE)) return false;
  Note("runs away");
  Wander();
  return true;
}

// Whoever is badly hurt goes far away until he is well. That needs food.
void Survivor::Rest(float bad) {
  constexpr float WELL = 17;
  constexpr int NEAR = 8 * 8;
  if (_isCaring || Body().PlayerStats()->Health() > bad) return;
  Note("needs a rest");
  Wander();
  FindFood();
  for (int i = 0; i < 90 && Body().PlayerStats()->Health() < WELL; ++i) {
    const std::vector<Entity*> foes = FindFoes();
    if (!foes.empty() && SquaredDistance(foes.front()->VoxelPosition(), Feet()) < NEAR) Wander();
    Wait(2);
  }
}

void Survivor::FindFood() {
  constexpr int ENOUGH = 18, PIECES = 6;  // below that nothing heals
  Eat();
  if (_isCaring || Body().PlayerStats()->Hunger() >= ENOUGH) return;
  _isCaring = true;
  try {
    Hunt({EntityId::Pig, EntityId::Cow}, {ItemId::Raw_Porkchop, ItemId::Raw_Beef}, PIECES, "food");
  } catch (const AssertionFailed& failure) {
    if (Body().PlayerStats()->IsDead()) throw;
    Note(failure.what());  // and goes on hungry
  }
  _isCaring = false;
  Eat();
}

bool Survivor::LookAfterHimself(int reach) {
  const Vector3i before = Feet();
  Flee();
  Rest();
  for (int i = 0; i < 5; ++i) {
    const std::vector<Entity*> foes = FindFoes();
    if (foes.empty() || SquaredDistance(foes.front()->VoxelPosition(), Feet()) > reach * reach) break;
    Note("is attacked by " + ToString(foes.front()->Id()));
    Kill(*foes.front());
  }
  if (Body().PlayerStats()->Hunger() < 12) FindFood();
  return Feet() != before;
}

void Survivor::HoldWeapon() {
  for (ItemId sword : {ItemId::Diamond_Sword, ItemId::Iron_Sword, ItemId::Stone_Sword, ItemId::Wooden_Sword})
    if (Has(sword) > 0) return Hold(sword);
}

// --- Creatures

std::vector<Entity*> Survivor::FindCreatures(std::initializer_list<EntityId> kinds) const {
  return FindCreatures([&](EntityId kind) { return std::ranges::count(kinds, kind) > 0; });
}
// An enderman does nothing to those who leave it alone.
std::vector<Entity*> Survivor::FindFoes() const {
  return FindCreatures(
      [](EntityId kind) { return kind != EntityId::Enderman && SpawnManagerExtentions::IsHostileMob(kind); });
}

std::vector<Entity*> Survivor::FindCreatures(const std::function<bool(EntityId)>& isWanted) const {
  std::vector<Entity*> found;
  for (Entity* entity : Services().EntityLifeCycleSystem()->GetEntities())
    if (isWanted(entity->Id())) found.push_back(entity);
  std::ranges::sort(found, {}, [&](const Entity* entity) { return SquaredDistance(entity->VoxelPosition(), Feet()); });
  return found;
}

Entity* Survivor::SeekCreature(std::initializer_list<EntityId> kinds, const string& what, bool isOnGround) {
  constexpr int WAYS = 40;
  constexpr int SAFE = 14 * 14, ALONE = 5 * 5, LOOKS = 4;
  const bool isNight = Services().DayNightTime()->IsNight();
  bool isImpatient = false;  // then company does not matter
  const auto isSafe = [&](const Entity* creature) {
    const auto isWith = [&](const Entity* foe) {
      return foe != creature && SquaredDistance(foe->VoxelPosition(), creature->VoxelPosition()) < ALONE;
    };
    const ItemId floor = BlockAt(creature->VoxelPosition() - UP).ItemId();
    return (isImpatient || std::ranges::none_of(FindFoes(), isWith)) &&
           (!isOnGround || isImpatient || std::ranges::count(GROUND, floor) > 0) &&
           std::ranges::none_of(FindCreatures(TOO_STRONG), [&](const Entity* strong) {
             return SquaredDistance(strong->VoxelPosition(), creature->VoxelPosition()) < SAFE;
           });
  };
  // Those of the night come little by little.
  for (int i = 0; i < WAYS; ++i, Wander())
    for (int look = 0; look < (isNight ? LOOKS : 2); ++look) {
      isImpatient = i > WAYS / 4;
      for (int second = 0; look > 0 && second < 4; ++second) {
        Wait(1);
        LookAfterHimself();
      }
      for (Entity* creature : FindCreatures(kinds))
        if (isSafe(creature)) return creature;
    }
  throw AssertionFailed("He has no luck: he has met no " + what);
}

bool Survivor::IsNear(const Entity& creature) const { return SquaredDistance(creature.VoxelPosition(), Feet()) <= 6; }

void Survivor::Kill(Entity& creature) {
  constexpr int BLOWS = 150;
  constexpr int AT_HIM = 4 * 4;
  const EntityRef<Entity> prey(&creature);
  for (int i = 0; i < BLOWS && prey && !Flee(); ++i) {
    Rest();
    // Whoever attacks him comes first.
    const std::vector<Entity*> foes = FindFoes();
    const bool isAttacked = !foes.empty() && SquaredDistance(foes.front()->VoxelPosition(), Feet()) < AT_HIM;
    auto* body = dynamic_cast<DamageableEntity*>(isAttacked ? foes.front() : prey.Get());
    if (!body || body->IsDead()) {
      if (body != prey.Get()) continue;
      break;
    }
    const EntityRef<Entity> target(body);
    HoldWeapon();  // he may have eaten
    if (!target) continue;
    const bool isFoe = SpawnManagerExtentions::IsHostileMob(body->Id());
    if (!IsNear(*body)) GoBeside(*body);
    const Engine::Bounds box = body->RealBoundBox();
    LookAt((box.Min + box.Max) * 0.5f);
    _hands.SetDigging(true);
    Wait(0.04);
    _hands.SetDigging(false);
    if (isFoe && target) StepBack(*target.Get());
    Wait(0.4);
  }
  Wait(1.5);
}

void Survivor::GoBeside(const Entity& creature) {
  const Vector3i there = creature.VoxelPosition();
  for (Vector3i side : SIDES)
    if (IsFree(there + side) && IsFree(there + side + UP) && !IsFree(there + side - UP) &&
        Body().Teleportation()->TryTeleportTo(there + side, true, false))
      break;
  Wait(0.1);
}

// So far that it does not strike, and forgets to explode.
void Survivor::StepBack(const Entity& creature, int blocks, int firstSide) {
  for (bool isGround : {true, false})  // or on a roof
    for (size_t i = 0; i < std::size(SIDES); ++i) {
      const Vector3i side = SIDES[(size_t(firstSide) + i) % std::size(SIDES)];
      if (StepTo(creature.VoxelPosition() + side * blocks, isGround)) return;
    }
}

// The highest place over or under that one.
bool Survivor::StepTo(Vector3i place, bool isGround) {
  constexpr int HILL = 8;
  for (int up = HILL; up >= -HILL; --up) {
    const Vector3i feet = place + UP * up, floor = feet - UP;
    const bool carries = isGround ? std::ranges::count(GROUND, BlockAt(floor).ItemId()) > 0 : !IsFree(floor);
    if (carries && IsFree(feet) && IsFree(feet + UP) && !IsWet(feet) && !IsWet(floor) &&
        Body().Teleportation()->TryTeleportTo(feet, true, false))
      return true;
  }
  return false;
}

// It moves: he presses when he is offered something.
void Survivor::UseOn(Entity& creature) {
  constexpr int LOOKS = 8;
  const EntityRef<Entity> friendly(&creature);
  for (int i = 0; i < LOOKS && friendly; ++i) {
    if (!IsNear(*friendly.Get())) GoBeside(*friendly.Get());
    if (!friendly) return;
    const Engine::Bounds box = friendly.Get()->RealBoundBox();
    LookAt((box.Min + box.Max) * 0.5f);
    Wait(0.1);
    if (Utils::IsActive(Paths::ACTION)) break;
  }
  _hands.Press(Key::F);
  Wait(0.5);
}

// Those of the night do not bear the sun. He waits where they do not reach him.
void Survivor::LetBurn(Entity& creature) {
  constexpr int AWAY = 22, CLOSE = 14 * 14;
  const EntityRef<Entity> prey(&creature);
  Vector3i last = creature.VoxelPosition();
  SetTime("day");
  for (int i = 0; i < 120 && prey; ++i) {
    last = prey.Get()->VoxelPosition();
    if (SquaredDistance(last, Feet()) < CLOSE) StepBack(*prey.Get(), AWAY);
    if (SquaredDistance(last, Feet()) < CLOSE) break;  // there is no place from which he could watch it
    Wait(0.5);
    LookAfterHimself();
  }
  if (prey) return Kill(*prey.Get());  // or it stands in the shade
  Body().Teleportation()->TryTeleportTo(last, true, false);
  Wait(0.3);
}

void Survivor::Hunt(std::initializer_list<EntityId> kinds, Ids products, int count, const string& what, bool atNight) {
  constexpr int MOST = 40;
  constexpr float READY = 15;  // of his health; the night is dangerous
  Note("hunts " + what);
  for (int i = 0; i < MOST && HasAny(products) < count; ++i) {
    if (atNight && Body().PlayerStats()->Health() < READY) {
      if (Services().DayNightTime()->IsNight()) SetTime("day");
      Rest(READY);
    }
    if (Services().DayNightTime()->IsNight() != atNight) SetTime(atNight ? "night" : "day");
    LookAfterHimself();
    Entity& prey = *SeekCreature(kinds, what);
    atNight ? LetBurn(prey) : Kill(prey);
    PickUp();
  }
  Assert::IsTrue(HasAny(products) >= count, "The hunt for " + what + " gave too little");
}

void Survivor::Breed(std::initializer_list<std::pair<EntityId, ItemId>> kinds) {
  constexpr int WAYS = 24, LOOKS = 8, NEAR = 12 * 12;  // they come little by little
  const auto isReady = [](const Entity* creature) {
    const auto* living = dynamic_cast<const LivingCreature*>(creature);
    return living && living->IsAdult() && !living->IsInLove();
  };
  Note("breeds animals");
  for (int i = 0; i < WAYS * LOOKS; ++i) {
    if (i > 0 && i % LOOKS == 0) Wander();
    Wait(2);
    LookAfterHimself();
    for (auto [kind, food] : kinds) {
      const std::vector<Entity*> all = FindCreatures({kind});
      const auto children = [&, kind = kind] {
        return std::ranges::count_if(FindCreatures({kind}), [](const Entity* creature) {
          const auto* living = dynamic_cast<const LivingCreature*>(creature);
          return living && !living->IsAdult();
        });
      };
      for (size_t first = 0; first < all.size() && Has(food) >= 2; ++first) {
        const auto mate = std::ranges::find_if(all.begin() + std::ptrdiff_t(first) + 1, all.end(), [&](Entity* other) {
          return isReady(all[first]) && isReady(other) &&
                 SquaredDistance(other->VoxelPosition(), all[first]->VoxelPosition()) < NEAR;
        });
        if (mate == all.end()) continue;
        const auto before = children();
        for (const EntityRef<Entity>& one : {EntityRef<Entity>(all[first]), EntityRef<Entity>(*mate)}) {
          if (!one || Has(food) == 0) continue;
          Hold(food);
          UseOn(*one.Get());
        }
        for (int wait = 0; wait < 30 && children() == before; ++wait) Wait(1);
        if (children() > before) return;
        break;  // they have gone elsewhere
      }
    }
  }
  throw AssertionFailed("They have no young");
}

Entity& Survivor::Tame(EntityId kind, ItemId food) {
  constexpr int GIFTS = 30;
  Note("tames " + ToString(kind));
  EntityRef<Entity> friendly;
  const auto isTame = [&] {
    const auto* living = dynamic_cast<const LivingCreature*>(friendly.Get());
    return living && living->HasOwner();
  };
  for (int i = 0; i < GIFTS && Has(food) > 0; ++i) {
    if (!friendly) friendly = SeekCreature({kind}, ToString(kind), true);  // from a roof it can hardly follow
    Hold(food);
    UseOn(*friendly.Get());
    if (isTame()) return *friendly.Get();
  }
  throw AssertionFailed("He has no luck: no " + ToString(kind) + " likes him");
}

void Survivor::TellToSit(Entity& pet, bool sits) {
  const EntityRef<Entity> friendly(&pet);
  for (int i = 0; i < 4 && friendly && IsSitting(*friendly.Get()) != sits; ++i) UseOn(*friendly.Get());
  Assert::IsTrue(friendly && IsSitting(*friendly.Get()) == sits, "His friend does not listen to him");
}

std::vector<Entity*> Survivor::Pets() const {
  constexpr int NEAR = 16 * 16;
  std::vector<Entity*> pets;
  for (Entity* entity : Services().EntityLifeCycleSystem()->GetEntities())
    if (const auto* living = dynamic_cast<const LivingCreature*>(entity);
        living && living->HasOwner() && SquaredDistance(entity->VoxelPosition(), Feet()) < NEAR)
      pets.push_back(entity);
  return pets;
}

void Survivor::Trade(ItemId price, ItemId goods) {
  constexpr int VILLAGES = 8;
  for (int i = 0; i < VILLAGES; ++i) {
    if (i > 0) Wander();
    GoToVillage();
    Wait(3);  // until people are there
    for (Entity* entity : FindCreatures({EntityId::Farmer, EntityId::Fisherman, EntityId::Shepherd, EntityId::Armorer,
                                         EntityId::WeaponSmith, EntityId::ToolSmith, EntityId::Butcher})) {
      const auto* living = dynamic_cast<const LivingCreature*>(entity);
      const auto* trader = living ? dynamic_cast<const Trader*>(living->Controller()) : nullptr;
      if (!trader) continue;
      int row = 0;
      for (const Bargain* bargain : trader->GetBargains()) {
        const ItemPtr obtained = bargain->GeneratedObtain();
        if (bargain->IsContributeItem(*ItemSet::GetItemClone(price, 0)) && obtained->ItemId == goods) {
          Note("trades with a " + ToString(entity->Id()));
          UseOn(*entity);
          const Panel* screen = UIManager::Instance().ActivePanel();
          if (!screen || screen->Type() != PanelType::TradePanel) break;  // he has walked on
          Wait(0.3);
          const Engine::ObjectRef offer = Utils::GetObjectByIndexInParent("TradePanel/List/Content", row);
          _hands.Click(Engine::RectNode::Of(*offer).PixelRect().Center());
          const int before = Has(goods);  // a task has paid some
          ClickPart("TradePanel/Trade");
          Wait(0.3);
          const bool hasTraded = Has(goods) > before;
          CloseScreens();
          if (hasTraded) return;
          break;
        }
        ++row;
      }
    }
  }
  throw AssertionFailed("Nobody gives him " + ToString(goods) + " for " + ToString(price));
}

// --- Screens

void Survivor::WaitForScreen(PanelType screen) {
  const auto isOpen = [&] {
    const Panel* active = UIManager::Instance().ActivePanel();
    if (active && active->Type() == PanelType::QuestCompletedPanel && screen != PanelType::QuestCompletedPanel)
      ClickPart(Paths::QUEST_COLLECT);
    return active && active->Type() == screen;
  };
  Utils::WaitForConditionTrue({}, isOpen, 8);
  Wait(0.3);
}

void Survivor::GoToPlayScreen() {
  constexpr double PATIENCE = 60;
  for (const double end = Engine::Time::Now() + PATIENCE; Engine::Time::Now() < end; Wait(0.5)) {
    const IServiceLocator* game = IServiceLocator::Instance;
    const Panel* screen = game && game->MenuInjected() ? UIManager::Instance().ActivePanel() : nullptr;
    if (!screen) continue;
    if (screen->Type() == PanelType::SingleplayerModePanel) return;
    if (screen->Type() == PanelType::ComicsPanel)
      ClickPart(Paths::COMICS_SKIP);
    else if (screen->Type() == PanelType::GameModePanel)
      ClickPart(Paths::SINGLEPLAYER);
    else
      GoBack();
  }
  throw AssertionFailed("The menu does not come");
}

void Survivor::Leave() {
  CloseScreens();
  _hands.UsesFingers() ? ClickPart(Paths::HUD_MENU) : _hands.Press(Key::Escape);
  WaitForScreen(PanelType::GameMenuPanel);
  ClickPart(Paths::GAME_MENU_QUIT);
  Utils::WaitForConditionTrue(
      {}, [] { return IServiceLocator::Instance->MenuInjected(); }, 60);
}

void Survivor::OpenBackpack() {
  _hands.UsesFingers() ? ClickPart("HotbarPanel/Backpack") : _hands.Press(Key::E);
  WaitForScreen(PanelType::InventoryPanel);
}

void Survivor::GoBack() {
  const Panel* screen = UIManager::Instance().ActivePanel();
  const string button = screen ? ToString(screen->Type()) + "/Back" : string();
  _hands.UsesFingers() && Utils::IsActive(button) ? ClickPart(button) : _hands.Press(Key::Escape);
}

void Survivor::CloseScreens() {
  for (int i = 0; i < 12; ++i) {
    const Panel* active = UIManager::Instance().ActivePanel();
    if (active && active->Type() == PanelType::PlayerHUDPanel) return;
    if (Utils::IsActive(Paths::QUEST_COLLECT))
      ClickPart(Paths::QUEST_COLLECT);
    else
      GoBack();
    Wait(0.4);
  }
  throw AssertionFailed("A screen does not close");
}

void Survivor::ClickPart(std::string_view path, float share) {
  const Engine::ObjectRef part = Utils::Find(path);
  Assert::IsTrue(bool(part), "There is no " + string(path) + " to click");
  const Engine::Rect box = Engine::RectNode::Of(*part).PixelRect();
  _hands.Click({box.X + box.Width * share, box.Center().y});
}

void Survivor::Fill(std::string_view field, const string& text) {
  ClickPart(field);
  _hands.Press(Key::End);
  for (int i = 0; i < 40; ++i) _hands.Press(Key::Backspace, 0);
  _hands.Type(text);
}

Engine::ObjectRef Survivor::FindCell(std::string_view list, ItemId item, int decor) const {
  const Engine::ObjectRef root = Utils::Find(list);
  Assert::IsTrue(bool(root), "There is no " + string(list));
  for (const auto& cell : root->FindAll<BaseItemViewer>(false)) {
    if (!cell->Item() || cell->Item()->ItemId != item || (decor >= 0 && cell->Item()->DecorId != decor)) continue;
    const Engine::Rect box = Engine::RectNode::Of(cell->Object()).PixelRect();
    const Engine::Ref<Engine::Control> top = Engine::Ui::ControlAt(box.Center());
    if (top && top->Object().IsInside(cell->Object())) return Engine::ObjectRef(&cell->Object());
  }
  return {};
}

void Survivor::ClickItem(std::string_view list, ItemId item, int decor) {
  const Engine::Rect box = Engine::RectNode::Of(*Utils::Find(list)).PixelRect();
  const Vec2 middle = box.Center();
  Engine::ObjectRef cell = FindCell(list, item, decor);
  for (int i = 0; i < 20 && !cell; ++i) {
    _hands.Scroll(middle, i < 5 ? 2 : -1);  // first to the top
    cell = FindCell(list, item, decor);
  }
  Assert::IsTrue(bool(cell), "There is no " + ToString(item) + " in " + string(list));
  const Engine::Rect place = Engine::RectNode::Of(*cell).PixelRect();
  _hands.Click(place.Center());
}

}  // namespace Qel::Quarvo::PlayTests
