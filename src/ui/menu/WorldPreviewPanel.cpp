/*
 * Shows one world's record and decides how it is entered: straight away, by download, by replacing
 * an older copy, or by copying one that is saved here. Saved copies are looked up in the data
 * cache by shared id and multiplayer type, and their versions decide between these ways. The
 * record belongs to the options and is shared with whoever opened the card, so changes to its id
 * or downloaded mark are seen there too. Late callbacks hold the options they began with, as the
 * card may show another world by then.
 */
#include "ui/menu/WorldPreviewPanel.h"

#include <stdexcept>

#include "engine/frame/Application.h"
#include "engine/platform/Device.h"
#include "engine/platform/Window.h"
#include "engine/ui/Image.h"
#include "engine/ui/Label.h"
#include "kitlo/Utils.h"
#include "persistence/worlds/PureWorldNameHelper.h"
#include "shell/GameData.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/localization/FillText.h"
#include "ui/framework/UIManager.h"
#include "ui/menu/MenuWorlds.h"
#include "ui/menu/SkinsPanel.h"
#include "ui/menu/WorldBanner.h"
#include "ui/menu/WorldDownloads.h"
#include "ui/settings/SetAgePanel.h"
#include "ui/widgets/CardPictures.h"
#include "ui/widgets/Spinner.h"

namespace Qel::Quarvo {

void WorldPreviewPanel::OnCreate() {
  Bind("Picture", _screenImage);
  ShapeWorldPictures(Root());
  Engine::ObjectRef sign;
  Bind("Wait", sign);
  _spinner = sign->Add<Spinner>();
  OnClick("Play", [this] { PlayClicked(); });
  OnClick("CopyId", [this] { CopyIdClicked(); });
  OnClick("DownloadAsNew", [this] { CopyOrDownloadNewWorld(); });
  OnClick("Delete", [this] { DeleteClicked(); });
  OnClick("Beside", [] { UIManager::Instance().RaiseBackClicked(); });
}

void WorldPreviewPanel::Open(PanelParams options) {
  _panelOptions = As<WorldPreviewPanelOptions>(options);
  // Checked before the panel opens, so options of another kind or without a world throw while
  // nothing is on the screen yet.
  if (!_panelOptions || !_panelOptions->GameData) throw std::invalid_argument("This card needs a world");
  Marked = {};  // keys and pads do not begin on "Delete", which the world before may have been
  Panel::Open(std::move(options));
  // The history may show this card again after the world was fetched and played.
  WorldData& world = _panelOptions->GameData->WorldData;
  // The record takes the id of the copy played last, so what follows acts on the saved world. This
  // must come before Init, which chooses the buttons by the downloaded mark.
  if (world.SharedInfo.IsShared() && !world.SharedInfo.IsDownloaded)
    if (const auto copies = FindCopies(world, world.MultiplayerType); !copies.empty()) {
      world.SharedInfo.IsDownloaded = true;
      world.WorldId = copies.front()->WorldData.WorldId;
    }
  Init();
}

void WorldPreviewPanel::Init() {
  const WorldData& world = _panelOptions->GameData->WorldData;
  SetPlainText("Title", PureWorldNameHelper::GetPureWorldName(world));
  // A time of 0 stands for a world that was not played, and the line is hidden.
  SetShown("When", world.LastTimePlayed != 0);
  if (world.LastTimePlayed != 0) SetText("When", MenuWorlds::WhenPlayed(world.LastTimePlayed));

  const ClientSharedWorldInfo& shared = world.SharedInfo;
  const bool isAlone = _panelOptions->GameMode == GameMode::Singleplayer;
  const bool hasId = shared.IsShared() && !KitloCore::IsMinigameWorld(world.MultiplayerType);
  // A downloaded world opened from EditorsChoice to play alone offers another download; the same
  // world under MyDownloads does not. "Delete" is the counterpart for the other modes, so the two
  // are never shown together.
  const bool canDownloadAgain =
      isAlone && shared.IsDownloaded && _panelOptions->Category != SharedWorldSortType::MyDownloads;
  SetShown("Shared", hasId || canDownloadAgain);
  SetShown("CopyId", hasId);
  if (hasId)
    SetPlainText("CopyId/Text",
                 _container.LocalizationController()->GetDescription(UIElement::WorldId) + ": " + shared.UniqeId);
  SetShown("DownloadAsNew", canDownloadAgain);
  SetShown("Delete", !isAlone && shared.IsDownloaded);

  _spinner->SetState(true);
  _spinner->Rotate();
  // The root is tested first, before a member is touched, since the panel may be gone when the
  // picture comes. The options are compared because the card may have been opened for another
  // world meanwhile, which must not get this picture. A null picture hides the image but still
  // ends the waiting.
  const auto show = [this, self = Root(), options = _panelOptions](const Engine::TexturePtr& picture) {
    if (!self || !IsOpen() || options != _panelOptions) return;
    _spinner->SetState(false);
    _screenImage->SetTexture(picture);
    _screenImage->Object().SetActive(picture != nullptr);
  };
  // The job is kept so that closing the card or starting a download can cancel it.
  _downloadIconTask = MenuWorlds::LoadPicture(_container, *_panelOptions->GameData, _panelOptions->Category,
                                              PictureWidth(Root()), show);
}

void WorldPreviewPanel::Close(bool bySystemButton) {
  if (!IsOpen()) return;
  Panel::Close(bySystemButton);
  _downloadIconTask.Cancel();
  _spinner->SetState(false);
  // Dropped here so that the next world does not begin with this one's picture while its own is
  // loading.
  _screenImage->SetTexture(nullptr);
  _screenImage->Object().SetActive(false);
}

// --- Playing the world

void WorldPreviewPanel::PlayClicked() {
  // A world without a category is entered as it is, with no look at versions. Playing alone goes
  // on at once; in the other modes the age and then the outfit come first, and the world is
  // entered only from the last callback.
  if (_panelOptions->Category == SharedWorldSortType::None)
    return MenuWorlds::EnterSaved(_container, *_panelOptions->GameData);
  if (_panelOptions->GameMode == GameMode::Singleplayer) return Play();
  AskAgeBeforeCompany(_container, Root(), [this] { ChooseOutfitBeforeCompany(Root(), [this] { Play(); }); });
}

// Enters the world. A map of games with others is replaced when there is a newer one: people with different maps never
// meet.
void WorldPreviewPanel::Play() {
  const GameData& shown = *_panelOptions->GameData;
  const WorldData& world = shown.WorldData;
  if (!world.SharedInfo.IsDownloaded) return CopyOrDownloadNewWorld();
  const auto copies = FindCopies(world, world.MultiplayerType);
  // The record may say downloaded though its copies are gone; then it is fetched as if new, with
  // no older copy to delete.
  if (copies.empty()) return Download();
  const WorldData& copy = copies.front()->WorldData;
  // With a saved version 3 and a shown version 5, the new map is downloaded and the old id is
  // passed on for deletion. With 5 and 5, or when the type is None, the saved world is entered.
  if (world.MultiplayerType != MultiplayerType::None && copy.SharedInfo.ServerVersion < world.SharedInfo.ServerVersion)
    return Download(copy.WorldId);
  MenuWorlds::EnterSaved(_container, shown);
}

// All copies of a shared world that are saved here, the one played last first.
DataCache::WorldList WorldPreviewPanel::FindCopies(const WorldData& shared, MultiplayerType type) const {
  // The type must match as well as the shared id, so a copy for playing alone does not count as
  // one for games with others.
  auto copies = _container.DataCache()->GetGameDatas([&](const GameData& saved) {
    const WorldData& world = saved.WorldData;
    return world.SharedInfo.IsShared() && world.SharedInfo.UniqeId == shared.SharedInfo.UniqeId &&
           world.MultiplayerType == type;
  });
  WorldHelper::SortWorldsByLastPlayedTime(copies);
  return copies;
}

// Only an EditorsChoice world for one player can come from a saved copy, and that copy is sought
// under the Spectator type. It must be at least as new: saved 4 and shown 4 is copied, saved 3 and
// shown 4 is downloaded. In the other cases the list stays empty and the download follows.
void WorldPreviewPanel::CopyOrDownloadNewWorld() {
  const GameData& shown = *_panelOptions->GameData;
  const bool canCopy = _panelOptions->GameMode == GameMode::Singleplayer &&
                       _panelOptions->Category == SharedWorldSortType::EditorsChoice;
  const auto copies = canCopy ? FindCopies(shown.WorldData, MultiplayerType::Spectator) : DataCache::WorldList();
  if (!copies.empty() && copies.front()->WorldData.SharedInfo.ServerVersion >= shown.WorldData.SharedInfo.ServerVersion)
    return WorldDownloads::CopySingleplayerWorld(_container, *copies.front(), shown);
  Download();
}

// The picture is given up first, and the spinner is stopped by hand, as the cancelled job may not
// do it. An empty `outdated` means that no saved world is deleted afterwards.
void WorldPreviewPanel::Download(std::optional<int> outdated) {
  _downloadIconTask.Cancel();
  _spinner->SetState(false);
  WorldDownloads::DownloadData(_container, *_panelOptions->GameData, _panelOptions->GameMode, outdated);
}

// --- Copying the id, deletion and sharing

void WorldPreviewPanel::CopyIdClicked() {
  const WorldData& world = _panelOptions->GameData->WorldData;
  Engine::IWindow* window = Engine::Application::Current().Window();
  // Without a window there is no clipboard, so the notice is left out too.
  if (!window) return;
  window->SetClipboard(world.SharedInfo.IsShared() ? world.SharedInfo.UniqeId : std::to_string(world.WorldId));
  UIManager::Instance().ShowNotice(UIElement::CopiedToBuffer);
}

// The options are held by value through the question and the deletion, so both concern the world
// that was shown when the button was pressed. The last callback brings the card back with the same
// options.
void WorldPreviewPanel::DeleteClicked() {
  const auto options = _panelOptions;
  MenuWorlds::AskToDelete(
      *options->GameData,
      [this, self = Root(), options] {
        MenuWorlds::Delete(_container, *options->GameData, [this, self, options] {
          if (self) OnDeleted(*options);
        });
      },
      [options] { UIManager::Instance().Show(TYPE, options); });
}

// Another copy may remain. If ids 7 and 9 were saved and 7 is deleted, the record stays downloaded
// and now points to 9; only when none is left does it lose the mark. The banner is then emptied
// and filled anew from the changed record.
void WorldPreviewPanel::OnDeleted(const WorldPreviewPanelOptions& options) {
  WorldData& world = options.GameData->WorldData;
  const auto copies = FindCopies(world, world.MultiplayerType);
  if (copies.empty())
    world.SharedInfo.IsDownloaded = false;
  else
    world.WorldId = copies.front()->WorldData.WorldId;
  if (options.WorldBanner) {
    WorldBannerOptions banner;
    banner.Data = options.GameData;
    banner.GameMode = options.GameMode;
    banner.Category = options.Category;
    options.WorldBanner->Dispose();
    options.WorldBanner->Init(banner);
  }
  UIManager::Instance().CloseIfActive(TYPE);
}

std::string WorldPreviewPanel::TextForSocialSharing() const {
  const ILocalizationController& texts = *_container.LocalizationController();
  // Sharing may be asked for before the card was ever opened; the general text is used then.
  const MultiplayerType type =
      _panelOptions ? _panelOptions->GameData->WorldData.MultiplayerType : MultiplayerType::None;
  const UIElement game = type == MultiplayerType::SnowballFight ? UIElement::SnowballFightHeader
                         : type == MultiplayerType::EggWars     ? UIElement::EggWarsHeader
                         : type == MultiplayerType::BedWars     ? UIElement::BedWarsHeader
                                                                : UIElement::None;
  const std::string& package = Engine::Device::Info().PackageId;
  // The two texts take different values: the general one only the package, the other the game's
  // title and then the package. EggWars uses the second; a type without a title here, such as
  // Spectator, uses the first.
  if (game == UIElement::None) return FillText(texts.GetDescription(UIElement::ShareTextWorldPreviewPanel), {package});
  return FillText(texts.GetDescription(UIElement::ShareTextMinigamePreviewPanel),
                  {texts.GetDescription(game), package});
}

}  // namespace Qel::Quarvo
