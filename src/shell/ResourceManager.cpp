/*
 * Fills a table of item pictures from the sprite names in the atlases and answers lookups from it.
 * Loading turns a name that parses into a key of id and decor, and a lookup builds the same key,
 * so both must go through KeyOf. What the table lacks may still come from FurnitureIcon, if the
 * item is furniture; failing that, the lookup logs a warning and returns null.
 */
#include "shell/ResourceManager.h"

#include <charconv>
#include <optional>
#include <string_view>

#include "core/DebugQel.h"
#include "engine/assets/Resources.h"
#include "engine/gfx/Sprite.h"
#include "helpers/values/Constants.h"

namespace Qel::Quarvo {

namespace {

// The atlases with the pictures of items, in the order in which a picture is looked for.
constexpr std::string_view ATLASES[] = {"Art/Atlases/ItemsAtlas2", "Art/Atlases/ItemsAtlas", "Art/Atlases/ItemsAtlas3"};
constexpr std::string_view WITH_ZERO = ATLASES[1];  // only here "57_0" may stand for "57"

// Id 57 with decor 2 gives 57 * 256 + 2 = 14594. Decor must stay within 0 to 255, or it would run
// into the bits of the id.
uint32_t KeyOf(int id, int decor) { return uint32_t(id) << 8 | uint32_t(decor); }

struct IconName {
  int Id, Decor;
  bool HasDecor;
};
std::optional<IconName> ParseName(std::string_view name) {  // "57" or "57_2"
  IconName icon{};
  const char* end = name.data() + name.size();
  auto id = std::from_chars(name.data(), end, icon.Id);
  if (id.ec != std::errc() || icon.Id < 0) return {};
  if (id.ptr == end) return icon;
  icon.HasDecor = true;
  auto decor = *id.ptr == '_' ? std::from_chars(id.ptr + 1, end, icon.Decor) : std::from_chars_result{id.ptr, {}};
  return decor.ptr == end && icon.Decor >= 0 && icon.Decor <= 255 ? std::optional(icon) : std::nullopt;
}

}  // namespace

void ResourceManager::LoadItemsAtlases() {
  // Two turns, since try_emplace keeps the first picture of a key: a plain "57" from any atlas is
  // stored before "57_0" can claim the same key.
  for (bool isZeroTurn : {false, true})
    for (std::string_view path : ATLASES)
      if (auto atlas = Engine::Resources::Find<Engine::SpriteAtlas>(path))
        for (const auto& sprite : atlas->All())
          if (auto icon = ParseName(sprite->Name())) {
            const bool isZero = icon->HasDecor && icon->Decor == 0;
            if (isZero == isZeroTurn && (!isZero || path == WITH_ZERO))
              _icons.try_emplace(KeyOf(icon->Id, icon->Decor), sprite);
          }
}

std::shared_ptr<Engine::Sprite> ResourceManager::GetItemIcon(ItemId itemId, uint8_t decorId) const {
  if (itemId == ItemId::Rocket) decorId %= Constants::RocketColors;
  if (auto icon = _icons.find(KeyOf(int(itemId), decorId)); icon != _icons.end()) return icon->second;
  if (itemId == ItemId::Furniture && FurnitureIcon)
    if (auto icon = FurnitureIcon(decorId)) return icon;
  Core::DebugQel::LogWarning("Can't find icon of " + ToString(itemId) + " (" + std::to_string(decorId) + ")!");
  return {};
}

}  // namespace Qel::Quarvo
