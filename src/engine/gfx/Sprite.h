// A named part of a picture, for screens and item models. Main thread. Only a late sprite changes, once: see below.
#pragma once
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/assets/Bitmap.h"
#include "engine/base/Event.h"
#include "engine/base/Geometry.h"
#include "engine/gfx/Pointers.h"

namespace Qel::Engine {

struct Border {  // in pixels
  float Left = 0, Bottom = 0, Right = 0, Top = 0;
  bool operator==(const Border&) const = default;
};

// The pixels that a texture was made of. A file is decoded when somebody first asks for them: few ever do.
class SheetPixels {
 public:
  explicit SheetPixels(Bitmap pixels) : _pixels(std::move(pixels)) {}
  explicit SheetPixels(std::vector<std::byte> file) : _file(std::move(file)) {}
  const Bitmap& Get();

 private:
  std::vector<std::byte> _file;
  Bitmap _pixels;
};

// As an asset: "Atlas/Name" when there is an atlas of that path with such a sprite, else the whole picture Name.png,
// whose borders and pivot may stand in Name.atlas.
class Sprite {
 public:
  Sprite(std::string name, TexturePtr texture, Rect pixels, Vec2 pivot = Vec2(0.5f), Border border = {},
         std::shared_ptr<SheetPixels> sheet = {});
  static SpritePtr FromTexture(TexturePtr texture);  // covers it whole, pivot in the centre

  const std::string& Name() const { return _name; }
  const TexturePtr& Picture() const { return _texture; }
  const Rect& PixelRect() const { return _rect; }  // within the texture, from the bottom left
  Vec2 Size() const { return _rect.Size(); }
  Vec2 Pivot() const { return _pivot; }            // 0..1
  const Border& Edges() const { return _border; }  // of the nine parts; all 0 = stretched as a whole
  Rect Uv() const;                                 // 0..1
  Bitmap Pixels() const;                           // empty when the sheet's pixels were not kept
  const Bitmap* Sheet() const { return _sheet ? &_sheet->Get() : nullptr; }  // the whole picture, or null

 private:
  std::string _name;
  TexturePtr _texture;
  Rect _rect;
  Vec2 _pivot;
  Border _border;
  std::shared_ptr<SheetPixels> _sheet;
};

// A picture and a table of its parts: Name.png and Name.atlas. Keeps its pixels.
//   <Atlas>
//     <Sprite name="Frame" rect="0 0 24 24" border="8 8 8 8" pivot="0.5 0.5"/>
//   </Atlas>
class SpriteAtlas {
 public:
  SpriteAtlas(TexturePtr texture, std::vector<SpritePtr> sprites, std::string name = {});

  const std::string& Name() const { return _name; }
  SpritePtr Find(std::string_view name) const;  // null when absent
  const std::vector<SpritePtr>& All() const { return _sprites; }
  const TexturePtr& Picture() const { return _texture; }

 private:
  std::string _name;
  TexturePtr _texture;
  std::vector<SpritePtr> _sprites;
  std::map<std::string, SpritePtr, std::less<>> _byName;
};

// A late sprite belongs to an atlas that somebody else fetches, and is clear until then. Each one that is read before
// its atlas is there asks for it.
//   Name.sprite    <Sprite atlas="Previews" name="Anna"/>
namespace Resources {
using SupplyAtlas = std::function<void(const SpriteAtlasPtr&)>;
extern Event<const std::string&, const SupplyAtlas&> AtlasRequested;  // its name, and whom to give it to
extern Event<const SpriteAtlasPtr&> AtlasRegistered;                  // all its late sprites have their pictures
}  // namespace Resources

}  // namespace Qel::Engine
