// Both sides of every use: what a block or creature takes must leave the hand, and what comes into the hand must be
// gone there. Everything is counted before and after, and Uses.txt tells the difference.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <map>
#include <set>
#include <string>
#include <vector>

#include "blocks/Block.h"
#include "blocks/Is.h"
#include "core/RandomManager.h"
#include "engine/platform/Screen.h"
#include "entities/vehicles/ArmorStand.h"
#include "input/body/PlayerMob.h"
#include "items/ItemSet.h"
#include "mechanics/fixtures/ItemFrame.h"
#include "mechanics/stations/Campfire.h"
#include "mechanics/stations/Cauldron.h"
#include "player/life/PlayerLeashController.h"
#include "player/stats/IPlayerStats.h"
#include "shell/ports/IDropManager.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "shell/ports/IUIManager.h"
#include "shell/records/EntityData.h"
#include "tests/support/Golden.h"
#include "tests/support/game/ItemRun.h"
#include "tests/support/game/TestPlay.h"
#include "world/ITileEntityManager.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {
namespace {

using KitloCore::Direction;

// Tries one item on one target at a time. Use prepares the target, hands over the item, takes a
// ledger with Count, lets Press act and takes a second ledger; the difference becomes a line of
// text. All uses share one world and one player, so whatever a use leaves behind has to be undone
// by Prepare, or it would show up in the results of the next.
class Uses : public testing::Test {
 protected:
  using enum KitloCore::ItemId;
  static constexpr Vector3i HERE = TestPlay::START + Vector3i(0, 0, 2), BELOW = HERE - Vector3i(0, 1, 0);
  // Both corners belong to the box, which makes it 7 by 6 by 8 cells. Reset and Count look at
  // blocks nowhere else, so a block changed outside would be neither put back nor noticed.
  static constexpr Vector3i LOW = HERE - Vector3i(3, 2, 4), HIGH = HERE + Vector3i(3, 3, 3);  // what a use may change

  struct Target {
    const char* Name;
    BlockData Ground{Stone, 0}, Block;     // at BELOW and HERE; Air: the ground is used
    EntityId Creature = EntityId::NotSet;  // at HERE
    ItemId Holds = Air;                    // in the frame, or on the stand
    int Potion = -1;                       // in the cauldron, with the colour; below 0: it is empty
    uint8_t Colour = 0;
    float Height = 0;     // where he aims, from the middle of the block
    bool IsFull = false;  // the rest of his backpack
  };
  const std::vector<Target> TARGETS = {
      {.Name = "stone"},
      {.Name = "water", .Ground = {Flowing_Water, 0}},
      {.Name = "lava", .Ground = {Flowing_Lava, 0}},
      {.Name = "soil", .Ground = {Dirt, 0}},
      {.Name = "grass", .Ground = {Grass_Block, 0}},
      {.Name = "field", .Ground = {Farmland, 0}},
      {.Name = "wheat", .Ground = {Farmland, 0}, .Block = {Crops, 0}, .Height = -0.3f},
      {.Name = "rail", .Block = {Rail, 0}},
      {.Name = "TNT", .Block = {TNT, 0}},
      {.Name = "pot", .Block = {Flower_Pot_Block, 0}, .Height = -0.3f},
      {.Name = "frame", .Block = BlockData(Item_Frame, 0).WithOverlay(Direction::North)},
      {.Name = "full frame", .Block = BlockData(Item_Frame, 0).WithOverlay(Direction::North), .Holds = Leather_Cap},
      {.Name = "campfire", .Block = {Campfire, 0}},
      {.Name = "empty cauldron", .Block = {Cauldron, 0}},
      {.Name = "cauldron of water", .Block = {Cauldron, 0}, .Potion = 0},
      {.Name = "cauldron of lava", .Block = {Cauldron, 0}, .Potion = 0, .Colour = Quarvo::Cauldron::LAVA_COLOR},
      {.Name = "cauldron of a potion", .Block = {Cauldron, 0}, .Potion = int(PotionType::Healing), .Colour = 238},
      {.Name = "pig", .Creature = EntityId::Pig},
      {.Name = "cow", .Creature = EntityId::Cow},
      {.Name = "cow and a full backpack", .Creature = EntityId::Cow, .IsFull = true},
      {.Name = "sheep", .Creature = EntityId::Sheep},
      {.Name = "armour stand", .Creature = EntityId::ArmorStand},
      {.Name = "dressed armour stand", .Creature = EntityId::ArmorStand, .Holds = Leather_Cap},
  };

  template <class F>
  static void EachCell(F visit) {
    for (int y = LOW.y; y <= HIGH.y; ++y)
      for (int x = LOW.x; x <= HIGH.x; ++x)
        for (int z = LOW.z; z <= HIGH.z; ++z) visit(Vector3i(x, y, z));
  }

  // The scene as it should be: stone below the height of HERE and air from there up, apart from
  // the target's ground and block. An item frame also gets a stone behind it to hang on.
  static BlockData Expected(const Target& target, Vector3i at) {
    if (at == BELOW) return target.Ground;
    if (at == HERE) return target.Block;
    const bool isWall = at == HERE + Vector3i(0, 0, 1) && target.Block.ItemId() == Item_Frame;
    return BlockData(isWall || at.y < HERE.y ? Stone : Air, 0);
  }

  // Sets up the target and what it stands on, and takes everything else away. False: something has changed since.
  bool Reset(const Target& target) {
    ITileEntityManager& hub = *Play.Services().TileEntityManager();
    bool isSame = true;
    EachCell([&](Vector3i at) {
      const BlockData now = Play.At(at), wanted = Expected(target, at);
      // A right block is not enough where its kind has a tile entity: a cauldron may look the same
      // and still hold what the last use poured in. Such cells are always built anew.
      if (now == wanted && !hub.GetTileEntityManager(now.ItemId())) return;
      // Only a wrong block counts as a change. If renewing a tile entity counted too, a cauldron
      // or frame would make each pass report a change, and the loop in Prepare would never end.
      isSame &= now == wanted;
      // The old tile entity goes while the old block is still known, and the new one is registered
      // once its block is in place.
      hub.UnregisterTileEntity(DimensionType::Upper, now, at);
      Play.Set(at, wanted);
      hub.RegisterTileEntity(DimensionType::Upper, wanted.ItemId(), at, "");
    });
    return isSame;
  }

  // Brings the world back to the same start before each use. Reset is repeated, with a tick
  // between, until a pass finds every block right, since a tick may still let liquids flow.
  // Dropped items go after those ticks, so that anything dropped meanwhile goes too. Creature and
  // contents come last, into the finished scene.
  void Prepare(const Target& target) {
    Play.Services().EntityLifeCycleSystem()->DisposeAllEntities();
    while (!Reset(target)) Play.Tick();
    Play.Services().DropManager()->RemoveAllItems();
    Run.Bag().Clear(true);
    Play.Player().PlayerStats()->SetHealth(20);
    if (Play.Player().CurrentPosWorld() != TestPlay::START)
      Play.Stand(TestPlay::START);  // a pearl has carried him away
    // A fixed seed before the creature is spawned keeps chance out of the golden text.
    Core::RandomManager::SetSeed(1);
    Entity* creature = target.Creature != EntityId::NotSet ? Play.Spawn(target.Creature, HERE) : nullptr;
    const ItemPtr content = target.Holds != Air ? ItemSet::GetItemClone(target.Holds, 0) : nullptr;
    if (auto* stand = dynamic_cast<ArmorStand*>(creature)) {
      // Press attacks an armour stand instead of using it, so the cooldown of the previous attack
      // has to run out first.
      Play.Tick(Play.Player().PlayerMob()->AttackCooldown() + 1);
      if (content) stand->EquipItem(content);
    }
    ITileEntityManager& hub = *Play.Services().TileEntityManager();
    if (auto* fire = hub.GetCampfire(DimensionType::Upper, HERE)) fire->LitUp(true);
    // With Potion below 0 the cauldron stays as Reset registered it, which is the empty case. 0 or
    // more fills it to MAX_LEVEL with the given potion and colour.
    if (auto* cauldron = hub.GetCauldron(DimensionType::Upper, HERE); cauldron && target.Potion >= 0)
      cauldron->Init(Quarvo::Cauldron::MAX_LEVEL, target.Colour, target.Potion, 0, false, false);
    if (auto* frame = hub.GetItemFrame(DimensionType::Upper, HERE); frame && content) frame->SetItem(content);
  }

  using Ledger = std::map<std::string, int>;

  static std::string NameOf(ItemId id, int variant) {
    return ToString(id) + (variant ? " " + std::to_string(variant) : "");
  }

  // Counts everything by a name that also tells its state. The item under test is called X, so
  // that different items with the same effect give the same text and can share a line.
  Ledger Count(const Item& used) {
    Ledger all;
    const auto name = [&](ItemId id, int variant) {
      return id == used.ItemId && variant == used.DecorId ? "X" : NameOf(id, variant);
    };
    Run.Visit([&](const Item& item, ItemRun::Where where) {
      // Lost durability, rounded up: a loss of 1.5 gives 2 and the word "worn 2", a loss of up to
      // 1 gives plain "worn". As wear is part of the name, a tool that wears shows as one item
      // gone and another come.
      const int wear = int(std::ceil(item.ItemProperties.MaxDurability() - item.ItemProperties.Durability()));
      const char* place = where == ItemRun::Where::Lying ? " lying" : where == ItemRun::Where::Held ? " held" : "";
      all[name(item.ItemId, item.DecorId) +
          (wear > 1   ? " worn " + std::to_string(wear)
           : wear > 0 ? " worn"
                      : "") +
          place] += item.StackCount();
    });
    EachCell([&](Vector3i at) {
      const BlockData block = Play.At(at);
      if (block.ItemId() == Air || block.Depth() > 0) return;  // of liquids only sources count
      std::string words = name(block.ItemId(), block.DecorId());
      if (Is::OneOf<Flower_Pot_Block, Campfire, Cauldron>(block.ItemId()))  // what is in it, and its colour
        words += "/" + std::to_string(block.AdditionalData()) + "/" + std::to_string(block.ContentData());
      ++all[words + " built"];
    });
    if (const size_t leads = Play.Player().Leash()->LeashedCreatures().size())
      all[name(Lead, 0) + " held"] = int(leads);
    // Creatures are counted by name as well. When a saddle, a shearing or love changes the words,
    // the ledger loses one creature and gains another, though it is the same animal.
    for (const Entity* entity : Play.Services().EntityLifeCycleSystem()->GetEntities()) {
      EntityData record;
      entity->GetEntityData(record);
      std::string words = ToString(entity->Id());
      if (entity->Id() == EntityId::Pig ||
          entity->Id() == EntityId::Sheep)  // is it saddled or shorn, and which colour has it
        for (const int word : record.AdditionalData) words += " " + std::to_string(word);
      if (record.AgeLove > 0) words += " in love";
      ++all[words + " alive"];
    }
    return all;
  }

  // The right button, as KeyboardInputController hears it. Armour stands are dressed with the left one.
  void Press(const Target& target) {
    IClientPlayerController& player = Play.Player();
    const Engine::PixelSize size = Engine::Screen::Size();
    const Engine::Vec2 middle{float(size.Width) / 2, float(size.Height) / 2};
    player.ShowCursor(middle, true);
    // Seeded again because the ticks since Prepare may have drawn numbers.
    Core::RandomManager::SetSeed(1);  // of the wool of a sheep, for example
    if (target.Creature == EntityId::ArmorStand)
      player.TryAttack(middle);
    else
      player.EntitySelected() ? player.UseEntity() : player.UseBlock(middle);
    player.ReleaseItem(middle, 0);
    // Gives the use time to take effect before Count looks again. Going back to the main panel
    // then puts away a screen the use may have opened, before the next press.
    Play.Tick(2);
    Play.Services().UIManager()->ReturnToMainPanel();
  }

  std::string Use(const Target& target, const Item& kind) {  // what it changes
    Prepare(target);
    Play.Tick(5);  // the press to come is no second one of the last
    // Up to three, so that taking one can be told from taking the whole stack; an item that does
    // not stack comes alone. It is given before the backpack is filled, while there is still a
    // slot for it.
    Play.Give(kind.ItemId, std::min(3, kind.MaxStackCount()), kind.DecorId);
    while (target.IsFull && Run.Bag().FreeSlots() > 0) Run.Bag().Add(ItemSet::GetItemClone(Wooden_Sword, 0), 1, true);
    // With neither block nor creature, HERE is empty and the ground is the target. Whole
    // coordinates are the middles of blocks, so a Height of -0.3 aims at the lower part of wheat
    // or a pot.
    const Vector3i at = target.Block.ItemId() == Air && target.Creature == EntityId::NotSet ? BELOW : HERE;
    Play.Aim({at.x, float(at.y) + target.Height, at.z});
    Ledger changes = Count(kind);
    // The first count is taken as negative and the second added: 3 before and 2 after leave -1. A
    // name missing on one side counts as 0 there, and whatever cancels out is not printed.
    for (auto& [name, count] : changes) count = -count;
    Press(target);
    for (const auto& [name, count] : Count(kind)) changes[name] += count;
    std::string text;
    // Losses come before gains, and X before other names within each; the map sorts the rest, so
    // equal changes always give equal text.
    for (const int sign : {-1, 1})
      for (const bool isX : {true, false})
        for (const auto& [name, count] : changes)
          if (count * sign > 0 && name.starts_with('X') == isX)
            text += (sign < 0 ? " -" : " +") + std::to_string(count * sign) + " " + name;
    return text.empty() ? " nothing" : text;
  }

  TestPlay Play;
  ItemRun Run{Play};
};

TEST_F(Uses, ChangeBothSidesAsWrittenDown) {
  Play.EndTasks();
  Play.Stand(TestPlay::START);
  Play.Fill(LOW - Vector3i(4, 0, 4), {HIGH.x + 4, BELOW.y, HIGH.z + 4},
            {Stone, 0});  // so that bone meal works here only
  std::vector<const Item*> items;
  // Lets each id in once, with the first variant met, however many tabs or variants list it.
  // Blocks pass only if they are of the Cross type.
  std::set<ItemId> known;
  for (const auto& tab : {ItemSet::GetFoodItems(), ItemSet::GetEquipmentItems(), ItemSet::GetOtherItems(),
                          ItemSet::GetDecorationItems(), ItemSet::GetMechanismsItems()})
    for (const Item* item : tab)  // Placing.txt tells of the blocks
      if ((!item->IsBlock || item->BlockDataBlock().BlockType() == BlockType::Cross) &&
          known.insert(item->ItemId).second)
        items.push_back(item);
  // Added past the check of known ids, because these particular variants are wanted.
  for (const ItemId id : {Potion, Splash_Potion}) items.push_back(ItemSet::GetItem(id, PotionType::Healing));
  items.push_back(ItemSet::GetItem(Dye, 15));  // bone meal

  std::string text =
      "# What a press of the right button changes, with the item X in the hand. Things without another word are in "
      "the\n"
      "# backpack. The numbers of a pot, fire or cauldron are those of its contents and their colour. An armour stand "
      "is\n"
      "# dressed with the left button.\n";
  for (const Target& target : TARGETS) {
    // From the text of a change to the names of all items that cause it, so items that act alike
    // share one line.
    std::map<std::string, std::string> results;
    for (const Item* item : items) results[Use(target, *item)] += " " + NameOf(item->ItemId, item->DecorId);
    // The longest list, measured in characters and not in items, is shortened to "all others". A
    // line then reads like "pig, nothing by: all others".
    const auto usual = std::ranges::max_element(results, {}, [](const auto& r) { return r.second.size(); });
    text += "\n";
    for (const auto& [change, by] : results)
      text += target.Name + ("," + change) + " by:" + (by == usual->second ? " all others" : by) + "\n";
  }
  Testing::ExpectGolden(text, "mechanics/Uses.txt");
}

}  // namespace
}  // namespace Qel::Quarvo
