// Keeps the list of models, their files, the items that place them and the meshes of the land in step.
//
// A number whose model cannot be read stays taken: its pieces and stacks stay, too, and look like a crate.
#pragma once

#include <bitset>
#include <map>
#include <memory>
#include <vector>

#include "core/jobs/IThreadTask.h"
#include "furniture/FurnitureInfo.h"
#include "furniture/FurnitureSerializer.h"
#include "shell/ports/IFurnitureManager.h"

namespace Qel::Core {
class IThreadProcessor;
}

namespace Qel::Native {
struct CustomMesh;
}

namespace Qel::Quarvo {

class IServiceLocator;

class FurnitureManager final : public IFurnitureManager {
 public:
  FurnitureManager(IServiceLocator& container, Core::IThreadProcessor& jobs,
                   std::shared_ptr<IFurnitureSerializer> serializer, bool generateMesh = true);
  ~FurnitureManager() override;

  const std::vector<ItemPtr>& FurnitureItems() const override { return _items; }
  bool IsKnown(int id) const override;
  const FurnitureInfo* GetFurnitureInfo(int id) const override;
  const FurnitureInfo* GetFurnitureInfo(const Item& item) const override;
  std::vector<const FurnitureInfo*> GetFurnitureInfosByBundleId(std::string_view bundleId) const override;
  bool HasFreeId() const override { return FreeId(_ids) != LAST_ID; }
  int GetFreeIdCount() const override { return 256 - int(_ids.size()); }

  std::shared_ptr<FurnitureInfo> IsFurnitureCanBeBuilt(const std::vector<BlockDataPosition>& blocks,
                                                       bool& fits) const override;
  ItemPtr CreateFurniture(const Engine::Bitmap& icon, const FurnitureInfo& info) override;
  ItemPtr CreateFurniture(const std::vector<uint8_t>& icon, const FurnitureInfo& info) override;
  std::vector<ItemPtr> ExchangeFurniture(std::vector<uint8_t> gone, std::vector<NewFurniture> made) override;
  void RemoveFurniture(uint8_t id) override { ExchangeFurniture({id}, {}); }
  void RemoveFurniture(const Item& item) override;
  void RemoveAllFurniture() override { ExchangeFurniture(_ids, {}); }
  void UpdateFurnitureInfo(Item& item, const FurnitureInfo& info) override;
  void UpdateIcon(const Item& item, const Engine::Bitmap& icon) override;

  PathHelper::Path GetIconPath(int id) const override { return _serializer->GetIconPath(id); }
  Engine::SpritePtr GetFurnitureSprite(const Item* item) override;
  Engine::MeshPtr GetFurnitureItemMesh(const Item& item, std::vector<Engine::MaterialPtr>& materials) override;
  Engine::MeshPtr GetFurnitureMesh(const Item& item, std::vector<Engine::MaterialPtr>& materials) override;
  Engine::MeshPtr GetFurnitureMesh(const FurnitureInfo& info, std::vector<Engine::MaterialPtr>& materials) override;

 private:
  static constexpr uint8_t LAST_ID = 255;  // given out when all others are taken, even if it is taken itself

  void LoadFurniture();
  static uint8_t FreeId(const std::vector<uint8_t>& ids);
  Engine::SpritePtr GetIcon(int id);
  void ReadIcon(int id);
  void Forget(uint8_t id);

  static std::shared_ptr<const Native::CustomMesh> ModelMesh(const FurnitureInfo* info);  // null: that of a crate
  static Engine::MeshPtr MakePreview(const FurnitureInfo* info, std::vector<Engine::MaterialPtr>& materials);

  // Pieces of deleted models in loaded land
  void RemovePieces(uint8_t id);
  void SearchPieces();

  IServiceLocator& _container;
  Core::IThreadProcessor& _jobs;
  const std::shared_ptr<IFurnitureSerializer> _serializer;
  const bool _generateMesh;

  std::vector<uint8_t> _ids;  // in the order in which they came
  std::vector<FurnitureInfo> _infos;
  std::vector<ItemPtr> _items;      // one for each of _infos
  std::vector<ItemPtr> _catalogue;  // one for each of _ids: what stacks are made from
  struct Icon {
    Engine::SpritePtr Picture;
    Core::JobRef Reading;
  };
  std::map<int, Icon> _icons;  // those that were asked for

  std::bitset<256> _removed;  // ids of deleted models whose pieces are still to be searched for
  std::vector<Core::JobRef> _searches;
};

}  // namespace Qel::Quarvo
