/*
 * Gives moderators two panels, for shared worlds and for furniture bundles, in which an entry is
 * looked up, renamed, disabled, published or given another picture. EditSharedEntryPanel is the
 * common base; the code here supplies what differs, such as texts, types and the requests, whose
 * answers it turns into Entries. Opening runs Reset and then Show with the id, name and mode from
 * the options; later requests take the id from What(). A picture is saved in two steps, first the
 * file and then the record. Furniture adds a sorting number, an icon fetched on opening and a
 * check of the version.
 */
#include "ui/moderation/EditPanels.h"

#include <algorithm>

#include "content/packs/FurnitureBundle.h"
#include "engine/base/Numbers.h"
#include "engine/base/Words.h"
#include "helpers/paths/PathHelper.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/FurnitureBundleController.h"
#include "shell/ports/INetRoot.h"

namespace Qel::Quarvo {

// --- Worlds

void EditSharedWorldPanel::OnCreate() {
  EditSharedEntryPanel::OnCreate();
  AddHelp("Worlds");
  // The flag must agree with the one that SavePicture hands to SendPicture: false here, true for
  // furniture.
  OnClick("LoadScreenshot", [this] { ChoosePicture(false); });
}

void EditSharedWorldPanel::Open(PanelParams options) {
  const auto wish = As<EditSharedWorldOptions>(options);
  Panel::Open(std::move(options));
  // Comes before the test of the options, so that a refusal does not leave the last entry on view.
  Reset();
  if (!wish) return Refuse("Options is null!");
  Show({wish->WorldId, wish->WorldName, wish->EditMode});
}

const EditSharedEntryPanel::Words& EditSharedWorldPanel::Say() const {
  // The texts fill Words by position, so their order must stay that of its fields; {0} marks the
  // place of the id. Static, because a reference to it is returned.
  static constexpr Words WORDS{"There is no worlds with this ID: {0}!",
                               "There is no worlds with this ID: {0}!",
                               "Request of world info was failed!",
                               "Wrong target world ID format!",
                               "Unexpected world type!",
                               "Info about target world wasn't loaded!",
                               "Publish world failed!",
                               "Update of world name was failed!",
                               "Disable world was failed!",
                               "Force update of worlds was failed!"};
  return WORDS;
}

// Publish turns the chosen name back with FromName, so a type added here needs a name that can be
// read back.
std::vector<std::string> EditSharedWorldPanel::Types() const {
  using enum SharedWorldSortType;
  std::vector<std::string> names;
  for (const auto type : {EditorsChoice, SnowballFight, EggWars, BedWars, SkyWars})
    names.push_back(KitloCore::ToString(type));
  return names;
}

RestRequest EditSharedWorldPanel::Request(int64_t id, std::function<void(const Entries&)> done, RestFailure failed) {
  // Turns the answer into the Entries that both panels use. Values go by position; a world gives
  // no sorting number, so that field keeps its default.
  const auto read = [done = std::move(done)](int64_t, const SharedWorldModerationInfoViewModel& answer) {
    Entries entries;
    for (const auto& world : answer.Worlds)
      entries.push_back({world.Id, world.Name, world.MinVersion, world.MaxVersion, world.ServerUrl});
    done(entries);
  };
  return _container.RestApiClient()->RequestSharedWorldInfo(id, read, std::move(failed));
}

RestRequest EditSharedWorldPanel::UpdateName(const std::string& name, RestAnswer<std::string> done,
                                             RestFailure failed) {
  return _container.RestApiClient()->SharedWorldUpdateName(What().Id, name, std::move(done), std::move(failed));
}
RestRequest EditSharedWorldPanel::Disable(RestAnswer<std::string> done, RestFailure failed) {
  return _container.RestApiClient()->DisableSharedWorld(What().Id, std::move(done), std::move(failed));
}
// The request carries no id, unlike the two above: it does not depend on the entry shown.
RestRequest EditSharedWorldPanel::ForceUpdate(RestAnswer<std::string> done, RestFailure failed) {
  return _container.RestApiClient()->ForceUpdateSharedWorlds(std::move(done), std::move(failed));
}

void EditSharedWorldPanel::SavePicture(const Entry& entry) {
  // The record is changed after the file is sent, because it needs the folder and the digest that
  // the sending gives back. The entry is captured by value, as the caller's may be gone by then.
  // The file name must be the same in both steps.
  SendPicture(false, "icon.png", entry.ServerUrl, [this, entry](const Sent& sent) {
    Keep(_container.RestApiClient()->SharedWorldUpdateScreenshot(
        {entry.Id, sent.Folder, "icon.png", entry.ServerUrl, entry.MinVersion, sent.IconDigest}, Done(),
        Failed("Update of screenshot was failed!")));
  });
}

bool EditSharedWorldPanel::Publish(const std::string& type, int64_t target, const std::string& version) {
  // The result of FromName is read without a test, so type has to be one of the names from
  // Types(). The version goes out as it was passed in, without the completion that furniture gets.
  Keep(_container.RestApiClient()->PublishSharedWorld({.WorldType = *KitloCore::FromName<SharedWorldSortType>(type),
                                                       .SourceWorldId = What().Id,
                                                       .TargetWorldId = target,
                                                       .WorldName = What().Name,
                                                       .MinVersion = version},
                                                      Done("Publish"), Failed(Say().PublishFailed, "Publish")));
  return true;
}

// --- Furniture packs

void EditFurnitureBundlePanel::OnCreate() {
  EditSharedEntryPanel::OnCreate();
  AddHelp("Furniture");
  OnClick("LoadScreenshot", [this] { ChoosePicture(true); });
  OnClick("UpdateSortingId", [this] {
    // Text that cannot be read as a number is sent as 0.
    const int place = Engine::ReadNumber<int>(Typed("SortingId")).value_or(0);
    Keep(_container.RestApiClient()->FurnitureUpdateSortingId(
        What().Id, place, Done(), Failed("Update of furniture bundle sorting id was failed!")));
  });
}

void EditFurnitureBundlePanel::Open(PanelParams options) {
  const auto wish = As<EditFurnitureBundleOptions>(options);
  Panel::Open(std::move(options));
  Reset();
  // Emptied and hidden before the options are tested, so the number of the last bundle cannot be
  // taken for that of this one. ShowEntry brings the row back.
  Put("SortingId", "");
  SetShown("Sorting", false);
  if (!wish) return Refuse("Options is null!");
  SetPlainText("FurnitureId", std::to_string(wish->FurnitureId));
  Show({wish->FurnitureId, wish->FurnitureName, wish->EditMode});
  if (wish->EditMode == EditSharedDataMode::Create) SetShown("ForceUpdate", true);
  // Follows Show, because ShowIcon reads the id from What().
  ShowIcon(wish->FurnitureIconDigest);
}

void EditFurnitureBundlePanel::Close(bool bySystemButton) {
  // The icon may still be on its way. Its callback tests IsOpen as well, in case an answer comes
  // all the same.
  _icon.Cancel();
  EditSharedEntryPanel::Close(bySystemButton);
}

void EditFurnitureBundlePanel::ShowIcon(const std::string& digest) {
  constexpr int WIDTH = 512;  // pixels
  FurnitureBundleController* catalogue = _container.NetRoot()->FurnitureBundleController();
  if (!catalogue || digest.empty()) return;
  // Made for this request alone: it carries just the digest and the id by which the catalogue is
  // asked.
  const auto pack = std::make_shared<FurnitureBundle>();
  pack->SetIconDigest(digest);
  pack->SharedInfo.ServerIconDigest = digest;
  pack->SharedInfo.UniqeId = std::to_string(What().Id);
  std::filesystem::path file;
  // The digest becomes part of a path, so one is built only if ValidateDigest accepts it;
  // otherwise file stays empty. Lower case gives the same path however the digest is written.
  if (PathHelper::ValidateDigest(digest)) file = PathHelper::CachedIconPath(Engine::ToLower(digest));
  _icon = catalogue->GetIconTexture(pack, WIDTH, [this, self = Root(), file](const Engine::TexturePtr& picture) {
    if (self && IsOpen() && !HasPicture()) SetPicture(picture, file);  // the moderator may have chosen another
  });
}

const EditSharedEntryPanel::Words& EditFurnitureBundlePanel::Say() const {
  static constexpr Words WORDS{"There is no furniture bundles with this ID: {0}!",
                               "There is no furniture bundle with this ID: {0}!",
                               "Request of furniture bundle info was failed!",
                               "Wrong target furniture bundle ID format!",
                               "Unexpected furniture type!",
                               "Info about target furniture bundle wasn't loaded!",
                               "Publish furniture bundle failed!",
                               "Update of furniture bundle name was failed!",
                               "Disable furniture bundle was failed!",
                               "Force update of furniture bundle was failed!"};
  return WORDS;
}

std::vector<std::string> EditFurnitureBundlePanel::Types() const {
  return {KitloCore::ToString(KitloCore::FurnitureSortType::EditorsChoice)};
}

RestRequest EditFurnitureBundlePanel::Request(int64_t id, std::function<void(const Entries&)> done,
                                              RestFailure failed) {
  const auto read = [done = std::move(done)](int64_t, const FurnitureModerationInfoViewModel& answer) {
    Entries entries;
    for (const auto& pack : answer.Furniture)
      entries.push_back({pack.Id, pack.Name, pack.MinVersion, pack.MaxVersion, pack.ServerUrl, pack.SortingId});
    // The sixth value is the one that ShowEntry puts into the SortingId field.
    done(entries);
  };
  return _container.RestApiClient()->RequestFurnitureInfo(id, read, std::move(failed));
}

RestRequest EditFurnitureBundlePanel::UpdateName(const std::string& name, RestAnswer<std::string> done,
                                                 RestFailure failed) {
  return _container.RestApiClient()->FurnitureUpdateName(What().Id, name, std::move(done), std::move(failed));
}
RestRequest EditFurnitureBundlePanel::Disable(RestAnswer<std::string> done, RestFailure failed) {
  return _container.RestApiClient()->DisableFurniture(What().Id, std::move(done), std::move(failed));
}
RestRequest EditFurnitureBundlePanel::ForceUpdate(RestAnswer<std::string> done, RestFailure failed) {
  return _container.RestApiClient()->ForceUpdateFurniture(std::move(done), std::move(failed));
}

void EditFurnitureBundlePanel::SavePicture(const Entry& entry) {
  // As for worlds, the file goes first and the record follows with its folder and digest.
  SendPicture(true, "preview.jpg", entry.ServerUrl, [this, entry](const Sent& sent) {
    Keep(_container.RestApiClient()->FurnitureUpdateScreenshot(
        {entry.Id, sent.Folder, "preview.jpg", entry.ServerUrl, entry.MinVersion, sent.IconDigest}, Done(),
        Failed("Update of screenshot was failed!")));
  });
}

// The row appears together with the number the service holds, so the moderator starts from the
// present place and not from an empty field.
void EditFurnitureBundlePanel::ShowEntry(const Entry& first, bool) {
  Put("SortingId", std::to_string(first.SortingId));
  SetShown("Sorting", true);
}

// The buttons stand beside the picture that the pack has, also where it cannot be changed.
void EditFurnitureBundlePanel::AllowPicture(bool on) {
  for (const char* control : {"LoadScreenshot", "SaveScreenshot", "ScreenshotVersion/Input"})
    SetInteractable(control, on);
  // The version row is the exception: it is hidden altogether, not just locked.
  SetShown("ScreenshotVersion", on);
}

namespace {

// Completes a version: "1.2" becomes "1.2.0". It has two to four numbers. Nothing: the text is no version.
std::optional<std::string> WholeVersion(const std::string& text) {
  std::string whole;
  int parts = 0;
  // For "1.2" the parts start at 0 and 2; then from is 4, past the size of 3, and parts is 2. The
  // <= lets a final dot yield an empty part, so "1.2." is refused, as is an empty text.
  for (size_t from = 0, dot; from <= text.size(); from = dot + 1, ++parts) {
    dot = std::min(text.find('.', from), text.size());
    const auto part = Engine::ReadNumber<int>(text.substr(from, dot - from));
    if (!part || *part < 0) return {};
    // The number is written anew from its value, and the dot goes before each part but the first.
    whole += (parts > 0 ? "." : "") + std::to_string(*part);
  }
  if (parts < 2 || parts > 4) return {};
  return parts == 2 ? whole + ".0" : whole;
}

}  // namespace

bool EditFurnitureBundlePanel::Publish(const std::string& type, int64_t target, const std::string& version) {
  // False tells the caller that nothing was sent. Both refusals come before the field is changed.
  if (target == What().Id) return Refuse("Source id and target id can't be same!"), false;
  const auto whole = WholeVersion(version);
  if (!whole) return Refuse("Wrong version format! Should be 'x.y[.z]'"), false;
  // Written back so that the field shows what is sent: a typed "1.4" then reads "1.4.0".
  Put("PublishVersion", *whole);
  Keep(_container.RestApiClient()->PublishFurniture(
      {.FurnitureType = *KitloCore::FromName<KitloCore::FurnitureSortType>(type),
       .SourceFurnitureId = What().Id,
       .TargetFurnitureId = target,
       .FurnitureName = What().Name,
       .MinVersion = *whole},
      Done("Publish"), Failed(Say().PublishFailed, "Publish")));
  return true;
}

}  // namespace Qel::Quarvo
