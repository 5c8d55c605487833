// All recipes of the crafting table except those of tools, swords and armour. Their order is the order in which players
// see them.
//
// Grids are read row by row from the top, a slash ends a row. An ingredient without a variant takes any. Nothing that
// is taken apart, smelted or dug may yield more than it was made of; RecipesTest watches that.

#include <initializer_list>
#include <string_view>

#include "items/ItemSet.h"
#include "mechanics/recipes/CraftManager.h"
#include "mechanics/recipes/RecipeBooks.h"

namespace Qel::Quarvo {

namespace {

using enum ItemId;

// One entry of a recipe's key list: the grid character Key stands for the item Id. A recipe may
// use any character but the slash, as long as the grid and the list agree.
struct Part {
  char Key;
  KitloCore::ItemId Id;
  int Variant = -1;  // -1: any
};

// Shared grids. Spaces are empty cells, and the trailing ones are needed because AddRecipe works
// out the width by dividing the cells by the rows. Where a grid holds an x or z as well as #, the
// caller has to list that key too, or the cell stays empty.
constexpr const char *ONE = "# /  ", *PAIR = "#x/  ", *SQUARE = "##/##", *COLUMN = "# /# ", *PLATE = "  /##";
// Three by three. The number of # sets the price: SLAB takes 3, WALL, DOOR and STAIRS 6, RING 8
// around an x, FULL 9.
constexpr const char *MIDDLE = "   / # /   ", *SLAB = "   /###/   ", *WALL = "   /###/###", *FULL = "###/###/###",
                     *RING = "###/#x#/###", *STAIRS = "  #/ ##/###", *DOOR = "## /## /## ", *GATE = "   /#z#/#z#",
                     *FENCE = "   /#x#/#x#", *CUP = "   /# #/ # ", *CROSS = " # /#x#/ # ", *BASIN = "   /# #/###";

// Turns the short notation into a CraftIngredient. A Variant of -1 becomes DecorId 0 with
// ConsiderDecor off: the grid then shows variant 0, but any variant pays for it. The max is needed
// because DecorId is filled from a byte, in which -1 would turn into 255.
void Add(KitloCore::ItemId result, int variant, int count, std::string_view grid, std::initializer_list<Part> parts) {
  CraftIngredient ingredient{grid, {}};
  for (const Part& part : parts)
    ingredient.IngredientItems.push_back({.RecipeKey = part.Key,
                                          .ItemId = part.Id,
                                          .DecorId = uint8_t(std::max(part.Variant, 0)),
                                          .ConsiderDecor = part.Variant >= 0});
  CraftManager::Instance().AddRecipe(result, variant, count, ingredient);
}

void AddWoodAndStone() {
  Add(Stick, 0, 4, " #/ #", {{'#', Wooden_Planks}});
  Add(Bowl, 0, 4, CUP, {{'#', Wooden_Planks}});
  Add(Bookshelf, 0, 1, "###/xxx/###", {{'#', Wooden_Planks}, {'x', Book}});
  Add(Chest, 0, 1, "###/# #/###", {{'#', Wooden_Planks}});
  Add(Crafting_Table, 0, 1, SQUARE, {{'#', Wooden_Planks}});
  Add(Sign_item, 0, 3, "###/###/ x ", {{'#', Wooden_Planks}, {'x', Stick}});
  Add(Wooden_Trapdoor, 0, 2, WALL, {{'#', Wooden_Planks}});
  Add(Piston, 0, 1, "###/xzx/xyx", {{'#', Wooden_Planks}, {'x', Cobblestone}, {'y', Iron_Ingot}, {'z', Redstone}});
  // One pass for each wood, and the variant runs through unchanged: Wood 3 gives Wooden_Planks 3,
  // and those give Wood_Slab 3 and Wooden_door 3. Players see planks, slab and door of one wood
  // together before the next wood begins.
  for (int wood = 0; wood < 6; ++wood) {
    Add(Wooden_Planks, wood, 4, ONE, {{'#', Wood, wood}});
    Add(Wood_Slab, wood, 6, SLAB, {{'#', Wooden_Planks, wood}});
    Add(Wooden_door, wood, 3, DOOR, {{'#', Wooden_Planks, wood}});
  }
  Add(Stone_Brick_Stairs, 0, 4, STAIRS, {{'#', Stone_Bricks}});
  Add(Sandstone_Stairs, 0, 4, STAIRS, {{'#', Sandstone}});
  Add(Stone_Slab, 1, 6, SLAB, {{'#', Sandstone}});
  Add(Painting, 0, 1, RING, {{'#', Stick}, {'x', Wool}});
  for (int colour = 0; colour < 16; ++colour)
    Add(Bed, colour, 1, "   /###/xxx", {{'#', Wool, colour}, {'x', Wooden_Planks}});
  Add(Bow, 0, 1, " #x/# x/ #x", {{'#', Stick}, {'x', String}});
  Add(Arrow, 0, 4, " # / x / y ", {{'#', Flint}, {'x', Stick}, {'y', Feather}});
  Add(TNT, 0, 1, "#x#/x#x/#x#", {{'#', Gunpowder}, {'x', Sand}});
  Add(Furnace, 0, 1, "###/# #/###", {{'#', Cobblestone}});
  // These Stone variants build on each other: Stone 3 with Cobblestone gives two of Stone 5, and
  // four of those give four of Stone 6. If the variants were left out, any Stone would do, the
  // plain one included.
  Add(Stone, 5, 2, PAIR, {{'#', Stone, 3}, {'x', Cobblestone, 0}});
  Add(Stone, 6, 4, SQUARE, {{'#', Stone, 5}});
  // Takes Coal 0 only. Block_of_Coal gives back nine of Coal 0, so a block made of Coal 1 from the
  // furnace would come back as another variant.
  Add(Block_of_Coal, 0, 1, FULL, {{'#', Coal, 0}});
  Add(Block_of_Iron, 0, 1, FULL, {{'#', Iron_Ingot}});
  Add(Clay_Block, 0, 1, SQUARE, {{'#', Clay}});
  Add(Cobblestone_Wall, 0, 6, WALL, {{'#', Cobblestone}});
  Add(Cobblestone_Wall, 1, 6, WALL, {{'#', Moss_Stone}});
  Add(Stone, 3, 2, "x#/#x", {{'#', Nether_Quartz}, {'x', Cobblestone}});
  Add(Stone, 4, 4, SQUARE, {{'#', Stone, 3}});
  Add(Moss_Stone, 0, 1, PAIR, {{'#', Cobblestone}, {'x', Vines}});
  // The index is the variant of the planks, so the order of the kinds has to follow the order of
  // the woods.
  constexpr KitloCore::ItemId WOODEN_STAIRS[] = {Oak_Wood_Stairs,    Spruce_Wood_Stairs, Birch_Wood_Stairs,
                                                 Jungle_Wood_Stairs, Acacia_Wood_Stairs, Dark_Oak_Wood_Stairs};
  for (int wood = 0; wood < 6; ++wood) Add(WOODEN_STAIRS[wood], 0, 4, STAIRS, {{'#', Wooden_Planks, wood}});
  Add(Cobblestone_Stairs, 0, 4, STAIRS, {{'#', Cobblestone}});
  Add(Brick_Stairs, 0, 4, STAIRS, {{'#', Bricks}});
  Add(Nether_Brick_Stairs, 0, 4, STAIRS, {{'#', Nether_Brick}});
  Add(Quartz_Stairs, 0, 4, STAIRS, {{'#', Block_of_Quartz}});
  Add(Snow_Block, 0, 1, SQUARE, {{'#', Snowball}});
  Add(Block_of_Quartz, 0, 1, SQUARE, {{'#', Nether_Quartz}});
  // Slab 7 is cut from Block_of_Quartz, six from three blocks, so two slabs are worth one block
  // and the way there and back gains nothing.
  Add(Block_of_Quartz, 1, 1, COLUMN, {{'#', Stone_Slab, 7}});
  Add(Block_of_Quartz, 2, 2, " #/ #", {{'#', Block_of_Quartz, 0}});
  Add(Glowstone, 0, 1, SQUARE, {{'#', Glowstone_Dust}});
  Add(Stone, 1, 1, "x#/  ", {{'#', Stone, 3}, {'x', Nether_Quartz}});
  Add(Stone, 2, 1, SQUARE, {{'#', Stone, 1}});
  Add(Hay_Bale, 0, 1, FULL, {{'#', Wheat}});
  Add(Melon_block, 0, 1, FULL, {{'#', Melon}});
}

void AddColouredBlocksAndBricks() {
  // Dyes are numbered the other way round from wool and clay: colour 0 takes Dye 15 and colour 11
  // takes Dye 4, hence 15 - colour. The wool put in has no variant, so wool that is already
  // coloured can be dyed again.
  for (int colour = 0; colour < 16; ++colour) {
    Add(Stained_Clay, colour, 8, RING, {{'#', Hardened_Clay}, {'x', Dye, 15 - colour}});
    Add(Wool, colour, 1, PAIR, {{'#', Wool}, {'x', Dye, 15 - colour}});
  }
  // Lapis_Lazuli is an item of its own, apart from Dye 4, and a key names one kind, so colour 11 =
  // 15 - 4 gets a second recipe.
  Add(Stained_Clay, 11, 8, RING, {{'#', Hardened_Clay}, {'x', Lapis_Lazuli}});
  Add(Wool, 11, 1, PAIR, {{'#', Wool, 0}, {'x', Lapis_Lazuli}});
  Add(Block_of_Gold, 0, 1, FULL, {{'#', Gold_Ingot}});
  Add(Wool, 0, 1, SQUARE, {{'#', String}});
  Add(String, 0, 9, " #/  ", {{'#', Cobweb}});
  Add(Block_of_Emerald, 0, 1, FULL, {{'#', Emerald}});
  Add(Nether_Brick, 0, 1, SQUARE, {{'#', Nether_Brick_item}});
  Add(Red_Nether_Brick, 0, 1, "#x/x#", {{'#', Nether_Brick_item}, {'x', Nether_Wart_Item}});
  Add(Stone_Bricks, 0, 4, SQUARE, {{'#', Stone, 0}});
  Add(Stone_Bricks, 1, 1, PAIR, {{'#', Stone_Bricks, 0}, {'x', Vines}});
  Add(Stone_Bricks, 3, 1, COLUMN, {{'#', Stone_Slab, 5}});
  Add(Bricks, 0, 1, SQUARE, {{'#', Brick}});
  Add(Lapis_Lazuli_Block, 0, 1, FULL, {{'#', Lapis_Lazuli}});
  Add(Sandstone, 0, 1, SQUARE, {{'#', Sand, 0}});
  Add(Red_Sandstone, 0, 1, SQUARE, {{'#', Sand, 1}});
  Add(Red_Sandstone, 2, 4, SQUARE, {{'#', Red_Sandstone, 0}});
  Add(Sandstone, 2, 4, SQUARE, {{'#', Sandstone, 0}});
  Add(Sandstone, 1, 1, COLUMN, {{'#', Stone_Slab, 1}});
  Add(Stone_Slab, 0, 6, SLAB, {{'#', Stone, 0}});
  Add(Stone_Slab, 3, 6, SLAB, {{'#', Cobblestone}});
  Add(Stone_Slab, 4, 6, SLAB, {{'#', Bricks}});
  Add(Stone_Slab, 5, 6, SLAB, {{'#', Stone_Bricks}});
  Add(Stone_Slab, 6, 6, SLAB, {{'#', Nether_Brick}});
  Add(Stone_Slab, 7, 6, SLAB, {{'#', Block_of_Quartz}});
  Add(Red_Sandstone_Stairs, 0, 4, STAIRS, {{'#', Red_Sandstone}});
  Add(Red_Sandstone_Slab, 0, 6, SLAB, {{'#', Red_Sandstone}});
  Add(Red_Sandstone, 1, 1, " # / # /   ", {{'#', Red_Sandstone_Slab}});
  Add(Block_of_Diamond, 0, 1, FULL, {{'#', Diamond}});
  Add(Dirt, 1, 4, "x#/#x", {{'#', Gravel}, {'x', Dirt, 0}});
  Add(Nether_Wart_Block, 0, 1, FULL, {{'#', Nether_Wart_Item}});
  Add(Bucket, 0, 1, CUP, {{'#', Iron_Ingot}});
  Add(Paper, 0, 3, SLAB, {{'#', Sugar_Canes}});
  // A block gives nine ingots, and nine nuggets give one ingot. AddFoodAndOres splits an ingot
  // into nine nuggets, so the counts must stay equal in both directions.
  Add(Gold_Ingot, 0, 9, ONE, {{'#', Block_of_Gold}});
  Add(Gold_Ingot, 0, 1, FULL, {{'#', Gold_Nugget}});
  Add(Book, 0, 1, "##/#x", {{'#', Paper}, {'x', Leather}});
}

void AddDyes() {
  // Variants of Dye, used as results and as ingredients. To get the wool colour, subtract from 15:
  // Blue 4 belongs to Wool 11.
  constexpr int Black = 0, Red = 1, Green = 2, Brown = 3, Blue = 4, Purple = 5, Cyan = 6, LightGrey = 7, Grey = 8,
                Pink = 9, Lime = 10, Yellow = 11, LightBlue = 12, Magenta = 13, Orange = 14, White = 15;
  const auto flower = [](int dye, int kind) { Add(Dye, dye, 1, ONE, {{'#', Flower, kind}}); };
  const auto tall = [](int dye, int kind) { Add(Dye, dye, 2, ONE, {{'#', Sunflower, kind}}); };
  const auto mix = [](int dye, int a, int b) { Add(Dye, dye, 2, PAIR, {{'#', Dye, a}, {'x', Dye, b}}); };
  // Each mix with Blue is entered a second time with Lapis_Lazuli, since the two do not replace
  // each other in a recipe.
  const auto mixBlue = [](int dye, int b) { Add(Dye, dye, 2, PAIR, {{'#', Lapis_Lazuli}, {'x', Dye, b}}); };

  flower(Orange, 5);
  mix(Orange, Red, Yellow);
  Add(Lapis_Lazuli, 0, 9, ONE, {{'#', Lapis_Lazuli_Block}});
  Add(Dye, Blue, 1, ONE, {{'#', Lapis_Lazuli}});
  mix(Grey, Black, White);
  mix(Lime, Green, White);
  mix(Purple, Blue, Red);
  mixBlue(Purple, Red);
  Add(Dye, White, 3, ONE, {{'#', Bone}});
  flower(Magenta, 2);
  tall(Magenta, 1);
  mix(Magenta, Purple, Pink);
  // One blue, one white and two red make four, so mixing keeps the amount; the shorter ways from
  // Pink turn three dyes into three.
  Add(Dye, Magenta, 4, "#x/zz", {{'#', Dye, Blue}, {'x', Dye, White}, {'z', Dye, Red}});
  Add(Dye, Magenta, 4, "#x/zz", {{'#', Lapis_Lazuli}, {'x', Dye, White}, {'z', Dye, Red}});
  Add(Dye, Magenta, 3, "#x/z ", {{'#', Dye, Pink}, {'x', Dye, Red}, {'z', Dye, Blue}});
  Add(Dye, Magenta, 3, "#x/z ", {{'#', Dye, Pink}, {'x', Dye, Red}, {'z', Lapis_Lazuli}});
  flower(LightGrey, 3);
  flower(LightGrey, 6);
  flower(LightGrey, 8);
  Add(Dye, LightGrey, 3, "#x/x ", {{'#', Dye, Black}, {'x', Dye, White}});
  Add(Dye, LightGrey, 2, "  /x#", {{'#', Dye, Grey}, {'x', Dye, White}});
  mix(Cyan, Blue, Green);
  mixBlue(Cyan, Green);
  flower(Red, 0);
  flower(Red, 4);
  tall(Red, 0);
  Add(Dye, Red, 1, ONE, {{'#', Beetroot_item}});
  Add(Dye, Brown, 1, ONE, {{'#', Cocoa}});
  Add(Dye, Yellow, 1, ONE, {{'#', Dandelion}});
  tall(Yellow, 0);
  flower(Pink, 7);
  tall(Pink, 5);
  mix(Pink, Red, White);
  flower(LightBlue, 1);
  mix(LightBlue, Blue, White);
  mixBlue(LightBlue, White);
  Add(Dye, Brown, 1, PAIR, {{'#', Dye, Black}, {'x', Dye, Orange}});
}

void AddFoodAndOres() {
  Add(Emerald, 0, 9, " #/  ", {{'#', Block_of_Emerald}});
  Add(Coal, 0, 9, ONE, {{'#', Block_of_Coal}});
  Add(Melon_Seeds, 0, 1, ONE, {{'#', Melon}});
  // Pumpkin 1 is the plain one. Variant 0 is what AddHomeAndCircuits makes of it with a Torch, and
  // that one gives no seeds.
  Add(Pumpkin_Seeds, 0, 4, ONE, {{'#', Pumpkin, 1}});
  Add(Wheat, 0, 9, ONE, {{'#', Hay_Bale}});
  Add(Diamond, 0, 9, ONE, {{'#', Block_of_Diamond}});
  Add(Gold_Nugget, 0, 9, ONE, {{'#', Gold_Ingot}});
  Add(Iron_Ingot, 0, 9, ONE, {{'#', Block_of_Iron}});
  Add(Leather, 0, 1, SQUARE, {{'#', Rabbit_Hide}});
  // A key stands for one kind, so a choice between two mushrooms takes two recipes that differ in
  // a alone.
  for (KitloCore::ItemId mushroom : {Brown_Mushroom, Red_Mushroom})
    Add(Rabbit_Stew, 0, 1, " # /qaz/ x ",
        {{'#', Cooked_Rabbit}, {'x', Carrot_Item}, {'q', Baked_Potato}, {'a', mushroom}, {'z', Bowl}});
  Add(HorseArmorLeather, 0, 1, "# #/###/# #", {{'#', Leather}});
  Add(Sugar, 0, 1, ONE, {{'#', Sugar_Canes}});
  Add(Glistering_Melon, 0, 1, RING, {{'#', Gold_Nugget}, {'x', Melon}});
  Add(Fermented_Spider_Eye, 0, 1, "#x/y ", {{'#', Spider_Eye}, {'x', Brown_Mushroom}, {'y', Sugar}});
  Add(Brewing_stand, 0, 1, " # / # /xxx", {{'#', Stick}, {'x', Cobblestone}});
  Add(Shears, 0, 1, " #/# ", {{'#', Iron_Ingot}});
  Add(Golden_Carrot, 0, 1, RING, {{'#', Gold_Nugget}, {'x', Carrot_Item}});
  Add(Cake_Block, 0, 1, "www/xzx/yyy", {{'w', Milk_Bucket}, {'x', Sugar}, {'y', Egg}, {'z', Wheat}});
  Add(Pumpkin_Pie, 0, 1, "#x/y ", {{'#', Pumpkin, 1}, {'x', Sugar}, {'y', Egg}});
  Add(Golden_Apple, 0, 1, RING, {{'#', Gold_Ingot}, {'x', Apple}});
  Add(Cookie, 0, 8, "   /#x#/   ", {{'#', Wheat}, {'x', Dye, 3}});
  Add(Mushroom_Stew, 0, 1, "#x/y ", {{'#', Red_Mushroom}, {'x', Brown_Mushroom}, {'y', Bowl}});
  Add(Bread, 0, 1, SLAB, {{'#', Wheat}});
}

void AddHomeAndCircuits() {
  Add(Block_of_Redstone, 0, 1, FULL, {{'#', Redstone}});
  Add(Redstone, 0, 9, ONE, {{'#', Block_of_Redstone}});
  Add(Observer, 0, 1, "###/xxy/###", {{'#', Cobblestone}, {'x', Redstone}, {'y', Nether_Quartz}});
  Add(Daylight_Sensor, 0, 1, "###/xxx/yyy", {{'#', Glass, 0}, {'x', Nether_Quartz}, {'y', Wood_Slab}});
  Add(Inactive_Redstone_Lamp, 0, 1, CROSS, {{'#', Redstone}, {'x', Glowstone}});
  Add(Lever, 0, 1, "# /x ", {{'#', Stick}, {'x', Cobblestone}});
  Add(Iron_Door, 0, 3, DOOR, {{'#', Iron_Ingot}});
  Add(Iron_Trapdoor, 0, 1, SQUARE, {{'#', Iron_Ingot}});
  for (int colour = 0; colour < 16; ++colour) Add(Carpet, colour, 3, PLATE, {{'#', Wool, colour}});
  Add(Flower_Pot_Block, 0, 1, CUP, {{'#', Brick}});
  Add(Torch, 0, 4, "# /x ", {{'#', Coal}, {'x', Stick}});
  Add(Ladder, 0, 3, "# #/###/# #", {{'#', Stick}});
  Add(Magma_Block, 0, 1, SQUARE, {{'#', Magma_Cream}});
  // Fences are variants of the one kind Oak_Fence, while each gate is a kind of its own. That is
  // why the gates need a table indexed by wood and the fences do not.
  for (int wood = 0; wood < 6; ++wood) Add(Oak_Fence, wood, 3, FENCE, {{'#', Wooden_Planks, wood}, {'x', Stick}});
  constexpr KitloCore::ItemId GATES[] = {Oak_fence_gate,    Spruce_fence_gate, Birch_fence_gate,
                                         Jungle_fence_gate, Acacia_fence_gate, Dark_Oak_fence_gate};
  for (int wood = 0; wood < 6; ++wood) Add(GATES[wood], 0, 3, GATE, {{'#', Stick}, {'z', Wooden_Planks, wood}});
  Add(Nether_Brick_Fence, 0, 6, WALL, {{'#', Nether_Brick}});
  Add(Iron_Bars, 0, 16, WALL, {{'#', Iron_Ingot}});
  Add(Item_Frame, 0, 1, RING, {{'#', Stick}, {'x', Leather}});
  Add(Glass_Pane, 0, 16, WALL, {{'#', Glass, 0}});
  Add(Enchantment_Table, 0, 1, " x /y#y/###", {{'#', Obsidian}, {'x', Book}, {'y', Diamond}});
  Add(Anvil, 0, 1, "###/ x /xxx", {{'#', Block_of_Iron}, {'x', Iron_Ingot}});
  Add(Fishing_Rod, 0, 1, "  #/ #x/# x", {{'#', Stick}, {'x', String}});
  Add(Carrot_On_A_Stick, 0, 1, "# / x", {{'#', Carrot_Item}, {'x', Fishing_Rod}});
  Add(Dropper, 0, 1, "###/# #/#x#", {{'#', Cobblestone}, {'x', Redstone}});
  Add(Dispenser, 0, 1, "###/#y#/#x#", {{'#', Cobblestone}, {'x', Redstone}, {'y', Bow}});
  Add(Cauldron, 0, 1, "# #/# #/###", {{'#', Iron_Ingot}});
  Add(Hopper, 0, 1, "# #/#x#/ # ", {{'#', Iron_Ingot}, {'x', Chest}});
  Add(Stone_Pressure_Plate, 0, 1, PLATE, {{'#', Stone, 0}});
  Add(Wooden_Pressure_Plate, 0, 1, PLATE, {{'#', Wooden_Planks}});
  Add(Weighted_Pressure_Plate_Heavy, 0, 1, PLATE, {{'#', Iron_Ingot}});
  Add(Weighted_Pressure_Plate_Light, 0, 1, PLATE, {{'#', Gold_Ingot}});
  Add(Redstone_Torch_active, 0, 1, "# /x ", {{'#', Redstone}, {'x', Stick}});
  Add(Redstone_Repeater_inactive, 0, 1, "   /yxy/zzz",
      {{'x', Redstone}, {'y', Redstone_Torch_active}, {'z', Stone, 0}});
  Add(Tripwire_Hook, 0, 2, " # / x / y ", {{'#', Iron_Ingot}, {'x', Stick}, {'y', Wooden_Planks}});
  Add(Redstone_Comparator, 0, 1, " y /yxy/zzz", {{'x', Nether_Quartz}, {'y', Redstone_Torch_active}, {'z', Stone, 0}});
  Add(Wooden_Button, 0, 1, ONE, {{'#', Wooden_Planks}});
  Add(Stone_Button, 0, 1, ONE, {{'#', Stone, 0}});
  Add(Iron_Ingot, 0, 1, FULL, {{'#', Iron_nugget}});
  Add(Iron_nugget, 0, 9, ONE, {{'#', Iron_Ingot}});
  // The same trade as in AddFoodAndOres with the ingot in another cell. Keys are compared exactly,
  // so a capital X in the grid needs a capital X in the list.
  Add(Gold_Nugget, 0, 9, "  / X", {{'X', Gold_Ingot}});
  Add(Pumpkin, 0, 1, "X /Y ", {{'X', Pumpkin, 1}, {'Y', Torch}});
  Add(Flint_and_Steel, 0, 1, "# / x", {{'#', Iron_Ingot}, {'x', Flint}});
  Add(Snow, 0, 6, "   /   /###", {{'#', Snow_Block}});
  Add(Magma_Cream, 0, 1, "   /#x /   ", {{'#', Slimeball}, {'x', Lava_Bucket}});
  Add(Slime, 0, 1, FULL, {{'#', Slimeball}});
  Add(Sticky_Piston, 0, 1, " # / x /   ", {{'#', Slimeball}, {'x', Piston}});
  Add(Slimeball, 0, 9, MIDDLE, {{'#', Slime}});
  Add(Glass_Bottle, 0, 3, CUP, {{'#', Glass, 0}});
  Add(Lantern, 0, 1, RING, {{'#', Iron_nugget}, {'x', Torch}});
  // The dots belong to no part, so they are empty cells like spaces. That leaves three sticks, one
  // ingot, two strings and a hook to pay.
  Add(Crossbow, 0, 1, "ABA/XYX/.A.", {{'A', Stick}, {'B', Iron_Ingot}, {'X', String}, {'Y', Tripwire_Hook}});
}

void AddVehiclesGlassAndRockets() {
  Add(Boat, 0, 1, "   /#*#/###", {{'#', Wooden_Planks}, {'*', Wooden_Shovel}});
  Add(Minecart, 0, 1, BASIN, {{'#', Iron_Ingot}});
  Add(Rail, 0, 16, "# #/#x#/# #", {{'#', Iron_Ingot}, {'x', Stick}});
  Add(Activator_Rail, 0, 6, "#x#/#y#/#x#", {{'#', Iron_Ingot}, {'x', Stick}, {'y', Redstone_Torch_active}});
  Add(Detector_Rail, 0, 6, "# #/#x#/#y#", {{'#', Iron_Ingot}, {'x', Stone_Pressure_Plate}, {'y', Redstone}});
  Add(Powered_Rail, 0, 6, "# #/#x#/#y#", {{'#', Gold_Ingot}, {'x', Stick}, {'y', Redstone}});
  Add(CartChest, 0, 1, "# /x ", {{'#', Chest}, {'x', Minecart}});
  Add(CartHopper, 0, 1, "# /x ", {{'#', Hopper}, {'x', Minecart}});
  Add(CartTNT, 0, 1, "# /x ", {{'#', TNT}, {'x', Minecart}});
  Add(Lead, 0, 2, "## /#x /  #", {{'#', String}, {'x', Slimeball}});
  // Colours start at 1 because variant 0 is clear glass, which shifts the dye by one against wool:
  // colour 1 takes Dye 15 and colour 16 takes Dye 0.
  for (int colour = 1; colour <= 16; ++colour) {
    Add(Glass, colour, 8, RING, {{'#', Glass, 0}, {'x', Dye, 16 - colour}});
    // There are two ways to a coloured pane: dye eight clear panes, or cut six blocks of glass in
    // that colour into sixteen.
    Add(Glass_Pane, colour, 8, RING, {{'#', Glass_Pane, 0}, {'x', Dye, 16 - colour}});
    Add(Glass_Pane, colour, 16, WALL, {{'#', Glass, colour}});
  }
  // Counting from 0 again, hence 15 - colour. Four Sand, four Gravel and one dye make eight; Sand
  // 1 is refused.
  for (int colour = 0; colour < 16; ++colour)
    Add(Concrete_Powder, colour, 8, "#xx/xxy/yyy", {{'#', Dye, 15 - colour}, {'x', Sand, 0}, {'y', Gravel}});
  Add(Concrete_Powder, 11, 8, "#xx/xxy/yyy", {{'#', Lapis_Lazuli}, {'x', Sand, 0}, {'y', Gravel}});

  constexpr const char* PLAIN[] = {" y /x  /   ", " y /xy /   ", " y /xy / y "};  // by the amount of gunpowder
  constexpr const char* COLOURED[] = {" y /x #/   ", " y /xy#/   ", " y /xy#/ y "};
  // Variants are laid out power by power. With 17 looks, power 2 starts at 34, and its colour 5 is
  // 34 + 5 = 39. Look 0 of a power is the plain rocket, which takes no dye, so the coloured ones
  // count from 1.
  constexpr int LOOKS = ItemSet::RocketCount / 3;  // of each power: plain, and in sixteen colours
  for (int power = 0; power < 3; ++power) Add(Rocket, LOOKS * power, 3, PLAIN[power], {{'x', Paper}, {'y', Gunpowder}});
  for (int power = 0; power < 3; ++power)
    for (int colour = 1; colour <= 16; ++colour)
      Add(Rocket, LOOKS * power + colour, 3, COLOURED[power],
          {{'x', Paper}, {'y', Gunpowder}, {'#', Dye, 16 - colour}});
}

void AddSlopes() {
  // Here first moves the block's variants to their own stretch of the slope's numbers: Sand with
  // count 2 and first 3 gives slopes 3 and 4. One block makes one slope.
  const auto all = [](KitloCore::ItemId slope, KitloCore::ItemId block, int count, int first = 0) {
    for (int variant = 0; variant < count; ++variant) Add(slope, first + variant, 1, MIDDLE, {{'#', block, variant}});
  };
  all(SlopeWood, Wood, 6);
  all(SlopeStone, Stone, 7);
  all(SlopeConcrete, Concrete, 16);
  all(SlopeConcretePowder, Concrete_Powder, 16);
  all(SlopeWoodenPlanks, Wooden_Planks, 6);
  all(SlopeStainedClay, Stained_Clay, 16);
  all(SlopeGlass, Glass, 17);
  all(SlopeWool, Wool, 16);
  // SlopeSpecial gathers blocks of many kinds under one item, so their stretches must not overlap:
  // Dirt has 0 to 2, Sand 3 and 4, Sandstone 5 to 7, and Block_of_Quartz with 28 to 30 lies
  // between the numbers in REST.
  all(SlopeSpecial, Dirt, 3, 0);
  all(SlopeSpecial, Sand, 2, 3);
  all(SlopeSpecial, Sandstone, 3, 5);
  all(SlopeSpecial, Red_Sandstone, 3, 8);
  all(SlopeSpecial, Stone_Bricks, 3, 11);
  all(SlopeSpecial, Block_of_Quartz, 3, 28);
  // Blocks with one slope each. No variant is passed, so any variant of the block will do. The
  // furnace recipes name number 33 directly, so it cannot be moved here alone.
  constexpr std::pair<int, KitloCore::ItemId> REST[] = {
      {15, Soul_Sand_Block},   {16, Snow_Block},   {17, Ice},
      {18, Packed_Ice},        {19, Obsidian},     {20, Glowstone},
      {21, Clay_Block},        {22, Moss_Stone},   {23, Mycelium},
      {24, Netherrack},        {25, Bricks},       {26, Magma_Block},
      {27, Nether_Wart_Block}, {31, Nether_Brick}, {32, Red_Nether_Brick},
      {33, Cobblestone},       {34, Hardened_Clay}};
  for (auto [variant, block] : REST) Add(SlopeSpecial, variant, 1, MIDDLE, {{'#', block}});
}

void AddTheRest() {
  // One recipe for each fuel. Coal is given without a variant, so Coal 1 smelted from Wood serves
  // as well.
  for (KitloCore::ItemId fuel : {Wood, Wooden_Planks})
    Add(Campfire, 0, 1, " x /xyx/zzz", {{'x', Stick}, {'y', Coal}, {'z', fuel}});
  Add(Shield, 0, 1, "#x#/###/ # ", {{'#', Wooden_Planks}, {'x', Iron_Ingot}});
  Add(Beacon, 0, 1, "###/#x#/yyy", {{'#', Glass, 0}, {'x', NetherStar}, {'y', Obsidian}});
  Add(Trident, 0, 1, "###/ x / x ", {{'#', Diamond}, {'x', Block_of_Iron}});
  Add(Armor_Stand, 0, 1, "###/ # /#x#", {{'#', Stick}, {'x', Stone_Slab}});
  constexpr int LAST_STAIRS = ItemSet::StoneStairsCount - 1;
  // The stairs begin at Stone 1, so variant 0 is made of Stone 1, variant 1 of Stone 2 and so on.
  // The last variant is made of Stone_Bricks 3, another kind, and therefore stands outside the
  // loop.
  for (int variant = 0; variant < LAST_STAIRS; ++variant)
    Add(Stone_Stairs, variant, 4, STAIRS, {{'#', Stone, variant + 1}});
  Add(Stone_Stairs, LAST_STAIRS, 4, STAIRS, {{'#', Stone_Bricks, 3}});
  Add(MossStone_Stairs, 0, 4, STAIRS, {{'#', Moss_Stone}});
  Add(Snow_Stairs, 0, 4, STAIRS, {{'#', Snow_Block}});
}

}  // namespace

// AddRecipe numbers recipes as they come, so the order of these calls also fixes the ids. A recipe
// inserted anywhere but at the end shifts the ids of those behind it.
void AddCraftingRecipes() {
  AddWoodAndStone();
  AddColouredBlocksAndBricks();
  AddDyes();
  AddFoodAndOres();
  AddHomeAndCircuits();
  AddVehiclesGlassAndRockets();
  AddSlopes();
  AddTheRest();
}

}  // namespace Qel::Quarvo
