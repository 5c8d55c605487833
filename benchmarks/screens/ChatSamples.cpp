/*
 * Provides the samples of the large and the small chat panel, from an empty chat to a crowded one.
 * Each sample starts the chat, fills it with players and lines, and only then shows its panel.
 * What is said comes from fixed lists used in turn, so a sample has the same content each time.
 */
#include "benchmarks/screens/Samples.h"
#include "network/chat/ChatManager.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/GamePanelOptions.h"
#include "shell/ports/INetworkContainer.h"
#include "ui/framework/UIManager.h"

namespace Qel::Quarvo {

namespace {

// Fills the chat with so many players, who have said so many lines.
ChatManager& Talk(IServiceLocator& services, int players, int lines) {
  constexpr const char* NAMES[] = {"Anna", "Ben", "عمر", "สมชาย", "小明", "Wwwilhelmina the Second"};
  // These try different troubles of layout: emoticons, a word too long for a line, text from right
  // to left, Thai without spaces between words, and a colour tag typed by a player.
  constexpr const char* SAID[] = {
      "Who has a spare pickaxe? :D",
      "8) :x =) :') ;) :* :) :( :< xD XD =] :P :3",
      "Donaudampfschifffahrtsgesellschaftskapitänskajütenschlüsselbundanhängerdieb und seine Freunde",
      "هل وجد أحد القرية وراء النهر؟ :)",
      "มีหมู่บ้านอยู่อีกฝั่งของแม่น้ำ มาดูกันเถอะ ;)",
      "<color=red>I cheat</color>"};
  // Comes before the manager is fetched, as the next line uses its pointer without a check.
  services.Network()->StartChat();
  ChatManager& chat = *services.Network()->ChatManager();
  for (int i = 0; i < players; ++i) {
    // The first six names are used bare; later ones get their index, so that none repeats. Index 7
    // takes the second name with a 7 after it.
    const std::string name = NAMES[i % 6] + (i < 6 ? "" : std::to_string(i));
    chat.Players[i + 1] = {.NickName = name, .Gender = uint8_t(i % 2)};
  }
  for (int i = 0; i < lines; ++i) chat.HandleMessage(i % players + 1, 0, false, SAID[i % 6]);
  // A notice without a speaker ends the talk. With no lines it is left out too, so the chat stays
  // empty.
  if (lines > 0) chat.HandleMessage("Ben connected");
  return chat;
}

void ShowSmall(UIManager& screens, IServiceLocator& services) {
  MiniChatPanelOptions options;
  options.Player = Player(services);
  options.Offset = {20, -200};
  screens.Show(PanelType::MiniChatPanel, std::move(options));
}

}  // namespace

std::vector<Sample> ChatSamples() {
  constexpr Sample::Place WORLD = Sample::Place::World;
  return {
      {PanelType::ChatPanel, "empty", WORLD,
       [](UIManager& screens, IServiceLocator& services) {
         Talk(services, 1, 0);
         screens.Show(PanelType::ChatPanel);
       }},
      {PanelType::ChatPanel, "eight players", WORLD,
       [](UIManager& screens, IServiceLocator& services) {
         Talk(services, 8, 8);
         screens.Show(PanelType::ChatPanel);
       }},
      {PanelType::ChatPanel, "thirty players, with faces", WORLD,
       [](UIManager& screens, IServiceLocator& services) {
         Talk(services, 30, 100);
         screens.Show(PanelType::ChatPanel);
         // Raises the click of the part that shows faces, as a press would. The panel must be
         // shown first, because the part is looked up under its root.
         Engine::FindPart(screens.GetPanel(PanelType::ChatPanel)->Root(), "ShowFaces")
             ->Find<Engine::Control>()
             ->Clicked.Raise();
       }},
      {PanelType::MiniChatPanel, "empty", WORLD,
       [](UIManager& screens, IServiceLocator& services) {
         Talk(services, 1, 0);
         ShowSmall(screens, services);
       }},
      {PanelType::MiniChatPanel, "full", WORLD,
       [](UIManager& screens, IServiceLocator& services) {
         Talk(services, 8, 40);
         ShowSmall(screens, services);
       }},
      {PanelType::MiniChatPanel, "the rules of bed wars", WORLD,
       [](UIManager& screens, IServiceLocator& services) {
         // The guide is added after the 40 lines and the notice, to the same chat that the small
         // panel then shows.
         Talk(services, 8, 40).Guide(services.LocalizationController()->GetDescription(UIElement::BedWarsInfo));
         ShowSmall(screens, services);
       }},
  };
}

}  // namespace Qel::Quarvo
