/*
 * Compares what the game's code, screens and enums ask for with the content and the built assets,
 * and returns the gaps as sentences instead of stopping at the first. OfTexts looks at the English
 * tables, OfNames searches sources and screens for names of assets, and OfBundles and OfSounds
 * open the finished bundles. OfSounds passes over a bundle that does not open, because OfBundles
 * reports it, so the two belong together. An empty list means that nothing was found wanting.
 */
#include "tools/content/Checks.h"

#include <algorithm>
#include <cctype>
#include <functional>
#include <map>
#include <pugixml.hpp>
#include <regex>
#include <set>

#include "audio/sounds/SoundTypes.h"
#include "engine/assets/AssetBundle.h"
#include "engine/platform/Files.h"
#include "kitlo/enums/EntityId.h"
#include "native/BiomeId.h"
#include "render/objects/WorldObjectNames.h"
#include "shell/UIElement.h"
#include "tools/content/ItemIcons.h"
#include "tools/content/TextSources.h"

namespace Qel::Quarvo::Checks {
namespace {

namespace fs = std::filesystem;

// A missing file reads as empty text, so it shows up as the lack of everything that it should
// hold.
std::string Read(const fs::path& file) { return Engine::Files::ReadText(file).value_or(""); }

// An element without any text is left out and so counts as missing in OfTexts. Where there are
// several texts for different clones the first one is taken, which is enough because OfTexts only
// asks whether there is one.
std::map<UIElement, std::string> ScreenTexts(const fs::path& language) {
  const std::string lines = Read(language / "ui.tsv");
  std::map<UIElement, std::string> texts;
  for (const UILocalizedItem& item : TextSources::ParseUI(lines).Elements)
    if (!item.TextsByCloneId.empty()) texts[item.Value] = item.TextsByCloneId.begin()->second;
  return texts;
}

// All names of assets: files without their ending, folders, and sprites behind the name of their sheet.
std::set<std::string> Assets(const fs::path& folder) {
  // A slash at the end marks what can hold other assets. A sheet UI/Main.atlas with a sprite Ok
  // gives UI/, UI/Main.atlas, UI/Main, UI/Main/ and UI/Main/Ok.
  std::set<std::string> names;
  for (const fs::directory_entry& entry : fs::recursive_directory_iterator(folder)) {
    fs::path path = entry.path().lexically_relative(folder);
    if (entry.is_directory()) {
      names.insert(path.generic_string() + "/");
      continue;
    }
    names.insert(path.generic_string());
    // Takes off the last ending only: Blocks.mip1.png becomes Blocks.mip1.
    path.replace_extension();
    names.insert(path.generic_string());
    if (entry.path().extension() != ".atlas") continue;
    names.insert(path.generic_string() + "/");
    pugi::xml_document atlas;
    atlas.load_string(Read(entry.path()).c_str());
    for (pugi::xml_node sprite : atlas.document_element().children("Sprite"))
      names.insert(path.generic_string() + "/" + sprite.attribute("name").value());
  }
  return names;
}

// Builds a name from each value of an enum: a value X of CommonObject asks for
// WorldObjects/Common/X.xml. Adding a value to one of these enums thus calls for a new file.
template <class Catalogue>
void AskForAll(const char* folder, const char* ending, const std::function<void(const std::string&)>& ask) {
  for (Catalogue entry : KitloCore::ValuesOf<Catalogue>())
    ask(std::string("WorldObjects/") + folder + "/" + KitloCore::ToString(entry) + ending);
}
// Names are asked for with their endings because models and materials share a folder, and a mesh
// must not pass for the material of the same name.
void AskForWorldObjects(const std::function<void(const std::string&)>& ask) {
  AskForAll<CommonObject>("Common", ".xml", ask);
  AskForAll<MenuObject>("Menu", ".xml", ask);
  AskForAll<GameObject>("Game", ".xml", ask);
  AskForAll<GameModel>("Models", ".mesh", ask);
  AskForAll<GameMaterial>("Models", ".material", ask);
  AskForAll<GameSkin>("Skins", ".png", ask);
}

struct ScreenNames : pugi::xml_tree_walker {  // the assets and texts that a screen asks for
  std::vector<std::string> Assets, Texts;

  bool for_each(pugi::xml_node& node) override {
    // pugixml returns an empty string for an attribute that the node lacks, so *name is 0 and it
    // is passed over. A value that starts with a brace is not taken as the name of an asset.
    for (const char* field : {"sprite", "pointedSprite", "pressedSprite", "offSprite", "icon", "texture", "template"})
      if (const char* name = node.attribute(field).value(); *name && *name != '{') Assets.push_back(name);
    // Only a text with @ in front is an id, and it is kept without that sign: @Play becomes Play.
    // Other texts are left alone.
    for (const char* field : {"text", "title", "label", "placeholder"})
      if (const char* text = node.attribute(field).value(); *text == '@') Texts.push_back(text + 1);
    // Returning false would end the walk through the whole screen, not just this branch.
    return true;
  }
};

struct Source {
  fs::path File;
  std::string Text;  // without comments
};
std::vector<Source> ReadSources(const fs::path& folder) {  // of the game, without its tools
  // Includes are cut out along with the remarks, as their quoted paths would look like paths of
  // assets to OfNames.
  static const std::regex remark("//[^\n]*|#include[^\n]*");
  std::vector<Source> sources;
  for (const fs::directory_entry& entry : fs::recursive_directory_iterator(folder))
    if (const fs::path& file = entry.path(); (file.extension() == ".cpp" || file.extension() == ".h") &&
                                             file.generic_string().find("/tools/") == std::string::npos)
      sources.push_back({file, std::regex_replace(Read(file), remark, "")});
  return sources;
}

}  // namespace

Problems OfTexts(const fs::path& texts) {
  Problems problems;
  const std::map<UIElement, std::string> english = ScreenTexts(texts / "English");
  // Goes through the enum and not the table, so a newly added element is reported until it has an
  // English text. None stands for no element and needs none.
  for (UIElement element : KitloCore::ValuesOf<UIElement>())
    if (element != UIElement::None && !english.contains(element))
      problems.push_back("No text for " + KitloCore::ToString(element));
  const std::string lines = Read(texts / "English" / "items.tsv");
  const ItemsLocalizedCollection items = TextSources::ParseItems(lines);
  // Several items with icons may share an ItemId; the set lets each id be reported once.
  std::set<KitloCore::ItemId> nameless;
  for (const Item* item : ItemsWithIcons())
    if (!items.Items.contains(item->ItemId) && nameless.insert(item->ItemId).second)
      problems.push_back("No name for " + KitloCore::ToString(item->ItemId) + " in content/texts/English/items.tsv");
  // The game draws names for worlds until it finds one that no world has, so it needs many.
  const auto names = [&](const char* file) {
    return TextSources::ParseNames(Read(texts / "English" / file), KitloCore::SystemLanguage::English).size();
  };
  if (names("nicknames.tsv") < 1) problems.push_back("There are no nicknames");
  if (names("worldnames.tsv") < 20) problems.push_back("There are fewer than 20 names for worlds");
  // Sorting makes the order independent of the enums and of the list of items.
  std::ranges::sort(problems);
  return problems;
}

// Works in two passes over the sources. The first adds the templates that code registers to the
// names of files, the second looks up what is asked for. They can't be joined, since a file may
// ask for a template that a later one registers.
Problems OfNames(const fs::path& source, const fs::path& content, const fs::path& assets) {
  std::set<std::string> known = Assets(assets);
  const std::vector<Source> sources = ReadSources(source);
  static const std::regex built("Template::Register\\(\"([A-Za-z0-9_/]+)\"");
  for (const Source& code : sources)
    for (std::sregex_iterator at(code.Text.begin(), code.Text.end(), built), end; at != end; ++at)
      known.insert({(*at)[1].str(), (*at)[1].str() + ".xml"});
  // A set, so that a name asked for several times in one file is reported once, and the result
  // comes out sorted.
  std::set<std::string> missing;
  // A name may also mean a folder or a sheet, hence the second look with a slash at the end. Upper
  // and lower case must match.
  auto ask = [&](const std::string& name, const fs::path& where) {
    if (known.contains(name) || known.contains(name.ends_with('/') ? name : name + "/")) return;
    missing.insert("No asset " + name + " for " + where.filename().string());
  };
  // A path in quotes whose first folder is one of the assets', or a shader by its name alone.
  static const std::regex path("\"([A-Za-z]+/[A-Za-z0-9_/.]*)\""), shader("Material::Create\\(\"([A-Za-z]+)\"\\)");
  for (const auto& [file, text] : sources) {
    for (std::sregex_iterator at(text.begin(), text.end(), path), end; at != end; ++at) {
      const std::string name = (*at)[1];
      // Many quoted texts with a slash are no assets. Only those whose first part is a known
      // folder are looked up: "UI/Main/Ok" if there is UI/, but not "text/plain" without a folder
      // text/.
      if (name != "Shaders/Missing" && known.contains(name.substr(0, name.find('/') + 1))) ask(name, file);
    }
    for (std::sregex_iterator at(text.begin(), text.end(), shader), end; at != end; ++at)
      if ((*at)[1] != "Missing") ask("Shaders/" + (*at)[1].str(), file);
  }
  // These names are put together from enums while the game runs, so the search for quoted paths
  // can't find them. The file name serves only for the message.
  AskForWorldObjects([&](const std::string& name) { ask(name, "WorldObjects.cpp"); });
  if (const fs::path screens = content / "screens"; fs::exists(screens))
    for (const fs::directory_entry& entry : fs::recursive_directory_iterator(screens)) {
      if (entry.path().extension() != ".xml") continue;
      ScreenNames names;
      pugi::xml_document screen;
      // A damaged screen is reported and still walked through, as pugixml keeps what it had read
      // before the error.
      if (!screen.load_string(Read(entry.path()).c_str()))
        missing.insert(entry.path().filename().string() + " is damaged");
      screen.traverse(names);
      for (const std::string& name : names.Assets) ask(name, entry.path());
      // Asks only whether the id exists in the enum. Whether it has a text is for OfTexts to find
      // out.
      for (const std::string& id : names.Texts)
        if (!KitloCore::FromName<UIElement>(id))
          missing.insert("No text id " + id + " for " + entry.path().filename().string());
    }
  return {missing.begin(), missing.end()};
}

namespace {

// The letters pass through unsigned char because std::tolower is undefined for negative values
// other than EOF.
std::string InSmall(std::string_view text) {
  std::string small(text);
  std::ranges::transform(small, small.begin(), [](unsigned char letter) { return char(std::tolower(letter)); });
  return small;
}

// Finds an asset of a bundle as the game does: by its path, else the first whose name ends what is asked for.
std::string Resolve(const std::vector<std::string>& paths, const std::string& name) {
  if (std::ranges::find(paths, name) != paths.end()) return name;
  // The order of the paths decides when several fit. With an asset UI/Boy0 in the bundle, a search
  // for ExportBoy0 that has no exact match ends in boy0 and takes it. The result is empty if
  // nothing fits.
  for (const std::string& path : paths)
    if (InSmall(name).ends_with(InSmall(path.substr(path.rfind('/') + 1)))) return path;
  return {};
}

Problems OfSkins(Engine::AssetBundle& skins) {
  const std::shared_ptr<Engine::Bytes> table = skins.Load<Engine::Bytes>("SkinPackMap");
  pugi::xml_document document;
  if (!table || !document.load_buffer(table->data(), table->size())) return {"The bundle skins has no SkinPackMap"};
  Problems problems;
  std::set<std::pair<int, int>> known;
  for (pugi::xml_node data : document.document_element().child("Component").children("Data")) {
    known.emplace(data.attribute("Gender").as_int(), data.attribute("Id").as_int());
    // A path must lead to itself. Any other result means that it is absent or that the search
    // would hand out a different picture.
    for (const char* field : {"TexturePath", "SpritePath"})
      if (const std::string path = data.attribute(field).value(); Resolve(skins.Paths(), path) != path)
        problems.push_back("The bundle skins has no " + path);
    // The game asks for this picture before the sheet that holds it has been loaded, and then once more.
    if (const std::string path = data.attribute("ExportSpritePath").value(); !Resolve(skins.Paths(), path).empty())
      problems.push_back("The game takes another asset of the bundle skins for " + path);
  }
  // Gender 1 is boys and 0 is girls, as ReadSkin in Bundles.cpp sets it.
  for (int gender : {0, 1})
    if (!known.contains({gender, 0}))
      problems.push_back(std::string("There is no skin 0 for ") + (gender ? "boys" : "girls"));
  return problems;
}

// The attributes of each record of a table.
using Record = std::map<std::string, std::string>;
// A table that is absent or damaged gives no records, so the checks report its contents as missing
// and need no case of their own.
std::vector<Record> ReadTable(Engine::AssetBundle& bundle, const char* name) {
  const std::shared_ptr<Engine::Bytes> table = bundle.Load<Engine::Bytes>(name);
  pugi::xml_document document;
  if (!table || !document.load_buffer(table->data(), table->size())) return {};
  std::vector<Record> records;
  for (pugi::xml_node data : document.document_element().child("Component").children("Data")) {
    Record& record = records.emplace_back();
    for (pugi::xml_attribute field : data.attributes()) record[field.name()] = field.value();
  }
  return records;
}

Problems OfClips(Engine::AssetBundle& sounds) {
  Problems problems;
  std::map<std::string, int> clips;  // number of clips of each type
  std::set<std::string> names;
  for (Record& record : ReadTable(sounds, "SoundPackMap")) {
    // The record is not const because [] adds an empty text for an attribute that is absent; such
    // a clip is counted under the empty type.
    ++clips[record["ClipType"]];
    if (!names.insert(record["ClipPath"]).second) problems.push_back("There are two clips " + record["ClipPath"]);
  }
  // Varied types need at least two clips and single ones exactly one. Types that are in neither
  // list are not looked at, and one without clips counts as 0 because [] adds it.
  for (const char* type : SoundTypes::VARIED)
    if (clips[type] < 2) problems.push_back(std::string("Too few clips for ") + type);
  for (const char* type : SoundTypes::SINGLE)
    if (clips[type] != 1)
      problems.push_back(std::string(clips[type] ? "More than one clip for " : "No clip for ") + type);
  return problems;
}

Problems OfBiomeMusic(Engine::AssetBundle& music) {
  std::map<int, int> tracks;  // number of tracks of each biome
  // Undoes the masks of AddTrack in Bundles.cpp: biome 130 is read from BiomeId3, shifted by 2.
  // The shift binds tighter than &, so a single bit is tested. std::stoull throws on an empty
  // text, so a record must have all four fields.
  for (Record& record : ReadTable(music, "BiomeMusicPackMap"))
    for (int id = 0; id < 256; ++id)
      if (std::stoull(record["BiomeId" + std::to_string(id / 64 + 1)]) >> id % 64 & 1) ++tracks[id];
  Problems problems;
  // Each named biome needs exactly one track. Bits for numbers that BiomeId does not name are
  // ignored.
  for (BiomeId id : KitloCore::ValuesOf<BiomeId>())
    if (tracks[int(id)] != 1)
      problems.push_back((tracks[int(id)] ? "More than one track for the biome " : "No music for the biome ") +
                         KitloCore::ToString(id));
  return problems;
}

Problems OfBackgroundMusic(Engine::AssetBundle& music) {
  // With three tracks barred, a fourth is the least that leaves one to play.
  constexpr size_t LEAST = 4;  // the game never repeats one of the last three
  if (ReadTable(music, "BackgroundMusicPackMap").size() >= LEAST) return {};
  return {"There are fewer than four tracks of background music"};
}

Problems OfCries(const fs::path& assets) {
  using KitloCore::EntityId;
  // Kinds that need no cry. A new kind of entity must either get one through WriteCries or be
  // added here.
  constexpr EntityId MUTE[] = {
      EntityId::NotSet,       EntityId::PrimedTNT,     EntityId::Blueprint,  EntityId::Boat,       EntityId::Cart,
      EntityId::CartChest,    EntityId::CartHopper,    EntityId::CartTNT,    EntityId::Fireball,   EntityId::Rocket,
      EntityId::SpectatorBoy, EntityId::SpectatorGirl, EntityId::QuadCopter, EntityId::ArmorStand, EntityId::Player};
  Problems problems;
  for (EntityId id : KitloCore::ValuesOf<EntityId>())
    if (std::ranges::find(MUTE, id) == std::end(MUTE) &&
        !fs::exists(assets / "Cries" / (KitloCore::ToString(id) + "Hurt.ogg")))
      problems.push_back("No cry for " + KitloCore::ToString(id));
  return problems;
}

}  // namespace

Problems OfBundles(const fs::path& assets) {
  const auto root = Engine::AssetBundle::Open(assets / "AssetBundles").Result();
  const std::shared_ptr<Engine::Bytes> list = root ? root->Load<Engine::Bytes>("assetbundlemanifest") : nullptr;
  // Without the list no hash is known, so none of the other bundles can be looked at.
  if (!list) return {"There is no list of bundles"};
  const auto manifest = Engine::BundleManifest::Parse({reinterpret_cast<const char*>(list->data()), list->size()});
  Problems problems;
  for (const char* name : {"skins", "entities", "sounds", "biomemusic", "backgroundmusic"}) {
    const auto entry = std::ranges::find(manifest.Bundles, name, &Engine::BundleManifest::Entry::Name);
    const auto bundle =
        entry == manifest.Bundles.end() ? nullptr : Engine::AssetBundle::Open(assets / name, entry->Hash).Result();
    // The message is the same whether the manifest lacks the bundle or its file does not open. A
    // bundle that did open also proves that entry is valid, which the next line relies on.
    if (!bundle) problems.push_back(std::string("There is no bundle ") + name);
    if (bundle && entry->Name == "skins")
      for (std::string& problem : OfSkins(*bundle)) problems.push_back(std::move(problem));
  }
  return problems;
}

Problems OfSounds(const fs::path& assets) {
  Problems problems = OfCries(assets);
  constexpr std::pair<const char*, Problems (*)(Engine::AssetBundle&)> CHECKS[] = {
      {"sounds", OfClips}, {"biomemusic", OfBiomeMusic}, {"backgroundmusic", OfBackgroundMusic}};
  // Opens the bundles by name without a hash, as the manifest is not read here.
  for (const auto& [name, check] : CHECKS)
    if (const auto bundle = Engine::AssetBundle::Open(assets / name).Result())
      for (std::string& problem : check(*bundle)) problems.push_back(std::move(problem));
  return problems;
}

}  // namespace Qel::Quarvo::Checks
