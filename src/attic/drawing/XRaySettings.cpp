/*
 * Keeps one shared list of items to show and a switch, filled from an XML asset on first use.
 * Later calls to Instance return the same object, including changes made to it since.
 */
#include "attic/drawing/XRaySettings.h"

#include <algorithm>
#include <pugixml.hpp>

#include "engine/assets/Resources.h"
#include "engine/platform/Files.h"

namespace Qel::Quarvo {

// The form of the asset: <XRaySettings enabled="true"><Item id="Diamond_Ore"/></XRaySettings>
XRaySettings& XRaySettings::Instance() {
  if (_instance) return *_instance;
  // Stored before the asset is read, so a missing or broken asset leaves empty, disabled settings
  // and isn't tried again.
  _instance = std::make_unique<XRaySettings>();
  const auto asset = Engine::Resources::Find<Engine::Bytes>("XRaySettings");
  pugi::xml_document document;
  if (!asset || !document.load_buffer(asset->data(), asset->size())) return *_instance;
  const pugi::xml_node settings = document.child("XRaySettings");
  _instance->Enabled = settings.attribute("enabled").as_bool();
  // Names that match no ItemId are skipped, and repeated ones are dropped by AddItem.
  for (const pugi::xml_node item : settings.children("Item"))
    if (const auto id = KitloCore::FromName<KitloCore::ItemId>(item.attribute("id").value())) _instance->AddItem(*id);
  return *_instance;
}

void XRaySettings::AddItem(KitloCore::ItemId itemId) {
  if (std::ranges::find(ItemsToShow, itemId) == ItemsToShow.end()) ItemsToShow.push_back(itemId);
}

// Does nothing if the item isn't in the list.
void XRaySettings::RemoveItem(KitloCore::ItemId itemId) { std::erase(ItemsToShow, itemId); }

}  // namespace Qel::Quarvo
