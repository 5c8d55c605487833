// Makes building plans of web pages that show a building layer by layer. A page names a script with the blocks of each
// layer, and a compass says which side is North. Main thread.
#pragma once

#include <filesystem>
#include <functional>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "blueprints/model/Blueprint.h"
#include "tools/import/CompassController.h"

namespace Qel::Quarvo::Converter {

class BlueprintsConverter {
 public:
  struct Wish {
    std::optional<KitloCore::Direction> North = {};  // none: the North of the page
    bool IsScript = false;                           // the files are the scripts of the pages, not the pages
    bool AllDirections = false;                      // also saves a downloaded plan with North on the other sides
  };
  // Loads the text at an address of the web; throws std::runtime_error.
  using Fetch = std::function<std::string(const std::string& address)>;

  BlueprintsConverter(Wish wish, Fetch fetch) : _wish(wish), _fetch(std::move(fetch)) {}

  // Converts an address, a file, or a folder of files. Saves the plans, and calls back for each: its name, and what is
  // wrong with it, if it did not come about.
  void Convert(const std::string& source, const std::function<void(const std::string&, const std::string&)>& tell);

  // --- Steps of a conversion
  static std::string FindScript(std::string_view page);  // the script's link, as it is written in the page
  static std::string Resolve(std::string_view page, std::string_view link);  // makes a relative link absolute
  std::shared_ptr<Blueprint> Process(std::string_view script, const CompassController& compass);
  const std::set<std::string>& InvalidElements() const { return _invalidElements; }  // unknown names: they become air

 private:
  struct Source {
    std::string Name, Script;
    std::optional<CompassController> Compass;
  };
  Source ReadFile(const std::filesystem::path& file) const;
  Source DownloadBlueprintByUrl(const std::string& address) const;
  void Save(Blueprint& plan, const std::string& name) const;

  const Wish _wish;
  const Fetch _fetch;
  std::set<std::string> _invalidElements;
};

}  // namespace Qel::Quarvo::Converter
