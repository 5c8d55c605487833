/*
 * Saves the picture of the player's current skin to the gallery, step by step through callbacks.
 * SaveSkinToGallery asks the player and then subscribes Exporting to the skin manager's
 * Initialized event. Exporting reads the settings and calls Export, which picks the figure,
 * enlarges it and asks for permission. Once that is granted, Save writes the file and offers to
 * show it. An exception thrown in Export ends in a notice.
 */
#include "audio/skins/SkinExporter.h"

#include <functional>
#include <stdexcept>
#include <string>
#include <vector>

#include "audio/skins/SkinsManager.h"
#include "core/DebugQel.h"
#include "engine/assets/Bitmap.h"
#include "engine/frame/Application.h"
#include "engine/platform/ports/IGallery.h"
#include "engine/platform/ports/SystemPorts.h"
#include "services/remote/PermissionsManager.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/localization/FillText.h"
#include "shell/ports/IAnalyticsReporter.h"
#include "shell/ports/IUIManager.h"
#include "shell/ports/PanelOptions.h"
#include "shell/settings/IGameSettings.h"

namespace Qel::Quarvo {
namespace {

constexpr const char* PERMISSION = "android.permission.WRITE_EXTERNAL_STORAGE";

const IServiceLocator& Services() { return *IServiceLocator::Instance; }
std::string Text(UIElement element) { return Services().LocalizationController()->GetDescription(element); }
void CloseDialog() { Services().UIManager()->RaiseBackClicked(false); }

void Tell(std::string message) {
  OneButtonPanelOptions dialog;
  dialog.MessageText = std::move(message);
  dialog.OkButtonText = Text(UIElement::Accept);
  dialog.OkButtonAction = CloseDialog;
  Services().UIManager()->Show(PanelType::DialogPanel, dialog);
}

void Ask(std::string message, std::function<void()> onYes) {
  TwoButtonPanelOptions dialog;
  dialog.MessageText = std::move(message);
  dialog.OkButtonText = Text(UIElement::YesButton);
  dialog.CancelButtonText = Text(UIElement::CancelButton);
  // The dialog is closed first, because onYes may open the next one, which a later close would
  // take away.
  dialog.OkButtonAction = [onYes = std::move(onYes)] {
    CloseDialog();
    onYes();
  };
  Services().UIManager()->Show(PanelType::DialogPanel, dialog);
}

void Save(const std::string& name, const std::vector<std::byte>& png) {
  const Engine::IGallery::Saved saved = Engine::Application::Current().Ports().Gallery->Save(name, png);
  // An empty path is the sign of failure; the reason is then in Error and goes only to the log.
  if (saved.Path.empty()) {
    Core::DebugQel::LogError("Image save to gallery failed: " + saved.Error);
    return Tell(Text(UIElement::ExportFailed));
  }
  Ask(FillText(Text(UIElement::ExportSuccessPath), {saved.Path.string()}) + "\n" + Text(UIElement::ShowInGallery),
      [path = saved.Path] { Engine::Application::Current().Ports().Gallery->Show(path); });
}

// Each pixel becomes a square, so that the small figure fills a screen and stays sharp.
Engine::Bitmap Enlarged(const Engine::Bitmap& figure) {
  constexpr int TIMES = 8;
  Engine::Bitmap picture(figure.Width() * TIMES, figure.Height() * TIMES);
  // The integer division repeats pixels: x from 0 to 7 reads column 0 and 8 to 15 column 1, so 16
  // columns become 128.
  for (int y = 0; y < picture.Height(); ++y)
    for (int x = 0; x < picture.Width(); ++x) picture.Set(x, y, figure.At(x / TIMES, y / TIMES));
  return picture;
}

void Export(int id, bool isGirl) {
  const SkinsManager::Table& skins = Services().SkinsManager()->CurSkinDatas();
  const SkinMapValue* skin = skins.Find(id);
  // An unknown skin or one without a picture falls back to skin 0. The id changes with it, so that
  // the file name and the report fit the picture that is saved.
  if (!skin || !skin->Export()) {
    Core::DebugQel::LogWarning("Can't find export sprite for skinId=" + std::to_string(id) +
                               " isGirl=" + std::to_string(int(isGirl)) + ". Using skinId=0");
    id = 0;
    skin = &skins.Get(0);
  }
  const Engine::Bitmap figure = skin->Export() ? skin->Export()->Pixels() : Engine::Bitmap();
  // Skin 0 may lack a picture too; the exception then reaches Exporting, which tells the player.
  if (figure.IsEmpty()) throw std::runtime_error("The skin has no picture to save");
  // Holds the name and the finished bytes itself, so it doesn't depend on this function's locals
  // when the answer comes. A refusal saves nothing.
  auto save = [name = (isGirl ? "W_" : "M_") + std::to_string(id) + ".png",
               png = Enlarged(figure).EncodePng()](bool isGranted) {
    if (isGranted) Save(name, png);
  };
  Services().AnalyticsReporter()->SendSkinExport(id, isGirl, true);
  PermissionsManager::TryResolvePermission(PERMISSION, std::move(save));
}

void Exporting() {
  // Unsubscribes itself first, so that one consent gives one export even if the event is raised
  // again.
  Services().SkinsManager()->Initialized.Unsubscribe(Engine::Delegate<>::Bind<&Exporting>());
  const IGameSettings& settings = *Services().GameSettings();
  const bool isGirl = settings.Gender() == 0;
  const int id = settings.GetSavedSkinIdForCurGender();
  try {
    Export(id, isGirl);
  } catch (const std::exception& error) {
    Services().AnalyticsReporter()->SendSkinExport(id, isGirl, false);
    Core::DebugQel::LogException(error);
    Services().UIManager()->ShowNotice(UIElement::ExportFailed);
  }
}

}  // namespace

void SkinExporter::SaveSkinToGallery() {
  Ask(Text(UIElement::ExportToGalleryMessage),
      [] { Services().SkinsManager()->Initialized.Subscribe(Engine::Delegate<>::Bind<&Exporting>()); });
}

}  // namespace Qel::Quarvo
