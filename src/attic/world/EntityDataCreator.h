// Changes the settings of one kind of entity in one edition of the game, in a folder of settings files. For developers;
// the game's own files are made from a table. Any thread.
#pragma once

#include <filesystem>

#include "entities/CreatureInfoSerializer.h"
#include "kitlo/enums/EntityId.h"

namespace Qel::Quarvo {

class EntityDataCreator {
 public:
  explicit EntityDataCreator(std::filesystem::path folder) : _folder(std::move(folder)) {}

  KitloCore::EntityId EntityId = KitloCore::EntityId::NotSet;
  KitloCore::CloneId CloneId = KitloCore::CloneId::Undefined;
  Quarvo::CreatureInfo CreatureInfo;

  void Load();  // the record of this kind and edition; without one, Reset()
  void LoadData();
  void Reset();
  bool Save();  // with the other editions that were read

 private:
  std::filesystem::path File() const;

  const std::filesystem::path _folder;
  std::map<KitloCore::CloneId, Quarvo::CreatureInfo> _editData;
};

}  // namespace Qel::Quarvo
