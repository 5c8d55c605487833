/*
 * Fills older windows by looking up their parts by name: links to other players, a button with a
 * time and a day in the row of gifts. A part that a template lacks is passed over. The links
 * window asks the service once on creation and falls back on the settings for an address it did
 * not get, while the other two show what their callers give them.
 */
#include "ui/online/OlderWindows.h"

#include "engine/ui/Button.h"
#include "engine/ui/Label.h"
#include "engine/ui/Ui.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/INetRoot.h"
#include "shell/ports/IRestApiClient.h"

namespace Qel::Quarvo {

namespace {

void WriteOn(Engine::Component& window, const char* label, const std::string& text) {
  const Engine::ObjectRef part = Engine::FindPart(Engine::ObjectRef(&window.Object()), label);
  if (const auto target = part ? part->Find<Engine::Label>() : nullptr) target->SetPlainText(text);
}

void ShowPart(Engine::Component& window, const char* name, bool isShown) {
  if (const Engine::ObjectRef part = Engine::FindPart(Engine::ObjectRef(&window.Object()), name))
    part->SetActive(isShown);
}

}  // namespace

void InfoPanelOld::OnCreate() {
  BaseWindow::OnCreate();
  for (const InfoButtonType type : KitloCore::ValuesOf<InfoButtonType>()) {
    const Engine::ObjectRef part = Engine::FindPart(Engine::ObjectRef(&Object()), KitloCore::ToString(type));
    if (const auto button = part ? part->Find<Engine::Button>() : nullptr)
      _clicks.push_back(button->Clicked.Subscribe([this, type] { OnButtonClick(type); }));
  }
  // The window may be gone before the answer, hence the weak check. After a failure the links stay
  // empty and OnButtonClick uses the settings.
  IServiceLocator::Instance->RestApiClient()->RequestSocialInfo(
      [self = Engine::Ref<InfoPanelOld>(this)](int64_t, const SocialViewModel& links) {
        if (self) self->_socialViewModel = links;
      },
      {});
}

void InfoPanelOld::Show() {
  BaseWindow::Show();
  const ILocalizationController& texts = *IServiceLocator::Instance->LocalizationController();
  WriteOn(*this, "Title", texts.GetDescription(UIElement::InfoPanelTitle));
  WriteOn(*this, "Description", texts.GetDescription(UIElement::InfoPanelDescription));
}

// Tries the service's address, then the page in the settings under the name of the type, then the
// feedback page. With no address for Wiki, a "Wiki" entry in SocialPages is opened, and without
// that entry FeedbackPage.
void InfoPanelOld::OnButtonClick(InfoButtonType type) const {
  const std::string& url = GetUrlFromData(_socialViewModel, type);
  if (!url.empty()) return OpenUrl(url);
  const OnlineSettings& settings = IServiceLocator::Instance->NetRoot()->Settings();
  const auto known = settings.SocialPages.find(KitloCore::ToString(type));
  OpenUrl(known == settings.SocialPages.end() ? settings.FeedbackPage : known->second);
}

void DailyRewardButtonView::OnCreate() {
  BaseWindow::OnCreate();
  // Passes the press on as an event of the window, so that listeners need not know the button
  // inside.
  if (const auto button = Object().Find<Engine::Button>(true))
    _click = button->Clicked.Subscribe([this] { Clicked.Raise(); });
}
void DailyRewardButtonView::UpdateTime(const std::string& text) { WriteOn(*this, "Time", text); }

void DailyRewardElementView::Show(const std::string& dayName, int amount, bool isFirst, bool isCollected,
                                  bool isToday) {
  // Today's back is lit even before its gift is collected. Exactly one of the four backs is shown,
  // and a frame only for today: an uncollected first day that is today gets FirstColectedBack,
  // FirstFrame and Chest.
  const bool isLit = isCollected || isToday;
  ShowPart(*this, "FirstColectedBack", isFirst && isLit);
  ShowPart(*this, "FirstNotColectedBack", isFirst && !isLit);
  ShowPart(*this, "ColectedBack", !isFirst && isLit);
  ShowPart(*this, "NotColectedBack", !isFirst && !isLit);
  ShowPart(*this, "FirstFrame", isToday && isFirst);
  ShowPart(*this, "DefaultFrame", isToday && !isFirst);
  ShowPart(*this, "ColectedMark", isCollected);
  ShowPart(*this, "Chest", !isCollected);
  WriteOn(*this, "DayText", dayName);
  WriteOn(*this, "AmountText", std::to_string(amount));
  // Comes last, so that the parts are already set when the window is shown.
  BaseWindow::Show();
}

}  // namespace Qel::Quarvo
