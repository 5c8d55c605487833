/*
 * Supplies the tabs, lists and banner options of the pack browser. Each opening starts a
 * background read of the packs on this device, and lists that need them wait in WhenRead until the
 * result is in. Pages of the online catalogue come from GetPage, which merges them on a worker
 * thread with the copies saved here before they are shown. Other panels come back through Reopen
 * after they have changed the packs on this device.
 */
#include "ui/furniture/FurnitureBannersPanel.h"

#include <algorithm>
#include <tuple>

#include "content/catalogues/FurnitureBundleManager.h"
#include "content/catalogues/FurnitureHelper.h"
#include "core/DebugQel.h"
#include "core/jobs/ThreadProcessor.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/FurnitureBundleController.h"
#include "shell/ports/INetworkContainer.h"

namespace Qel::Quarvo {

namespace {

using Packs = std::vector<FurnitureBundlePtr>;

// The newest come first, and equal times keep the order in which the helper gave them: times 5, 9,
// 5 become 9, 5, 5.
Packs ReadPacks(bool own) {
  Packs packs;
  for (const auto& [token, pack] : Furniture::FurnitureHelper::GetFurniture(own)) packs.push_back(pack);
  std::ranges::stable_sort(packs, std::greater(), &FurnitureBundle::CreationTime);
  return packs;
}

// Compares only what the service can change and the list shows or needs. One more like is enough
// for a difference; review flags and models play no part.
bool HasNews(const FurnitureBundle& listed, const FurnitureBundle& here) {
  const auto told = [](const FurnitureBundle& pack) {
    const ClientSharedFurnitureInfo& shared = pack.SharedInfo;
    return std::tie(pack.Name, pack.IconDigest(), shared.Url, shared.Likes, shared.Downloads, shared.ServerVersion);
  };
  return told(listed) != told(here);
}

// Updates the catalogue's list. A pack that is on this device is shown as it was saved here, with what the catalogue
// now says of it. Reads files.
Packs TakeNews(Packs listed) {
  // Each entry is replaced in place, so the page keeps its order and length. A pack that is not on
  // this device stays as the service sent it.
  for (FurnitureBundlePtr& pack : listed) {
    // The head is enough to compare and to show. The whole pack is loaded only if something has
    // changed, which spares the other packs of the page a full read.
    FurnitureBundlePtr here = FurnitureBundleManager::LoadHead(pack->Token());
    const bool hasNews = here && HasNews(*pack, *here);
    if (hasNews) here = FurnitureBundleManager::LoadBundle(pack->Token());  // saving needs its models
    // Set after the second load, so a pack whose full load gives nothing counts as not downloaded
    // and keeps its listed form.
    pack->SharedInfo.IsDownloaded = here != nullptr;
    if (!here) continue;
    Furniture::FurnitureHelper::ApplyServerChangesFrom(*here, *pack);
    here->SharedInfo.IsDownloaded = true;
    // A failed save costs only the stored copy: the updated pack still goes into the list below.
    if (hasNews) try {
        FurnitureBundleManager::SaveBundle(*here);
      } catch (const std::exception& error) {  // saving is tried again with the next list from the service
        Core::DebugQel::LogWarning(error.what());
      }
    pack = here;
  }
  return listed;
}

}  // namespace

bool FurnitureBannersPanel::HasCatalogue() {
  return IServiceLocator::Instance->Network()->FurnitureBundleController() != nullptr;
}

void FurnitureBannersPanel::Reopen(const std::string& category) {
  UIManager& screens = UIManager::Instance();
  screens.CloseIfActive(PanelType::FurnitureBundlePreviewPanel);
  const Panel* list = screens.GetPanel(TYPE);
  const auto record = list ? As<Filter>(list->Options()) : nullptr;
  // The same tab gets its old options back, with the rest of what they hold; another tab starts
  // with fresh ones that name only the category.
  if (record && record->Value.Category == category) return screens.Show(TYPE, record);
  screens.Show(TYPE, ValueOptions(SharedEditModel{.Category = category}));
}

// The packs on this device are read while the player looks at the first tab. Downloaded ones stand in the lists of the
// catalogue; without it they can only be searched for.
void FurnitureBannersPanel::Open(PanelParams options) {
  // Reset before the base class opens, so lists it asks for meanwhile wait for the new read and do
  // not show the old packs.
  _isRead = false;
  _own.clear();
  _downloaded.clear();
  // HasCatalogue is asked here, on the main thread, and only its answer travels to the worker. The
  // job touches nothing of the panel.
  const auto read = [hasCatalogue = HasCatalogue()] {
    return std::pair(ReadPacks(true), hasCatalogue ? Packs() : ReadPacks(false));
  };
  Core::ThreadProcessor::Instance().Compute(Core::WorkClass::Near, read,
                                            [this, self = Root()](std::pair<Packs, Packs> packs) {
                                              // The result is dropped when the panel is gone or
                                              // closed, or when the packs are already in.
                                              if (!self || !IsOpen() || std::exchange(_isRead, true)) return;
                                              std::tie(_own, _downloaded) = std::move(packs);
                                              // The waiting call is taken out before it runs, so
                                              // it cannot run twice and may itself leave a new
                                              // one.
                                              if (const auto run = std::exchange(_whenRead, {})) run();
                                            });
  CatalogueBannersPanel::Open(std::move(options));
}

void FurnitureBannersPanel::CreateTabs(const std::string& category) {
  using Place = LocalDynamicTabs::Place;
  std::vector<LocalDynamicTabs> own{{GameCategory, UIElement::BlueprintsCategoryBuilin, "Ui/House", Place::First},
                                    {LocalCategory, UIElement::MyCustomItemsTab, "Ui/Edit", Place::Last},
                                    {SearchCategory, UIElement::Search, "Ui/Search", Place::Last}};
  if (!HasCatalogue()) return Tabs->CreateTabs(own, category);
  // Goes in before the last entry, so the order is game, local, upload, search. Without a
  // catalogue the upload tab is left out.
  own.insert(own.end() - 1, {UploadCategory, UIElement::Upload, "Ui/Share", Place::Last});
  Tabs->CreateTabs(TabPanel::Furniture, std::move(own), category);
}

// --- Lists

void FurnitureBannersPanel::WhenRead(std::function<void()> run) {
  // Runs at once when the packs are in. Otherwise it replaces the call that was waiting: a player
  // who goes from the local tab to the upload tab during the read gets only the latter's list.
  if (_isRead) return run();
  _whenRead = std::move(run);
}

// False means that the category is not answered from this device, and then done is not called.
// True may come before the answer does, as two of the lists wait for the read.
bool FurnitureBannersPanel::GetOwn(const std::string& category, const Answer& done) {
  if (category == GameCategory) {
    done(FurnitureBundleManager::GameBundles());
  } else if (category == LocalCategory) {
    WhenRead([this, done] { done(_own); });
  } else if (category == UploadCategory) {
    WhenRead([this, done] {
      // Filters a copy, because _own also feeds the local tab and the search.
      Items some = _own;
      std::erase_if(some, [](const FurnitureBundlePtr& pack) { return !pack->CanBeUploaded; });
      done(std::move(some));
    });
  } else {
    return false;
  }
  return true;
}

// Whether the list shows one of the player's own packs already: the catalogue may have found it, too.
bool FurnitureBannersPanel::IsListed(const FurnitureBundle& own) const {
  // An uploaded pack is recognised by the token it was uploaded with, whatever its name and the
  // case of the letters. One without such a token can only be matched by its exact name.
  const std::string& uploaded = own.UploadedWithToken();
  for (int i = 0; i < Banners.ItemCount(); ++i) {
    const FurnitureBundle& listed = *Banners.At(i);
    if (uploaded.empty() ? listed.Name == own.Name : Engine::IsSameIgnoringCase(listed.Token(), uploaded)) return true;
  }
  return false;
}

void FurnitureBannersPanel::FindOwn(const std::string& wanted, const Answer& done) {
  // The filter runs after the read, so IsListed sees the banners that stand in the list by then.
  // An empty search text matches every name.
  WhenRead([this, wanted, done] {
    Items all = FurnitureBundleManager::GameBundles();
    for (const Items* packs : {&_own, &_downloaded}) all.insert(all.end(), packs->begin(), packs->end());
    std::erase_if(all, [&](const FurnitureBundlePtr& pack) {
      return Engine::ToPlainCapitals(pack->Name).find(Engine::ToPlainCapitals(wanted)) == std::string::npos ||
             IsListed(*pack);
    });
    done(std::move(all));
  });
}

RestRequest FurnitureBannersPanel::GetPage(const SharedEditModel& page, const Answer& done,
                                           const std::function<void()>& failed) {
  FurnitureBundleController* catalogue = _container.Network()->FurnitureBundleController();
  // Without a catalogue there is no request, and neither done nor failed is called.
  if (!catalogue) return nullptr;
  return catalogue->GetList(
      page.PageStartIndex, page.PageEndIndex, {.Category = page.Category, .SearchString = page.SearchString},
      [done](Packs listed, int64_t) {
        // An empty page needs no files and is answered without a trip to the worker.
        if (listed.empty()) return done({});
        Core::ThreadProcessor::Instance().Compute(
            Core::WorkClass::Near, [listed = std::move(listed)] { return TakeNews(listed); }, done);
      },
      [failed](int64_t) { failed(); });
}

// --- Banners

std::unique_ptr<IBannerOptions<FurnitureBundle>> FurnitureBannersPanel::GetBannerOptions(const DataPtr& data) {
  auto options = std::make_unique<FurnitureBannerOptions>();
  // No data stands for the card that makes a new pack; FurnitureBanner then shows no pack and its
  // press starts the composing.
  options->IsCreateNewButton = !data;
  options->Data = data;
  options->Category = Category();
  return options;
}

bool FurnitureBannersPanel::IsCreateButtonPresent() const {
  return Category() == LocalCategory || Category() == UploadCategory;
}

void FurnitureBannersPanel::CreateNewPack() {
  IServiceLocator::Instance->FurnitureBundleManager()->StartComposeFurnitureBundle();
}

// Relies on the first visible banner of the local tab being the one for a new pack.
void FurnitureBannersPanel::ClickCreateFurniture() {
  Tabs->SelectTab(LocalCategory);
  ClickOpenFurniture();
}

}  // namespace Qel::Quarvo
