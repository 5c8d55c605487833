/*
 * Holds the flow that the world and furniture screens share, and leaves the requests themselves to
 * virtual methods. Show either prepares the form for an upload or loads the entries of an id, and
 * InitEditPanel displays them. Loading a target goes the same way but locks the editing. _entries
 * and _isInfoLoaded carry the last answer over to the later steps: the picture is matched to an
 * entry by version, and publishing to a target waits for the flag.
 */
#include "ui/moderation/EditSharedEntryPanel.h"

#include <algorithm>

#include "engine/base/Numbers.h"
#include "helpers/values/Constants.h"
#include "shell/localization/FillText.h"

namespace Qel::Quarvo {

void EditSharedEntryPanel::OnCreate() {
  Engine::ObjectRef edited, published;
  Bind("EditName", edited);
  Bind("PublishName", published);
  Bind("Type", _worldType);
  _editWorldNameInput.Create(edited);
  _publishWorldNameInput.Create(published);
  WhileThere(_editWorldNameInput.SaveButtonPressed.Subscribe([this] { OnSaveName(); }));
  _worldType->SetEntries(Types());
  _worldType->SetSilently(0);
  OnClick("LoadTarget", [this] { OnLoadTarget(); });
  OnClick("Publish", [this] { OnPublish(); });
  OnClick("SaveScreenshot", [this] { OnSaveScreenshot(); });
  OnClick("Disable", [this] { AskToDisable([this] { Keep(Disable(Done(), Failed(Say().DisableFailed))); }); });
  OnClick("ForceUpdate", [this] { Keep(ForceUpdate(Done(), Failed(Say().ForceUpdateFailed))); });
}

void EditSharedEntryPanel::Reset() {
  _entries.clear();
  _isInfoLoaded = false;
  DropPicture();
  SetPlainText("Versions", "");
  Put("TargetId", "");
  Put("PublishVersion", "");
  Put("ScreenshotVersion", "");
  _editWorldNameInput.SetActive(false);
  _publishWorldNameInput.SetActive(false);
  for (const char* button : {"Publish", "SaveScreenshot"}) SetInteractable(button, true);
  AllowPicture(false);
  ShowAll({"Versions", "Target", "PublishVersion", "Type", "Publish", "Disable", "ForceUpdate"}, false);
}

void EditSharedEntryPanel::Show(Shown shown) {
  _shown = std::move(shown);
  _shown.Mode == EditSharedDataMode::Create ? InitPublishPanel() : Load(_shown.Id, false);
}

void EditSharedEntryPanel::Load(int64_t id, bool isTarget) {
  // Cleared before asking, so that after a failed request OnPublish refuses a typed target instead
  // of relying on the previous answer.
  _isInfoLoaded = false;
  const auto done = [this, id, isTarget](const Entries& entries) {
    if (entries.empty()) return Refuse(FillText(isTarget ? Say().NoTarget : Say().NoEntry, {id}));
    _entries = entries;
    _isInfoLoaded = true;
    // A target is only looked at, so its name, picture and Disable button aren't offered for
    // editing.
    InitEditPanel(!isTarget);
  };
  Keep(Request(id, done, Failed(Say().RequestFailed)));
}

void EditSharedEntryPanel::InitPublishPanel() {
  _publishWorldNameInput.Init(_shown.Name, false);
  Put("PublishVersion", std::string(Constants::ProtocolVersion));  // suggests the present version
  ShowAll({"Target", "PublishVersion", "Type", "Publish"}, true);
}

void EditSharedEntryPanel::InitEditPanel(bool interactable) {
  _editWorldNameInput.Init(_entries.front().Name, interactable);
  AllowPicture(interactable);
  SetShown("Disable", interactable);
  ShowAll({"Versions", "ForceUpdate"}, true);
  // A copy is sorted, so that the front of _entries stays the entry whose name is shown above and
  // which ShowEntry gets below.
  Entries ordered = _entries;
  std::ranges::stable_sort(ordered, {}, &Entry::MinVersion);
  std::string versions;
  // Ranges are written half-open: 1.0 to 1.1 and 1.1 to 1.2 with the separator ", " become "[1.0 -
  // 1.1), [1.1 - 1.2)".
  for (const Entry& entry : ordered)
    versions +=
        (versions.empty() ? "" : VersionSeparator()) + ("[" + entry.MinVersion + " - " + entry.MaxVersion + ")");
  SetPlainText("Versions", versions);
  ShowEntry(_entries.front(), interactable);
}

void EditSharedEntryPanel::OnSaveName() {
  if (const auto name = _editWorldNameInput.Check()) Keep(UpdateName(*name, Done(), Failed(Say().NameFailed)));
}

void EditSharedEntryPanel::OnSaveScreenshot() {
  if (!HasPicture()) return Refuse("Texture is null!");
  const std::string version = Typed("ScreenshotVersion");
  // The typed version must equal the start of a range: for a range from 1.1 to 1.2, "1.1" finds it
  // and "1.2" doesn't.
  const auto entry = std::ranges::find(_entries, version, &Entry::MinVersion);
  if (entry == _entries.end()) return Refuse("Can't find version: " + version + "!");
  SavePicture(*entry);
}

void EditSharedEntryPanel::OnLoadTarget() {
  const auto id = Engine::ReadNumber<int64_t>(Typed("TargetId"));
  id ? Load(*id, true) : Refuse("Wrong target world ID format!");
}

void EditSharedEntryPanel::OnPublish() {
  const std::string target = Typed("TargetId"), version = Typed("PublishVersion");
  const std::vector<std::string>& types = _worldType->Entries();
  // A selection of -1 becomes a huge size_t, so the one comparison below also catches that nothing
  // is selected.
  const size_t type = size_t(_worldType->Selected());
  if (type >= types.size()) return Refuse(Say().UnexpectedType);
  if (!target.empty() && !_isInfoLoaded) return Refuse(Say().TargetNotLoaded);
  if (version.empty()) return Refuse("Minimal supported version wasn't set!");
  // An empty field gives -1, which tells Publish that there is no target.
  const auto id = target.empty() ? std::optional<int64_t>(-1) : Engine::ReadNumber<int64_t>(target);
  if (!id) return Refuse(Say().WrongTargetId);
  // After a refusal the button stays on, so that the moderator can correct the form and try again.
  if (Publish(types[type], *id, version)) SetInteractable("Publish", false);
}

}  // namespace Qel::Quarvo
