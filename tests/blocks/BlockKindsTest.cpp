/*
 * Writes the properties of the block kinds as text and compares it with a golden file, so that a
 * changed property shows up as a changed line. AllKinds walks the ids and their variants and has
 * Describe put each distinct block into words. Describe names only what differs from a block of a
 * default kind, which keeps the lines short. A change to the wording here alters the golden text
 * just as a change to a kind does.
 */
#include <gtest/gtest.h>

#include <map>
#include <sstream>

#include "blocks/BlockSet.h"
#include "blocks/kinds/Families.h"
#include "tests/support/Golden.h"

namespace Qel::Quarvo {
namespace {

// Describe looks a shape up by the number of its BlockType, so the numbers in this list have to
// agree with that enum. The table is built once, on the first call.
const KitloCore::EnumNames& ShapeNames() {
  static const KitloCore::EnumNames names(
      "Regular = 0, Liquid = 1, Cross = 2, Flat = 3, Bed = 4, Door = 5, Stairs = 6, FlatInMiddle = 7, Slab = 8, "
      "VerticalSlab = 9, SlabInMiddle = 10, Torch = 11, Fire = 12, Fence = 13, FenceGate = 14, BackFace = 15, "
      "TrapDoor = 16, Cocoa = 17, LilyPad = 18, Sign = 19, WallSign = 20, FlowerPot = 21, Cake = 22, Painting = 23, "
      "GlassPlane = 24, ItemFrame = 25, Anvil = 26, Lever = 27, Redstone = 28, Redstone_Repeater = 29, Button = 30, "
      "Tripwire_Hook = 31, Tripwire = 32, Piston = 33, PistonHead = 34, Cauldron = 35, BrewingStand = 36, "
      "RedstoneComparator = 37, Rail = 38, Hopper = 39, Furniture = 40, Slope = 41, Lantern = 42, Campfire = 43");
  return names;
}

const KitloCore::EnumNames& SubmeshNames() {
  static const KitloCore::EnumNames names(
      "Opaque = 0, Cutout = 1, Transparent = 2, Leaves = 3, Water = 4, Lava = 5, Fire = 6, Painting = 7");
  return names;
}

// Joins the members in the order of ValuesOf, with a slash before each but the first. An empty set
// reads as "nothing", so that its entry does not end in a blank.
template <class E>
std::string Members(EnumSet<E> set) {
  std::string text;
  for (E member : KitloCore::ValuesOf<E>()) {
    if (set.Contains(member)) text += (text.empty() ? "" : "/") + ToString(member);
  }
  return text.empty() ? "nothing" : text;
}

std::string Describe(const Block& block) {
  // A kind without ids, otherwise left at its defaults, is the measure for what counts as
  // ordinary.
  static const BlockKind ORDINARY = {.Ids = {}};
  static const Block ordinary(ORDINARY);
  std::ostringstream text;
  auto differs = [&](auto get) { return get(block) != get(ordinary); };
// These macros use the local names block, ordinary, text and differs, so they work only inside
// this function. Each piece of text begins with a comma and a blank, which the return statement
// relies on.
#define NUMBER(name, words) \
  if (differs([](const Block& b) { return b.name(); })) text << ", " words " " << block.name()
#define FLAG(name, yes, no) \
  if (differs([](const Block& b) { return b.name(); })) text << ", " << (block.name() ? yes : no)
#define MEMBER(name, words) \
  if (differs([](const Block& b) { return b.name(); })) text << ", " words " " << ToString(block.name())
#define SET(name, words) \
  if (!(block.name() == ordinary.name())) text << ", " words " " << Members(block.name())
  FLAG(IsCube, "cube", "no cube");
  FLAG(IsCollider, "solid", "no collider");
  FLAG(IsTransparent, "seen through", "opaque");
  FLAG(IsTransparentForLight, "lets light through", "dark");
  FLAG(IsLiquid, "liquid", "dry");
  FLAG(IsDestroyable, "destroyable", "indestructible");
  FLAG(CanEvolve, "evolves", "constant");
  NUMBER(Hardness, "hardness");
  SET(HarvestTools, "tools");
  SET(HarvestWeapons, "weapons");
  SET(HarvestMaterials, "materials");
  SET(DiggingAccelerators, "faster with");
  // Marks a block that yields nothing to the bare hand although its tools include None; the sets
  // printed above would suggest the opposite.
  if (!block.CanDrop(ToolType::None, WeaponType::None, ItemMaterial::None) &&
      block.HarvestTools().Contains(ToolType::None)) {
    text << ", never drops";
  }
  MEMBER(SlabType, "slab");
  // std::hex stays in force on the stream, so without the std::dec a later light level of 15 would
  // be written as f.
  if (block.SolidFaces() != ordinary.SolidFaces())
    text << ", holds on faces 0x" << std::hex << int(block.SolidFaces()) << std::dec;
  FLAG(CanLevitate, "levitates", "falls");
  FLAG(DestroyAfterFall, "breaks when it lands", "lands whole");
  FLAG(IsLikeVines, "hangs", "stands");
  if (block.BlockType() != ordinary.BlockType()) text << ", shape " << ShapeNames().Name(int(block.BlockType()));
  NUMBER(MaxDecorId, "variants to");
  MEMBER(SoundWhenBlockIsDug, "dig");
  // The step sound is measured against the block's own dig sound, not the ordinary one, so it is
  // mentioned only where the two differ.
  if (block.SoundStepBlock() != block.SoundWhenBlockIsDug()) text << ", step " << ToString(block.SoundStepBlock());
  MEMBER(SoundWhenBlockIsDestroyed, "break");
  MEMBER(SoundWhenBlockIsBuilt, "place");
  if (block.SubMeshId() != ordinary.SubMeshId()) text << ", drawn as " << SubmeshNames().Name(int(block.SubMeshId()));
  NUMBER(ExplosionPower, "explodes with");
  NUMBER(BlastResistance, "blast");
  NUMBER(FireEncouragement, "feeds fire");
  NUMBER(Flammability, "burns");
  FLAG(CanGetFireFromLava, "lit by lava", "safe from lava");
  FLAG(SilkTouch, "silk touch", "no silk touch");
  NUMBER(LightLevel, "light");
  NUMBER(SkyLightReduction, "absorbs sky light");
  NUMBER(BlockLightReduction, "absorbs block light");
  FLAG(BuildProtectionEnable, "protected", "free");
  NUMBER(BuildCooldown, "cooldown");
  FLAG(CanBeIgnitedWithFlintAndSteel, "ignitable", "not ignitable");
  FLAG(CanRotate, "faces the player", "fixed");
  NUMBER(PowerLevel, "power");
  NUMBER(TransmissionDelay, "delay");
  // Cuts the comma and blank before the first piece. A block without any difference has no text to
  // cut and is called ordinary.
  return text.str().empty() ? "ordinary" : text.str().substr(2);
}

std::string AllKinds() {
  std::map<std::pair<int, int>, std::string> lines;
  for (ItemId id : KitloCore::ValuesOf<ItemId>()) {
    // GetBlock answers with the Void block for an id that is no block. Comparing addresses filters
    // those ids out, and Void itself is let through once.
    if (id != ItemId::Void && &BlockSet::GetBlock(id, 0) == &BlockSet::GetBlock(ItemId::Void, 0)) continue;
    const Block* last = nullptr;
    for (int decorId = 0; decorId < 256; ++decorId) {
      const Block& block = BlockSet::GetBlock(id, decorId);
      // A variant gets a line only if its block is neither that of variant 0 nor the one listed
      // last. Skipping leaves last unchanged: for blocks A, B, A, B just the variants 0 and 1 are
      // listed.
      if (decorId > 0 && (&block == last || &block == &BlockSet::GetBlock(id, 0))) continue;
      last = &block;
      lines[{int(id), decorId}] =
          ToString(id) + (decorId ? " " + std::to_string(decorId) : "") + ": " + Describe(block);
    }
  }
  std::string text;
  // The map is sorted by id and then variant, so the text does not depend on the order in which
  // ValuesOf gives the ids.
  for (const auto& [place, line] : lines) text += line + "\n";
  return text;
}

TEST(BlockKinds, AreAsWrittenDown) { Testing::ExpectGolden(AllKinds(), "blocks/BlockKinds.txt"); }

}  // namespace
}  // namespace Qel::Quarvo
