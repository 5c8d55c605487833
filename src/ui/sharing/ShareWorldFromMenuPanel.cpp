/*
 * Shows a saved world from the menu, to be renamed, shared, played or deleted. Open takes the
 * world from its options and refuses one whose files have gone; then the picture is loaded in the
 * background. Two flags keep apart whether a picture file exists and whether it has been loaded,
 * and sharing needs both. Names go through RenameWorld, either when editing ends or once more when
 * Share is pressed.
 */
#include "ui/sharing/ShareWorldFromMenuPanel.h"

#include <algorithm>

#include "engine/base/Words.h"
#include "engine/platform/Files.h"
#include "engine/ui/Image.h"
#include "engine/ui/InputField.h"
#include "helpers/paths/PathHelper.h"
#include "persistence/worlds/DataCache.h"
#include "persistence/worlds/PureWorldNameHelper.h"
#include "persistence/worlds/WorldHelper.h"
#include "shell/GameData.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/ISaveManager.h"
#include "ui/framework/UIManager.h"
#include "ui/menu/MenuWorlds.h"
#include "ui/sharing/Sharing.h"
#include "ui/widgets/CardPictures.h"

namespace Qel::Quarvo {

void ShareWorldFromMenuPanel::OnCreate() {
  Bind("Picture", _screenshot);
  Bind("Name/Input", _worldName);
  ShapeWorldPictures(Root());
  SetText("Name/Error", "@WorldNameErrorVantor");
  WorldSharing::RefuseRareLetters(*_worldName);
  WhileThere(_worldName->TextChanged.Subscribe([this](const std::string&) { SetShown("Name/Error", false); }));
  WhileThere(_worldName->EditEnded.Subscribe([this](const std::string& name) { OnWorldNameEndEdit(name); }));
  OnClick("Share", [this] { OnShareWorldButtonPressed(); });
  OnClick("Play", [this] { MenuWorlds::EnterSaved(_container, *_gameData); });
  OnClick("Delete", [this] { OnDeletePressed(); });
}

void ShareWorldFromMenuPanel::Open(PanelParams options) {
  const auto shown = As<ValueOptions<std::shared_ptr<GameData>>>(options);
  // Options without a world leave the earlier one in place, so the panel can be opened again for
  // it.
  if (shown) _gameData = shown->Value;
  const int id = _gameData ? _gameData->WorldData.WorldId : 0;
  // Checked before Panel::Open, so the panel does not open for a world that is no longer on the
  // disk. The 0 that stands in for a missing world is never looked up, because the first test
  // already decides.
  if (!_gameData || !Engine::Files::Exists(PathHelper::WorldPath({}, id))) throw SubjectGone("This world has gone");
  Panel::Open(std::move(options));
  _newWorldName = PureWorldNameHelper::GetPureWorldName(_gameData->WorldData);
  _worldName->SetSilently(_newWorldName);
  SetShown("Name/Error", false);
  ShowScreenshot();
}

void ShareWorldFromMenuPanel::Close(bool bySystemButton) {
  if (!IsOpen()) return;
  // A picture still on its way is no longer wanted.
  _loading.Cancel();
  _screenshot->SetTexture(nullptr);
  Panel::Close(bySystemButton);
}

void ShareWorldFromMenuPanel::ShowScreenshot() {
  const int id = _gameData->WorldData.WorldId;
  // One file under any of the known names is enough. This says only that a file is there; whether
  // it can be shown is known once LoadPicture answers.
  _noScreenshot = std::ranges::none_of(PathHelper::IconsNames, [id](std::string_view name) {
    return Engine::Files::Exists(PathHelper::WorldExtraFilePath(name, id, PathHelper::PathType::Screenshot));
  });
  SetShown("NoImage", _noScreenshot);
  // Cleared before loading starts, so that Share cannot take the picture of the world shown before
  // for this one's.
  _hasPicture = false;
  _screenshot->SetTexture(nullptr);
  _screenshot->Object().SetActive(false);
  _loading = MenuWorlds::LoadPicture(id, PictureWidth(Root()),
                                     [this, self = Root(), world = _gameData](const Engine::TexturePtr& picture) {
                                       // The callback holds the world it was started for. If the
                                       // panel has since been given another one, the late picture
                                       // is dropped.
                                       if (!self || !IsOpen() || world != _gameData) return;
                                       _screenshot->SetTexture(picture);
                                       _screenshot->Object().SetActive(picture != nullptr);
                                       _hasPicture = picture != nullptr;
                                       // A file that exists but gives no picture ends up with the
                                       // same sign as a missing one.
                                       SetShown("NoImage", !picture);
                                     });
}

// --- The name of the world

bool ShareWorldFromMenuPanel::RenameWorld(std::string& worldName) {
  // Returns whether the name is acceptable, not whether anything was renamed: an unchanged name
  // gives true without touching the disk, a refused one gives false.
  const bool isFine = WorldHelper::CheckName(worldName);
  const WorldData& listed = _gameData->WorldData;
  if (!isFine || worldName == PureWorldNameHelper::GetPureWorldName(listed)) return isFine;
  GameData now;  // the list may be older than the world
  // The world is read by the name and id from the list, so this has to come before the rename.
  _container.SaveManager()->DeserializeWorld(listed.WorldName, listed.WorldId, now, false);
  // First, because sizes are counted under the names of the list.
  _container.DataCache()->Rename(*_gameData, PathHelper::GetComplexDirName(worldName, listed.WorldId));
  WorldSharing::RenameWorld(_container, now, worldName);
  return true;
}

void ShareWorldFromMenuPanel::OnWorldNameEndEdit(std::string worldName) {
  // An emptied field gets a random name, and the world is renamed to it at once.
  if (worldName.empty()) _worldName->SetSilently(worldName = _container.LocalizationController()->GetRandomWorldName());
  RenameWorld(worldName);
  // Stored whether or not it was accepted. A refused name thus still differs from the world's own
  // when Share is pressed, and TrySaveWorld shows the error then.
  _newWorldName = worldName;
}

// Gives the world the name that stands in the field. With one that is refused, it keeps its old name.
void ShareWorldFromMenuPanel::TrySaveWorld() {
  // Case is ignored here, so "Castle" against "castle" does not rename. RenameWorld itself
  // compares exactly, and does apply such a change when editing ends.
  const std::string name = PureWorldNameHelper::GetPureWorldName(_gameData->WorldData);
  if (!_newWorldName.empty() && !Engine::IsSameIgnoringCase(_newWorldName, name))
    SetShown("Name/Error", !RenameWorld(_newWorldName));
}

// --- Sharing and deletion

void ShareWorldFromMenuPanel::OnShareWorldButtonPressed() {
  // With no file the press ends here and the name is left alone. With a file that is not loaded,
  // the name is still saved before the second notice.
  if (_noScreenshot) return UIManager::Instance().ShowNotice(UIElement::ShareWorldScreenshotNotFoundNotification);
  TrySaveWorld();
  if (!_hasPicture) return UIManager::Instance().ShowNotice(UIElement::NeedScreenshotPushNotification);
  WorldSharing::Upload(_container, _gameData, false);
}

void ShareWorldFromMenuPanel::OnDeletePressed() {
  // The question and the deletion hold the world that was shown when Delete was pressed, even if
  // _gameData is replaced meanwhile. The screen goes back only once the deletion reports its end,
  // and only if it is still open.
  MenuWorlds::AskToDelete(*_gameData, [this, self = Root(), world = _gameData] {
    MenuWorlds::Delete(_container, *world, [this, self] {
      if (self && IsOpen()) UIManager::Instance().RaiseBackClicked();
    });
  });
}

}  // namespace Qel::Quarvo
