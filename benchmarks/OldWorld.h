// A world as the oldest builds saved it, made by hand: nobody has such a file any more. For tests and for the scene
// "oldworld". What the records hold is written field by field, never by the code that reads them.
#pragma once

#include <filesystem>
#include <string>
#include <vector>

#include "kitlo/bytes/ByteWriter.h"
#include "kitlo/enums/EntityId.h"
#include "kitlo/math/Chunk2i.h"
#include "native/BlockData.h"

namespace Qel::Quarvo {

struct LegacySection {
  int32_t Type;
  std::vector<uint8_t> Bytes;
};
std::vector<uint8_t> MakeLegacyStore(const std::vector<LegacySection>& sections);

struct OldItem {
  ItemId Id;
  int Count = 1, Decor = 0;
  std::string Name = {};
  float Durability = 0;  // what is left of a sword's 250
};
void WriteOldItem(ByteWriter& out, const OldItem& item);

// The head of an entity's record; with common data when it has a guid.
void WriteOldHead(ByteWriter& out, EntityId id, int version, Vector3i place, int guid = 0);

class OldColumn {
 public:
  static constexpr int GROUND = 5;  // the top layer, of grass

  explicit OldColumn(const Chunk2i& place);

  void Set(Vector3i place, Native::BlockData block);  // a place within the column
  // The record of a chest, furnace or the like; what `count` means depends on the kind. The caller writes the rest
  // behind it.
  ByteWriter& AddTile(Vector3i place, ItemId id, int count);
  ByteWriter& AddEntity(EntityId id, int version, Vector3i place);
  void AddLyingItem(Vector3i place, const OldItem& item);

  // The stored column, with blocks of six bytes, as the first builds had them, or of eight.
  std::vector<uint8_t> Store(bool isOfFirstBuilds) const;

 private:
  Vector3i ToWorld(Vector3i place) const;
  ByteWriter& Add(int32_t section);

  const Chunk2i _place;
  std::vector<Native::BlockData> _blocks;
  std::vector<std::pair<int32_t, ByteWriter>> _records;
  int _guid;
};

// Chests, a burning furnace, signs, frames, spawners, animals, a trader and more, all in one column.
OldColumn MakeOldHome(const Chunk2i& place);

// Nine columns in each dimension around such a home, and a player who has his dog with him. Returns its folder. It is
// called "Old".
std::filesystem::path WriteOldWorld(const std::filesystem::path& worlds);

}  // namespace Qel::Quarvo
