#include "tools/content/Checks.h"

#include <algorithm>
#include <map>
#include <pugixml.hpp>
#include <regex>
#include <set>

#include "engine/platform/Files.h"
#include "shell/UIElement.h"
#include "shell/localization/TextSources.h"
#include "tools/content/ItemIcons.h"
#include "tools/content/PictureBook.h"
#include "tools/content/TileAtlas.h"

namespace Qel::Quarvo::Checks {
namespace {

namespace fs = std::filesystem;

std::string Read(const fs::path& file) { return Engine::Files::ReadText(file).value_or(""); }

// {0} and the words that are filled in while the game runs.
std::set<std::string> Placeholders(const std::string& text) {
  static const std::regex words("\\{\\d\\}|NICKNAME|MINIGAME_TYPE|GAME_NAME");
  std::set<std::string> found;
  for (std::sregex_iterator at(text.begin(), text.end(), words), end; at != end; ++at) found.insert(at->str());
  return found;
}

std::map<UIElement, std::string> ScreenTexts(const fs::path& language) {
  const std::string lines = Read(language / "ui.tsv");
  std::map<UIElement, std::string> texts;
  for (const UILocalizedItem& item : TextSources::ParseUI(lines).Elements)
    if (!item.TextsByCloneId.empty()) texts[item.Value] = item.TextsByCloneId.begin()->second;
  return texts;
}

// All names of assets: files without their ending, folders, and sprites behind the name of their sheet.
std::set<std::string> Assets(const fs::path& folder) {
  std::set<std::string> names;
  for (const fs::directory_entry& entry : fs::recursive_directory_iterator(folder)) {
    fs::path path = entry.path().lexically_relative(folder);
    if (entry.is_directory()) {
      names.insert(path.generic_string() + "/");
      continue;
    }
    names.insert(path.generic_string());
    path.replace_extension();
    names.insert(path.generic_string());
    if (entry.path().extension() != ".atlas") continue;
    pugi::xml_document atlas;
    atlas.load_string(Read(entry.path()).c_str());
    for (pugi::xml_node sprite : atlas.document_element().children("Sprite"))
      names.insert(path.generic_string() + "/" + sprite.attribute("name").value());
  }
  return names;
}

}  // namespace

Problems OfPictures(const PictureBook& book, const TileAtlas& tiles, const ItemIcons& icons) {
  Problems problems;
  for (const std::string& tile : tiles.Missing()) problems.push_back("No picture for the tile " + tile);
  for (const std::string& item : icons.Missing()) problems.push_back("No picture for the item " + item);
  for (const std::string& name : book.Unused()) problems.push_back("Nothing shows the picture " + name);
  std::map<std::vector<uint32_t>, std::string> seen;
  for (const ItemIcons::Icon& icon : icons.All()) {
    if (icon.Kind == ItemIcons::Kind::Block) continue;
    std::vector<uint32_t> pixels;
    for (Engine::Rgba8 p : icon.Picture.Pixels)
      pixels.push_back(p.A == 0 ? 0u : uint32_t(p.R << 24 | p.G << 16 | p.B << 8 | p.A));
    const std::string name = KitloCore::ToString(icon.Item->ItemId) + " " + std::to_string(icon.Item->DecorId);
    auto [other, isNew] = seen.emplace(std::move(pixels), name);
    if (!isNew) problems.push_back("Nobody can tell " + name + " from " + other->second);
  }
  return problems;
}

Problems OfTexts(const fs::path& texts) {
  Problems problems;
  const std::map<UIElement, std::string> english = ScreenTexts(texts / "English");
  for (UIElement element : KitloCore::ValuesOf<UIElement>())
    if (element != UIElement::None && !english.contains(element))
      problems.push_back("No text for " + KitloCore::ToString(element));
  const std::string lines = Read(texts / "English" / "items.tsv");
  const ItemsLocalizedCollection items = TextSources::ParseItems(lines);
  std::set<KitloCore::ItemId> nameless;
  for (const Item* item : ItemsWithIcons())
    if (!items.Items.contains(item->ItemId) && nameless.insert(item->ItemId).second)
      problems.push_back("No name for " + KitloCore::ToString(item->ItemId));
  for (const fs::directory_entry& language : fs::directory_iterator(texts)) {
    for (const auto& [element, text] : ScreenTexts(language.path())) {
      auto model = english.find(element);
      if (model != english.end() && Placeholders(text) != Placeholders(model->second))
        problems.push_back(language.path().filename().string() + ": " + KitloCore::ToString(element) +
                           " does not fill in what the English text does");
    }
  }
  std::ranges::sort(problems);
  return problems;
}

Problems OfNames(const fs::path& source, const fs::path& screens, const fs::path& assets) {
  const std::set<std::string> known = Assets(assets);
  std::set<std::string> missing;
  auto ask = [&](const std::string& name, const fs::path& where) {
    if (!known.contains(name)) missing.insert("No asset " + name + " for " + where.filename().string());
  };
  // A path in quotes whose first folder is one of the assets', or a shader by its name alone.
  static const std::regex path("\"([A-Za-z]+/[A-Za-z0-9_/.]*)\""), shader("Material::Create\\(\"([A-Za-z]+)\"\\)");
  for (const fs::directory_entry& entry : fs::recursive_directory_iterator(source)) {
    const fs::path& file = entry.path();
    if ((file.extension() != ".cpp" && file.extension() != ".h") ||
        file.generic_string().find("/tools/") != std::string::npos)
      continue;
    std::string text = Read(file);
    text = std::regex_replace(text, std::regex("//[^\n]*|#include[^\n]*"), "");
    for (std::sregex_iterator at(text.begin(), text.end(), path), end; at != end; ++at) {
      const std::string name = (*at)[1];
      if (name != "Shaders/Missing" && known.contains(name.substr(0, name.find('/') + 1))) ask(name, file);
    }
    for (std::sregex_iterator at(text.begin(), text.end(), shader), end; at != end; ++at)
      if ((*at)[1] != "Missing") ask("Shaders/" + (*at)[1].str(), file);
  }
  if (fs::exists(screens))
    for (const fs::directory_entry& entry : fs::recursive_directory_iterator(screens)) {
      struct Walker : pugi::xml_tree_walker {
        bool for_each(pugi::xml_node& node) override {
          for (const char* field : {"sprite", "pressedSprite", "texture", "template"})
            if (const char* name = node.attribute(field).value(); *name) Names.push_back(name);
          if (const char* text = node.attribute("text").value(); *text == '@') Texts.push_back(text + 1);
          return true;
        }
        std::vector<std::string> Names, Texts;
      } walker;
      pugi::xml_document screen;
      if (!screen.load_string(Read(entry.path()).c_str()))
        missing.insert(entry.path().filename().string() + " is damaged");
      screen.traverse(walker);
      for (const std::string& name : walker.Names) ask(name, entry.path());
      for (const std::string& id : walker.Texts)
        if (!KitloCore::FromName<UIElement>(id))
          missing.insert("No text id " + id + " for " + entry.path().filename().string());
    }
  return {missing.begin(), missing.end()};
}

}  // namespace Qel::Quarvo::Checks
