// The furniture of one world on disk: "common_data.bin" lists the numbers of its models, and each has N.fi, the model,
// and N.png, its picture. Older worlds have other lists and models, which are read once and written anew.
//
// Loading never throws: what is damaged is reported in the log and stays on disk. Saving throws std::runtime_error when
// a file cannot be written; the old one is then whole.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <vector>

#include "helpers/paths/PathHelper.h"

namespace Qel::Engine {
class Bitmap;
}

namespace Qel::Quarvo {

struct FurnitureInfo;
struct NewFurniture;

class IFurnitureSerializer {
 public:
  using Ids = std::vector<uint8_t>;
  using Path = PathHelper::Path;

  virtual ~IFurnitureSerializer() = default;

  virtual void SaveIds(const Ids& ids) = 0;
  virtual void SaveInfo(const FurnitureInfo& info) = 0;
  virtual void SaveIcon(int id, const Engine::Bitmap& icon) = 0;
  virtual void SaveIcon(int id, std::span<const uint8_t> png) = 0;
  // Saves some models and the whole list. All of it is there afterwards, or none: also when the program is killed.
  virtual void SaveModels(std::span<const NewFurniture> models, const Ids& ids) = 0;
  // Waits until the files of these models and the list lie on the disk: they then survive a power cut, too. Any thread.
  virtual void Flush(const Ids& ids) const = 0;
  virtual Ids LoadIds() = 0;
  virtual std::unique_ptr<FurnitureInfo> LoadInfo(int id) = 0;       // null: there is none that can be read
  virtual std::optional<Engine::Bitmap> LoadIcon(int id) const = 0;  // null: there is none that can be read. Any thread
  virtual Path GetIconPath(int id) const = 0;
};

// The file with the numbers of all models.
class FurnitureCommonDataSerializer {
 public:
  static constexpr uint8_t Version = 1;

  explicit FurnitureCommonDataSerializer(PathHelper::Path savePath) : _savePath(std::move(savePath)) {}

  static std::vector<uint8_t> Pack(const std::vector<uint8_t>& ids);  // as the file has it
  void Serialize(const std::vector<uint8_t>& ids) const;
  // Throws std::runtime_error when the list is damaged; it is then set aside.
  std::vector<uint8_t> Deserialize() const;
  PathHelper::Path DataPath() const { return _savePath / "common_data.bin"; }

 private:
  using Ids = std::vector<uint8_t>;

  // Each of these reads one form of the list. True: there was such a list. A damaged one throws.
  bool LoadLegacyTextData(Ids& ids) const;
  bool LoadLegacyBinaryData(Ids& ids) const;
  bool LoadData(Ids& ids) const;

  PathHelper::Path LegacyTextDataPath() const { return _savePath / "list.json"; }
  PathHelper::Path LegacyBinaryDataPath() const { return _savePath / "list.bin"; }

  const PathHelper::Path _savePath;
};

class FurnitureSerializer final : public IFurnitureSerializer {
 public:
  explicit FurnitureSerializer(Path savePath);  // the folder comes with the first file: visited worlds have none

  void SaveIds(const Ids& ids) override { _commonDataSerializer.Serialize(ids); }
  void SaveInfo(const FurnitureInfo& info) override;
  void SaveIcon(int id, const Engine::Bitmap& icon) override;
  void SaveIcon(int id, std::span<const uint8_t> png) override;
  void SaveModels(std::span<const NewFurniture> models, const Ids& ids) override;
  void Flush(const Ids& ids) const override;
  Ids LoadIds() override;  // a damaged list is made anew from the models, which brings deleted ones back
  std::unique_ptr<FurnitureInfo> LoadInfo(int id) override;
  std::optional<Engine::Bitmap> LoadIcon(int id) const override;
  Path GetIconPath(int id) const override { return PathOf(id, ".png"); }

 private:
  std::unique_ptr<FurnitureInfo> LoadLegacyInfo(int id);
  Ids FindIds() const;
  Path PathOf(int id, const char* extension) const { return _savePath / (std::to_string(id) + extension); }
  Path GetFurnitureInfoPath(int id) const { return PathOf(id, ".fi"); }
  Path GetInfoPath(int id) const { return PathOf(id, ".json"); }  // of the oldest worlds, as are the blocks
  Path GetBlocksPath(int id) const { return PathOf(id, ".bd"); }

  const Path _savePath;
  const FurnitureCommonDataSerializer _commonDataSerializer;
};

// Models among the game's own resources; they cannot be changed.
class EditorsFurnitureSerializer final : public IFurnitureSerializer {
 public:
  static constexpr std::string_view Path = "Furniture/Blocks";

  void SaveIds(const Ids&) override { Refuse(); }
  void SaveInfo(const FurnitureInfo&) override { Refuse(); }
  void SaveIcon(int, const Engine::Bitmap&) override { Refuse(); }
  void SaveIcon(int, std::span<const uint8_t>) override { Refuse(); }
  void SaveModels(std::span<const NewFurniture>, const Ids&) override { Refuse(); }
  void Flush(const Ids&) const override { Refuse(); }
  Ids LoadIds() override;
  std::unique_ptr<FurnitureInfo> LoadInfo(int id) override;
  std::optional<Engine::Bitmap> LoadIcon(int id) const override;
  IFurnitureSerializer::Path GetIconPath(int id) const override;

 private:
  [[noreturn]] static void Refuse();  // std::logic_error
};

// Decodes the picture of a model or a pack: a PNG file of at most 1024 x 1024. Null: it is none.
std::optional<Engine::Bitmap> DecodeFurniturePicture(std::span<const std::byte> png);

}  // namespace Qel::Quarvo
