#include "ui/screens/StartScreen.h"

#include "core/DebugQel.h"
#include "engine/assets/Resources.h"
#include "engine/frame/Application.h"
#include "engine/frame/Time.h"
#include "engine/scene/Template.h"
#include "engine/ui/Button.h"
#include "engine/ui/Label.h"
#include "engine/ui/Ui.h"
#include "persistence/worlds/DataCache.h"
#include "persistence/worlds/PureWorldNameHelper.h"
#include "persistence/worlds/WorldEntry.h"
#include "shell/GameData.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/PanelOptions.h"
#include "ui/UIManager.h"
#include "ui/screens/ScreenKeys.h"

namespace Qel::Quarvo {

using Engine::ObjectRef;
using Engine::Ref;

void StartScreen::OnMade() {
  Ref<Engine::Button> create, quit;
  Engine::Bind(Root(), "Buttons/New", create);
  Engine::Bind(Root(), "Buttons/Quit", quit);
  _buttons.push_back(create->Clicked.Subscribe([] { UIManager::Instance().Show(PanelType::WorldSettingsPanel); }));
  _buttons.push_back(quit->Clicked.Subscribe([] { Engine::Application::Current().Quit(); }));
  Root()->Add<ScreenKeys>(*this)->SetMain(create);
}

void StartScreen::OnShow(const std::any&) {
  _worlds.clear();
  const ObjectRef list = Root()->Child("Worlds/List/Content");
  while (list->ChildCount() > 0) Engine::DestroyNow(list->ChildAt(0));
  DataCache::WorldList worlds = _container.DataCache()->GetGameDatas(true, true, false, false);
  WorldHelper::SortWorldsByLastPlayedTime(worlds);
  for (const auto& world : worlds) AddWorld(list, world);
  Root()->Child("Worlds")->SetActive(!worlds.empty());
}

void StartScreen::AddWorld(const ObjectRef& list, const std::shared_ptr<GameData>& world) {
  const ObjectRef entry = Engine::Instantiate(*Engine::Resources::Load<Engine::Template>("UI/WorldButton"), list);
  Ref<Engine::Label> name, when;
  Engine::Bind(entry, "Name", name);
  Engine::Bind(entry, "When", when);
  name->SetText(PureWorldNameHelper::GetPureWorldName(world->WorldData));
  when->SetText(LastPlayed(*world));
  _worlds.push_back(entry->Find<Engine::Button>()->Clicked.Subscribe([this, world] {
    try {
      WorldEntry::Enter(_container, WorldEntry::ReadSaved(_container, *world));
    } catch (const std::exception& failure) {
      Core::DebugQel::LogException(failure);
      PopUpNotificationPanelOptions notice;
      notice.Text = _container.LocalizationController()->GetDescription(UIElement::WorldNotOpened);
      UIManager::Instance().Show(PanelType::PopUpNotificationPanel, notice);
    }
  }));
}

std::string StartScreen::LastPlayed(const GameData& world) const {
  struct Span {
    int64_t Days;
    UIElement One, Many;
  };
  constexpr Span SPANS[] = {{365, UIElement::YearAgo, UIElement::YearsAgo},
                            {30, UIElement::MonthAgo, UIElement::MonthsAgo},
                            {7, UIElement::WeekAgo, UIElement::WeeksAgo},
                            {1, UIElement::DayAgo, UIElement::DaysAgo}};
  constexpr int64_t DAY = 24 * 3600 * Engine::Time::TICKS_PER_SECOND;
  const ILocalizationController& texts = *_container.LocalizationController();
  const int64_t days = Engine::Time::LocalTicks() / DAY - world.WorldData.LastTimePlayed / DAY;
  for (const Span& span : SPANS) {
    const int64_t count = days / span.Days;
    if (count < 1) continue;
    std::string text = texts.GetDescription(count == 1 ? span.One : span.Many);
    if (const size_t at = text.find("{0}"); at != text.npos) text.replace(at, 3, std::to_string(count));
    return text;
  }
  return texts.GetDescription(UIElement::Today);
}

}  // namespace Qel::Quarvo
