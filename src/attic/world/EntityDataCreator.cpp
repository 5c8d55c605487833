/*
 * Keeps the records of all editions of one kind in memory, so that saving one edition rewrites the
 * file with the others still in it.
 */
#include "attic/world/EntityDataCreator.h"

#include "engine/platform/Files.h"

namespace Qel::Quarvo {

std::filesystem::path EntityDataCreator::File() const { return _folder / (KitloCore::ToString(EntityId) + ".dat"); }

void EntityDataCreator::Load() {
  LoadData();
  if (const auto edition = _editData.find(CloneId); edition != _editData.end())
    CreatureInfo = edition->second;
  else
    Reset();
}

void EntityDataCreator::LoadData() {
  _editData.clear();
  const std::optional<Engine::Bytes> bytes = Engine::Files::Read(File());
  if (!bytes) return;
  const std::span all(reinterpret_cast<const uint8_t*>(bytes->data()), bytes->size());
  for (const auto& [edition, info] : CreatureInfoSerializer::Deserialize(all))
    _editData.emplace(KitloCore::CloneId(edition), info);
}

// Clears the ids too, and File() is built from EntityId, so they must be set again before Save.
void EntityDataCreator::Reset() {
  EntityId = KitloCore::EntityId::NotSet;
  CloneId = KitloCore::CloneId::Undefined;
  CreatureInfo = {};
}

bool EntityDataCreator::Save() {
  // The whole map is written, so LoadData must have run for the current EntityId, or other
  // editions in its file are lost.
  _editData[CloneId] = CreatureInfo;
  const std::vector<uint8_t> bytes = CreatureInfoSerializer::Serialize(_editData);
  return Engine::Files::Write(File(), std::as_bytes(std::span(bytes)));
}

}  // namespace Qel::Quarvo
