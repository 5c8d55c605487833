// What villagers do for each other: food, fields and children.
#include <algorithm>

#include "core/RandomManager.h"
#include "entities/LivingCreature.h"
#include "entities/ai/actions/FlightActions.h"
#include "entities/drops/DropableItem.h"
#include "entities/drops/ItemHelper.h"
#include "entities/movement/MovementController.h"
#include "entities/species/village/Villager.h"
#include "items/ItemSet.h"
#include "mechanics/fixtures/Door.h"
#include "shell/IServiceLocator.h"
#include "shell/IVantorEvents.h"
#include "shell/ports/IDropManager.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "world/BlockChangedData.h"
#include "world/ITileEntityManager.h"
#include "world/IWorld.h"
#include "world/NearColumns.h"

namespace Qel::Quarvo {

using enum KitloCore::ItemId;

namespace {

struct Food {
  KitloCore::ItemId Id;
  int Spare;                 // pieces that he must hold to share some
  int ForFarmer, ForOthers;  // receivers with so many pieces get none
  bool OnlyOfFarmers = false;
};
// The order is a preference: FoodForShare hands out the first kind that fits. He needs six pieces
// of bread to share, and a farmer gets some while he has fewer than 15, others while they have
// fewer than three. With 0 for others, wheat passes only from farmer to farmer, since holding none
// is already enough.
constexpr Food FOODS[] = {
    {Bread, 6, 15, 3},           {Carrot_Item, 24, 60, 12}, {Potato_Item, 24, 60, 12},
    {Beetroot_item, 24, 60, 12}, {Wheat, 18, 45, 0, true},
};
struct Crop {
  KitloCore::ItemId Block, Item;
};
// The order counts here too: CropForPut plants the first kind he holds, so carrots go before
// potatoes.
constexpr Crop CROPS[] = {{Carrot_Block, Carrot_Item}, {Potato_Block, Potato_Item}, {Beetroot_Block, Beetroot_item}};
constexpr int RIPE = 7, MOST_OF_A_CROP = 60;
constexpr int FIELD = 16;                              // blocks to each side
constexpr double FOOD_COOLDOWN = 3;                    // s
constexpr float HEARS = 8, GIVES = 2;                  // blocks
// About 1.7 blocks, as it is compared with a squared length.
constexpr float PICKS_UP = 3;                          // squared blocks
// Three villagers need nine doors: 3 / 9 is 0.33 and below the limit, while 3 / 8 is 0.375 and
// above it.
constexpr float TRADERS_FOR_A_DOOR = 0.35f;            // villagers have children while there are fewer for each door
constexpr int BREAD_FOR_LOVE = 2, CROP_FOR_LOVE = 11;  // pieces of food; with more than that they fall in love

}  // namespace

void Villager::Work() {
  if (IsDead()) return;
  // Comes first, so that TryShareFood further down finds only a receiver who is alive, near and
  // still short of food.
  UpdateTargetVillager();
  TryPickUpItems();
  TryEnableLoveMode(false);
  TryShareFood();
  if (Creature()->Id() != EntityId::Farmer) return;
  // Reaping goes before sowing, so that the piece just won is in the backpack when TryPutCrop
  // looks for something to plant.
  TryGetCrop();
  TryPutCrop();
}

int Villager::Holds(KitloCore::ItemId food) const {
  return Backpack.GetItemsCount([=](const Item& item) { return item.ItemId == food; });
}

// --- Sharing

ItemPtr Villager::FoodForShare(const Villager* other) const {
  // Serves both as a question and as the source of the share. The backpack is not touched here;
  // TryShareFood takes the pieces out.
  if (!other || Backpack.OccupiedSlots() == 0) return nullptr;
  const bool isFarmer = Creature()->Id() == EntityId::Farmer;
  const bool isForFarmer = other->Creature()->Id() == EntityId::Farmer;
  for (const Food& food : FOODS) {
    const int own = Holds(food.Id);
    if (own < food.Spare || (food.OnlyOfFarmers && !isFarmer) ||
        other->Holds(food.Id) >= (isForFarmer ? food.ForFarmer : food.ForOthers))
      continue;
    const ItemPtr share = ItemSet::GetItemClone(food.Id, 0);
    // Half of what he has, but at least one piece and at most half a full stack. From 24 carrots
    // he gives 12; if a stack holds 64, then 80 carrots give 32 and not 40.
    share->SetStackCount(std::clamp(own / 2, 1, std::max(share->MaxStackCount() / 2, 1)));
    return share;
  }
  return nullptr;
}

bool Villager::IsFoodCooldown() const {
  // The pause also holds back TryPickUpItems, so that he does not at once take back what he has
  // thrown to another.
  return _container.VantorEvents()->VantorTime() - _lastFoodShareTime < FOOD_COOLDOWN;
}

void Villager::MeetVillager(Villager& other) {
  if (SquaredWay(*other.Creature()) > HEARS * HEARS || Active<RunAwayCreatureAction>()) return;
  // Love goes before food. A receiver is chosen only if he has none yet, so meeting a third
  // villager does not draw him away.
  if (IsInLove() && other.IsInLove()) {
    TryBreed(*other.Creature());
  } else if (!_targetVillager && !IsFoodCooldown() && FoodForShare(&other)) {
    _targetVillager = other.Creature();
    CreatureActions::PlayFollowOwner(*this, *other.Creature(), 1);
  }
}

void Villager::UpdateTargetVillager() {
  const LivingCreature* target = _targetVillager.Get();
  // If the receiver has meanwhile got enough from somebody else, FoodForShare gives null and he is
  // dropped. The same happens if his controller is no villager's.
  if (!target || target->IsDead() || SquaredWay(*target) > HEARS * HEARS ||
      !FoodForShare(dynamic_cast<Villager*>(target->Controller())))
    _targetVillager.Clear();
}

void Villager::TryShareFood() {
  constexpr float SPEED = 4;
  LivingCreature* target = _targetVillager.Get();
  if (!target || IsFoodCooldown() || SquaredWay(*target) > GIVES * GIVES) return;
  if (const ItemPtr food = FoodForShare(dynamic_cast<Villager*>(target->Controller()));
      food && _container.DropManager()) {
    _lastFoodShareTime = _container.VantorEvents()->VantorTime();
    // The stack is set to the number that RemoveAny reports, so that what is dropped matches what
    // has left the backpack.
    food->SetStackCount(Backpack.RemoveAny(food, food->StackCount(), true));
    const auto dropped = _container.DropManager()->Drop(Creature()->Dimension(), Position() + Engine::Vec3(0, 1.5f, 0),
                                                        food, DropType::InstantPlace);
    if (dropped) dropped->MoveTo(target->Position(), SPEED);
    _targetVillager.Clear();
  }
  // Ends the walk after the receiver, since PlanAction starts roaming or rest in its place.
  PlanAction();
}

void Villager::TryPickUpItems() {
  if (IsFoodCooldown() || !Creature()->Chunk()) return;
  constexpr Vector3i REACH(2, 0, 2);
  const Vector3i own = Creature()->VoxelPosition();
  ForColumns(*_container.World(), Creature()->Dimension(), own - REACH, own + REACH, [&](const Chunk& column) {
    const std::vector<DropableItem*>& items = column.ChunkItems;
    // Runs backwards and checks the index again, because picking up may take items out of this
    // very list.
    for (size_t i = items.size(); i-- > 0;)
      if (i < items.size()) PickUp(*items[i]);
  });
}

void Villager::PickUp(DropableItem& item) {
  constexpr int COOLS_DOWN = 20;  // ticks
  const bool isFood = std::ranges::find(FOODS, item.ItemId, &Food::Id) != std::end(FOODS);
  // Fresh items have to lie for more than 20 ticks. The reach given to ForColumns only selects
  // chunks, so the real distance is checked here.
  if (!isFood || item.IsDisposed() || item.IsLeftover || item.Age <= COOLS_DOWN ||
      Engine::SquaredLength(item.ItemPosition - Position()) > PICKS_UP)
    return;
  const ItemPtr food = ItemSet::GetItemClone(item.ItemId, item.DecorId);
  // Takes no more than fits. The item on the ground then loses only what the backpack has
  // accepted, so nothing is doubled or lost when it is nearly full.
  const int taken = Backpack.Add(food, std::min(item.StackCount(), Backpack.CanHoldCount(*food)), false);
  if (taken > 0) item.Pickup(taken, {});
}

// --- Children

void Villager::TryEnableLoveMode(bool force) {
  if (!force && Backpack.OccupiedSlots() == 0) return;
  // `force`, used after a trade, replaces only the food: CanLove and the doors are still asked.
  // Without it he needs three pieces of bread, or 12 carrots or potatoes.
  if (CanLove() &&
      (force || Holds(Bread) > BREAD_FOR_LOVE || Holds(Carrot_Item) > CROP_FOR_LOVE ||
       Holds(Potato_Item) > CROP_FOR_LOVE) &&
      DoorsCondition())
    EnableLoveMode();
}

bool Villager::DoorsCondition() const {
  const auto* doors = dynamic_cast<DoorManager*>(_container.TileEntityManager()->GetTileEntityManager(Wooden_door));
  const int count = doors ? doors->Count() : 0;
  // Without doors the answer is no, and the test of the count also keeps the division from zero.
  return count > 0 && float(_container.EntityLifeCycleSystem()->GetTradersCount()) / float(count) < TRADERS_FOR_A_DOOR;
}

// --- Fields

bool Villager::CanGetCrop(BlockData crop) const {
  const KitloCore::ItemId item = BlockToItem(crop.ItemId());
  // Holding 60 pieces of a crop he leaves more of it standing, though he may still reap another
  // kind.
  return item != Air && crop.DecorId() >= RIPE && Holds(item) < MOST_OF_A_CROP;
}

KitloCore::ItemId Villager::BlockToItem(KitloCore::ItemId crop) {
  const auto kind = std::ranges::find(CROPS, crop, &Crop::Block);
  return kind != std::end(CROPS) ? kind->Item : Air;
}

KitloCore::ItemId Villager::CropForPut() const {
  for (const Crop& crop : CROPS)
    if (Holds(crop.Item) > 0) return crop.Block;
  return Air;
}

bool Villager::IsPlaceForWork(const VoxelPtr& place, KitloCore::ItemId seed) const {
  const BlockData block = place.BlockData();
  // An empty cell is work only over farmland and with something to plant; any other cell must hold
  // a crop that CanGetCrop accepts.
  return block.ItemId() == Air ? seed != Air && place.GetDown().BlockData().ItemId() == Farmland : CanGetCrop(block);
}

bool Villager::TryFindCropPos(Vector3i& pos) const {
  const Vector3i own = Creature()->VoxelPosition();
  const KitloCore::ItemId seed = CropForPut();
  // Covers 16 cells towards lower x and z and 15 towards higher, in three layers from one below
  // him to one above. The first fitting cell in this order is the goal, not the nearest one. At
  // height 0 the layers begin at 0, as there is nothing below.
  for (int x = own.x - FIELD; x < own.x + FIELD; ++x) {
    VoxelPtr row(*_container.World(), Creature()->Dimension(), Vector3i(x, std::max(own.y - 1, 0), own.z - FIELD));
    if (!row.HasValue()) return false;
    for (int z = 0; z < 2 * FIELD && row.HasValue(); ++z, row.GoForward()) {
      VoxelPtr place = row;
      for (int y = 0; y < 3; ++y, place.GoUp())
        if (IsPlaceForWork(place, seed)) {
          pos = place.WorldPos();
          return true;
        }
    }
  }
  return false;
}

bool Villager::TryGetCrop() {
  const VoxelPtr feet = Creature()->MovementController() ? Creature()->MovementController()->FeetPtr() : VoxelPtr();
  // Copied before the cell turns to air, since its id is needed afterwards for the item that goes
  // into the backpack.
  const BlockData block = feet.BlockData();
  if (!feet.HasValue() || !CanGetCrop(block)) return false;
  ChangeFeetBlock(BlockDatas::AirBlock);
  Backpack.Add(ItemSet::GetItemClone(BlockToItem(block.ItemId()), 0), 1, false);
  return true;
}

bool Villager::TryPutCrop() {
  const VoxelPtr feet = Creature()->MovementController() ? Creature()->MovementController()->FeetPtr() : VoxelPtr();
  const KitloCore::ItemId crop = CropForPut();
  // IsPlaceForWork would also accept a ripe crop, so the cell is required to be empty before
  // anything is planted in it.
  if (!feet.HasValue() || crop == Air || feet.BlockData().ItemId() != Air || !IsPlaceForWork(feet, crop)) return false;
  ChangeFeetBlock(BlockData(crop, 0));
  Backpack.RemoveAny(ItemSet::GetItemClone(BlockToItem(crop), 0), 1, false);
  return true;
}

// Needs a movement controller; both callers have made sure of the cell at his feet before.
void Villager::ChangeFeetBlock(BlockData block) {
  IWorld& world = *_container.World();
  const Vector3i feet = Creature()->MovementController()->FeetPtr().WorldPos();
  world.Apply(BlockChangedDataItem(world.GetBlockDataPosition(Creature()->Dimension(), feet), block));
}

bool Villager::Trade(IPlayerController& player, int id) {
  constexpr int CHANCE = 20;  // of 100
  if (!Trader::Trade(player, id)) return false;
  // A trader of tier 1 tries it after every successful trade, the others by the draw. A failed
  // trade has already returned.
  if (TraderTier() == 1 || Core::RandomManager::Next(0, 100) < CHANCE) TryEnableLoveMode(true);
  return true;
}

}  // namespace Qel::Quarvo
