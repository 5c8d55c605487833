/*
 * Captures the screen, stores it as a PNG and opens a panel from which it can be shared. The
 * button's routine prepares everything the panel needs: the texture to show, the path of the file
 * and the text of the screen that was captured. The panel tries the system's share sheet first,
 * and if that does not take the picture, saves it to the gallery and shows where it is.
 */
#include "ui/online/SocialSharingPanel.h"

#include "engine/assets/Bitmap.h"
#include "engine/frame/Application.h"
#include "engine/gfx/RenderTarget.h"
#include "engine/gfx/Sprite.h"
#include "engine/gfx/Texture.h"
#include "engine/platform/Files.h"
#include "engine/platform/Paths.h"
#include "engine/platform/ports/IGallery.h"
#include "engine/platform/ports/IShareSheet.h"
#include "engine/platform/ports/SystemPorts.h"
#include "engine/ui/Button.h"
#include "engine/ui/Image.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/localization/FillText.h"
#include "shell/ports/IAnalyticsReporter.h"
#include "ui/framework/UIManager.h"

namespace Qel::Quarvo {

void SocialSharingPanel::OnCreate() {
  OnClick("Share", [this] {
    const auto told = As<SocialSharingPanelOptions>(Options());
    if (told && !Engine::Application::Current().Ports().ShareSheet->Share(told->TextToShare, told->ScreenshotPath))
      KeepPicture(told->ScreenshotPath);
  });
}

// Puts the picture where the player finds it, once, and tells him where.
void SocialSharingPanel::KeepPicture(const std::filesystem::path& taken) {
  // A second press finds the path already set and only shows the notice again, without saving
  // another copy.
  if (_kept.empty())
    if (const auto png = Engine::Files::Read(taken))
      _kept = Engine::Application::Current().Ports().Gallery->Save("Quarvo.png", *png).Path;
  // Still empty when the file could not be read or the gallery returned no path. The next press
  // then tries again.
  if (_kept.empty()) return UIManager::Instance().ShowNotice(UIElement::ExportFailed);
  const ILocalizationController& texts = *IServiceLocator::Instance->LocalizationController();
  PopUpNotificationPanelOptions notice;
  notice.Text = FillText(texts.GetDescription(UIElement::ExportSuccessPath), {_kept.string()});
  UIManager::Instance().Show(PanelType::PopUpNotificationPanel, std::move(notice));
}

void SocialSharingPanel::Open(PanelParams options) {
  const auto told = As<SocialSharingPanelOptions>(options);
  Panel::Open(std::move(options));
  // Each opening brings a new picture, so the path of the last copy must not count for it.
  _kept.clear();
  Engine::Ref<Engine::Image> picture;
  Bind("Picture", picture);
  const bool hasPicture = told && told->Screenshot;
  SetShown("Picture", hasPicture);
  if (hasPicture) picture->SetPicture(Engine::Sprite::FromTexture(told->Screenshot));
}

void SocialSharingButton::OnCreate() {
  if (const auto button = Object().Find<Engine::Button>())
    _click = button->Clicked.Subscribe([this] {
      // A new click replaces a capture that is still waiting, so two routines never write the same
      // file.
      _taking.Stop();
      _taking = StartRoutine(TakePicture());
    });
}

Engine::Routine SocialSharingButton::TakePicture() {
  // The capture waits until the frame has been drawn.
  co_await Engine::EndOfFrame();
  const Panel* active = UIManager::Instance().ActivePanel();
  if (!active) co_return;
  const Engine::Bitmap picture = Engine::Screen::Capture().WithChannels(3);
  SocialSharingPanelOptions told;
  told.ScreenshotPath = (Engine::Paths::Data() / "Screenshot_for_sharing.png").string();
  // The text and the type reported below come from the captured screen, so both are read before
  // the sharing panel is shown and can become the active one.
  told.TextToShare = active->TextForSocialSharing();
  // The panel hands on only the path, so the file must exist before it opens. The name is fixed,
  // and each capture takes the place of the last; if writing fails, no panel opens.
  if (!Engine::Files::Write(told.ScreenshotPath, picture.EncodePng())) co_return;
  told.Screenshot = Engine::Texture::Create(picture);
  IServiceLocator::Instance->AnalyticsReporter()->SendSocialSharing(KitloCore::ToString(active->Type()));
  UIManager::Instance().Show(PanelType::SocialSharingPanel, std::move(told));
}

}  // namespace Qel::Quarvo
