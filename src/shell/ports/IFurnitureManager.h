// The furniture of the loaded world: models that players made of blocks. Each has a number from 0 to 255, which its
// item and its blocks carry as their decor. Main thread.
//
// What cannot be written to the disk throws std::runtime_error; nothing has changed then.
#pragma once

#include <cstdint>
#include <memory>
#include <string_view>
#include <vector>

#include "engine/base/Event.h"
#include "engine/gfx/Pointers.h"
#include "helpers/paths/PathHelper.h"

namespace Qel::Engine {
class Bitmap;
}

namespace Qel::Quarvo {

class Item;
struct BlockDataPosition;
struct FurnitureInfo;
struct NewFurniture;

class IFurnitureManager {
 public:
  using ItemPtr = std::shared_ptr<Item>;

  virtual ~IFurnitureManager() = default;

  // --- The models. Pointers are good until the next change.
  virtual const std::vector<ItemPtr>& FurnitureItems() const = 0;  // the live list, one for each model that can be read
  virtual bool IsKnown(int id) const = 0;  // the number is taken, even if its model could not be read
  virtual const FurnitureInfo* GetFurnitureInfo(int id) const = 0;
  virtual const FurnitureInfo* GetFurnitureInfo(const Item& item) const = 0;
  virtual std::vector<const FurnitureInfo*> GetFurnitureInfosByBundleId(std::string_view bundleId) const = 0;
  virtual bool HasFreeId() const = 0;  // whether an id below 255 is free for one more model
  virtual int GetFreeIdCount() const = 0;

  // The player at this device taps to build with a piece in his hand, and then, with `true`, has placed it.
  Engine::Event<const FurnitureInfo&, bool> PieceUsed;

  // --- Making and changing
  // The blocks at these places as a model that nobody keeps yet; null above 300 blocks. `fits`: it is not too large.
  virtual std::shared_ptr<FurnitureInfo> IsFurnitureCanBeBuilt(const std::vector<BlockDataPosition>& blocks,
                                                               bool& fits) const = 0;
  virtual ItemPtr CreateFurniture(const Engine::Bitmap& icon, const FurnitureInfo& info) = 0;
  virtual ItemPtr CreateFurniture(const std::vector<uint8_t>& icon, const FurnitureInfo& info) = 0;  // a PNG file
  // Several changes at once, of which all happen or none, also when the program is killed: the models with the numbers
  // `gone` go, and others come. One whose Id is taken replaces that model: its pieces stay, and show the new one when
  // their land is drawn anew. One with the Id -1 gets a free number.
  virtual std::vector<ItemPtr> ExchangeFurniture(std::vector<uint8_t> gone, std::vector<NewFurniture> made) = 0;
  // The pieces in loaded land become air with the next frames, all others when their land is loaded.
  virtual void RemoveFurniture(uint8_t id) = 0;
  virtual void RemoveFurniture(const Item& item) = 0;
  virtual void RemoveAllFurniture() = 0;
  virtual void UpdateFurnitureInfo(Item& item, const FurnitureInfo& info) = 0;
  virtual void UpdateIcon(const Item& item, const Engine::Bitmap& icon) = 0;

  // --- Pictures and meshes of the models. Null: there is none.
  virtual PathHelper::Path GetIconPath(int id) const = 0;
  virtual Engine::SpritePtr GetFurnitureSprite(const Item* item) = 0;
  virtual Engine::MeshPtr GetFurnitureItemMesh(const Item& item, std::vector<Engine::MaterialPtr>& materials) = 0;
  // Meshes for previews, also of a model that nobody keeps yet.
  virtual Engine::MeshPtr GetFurnitureMesh(const Item& item, std::vector<Engine::MaterialPtr>& materials) = 0;
  virtual Engine::MeshPtr GetFurnitureMesh(const FurnitureInfo& info, std::vector<Engine::MaterialPtr>& materials) = 0;
};

}  // namespace Qel::Quarvo
