/*
 * Translates the scripts of particle effects into XML templates and gathers the pictures they use
 * into one sheet. ReadEffect turns a script into one or more systems, whose attributes and further
 * components are collected as text and joined at the end. The set of pictures is shared by all
 * scripts, so the sheet can only be written after the last of them has been read.
 */
#include "tools/content/Effects.h"

#include <cstdio>
#include <set>
#include <stdexcept>
#include <string>
#include <vector>

#include "engine/base/Words.h"
#include "engine/fx/ParticleSystem.h"
#include "engine/platform/Files.h"
#include "tools/content/AssetTarget.h"
#include "tools/content/Lines.h"
#include "tools/content/PictureBook.h"
#include "tools/content/SpriteSheets.h"

namespace Qel::Quarvo {
namespace {

// What follows the colon is the alpha in hex digits and is passed on as it stands; the alpha of
// the palette is dropped. If gold.3 were 255, 204, 0, then "gold.3:80" would become "#ffcc0080".
std::string InNumbers(const Palette& colors, std::string_view word) {
  const size_t colon = std::min(word.find(':'), word.size());
  const Engine::Rgba8 color = colors.Color(word.substr(0, colon));
  char text[8];
  std::snprintf(text, sizeof text, "#%02x%02x%02x", color.R, color.G, color.B);
  return text + std::string(colon < word.size() ? word.substr(colon + 1) : "");
}

// Turns colours like "gold.1..gold.3 white.4:80" into numbers.
std::string Paints(const Palette& colors, std::string_view value) {
  std::string text;
  for (std::string_view word : Engine::Words(value)) {
    if (!text.empty()) text += " ";
    // Two dots part a range, while the single dot in "gold.1" belongs to the name. Both ends are
    // translated alone, so each may have its own alpha.
    const size_t dots = word.find("..");
    text += InNumbers(colors, word.substr(0, dots));
    if (dots != word.npos) text += ".." + InNumbers(colors, word.substr(dots + 2));
  }
  return text;
}

struct System {
  std::string Name, Fields, Others;
};

std::string ReadEffect(const Palette& colors, const std::string& name, std::string_view text,
                       std::set<std::string, std::less<>>& pictures) {
  std::vector<System> systems{{name, {}, {}}};
  // Never played: it only tries out the fields, so that a wrong name fails here with its line.
  // Components added by "with" are not tried.
  Engine::ParticleSystem test;
  for (const Line& line : ReadLines(text)) try {
      const std::string_view word = line.Words[0];
      const size_t rest = line.Text.find_first_not_of(" \t", line.Text.find(word) + word.size());
      // A field without a value is a switch that is on.
      std::string value = rest == std::string::npos ? "true" : line.Text.substr(rest);
      value.resize(value.find_last_not_of(" \t\r") + 1);
      if (word == "system") {
        systems.push_back({value, {}, {}});
        continue;
      }
      if (word == "with") {
        systems.back().Others += "<Component type=\"" + std::string(line.Words.at(1)) + "\"";
        for (size_t i = 2; i < line.Words.size(); ++i) {
          const size_t equals = line.Words[i].find('=');
          if (equals == std::string_view::npos) throw std::runtime_error("a field is NAME=VALUE");
          // The type is already written as an attribute, and XML does not allow the same attribute
          // twice in an element.
          if (line.Words[i].starts_with("type=")) throw std::runtime_error("\"type\" is the component's own name");
          systems.back().Others += " " + std::string(line.Words[i].substr(0, equals)) + "=\"" +
                                   std::string(line.Words[i].substr(equals + 1)) + "\"";
        }
        systems.back().Others += "/>";
        continue;
      }
      // Has to come before SetField, which thus tries the very text that is written.
      if (word == "start" || word == "color") value = Paints(colors, value);
      if (word == "picture" || word == "pick")
        for (std::string_view picture : Engine::Words(value)) pictures.emplace(picture);
      if (!test.SetField(word, value)) throw std::runtime_error("particles have no \"" + std::string(word) + "\"");
      systems.back().Fields += " " + std::string(word) + "=\"" + value + "\"";
    } catch (const std::exception& error) {
      throw std::runtime_error("particles/" + name + ".fx:" + std::to_string(line.Number) + ": " + error.what());
    }
  std::string xml;
  // The first object stays open so that the others become its children, and the return closes it.
  // An effect Flame with a system Wisp gives Flame's components, then the whole object Wisp, then
  // the end of Flame.
  for (size_t i = 0; i < systems.size(); ++i)
    xml += (i > 0 ? "  " : "") + std::string("<Object name=\"") + systems[i].Name +
           "\"><Component type=\"ParticleSystem\"" + systems[i].Fields + "/>" + systems[i].Others +
           (i > 0 ? "</Object>\n" : "\n");
  return xml + "</Object>\n";
}

}  // namespace

void WriteEffects(PictureBook& book, AssetTarget& assets) {
  std::set<std::string, std::less<>> pictures;
  const auto folder = book.Folder() / "particles";
  for (const std::string& file : Engine::Files::List(folder, "*.fx")) {
    const std::string name = file.substr(0, file.find('.'));
    const std::string text = Engine::Files::ReadText(folder / file).value_or("");
    assets.WriteText("Particles/" + name + ".xml", ReadEffect(book.Colors(), name, text, pictures));
  }
  std::vector<SheetSprite> sprites;
  // The set holds a picture once however many effects use it, and its sorting keeps the order of
  // the sprites independent of the order of the files.
  for (const std::string& picture : pictures) sprites.push_back({picture, "", &book.Find(picture)});
  WriteAtlas("Art/Atlases/ParticlesAtlas", sprites, assets);
}

}  // namespace Qel::Quarvo
