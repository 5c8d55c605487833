/*
 * Reads sprites from small XML documents that name a sprite and its atlas, even before that atlas
 * is there. Such a sprite starts with a placeholder and is overwritten in place once the atlas is
 * supplied, so pointers handed out earlier show the real picture.
 */
#include <pugixml.hpp>
#include <stdexcept>

#include "engine/assets/Bitmap.h"
#include "engine/assets/Resources.h"
#include "engine/base/Log.h"
#include "engine/gfx/Internal.h"
#include "engine/gfx/Sprite.h"

namespace Qel::Engine {

Event<const std::string&, const Resources::SupplyAtlas&> Resources::AtlasRequested;
Event<const SpriteAtlasPtr&> Resources::AtlasRegistered;

namespace {

struct LateAtlas {
  // Weak, so this table keeps neither atlases nor sprites alive. An atlas that has gone is
  // requested again by the next sprite read.
  std::weak_ptr<SpriteAtlas> Atlas;
  std::vector<std::weak_ptr<Sprite>> Waiting;
};
std::map<std::string, LateAtlas> atlases;

void TakePicture(Sprite& sprite, const SpriteAtlas& atlas) {
  if (const SpritePtr found = atlas.Find(sprite.Name()))
    sprite = *found;
  else
    Log::Error("The atlas " + atlas.Name() + " has no sprite " + sprite.Name());
}

void Supply(const std::string& name, const SpriteAtlasPtr& atlas) {
  // An empty answer leaves the sprites waiting for a later one.
  if (!atlas) return;
  atlases[name].Atlas = atlas;
  // The list is emptied as it is taken, so another supply fills only sprites that came since.
  for (const std::weak_ptr<Sprite>& waiting : std::exchange(atlases[name].Waiting, {}))
    if (const SpritePtr sprite = waiting.lock()) TakePicture(*sprite, *atlas);
  Resources::AtlasRegistered.Raise(atlas);
}

}  // namespace

SpritePtr ReadLateSprite(const AssetSource& source) {
  pugi::xml_document document;
  if (!document.load_buffer(source.Content.data(), source.Content.size())) throw std::runtime_error("damaged");
  const pugi::xml_node node = document.document_element();
  const std::string name = node.attribute("atlas").value();
  auto sprite = std::make_shared<Sprite>(node.attribute("name").value(), Texture::Create(Bitmap(1, 1, {0, 0, 0, 0})),
                                         Rect{0, 0, 1, 1});
  if (const SpriteAtlasPtr atlas = atlases[name].Atlas.lock()) {
    TakePicture(*sprite, *atlas);
  } else {
    // Must come before the request, as a handler may supply the atlas at once.
    atlases[name].Waiting.push_back(sprite);
    Resources::AtlasRequested.Raise(name, [name](const SpriteAtlasPtr& given) { Supply(name, given); });
  }
  return sprite;
}

}  // namespace Qel::Engine
