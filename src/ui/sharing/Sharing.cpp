/*
 * Registers the two sharing screens and holds the steps they share: limiting name input, renaming
 * a world and uploading it. A rename goes from the record in memory to storage and then to the
 * size totals. An upload runs through the catalogue of the network container, whose phase reports
 * are boiled down to one outcome for the caller, the analytics and the player.
 */
#include "ui/sharing/Sharing.h"

#include "engine/frame/Time.h"
#include "engine/ui/InputField.h"
#include "helpers/paths/PathHelper.h"
#include "persistence/worlds/WorldsSizeCalc.h"
#include "shell/GameData.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IAnalyticsReporter.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/ISaveManager.h"
#include "shell/ports/PregeneratedWorldsController.h"
#include "ui/framework/UIManager.h"
#include "ui/sharing/ShareWorldFromGamePanel.h"
#include "ui/sharing/ShareWorldFromMenuPanel.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

void RegisterSharing(UIManager& screens, IServiceLocator& container) {
  screens.Register<ShareWorldFromGamePanel>(container);
  screens.Register<ShareWorldFromMenuPanel>(container);
}

namespace WorldSharing {

void RefuseRareLetters(Engine::InputField& name) {
  // Returning zero drops the typed character. U+00E9 passes unchanged, while U+1F600 lies above
  // 0xFFFF and is refused.
  name.Validator = [](const std::string&, int, char32_t added) { return added > 0xFFFF ? U'\0' : added; };
}

void RenameWorld(IServiceLocator& container, GameData& world, const std::string& name) {
  WorldData& record = world.WorldData;
  record.WorldName = PathHelper::GetComplexDirName(name, record.WorldId);
  // The comparison is by address: only the very object that is being played is saved through the
  // running world, and a copy of it would be serialized here instead.
  if (&world == container.GameData())
    container.World()->SaveSoon();
  else
    container.SaveManager()->SerializeWorld(world);
  container.WorldsSizeCalc()->RecalculateSizes();
}

void Upload(IServiceLocator& container, std::shared_ptr<GameData> world, bool isPlayed,
            std::function<void(bool)> done) {
  PregeneratedWorldsController* catalogue = container.Network()->PregeneratedWorlds();
  if (!catalogue) {
    if (done) done(false);
    return UIManager::Instance().ShowNotice(UIElement::UploadingFailed);
  }
  // The callback shares ownership of the world but holds the container by reference, so the
  // container must outlive the upload. The clock starts here, before the upload is begun.
  auto tell = [&container, world, isPlayed, done = std::move(done), begun = Engine::Time::Real()](
                  UploadSharedWorldPhase phase, bool success, bool preventShowMessage, const std::string&) {
    const bool isFinal = phase == UploadSharedWorldPhase::Final;
    // Success of an earlier phase is only progress. Failure in any phase goes on, so the caller
    // hears of it without a final phase.
    if (success && !isFinal) return;
    if (done) done(success);
    if (isFinal || isPlayed)
      container.AnalyticsReporter()->SendWorldUploaded(*world, float(Engine::Time::Real() - begun),
                                                       success ? "Completed" : "Failed");
    if (success)
      UIManager::Instance().ShowNotice(UIElement::SharedWorldSuccessMessage);
    else if (!preventShowMessage)
      UIManager::Instance().ShowNotice(UIElement::UploadingFailed);
  };
  catalogue->Upload(world, isPlayed, std::move(tell));
}

}  // namespace WorldSharing
}  // namespace Qel::Quarvo
