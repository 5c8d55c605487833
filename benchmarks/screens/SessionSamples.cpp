/*
 * Lists the samples of screens that belong to a running game, such as the console, effects, marked
 * places, tasks and the wiki. Each entry names a panel, a sample and the place World, and has a
 * function that puts the game into the right state and opens the panel. These functions run later
 * and possibly many times, so they fetch the player and his things anew on each call. What they
 * put into the world stays there, so the order of the list is part of its meaning: samples that
 * need an untouched state come first.
 */
#include "benchmarks/screens/Samples.h"
#include "entities/effects/IEffectManager.h"
#include "input/body/PlayerMob.h"
#include "items/ItemSet.h"
#include "mechanics/markers/PositionMarkerManager.h"
#include "mechanics/potions/Potion.h"
#include "mechanics/potions/PotionSet.h"
#include "mechanics/quests/QuestSet.h"
#include "mechanics/quests/QuestsJournal.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/GamePanelOptions.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/IPlayerManager.h"
#include "ui/framework/UIManager.h"
#include "ui/session/ConsolePanel.h"
#include "ui/wiki/WikiOptions.h"

namespace Qel::Quarvo {

namespace {

std::shared_ptr<PositionMarker> Mark(IServiceLocator& services) {  // makes three marked places and gives the last
  PositionMarkerManager& markers = *services.PositionMarkerManager();
  // Places are made only while there are none, so that opening a sample many times does not pile
  // them up. Later calls just return the last one.
  if (markers.Count(DimensionType::Upper, false) == 0) {
    const Vector3i here = Player(services)->CurrentPosWorld();
    markers.CreateOrUpdateDeathMarker(DimensionType::Upper, here + Vector3i(-12, 0, 30));
    const std::pair<const char*, Engine::Color> places[] = {{"Mine", {1, 0.8f, 0.1f}}, {"Old hut", {0.1f, 0.2f, 0.9f}}};
    // The x offset grows with the number of places that exist: a count of 1 gives 12 - 18 = -6, a
    // count of 2 gives 6. The marks thus stand side by side, 40 away along z.
    for (const auto& [name, color] : places)
      markers.Add(DimensionType::Upper,
                  std::make_shared<PositionMarker>(PositionMarker{
                      .Name = name,
                      .Color = color,
                      .Position = here + Vector3i(int(markers.Count(DimensionType::Upper, false)) * 12 - 18, 6, 40),
                      .MustBeShown = true}));
  }
  // The list cannot be empty here, as the block above has filled it if it was.
  return markers.Markers(DimensionType::Upper).back();
}

// Makes new options on each call, for the wiki's description as well as its recipe page. The item
// is looked up with 0 as its second value.
std::shared_ptr<WikiPanelOptions> About(ItemId id) {
  auto options = std::make_shared<WikiPanelOptions>();
  options->SelectedItem = ItemSet::GetItem(id, 0);
  return options;
}

}  // namespace

// The effects of a beacon, of a potion, and of `more` potions.
static Sample Affected(const char* name, std::vector<KitloCore::PotionType> more) {
  // The function runs long after Affected has returned, so it holds its own copies of `name` and
  // `more`. Two effects and water breathing come in any case: an empty `more` gives "three", and
  // eight further types give "eleven". Nothing here takes effects away again, which is why "three"
  // stands before "eleven" in the list.
  return {PanelType::EffectsPanel, name, Sample::Place::World, [=](UIManager& screens, IServiceLocator& services) {
            IEffectManager* effects = Player(services)->PlayerMob()->Effects();
            for (const auto type : {KitloCore::PotionType::Haste, KitloCore::PotionType::Absorption}) {
              auto potion = std::make_shared<Potion>(type, 2);
              // 1260 of 3600 leaves 35 percent, so the effect is shown as partly used up. The
              // potion is made anew each time, because its durations are changed here.
              potion->Duration = 1260, potion->FullDuration = 3600;
              if (effects) effects->AddPotion(potion);
            }
            if (effects) effects->AddPotion(PotionSet::GetPotion(KitloCore::PotionType::WaterBreathing, 1));
            for (const auto type : more)
              if (effects) effects->AddPotion(PotionSet::GetPotion(type, 1));
            EffectsPanelOptions options;
            // May be null when the player has no effects manager; nothing is added then, but the
            // panel is opened all the same.
            options.Effects = effects;
            screens.Show(PanelType::EffectsPanel, std::move(options));
          }};
}

// Keeps just the number of the task and looks it up when the sample is opened. The name of the
// sample says what the task was picked for.
static Sample Task(const char* name, int quest) {
  return {PanelType::QuestDescriptionPanel, name, Sample::Place::World, [quest](UIManager& screens, IServiceLocator&) {
            QuestDescriptionPanelOptions options;
            options.Quest = QuestSet::GetQuestById(quest);
            screens.Show(PanelType::QuestDescriptionPanel, std::move(options));
          }};
}

// The order matters for marked places: "none" has to come before "places", the first sample that
// calls Mark, since the marks remain in the world from then on.
std::vector<Sample> SessionSamples() {
  return {
      {PanelType::ConsolePanel, "help", Sample::Place::World,
       [](UIManager& screens, IServiceLocator&) {
         // Opened before the panel is fetched, as the messages are written into the panel itself.
         // The cast to a reference throws if the panel is of another type, which ends the run.
         screens.Show(PanelType::ConsolePanel);
         auto& console = dynamic_cast<ConsolePanel&>(*screens.GetPanel(PanelType::ConsolePanel));
         for (const char* command : {"/help", "/weather rain", "/help"}) {
           console.WriteMessage(command);
           console.SendMessage();
         }
         // Opened once more, so that the console is in front whatever the sent commands have done.
         // The last text is written but not sent and so stays in the input line.
         screens.Show(PanelType::ConsolePanel);
         console.WriteMessage("/fill");
       }},
      {PanelType::GameMenuPanel, "menu", Sample::Place::World,
       [](UIManager& screens, IServiceLocator&) { screens.Show(PanelType::GameMenuPanel); }},
      {PanelType::GameMenuPanel, "host", Sample::Place::World,
       [](UIManager& screens, IServiceLocator&) {
         screens.Show(PanelType::GameMenuPanel);
         const Engine::ObjectRef& menu = screens.GetPanel(PanelType::GameMenuPanel)->Root();
         // Sets the parts by hand, after the panel was opened, to show a layout that does not
         // depend on a real session with guests. Nothing turns them back here, so the plain "menu"
         // sample comes first.
         Engine::FindPart(menu, "ShareContainer")->SetActive(false);
         for (const char* part : {"Info", "Together", "Invitation", "Respawn"})
           Engine::FindPart(menu, part)->SetActive(true);
       }},
      {PanelType::ShareWorldFromGamePanel, "picture", Sample::Place::World,
       [](UIManager& screens, IServiceLocator&) { screens.Show(PanelType::ShareWorldFromGamePanel); }},
      Affected("three", {}),
      Affected("eleven", {KitloCore::PotionType::Regeneration, KitloCore::PotionType::Swiftness,
                          KitloCore::PotionType::FireResistance, KitloCore::PotionType::NightVision,
                          KitloCore::PotionType::Strength, KitloCore::PotionType::Leaping,
                          KitloCore::PotionType::Invisibility, KitloCore::PotionType::Slowness}),
      {PanelType::PositionMarkerManagerPanel, "none", Sample::Place::World,
       [](UIManager& screens, IServiceLocator& services) {
         PositionMarkerManagerPanelOptions options;
         options.Player = Player(services);
         screens.Show(PanelType::PositionMarkerManagerPanel, std::move(options));
       }},
      {PanelType::PlayerHUDPanel, "places", Sample::Place::World,
       [](UIManager&, IServiceLocator& services) { Mark(services); }},
      {PanelType::MinimapPanel, "here", Sample::Place::World,
       [](UIManager& screens, IServiceLocator& services) {
         // Does not call Mark itself. The marks are on the map when "places" has run before, but
         // not when this screen alone is wished for.
         MinimapPanelOptions options;
         options.Player = Player(services);
         screens.Show(PanelType::MinimapPanel, std::move(options));
       }},
      {PanelType::PositionMarkerManagerPanel, "three", Sample::Place::World,
       [](UIManager& screens, IServiceLocator& services) {
         // Makes the places if they are missing, so this sample does not rely on an earlier one.
         Mark(services);
         PositionMarkerManagerPanelOptions options;
         options.Player = Player(services);
         screens.Show(PanelType::PositionMarkerManagerPanel, std::move(options));
       }},
      {PanelType::PositionMarkerEditorPanel, "mine", Sample::Place::World,
       [](UIManager& screens, IServiceLocator& services) {
         PositionMarkerEditorPanelOptions options;
         options.Player = Player(services);
         // The editor gets the very marker that the manager holds, not a copy.
         options.Marker = Mark(services);
         screens.Show(PanelType::PositionMarkerEditorPanel, std::move(options));
       }},
      {PanelType::QuestJournalPanel, "some", Sample::Place::World,
       [](UIManager& screens, IServiceLocator& services) {
         QuestJournalPanelOptions options;
         // The world was entered with the early tasks already completed, so the journal shows a
         // player who has come some way.
         options.QuestsJournal = Player(services)->QuestsJournal();
         screens.Show(PanelType::QuestJournalPanel, std::move(options));
       }},
      Task("several", 23),
      Task("the longest text", 18),
      Task("many things", 45),
      Task("words for each device", 29),
      {PanelType::QuestCompletedPanel, "paid", Sample::Place::World,
       [](UIManager& screens, IServiceLocator& services) {
         QuestCompletedPanelOptions options;
         options.QuestsJournal = Player(services)->QuestsJournal();
         // A fixed task together with the player's journal; the sample after this one leaves the
         // journal unset.
         options.CompletedQuest = QuestSet::GetQuestById(4);
         screens.Show(PanelType::QuestCompletedPanel, std::move(options));
       }},
      {PanelType::QuestCompletedPanel, "the last one", Sample::Place::World,
       [](UIManager& screens, IServiceLocator&) {
         QuestCompletedPanelOptions options;
         // Taken from the end of the list and not by number, so it remains the last task when more
         // are added.
         options.CompletedQuest = QuestSet::GetAllQuests().back();
         screens.Show(PanelType::QuestCompletedPanel, std::move(options));
       }},
      {PanelType::SleepPanel, "night", Sample::Place::World,
       [](UIManager& screens, IServiceLocator&) { screens.Show(PanelType::SleepPanel); }},
      {PanelType::WikiPanel, "all", Sample::Place::World,
       [](UIManager& screens, IServiceLocator&) { screens.Show(PanelType::WikiPanel); }},
      {PanelType::WikiDescriptionPanel, "pickaxe", Sample::Place::World,
       [](UIManager& screens, IServiceLocator&) {
         // An item that is a tool; the next sample shows the same page for a block.
         screens.Show(PanelType::WikiDescriptionPanel, About(ItemId::Iron_Pickaxe));
       }},
      {PanelType::WikiDescriptionPanel, "block", Sample::Place::World,
       [](UIManager& screens, IServiceLocator&) { screens.Show(PanelType::WikiDescriptionPanel, About(ItemId::TNT)); }},
      {PanelType::WikiRecipePanel, "door", Sample::Place::World,
       [](UIManager& screens, IServiceLocator&) {
         screens.Show(PanelType::WikiRecipePanel, About(ItemId::Wooden_door));
       }},
  };
}

}  // namespace Qel::Quarvo
