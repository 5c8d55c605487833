/*
 * Picks where the picture of a furniture pack comes from and starts loading it; done passes to
 * whichever loader is chosen.
 */
#include "ui/furniture/FurniturePackPictures.h"

#include "content/catalogues/FurnitureBundleManager.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/FurnitureBundleController.h"
#include "shell/ports/INetworkContainer.h"
#include "ui/widgets/CardPictures.h"

namespace Qel::Quarvo::FurniturePackPictures {

Core::JobRef Load(const FurnitureBundlePtr& pack, int width, std::function<void(Engine::TexturePtr)> done) {
  FurnitureBundleController* catalogue = IServiceLocator::Instance->Network()->FurnitureBundleController();
  // Without a catalogue, packs that are not the user's are looked up by their preview path as
  // well.
  if (!pack->IsUser() && catalogue) return catalogue->GetIconTexture(pack, width, std::move(done));
  return LoadPicture({FurnitureBundleManager::GetPreviewPath(*pack)}, width, std::move(done));
}

}  // namespace Qel::Quarvo::FurniturePackPictures
