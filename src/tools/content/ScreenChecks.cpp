/*
 * Walks the XML files under the book's screens folder and gathers complaints about where looks are
 * written down. Styles.xml may hold literal colours, but those starting with "#" must be in the
 * book's palette; in the other files a Walker visits each node and reports literal colours and
 * sizes. Both paths fill one set, so the result comes out sorted and without repeats.
 */
#include <algorithm>
#include <pugixml.hpp>
#include <set>

#include "engine/base/Words.h"
#include "engine/platform/Files.h"
#include "engine/text/TextLayout.h"
#include "tools/content/Checks.h"
#include "tools/content/Palette.h"
#include "tools/content/PictureBook.h"

namespace Qel::Quarvo::Checks {
namespace {

namespace fs = std::filesystem;

constexpr std::string_view COLORS[] = {"color", "textColor", "offTextColor", "hintColor", "markColor", "outline"};
constexpr std::string_view MEASURES[] = {"fontSize", "pixelSize"};

bool IsOneOf(std::string_view name, std::span<const std::string_view> names) {
  return std::ranges::find(names, name) != names.end();
}

struct Walker : pugi::xml_tree_walker {
  std::string File;
  std::set<std::string>* Problems = nullptr;

  bool for_each(pugi::xml_node& node) override {
    for (const pugi::xml_attribute& attribute : node.attributes()) {
      const std::string_view name = attribute.name(), value = attribute.value();
      // Parts name values of the styles, or hand on what they were given; an empty one takes a style's colour away.
      if (value.empty() || value.starts_with('$') || value.starts_with('{')) continue;
      if (IsOneOf(name, COLORS))
        Problems->insert(File + ": a colour (" + std::string(value) + ") belongs into Styles.xml");
      if (IsOneOf(name, MEASURES)) Problems->insert(File + ": " + std::string(name) + " belongs into Styles.xml");
    }
    // True keeps the traversal going; false would end it at this node.
    return true;
  }
};

}  // namespace

Problems OfScreens(const PictureBook& book) {
  const fs::path screens = book.Folder() / "screens";
  std::set<std::string> problems;
  // The iterator below would throw on a folder that doesn't exist.
  if (!fs::exists(screens)) return {};
  for (const fs::directory_entry& entry : fs::recursive_directory_iterator(screens)) {
    if (entry.path().extension() != ".xml") continue;
    pugi::xml_document document;
    // An unreadable file becomes empty text, which fails to parse and is skipped too.
    if (!document.load_string(Engine::Files::ReadText(entry.path()).value_or("").c_str())) continue;  // no valid XML
    if (entry.path().filename() == "Styles.xml") {
      // Looks only at the root's direct children. Alpha is left out of the comparison: the palette
      // is asked for the opaque colour.
      for (pugi::xml_node style : document.document_element().children())
        for (const pugi::xml_attribute& attribute : style.attributes())
          if (std::string_view(attribute.value()).starts_with('#'))
            if (const auto color = Engine::ReadColor(attribute.value());
                !color || !book.Colors().Holds({color->R, color->G, color->B, 255}))
              problems.insert("Styles.xml: the palette has no " + std::string(attribute.value()));
      continue;
    }
    Walker walker;
    // Relative with forward slashes, so screens/menu/Main.xml is reported as menu/Main.xml on
    // every platform.
    walker.File = entry.path().lexically_relative(screens).generic_string();
    walker.Problems = &problems;
    document.traverse(walker);
  }
  return {problems.begin(), problems.end()};
}

}  // namespace Qel::Quarvo::Checks
