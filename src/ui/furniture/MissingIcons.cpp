/*
 * Draws the furniture icons that a peer-to-peer client lacks, spread over several frames.
 * DrawMissingIcons starts the routine and returns what keeps it running; DrawIcons waits for the
 * world, then renders each piece without an icon file on a stage of its own.
 */
#include "ui/furniture/MissingIcons.h"

#include "engine/assets/Bitmap.h"
#include "engine/frame/Application.h"
#include "engine/platform/Files.h"
#include "engine/scene/SceneObject.h"
#include "furniture/FurnitureInfo.h"
#include "items/Item.h"
#include "shell/GameData.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IFurnitureManager.h"
#include "ui/furniture/FurniturePreview.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

static Engine::Routine DrawIcons(IServiceLocator& container) {
  while (!container.GameInjected() || !container.World()->IsWorldBuilded()) co_await Engine::NextFrame();
  IFurnitureManager& furniture = *container.FurnitureManager();
  // The size is read anew on each pass, as the list may change while the routine waits for a
  // frame.
  for (size_t i = 0; i < furniture.FurnitureItems().size(); ++i) {
    const std::shared_ptr<Item> item = furniture.FurnitureItems()[i];
    const FurnitureInfo* info = furniture.GetFurnitureInfo(*item);
    if (!info || Engine::Files::Exists(furniture.GetIconPath(item->DecorId))) continue;
    const Engine::ObjectRef stage = Engine::SceneObject::Create("FurnitureIcon");
    const auto preview = stage->Add<FurniturePreview>();
    std::vector<Engine::MaterialPtr> materials;
    const Engine::MeshPtr mesh = furniture.GetFurnitureMesh(*info, materials);
    preview->SetMesh(mesh, materials, info->BoxSize);
    furniture.UpdateIcon(*item, preview->CreateIcon());
    Engine::DestroyNow(stage);
    // At most one icon is drawn per frame; pieces that are skipped cost none.
    co_await Engine::NextFrame();
  }
}

std::shared_ptr<void> DrawMissingIcons(IServiceLocator& container) {
  if (!container.GameData()->IsPeer2PeerClient) return nullptr;
  // The routine is tied to this object, so the caller has to hold it until the icons are done.
  auto life = std::make_shared<Engine::Life>();
  Engine::Application::Current().Routines().Start(DrawIcons(container), life->Ref());
  return life;
}

}  // namespace Qel::Quarvo
