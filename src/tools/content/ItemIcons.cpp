#include "tools/content/ItemIcons.h"

#include <algorithm>
#include <stdexcept>

#include "blocks/Block.h"
#include "engine/base/Words.h"
#include "engine/platform/Files.h"
#include "helpers/values/Constants.h"
#include "items/ItemSet.h"
#include "tools/content/BlockPainter.h"
#include "tools/content/Lettering.h"
#include "tools/content/Lines.h"
#include "tools/content/PictureBook.h"
#include "tools/content/Recipes.h"
#include "tools/content/TileAtlas.h"

namespace Qel::Quarvo {
namespace {

using Native::BlockType;

constexpr int POTIONS = 19;

int VariantsOf(ItemId id) {
  switch (id) {
    case ItemId::Furniture:  // painted in the game, from what players have built
      return 0;
    case ItemId::Rocket:
      return Constants::RocketColors;
    case ItemId::Potion:
    case ItemId::Splash_Potion:
    case ItemId::Arrow:
      return POTIONS;
    default:
      return ItemSet::GetVariantCount(id);
  }
}

// Whether an item is one shape in many colours.
bool IsDyed(ItemId id) {
  constexpr ItemId DYED[] = {ItemId::Dye,   ItemId::Potion, ItemId::Splash_Potion,
                             ItemId::Arrow, ItemId::Rocket, ItemId::Spawn_Egg};
  return std::ranges::find(DYED, id) != std::end(DYED);
}

// Whether an item is shown as a block, as the game does in the player's hand.
bool IsDrawnAsBlock(const Item& item) {
  constexpr BlockType FLAT[] = {BlockType::Flat,     BlockType::Bed,   BlockType::Door,     BlockType::Torch,
                                BlockType::LilyPad,  BlockType::Sign,  BlockType::Painting, BlockType::ItemFrame,
                                BlockType::Redstone, BlockType::Button};
  return item.IsBlock && std::ranges::find(FLAT, item.BlockDataBlock().BlockType()) == std::end(FLAT);
}

// Single bits, joined with | when a block has both arms.
constexpr int TO_EAST = 4, TO_WEST = 1;  // arms of fences, walls and bars

// A block in the pose that shows best what it is: walls and bars with both arms, slopes from below, trapdoors on the
// floor.
BlockData Posed(const Item& item) {
  const BlockData block = item.MakeBlockData();
  switch (item.BlockDataBlock().BlockType()) {
    case BlockType::Fence:
    case BlockType::GlassPlane:
      return block.WithAdditional(TO_EAST | TO_WEST);
    case BlockType::Slope:
    case BlockType::TrapDoor:
      return block.WithAdditional(2);
    default:
      return block;
  }
}

// The picture of a block. A fence needs two posts with the rails between them, and is slim, or nothing would show
// through.
Pixmap PaintBlock(const BlockPainter& blocks, const Item& item) {
  // Cobblestone walls have the block type of fences too, but are painted as one block with both
  // arms. Real fences are two blocks, the first with its arm to the east and the second with its
  // arm to the west, so that the rails join between the posts.
  if (item.BlockDataBlock().BlockType() != BlockType::Fence || item.ItemId == ItemId::Cobblestone_Wall)
    return blocks.Paint({Posed(item)});
  const BlockData post = item.MakeBlockData();
  return blocks.Paint({post.WithAdditional(TO_EAST), post.WithAdditional(TO_WEST)}, 0.35f);
}

// The search starts from the beginning after each replacement, so `by` must not contain `word`, or
// the loop would not end.
void Replace(std::string& text, std::string_view word, const std::string& by) {
  for (size_t at; (at = text.find(word)) != text.npos;) text.replace(at, word.size(), by);
}

std::string ColorName(int color) { return KitloCore::ToString(KitloCore::ColorId(color)); }

// {dye}, {rocket} and {potion} stand for the colour of the variant.
std::string Filled(std::string recipe, const Item& item, Palette& colors) {
  // Variants of dye count against the colours: variant 0 takes colour 15, variant 15 takes colour
  // 0. Rockets are shifted by one instead, since their variant 0 is the plain one: variant 1 takes
  // colour 0.
  Replace(recipe, "{dye}", ColorName(15 - item.DecorId));
  Replace(recipe, "{rocket}", item.DecorId == 0 ? "birch" : ColorName(item.DecorId - 1));
  // The potion's colour is looked up and declared in the palette only if the recipe asks for it;
  // other items pass through here as well.
  if (recipe.find("{potion}") != recipe.npos)
    Replace(recipe, "{potion}", colors.Declare(item.ItemProperties.Potion.Color()));
  Replace(recipe, "{variant}", std::to_string(item.DecorId));
  return recipe;
}

}  // namespace

// A prototype counts only if it bears the very id and variant that were asked for. Where the
// catalogue answers with the prototype of another variant, this keeps the same picture from being
// listed twice.
std::vector<const Item*> ItemsWithIcons() {
  std::vector<const Item*> items;
  for (ItemId id : KitloCore::ValuesOf<ItemId>())
    for (int decor = 0; decor < VariantsOf(id); ++decor)
      if (const Item* item = ItemSet::HasItem(id, decor) ? ItemSet::GetItem(id, decor) : nullptr;
          item && item->ItemId == id && item->DecorId == decor)
        items.push_back(item);
  return items;
}

// The first equals sign ends the name, so a recipe may contain more of them. A star is dropped:
// "icon Dye * = ..." and "icon Dye = ..." both get the key "Dye" and count as a duplicate, while
// "icon Dye 3 = ..." gets "Dye 3". A file that cannot be read gives no rules; a malformed line, an
// unknown item or a duplicate throws with its line number.
ItemIcons::Rules ItemIcons::ReadRules(const std::filesystem::path& file) {
  const std::string text = Engine::Files::ReadText(file).value_or("");
  Rules rules;
  for (const Line& line : ReadLines(text)) {
    const size_t sign = line.Text.find('=');
    std::vector<std::string_view> names = Engine::Words(std::string_view(line.Text).substr(0, sign));
    const bool isRule = names.size() >= 2 && names.size() <= 3 && names[0] == "icon" && sign != line.Text.npos;
    if (!isRule || !KitloCore::FromName<ItemId>(names[1]))
      throw std::runtime_error("icons.txt:" + std::to_string(line.Number) + ": no icon: " + line.Text);
    const std::string name =
        std::string(names[1]) + (names.size() == 3 && names[2] != "*" ? " " + std::string(names[2]) : "");
    if (!rules.emplace(name, line.Text.substr(sign + 1)).second)
      throw std::runtime_error("icons.txt:" + std::to_string(line.Number) + ": there are two of " + name);
  }
  return rules;
}

// The rule for the exact variant goes before the one for the whole kind, so "Dye 3" beats "Dye".
// Plants without a rule show the first cell of their tile, found by way of the remap table.
Pixmap ItemIcons::PaintFlat(PictureBook& book, const TileAtlas& tiles, const Rules& rules, const Item& item) {
  const std::string kind = KitloCore::ToString(item.ItemId), name = kind + " " + std::to_string(item.DecorId);
  auto rule = rules.find(name);
  if (rule == rules.end()) rule = rules.find(kind);
  if (rule != rules.end()) return Paint(book, name, Filled(rule->second, item, book.Colors()));
  if (item.IsBlock && item.BlockDataBlock().BlockType() == BlockType::Cross) {
    const size_t tile = TileMap::remap_table()[size_t(TileMap::GetTileID(item.ItemId, item.DecorId))];
    return tiles.CutCell(tiles.Cells()[tile][0]);
  }
  _missing.push_back(name);
  return StandIn(kind);
}

ItemIcons::ItemIcons(PictureBook& book, const TileAtlas& tiles, const std::filesystem::path& file) {
  const Rules rules = ReadRules(file);
  const BlockPainter blocks(book, tiles);
  for (const Item* item : ItemsWithIcons()) {
    const std::string kind = KitloCore::ToString(item->ItemId);
    // Cross-shaped plants pass IsDrawnAsBlock, so they are taken out here to reach their tile in
    // PaintFlat.
    const bool isBlock = IsDrawnAsBlock(*item) && item->BlockDataBlock().BlockType() != BlockType::Cross &&
                         !rules.contains(kind) && !rules.contains(kind + " " + std::to_string(item->DecorId));
    std::string name = std::to_string(int(item->ItemId));
    if (item->DecorId > 0) name += "_" + std::to_string(item->DecorId);
    const Kind sheet = isBlock ? Kind::Block : IsDyed(item->ItemId) ? Kind::Dyed : Kind::Flat;
    _icons.push_back({item, name, isBlock ? PaintBlock(blocks, *item) : PaintFlat(book, tiles, rules, *item), sheet});
    const Pixmap& picture = _icons.back().Picture;
    // Pack lays flat icons out in a fixed grid of cells, where a picture of another size would
    // overlap its neighbours or leave a gap.
    if (!isBlock && (picture.Width != Pixmap::CELL || picture.Height != Pixmap::CELL))
      throw std::runtime_error("The icon of " + kind + " is not 16 x 16 pixels");
  }
}

// Rows are filled from the top, 32 icons each, but the table counts y from the bottom. With 40
// flat icons the sheet is (40 + 31) / 32 = 2 rows or 32 pixels high; the icon at place 33 is
// pasted at x 16, y 16 and listed as "16 0 16 16".
ItemIcons::Sheet ItemIcons::Pack(Kind kind) const {
  constexpr int COLUMNS = 32;
  const int size = kind == Kind::Block ? 2 * Pixmap::CELL : Pixmap::CELL;
  const int count = int(std::ranges::count(_icons, kind, &Icon::Kind));
  const int height = (count + COLUMNS - 1) / COLUMNS * size;
  Sheet sheet{Pixmap(COLUMNS * size, height), "<Atlas>\n"};
  int place = 0;
  for (const Icon& icon : _icons) {
    if (icon.Kind != kind) continue;
    const int x = place % COLUMNS * size, y = place / COLUMNS * size;
    sheet.Picture.Paste(icon.Picture, x, y);
    sheet.Table += "  <Sprite name=\"" + icon.Name + "\" rect=\"" + std::to_string(x) + " " +
                   std::to_string(height - y - size) + " " + std::to_string(size) + " " + std::to_string(size) +
                   "\"/>\n";
    ++place;
  }
  sheet.Table += "</Atlas>\n";
  return sheet;
}

}  // namespace Qel::Quarvo
