/*
 * Stores furniture packs in a folder per token, converts them to and from the furniture of the
 * loaded world, and asks for an opinion on a pack whose piece was placed. The static methods work
 * on files alone; a head is a pack without its models, good for lists but not for saving or
 * extracting. CreateBundle and ExtractBundle go through the furniture manager, and OldIds decides
 * which numbers a pack already holds there. After OnGameInjected, a placed piece leads through
 * FindUsed, CheckFurnitureBundle, LoadCurrentScreenshot and ShowReview to ReviewBundle, while
 * _isShowingDialog holds back further questions.
 */
#include "content/catalogues/FurnitureBundleManager.h"

#include <algorithm>
#include <cmath>
#include <stdexcept>

#include "content/catalogues/FurnitureHelper.h"
#include "content/catalogues/MakeFurnitureBundles.h"
#include "content/packs/FurnitureBundleSerializerExtention.h"
#include "core/DebugQel.h"
#include "core/jobs/ThreadProcessor.h"
#include "core/tasks/Task.h"
#include "engine/assets/Bitmap.h"
#include "engine/assets/Resources.h"
#include "engine/frame/Time.h"
#include "engine/gfx/Texture.h"
#include "engine/platform/Files.h"
#include "furniture/FurnitureSerializer.h"
#include "helpers/game/LocalPlayer.h"
#include "helpers/values/FrameRoutines.h"
#include "items/Item.h"
#include "kitlo/Guid.h"
#include "kitlo/ItemsHolder.h"
#include "shell/GameData.h"
#include "shell/GameRules.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/FurnitureBundleController.h"
#include "shell/ports/GamePanelOptions.h"
#include "shell/ports/IAnalyticsReporter.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/ports/IFurnitureManager.h"
#include "shell/ports/INetRoot.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/INetworkPlayer.h"
#include "shell/ports/IPlayerManager.h"
#include "shell/ports/IRestApiClient.h"
#include "shell/ports/IUIManager.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

namespace Extention = FurnitureBundleSerializerExtention;
using Furniture::FurnitureHelper::CanBeLiked;
using KitloCore::UploadSharedWorldPhase;

std::shared_ptr<FurnitureBundleManager> MakeFurnitureBundles(IServiceLocator& container) {
  return std::make_shared<FurnitureBundleManager>(container);
}

FurnitureBundleManager::FurnitureBundleManager(IServiceLocator& container) : _container(container) {
  _subscriptions.Add<&FurnitureBundleManager::OnGameInjected>(container.InjectedGame, this);
}

// The delayed question and the picture job both hold a plain `this`, so they are stopped before
// the members go. The answers of the dialog can come later still and check _life instead.
FurnitureBundleManager::~FurnitureBundleManager() {
  if (_review) _review->Dispose();
  _screenshot.Cancel();
}

// --- Packs on this device

namespace {

// Saves a note in a furniture pack. A failure is only logged: the note can wait for the next time.
template <class F>
void Guarded(F save) {
  try {
    save();
  } catch (const std::exception& error) {
    Core::DebugQel::LogWarning(error.what());
  }
}

// Runs a loader and turns an exception into null and a warning. The function try block covers the
// token check, the loading and the translation alike. The token is checked first because it
// becomes part of a path.
template <class Load>
FurnitureBundlePtr LoadOrNone(const std::string& token, Load load) try {
  if (!PathHelper::IsPlainName(token)) return nullptr;
  const FurnitureBundlePtr bundle = load();
  if (bundle && GameFurniture::IsToken(token)) GameFurniture::Translate(*bundle);
  return bundle;
} catch (const std::exception& error) {
  Core::DebugQel::LogWarning("The furniture pack " + token + " cannot be read: " + error.what());
  return nullptr;
}

}  // namespace

FurnitureBundlePtr FurnitureBundleManager::LoadBundle(const std::string& token) {
  return LoadOrNone(token, [&]() -> FurnitureBundlePtr {
    const auto data = FurnitureSerializeData::Load(token);
    // Missing data gives null without a warning from here, while damaged data that throws gets
    // one; callers see null in both cases.
    return data ? Extention::Deserialize(*data) : nullptr;
  });
}

FurnitureBundlePtr FurnitureBundleManager::LoadHead(const std::string& token) {
  return LoadOrNone(token, [&] { return Extention::LoadHead(token); });
}

void FurnitureBundleManager::SaveBundle(FurnitureBundle& bundle) {
  // A head of a pack with 12 models has a Count of 12 and an empty Furniture, and is refused. A
  // pack with a Count of 0 passes.
  if (bundle.Furniture.empty() && bundle.Manifest.Count > 0)
    throw std::logic_error("A pack from a list has no models: saving it would lose them");
  Extention::Serialize(bundle).Save();
}

bool FurnitureBundleManager::DeleteBundle(const FurnitureBundle& bundle) {
  namespace Files = Engine::Files;
  const std::string& token = bundle.Token();
  if (!PathHelper::IsPlainName(token) || GameFurniture::IsToken(token)) return false;
  // The pack leaves its folder in one move: a program that is killed while deleting would leave half of it.
  const PathHelper::Path folder = GetFurnitureBundlePath(token), rubbish = PathHelper::NewWorkPath("pack");
  // A pack that is already gone counts as deleted; false means that it was refused or could not be
  // moved.
  if (!Files::Exists(folder)) return true;
  if (!Files::CreateFolder(rubbish.parent_path()) || !Files::Move(folder, rubbish)) return false;
  // The result is not looked at, since the pack has already left its place and whatever remains is
  // no longer found under its token.
  Files::DeleteTree(rubbish);
  return true;
}

PathHelper::Path FurnitureBundleManager::GetFurnitureBundlePath(const std::string& token) {
  return FolderOfFurniturePack(token);
}

std::vector<FurnitureBundlePtr> FurnitureBundleManager::GameBundles() {
  std::vector<FurnitureBundlePtr> all;
  // Heads are enough for a list. A pack that cannot be read is left out, so the result may be
  // shorter than Tokens().
  for (const std::string& token : GameFurniture::Tokens())
    if (FurnitureBundlePtr bundle = LoadHead(token)) all.push_back(std::move(bundle));
  return all;
}

PathHelper::Path FurnitureBundleManager::GetPreviewPath(const FurnitureBundle& bundle) {
  return GetFurnitureBundlePath(bundle.Token()) / bundle.Manifest.Preview.Path;
}

// --- The loaded world

FurnitureBundlePtr FurnitureBundleManager::CreateBundle(const std::vector<uint8_t>& ids, std::string name,
                                                        Picture picture) {
  auto bundle = std::make_shared<FurnitureBundle>();
  bundle->SetToken(KitloCore::Guid::NewGuid().ToString());
  // Without a local player, or with one that is no INetworkPlayer, the cast gives null and the
  // pack stays without an author.
  if (const auto* player = dynamic_cast<INetworkPlayer*>(_container.Network()->PlayerManager().GetLocalPlayer()))
    bundle->SetAuthor(player->PlayerId());
  bundle->Name = std::move(name);
  bundle->CreationTime = Engine::Time::UtcTicks();
  const IFurnitureManager& all = *_container.FurnitureManager();
  for (uint8_t id : ids) {
    const FurnitureInfo* info = all.GetFurnitureInfo(id);
    if (!info) throw std::runtime_error("FurnitureInfo with id " + std::to_string(id) + " not found");
    // The icon is decoded only to test it; the pack stores the file's bytes as they are. A missing
    // or unreadable icon is replaced by the crate, because IconsBytes and Furniture must stay
    // equally long and in the same order: ExtractBundle rejects a pack where their sizes differ.
    const auto icon = Engine::Files::Read(all.GetIconPath(id));
    const auto png =
        icon && DecodeFurniturePicture(*icon) ? *icon : Engine::Resources::ReadFile("FurniturePacks/Crate.png");
    const auto* bytes = reinterpret_cast<const uint8_t*>(png.data());
    bundle->IconsBytes.emplace_back(bytes, bytes + png.size());
    bundle->Furniture.push_back(*info);
  }
  // Has to follow the loop, as the drawn picture needs the icons of all models.
  bundle->Texture = picture ? std::move(picture) : ComposeTextures(bundle->IconsBytes);
  return bundle;
}

// Draws the models' pictures into one, column by column from the left, each from the top.
FurnitureBundleManager::Picture FurnitureBundleManager::ComposeTextures(
    const std::vector<std::vector<uint8_t>>& iconsBytes) {
  if (iconsBytes.empty()) {
    Core::DebugQel::Log("No icons provided");
    return nullptr;
  }
  constexpr int MARGIN = 2;
  // The grid is as near to a square as the count allows, with the rows rounded up. Five icons give
  // ceil(2.24) = 3 columns and (5 + 2) / 3 = 2 rows.
  const int count = int(iconsBytes.size()), columns = int(std::ceil(std::sqrt(float(count)))),
            rows = (count + columns - 1) / columns;
  int width = 0, height = 0;
  auto atlas = std::make_shared<Engine::Bitmap>();
  for (int i = 0; i < count; ++i) {
    auto icon = DecodeFurniturePicture(std::as_bytes(std::span(iconsBytes[size_t(i)])));
    // The first icon sets the cell size for all, or 128 by 128 if it cannot be decoded. Three
    // columns of 128 make a square of 3 * 128 + 4 = 388 pixels.
    if (i == 0) {
      width = icon ? icon->Width() : 128, height = icon ? icon->Height() : 128;
      const int side = width * columns + 2 * MARGIN;
      *atlas = Engine::Bitmap(side, side);
    }
    // Stands after the sizing above, so that a broken first icon still leaves an atlas for the
    // others. The cell of a broken icon stays empty.
    if (!icon) continue;
    if (icon->Width() != width || icon->Height() != height) icon = icon->Resize(width, height);
    // Rows count upwards from the bottom, hence the reversal. With 2 rows, icon 0 gets x 0 and y
    // 1, icon 1 gets x 0 and y 0, and icon 2 starts the next column. The paste below adds half of
    // the unused height to centre the rows: (384 - 256) / 2 = 64 for five icons of 128.
    const int x = i / rows, y = rows - 1 - i % rows;
    atlas->Paste(icon->WithChannels(4), width * x + MARGIN,
                 (width * columns - rows * height) / 2 + MARGIN + y * height);
  }
  return atlas;
}

namespace {

// The numbers that a pack's models already have in this world, by their places in the pack. A model that differs from
// the pack's is a copy that the player has changed, though it may bear the mark of the pack.
std::map<int, uint8_t> OldIds(const IFurnitureManager& all, const FurnitureBundle& bundle) {
  std::map<int, uint8_t> ids;
  for (const bool hasSameName : {true, false})  // models of the same name first, since names depend on the language
    for (const FurnitureInfo* info : all.GetFurnitureInfosByBundleId(bundle.Token())) {
      // The world may hold models from another version of the pack, with places that this one does
      // not have.
      if (info->BundleIndex < 0 || info->BundleIndex >= int(bundle.Furniture.size())) continue;
      const FurnitureInfo& piece = bundle.Furniture[size_t(info->BundleIndex)];
      // The first pass accepts equal names only, the second any name, and try_emplace keeps the
      // earlier find. If numbers 5 and 7 both hold the model of place 3 but only 7 has its name,
      // place 3 maps to 7.
      if (info->IsSameModel(piece) && (!hasSameName || info->Name == piece.Name))
        ids.try_emplace(info->BundleIndex, uint8_t(info->Id));
    }
  return ids;
}

}  // namespace

int FurnitureBundleManager::CountNewIds(const FurnitureBundle& bundle) const {
  // OldIds compares whole models, so for a head the full pack is read from this device. If that
  // fails, the empty head matches nothing and the full Count is returned. With a Count of 12 and 5
  // models found, the result is 7.
  const FurnitureBundlePtr here = bundle.Furniture.empty() ? LoadBundle(bundle.Token()) : nullptr;
  return bundle.Manifest.Count - int(OldIds(*_container.FurnitureManager(), here ? *here : bundle).size());
}

std::vector<FurnitureBundleManager::ItemPtr> FurnitureBundleManager::ExtractBundle(const FurnitureBundle& bundle) {
  // Everything is checked before any furniture changes.
  const size_t count = bundle.Furniture.size();
  // Numbers are single bytes, so a world holds at most 256 models. The pack must come with its
  // models: with an empty Furniture, every model that it brought before would land in `gone`
  // below.
  if (count != bundle.IconsBytes.size() || count > 256)
    throw std::runtime_error("The furniture pack " + bundle.Token() + " is damaged");
  IFurnitureManager& all = *_container.FurnitureManager();
  const std::map<int, uint8_t> old = OldIds(all, bundle);
  const auto isKept = [&](int id) {
    return std::ranges::any_of(old, [id](const auto& model) { return model.second == id; });
  };
  std::vector<uint8_t> gone;  // models that a newer version of the pack lacks
  // A copy that the player has changed, at a place the pack still has, is neither in `old` nor in
  // `gone`. It keeps its number, and the pack's own model gets another.
  for (const FurnitureInfo* info : all.GetFurnitureInfosByBundleId(bundle.Token()))
    if (info->BundleIndex >= int(count)) gone.push_back(uint8_t(info->Id));
  // Numbers still lacking after reuse and removal. For 10 models with 4 old, 1 gone and 2 free,
  // that is 10 - 5 - 2 = 3; zero or less skips the loop.
  int missing = int(count) - int(old.size() + gone.size()) - all.GetFreeIdCount();
  for (int id = 255; missing > 0 && id >= 0; --id) {
    // Numbers that are unused, kept by this pack or already given up would free nothing or take
    // away pieces that are to stay, so they do not lower `missing`.
    if (!all.IsKnown(id) || isKept(id) || std::ranges::find(gone, id) != gone.end()) continue;
    Core::DebugQel::LogError("Warning! Removing furniture without consent!");
    gone.push_back(uint8_t(id));
    --missing;
  }
  std::vector<NewFurniture> made;
  for (size_t i = 0; i < count; ++i) {
    // The reference is good for this pass only, since the next emplace_back may move the elements.
    FurnitureInfo& model = made.emplace_back(bundle.Furniture[i], bundle.IconsBytes[i]).Info;
    const auto id = old.find(int(i));
    // -1 marks a model that has no number yet. The token and place set below are what OldIds goes
    // by when the pack is extracted again.
    model.Id = id == old.end() ? -1 : id->second;
    model.BundleToken = bundle.Token();
    model.BundleIndex = int32_t(i);
    model.SharedType = bundle.SharedType();
  }
  std::vector<ItemPtr> items = all.ExchangeFurniture(gone, std::move(made));
  // A freed number may go to a new model, and old stacks bearing it would then show that model.
  // They are taken before the caller receives the new items, which are not put into the backpack
  // here.
  TakeStacks(gone);
  return items;
}

// Only stacks of furniture are compared, by DecorId, and a match is removed with its full count.
// Without a local player or a backpack nothing happens.
void FurnitureBundleManager::TakeStacks(const std::vector<uint8_t>& ids) {
  IClientPlayerController* player = LocalPlayer(_container);
  if (!player || !player->Backpack()) return;
  KitloCore::ItemsHolder<Item>& backpack = *player->Backpack();
  for (int i = 0; i < backpack.Size(); ++i)
    if (const ItemPtr stack = backpack.GetByIndex(i);
        stack && stack->ItemId == ItemId::Furniture && std::ranges::find(ids, stack->DecorId) != ids.end())
      backpack.RemoveByIndex(i, stack->StackCount(), true);
}

bool FurnitureBundleManager::IsNewWorld() const {
  const int world = _container.GameData() ? _container.GameData()->WorldData.WorldId : -1;
  // Only a definite Missing makes a world new. Any other answer of Look counts as existing
  // furniture, so that a world whose file cannot be examined does not get a pack on top of what it
  // has.
  return RulesOf(_container).MayMakeFurniture &&
         Engine::Files::Look(PathHelper::GetFurnitureSavePath(world) / "common_data.bin") ==
             Engine::Files::Presence::Missing;
}

void FurnitureBundleManager::InstallFirstPack() {
  if (GameFurniture::Tokens().empty()) return;
  // Extracting needs the models, so the whole pack is loaded, not the head. The items that
  // ExtractBundle returns are dropped: the world gets the models, but the player gets no stacks.
  const FurnitureBundlePtr first = LoadBundle(GameFurniture::Tokens().front());
  if (first) ExtractBundle(*first);
}

void FurnitureBundleManager::StartComposeFurnitureBundle() {
  InventoryPanelOptions options;
  options.Player = dynamic_cast<IClientPlayerController*>(_container.Network()->PlayerManager().GetLocalPlayer());
  options.Furniture.OpenSharedFurniturePanel = true;
  options.Furniture.ForCreatingBundle = true;
  _container.UIManager()->Show(PanelType::InventoryPanel, std::move(options));
}

void FurnitureBundleManager::UploadBundle(const FurnitureBundlePtr& furniture,
                                          UploadStatePhaseCompleteDelegate onComplete) {
  // Holds the container and the pack but not the manager, so an upload can end after the manager
  // is gone; the container has to live until then.
  const auto handle = [&container = _container, furniture, onComplete = std::move(onComplete)](
                          UploadSharedWorldPhase phase, bool success, bool preventShowMessage, const std::string& id) {
    // Success is told for each phase, but only that of the Final one makes the pack an uploaded
    // one. The marks are set before saving so that they reach the file, and a failed save does not
    // keep onComplete from being called.
    const bool isDone = success && phase == UploadSharedWorldPhase::Final;
    if (isDone) {
      furniture->CanBeUploaded = false;
      furniture->SetUploadedWithToken(id);
      Guarded([&] { SaveBundle(*furniture); });
    }
    if (!success && !preventShowMessage) container.UIManager()->ShowNotice(UIElement::UploadingFailed);
    const SharedFurnitureInfo& shared = furniture->SharedInfo;
    IAnalyticsReporter* reporter = container.AnalyticsReporter();
    // Success is reported once the last phase is through and failure in whichever phase it comes;
    // successful steps in between are left out.
    if (reporter && (isDone || !success))
      reporter->SendBundleUpload({shared.Name, shared.UniqeId, {}, int(shared.Size)}, isDone ? "success" : "failed");
    if (onComplete) onComplete(phase, success, preventShowMessage, id);
  };
  // Without a catalogue the same handler gets a failure in the Initial phase, so the notice, the
  // report and onComplete work as for a refused upload.
  if (FurnitureBundleController* catalogue = _container.Network()->FurnitureBundleController())
    catalogue->Upload(furniture, handle);
  else
    handle(UploadSharedWorldPhase::Initial, false, false, {});
}

// --- The opinion on a pack

void FurnitureBundleManager::OnGameInjected() {
  if (IFurnitureManager* furniture = _container.FurnitureManager())
    _subscriptions.Add<&FurnitureBundleManager::OnPieceUsed>(furniture->PieceUsed, this);
  const GameData* game = _container.GameData();
  // Use of pieces is followed in every game, but blocks, which lead to the question, only in a
  // creative world without other players.
  if (!game || !_container.World() || game->WorldData.GameType != KitloCore::GameType::Creative ||
      game->WorldData.MultiplayerType != KitloCore::MultiplayerType::None)
    return;
  _subscriptions.Add<&FurnitureBundleManager::OnBlockChanged>(_container.World()->BlockChanged, this);
}

// The pack that a placed piece belongs to. It is read again only when its files have changed.
const FurnitureBundlePtr& FurnitureBundleManager::FindUsed(const std::string& token) {
  // The token becomes a path here, so callers check it with IsPlainName first. A time of 0 stands
  // for a file that is not there.
  const int64_t written =
      Engine::Files::ModifiedUtc(GetFurnitureBundlePath(token) / FurnitureBundleManifest::BundleDataFilePath);
  UsedPack& used = _used[token];
  // The new time is stored and compared with the old in one step. A fresh entry starts at 0, so a
  // pack that is not here is not loaded, and one deleted later loses its head. An unreadable pack
  // stays null until its file changes, which avoids a warning for each piece.
  if (std::exchange(used.Written, written) != written) used.Head = written ? LoadHead(token) : nullptr;
  return used.Head;
}

void FurnitureBundleManager::OnPieceUsed(const FurnitureInfo& piece, bool isPlaced) {
  IAnalyticsReporter* reporter = _container.AnalyticsReporter();
  if (!reporter) return;
  const FurnitureBundlePtr pack = PathHelper::IsPlainName(piece.BundleToken) ? FindUsed(piece.BundleToken) : nullptr;
  // Placing a piece of a pack, or tapping one that belongs to none here, sends nothing.
  if (pack && !isPlaced)
    reporter->SendBundleItemUse({.Name = pack->Name, .Category = KitloCore::ToString(piece.SharedType)}, piece.Name,
                                piece.Id);
  if (!pack && isPlaced) reporter->SendFurnitureUse(piece.Name, piece.BlocksCount());
}

void FurnitureBundleManager::OnBlockChanged(const BlockChangedData& data) {
  if (data.IsFromElsewhere) return;
  std::string last;  // of many pieces of a pack that are placed at once, only the first is looked at
  for (const BlockChangedDataItem& change : data) {
    if (change.NewData.ItemId() != ItemId::Furniture) continue;
    const FurnitureInfo* info = _container.FurnitureManager()->GetFurnitureInfo(change.NewData.DecorId());
    // Only the previous token is remembered, so pieces of packs A, B, A look at A twice. That does
    // no harm: FindUsed has its head by then, and a planned question blocks another.
    if (!info || info->BundleToken == last || !PathHelper::IsPlainName(info->BundleToken)) continue;
    last = info->BundleToken;
    if (const FurnitureBundlePtr& pack = FindUsed(info->BundleToken)) CheckFurnitureBundle(pack);
  }
}

// Friends would go on playing while the question covers the game, so a shared world asks nothing.
bool FurnitureBundleManager::CanReviewBundle() const {
  return !_isShowingDialog && RulesOf(_container).MayMakeFurniture && _container.NetRoot() &&
         _container.NetRoot()->HasInternetConnection();
}

void FurnitureBundleManager::CheckFurnitureBundle(const FurnitureBundlePtr& pack) {
  if (!CanReviewBundle() || !CanBeLiked(pack->SharedInfo)) return;
  constexpr float DELAY = 2;  // s
  // Set before the delay, so that pieces placed during these two seconds plan no second question.
  // It is cleared when the answer has been dealt with in ShowReview.
  _isShowingDialog = true;
  // The pack is captured as a shared pointer of its own, because FindUsed may replace the entry
  // that `pack` refers to while the question waits.
  _review = Utils::DeferredCall(DELAY, [this, pack] {
    LoadCurrentScreenshot(*pack, [this, pack](Engine::TexturePtr picture) { ShowReview(pack, std::move(picture)); });
  });
}

// Reads the picture of a pack on this device on a worker, in the shape in which the question shows it. Null: none.
void FurnitureBundleManager::LoadCurrentScreenshot(const FurnitureBundle& pack,
                                                   std::function<void(Engine::TexturePtr)> onLoaded) {
  // Runs on the worker, so it takes just a copy of the path and touches neither the manager nor
  // the pack.
  const auto read = [path = GetPreviewPath(pack)]() -> std::optional<Engine::Bitmap> {
    const auto file = Engine::Files::Read(path);
    const auto picture = file ? DecodeFurniturePicture(*file) : std::nullopt;
    if (!picture) return {};
    // Widens the picture to 8:5 and centres it at full height: one of 400 by 400 becomes 640 by
    // 400, with the picture starting at x = 120.
    Engine::Bitmap wide(picture->Height() * 8 / 5, picture->Height());
    wide.Paste(*picture, (wide.Width() - picture->Width()) / 2, 0);
    return wide;
  };
  const auto show = [onLoaded = std::move(onLoaded)](const std::optional<Engine::Bitmap>& picture) {
    onLoaded(picture ? Engine::Texture::Create(*picture) : nullptr);
  };
  // The job is kept so that the destructor can cancel it; `show` ends up calling into the manager.
  _screenshot = Core::ThreadProcessor::Instance().Compute(Core::WorkClass::Near, read, show);
}

void FurnitureBundleManager::ShowReview(const FurnitureBundlePtr& pack, Engine::TexturePtr picture) {
  const ILocalizationController& texts = *_container.LocalizationController();
  DialogWithImagePanelOptions options;
  options.MessageText = texts.GetDescription(UIElement::DoYouLikeThisFurnitureBunldeMessage);
  options.OkButtonText = texts.GetDescription(UIElement::Yes);
  options.CancelButtonText = texts.GetDescription(UIElement::No);
  options.ImageLabel = pack->Name;
  options.ImageTexture = std::move(picture);
  // The dialog can outlast the manager, so `this` may be used only after _life has been found
  // alive. The inner callback checks again, because the request ends later than the click.
  const auto answer = [this, life = std::weak_ptr(_life), pack](bool liked) {
    if (!life.lock()) return;
    ReviewBundle(pack, liked, [this, life] {
      if (!life.lock()) return;  // the world was left meanwhile
      _isShowingDialog = false;
      _container.UIManager()->CloseIfActive(PanelType::DialogWithImagePanel);
    });
  };
  options.OkButtonAction = [answer] { answer(true); };
  options.CancelButtonAction = [answer] { answer(false); };
  _container.UIManager()->Show(PanelType::DialogWithImagePanel, std::move(options));
}

void FurnitureBundleManager::ReviewBundle(const FurnitureBundlePtr& pack, bool liked,
                                          std::function<void()> nextAction) {
  // Starts empty and is handed to MarkAsReviewed to be filled. It is shared because `end` is
  // copied into both callbacks before that happens, and each copy must see the same note.
  const auto note = std::make_shared<std::function<void()>>();
  const auto end = [note, nextAction = std::move(nextAction)] {
    // A note that throws, even one left empty, is only logged. nextAction must still run, since it
    // closes the dialog and allows the next question.
    Guarded(*note);
    nextAction();
  };
  const RestRequest request = Furniture::FurnitureHelper::MarkAsReviewed(
      liked, pack->Token(), [end](const FurnitureBundlePtr&) { end(); }, end, *note);
  // Without a request there is nothing to wait for, and no spinner is shown.
  if (request) _container.UIManager()->ShowSpinner(request);
}

}  // namespace Qel::Quarvo
