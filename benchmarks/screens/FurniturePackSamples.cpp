/*
 * Builds the samples for the browser of furniture packs and for the preview of a single pack. The
 * helpers turn a category or a pack into panel options and show them; the pack is loaded by name,
 * made up in memory or saved a moment before. All of this happens when a sample is shown, not when
 * the list is built.
 */
#include "benchmarks/screens/Samples.h"
#include "content/catalogues/FurnitureBundleManager.h"
#include "engine/assets/Bitmap.h"
#include "shell/IServiceLocator.h"
#include "shell/records/ServiceRequests.h"
#include "ui/framework/UIManager.h"
#include "ui/furniture/FurnitureBannersPanel.h"
#include "ui/furniture/FurnitureBundlePreviewPanel.h"

namespace Qel::Quarvo {

namespace {

void ShowPreview(UIManager& screens, const FurnitureBundlePtr& pack, const char* category) {
  FurnitureBundlePreviewPanelOptions options;
  options.Furniture = pack;
  options.Category = category;
  screens.Show(PanelType::FurnitureBundlePreviewPanel, std::move(options));
}

// Makes up a pack as if it had come from the service, with no request sent; fields not set here
// keep the defaults of FurnitureBundle.
FurnitureBundlePtr OfService() {
  auto pack = std::make_shared<FurnitureBundle>();
  pack->Name = LONG_NAME;
  pack->SharedInfo.UniqeId = "7";
  pack->SharedInfo.SharingType = KitloCore::FurnitureSortType::TopLikes;
  pack->SharedInfo.FurnitureCount = 8;
  pack->SharedInfo.Likes = pack->SharedInfo.Downloads = 123456;
  pack->SharedInfo.IsDownloaded = pack->SharedInfo.NeedReview = true;
  return pack;
}

// The function keeps a copy of the pointer, not of the text, so category must point to characters
// that outlive the returned Sample, as a literal does.
Sample Browser(const char* name, const char* category) {
  return {PanelType::FurnitureBannersPanel, name, Sample::Place::World, [=](UIManager& screens, IServiceLocator&) {
            screens.Show(PanelType::FurnitureBannersPanel, ValueOptions(SharedEditModel{.Category = category}));
          }};
}

}  // namespace

std::vector<Sample> FurniturePackSamples() {
  return {
      Browser("from the game", ""),
      Browser("search", FurnitureBannersPanel::SearchCategory),
      {PanelType::FurnitureBannersPanel, "mine, long name", Sample::Place::World,
       [](UIManager& screens, IServiceLocator&) {
         FurnitureBundle pack;
         pack.SetToken("01234567-0123-0123-0123-0123456789ab");
         pack.Name = "Wwwilhelmina's Castle";
         pack.CanBeUploaded = true;
         pack.Texture = std::make_shared<const Engine::Bitmap>(64, 64, Engine::Rgba8{200, 120, 60, 255});
         // Saved before the panel is shown, so that the pack is already there when the browser
         // opens on the local category.
         FurnitureBundleManager::SaveBundle(pack);
         screens.Show(PanelType::FurnitureBannersPanel,
                      ValueOptions(SharedEditModel{.Category = FurnitureBannersPanel::LocalCategory}));
       }},
      {PanelType::FurnitureBundlePreviewPanel, "of the game", Sample::Place::World,
       [](UIManager& screens, IServiceLocator&) {
         ShowPreview(screens, FurnitureBundleManager::LoadBundle("Rooms"), FurnitureBannersPanel::GameCategory);
       }},
      {PanelType::FurnitureBundlePreviewPanel, "of the service", Sample::Place::World,
       [](UIManager& screens, IServiceLocator&) { ShowPreview(screens, OfService(), "TopLikes"); }},
  };
}

}  // namespace Qel::Quarvo
