/*
 * Runs the moderator's screen for one building plan. Open asks for the categories and, when
 * editing, for the plan's record; ShowLoaded fills the fields once both flags are set. Publishing
 * then goes one of two ways: an edit sends the changed fields, while a new plan is packed on a
 * worker, uploaded file by file and then announced to the service. PublishCache downloads the
 * catalogue's plans, builds archives from them and uploads those. The long work runs in
 * coroutines, and the inner ones report success through a shared bool that their callers must
 * check.
 */
#include "ui/moderation/EditSharedBlueprintPanel.h"

#include <algorithm>

#include "content/packs/PackControllerBlueprint.h"
#include "content/packs/PlanArchives.h"
#include "content/transfer/OnWorker.h"
#include "core/DebugQel.h"
#include "engine/base/Numbers.h"
#include "engine/base/Words.h"
#include "engine/platform/Files.h"
#include "helpers/paths/PathHelper.h"
#include "helpers/values/Constants.h"
#include "kitlo/EncryptionLib.h"
#include "kitlo/Guid.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/INetRoot.h"
#include "shell/ports/PregeneratedBlueprintsController.h"

namespace Qel::Quarvo {

namespace {

// A new folder for files on their way. It goes with the routine that has it, also when the screen is closed meanwhile.
struct ExportFolder {
  ~ExportFolder() { Engine::Files::DeleteTree(Path); }

  // Id has to stay above Path: members are initialised in order of declaration, and Path is made
  // from Id. The same Id is also the request id under which the files are uploaded.
  const std::string Id = KitloCore::Guid::NewGuid().ToString();
  const std::filesystem::path Path = PathHelper::BlueprintsExportPath(Id);
};

}  // namespace

void EditSharedBlueprintPanel::OnCreate() {
  Engine::ObjectRef name;
  Bind("EditName", name);
  Bind("Free", _freeToggle);
  Bind("Category", _category);
  _blueprintNameInput.Create(name);
  AddHelp("Blueprints");
  // Serves the moderator's own clicks. ShowPrice sets the toggle silently and takes care of the
  // price field itself.
  WhileThere(_freeToggle->Changed.Subscribe([this](bool on) { SetShown("Price", !on); }));
  OnClick("LoadTarget", [this] { LoadTarget(); });
  OnClick("Publish", [this] { OnPublish(); });
  OnClick("LoadScreenshot", [this] { ChoosePicture(true); });
  OnClick("SaveScreenshot", [this] { OnSaveScreenshot(); });
  OnClick("Disable", [this] {
    // The id is copied at the press, so the confirmed action concerns the plan that was shown
    // then. It needs a loaded record, which holds because InitEditPanel alone shows this button.
    AskToDisable([this, id = _serverBlueprintInfo->Id] {
      Keep(_container.RestApiClient()->DisableSharedBlueprint(id, Done(), Failed("Disable blueprint failed!")));
    });
  });
  OnClick("ForceUpdate", [this] {
    Keep(_container.RestApiClient()->ForceUpdateSharedBlueprints(Done(),
                                                                 Failed("Force update of blueprints was failed!")));
  });
  OnClick("PublishCache", [this] { PublishCache(); });
}

// Open runs this first, so that no record, flag or text of the plan shown before is left over.
void EditSharedBlueprintPanel::Reset() {
  _categories.clear();
  _serverBlueprintInfo.reset();
  _targetBlueprintInfo.reset();
  _isBlueprintCategoriesLoaded = _isBlueprintInfoLoaded = false;
  DropPicture();
  for (const char* field : {"Version", "TargetId"}) Put(field, "");
  Put("Price", "0");
  _freeToggle->SetSilently(false);
  _category->SetEntries({});
  _blueprintNameInput.SetActive(false);
  // These may still be off from work that was under way when the screen was last used.
  for (const char* button : {"Publish", "SaveScreenshot", "PublishCache"}) SetInteractable(button, true);
  ShowAll({"BlueprintId", "Version", "NewPicture", "Free", "Price", "Category", "Target", "TargetInfo", "Publish",
           "Disable", "PublishCache"},
          false);
}

void EditSharedBlueprintPanel::Open(PanelParams options) {
  // Has to come before the base call, which moves options away.
  _options = As<EditSharedBlueprintPanelOptions>(options);
  Panel::Open(std::move(options));
  Reset();
  if (!_options || !_options->Blueprint) return Refuse("Options is null!");
  const bool isEdited = _options->EditMode == EditSharedDataMode::Edit;
  if (isEdited && _options->Blueprint->IsUser()) return Refuse("Wrong parameters!");
  IRestApiClient& service = *_container.RestApiClient();
  // The two answers may come in either order. Each sets its flag and calls ShowLoaded, and the
  // later one fills the screen.
  Keep(service.RequestTabCategories(
      TabPanel::SharedBlueprints,
      [this](int64_t, const TabCategoriesViewModel& answer) {
        _categories = answer.Categories;
        // The drop-down is filled in this order, and its selected index is later used on
        // _categories directly, so the vector mustn't be reordered after this.
        std::ranges::stable_sort(_categories, {}, &TabCategory::Id);
        _isBlueprintCategoriesLoaded = true;
        ShowLoaded();
      },
      Failed("Request was failed with error code {0}!"), true));
  if (!isEdited) {
    // A new plan has no record to wait for. ShowLoaded does nothing here unless the categories
    // have already come.
    _isBlueprintInfoLoaded = true;
    return ShowLoaded();
  }
  const int64_t id = Engine::ReadNumber<int64_t>(_options->Blueprint->SharedInfo.UniqeId).value_or(0);
  Keep(service.RequestSharedBlueprintInfo(
      id,
      [this](int64_t, const Info& info) {
        _serverBlueprintInfo = info;
        _isBlueprintInfoLoaded = true;
        ShowLoaded();
      },
      Failed("Request of blueprint info was failed with code {0}!")));
}

void EditSharedBlueprintPanel::ShowLoaded() {
  if (!IsServerDataLoaded()) return;
  std::vector<std::string> names;
  for (const TabCategory& category : _categories) names.push_back(category.Category);
  _category->SetEntries(names);
  // The record decides on the layout, not EditMode; Open asks for one in Edit mode alone.
  _serverBlueprintInfo ? InitEditPanel() : InitCreatePanel();
}

// A free plan with price 50 gets its price field hidden but still filled with 50, which appears if
// the toggle is switched off.
void EditSharedBlueprintPanel::ShowPrice(bool isFree, int price) {
  _freeToggle->SetSilently(isFree);
  SetShown("Free", true);
  SetShown("Price", !isFree);
  Put("Price", std::to_string(price));
}

void EditSharedBlueprintPanel::InitCreatePanel() {
  _blueprintNameInput.Init("", true);
  Put("Version", std::string(Constants::ProtocolVersion));
  ShowPrice(_freeToggle->IsOn(), 0);
  // With -1 nothing is selected, and PublishRoutine refuses to go on without a category.
  _category->SetSilently(_categories.empty() ? -1 : 0);
  ShowAll({"Version", "Category", "Target", "Publish"}, true);
}

void EditSharedBlueprintPanel::InitEditPanel() {
  const Info& info = *_serverBlueprintInfo;
  SetPlainText("BlueprintId", "ID: " + std::to_string(info.Id));
  _blueprintNameInput.Init(info.Name, true);
  Put("Version", info.AppVersion);
  ShowPrice(info.Free == 1, info.Price);
  const auto category = std::ranges::find(_categories, info.CategoryId, &TabCategory::Id);
  // Turns the iterator into an index: ids 3, 5 and 9 with CategoryId 5 give 1. If no category has
  // the id, nothing is selected.
  _category->SetSilently(category == _categories.end() ? -1 : int(category - _categories.begin()));
  ShowAll({"BlueprintId", "Version", "NewPicture", "Category", "Publish", "Disable", "PublishCache"}, true);
}

void EditSharedBlueprintPanel::LoadTarget() {
  const auto id = Engine::ReadNumber<int64_t>(Typed("TargetId"));
  if (!id) return Refuse("Wrong target blueprint ID format!");
  // Dropped before asking, so that a failed request leaves no earlier target behind.
  // PublishRoutine then refuses for as long as the ID field holds text.
  _targetBlueprintInfo.reset();
  const auto done = [this, id = *id](int64_t, const Info& info) {
    if (info.Id == 0) return Refuse("There is no blueprint with this ID: " + std::to_string(id) + "!");
    _targetBlueprintInfo = info;
    SetPlainText("TargetName", info.Name);
    SetPlainText("TargetVersion", "Version " + info.AppVersion);
    SetPlainText("TargetCategory", info.CategoryName);
    SetPlainText("TargetPrice", std::to_string(info.Free == 1 ? 0 : info.Price) + " coins");
    SetShown("TargetInfo", true);
    // The target's values replace what was typed. PublishRoutine still reads version and price
    // from these fields, but sends no name when there is a target.
    _blueprintNameInput.Init(info.Name, true);
    Put("Version", info.AppVersion);
    ShowPrice(info.Free == 1, info.Price);
  };
  Keep(_container.RestApiClient()->RequestSharedBlueprintInfo(*id, done,
                                                              Failed("Request of blueprint info was failed!")));
}

// --- Publishing

void EditSharedBlueprintPanel::OnPublish() {
  // Stays off while the work runs, so that a second press can't start a second upload. A path that
  // ends without a request has to switch it on again itself.
  SetInteractable("Publish", false);
  if (_options->EditMode == EditSharedDataMode::Edit) return UpdateMetaData();
  StartRoutine(PublishRoutine());
}

Engine::Routine EditSharedBlueprintPanel::PublishRoutine() {
  // Lives in the coroutine's frame and so outlasts the packing and the upload, which both use its
  // path.
  const ExportFolder folder;
  PublishSharedBlueprintEditModel model{.RequestId = folder.Id};
  try {
    // Without this, an ID that was typed but not loaded would be ignored and the plan published as
    // a new one.
    if (!Engine::IsBlank(Typed("TargetId")) && !_targetBlueprintInfo)
      throw std::runtime_error("Target blueprint info isn't loaded");
    if (_targetBlueprintInfo) {
      model.TargetBlueprintId = _targetBlueprintInfo->Id;
    } else {
      const auto name = _blueprintNameInput.Check();
      if (!name) throw std::runtime_error("Invalid blueprint name");
      if (!_freeToggle->IsOn() && Engine::IsBlank(Typed("Price"))) throw std::runtime_error("Price isn't set");
      model.BlueprintName = *name;
    }
    model.MinVersion = Typed("Version");
    if (Engine::IsBlank(model.MinVersion)) throw std::runtime_error("Version isn't set");
    // The worker gets shared data and copies of the ids, not references into this frame, which may
    // be destroyed while the packing still runs.
    const auto pack = std::make_shared<InfoData>();
    const Engine::Async<bool> packed = RunOnWorker([pack, requestId = folder.Id, id = _options->Blueprint->LocalId] {
      *pack = PackControllerBlueprint().PackBlueprint(requestId, id);
    });
    // The worker fills pack, so it mustn't be read before this point.
    co_await packed;
    model.IconDigest = pack->IconDigest;
    model.Size = int32_t(pack->Size);
    model.BlocksCount = pack->BlocksCount;

    const auto isDone = std::make_shared<bool>(false);
    const Engine::Routine posted = PostFolder(folder.Path, folder.Id, isDone);
    co_await posted;
    // False means that a file couldn't be read or sent. The record is then not published, and the
    // button comes on again below.
    if (*isDone) {
      model.Free = _freeToggle->IsOn();
      // Price and category are read after the upload, so what the form holds by now counts. Text
      // such as "abc" passed the earlier test for blanks and is caught here. A free plan gets 0
      // whatever the field says.
      const auto price = Engine::ReadNumber<int>(Typed("Price"));
      if (!model.Free && !price) throw std::runtime_error("The price is no number");
      model.Price = model.Free ? 0 : *price;
      if (_category->Selected() < 0) throw std::runtime_error("There is no category");
      model.CategoryId = _categories[size_t(_category->Selected())].Id;
      Keep(_container.RestApiClient()->PublishSharedBlueprint(model, Done("Publish"),
                                                              Failed("Publish blueprint failed!", "Publish")));
      // Skips the last line, since the request is still under way; its callbacks were given the
      // button's name.
      co_return;
    }
  } catch (const std::exception& failure) {
    Refuse(failure.what());
  }
  SetInteractable("Publish", true);
}

// Sends the files one after another and stops at the first that can't be read or uploaded. isDone
// must come in false and turns true after the last file, so an empty folder counts as done. The
// parameters are taken by value because the coroutine may outlive the caller's arguments.
Engine::Routine EditSharedBlueprintPanel::PostFolder(std::filesystem::path folder, std::string requestId,
                                                     std::shared_ptr<bool> isDone) {
  for (const std::string& name : Engine::Files::List(folder)) {
    std::optional<std::string> content = Engine::Files::ReadText(folder / name);
    if (!content) co_return;
    const auto result = std::make_shared<EditSharedContentHelper::AsyncResult>();
    // The icon goes up under the name that OnSaveScreenshot uses as well. Just the name changes
    // here, not the content.
    const Engine::Routine posted = EditSharedContentHelper::UploadFileRoutine(
        _container, std::move(*content), requestId, name == "icon.png" ? "icon.jpg" : name, {}, result);
    co_await posted;
    if (!result->Success) co_return;
  }
  *isDone = true;
}

// Fills the model only where the form differs from the record. If the record has Free 0 and price
// 50 and the toggle is switched on, Free becomes 1 and Price 0, while an untouched name and
// version aren't set.
void EditSharedBlueprintPanel::UpdateMetaData() {
  const Info& info = *_serverBlueprintInfo;
  UpdateSharedBlueprintMetaDataEditModel model{.BlueprintId = info.Id};
  const auto refuse = [this](const char* reason) {
    SetInteractable("Publish", true);
    Refuse(reason);
  };
  // An unchanged name isn't checked, so a plan whose present name wouldn't pass can still get a
  // new price.
  if (_blueprintNameInput.Value() != info.Name) {
    const auto name = _blueprintNameInput.Check();
    if (!name) return refuse("Invalid blueprint name");
    model.Name = *name;
  }
  if (Typed("Version") != info.AppVersion) model.AppVersion = Typed("Version");
  // The record holds Free as a number, so the toggle becomes 0 or 1 for the comparison.
  const int isFree = _freeToggle->IsOn();
  if (isFree != info.Free) model.Free = isFree;
  const auto price = isFree ? std::optional(0) : Engine::ReadNumber<int>(Typed("Price"));
  if (!price) return refuse("The price is no number");
  if (*price != info.Price) model.Price = price;
  Keep(_container.RestApiClient()->SharedBlueprintUpdateMetaData(
      model, Done("Publish"), Failed("Update of blueprint metadata was failed!", "Publish")));
}

void EditSharedBlueprintPanel::OnSaveScreenshot() {
  // A copy, because the callback runs later, when Reset may have cleared the record.
  const Info info = *_serverBlueprintInfo;
  // The record is updated second, as it needs the folder and the digest that come with the sent
  // picture.
  SendPicture(true, "icon.jpg", info.ServerUrl, [this, info](const Sent& sent) {
    Keep(_container.RestApiClient()->SharedBlueprintUpdateScreenshot({.BlueprintId = info.Id,
                                                                      .Folder = sent.Folder,
                                                                      .FileName = "icon.jpg",
                                                                      .ServerUrl = info.ServerUrl,
                                                                      .IconDigest = sent.IconDigest},
                                                                     Done(),
                                                                     Failed("Update of screenshot was failed!")));
  });
}

// --- The archives of all plans

void EditSharedBlueprintPanel::PublishCache() {
  SetInteractable("PublishCache", false);
  Keep(_container.RestApiClient()->RequestAllSharedBlueprintsInfo(
      [this](int64_t, const std::vector<Info>& plans) {
        // The routine gets its own copy of plans, since the reference needn't outlive this
        // callback.
        if (!plans.empty()) return static_cast<void>(StartRoutine(CacheRoutine(plans)));
        Refuse("Request of blueprint finished without results!");
        SetInteractable("PublishCache", true);
      },
      Failed("Request of blueprints info was failed with code {0}!", "PublishCache")));
}

Engine::Routine EditSharedBlueprintPanel::CacheRoutine(std::vector<Info> plans) {
  const ExportFolder copies, downloads;
  // Lies inside the folder of copies and is deleted with it.
  const std::filesystem::path zips = copies.Path / "zip";
  bool isSent = false;
  try {
    const auto isDone = std::make_shared<bool>(false);
    const Engine::Routine downloaded = DownloadAll(plans, downloads.Id, isDone);
    co_await downloaded;
    if (!*isDone) throw std::runtime_error("DownloadBlueprintsRoutine failed!");
    const auto model = std::make_shared<UpdateSharedBlueprintCacheEditModel>();
    model->RequestId = copies.Id;
    const Engine::Async<bool> packed = RunOnWorker([plans, folder = copies.Path, zips, model] {
      // The work is done on a copy because the next step deletes folders in it, and the saved
      // plans have to stay whole.
      EditSharedContentHelper::CopyDirectory(PathHelper::BlueprintsSavePath(true), folder, true);
      EditSharedContentHelper::DeleteFolders(folder, "pak", true);
      PlanArchives::Build(folder, zips, plans);
      // Each archive is listed by the digest of its content and its name without extension:
      // "7.zip" gives "7".
      for (const std::string& name : Engine::Files::List(zips))
        model->Caches.push_back({KitloCore::Encryption::GetDigestAsString(Engine::Files::ReadText(zips / name).value()),
                                 std::filesystem::path(name).stem().string()});
    });
    co_await packed;
    *isDone = false;
    // The flag was set back first, as DownloadAll left it true and a failed upload would otherwise
    // pass for a success.
    const Engine::Routine posted = PostFolder(zips, copies.Id, isDone);
    co_await posted;
    if (*isDone) {
      Keep(_container.RestApiClient()->UpdateBlueprintsCache(
          *model, Done("PublishCache"), Failed("Update of cache was failed with error code {0}!", "PublishCache")));
      // From here on the button waits for the answer to the request, so the last line must leave
      // it off.
      isSent = true;
    }
  } catch (const std::exception& failure) {
    Refuse(failure.what());
  }
  if (!isSent) SetInteractable("PublishCache", true);
}

// Downloads one plan at a time and gives up at the first failure. Each early co_return leaves
// isDone false, which CacheRoutine turns into an error.
Engine::Routine EditSharedBlueprintPanel::DownloadAll(std::vector<Info> plans, std::string requestId,
                                                      std::shared_ptr<bool> isDone) {
  PregeneratedBlueprintsController* catalogue = _container.NetRoot()->PregeneratedBlueprints();
  if (!catalogue) co_return;
  const std::filesystem::path work = PathHelper::BlueprintsExportPath(requestId);
  for (const Info& info : plans) {
    // The catalogue's Download takes a Blueprint, so one is put together from the service's
    // record.
    Blueprint plan;
    ClientSharedBlueprintInfo& shared = plan.SharedInfo;
    shared.UniqeId = std::to_string(info.Id);
    shared.Name = info.Name;
    shared.Url = info.Url;
    shared.Size = info.Size;
    shared.ServerIconDigest = info.IconDigest;
    shared.ServerVersion = info.ServerVersion;
    shared.Category = std::to_string(info.CategoryId);
    shared.CategorySortingIndex = "0001";
    shared.BlocksCount = info.BlocksCount;
    shared.Free = info.Free;
    shared.Price = info.Price;
    shared.SharingType = SharedWorldSortType::None;
    plan.SetName(info.Name);
    plan.IconDigest = info.IconDigest;
    plan.CachedBlocksCount = info.BlocksCount;
    // Emptied before each plan, so that files of finished plans don't pile up.
    Engine::Files::DeleteTree(work);
    // Shared with the callback, which may outlive this frame. Empty means that no answer has come
    // yet.
    const auto result = std::make_shared<std::optional<DownloadResult>>();
    const auto tell = [result](DownloadResult how, const BlueprintPtr&) { *result = how; };
    for (int orders = 0; orders < 2 && !*result; ++orders) {  // Download ignores `tell` while the plan is on its way
      // If another download of the plan is already running, the first order is ignored: the loop
      // waits for that download to end with the result still empty, and the second order then
      // reports through the callback.
      catalogue->Download(plan, true, tell, requestId, work / plan.Uid());
      while (!*result && catalogue->IsDownloading(plan)) co_await Engine::NextFrame();
    }
    // An empty result, after two orders without an answer, also counts as a failure here.
    if (*result != DownloadResult::Succeeded) co_return;
    Core::DebugQel::Log("Download blueprint " + shared.UniqeId + " completed");
  }
  *isDone = true;
}

}  // namespace Qel::Quarvo
