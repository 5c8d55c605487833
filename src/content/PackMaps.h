// The tables of asset bundles: a record for each skin, sound or track. As an asset, a table is a template with a
// component of its own name:
//   <Object name="SkinPackMap">
//     <Component type="SkinPackMap"> <Data Name="Milo" Id="0" Gender="1" .../> </Component>
//   </Object>
// Main thread.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <variant>
#include <vector>

#include "engine/base/Color.h"
#include "engine/scene/Component.h"
#include "kitlo/Namespace.h"

namespace Qel::Quarvo {

// The fields of one record, by which it is read and written.
using PackMapField = std::variant<std::string*, int32_t*, uint32_t*, uint64_t*, bool*, Engine::Rgba8*>;
using PackMapFields = std::vector<std::pair<std::string_view, PackMapField>>;

struct SkinPackMapData {
  std::string Name;
  int32_t Id = 0, Gender = 1;  // each gender (1 boy, 0 girl) has ids of its own, and a skin 0
  Engine::Rgba8 HairColor;
  std::string TexturePath, SpritePath, ExportSpritePath;  // assets of the same bundle
  int32_t Version = 0;

  PackMapFields Fields();
};

struct SoundPackMapData {
  int32_t Id = 0;
  std::string ClipPath, ClipType;  // records of one type are variants of that sound
  int32_t Version = 0;
  uint32_t CloneId = 0;  // bits of the editions of the game that have the sound
  std::string SortingIndex;

  PackMapFields Fields();
};

struct BiomeMusicPackMapData {
  int32_t Id = 0;
  std::string ClipPath;
  uint64_t BiomeId1 = 0, BiomeId2 = 0, BiomeId3 = 0, BiomeId4 = 0;  // a bit for each biome, 64 in each
  int32_t Version = 0;
  uint32_t CloneId = 0;
  std::string SortingIndex;

  PackMapFields Fields();
};

struct BackgroundMusicPackMapData {
  int32_t Id = 0;
  std::string ClipPath;
  bool EnabledForMinigames = true;
  int32_t Version = 0;
  uint32_t CloneId = 0;
  std::string SortingIndex;

  PackMapFields Fields();
};

class PackMapTable : public Engine::Component {
 public:
  bool AddItem(const Engine::TemplateNode& item) final;

 protected:
  virtual PackMapFields AddRecord() = 0;
};

template <class Data>
class PackMap final : public PackMapTable {
 public:
  std::vector<Data> Datas;

 protected:
  PackMapFields AddRecord() override { return Datas.emplace_back().Fields(); }
};

using SkinPackMap = PackMap<SkinPackMapData>;
using SoundPackMap = PackMap<SoundPackMapData>;
using BiomeMusicPackMap = PackMap<BiomeMusicPackMapData>;
using BackgroundMusicPackMap = PackMap<BackgroundMusicPackMapData>;

void RegisterPackMaps();  // before a table is made of its template

std::string WritePackMap(const std::string& type, std::span<const PackMapFields> records);

}  // namespace Qel::Quarvo
