/*
 * Provides the samples that show the blueprint browser and the previews of single plans. Each
 * sample holds a function that prepares its data and then shows a panel through the screen
 * manager. The plans come from the game's own list and are copied before anything in them is
 * changed, so other samples still get them as they were.
 */
#include "benchmarks/screens/Samples.h"
#include "blueprints/files/BlueprintSerializationExtentions.h"
#include "blueprints/files/GamePlans.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IUnlockProgress.h"
#include "ui/blueprints/BlueprintsBannersPanel.h"

namespace Qel::Quarvo {

namespace {

// An index past the end of the list throws instead of giving an empty pointer.
BlueprintPtr GamePlan(size_t index) { return GamePlans::All(KitloCore::SystemLanguage::English).at(index); }

void ShowBrowser(UIManager& screens, const char* category) {
  screens.Show(PanelType::BlueprintsBannersPanel, ValueOptions(SharedEditModel{.Category = category}));
}

// Dresses up a copy of a game plan as a shared one, with a long name and a large download count to
// fill the panel. The price also decides whether it is free: 0 is free, 12500 is not.
BlueprintPtr Shared(int price) {
  auto plan = std::make_shared<Blueprint>(*GamePlan(13));
  plan->SetName(LONG_NAME);
  plan->SharedInfo.UniqeId = "17";
  plan->SharedInfo.Category = "Ships";
  plan->SharedInfo.Price = price;
  plan->SharedInfo.Free = price == 0;
  plan->SharedInfo.Downloads = 123456;
  plan->SharedInfo.SharingType = KitloCore::SharedWorldSortType::EditorsChoice;
  return plan;
}

}  // namespace

std::vector<Sample> BlueprintSamples() {
  return {
      {PanelType::BlueprintsBannersPanel, "game", Sample::Place::World,
       [](UIManager& screens, IServiceLocator&) { ShowBrowser(screens, BlueprintsBannersPanel::GameCategory); }},
      {PanelType::BlueprintsBannersPanel, "none", Sample::Place::World,
       [](UIManager& screens, IServiceLocator&) { ShowBrowser(screens, BlueprintsBannersPanel::LocalCategory); }},
      {PanelType::BlueprintsBannersPanel, "search", Sample::Place::World,
       [](UIManager& screens, IServiceLocator&) { ShowBrowser(screens, BlueprintsBannersPanel::SearchCategory); }},
      {PanelType::BlueprintsBannersPanel, "own", Sample::Place::World,
       [](UIManager& screens, IServiceLocator&) {
         // Serializes two renamed copies before the browser opens, so that the local category has
         // something to show. The index makes their ids differ: 4 ends in 14 and 12 in 22. Two
         // digits complete the last group of twelve.
         for (size_t i : {size_t(4), size_t(12)}) {
           Blueprint plan = *GamePlan(i);
           plan.SetName("Wonderful underwater hut");
           plan.LocalId = "11111111-1111-1111-1111-1111111111" + std::to_string(10 + i);
           BlueprintSerializationExtentions::Serialize(plan, false);
         }
         ShowBrowser(screens, BlueprintsBannersPanel::LocalCategory);
       }},
      {PanelType::BlueprintPreviewPanel, "well", Sample::Place::World,
       [](UIManager& screens, IServiceLocator&) {
         // The browser is shown before the preview here, while the other two previews are shown by
         // themselves.
         ShowBrowser(screens, BlueprintsBannersPanel::GameCategory);
         screens.Show(PanelType::BlueprintPreviewPanel, ValueOptions(GamePlan(1)));
       }},
      {PanelType::BlueprintPreviewPanel, "for coins", Sample::Place::World,
       [](UIManager& screens, IServiceLocator&) {
         screens.Show(PanelType::BlueprintPreviewPanel, ValueOptions(Shared(12500)));
       }},
      {PanelType::BlueprintPreviewUnlockedPanel, "ship", Sample::Place::World,
       [](UIManager& screens, IServiceLocator&) {
         screens.Show(PanelType::BlueprintPreviewUnlockedPanel, ValueOptions(Shared(0)));
       }},
  };
}

}  // namespace Qel::Quarvo
