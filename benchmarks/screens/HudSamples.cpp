/*
 * Builds samples of what lies over the world during play: the HUD, its lessons, the hotbar and the
 * small panels for actions and hits. It also defines Player, through which the samples of other
 * screens reach the local player. OpenHud is the common path: it writes the game type, settings
 * and chat state, then opens the panel and returns it for further changes. Some samples alter the
 * HUD that is already open instead, so they need one to be there and inherit what earlier samples
 * left behind.
 */
#include "benchmarks/screens/Samples.h"
#include "engine/assets/Resources.h"
#include "engine/frame/Application.h"
#include "engine/platform/Window.h"
#include "engine/scene/Scenes.h"
#include "engine/scene/Template.h"
#include "engine/ui/Image.h"
#include "engine/ui/Label.h"
#include "engine/ui/Ui.h"
#include "items/ItemSet.h"
#include "kitlo/ItemsHolder.h"
#include "network/chat/ChatManager.h"
#include "player/stats/IPlayerStats.h"
#include "shell/GameData.h"
#include "shell/IServiceLocator.h"
#include "shell/ResourceManager.h"
#include "shell/ports/GamePanelOptions.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/IPlayerManager.h"
#include "shell/settings/IGameSettings.h"
#include "ui/framework/UIManager.h"
#include "ui/hud/PlayerHUDPanel.h"
#include "ui/tutorial/TutorialSteps.h"

namespace Qel::Quarvo {

// Gives null when there is no local player or when it is not an IClientPlayerController. Callers
// use the result at once, so a sample that calls this has to run in a world with a local player.
IClientPlayerController* Player(IServiceLocator& services) {
  return dynamic_cast<IClientPlayerController*>(services.Network()->PlayerManager().GetLocalPlayer());
}

// Raises a press and a release of the same finger at the same point, so that no touch stays down
// afterwards. Without a window nothing happens.
void Touch() {
  using Kind = Engine::RawEvent::Kind;
  if (Engine::IWindow* window = Engine::Application::Current().Window())
    for (const Kind kind : {Kind::TouchDown, Kind::TouchUp})
      window->Received.Raise({.What = kind, .Id = 1, .Position = {400, 300}});
}

// Game type, hand, size and chat are set on every call, even where settings holds defaults, so
// nothing of an earlier call carries over. They are written before Show, so that they are in place
// when the panel opens, and this function does not restore them afterwards.
PlayerHUDPanel& OpenHud(UIManager& screens, IServiceLocator& services, const HudSettings& settings) {
  services.GameData()->WorldData.GameType =
      settings.IsCreative ? KitloCore::GameType::Creative : KitloCore::GameType::Survival;
  services.GameSettings()->SetLeftHand(settings.IsLeftHanded);
  services.GameSettings()->SetControlsSize(settings.Size);
  settings.HasChat ? services.Network()->StartChat() : services.Network()->EndChat();
  // The condition includes HasChat, so the chat manager is asked for only after StartChat; without
  // a chat no message is handled.
  for (int i = 0; i < 9 && settings.HasChat; ++i)
    services.Network()->ChatManager()->HandleMessage("Who has a spare pickaxe? :D");
  PlayerHUDPanelOptions options;
  options.Player = Player(services);
  screens.Show(PanelType::PlayerHUDPanel, std::move(options));
  return dynamic_cast<PlayerHUDPanel&>(*screens.GetPanel(PanelType::PlayerHUDPanel));
}

// The old course is removed first, as the new one takes the same name, by which the next call
// finds it in turn. Only the step with the given name is begun here, not the course from its
// start.
static void BeginLesson(std::string_view name) {
  Engine::Destroy(Engine::FindByPath("Tutorial"));
  const auto source = Engine::Resources::Load<Engine::Template>("UI/Tutorial");
  const Engine::ObjectRef course = Engine::Instantiate(*source, {}, {.Name = "Tutorial"});
  const Engine::ObjectRef step = Engine::FindPart(course, name);
  step->SetActive(true);  // a step that is not active would not see that a screen covers it
  step->Find<TutorialStepBase>()->Begin();
}

std::vector<Sample> HudSamples() {
  constexpr Sample::Place WORLD = Sample::Place::World;
  return {
      {PanelType::PlayerHUDPanel, "walking", WORLD, [](UIManager&, IServiceLocator&) {}},
      {PanelType::PlayerHUDPanel, "all groups behind the arrow", WORLD,
       [](UIManager& screens, IServiceLocator& services) {
         PlayerHUDPanel& hud = OpenHud(screens, services, {.IsCreative = true});
         hud.ToggleRightPanel(true);
         Engine::FindPart(hud.Root(), "Weather")->SetActive(true);  // as where the weather may change
         hud.WeatherPanel().TogglePanelFolded(true);
       }},
      {PanelType::PlayerHUDPanel, "unfolded, with fingers", WORLD,
       [](UIManager& screens, IServiceLocator& services) {
         IPlayerStats& stats = *Player(services)->PlayerStats();
         stats.SetHealth(7), stats.SetHunger(3), stats.SetOxygen(11), stats.SetArmor(13);
         stats.ChangeExperience(2000);
         PlayerHUDPanel& hud = OpenHud(screens, services, {});
         hud.ToggleRightPanel(true);
         hud.ToggleCompass(true);
         Touch();
       }},
      {PanelType::PlayerHUDPanel, "left-handed, with large controls", WORLD,
       [](UIManager& screens, IServiceLocator& services) {
         OpenHud(screens, services, {.IsLeftHanded = true, .Size = 100});
       }},
      {PanelType::PlayerHUDPanel, "the first lesson", WORLD,
       [](UIManager&, IServiceLocator&) { BeginLesson("StartStepClick"); }},
      {PanelType::PlayerHUDPanel, "a lesson, with fingers", WORLD,
       [](UIManager&, IServiceLocator&) { BeginLesson("StepMove"); }},
      {PanelType::PlayerHUDPanel, "in a season", WORLD,
       [](UIManager& screens, IServiceLocator& services) {
         // A lesson begun by an earlier sample would otherwise still lie over the HUD.
         Engine::Destroy(Engine::FindByPath("Tutorial"));
         // No season has to run: the button is switched on by hand and given its picture, count
         // and time as fixed values.
         const Engine::ObjectRef button =
             Engine::FindPart(screens.GetPanel(PanelType::PlayerHUDPanel)->Root(), "SeasonTrade");
         button->SetActive(true);
         Engine::FindPart(button, "Icon")
             ->Find<Engine::Image>()
             ->SetPicture(services.ResourceManager()->GetItemIcon(ItemId::EventItem, 1));
         Engine::FindPart(button, "Count")->Find<Engine::Label>()->SetText("128");
         Engine::FindPart(button, "Time")->Find<Engine::Label>()->SetText("12:08:59");
       }},
      {PanelType::PlayerHUDPanel, "in flight, with fingers", WORLD,
       [](UIManager& screens, IServiceLocator&) {
         const Engine::ObjectRef& hud = screens.GetPanel(PanelType::PlayerHUDPanel)->Root();
         // The two buttons are swapped by hand, with no order to the player to fly.
         Engine::FindPart(hud, "JumpButton")->SetActive(false);
         Engine::FindPart(hud, "Fly")->SetActive(true);
       }},
      {PanelType::PlayerHUDPanel, "in flight, with large controls and the chat", WORLD,
       [](UIManager& screens, IServiceLocator& services) {
         OpenHud(screens, services, {.IsCreative = true, .HasChat = true, .Size = 100});
       }},
      {PanelType::PlayerHUDPanel, "in flight, left-handed, with the chat", WORLD,
       [](UIManager& screens, IServiceLocator& services) {
         OpenHud(screens, services, {.IsCreative = true, .IsLeftHanded = true, .HasChat = true});
       }},
      {PanelType::HotbarPanel, "filled", WORLD,
       [](UIManager& screens, IServiceLocator& services) {
         const ItemId items[] = {ItemId::Stone, ItemId::Torch, ItemId::Iron_Pickaxe, ItemId::Glass};
         // The stacks grow by twenty: 1, 21, 41 and 61 pieces. A clone is added, so that the item
         // ItemSet hands out is not itself put into the backpack, and an item that is not found is
         // left out.
         for (int i = 0; i < 4; ++i)
           if (const Item* item = ItemSet::GetItem(items[i], 0))
             Player(services)->Backpack()->Add(item->Clone(), 1 + i * 20, false);
         PlayerHUDPanelOptions hud;
         hud.Player = Player(services);
         screens.Show(PanelType::HotbarPanel, std::move(hud));
       }},
      {PanelType::QuadCopterPreviewPanel, "without a copter", WORLD,
       [](UIManager& screens, IServiceLocator&) { screens.Show(PanelType::QuadCopterPreviewPanel); }},
      {PanelType::ActionButtonPanel, "fishing", WORLD,
       [](UIManager& screens, IServiceLocator&) {
         ActionButtonPanelOptions action;
         action.UIElement = UIElement::FishButton;
         screens.Show(PanelType::ActionButtonPanel, std::move(action));
       }},
      {PanelType::DamagePanel, "from the left", WORLD,
       [](UIManager& screens, IServiceLocator& services) {
         DamagePanelOptions hit;
         hit.Player = Player(services);
         hit.Direction = Engine::Vec3(1, 0, 0);
         screens.Show(PanelType::DamagePanel, std::move(hit));
       }},
  };
}

}  // namespace Qel::Quarvo
