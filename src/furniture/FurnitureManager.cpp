/*
 * Holds the furniture models of a world in memory and passes every change on to the serializer,
 * the item lists and MeshBuilder. The constructor loads the models and then hands out the
 * catalogue and an icon callback, which the destructor takes back. Creating and deleting both run
 * through ExchangeFurniture, which saves first and changes its members only afterwards. Flushing
 * files, searching chunks for pieces of deleted models and reading pictures are left to the job
 * processor, so those functions capture the serializer or copies instead of reaching into this
 * object from a worker.
 */
#include "furniture/FurnitureManager.h"

#include <algorithm>
#include <tuple>

#include "core/jobs/ThreadProcessor.h"
#include "engine/assets/Resources.h"
#include "engine/base/Words.h"
#include "engine/gfx/Mesh.h"
#include "engine/gfx/Sprite.h"
#include "engine/gfx/Texture.h"
#include "furniture/MakeFurnitureManager.h"
#include "helpers/values/Constants.h"
#include "helpers/values/Conversions.h"
#include "items/Item.h"
#include "items/ItemSet.h"
#include "native/BlockDatas.h"
#include "render/mesh/MeshBuilder.h"
#include "render/mesh/MeshViews.h"
#include "render/objects/WorldObjects.h"
#include "shell/GameData.h"
#include "shell/GameRules.h"
#include "shell/IServiceLocator.h"
#include "shell/ResourceManager.h"
#include "world/Chunk.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

namespace {

// The stand-in for a model that cannot be read.
MeshBuilder::Furniture Crate(uint8_t id) {
  constexpr int EDGE = 4;
  // Built once, at the first call, since the blocks are the same for every id.
  static const std::vector<BlockData> BLOCKS = [] {
    std::vector<BlockData> blocks;
    auto isEnd = [](int at) { return int(at == 0 || at == EDGE - 1); };
    // y is the outermost loop and z the innermost, the same cell order that IsFurnitureCanBeBuilt
    // uses.
    for (int y = 0; y < EDGE; ++y)
      for (int x = 0; x < EDGE; ++x)
        for (int z = 0; z < EDGE; ++z) {
          // Counts on how many axes the cell lies at an end. (0,0,2) gives 2, an edge of wood;
          // (0,1,2) gives 1, a side of planks; (1,1,2) gives 0, the hollow inside.
          const int ends = isEnd(x) + isEnd(y) + isEnd(z);
          blocks.emplace_back(ends > 1 ? ItemId::Wood : ends ? ItemId::Wooden_Planks : ItemId::Air, 0);
        }
    return blocks;
  }();
  return {.Id = id, .Blocks = BLOCKS, .Size = {EDGE, EDGE, EDGE}, .Place = {.BoxSize = EDGE}};
}

// The id is cut to a byte, so a model with Id -1 would come out as 255. ExchangeFurniture
// therefore gives a new model its number before it calls this.
MeshBuilder::Furniture ModelOf(const FurnitureInfo& info) {
  return {.Id = uint8_t(info.Id),
          .Blocks = info.BlockDatas,
          .Size = info.Dimensions,
          .Place = {.BoxSize = info.BoxSize,
                    .OffsetX = info.Offset.x,
                    .OffsetZ = info.Offset.z,
                    .Angle = info.Angle,
                    .Flip = info.Flip}};
}

// DecorId ties the item to its model: Forget and the lookups of pictures and meshes go by it. The
// name may be empty when the model could not be read.
ItemPtr MakeItem(uint8_t id, const std::string& name) {
  auto item = std::make_shared<Item>();
  item->ItemId = ItemId::Furniture;
  item->DecorId = id;
  item->IsBlock = true;
  item->Height = item->Width = 15;
  item->ItemName = name;
  item->SetMaxStackCount(64);
  item->SetStackCount(1);
  return item;
}

}  // namespace

FurnitureManager::FurnitureManager(IServiceLocator& container, Core::IThreadProcessor& jobs,
                                   std::shared_ptr<IFurnitureSerializer> serializer, bool generateMesh)
    : _container(container), _jobs(jobs), _serializer(std::move(serializer)), _generateMesh(generateMesh) {
  LoadFurniture();
  // This is the address of a member, filled by LoadFurniture just before. It ends with this
  // object, so the destructor passes null.
  ItemSet::SetFurnitureItems(&_catalogue);
  if (ResourceManager* pictures = _container.ResourceManager())
    pictures->FurnitureIcon = [this](uint8_t id) { return GetIcon(id); };
}

FurnitureManager::~FurnitureManager() {
  // The callbacks of the searches use this object, so they must not run after it is gone. The
  // readings of pictures hold only the serializer and a weak pointer to the texture.
  for (Core::JobRef& search : _searches) search.Cancel();
  if (ResourceManager* pictures = _container.ResourceManager()) pictures->FurnitureIcon = {};
  ItemSet::SetFurnitureItems(nullptr);
  if (_generateMesh) MeshBuilder::UpdateAllFurniture({});
}

void FurnitureManager::LoadFurniture() {
  _ids = _serializer->LoadIds();
  std::vector<uint8_t> unread;
  for (uint8_t id : _ids) {
    const std::unique_ptr<FurnitureInfo> info = _serializer->LoadInfo(id);
    _catalogue.push_back(MakeItem(id, info ? info->Name : std::string()));
    // A legacy model whose blocks cannot be read arrives with a name but no blocks. It counts as
    // unread, yet its catalogue item keeps the name.
    if (!info || info->BlockDatas.empty()) {
      unread.push_back(id);
      continue;
    }
    // The number in the list decides, whatever number the file itself carries.
    info->Id = id;
    _infos.push_back(std::move(*info));
    // Both lists share one item, so a new name set through the catalogue shows up in _items as
    // well.
    _items.push_back(_catalogue.back());
  }
  if (!_generateMesh) return;
  std::vector<MeshBuilder::Furniture> models;
  for (const FurnitureInfo& info : _infos) models.push_back(ModelOf(info));
  for (uint8_t id : unread) models.push_back(Crate(id));
  MeshBuilder::UpdateAllFurniture(models);
}

// --- The models and their numbers

bool FurnitureManager::IsKnown(int id) const { return std::ranges::find(_ids, id) != _ids.end(); }

// The pointer reaches into _infos and holds only until ExchangeFurniture or UpdateFurnitureInfo
// next erases or appends there.
const FurnitureInfo* FurnitureManager::GetFurnitureInfo(int id) const {
  const auto found = std::ranges::find(_infos, id, &FurnitureInfo::Id);
  return found == _infos.end() ? nullptr : &*found;
}
const FurnitureInfo* FurnitureManager::GetFurnitureInfo(const Item& item) const {
  return GetFurnitureInfo(int(item.DecorId));
}

// An empty bundleId finds nothing; otherwise it would match the models that belong to no bundle.
// The pointers are as short-lived as those of GetFurnitureInfo.
std::vector<const FurnitureInfo*> FurnitureManager::GetFurnitureInfosByBundleId(std::string_view bundleId) const {
  std::vector<const FurnitureInfo*> found;
  for (const FurnitureInfo& info : _infos)
    if (!bundleId.empty() && Engine::IsSameIgnoringCase(info.BundleToken, bundleId)) found.push_back(&info);
  return found;
}

// Gives the lowest number that is not taken: {0, 1, 3} gives 2. The bound on id stops the search
// at 255, where one more step would wrap to 0 and never end.
uint8_t FurnitureManager::FreeId(const std::vector<uint8_t>& ids) {
  uint8_t id = 0;
  while (id < LAST_ID && std::ranges::find(ids, id) != ids.end()) ++id;
  return id;
}

// --- Making and changing

std::shared_ptr<FurnitureInfo> FurnitureManager::IsFurnitureCanBeBuilt(const std::vector<BlockDataPosition>& blocks,
                                                                       bool& fits) const {
  fits = false;
  // Null means no blocks or too many of them. A shape that is merely too large still returns its
  // model, with fits left false, so a caller has to look at both.
  if (blocks.empty() || blocks.size() > size_t(Constants::MaxFurnitureComplexity)) return nullptr;
  Vector3i low = blocks[0].WorldPos, high = low;
  for (const BlockDataPosition& place : blocks) {
    const Vector3i p = place.WorldPos;
    low = {std::min(low.x, p.x), std::min(low.y, p.y), std::min(low.z, p.z)};
    high = {std::max(high.x, p.x), std::max(high.y, p.y), std::max(high.z, p.z)};
  }
  auto info = std::make_shared<FurnitureInfo>();
  // Both corners belong to the shape, hence the added 1: blocks at x = 5 and x = 7 make a size of
  // 3.
  const Vector3i size = info->Dimensions = high - low + Vector3i(1, 1, 1);
  info->BoxSize = std::max({size.x, size.y, size.z});
  // Covers the whole bounding box; cells for which no block was given keep a default BlockData.
  info->BlockDatas.resize(size_t(size.x) * size_t(size.y) * size_t(size.z));
  for (const BlockDataPosition& place : blocks) {
    const Vector3i p = place.WorldPos - low;
    // z runs fastest, then x, then y. In a box of x 3, y 2, z 4 the cell (2,1,3) gets (1 * 3 + 2)
    // * 4 + 3 = 23, the last of 24. If a position comes twice, the later block wins.
    info->BlockDatas[size_t((p.y * size.x + p.x) * size.z + p.z)] = place.BlockData();
  }
  fits = info->BoxSize <= Constants::MaxFurnitureBoxSize;
  return info;
}

FurnitureManager::ItemPtr FurnitureManager::CreateFurniture(const Engine::Bitmap& icon, const FurnitureInfo& info) {
  const std::vector<std::byte> png = icon.EncodePng();
  const auto* bytes = reinterpret_cast<const uint8_t*>(png.data());
  return CreateFurniture(std::vector<uint8_t>(bytes, bytes + png.size()), info);
}

FurnitureManager::ItemPtr FurnitureManager::CreateFurniture(const std::vector<uint8_t>& icon,
                                                            const FurnitureInfo& info) {
  // The copy with Id -1 asks ExchangeFurniture for a new number, whatever number info has. One
  // model made gives exactly one item, so front() is valid.
  FurnitureInfo model = info;
  model.Id = -1;
  return ExchangeFurniture({}, {{std::move(model), icon}}).front();
}

// The files of a model that goes stay until its number is given out again.
std::vector<FurnitureManager::ItemPtr> FurnitureManager::ExchangeFurniture(std::vector<uint8_t> gone,
                                                                           std::vector<NewFurniture> made) {
  // The new list is worked out on a copy, so that _ids is still right if saving throws.
  std::vector<uint8_t> ids = _ids;
  // Takes the numbers out of ids and, in the same step, drops from gone those that were not there.
  // {7, 7} becomes {7}, as the second erase finds nothing.
  std::erase_if(gone, [&](uint8_t id) { return std::erase(ids, id) == 0; });
  for (NewFurniture& model : made) {
    // A negative id asks for a new number; any other replaces the model of that number. Deleted
    // numbers are already free here: with {0, 1, 2} and 1 gone, a new model gets 1.
    const bool isNew = model.Info.Id < 0;
    if (isNew) model.Info.Id = FreeId(ids);
    const auto id = uint8_t(model.Info.Id);
    // The erase runs in both cases and keeps the number from being listed twice. A new model finds
    // its number taken only when FreeId fell back to 255; the old 255 then counts as deleted and
    // loses its pieces.
    if (std::erase(ids, id) > 0 && isNew) gone.push_back(id);
    ids.push_back(id);
  }
  if (gone.empty() && made.empty()) return {};
  // Throws if the files cannot be written. Nothing in memory has changed up to here.
  _serializer->SaveModels(made, ids);

  _ids = std::move(ids);
  // Deleted models go before new ones are added, because a number can be in both groups and the
  // new model would otherwise be removed again.
  for (uint8_t id : gone) {
    Forget(id);
    RemovePieces(id);
    if (_generateMesh) MeshBuilder::RemoveFurniture(id);
  }
  std::vector<ItemPtr> items;
  std::vector<uint8_t> changed;
  for (NewFurniture& model : made) {
    const auto id = uint8_t(model.Info.Id);
    // A replaced model is not in gone, so its old entries have to leave here.
    Forget(id);
    items.push_back(MakeItem(id, model.Info.Name));
    _items.push_back(items.back());
    _catalogue.push_back(items.back());
    _infos.push_back(std::move(model.Info));
    if (_generateMesh) MeshBuilder::AddFurniture(ModelOf(_infos.back()));
    // The new picture is already on disk, so it can be read from there. This does nothing for a
    // number whose picture was not asked for.
    ReadIcon(id);
    changed.push_back(id);
  }
  if (!changed.empty())
    _jobs.AddTask([files = _serializer, changed] { files->Flush(changed); }, Core::Priority::Medium);
  return items;
}

void FurnitureManager::RemoveFurniture(const Item& item) { RemoveFurniture(uint8_t(item.DecorId)); }

// Leaves _ids to the caller. The entry in _icons stays too, so a picture already on show can be
// refilled when the number is used again.
void FurnitureManager::Forget(uint8_t id) {
  std::erase_if(_infos, [id](const FurnitureInfo& info) { return info.Id == id; });
  for (auto* items : {&_items, &_catalogue}) std::erase_if(*items, [id](const ItemPtr& i) { return i->DecorId == id; });
}

void FurnitureManager::UpdateFurnitureInfo(Item& item, const FurnitureInfo& info) {
  // The number comes from the item. The copy is also needed because info may be a reference into
  // _infos, from which the old entry is erased below.
  FurnitureInfo model = info;
  model.Id = item.DecorId;
  _serializer->SaveInfo(model);
  item.ItemName = info.Name;
  for (const ItemPtr& shown : _catalogue)
    if (shown->DecorId == item.DecorId) shown->ItemName = info.Name;
  std::erase_if(_infos, [&](const FurnitureInfo& old) { return old.Id == model.Id; });
  _infos.push_back(std::move(model));
}

void FurnitureManager::UpdateIcon(const Item& item, const Engine::Bitmap& icon) {
  _serializer->SaveIcon(item.DecorId, icon);
  ReadIcon(item.DecorId);
}

// --- Pieces of deleted models. Models that go together are searched for together, in the next frame.

void FurnitureManager::RemovePieces(uint8_t id) {
  if (!_container.World()) return;
  // Only the first number of a batch queues the job; later ones just join the set. Deleting 3, 4
  // and 9 together leads to one search.
  if (_removed.none())
    _searches.push_back(_jobs.Compute(
        Core::WorkClass::Edited, [] {}, [this] { SearchPieces(); }));
  _removed.set(id);
}

void FurnitureManager::SearchPieces() {
  std::erase_if(_searches, [](const Core::JobRef& search) { return search.IsOver(); });
  // Emptying the set lets the next deletion queue a new search. The local copy goes by value into
  // the functions below, which outlive this call.
  const std::bitset<256> ids = std::exchange(_removed, {});
  auto isPiece = [ids](BlockData block) { return block.ItemId() == ItemId::Furniture && ids[block.DecorId()]; };
  for (Chunk* chunk : _container.World()->GetAllChunks()) {
    auto search = [cells = chunk->Sections().Cells, isPiece] {
      std::vector<int> places;
      for (int section = 0; section < Native::SECTIONS; ++section) {
        const auto& data = cells[size_t(section)];
        // The first cell speaks for all cells of a uniform section, so most of the land need not
        // be walked through.
        if (data.IsUniform() && !isPiece(data[0])) continue;
        // The section goes above the lower 12 bits: cell 5 of section 2 becomes 2 * 4096 + 5 =
        // 8197. ToV3i turns the index into a position again.
        for (int i = 0; i < Native::SECTION_CELLS; ++i)
          if (isPiece(data[i])) places.push_back(section << 12 | i);
      }
      return places;
    };
    auto remove = [this, isPiece, corner = chunk->WorldPos()](const std::vector<int>& places) {
      BlockChangedData changes;
      for (int index : places) {
        const BlockDataPosition place =
            _container.World()->GetBlockDataPosition(corner.Dimension, ToV3i(index) + corner.Pos);
        // The land may have changed or been unloaded since the search, so each place is checked
        // again before it becomes air.
        if (place.Chunk && isPiece(place.BlockData()))
          changes.Add(BlockChangedDataItem(place, Native::BlockDatas::AirBlock));
      }
      if (changes.Count() == 0) return;
      _container.World()->Apply(changes);
      _container.World()->SaveSoon();  // saved soon: unsaved pieces would get the shape of the next model with this id
    };
    const Chunk2i corner = chunk->WorldPos();
    // The reference is kept so that the destructor can cancel the job.
    _searches.push_back(
        _jobs.Compute({Core::WorkClass::Near, corner.Pos.x + 8, corner.Pos.z + 8}, std::move(search), remove));
  }
}

// --- Looks

constexpr int ICON_SIZE = 128;  // pixels

// The picture of a model, clear until its file has been read: a page of the inventory shows more than a hundred at
// once.
Engine::SpritePtr FurnitureManager::GetIcon(int id) {
  const auto [icon, isNew] = _icons.try_emplace(id);
  if (isNew) {
    static const Engine::Bitmap CLEAR[] = {Engine::Bitmap(ICON_SIZE, ICON_SIZE),
                                           Engine::Bitmap(ICON_SIZE / 2, ICON_SIZE / 2)};
    const auto picture = Engine::Texture::Create(CLEAR, {.Magnify = Engine::Filter::Linear});
    icon->second.Picture = Engine::Sprite::FromTexture(picture);
    // ReadIcon takes the texture from the entry, so the picture has to be set before this call.
    ReadIcon(id);
  }
  return icon->second.Picture;
}

// Reads the picture of a model on a worker. Whoever shows the picture of that number then has the new one.
void FurnitureManager::ReadIcon(int id) {
  // A picture that nobody has asked for is not read; GetIcon will do it at the first request.
  const auto icon = _icons.find(id);
  if (icon == _icons.end()) return;
  const auto read = [files = _serializer, id] {
    auto found = files->LoadIcon(id);
    // Without a readable picture of its own the model shows the crate, and without that a clear
    // bitmap. All come out at ICON_SIZE, the size the texture was created with.
    if (!found) found = DecodeFurniturePicture(Engine::Resources::ReadFile("FurniturePacks/Crate.png"));
    return found ? found->Resize(ICON_SIZE, ICON_SIZE) : Engine::Bitmap(ICON_SIZE, ICON_SIZE);
  };
  // A worker may be the last to let go of this function, and must not delete a texture.
  const auto show = [picture = std::weak_ptr(icon->second.Picture->Picture())](const Engine::Bitmap& found) {
    if (const Engine::TexturePtr shown = picture.lock()) shown->Update(found);
  };
  // An earlier reading may still carry the old picture, which should not replace the new one.
  icon->second.Reading.Cancel();
  icon->second.Reading = _jobs.Compute(Core::WorkClass::Edited, read, show);
}

Engine::SpritePtr FurnitureManager::GetFurnitureSprite(const Item* item) {
  return item ? GetIcon(item->DecorId) : nullptr;
}

std::shared_ptr<const Native::CustomMesh> FurnitureManager::ModelMesh(const FurnitureInfo* info) {
  return MeshBuilder::CreateMesh(info ? ModelOf(*info) : Crate(0));
}

Engine::MeshPtr FurnitureManager::GetFurnitureItemMesh(const Item& item, std::vector<Engine::MaterialPtr>& materials) {
  // Cleared first, so that a null mesh comes with no materials.
  materials.clear();
  const auto model = ModelMesh(GetFurnitureInfo(item));
  if (!model) return nullptr;
  // One material for each submesh that has indices, in the order of the submeshes.
  for (int i = 0; i < Native::MAX_SUBMESH_COUNT; ++i)
    if (!model->Mesh.Indices[size_t(i)].empty())
      materials.push_back(_container.WorldObjects()->ChunkletMaterial(i, true));
  return Engine::Mesh::Create(ViewOf(model->Mesh));
}

// Serves both forms of GetFurnitureMesh. An item whose model is unknown arrives as null and gets
// the mesh of a crate.
Engine::MeshPtr FurnitureManager::MakePreview(const FurnitureInfo* info, std::vector<Engine::MaterialPtr>& materials) {
  materials.clear();
  const auto model = ModelMesh(info);
  if (!model) return nullptr;
  materials = GetFrunitureMaterials(model->Mesh);
  return Engine::Mesh::Create(ViewOf(model->Mesh));
}

Engine::MeshPtr FurnitureManager::GetFurnitureMesh(const Item& item, std::vector<Engine::MaterialPtr>& materials) {
  return MakePreview(GetFurnitureInfo(item), materials);
}

Engine::MeshPtr FurnitureManager::GetFurnitureMesh(const FurnitureInfo& info,
                                                   std::vector<Engine::MaterialPtr>& materials) {
  return MakePreview(&info, materials);
}

std::shared_ptr<IFurnitureManager> MakeFurnitureManager(IServiceLocator& container) {
  // Without game data the path is made for world -1.
  const int worldId = container.GameData() ? container.GameData()->WorldData.WorldId : -1;
  return std::make_shared<FurnitureManager>(
      container, Core::ThreadProcessor::Instance(),
      std::make_unique<FurnitureSerializer>(PathHelper::GetFurnitureSavePath(worldId)));
}

}  // namespace Qel::Quarvo
