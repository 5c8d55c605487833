/*
 * Reads a stream of land sections from a handle and makes a complete world folder of it. Stream
 * delivers the bytes, BlockFactory translates number and bits, Unknown replaces what the game
 * lacks and remembers it for the report, and ConverterWorld gathers the sections. Everything is
 * written to a work folder first and renamed into place at the end, so a failure before that
 * leaves no half-made world there. `isWanted` is asked again and again along the way; once it says
 * false, the conversion ends with an exception.
 */
#include "tools/import/Converter.h"

#include <poll.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <cerrno>
#include <cstring>
#include <filesystem>
#include <map>
#include <set>
#include <stdexcept>

#include "blocks/BlockSet.h"
#include "engine/platform/Files.h"
#include "helpers/paths/PathHelper.h"
#include "kitlo/records/PlayerData.h"
#include "native/BlockDatas.h"
#include "persistence/columns/ChunkPathExtensions.h"
#include "persistence/columns/SafeChunkSerializer.h"
#include "persistence/records/WorldSerializer.h"
#include "persistence/worlds/WorldHelper.h"
#include "shell/GameData.h"
#include "tools/import/BlockFactory.h"
#include "tools/import/ConverterWorld.h"
#include "world/WorldBounds.h"

namespace Qel::Quarvo::Converter {

namespace fs = std::filesystem;
namespace Files = Engine::Files;

namespace {

// A record whose x, y and z all hold this ends the land.
constexpr int32_t END = 0x7FFFFFFF;

// Reads whole records from a handle, or throws.
class Stream {
 public:
  // Keeps a reference to `isWanted`, which must outlive the stream.
  Stream(int handle, const std::function<bool()>& isWanted) : _handle(handle), _isWanted(isWanted) {}

  void Read(std::span<uint8_t> bytes) {
    while (!bytes.empty()) {
      // Fill may come back with nothing after an interrupted read. Then `count` is 0 and the loop
      // simply fills again.
      if (_at == _end) Fill();
      const size_t count = std::min(bytes.size(), _end - _at);
      std::memcpy(bytes.data(), _buffer.data() + _at, count);
      _at += count;
      bytes = bytes.subspan(count);
    }
  }

 private:
  void Fill() {
    constexpr int PATIENCE = 100;  // ms
    // poll gives 0 when time runs out and -1 on an error; both lead to Check and another try. So a
    // silent input delays breaking off by about a tenth of a second at most.
    for (pollfd input{_handle, POLLIN, 0}; poll(&input, 1, PATIENCE) <= 0;) Check();
    Check();
    const ssize_t count = read(_handle, _buffer.data(), _buffer.size());
    if (count < 0 && errno != EINTR) throw std::runtime_error(std::string("The land cannot be read: ") + strerror(errno));
    // A read of 0 bytes is the end of the input. ReadLand stops at the end record without reading
    // on, so getting here means that record never came.
    if (count == 0) throw std::runtime_error("The land breaks off before its end.");
    _at = 0;
    _end = size_t(std::max<ssize_t>(count, 0));
  }
  void Check() const {
    if (!_isWanted()) throw std::runtime_error("Broken off.");
  }

  const int _handle;
  const std::function<bool()>& _isWanted;
  std::array<uint8_t, 1 << 16> _buffer;
  size_t _at = 0, _end = 0;
};

// Notes blocks that the game does not have: unknown numbers become air, unknown variants the first one.
class Unknown {
 public:
  // Air passes first and is never noted. A variant above the highest is set to 0 while the rest of
  // the block, such as its face, stays.
  BlockData Take(int number, BlockData block) {
    if (block.ItemId() == ItemId::Air) return block;
    const Quarvo::Block& kind = block.Block();
    // Compares addresses: a number is unknown if its kind is the very object that Void has.
    if (&kind == &_none) {
      _numbers.insert(number);
      return BlockDatas::AirBlock;
    }
    if (kind.MaxDecorId() >= block.DecorId()) return block;
    _variants[block.ItemId()].insert(block.DecorId());
    block.SetDecorId(0);
    return block;
  }
  std::string ToString() const {
    std::string text;
    for (const int number : _numbers) text += (text.empty() ? "blocks of number " : ", ") + std::to_string(number);
    for (const auto& [id, variants] : _variants) {
      text += (text.empty() ? "" : "; ") + KitloCore::ToString(id) + " in the variants";
      for (const int variant : variants) text += " " + std::to_string(variant);
    }
    return text;
  }

 private:
  const Quarvo::Block& _none = BlockSet::GetBlock(ItemId::Void, 0);
  std::set<int> _numbers;
  std::map<ItemId, std::set<int>> _variants;
};

// A record is three little-endian coordinates, a byte for each cell's number, then half a byte for
// each cell's bits.
void ReadLand(Stream& in, ConverterWorld& world, Unknown& unknown) {
  constexpr int SIZE = Native::SECTION_SIZE, CELLS = Native::SECTION_CELLS;
  const BlockFactory factory;
  // One slot for each pair of number and bits. The cache also means that Unknown is asked just
  // once about a pair.
  std::vector<BlockData> known(256 * 16);  // each kind of block is looked up once
  std::vector<bool> isKnown(known.size());
  std::array<uint8_t, 12> place;
  std::array<uint8_t, CELLS> numbers;
  std::array<uint8_t, CELLS / 2> data;
  std::vector<BlockData> blocks(CELLS);
  for (;;) {
    in.Read(place);
    ByteReader head(place);
    const auto x = head.ReadLittle<int32_t>(), y = head.ReadLittle<int32_t>(), z = head.ReadLittle<int32_t>();
    if (x == END && y == END && z == END) return;
    // North and south are mirrored, so section z 2 begins at -32 with 16 cells to a side. The
    // product needs 64 bits, and the range is checked before it is cast to int.
    const int64_t worldX = int64_t(x) * SIZE, worldZ = -int64_t(z) * SIZE;
    if (std::max(std::abs(worldX), std::abs(worldZ)) > INT32_MAX - SIZE || !WorldBounds::Contain(Vector3i(int(worldX), 0, int(worldZ))))
      throw std::runtime_error("A section lies outside of what a world can hold.");
    in.Read(numbers);
    in.Read(data);
    for (int i = 0; i < CELLS; ++i) {
      // Two cells share a byte, the lower half first: cell 5 takes the upper half of byte 2.
      const int number = numbers[size_t(i)], bits = data[size_t(i / 2)] >> (i % 2 * 4) & 15;
      const size_t kind = size_t(number * 16 + bits);
      if (!isKnown[kind]) {
        isKnown[kind] = true;
        known[kind] = unknown.Take(number, factory.Create(number, uint8_t(bits)));
      }
      // The source counts x fastest, then z, then y; ours counts z fastest, then y, then x, with z
      // mirrored to match the negated section. Cell 291 is x 3, z 2, y 1 and goes to 3 * 256 + 1 *
      // 16 + 13 = 797.
      blocks[size_t((i & 15) << 8 | i >> 8 << 4 | (15 - (i >> 4 & 15)))] = known[kind];
    }
    world.SetSection({int(worldX), int(worldZ)}, y, blocks);
  }
}

void WriteFile(const fs::path& file, const std::vector<uint8_t>& bytes) {
  if (!Files::Write(file, std::as_bytes(std::span(bytes)))) throw std::runtime_error(file.string() + " cannot be written.");
}

void WriteRecord(const fs::path& folder, int id, const std::string& name, Vector3i spawn) {
  GameData game;
  // Fills in a whole new world record first; the lines below then overwrite what differs for an
  // imported one.
  WorldHelper::CreateRandomWorld({.Name = name, .GameType = KitloCore::GameType::Creative}, game);
  WorldData& world = game.WorldData;
  world.WorldId = id;
  world.WorldName = PathHelper::GetComplexDirName(world.WorldName, id);
  world.WorldSpawnPosition = spawn;
  world.WasCreative = true;
  world.IsNew = false;
  for (const auto& player : game.GetPlayers()) player->SpawnPosition = player->RespawnPosition = spawn;
  WriteFile(folder / "level", WorldSerializer::Serialize(game));
}

}  // namespace

// The caller keeps the handle; it is not closed here. The id is taken only after the land has been
// read and found not empty.
ConvertedWorld ConvertWorld(int input, const std::string& name, const std::function<bool()>& isWanted) {
  Stream stream(input, isWanted);
  ConverterWorld land;
  Unknown unknown;
  ReadLand(stream, land, unknown);
  if (land.Columns() == 0) throw std::runtime_error("There is no land.");

  const int id = WorldHelper::NewWorldId();
  const fs::path place = PathHelper::WorldPath({}, id), folder = PathHelper::NewWorkPath("world");
  // Removes the work folder however the function is left. After the rename nothing lies at that
  // path any more, so the finished world is not touched.
  struct Cleaner {
    const fs::path& Folder;
    ~Cleaner() { Files::DeleteTree(Folder); }
  } const cleaner{folder};
  if (!Files::CreateFolder(folder)) throw std::runtime_error(folder.string() + " cannot be made.");
  land.Finish([&](const Chunk2i& at, NewColumn column) {
    constexpr int WITH_NEIGHBOURS = 15;  // the column has been generated to its end
    ColumnSave save(column, at);
    save.BiomeInitedCounter = WITH_NEIGHBOURS;
    WriteFile(folder / ChunkPathExtensions::GetFileName(at), SafeChunkSerializer::Serialize(save));
    return isWanted();
  });
  // Asked again after Finish, because the callback may have answered false; without this a land
  // broken off midway would be put into place as a world.
  if (!isWanted()) throw std::runtime_error("Broken off.");
  WriteRecord(folder, id, name, land.Middle());
  std::error_code error;
  // The last step, after the columns and the level record are written, so the world appears under
  // its path only when complete.
  fs::rename(folder, place, error);
  if (error) throw std::runtime_error("The world cannot be put into place: " + error.message());
  return {id, land.Columns(), unknown.ToString()};
}

}  // namespace Qel::Quarvo::Converter
