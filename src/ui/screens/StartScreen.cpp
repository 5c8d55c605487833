/*
 * Lists the saved worlds and enters the one that is clicked. Open builds the list anew each time
 * from the data cache, in the order that the sorting by last play gives, and AddWorld makes one
 * entry with its name, time and click handler. A world that cannot be read or entered leads to a
 * notice.
 */
#include "ui/screens/StartScreen.h"

#include "core/DebugQel.h"
#include "engine/assets/Resources.h"
#include "engine/frame/Application.h"
#include "engine/frame/Time.h"
#include "engine/scene/Template.h"
#include "engine/ui/Button.h"
#include "engine/ui/Label.h"
#include "persistence/worlds/DataCache.h"
#include "persistence/worlds/PureWorldNameHelper.h"
#include "persistence/worlds/WorldEntry.h"
#include "shell/GameData.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/localization/DisplayTexts.h"
#include "shell/ports/PanelOptions.h"
#include "ui/framework/UIManager.h"

namespace Qel::Quarvo {

using Engine::ObjectRef;
using Engine::Ref;

void StartScreen::OnCreate() {
  OnClick("New", [] { UIManager::Instance().Show(PanelType::WorldSettingsPanel); });
  OnClick("Quit", [] { Engine::Application::Current().Quit(); });
}

void StartScreen::Open(PanelParams options) {
  // Drops the click handlers of the last opening before their buttons are destroyed, and with them
  // their hold on the old world data.
  _worlds.clear();
  // The loop below takes the first child until none is left. It relies on DestroyNow removing the
  // child at once; a delayed removal would keep the count above zero.
  const ObjectRef list = Engine::FindPart(Root(), "List/Content");
  while (list->ChildCount() > 0) Engine::DestroyNow(list->ChildAt(0));
  DataCache::WorldList worlds = _container.DataCache()->GetGameDatas(true, true, false, false);
  WorldHelper::SortWorldsByLastPlayedTime(worlds);
  for (const auto& world : worlds) AddWorld(list, world);
  // Follows the list just read, so the part is hidden when there are no saved worlds.
  SetShown("Worlds", !worlds.empty());
  Panel::Open(std::move(options));
}

void StartScreen::AddWorld(const ObjectRef& list, const std::shared_ptr<GameData>& world) {
  const ObjectRef entry = Engine::Instantiate(*Engine::Resources::Load<Engine::Template>("UI/WorldButton"), list);
  Ref<Engine::Label> name, when;
  Engine::Bind(entry, "Name", name);
  Engine::Bind(entry, "When", when);
  name->SetPlainText(PureWorldNameHelper::GetPureWorldName(world->WorldData));
  // With a local clock two hours ahead of UTC, zone is two hours, and a saved 14:00 becomes 12:00
  // UTC. The present offset is used for all entries, whenever they were played.
  const int64_t zone = Engine::Time::LocalTicks() - Engine::Time::UtcTicks();  // the record keeps the time on the wall
  when->SetText(GetLastPlayingTime(*_container.LocalizationController(), world->WorldData.LastTimePlayed - zone));
  // The handler captures the shared pointer by value, so the world data stays alive after the list
  // in Open is gone.
  _worlds.push_back(entry->Find<Engine::Button>()->Clicked.Subscribe([this, world] {
    try {
      WorldEntry::Enter(_container, WorldEntry::ReadSaved(_container, *world));
    } catch (const std::exception& failure) {
      // The failure ends here: it is logged, the player gets a notice, and nothing is thrown out
      // of the click handler by the failed entry itself.
      Core::DebugQel::LogException(failure);
      PopUpNotificationPanelOptions notice;
      notice.Text = _container.LocalizationController()->GetDescription(UIElement::WorldNotOpened);
      UIManager::Instance().Show(PanelType::PopUpNotificationPanel, notice);
    }
  }));
}

}  // namespace Qel::Quarvo
