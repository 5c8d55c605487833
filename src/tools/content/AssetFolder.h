// The folder of assets. A file that would not change is left alone, with its date, so that nothing that depends on it
// is built or tested again. What a picture was made of is remembered in a file beside the folder: as long as that stays
// the same, it is neither painted nor packed again.
#pragma once

#include <filesystem>
#include <functional>
#include <map>
#include <string>

#include "engine/assets/Hash128.h"
#include "tools/content/AssetTarget.h"

namespace Qel::Quarvo {

struct PaintedAsset {
  Pixmap Picture;
  std::string Seen;  // sources that the picture was painted from; it is painted anew when one changes
};

class AssetFolder : public AssetTarget {
 public:
  // `program`: the file of the program that paints; pictures of another version count as old. Without one nothing is
  // remembered.
  explicit AssetFolder(std::filesystem::path folder, const std::filesystem::path& program = {});
  ~AssetFolder() override;

  void Write(std::string_view path, std::span<const std::byte> content) override;
  void WritePicture(std::string_view path, const Pixmap& picture) override;
  // Paints a picture, unless its sources are the same as the last time. `sourcesOf` tells their state, given which ones
  // were needed then.
  void MakePicture(std::string_view path, const std::function<Engine::Hash128(const std::string& seen)>& sourcesOf,
                   const std::function<PaintedAsset()>& paint);

  int Written() const { return _written; }

 private:
  struct Made {
    Engine::Hash128 Sources, Content;
    std::string Seen;
  };
  void ReadMemory();

  std::filesystem::path _folder, _memory;
  std::string _program;
  std::map<std::string, Made, std::less<>> _made;
  int _written = 0;
};

}  // namespace Qel::Quarvo
