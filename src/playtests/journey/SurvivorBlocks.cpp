/*
 * Lets the player work on blocks with his hands: dig, gather, place, build, till, use buckets and
 * make obsidian. Most actions take the same path: choose a point that he can see, turn to it with
 * LookAt, click through _hands, wait a little and read the world again, for only a changed block
 * or a larger stock counts as success. Blows and animals can disturb him at any wait, so longer
 * work remembers where he stood and goes back there. Methods that return false leave it to the
 * caller to try elsewhere; the others throw through Assert.
 */
#include "playtests/journey/Survivor.h"

#include <algorithm>
#include <cmath>

#include "blocks/Block.h"
#include "engine/base/Maths.h"
#include "engine/frame/Time.h"
#include "engine/gfx/Camera.h"
#include "entities/Entity.h"
#include "entities/drops/DropableItem.h"
#include "entities/lifecycle/EntityIds.h"
#include "helpers/values/VectorExtension.h"
#include "input/camera/CameraController.h"
#include "player/ClientPlayerController.h"
#include "player/stats/IPlayerStats.h"
#include "playtests/framework/Assert.h"
#include "playtests/framework/PlayTestUtils.h"
#include "playtests/journey/Places.h"
#include "playtests/suites/WorldSteps.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IDropManager.h"

namespace Qel::Quarvo::PlayTests {

using Engine::Vec2;
using Engine::Vec3;
using std::string;
using Utils = PlayTestUtils;

// Turns in a closed loop: measures the error, moves the mouse, looks again. After 60 rounds it
// returns without a word, so callers judge by what their click has done.
void Survivor::LookAt(Vec3 point) {
  constexpr float EXACT = 0.1f;                 // degrees
  constexpr float FARTHEST = 400, TELLING = 8;  // pixels of one turn; more than TELLING measure the degrees a pixel
  const auto look = [&] { return Engine::ToEuler(Body().Camera()->MainCamera()->Pose().Rotation()); };
  CloseScreens();  // a finished task may have shown itself
  for (int i = 0; i < 60; ++i) {
    const Vec3 way = point - Body().Eyes(), now = look();
    const float yaw = std::atan2(way.x, way.z) * Engine::RADIANS_TO_DEGREES;
    const float pitch = -std::atan2(way.y, std::hypot(way.x, way.z)) * Engine::RADIANS_TO_DEGREES;
    // The remainder takes the shorter way round: from -179 to 179 degrees it turns by -2, not by
    // 358. Pitch grows downwards, hence the reversed order for y.
    const Vec2 error(std::remainder(yaw - now.y, 360.0f), std::remainder(now.x - pitch, 360.0f));
    if (std::abs(error.x) < EXACT && std::abs(error.y) < EXACT) return;
    // At 0.125 degrees a pixel an error of 90 degrees would need 720 pixels; it is cut to 400, and
    // the next round does the rest.
    const Vec2 pixels = glm::clamp(error / _degreesAPixel, Vec2(-FARTHEST), Vec2(FARTHEST));
    _hands.Turn(pixels);
    const float turned = std::remainder(look().y - now.y, 360.0f) / pixels.x;
    // Short turns measure too roughly. A rate of zero or below must not get in, since the next
    // round divides by it.
    if (std::abs(pixels.x) > TELLING && turned > 0.01f) _degreesAPixel = turned;
  }
}

// Takes the quickest of his tools that yields something, or the bare hand. He spares those of iron and diamond.
void Survivor::HoldToolFor(Vector3i block) {
  // A handicap on precious tools: iron that needs 1 s counts as 6 s, so a stone tool that needs 4
  // s is taken instead.
  constexpr float SPARED = 5;  // s
  const BlockData there = BlockAt(block);
  const Block& kind = there.Block();
  ItemPtr best;
  // A null item is the bare hand, with which the comparison begins. What yields nothing gets 1000
  // s and so loses to whatever yields something.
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

// Walks along the line of sight in steps of 0.05 blocks, and each cell on it must be free. It
// stops one step short, so that the point itself may lie on a solid face.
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
    // The face point lies 0.49 from the middle, just inside the block; 0.02 more brings the tested
    // point out into the free cell. The dot product drops faces that he sees from behind or edge
    // on.
    if (IsFree(block + side) && glm::dot(eyes - face, Middle(side)) > 0.05f && IsSeen(face + Middle(side) * 0.02f))
      return face;
  }
  // No face is in view, so he aims at the middle and may hit what stands before it.
  return Middle(block);
}

// Success means that another kind of block, or air, is there now. He gives up after 40 s, or when
// he has lost more than one point of health, so that the caller can look after him.
bool Survivor::Dig(Vector3i block) {
  constexpr double PATIENCE = 40;
  const BlockData before = BlockAt(block);
  if (before.ItemId() == ItemId::Air) return true;
  HoldToolFor(block);
  const double end = Engine::Time::Now() + PATIENCE;
  const float health = Body().PlayerStats()->Health();
  const auto isHurt = [&] { return Body().PlayerStats()->Health() < health - 1; };
  while (BlockAt(block).ItemId() == before.ItemId() && Engine::Time::Now() < end && !isHurt()) {
    const Vec3 point = IsFree(block) ? Middle(block) - Vec3(0, 0.25f, 0) : FaceOf(block);  // plants are small
    WaitForView(point);                                                                    // he hits no animal
    LookAt(point);
    _hands.SetDigging(true);
    // One aim lasts 20 s at most (1000 times 0.02); then he lets go and aims anew, in case he has
    // been pushed aside.
    for (int i = 0; i < 1000 && BlockAt(block).ItemId() == before.ItemId() && !isHurt(); ++i) Wait(0.02);
    _hands.SetDigging(false);
    Wait(0.04);
  }
  return BlockAt(block).ItemId() != before.ItemId();
}

void Survivor::PickUp() {
  constexpr int REACH = 8;
  Wait(0.7);  // new items cannot be taken at once
  for (int i = 0; i < 12; ++i) {
    std::vector<Vector3i> places;
    // The list is read anew in each round, because items vanish as he takes them. Only those less
    // than 8 blocks away count.
    for (const auto& item : Services().DropManager()->Items())
      if (const Vector3i place = RoundToV3i(item->ItemPosition); SquaredDistance(place, Feet()) < REACH * REACH)
        places.push_back(place);
    std::ranges::sort(places, {}, [&](Vector3i place) { return SquaredDistance(place, Feet()); });
    const auto goTo = [&](Vector3i there) {
      return IsFree(there) && IsFree(there + UP) && Body().Teleportation()->TryTeleportTo(there, true, false);
    };
    // The test itself moves him: none_of stops at the first place, the nearest, to which the
    // teleport succeeds. When none can be reached, he is done.
    if (std::ranges::none_of(places, goTo)) return;
    Wait(0.6);
  }
}

// The count is what he shall have in the end, not what he adds: with 7 of 10 in his bag he gathers
// 3 more. He digs one block a round and then searches again from where he stands.
void Survivor::Gather(Ids blocks, Ids products, int count, const string& what, int most) {
  Note("gathers " + what);
  const int goal = count;
  for (int i = 0; i < most && HasAny(products) < goal; ++i) {
    WaitForDay();  // outside it is dangerous
    bool isDug = false;
    LookAfterHimself();
    ReplacePickaxe(blocks);
    for (Vector3i block : Find(blocks, 400)) {
      if (!StandBeside(block)) continue;
      Note("digs at " + Text(block));
      isDug = Dig(block);
      if (isDug) break;
      // A failed dig may mean that something has hurt him, so he sees to that before he tries the
      // next block.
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

// Whether one of these stands between him and that point. A pet that sits there gets up when he clicks on it.
bool Survivor::IsHiddenBy(const std::vector<Entity*>& creatures, Vec3 point) const {
  const Vec3 eyes = Body().Eyes(), way = point - eyes;
  const float length = glm::length(way);
  return std::ranges::any_of(creatures, [&](const Entity* one) {
    // The direction has length 1, so the hit is a distance and can be compared with that to the
    // point. Creatures behind the point do not matter, and sitting ones are not waited for.
    const std::optional<float> hit = one->RealBoundBox().Hit({eyes, way / length});
    return hit && *hit < length && !IsSitting(*one);
  });
}

// Waits until no animal stands between him and that point.
void Survivor::WaitForView(Vec3 point) {
  const auto isPeaceful = [](const Entity& one) {
    return one.Id() != EntityId::Player && !SpawnManagerExtentions::IsHostileMob(one.Id());
  };
  // After ten seconds he goes on all the same.
  for (int second = 0; second < 10 && IsHiddenBy(FindCreatures(isPeaceful), point); ++second) Wait(1);
}

// Clicks up to three times and stops as soon as the cell differs from what it was. He must already
// stand within reach and see the face.
bool Survivor::TryPut(Vector3i wall, Vector3i side, ItemId item) {
  const Vector3i place = wall + side;
  const BlockData before = BlockAt(place);
  const Vec3 face = Middle(wall) + Middle(side) * 0.5f;
  Hold(item);
  for (int i = 0; i < 3 && BlockAt(place) == before; ++i) {
    for (int second = 0; second < 10 && IsHiddenBy(Pets(), face); ++second) Wait(1);  // a click would make it sit down
    LookAt(face);
    _hands.UseOnce();
    Wait(0.3);
  }
  return BlockAt(place) != before;
}

// Goes back to his work when a blow or a fight has brought him away from it; false: he stands there.
bool Survivor::ReturnTo(Vector3i stand) {
  // Fighting comes first, since it may be what moves him. True tells the caller that another try
  // has a point.
  LookAfterHimself();
  if (Feet() == stand) return false;
  GoTo(stand);
  return true;
}

void Survivor::PutAgainst(Vector3i wall, Vector3i side, ItemId item) {
  constexpr int PATIENCE = 4;
  const auto isAnimalInTheWay = [&] {
    const std::vector<Entity*> all = FindCreatures([](const Entity&) { return true; });
    return std::ranges::any_of(
        all, [&](const Entity* one) { return SquaredDistance(one->VoxelPosition(), wall + side) <= 4; });
  };
  const Vector3i stand = Feet();
  bool isThere = TryPut(wall, side, item);
  // He tries again only for a reason that can pass: he was moved, or a creature is within two
  // blocks of the cell. Otherwise the first failure is final. ReturnTo stands first, so that he is
  // back in place before the next try.
  for (int i = 0; i < PATIENCE && !isThere && (ReturnTo(stand) || isAnimalInTheWay()); ++i) {
    Wait(3);
    isThere = TryPut(wall, side, item);
  }
  Assert::IsFalse(!isThere && Body().PlayerStats()->IsDead(), "He has died");
  Assert::IsTrue(isThere, "He cannot place " + ToString(item) + " at " + Text(wall + side));
}

void Survivor::PutOn(Vector3i ground, ItemId item) { PutAgainst(ground, UP, item); }

// Clicks once and does not check what came of it; that is up to the caller.
void Survivor::Use(Vector3i block) {
  const Vec3 point = IsFree(block) ? Middle(block) - Vec3(0, 0.3f, 0) : FaceOf(block);  // levers are small
  WaitForView(point);
  LookAt(point);
  _hands.UseOnce();
  Wait(0.3);
}

// Finds a face that he sees, against which he can put a block from here.
std::optional<Vector3i> Survivor::FindWallFor(Vector3i cell) const {
  constexpr float REACH = 4.3f, MARGIN = 0.12f;
  const Vec3 eyes = Body().Eyes();
  std::optional<Vector3i> best;
  float bestAngle = 0.12f;  // cosine; flatter ones are easily missed
  for (Vector3i side : {UP * -1, SIDES[0], SIDES[1], SIDES[2], SIDES[3], UP}) {
    const Vec3 face = Middle(cell) + Middle(side) * 0.48f, way = face - eyes;
    // The side points from the cell to the wall, so the cosine is positive when he looks towards
    // that wall. With a way of (0, -1.5, 2) to the floor it is 1.5 / 2.5 = 0.6; the largest one
    // wins.
    const float length = glm::length(way), angle = glm::dot(way, Middle(side)) / length;
    if (IsFree(cell + side) || length > REACH || angle <= bestAngle) continue;
    bool isSeen = true;
    // Four points around the middle of the face must be seen too, so that a small error of aim
    // still hits it. The offset along the normal is left out.
    for (Vec3 off : {Vec3(MARGIN, 0, 0), Vec3(0, MARGIN, 0), Vec3(0, 0, MARGIN)})
      if (glm::dot(off, Middle(side)) == 0) isSeen = isSeen && IsSeen(face + off) && IsSeen(face - off);
    if (!isSeen) continue;
    best = cell + side;
    bestAngle = angle;
  }
  return best;
}

void Survivor::Build(std::vector<Vector3i> cells, const std::vector<Vector3i>& stands, ItemId item) {
  WaitForDay();
  for (int round = 0; round < 8; ++round, Wait(2))  // an animal may stand in the way
    for (Vector3i stand : stands) {
      const auto isLeft = [](Vector3i cell) { return IsFree(cell); };
      if (std::ranges::none_of(cells, isLeft)) return;
      // A stand needs room for feet and head and a floor below; one that has been built over or
      // has lost its floor is passed by.
      if (!IsFree(stand) || !IsFree(stand + UP) || IsFree(stand - UP)) continue;
      LookAfterHimself();
      GoTo(stand);
      // Repeats while the last pass has placed something, because each new block can be the wall
      // for another: the second row finds its hold on the first.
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

// Builds walls around a room of 3 x 3, so high that one can sleep in it. The door is in the middle of the eastern wall.
void Survivor::BuildHut(Vector3i middle, ItemId walls) {
  constexpr int HEIGHT = 3;
  std::vector<Vector3i> around, roof;
  for (int y = 0; y <= HEIGHT; ++y)
    for (int x = -2; x <= 2; ++x)
      for (int z = -2; z <= 2; ++z) {
        const bool isCorner = std::abs(x) == 2 && std::abs(z) == 2;
        const bool isInside = std::abs(x) < 2 && std::abs(z) < 2, isDoor = x == 2 && z == 0 && y < 2;
        // Each of the four layers has 12 cells, the corners being left open; less the two of the
        // door that makes 46. The roof has 9 and lies level with the topmost layer.
        if (!isCorner && !isInside && !isDoor) around.push_back(middle + Vector3i(x, y, z));
        if (isInside && y == HEIGHT) roof.push_back(middle + Vector3i(x, y, z));
      }
  // From two blocks in the middle he sees over the walls.
  const std::vector<Vector3i> floor = {middle + SIDES[0], middle + SIDES[1], middle + SIDES[2], middle + SIDES[3]};
  GoTo(floor[0]);
  // These two make the pillar from whose top, at middle + UP * 2, he builds first.
  PutOn(middle - UP, walls);
  PutOn(middle, walls);
  Build(around, {middle + UP * 2, floor[0], floor[1], floor[2], floor[3]}, walls);
  // The roof comes after the walls, since its outer cells are placed against their top layer.
  Build(roof, floor, walls);
  GoTo(floor[1]);
  Dig(middle + UP);
  Dig(middle);
  PickUp();
  GoTo(floor[1]);
}

void Survivor::FillBucket(ItemId liquid, ItemId filled) {
  constexpr int WAYS = 24;
  Note("fills a bucket");
  const int before = Has(filled);
  for (int i = 0; i < WAYS && Has(filled) == before; ++i, Wander())
    for (Vector3i source : Find({liquid}, 300)) {
      // Takes only liquid of depth 0 with air right above it.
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
  const Vec3 face = Middle(ground) + Middle(UP) * 0.5f;
  const Vector3i stand = Feet();
  // The hoe is taken up again in each round, as a fight may have put something else into his hand.
  // If he has not been moved, a failed stroke is not repeated.
  do {
    Hold(hoe);
    WaitForView(face);
    LookAt(face);
    _hands.UseOnce();
    Wait(0.3);
  } while (BlockAt(ground).ItemId() != ItemId::Farmland && ReturnTo(stand));
  Assert::AreEqual(ItemId::Farmland, BlockAt(ground).ItemId(), "His hoe does not till the ground");
}

bool Survivor::Ripen(Vector3i crop) {
  constexpr int RIPE = 7;
  const auto isThere = [&] { return BlockAt(crop).ItemId() == ItemId::Crops; };
  const Vector3i stand = Feet();
  for (int i = 0; i < 12 && isThere() && BlockAt(crop).DecorId() < RIPE; ++i) {
    ReturnTo(stand);
    Hold(ItemId::Dye, BONE_MEAL);
    LookAt(Middle(crop) - Vec3(0, 0.3f, 0));
    _hands.UseOnce();
    Wait(0.3);
  }
  // A crop that is gone is a result for the caller; one that is still there but unripe after 12
  // doses is an error.
  if (!isThere()) return false;
  Assert::AreEqual(RIPE, int(BlockAt(crop).DecorId()), "What he has sown does not ripen");
  return true;
}

// The count is the total in his bag, with three tries for each: 30 for 10 blocks. A failed try
// costs only its hole, and full buckets are kept for the next one.
void Survivor::MakeObsidian(int count) {
  for (int i = 0; i < 3 * count && Has(ItemId::Obsidian) < count; ++i) try {
      WaitForDay();
      MakeRoom();
      LookAfterHimself();
      if (Has(ItemId::Water_Bucket) == 0) FillBucket(ItemId::Flowing_Water, ItemId::Water_Bucket);
      if (Has(ItemId::Lava_Bucket) == 0) FillBucket(ItemId::Flowing_Lava, ItemId::Lava_Bucket);
      MakeObsidian();
    } catch (const AssertionFailed& failure) {
      // Another hole does not help a dead man, so the first failure goes on to the caller.
      if (Body().PlayerStats()->IsDead()) throw;
      Note(string("begins with another hole: ") + failure.what());
      Wait(1);
    }
  Assert::IsTrue(Has(ItemId::Obsidian) >= count, "He has too little obsidian");
}

// Pours lava into a hole, and water over it.
void Survivor::MakeObsidian() {
  // The hole is in the middle of the 5 x 5 ground, one block deep: for a corner at (10, 64, 20) it
  // is (12, 63, 22), and he stands at (12, 64, 21).
  const Vector3i corner = FindGround(5, {ItemId::Dirt, ItemId::Grass_Block, ItemId::Stone}),
                 hole = corner + Vector3i(2, -1, 2), edge = hole + UP + SIDES[2], stand = corner + Vector3i(2, 0, 1);
  GoTo(stand);
  if (!Dig(hole)) return;
  Pour(hole, ItemId::Lava_Bucket);
  // The water is set beside the hole and flows over the lava, which turns to obsidian. Its source
  // stays within reach for the bucket.
  PutOn(edge - UP, ItemId::Water_Bucket);
  const auto waitFor = [&](const auto& isSo) {
    constexpr int PATIENCE = 12;  // s
    for (int second = 0; second < PATIENCE && !isSo(); ++second) Wait(1);
  };
  waitFor([&] { return BlockAt(hole).ItemId() == ItemId::Obsidian; });
  GoTo(stand);  // the water has pushed him away
  Hold(ItemId::Bucket);
  // Takes the water back, which ends the flow and fills the bucket for the next round.
  LookAt(Middle(edge));
  _hands.UseOnce();
  waitFor([&] { return !IsWet(hole + UP) && !IsWet(stand); });  // the rest of the water flows away
  for (int tries = 0; tries < 3 && BlockAt(hole).ItemId() == ItemId::Obsidian; ++tries) {
    GoTo(stand);
    if (Dig(hole)) PickUp();
  }
}

}  // namespace Qel::Quarvo::PlayTests
