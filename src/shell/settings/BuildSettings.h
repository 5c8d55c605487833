// The edition and the version of this build. Several editions of the game share its code; names of assets begin with
// that of the edition.
#pragma once

#include <map>
#include <string>
#include <vector>

#include "kitlo/enums/CloneId.h"

namespace Qel::Quarvo {

QEL_ENUM(CloneKind, int32_t, Gundar = 0, Sorvel = 1, Tamrik = 2, Murrow = 3, Olvect = 4, Kandrel = 5, Wessin = 6,
         Ulbran = 7)

namespace Clones {
inline constexpr CloneKind Clone = CloneKind::Ulbran;
inline constexpr CloneKind MobVariants[] = {CloneKind::Ulbran};  // whose models creatures are drawn with
inline constexpr bool IsRelease = true, IsMultiplayer = false, IsConveter = false, IsEditor = false;
}  // namespace Clones

struct BuildSettings {
  static constexpr std::string_view FolderPath = "BuildSettings/Resources/", FileName = "BuildSettings.asset";
  static const std::map<KitloCore::CloneId, std::string> AppleIdList;  // in the store; "0" or "--" when not there
  static const std::map<KitloCore::CloneId, std::string> CloneMap;     // names in capitals, as in constants
  static const std::map<KitloCore::CloneId, std::string> EntityMap;    // prefixes of asset folder names

  static const BuildSettings& Instance();  // those of this build

  std::string FormattedVersion() const;  // for the player to tell when he asks for help

  std::vector<int16_t> ItemsToShow;
  std::vector<std::string> TextureArray{
      "Assets/Resources/Art/Atlases/ItemsAtlas.png", "Assets/Resources/Art/Atlases/ItemsAtlas2.png",
      "Assets/Resources/Art/Atlases/ItemsAtlas3.png", "Assets/Resources/Art/Atlases/CloudAtlas.png"};
  KitloCore::CloneId CloneId = KitloCore::CloneId::Undefined;
  std::string BuildVersion, BuildNamber;
  std::string LegacyWorldsFolder;  // where an older installation kept its worlds; empty: there was none
  // The addresses of the game's own servers, all on this machine.
  std::map<std::string, std::string> ServerVrennIpList{{"Release", "127.0.0.1:1119"},
                                                       {"Local", "127.0.0.1:1119"},
                                                       {"develop", "127.0.0.1:1119"},
                                                       {"Vrenn", "127.0.0.1:1119"},
                                                       {"Custom", "custom"}};
};

}  // namespace Qel::Quarvo
