// How the asset types of this folder are read.
#include <cstring>
#include <pugixml.hpp>
#include <stdexcept>

#include "engine/assets/Resources.h"
#include "engine/base/Words.h"
#include "engine/gfx/BodyShape.h"
#include "engine/gfx/Camera.h"
#include "engine/gfx/Internal.h"
#include "engine/gfx/MeshFile.h"
#include "engine/gfx/MeshRenderer.h"
#include "engine/gfx/Sprite.h"
#include "engine/scene/Template.h"

namespace Qel::Engine {
namespace {

// The view points into the bytes, so they must outlive it and all words cut from it.
std::string_view Text(const std::vector<std::byte>& bytes) {
  return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}

Bitmap Decode(const std::vector<std::byte>& file) {
  if (std::optional<Bitmap> picture = Bitmap::Decode(file)) return std::move(*picture);
  throw std::runtime_error("neither a PNG nor a JPEG picture");
}

// Reads pairs of a word and its value, such as "filter linear mips 3". Words that are absent keep
// their defaults, and so does everything when the file is empty. For filter and wrap, a value
// other than "linear" or "repeat" means the other choice.
TextureOptions ReadOptions(const AssetFiles& files, const std::string& path) {
  TextureOptions options;
  std::vector<std::byte> file = files.ReadFile(path + ".tex");
  std::vector<std::string_view> words = Words(Text(file));
  for (size_t i = 0; i + 1 < words.size(); i += 2) {
    if (words[i] == "filter")
      options.Magnify = words[i + 1] == "linear" ? Filter::Linear : Filter::Nearest;
    else if (words[i] == "wrap")
      options.Edges = words[i + 1] == "repeat" ? Wrap::Repeat : Wrap::Clamp;
    else if (words[i] == "mips")
      options.MipLevels = Fields::Whole(words[i + 1]);
    else
      throw std::runtime_error("unknown word \"" + std::string(words[i]) + "\" in the .tex file");
  }
  return options;
}

// A picture file before it becomes a texture. While nothing is drawn, the size of a PNG is enough.
struct Picture {
  std::vector<std::byte> File;  // empty: there is none
  std::vector<Bitmap> Levels;   // none: not decoded
  int Width = 0, Height = 0;
  TextureOptions Options;
};

// A PNG begins with eight fixed bytes, followed by the length and type of its header chunk, four
// bytes each. Width and height therefore stand at bytes 16 and 20, and 24 bytes are enough. False
// sends the caller on to decoding the whole file.
bool ReadPngSize(std::span<const std::byte> file, Picture& picture) {
  constexpr unsigned char START[] = {0x89, 'P', 'N', 'G', '\r', '\n', 0x1A, '\n'};
  if (file.size() < 24 || std::memcmp(file.data(), START, sizeof START) != 0) return false;
  auto number = [&](size_t at) {
    int value = 0;
    // The highest byte comes first: 0 0 1 0 gives 256. A number with its top bit set turns out
    // negative and is refused below.
    for (size_t i = at; i < at + 4; ++i) value = value << 8 | int(file[i]);
    return value;
  };
  picture.Width = number(16);
  picture.Height = number(20);
  return picture.Width > 0 && picture.Height > 0;
}

std::shared_ptr<Picture> ReadPicture(const AssetFiles& files, const std::string& path,
                                     const std::vector<std::byte>& content) {
  auto picture = std::make_shared<Picture>();
  // An empty File tells TakeSheet that there is no picture beside the atlas.
  if (content.empty()) return picture;
  picture->File = content;
  picture->Options = ReadOptions(files, path);
  // Without graphics the levels stay empty and MakeTexture uses the size alone. A JPEG, or a PNG
  // whose size cannot be read, is decoded even then.
  if (!Gl::IsReady() && ReadPngSize(content, *picture)) return picture;
  picture->Levels.push_back(Decode(content));
  // Smaller levels can be drawn by hand as .mip1.png, .mip2.png and so on, up to 15. The first gap
  // ends the row: without .mip3.png a .mip4.png is not looked at.
  for (int i = 1; i < 16; ++i) {
    std::vector<std::byte> file = files.ReadFile(path + ".mip" + std::to_string(i) + ".png");
    if (file.empty()) break;
    picture->Levels.push_back(Decode(file));
  }
  return picture;
}

// Only for types whose Prepare returns a Picture, which are textures and atlases here. The cast
// from a void pointer cannot notice another type.
const Picture& Prepared(const AssetSource& source) { return *static_cast<const Picture*>(source.Prepared.get()); }

TexturePtr MakeTexture(const Picture& picture) {
  // No levels means that only the size was read; sprites can still be measured against such a
  // texture.
  if (picture.Levels.empty()) return TextureAccess::WithoutPixels(picture.Width, picture.Height, picture.Options);
  return picture.Levels.size() > 1 ? Texture::Create(picture.Levels, picture.Options)
                                   : Texture::Create(picture.Levels[0], picture.Options);
}

// A texture, and its pixels for those who cut sprites out of it.
struct Sheet {
  TexturePtr Picture;
  std::shared_ptr<SheetPixels> Pixels;
};

Sheet TakeSheet(AssetFiles& files, const std::string& path, const Picture& picture, bool isAtlas) {
  // An atlas without a picture file of its own uses the texture known by the same path. Its
  // sprites then get no pixels to cut from.
  if (picture.File.empty()) return {Resources::Load<Texture>(path), {}};
  // Parts of an atlas are read in play, where decoding would be felt; whole pictures hardly ever.
  return {files.Share<Texture>(path, [&] { return MakeTexture(picture); }),
          isAtlas && !picture.Levels.empty() ? std::make_shared<SheetPixels>(picture.Levels[0])
                                             : std::make_shared<SheetPixels>(picture.File)};
}

pugi::xml_document Parse(std::string_view text) {
  pugi::xml_document document;
  // pugixml copies the buffer here, so the document does not depend on the text after this call.
  pugi::xml_parse_result result = document.load_buffer(text.data(), text.size());
  if (!result) throw std::runtime_error(result.description() + (" at byte " + std::to_string(result.offset)));
  return document;
}

// Prepare has already read the picture, so here only the XML is parsed and the sprites are made.
// All of them share one texture and one set of pixels.
std::shared_ptr<SpriteAtlas> ReadAtlas(const AssetSource& source) {
  const Sheet sheet = TakeSheet(*source.Files, source.Path, Prepared(source), true);
  const TexturePtr& texture = sheet.Picture;
  std::vector<SpritePtr> sprites;
  pugi::xml_document document = Parse(Text(source.Content));
  for (pugi::xml_node node : document.document_element().children("Sprite")) {
    // A sprite without a rect covers the whole texture; without a pivot it turns around its
    // middle.
    Rect rect{0, 0, float(texture->Width()), float(texture->Height())};
    Vec2 pivot(0.5f);
    Border border;
    if (auto attribute = node.attribute("rect")) {
      auto n = Fields::Numbers(attribute.value(), 4, 4);
      rect = {n[0], n[1], n[2], n[3]};
    }
    if (auto attribute = node.attribute("border")) {
      auto n = Fields::Numbers(attribute.value(), 4, 4);
      border = {n[0], n[1], n[2], n[3]};
    }
    if (auto attribute = node.attribute("pivot")) {
      auto n = Fields::Numbers(attribute.value(), 2, 2);
      pivot = {n[0], n[1]};
    }
    sprites.push_back(
        std::make_shared<Sprite>(node.attribute("name").value(), texture, rect, pivot, border, sheet.Pixels));
  }
  // Only the last part of the path is the name: "Art/Blocks" gives "Blocks". Without a slash,
  // rfind gives npos, and adding 1 wraps to 0, which keeps the whole path.
  return std::make_shared<SpriteAtlas>(texture, std::move(sprites), source.Path.substr(source.Path.rfind('/') + 1));
}

// Tries four sources in order and takes the first that has something. "Art/Items/Sword" is looked
// for as the sprite "Sword" in the atlas "Art/Items", then as an atlas of that full path, whose
// first sprite is taken, then as a picture file, and last as a texture known by that path. Null if
// all fail.
std::shared_ptr<void> FindSprite(const std::string& path) {
  size_t slash = path.rfind('/');
  if (slash != path.npos)
    if (SpriteAtlasPtr atlas = Resources::Find<SpriteAtlas>(std::string_view(path).substr(0, slash)))
      if (SpritePtr sprite = atlas->Find(std::string_view(path).substr(slash + 1))) return sprite;
  if (SpriteAtlasPtr atlas = Resources::Find<SpriteAtlas>(path); atlas && !atlas->All().empty()) return atlas->All()[0];
  AssetFiles& files = Resources::Folder();
  std::vector<std::byte> file = files.ReadFile(path + ".png");
  // There was no Prepare for this picture, so it is read and perhaps decoded on the spot.
  const Sheet sheet = file.empty() ? Sheet{Resources::Find<Texture>(path), {}}
                                   : TakeSheet(files, path, *ReadPicture(files, path, file), false);
  if (!sheet.Picture) return {};
  Rect whole{0, 0, float(sheet.Picture->Width()), float(sheet.Picture->Height())};
  return std::make_shared<Sprite>(slash == path.npos ? path : path.substr(slash + 1), sheet.Picture, whole, Vec2(0.5f),
                                  Border(), sheet.Pixels);
}

// <Material shader="Chunk" queue="2450">
//   <Texture name="_MainTex" asset="Art/Atlases/Blocks"/> <Value name="_Fade" value="1"/> <Keyword name="PREVIEW"/>
// </Material>
MaterialPtr ReadMaterial(const AssetSource& source) {
  pugi::xml_document document = Parse(Text(source.Content));
  pugi::xml_node root = document.document_element();
  MaterialPtr material = Material::Create(root.attribute("shader").value());
  if (auto queue = root.attribute("queue")) material->SetRenderQueue(queue.as_int());
  if (auto color = root.attribute("color")) {
    auto n = Fields::Numbers(color.value(), 3, 4);
    // Three numbers are an opaque colour; a fourth is the alpha.
    material->SetMainColor({n[0], n[1], n[2], n.size() > 3 ? n[3] : 1});
  }
  // XML comments do not show up among the children, since pugixml skips them by default.
  for (pugi::xml_node node : root.children()) {
    std::string_view element = node.name(), name = node.attribute("name").value();
    if (element == "Texture") {
      material->Set(Property(name), Resources::Load<Texture>(node.attribute("asset").value()));
    } else if (element == "Keyword") {
      material->SetKeyword(Keyword(name), true);
    } else if (element == "Value") {
      auto n = Fields::Numbers(node.attribute("value").value(), 1, 64);
      // The count chooses the type: one number is a float, four are a vector, and any other count
      // up to 64, such as two or three, is an array.
      if (n.size() == 1)
        material->Set(Property(name), n[0]);
      else if (n.size() == 4)
        material->Set(Property(name), Vec4(n[0], n[1], n[2], n[3]));
      else
        material->Set(Property(name), std::span<const float>(n));
    } else {
      // A misspelt element thus stops the material from loading instead of being passed over.
      throw std::runtime_error("unknown element " + std::string(element));
    }
  }
  material->Name = source.Path.substr(source.Path.rfind('/') + 1);
  return material;
}

TexturePtr Magenta() { return Texture::Create(Bitmap(2, 2, {255, 0, 255, 255})); }

}  // namespace

// Tells Resources how to read each type, so it has to run before the first asset of these types is
// asked for. Most types also name a replacement for assets that cannot be had, in magenta where it
// is a picture or a shader.
void RegisterGraphicsAssets() {
  RegisterComponent<Camera>("Camera");
  RegisterComponent<MeshRenderer>("MeshRenderer");
  using Path = const std::string&;
  Resources::Register<Shader>(
      {.Name = "shader",
       .Extensions = {".glsl"},
       .Read =
           [](const AssetSource& s) { return Shader::Parse(s.Path.substr(s.Path.rfind('/') + 1), Text(s.Content)); },
       .StandIn = [](Path path) { return Shader::Magenta(path); }});
  Resources::Provide<Shader>("Shaders/Missing", Shader::Magenta("Missing"));
  // The work is split: Prepare reads the file and decodes it, and Read only turns the result into
  // a texture.
  Resources::Register<Texture>(
      {.Name = "picture",
       .Extensions = {".png", ".jpg"},
       .Read = [](const AssetSource& s) { return MakeTexture(Prepared(s)); },
       .StandIn = [](Path) { return Magenta(); },
       .Prepare = [](const AssetSource& s) { return ReadPicture(*s.Files, s.Path, s.Content); }});
  // The content of the asset is the XML, so Prepare fetches the picture of the same name beside
  // it.
  Resources::Register<SpriteAtlas>(
      {.Name = "atlas",
       .Extensions = {".atlas"},
       .Read = ReadAtlas,
       .Prepare =
           [](const AssetSource& s) { return ReadPicture(*s.Files, s.Path, s.Files->ReadFile(s.Path + ".png")); },
       .Parts =
           [](const std::shared_ptr<void>& atlas) {
             // Each sprite is listed under its own name, next to the atlas it came from.
             std::vector<AssetPtr> parts;
             for (const SpritePtr& sprite : std::static_pointer_cast<SpriteAtlas>(atlas)->All())
               parts.emplace_back(sprite->Name(), sprite);
             return parts;
           }});
  // A sprite comes either from a .sprite file or, through FindSprite, from an atlas or a picture.
  Resources::Register<Sprite>(
      {.Name = "sprite", .Extensions = {".sprite"}, .Read = ReadLateSprite, .Make = FindSprite, .StandIn = [](Path) {
         return Sprite::FromTexture(Magenta());
       }});
  Resources::Register<Material>(
      {.Name = "material", .Extensions = {".material"}, .Read = ReadMaterial, .StandIn = [](Path path) {
         MaterialPtr material = Material::Create("Missing");
         // The full path, unlike the short name of a material that was read, shows which asset was
         // asked for.
         material->Name = path;
         return material;
       }});
  Resources::Register<Mesh>(
      {.Name = "mesh", .Extensions = {".mesh"}, .Read = [](const AssetSource& s) { return ReadMesh(s.Content); }});
  Resources::Register<BodyShape>({.Name = "body", .Extensions = {".body"}, .Read = [](const AssetSource& s) {
                                    return BodyShape::Read(s.Content);
                                  }});
}

}  // namespace Qel::Engine
