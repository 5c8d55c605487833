/*
 * Writes a saved world in an old format, byte by byte. WriteOldWorld makes the folder, fills it
 * with columns of two dimensions and adds the file "level", which holds the player as well. An
 * OldColumn gathers blocks and records, and its Store turns them into sections that
 * MakeLegacyStore packs. Fields carry no names, so their order and width are the format: a field
 * moved, widened or left out shifts all that follows in its record.
 */
#include "benchmarks/OldWorld.h"

#include <bit>

#include "engine/platform/Files.h"
#include "helpers/paths/PathHelper.h"
#include "native/Packer.h"
#include "native/Section.h"

namespace Qel::Quarvo {

using Native::BlockData;

namespace {

// The section types of records that a column can hold several of. Store writes the remaining types
// as plain numbers.
enum OldSection : int32_t { OldItems = 5, OldEntities = 6, OldTiles = 7 };
// Sends the bits through the writer's path for integers, so a float gets the same byte order as an
// int32_t.
void WriteFloat(ByteWriter& out, float value) { out.Write(std::bit_cast<int32_t>(value)); }

void WriteShortText(ByteWriter& out, std::string_view text) {
  // The length has 16 bits, so a text must stay below 65536 bytes.
  out.Write(uint16_t(text.size()));
  out.WriteText(text);
}

// A field of fixed width without a length, filled up with zeros. The text must not be longer than
// count: the difference is unsigned and would wrap to a huge number.
void WriteLetters(ByteWriter& out, std::string_view text, size_t count) {
  out.WriteText(text);
  out.WriteZeros(count - text.size());
}

}  // namespace

// After a short head with the number of sections, each section has its type, its size unpacked,
// its size packed and then the packed bytes. The packed size is what leads to the next section.
std::vector<uint8_t> MakeLegacyStore(const std::vector<LegacySection>& sections) {
  ByteWriter out;
  out(int32_t(0x51524353), uint8_t(1), int32_t(sections.size()));
  for (const LegacySection& section : sections) {
    std::vector<std::byte> packed;
    Native::PackBytes(std::as_bytes(std::span(section.Bytes)), packed);
    out(section.Type, int32_t(section.Bytes.size()), int32_t(packed.size()));
    out.WriteBytes({reinterpret_cast<const uint8_t*>(packed.data()), packed.size()});
  }
  return out.Take();
}

void WriteOldItem(ByteWriter& out, const OldItem& item) {
  // Remembered because an item may begin anywhere in the buffer; the padding at the end is counted
  // from here.
  const size_t start = out.Size();
  // There is no field for the kind of item here: any durability above 0 makes it a sword. With 0,
  // all four wear values are 0.
  const bool isSword = item.Durability > 0, isNamed = !item.Name.empty();
  for (float wear : {item.Durability, isSword ? 250.0f : 0.0f, isSword ? 6.0f : 0.0f, isSword ? 6.0f : 0.0f})
    WriteFloat(out, wear);
  out(int32_t(0), int32_t(0), int16_t(item.Id), int16_t(0));  // points, experience, burning time
  // Bit 0 marks the sword and bit 7 a name that follows, so a named sword has 129.
  out(uint8_t(int(isSword) | (isNamed ? 128 : 0)), uint8_t(isSword ? 1 : 0), uint8_t(isSword ? 3 : 0));
  // Count and decor are cut to one byte each, so they must not exceed 255.
  out(uint8_t(item.Count), uint8_t(64), uint8_t(9), uint8_t(item.Decor), uint8_t(0));
  // An item without a name ends here, without padding.
  if (!isNamed) return;
  out(int32_t(1), int32_t(item.Name.size()));
  out.WriteText(item.Name);
  // Fills the record up to a multiple of 4: one of 49 bytes gets 3 zeros. The outer remainder
  // turns 4 into 0 for a record that already fits.
  out.WriteZeros((4 - (out.Size() - start) % 4) % 4);
}

void WriteOldHead(ByteWriter& out, EntityId id, int version, Vector3i place, int guid) {
  // The top bit tells that common data follows, so a version must be below 128.
  out(uint8_t(version | (guid ? 128 : 0)), uint8_t(id), place);
  WriteFloat(out, 90);
  // With a guid of 0 the head ends here, and the fields of the kind would come next.
  if (!guid) return;
  out(int16_t(7), int16_t(1));                                             // its version; an effect
  out(int16_t(3), int16_t(1), int64_t(200), int64_t(400));                 // kind, level, left, in all
  out(int16_t(0), int16_t(0), int16_t(1));                                 // lead, dimension, spawned on the surface
  // The id has room for four numbers; the same guid fills them all.
  for (int i = 0; i < 4; ++i) out.Write(int32_t(guid));                    // its id
  out(int64_t(1), int32_t(0));                                             // time, looks
}

// --- A column

OldColumn::OldColumn(const Chunk2i& place)
    : _place(place), _blocks(Native::COLUMN_CELLS), _guid(1 + (place.Pos.x * 64 + place.Pos.z) * 2 + int(place.Dimension)) {
  using enum ItemId;
  // A layer has 256 cells, so the index shifted by 8 is the height: cell 1280 is the first of
  // layer 5, the grass. Below are bedrock in layer 0 and dirt in layers 1 to 4.
  for (int i = 0; i < Native::COLUMN_CELLS; ++i) {
    const int y = i >> 8;
    _blocks[size_t(i)] = BlockData(y == 0 ? Bedrock : y < GROUND ? Dirt : y == GROUND ? Grass_Block : Air, 0);
  }
}

void OldColumn::Set(Vector3i place, BlockData block) {
  // Takes places counted from the column's corner and does not check them; records hold places in
  // the world instead, by way of ToWorld.
  _blocks[size_t(Native::CellIndex(place.x, place.y, place.z))] = block;
}

Vector3i OldColumn::ToWorld(Vector3i place) const { return {_place.Pos.x + place.x, place.y, _place.Pos.z + place.z}; }

// The reference points into a vector that the next Add may move. Finish one record before starting
// another, as MakeOldHome does.
ByteWriter& OldColumn::Add(int32_t section) { return _records.emplace_back(section, ByteWriter(256)).second; }

ByteWriter& OldColumn::AddTile(Vector3i place, ItemId id, int count) {
  ByteWriter& out = Add(OldTiles);
  out(int16_t(id), ToWorld(place), int32_t(count));
  return out;
}

ByteWriter& OldColumn::AddEntity(EntityId id, int version, Vector3i place) {
  ByteWriter& out = Add(OldEntities);
  // The guid is counted up before use, so entities of one column get successive numbers. As it is
  // not 0 for them, the head includes the common data.
  WriteOldHead(out, id, version, ToWorld(place), ++_guid);
  return out;
}

void OldColumn::AddLyingItem(Vector3i place, const OldItem& item) {
  // The item comes first here and its place after it, other than in the records of tiles and
  // entities.
  ByteWriter& out = Add(OldItems);
  WriteOldItem(out, item);
  const Vector3i at = ToWorld(place);
  // Floats at the middle of the cell: a block at 8 gives 8.5, one at -16 gives -15.5.
  for (int part : {at.x, at.y, at.z}) WriteFloat(out, float(part) + 0.5f);
  for (int i = 0; i < 6; ++i) WriteFloat(out, 0);  // how it and its mesh are turned
  out(int16_t(20), uint8_t(1));                    // age; on the ground
}

std::vector<uint8_t> OldColumn::Store(bool isOfFirstBuilds) const {
  std::vector<uint8_t> blocks;
  // Copies the first 6 or 8 bytes of each block as it lies in memory. A change to the layout of
  // BlockData therefore changes what these files contain.
  const size_t size = isOfFirstBuilds ? 6 : 8;
  for (const BlockData& block : _blocks) {
    const auto* bytes = reinterpret_cast<const uint8_t*>(&block);
    blocks.insert(blocks.end(), bytes, bytes + size);
  }
  ByteWriter counters, biome, head;
  counters(int32_t(9), int32_t(0));
  biome.Write(int32_t(1));
  head.WriteZeros(20);
  head(int32_t(30), uint8_t(1));
  // The blocks have a type of their own for each width, 3 for six bytes and 100 for eight; type
  // and width must change together.
  std::vector<LegacySection> sections = {{101, counters.Take()},
                                         {102, biome.Take()},
                                         {0, head.Take()},
                                         {isOfFirstBuilds ? 3 : 100, std::move(blocks)},
                                         {1, std::vector<uint8_t>(Native::COLUMN_AREA, 1)}};
  // Each record becomes a section of its own, in the order of adding, so types 5 to 7 may occur
  // repeatedly. The bytes are copied, which leaves the column as it was for another Store.
  for (const auto& [section, record] : _records)
    sections.push_back({section, {record.Bytes().begin(), record.Bytes().end()}});
  return MakeLegacyStore(sections);
}

// --- A column with one of everything

OldColumn MakeOldHome(const Chunk2i& place) {
  using enum ItemId;
  // FLOOR is the first layer above the grass. NAMED is the top bit of the count; where it is set,
  // a 1 and the text of the name follow before the items.
  constexpr int FLOOR = OldColumn::GROUND + 1, NAMED = INT32_MIN;
  OldColumn home(place);
  // Sets the block and returns its place, so that the record added with it is sure to lie at the
  // same spot.
  const auto put = [&](int x, int z, BlockData block) {
    home.Set({x, FLOOR, z}, block);
    return Vector3i(x, FLOOR, z);
  };
  const auto south = [](ItemId id, uint8_t decor = 0) { return BlockData(id, decor).WithFace(KitloCore::Direction::South); };

  // The lower bits, 3, are the number of items written below; keep both in step.
  ByteWriter& chest = home.AddTile(put(2, 3, south(Chest)), Chest, NAMED | 3);
  chest.Write(int16_t(1));
  WriteShortText(chest, "Treasure");
  WriteOldItem(chest, {.Id = Apple, .Count = 5});
  WriteOldItem(chest, {.Id = Iron_Sword, .Name = "Sting", .Durability = 100});
  WriteOldItem(chest, {.Id = Dye, .Count = 7, .Decor = 4});

  // The block is the burning kind, while the record goes by the id of the plain furnace.
  ByteWriter& furnace = home.AddTile(put(4, 3, south(Burning_Furnace)), Furnace, 1 | 2);
  furnace(int32_t(800), int32_t(50), int64_t(0));
  WriteOldItem(furnace, {.Id = Iron_Ore, .Count = 10});
  WriteOldItem(furnace, {.Id = Coal, .Count = 3});

  ByteWriter& stand = home.AddTile(put(6, 3, BlockData(Brewing_stand, 0)), Brewing_stand, NAMED | 2);
  stand.Write(int16_t(1));
  WriteShortText(stand, "Alchemy");
  stand(int32_t(0), int32_t(0), int64_t(0));
  WriteOldItem(stand, {.Id = Potion});

  const std::string text = "Welcome back";
  // The count is the length of the text, 12 here. The text itself is written without a length.
  ByteWriter& sign = home.AddTile(put(8, 3, BlockData(Standing_Sign, 0)), Standing_Sign, int(text.size()));
  sign.Write(int32_t(0));
  sign.WriteText(text);
  // The block that the sign beside it hangs on; the frame further on gets one too.
  put(10, 2, BlockData(Cobblestone, 0));
  const BlockData onWall = BlockData(Wall_Sign, 0).WithOverlay(KitloCore::Direction::North).WithWidth(1);
  // The block is a Wall_Sign, but its record has the id of the standing one.
  ByteWriter& wallSign = home.AddTile(put(10, 3, onWall), Standing_Sign, int(text.size()));
  wallSign.Write(int32_t(0));
  wallSign.WriteText(text);

  put(12, 2, BlockData(Cobblestone, 0));
  const BlockData hung = BlockData(Item_Frame, 0).WithOverlay(KitloCore::Direction::North).WithWidth(1);
  ByteWriter& frame = home.AddTile(put(12, 3, hung), Item_Frame, 1);
  frame(int32_t(0), uint8_t(2));
  WriteOldItem(frame, {.Id = Apple});

  home.AddTile(put(2, 7, BlockData(Monster_Spawner, 0)), Monster_Spawner, 0)(int32_t(300), int32_t(EntityId::Pig));

  ByteWriter& cauldron = home.AddTile(put(4, 7, BlockData(Cauldron, 0)), Cauldron, 0);
  cauldron(uint8_t(2), uint8_t(0), int16_t(0));
  cauldron.WriteLittle(int32_t(0));
  cauldron(uint8_t(0), uint8_t(0), int32_t(0));

  const ItemId boxes[] = {Dispenser, Dropper, Hopper};
  // The boxes hold 10, 11 and 12 arrows, so a mix-up between them would show.
  for (int i = 0; i < 3; ++i)
    WriteOldItem(home.AddTile(put(6 + i * 2, 7, south(boxes[i])), boxes[i], 1), {.Id = Arrow, .Count = 10 + i});
  home.AddTile(put(12, 7, BlockData(Enchantment_Table, 0)), Enchantment_Table, 0);
  home.AddTile(put(14, 7, BlockData(Torch, 0)), Torch, 0);

  // Ice that lay on water as a thin sheet.
  home.Set({14, OldColumn::GROUND, 12}, BlockData(Flowing_Water, 0));
  home.Set({14, FLOOR, 12}, BlockData(Ice, 0).WithHeight(0));

  // Behind the common head each kind has its own fields, some by Write and some by WriteLittle.
  // Which of the two is used belongs to the format as much as the order does.
  ByteWriter& dog = home.AddEntity(EntityId::Wolf, 3, {3, FLOOR, 11});
  dog.Write(int32_t(1));
  // The same letters stand in the record of the player and on the horse; change them together.
  WriteLetters(dog, "old123", 6);
  dog.WriteLittle(int16_t(0));
  dog.WriteLittle(8.0f);
  dog.WriteLittle(int32_t(4));

  ByteWriter& horse = home.AddEntity(EntityId::Horse, 5, {6, FLOOR, 11});
  horse(uint8_t(1), uint8_t(100));
  WriteLetters(horse, "old123", 6);
  horse.WriteLittle(int16_t(0));
  horse.WriteLittle(20.0f);
  horse.WriteLittle(int16_t(2));
  horse.WriteLittle(int16_t(1));

  ByteWriter& trader = home.AddEntity(EntityId::Librarian, 3, {9, FLOOR, 11});
  trader.Write(uint8_t(2));
  trader.WriteLittle(int32_t(30));
  trader.WriteLittle(18.0f);
  trader(uint8_t(1), uint8_t(4), uint8_t(2), uint8_t(0), uint8_t(3), uint8_t(1), uint8_t(7), int16_t(0));

  ByteWriter& cart = home.AddEntity(EntityId::CartChest, 0, {12, FLOOR, 11});
  cart(int16_t(Chest), Vector3i(), int32_t(1));
  WriteOldItem(cart, {.Id = Gold_Ingot, .Count = 6});

  ByteWriter& sheep = home.AddEntity(EntityId::Sheep, 3, {5, FLOOR, 14});
  sheep.WriteLittle(int32_t(0));
  sheep(uint8_t(0), uint8_t(14));
  sheep.WriteLittle(int16_t(0));
  sheep.WriteLittle(8.0f);

  home.AddLyingItem({8, FLOOR, 13}, {.Id = Diamond, .Count = 2});
  return home;
}

// --- A world

namespace {

void WritePlayer(ByteWriter& out) {
  const Vector3i home(8, OldColumn::GROUND + 1, 9);
  out(int16_t(1), std::string_view("old123"), home, Vector3i(), Vector3i(), home, Vector3i());
  out(20.0f, 0.0f, 20.0f, 30.0f, int32_t(20), 0.0f, 5.0f, 0.0f);  // turn, health, experience, food and what follows it
  out(int32_t(0), int32_t(300), int32_t(0), int32_t(0), int32_t(0));  // armour, oxygen, flying, dimension, travelling
  out(Vector3i(), Vector3i(), int32_t(0), int32_t(0), int32_t(0));    // last death
  // The number of items that follow directly.
  out.Write(int32_t(2));
  WriteOldItem(out, {.Id = ItemId::Torch, .Count = 12});
  WriteOldItem(out, {.Id = ItemId::Iron_Sword, .Name = "Sting", .Durability = 33});
  out(int32_t(0), int32_t(0), int32_t(0), int32_t(0), int32_t(0), int32_t(0));  // tables, hotbar, armour, quests
  // The last 1 is the number of creatures that follow, the wolf below.
  out(int32_t(0), int32_t(0), int32_t(0), int32_t(1));                          // slot, effects, fire; one creature
  // The guid 999 is not 0, so the common data is written, and it lies far above the few that the
  // home column in the middle counts up.
  WriteOldHead(out, EntityId::Wolf, 3, home + Vector3i(1, 0, 0), 999);
  out.Write(int32_t(1));
  WriteLetters(out, "old123", 6);
  out.WriteLittle(int16_t(0));
  out.WriteLittle(8.0f);
  out.WriteLittle(int32_t(11));
}

void WriteFile(const std::filesystem::path& file, std::span<const uint8_t> bytes) {
  Engine::Files::Write(file, std::as_bytes(bytes), false);
}

}  // namespace

std::filesystem::path WriteOldWorld(const std::filesystem::path& worlds) {
  // The same 3 stands in the name of the folder and in the name inside "level"; change all of them
  // together.
  constexpr int ID = 3;
  const std::filesystem::path folder = worlds / "$3";
  std::filesystem::create_directories(folder);
  for (const auto dimension : {DimensionType::Upper, DimensionType::Nether})
    for (int x = -16; x <= 16; x += 16)
      for (int z = -16; z <= 16; z += 16) {
        const Chunk2i place(x, z, dimension);
        // The middle column of each dimension is the home, the other eight are bare ground.
        const OldColumn column = x == 0 && z == 0 ? MakeOldHome(place) : OldColumn(place);
        // The three columns at x = -16 get blocks of six bytes and the rest of eight, so one world
        // has both forms next to each other.
        WriteFile(folder / (PathHelper::GetChunkName(place) + ".rcs"), column.Store(x < 0));
      }
  ByteWriter out;
  out(int32_t(3), int32_t(ID), std::string_view("Old$3"), int32_t(1), uint8_t(0), Vector3i(8, OldColumn::GROUND + 1, 8));
  out(int64_t(5000), int32_t(1));
  // The player has no file of his own; his record goes into the middle of this one.
  WritePlayer(out);
  out(int64_t(42), false, int32_t(0), std::string_view(), false, false, int32_t(0), int32_t(0), int32_t(0));
  out(int32_t(1), false, 0.5, int64_t(5), int32_t(1), int64_t(0), int64_t(0), int32_t(0), int32_t(0));  // flat; weather
  out(int32_t(1), std::string_view(), false, int64_t(0), int64_t(0), int32_t(0));  // difficulty and the rest
  // Written as plain bytes, without the packed sections that the columns have.
  WriteFile(folder / "level", out.Bytes());
  return folder;
}

}  // namespace Qel::Quarvo
