// The hammer turns connected blocks into a model of furniture, and shows the model of a piece that stands in the world.
#include <algorithm>

#include "building/kinds/Kinds.h"
#include "engine/base/Vec.h"
#include "furniture/FurnitureInfo.h"
#include "helpers/game/LocalPlayer.h"
#include "helpers/values/Constants.h"
#include "items/ItemSet.h"
#include "shell/GameData.h"
#include "shell/GameRules.h"
#include "shell/ILocalizationController.h"
#include "shell/UIElement.h"
#include "shell/localization/FillText.h"
#include "shell/ports/GamePanelOptions.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/ports/IFurnitureManager.h"
#include "shell/ports/IUIManager.h"
#include "world/BlockHelper.h"

namespace Qel::Quarvo {

namespace {

// Whether the player can use a hammer now. Tells him why not if he holds one where no furniture is made.
bool HoldsHammer(IPlayerController* player, IServiceLocator& container) {
  const ItemPtr held = player ? player->ItemInHand() : nullptr;
  // Callers rely on this test: once it has passed, they use FurnitureManager and UIManager without
  // checking for null.
  if (!held || held->ItemId != ItemId::Hammer || !container.GameData()->IsCreative() || !container.FurnitureManager() ||
      !container.UIManager())
    return false;
  if (RulesOf(container).MayMakeFurniture) return true;
  // Only for the local player, so that someone else's hammer puts no notice on this screen.
  if (player == LocalPlayer(container)) container.UIManager()->ShowNotice(UIElement::CannotBuildInSpectatorMode);
  return false;
}

// Callers give either a model, for new furniture, or an item, for a piece that exists, and null
// for the other. Without a local player nothing opens.
void OpenEditor(IServiceLocator& container, std::shared_ptr<FurnitureInfo> model, ItemPtr item) {
  FurniturePanelOptions options;
  options.Player = LocalPlayer(container);
  options.Info = std::move(model);
  options.Item = std::move(item);
  if (options.Player) container.UIManager()->Show(PanelType::FurniturePanel, std::move(options));
}

// Asks the player to delete models, because there is no number left for the new one.
void AskForRoom(IServiceLocator& container, const std::shared_ptr<FurnitureInfo>& model) {
  const ILocalizationController& texts = *container.LocalizationController();
  TwoButtonPanelOptions question;
  // The 1 in the text must agree with MinimumToDelete below: one deleted model makes room for one
  // new one.
  question.MessageText = FillText(texts.GetDescription(UIElement::FurnitureReplace), {1});
  question.OkButtonText = texts.GetDescription(UIElement::Accept);
  question.CancelButtonText = texts.GetDescription(UIElement::Cancel);
  question.BackgroundCanClosePanel = false;
  // The copied pointer keeps the model alive while the player goes through the dialog and the
  // inventory. The container is held by reference and must outlive both panels. Cancel gets no
  // action here, so the model is then simply not opened.
  question.OkButtonAction = [&container, model] {
    container.UIManager()->CloseIfActive(PanelType::DialogPanel);
    InventoryPanelOptions inventory;
    inventory.Player = LocalPlayer(container);
    inventory.Furniture.ForDeletingFurniture = inventory.Furniture.OpenSharedFurniturePanel = true;
    inventory.Furniture.MinimumToDelete = 1;
    // Runs after the deletion and picks up where UseHammer had to stop, with the editor for the
    // same model.
    inventory.Furniture.ActionAfterDeletion = [&container, model] {
      container.UIManager()->ReturnToMainPanel();
      OpenEditor(container, model, nullptr);
    };
    container.UIManager()->Show(PanelType::InventoryPanel, std::move(inventory));
  };
  container.UIManager()->Show(PanelType::DialogPanel, std::move(question));
}

}  // namespace

// Empty means that no hammer can be used and the click is still open for something else. False
// means the hammer hit a block that cannot be furniture, and true that a panel was asked for.
std::optional<bool> UseHammer(IPlayerController* player, DimensionType dimension, Vector3i at,
                              IServiceLocator& container) {
  if (!HoldsHammer(player, container)) return {};
  auto fits = [](BlockData block) { return Block::MayBeFurniture(block.ItemId()); };
  if (!fits(container.World()->GetBlock(dimension, at))) return false;
  // The limit is one above the maximum, so a group that is too big can still be told from one that
  // just fits.
  const auto blocks =
      BlockHelper::GetBlocksArea(*container.World(), dimension, at, fits, Constants::MaxFurnitureComplexity + 1);
  bool isSmall = false;
  const auto model = container.FurnitureManager()->IsFurnitureCanBeBuilt(blocks, isSmall);
  // Size is judged before free numbers, so nobody is asked to delete a model for blocks that could
  // not be built anyway. A missing model gives the same message as one that is too large.
  if (!model || !isSmall) {
    container.UIManager()->Show(
        PanelType::AlertPanel,
        AlertPanelOptions(container.LocalizationController()->GetDescription(UIElement::FurnitureTooLarge)));
  } else if (container.FurnitureManager()->GetFreeIdCount() > 0) {
    OpenEditor(container, model, nullptr);
  } else {
    AskForRoom(container, model);
  }
  return true;
}

bool Actions::UseFurniture(const Block& kind, IPlayerController* player, DimensionType dimension, Vector3i at,
                           Engine::Vec3 normal, IServiceLocator& container) {
  const BlockData piece = container.World()->GetBlock(dimension, at);
  // Without a usable hammer the click goes on to the block's own Ignite, and its answer is
  // returned.
  if (!HoldsHammer(player, container)) return kind.Ignite(player, piece, dimension, at, normal, container);
  const auto items = ItemSet::GetFurnitureItems();
  // The piece's decor is the key to its item. If no item has it, no editor opens, yet the click
  // still counts as used.
  const auto model = std::ranges::find(items, piece.DecorId(), [](const ItemPtr& item) { return item->DecorId; });
  if (model != items.end()) OpenEditor(container, nullptr, *model);
  return true;
}

}  // namespace Qel::Quarvo
