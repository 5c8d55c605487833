// Packs worlds anew that once came with the game: without their players, and with the place where one starts. Main thread.
#pragma once

#include <filesystem>
#include <functional>
#include <string>

namespace Qel::Quarvo::Converter {

class WorldRepacker {
 public:
  using Path = std::filesystem::path;

  // Packs all worlds of a folder anew, each into a folder of its name below `target`, where none may be yet. `work`: is
  // emptied. Calls back for each. Ends with the first that fails: std::runtime_error. Those before it are whole.
  static void Convert(const Path& pathToPacks, const Path& target, const Path& work,
                      const std::function<void(const std::string&)>& tell);

 private:
  static Path GetDataFilePath(const Path& world, const std::string& pakFileName, const std::string& fileName);
  static void Repack(const Path& pack, const Path& target, const Path& work);
};

}  // namespace Qel::Quarvo::Converter
