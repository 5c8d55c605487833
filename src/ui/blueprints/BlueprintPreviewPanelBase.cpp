/*
 * Shows one plan as a model or, until its blocks are there, as a picture, and carries it through
 * buying and downloading to the screen that places it. Open starts on the blocks and, if they are
 * not at hand, on the picture; SetBorders decides which of the two is seen. A press goes through
 * DownloadData, Buy and Download as far as the plan needs, and ends in LoadData. Answers can come
 * after the screen has closed or moved on, so several compare the plan's id with _blueprint, which
 * Close sets to null.
 */
#include "ui/blueprints/BlueprintPreviewPanelBase.h"

#include <algorithm>

#include "blueprints/camera/BlueprintPanelOptions.h"
#include "blueprints/files/BlueprintHelper.h"
#include "blueprints/files/BlueprintSerializationExtentions.h"
#include "blueprints/files/GamePlans.h"
#include "core/DebugQel.h"
#include "core/jobs/ThreadProcessor.h"
#include "engine/frame/Time.h"
#include "engine/input/Input.h"
#include "engine/platform/Files.h"
#include "engine/ui/Button.h"
#include "engine/ui/RectNode.h"
#include "helpers/game/LocalPlayer.h"
#include "helpers/paths/PathHelper.h"
#include "player/stats/IPlayerStats.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/CoinsController.h"
#include "shell/ports/IAnalyticsReporter.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/ports/ILoadingScreen.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/PregeneratedBlueprintsController.h"
#include "ui/blueprints/BlueprintPictures.h"
#include "ui/framework/UIManager.h"
#include "ui/online/Requests.h"
#include "ui/widgets/CardPictures.h"
#include "ui/widgets/FailedDownload.h"

namespace Qel::Quarvo {

namespace {

// A folder without a file is one that is being written.
bool HasFile(const std::string& id, bool cached) {
  return Engine::Files::Exists(PathHelper::BlueprintPath(id, cached) /
                               (id + std::string(PathHelper::BlueprintExtension)));
}

// The copy of a plan that was downloaded for browsing; null: there is none.
BlueprintPtr CachedCopy(const std::string& id) {
  return HasFile(id, true) ? BlueprintHelper::GetCachedBlueprintById(id) : nullptr;
}

// Reads a plan with its blocks from its file on this device. Null: its blocks are not here.
BlueprintPtr WithBlocks(const BlueprintPtr& plan) {
  const std::string& id = plan->Uid();
  // Blocks in memory come first, then one's own file. A catalogue plan prefers the downloaded file
  // to the copy kept for browsing.
  if (!plan->Items.empty()) return plan;
  if (plan->IsUser()) return BlueprintHelper::GetLocalBlueprintById(id);
  return HasFile(id, false) ? BlueprintHelper::LoadBlueprint(PathHelper::BlueprintPath(id), false, false)
                            : CachedCopy(id);
}

template <class F>
BlueprintPtr Changed(const BlueprintPtr& plan, F change) {
  // Plans are shared by pointer, so a change goes into a copy that other holders do not see.
  auto copy = std::make_shared<Blueprint>(*plan);
  change(*copy);
  return copy;
}

Analytics::Blueprint Named(const Blueprint& plan) { return {plan.SharedInfo.Category, plan.Uid()}; }

void CountPurchase(IServiceLocator& container, const Blueprint& plan, int32_t coins) {
  IAnalyticsReporter* reporter = container.AnalyticsReporter();
  if (!reporter) return;
  reporter->SendCoinsSpentBlueprint(coins, plan.Uid(), Analytics::BlueprintPurchaseType::Unlock);
  reporter->SendBlueprintUnlocked(Named(plan), Analytics::BlueprintUnlockType::Purchase, plan.GetSolidBlocksCount());
}

}  // namespace

void BlueprintPreviewPanelBase::OnCreate() {
  AddInnerPanels({PanelType::CoinsPanel});
  Bind("Picture", _screenshotImage);
  Bind("Preview", _previewImage);
  // The stage is made for this screen, and OnDestroy has to destroy it.
  _blueprintPreviewController = BlueprintPreviewController::Make();
  OnClick("GoButton", [this] { OnBuyButtonClicked(); });
  OnClick("Beside", [] { UIManager::Instance().RaiseBackClicked(); });
  Bind("Model", _model);
  WhileThere(_model->Down.Subscribe([this](int, Engine::Vec2) { _blueprintPreviewController->OnPointerDown(); }));
  WhileThere(_model->Dragged.Subscribe(
      [this](int, Engine::Vec2, Engine::Vec2 delta) { _blueprintPreviewController->OnDrag(true, delta); }));
  WhileThere(
      _model->DragEnded.Subscribe([this](int, Engine::Vec2) { _blueprintPreviewController->OnDrag(false, {}); }));
}

void BlueprintPreviewPanelBase::OnDestroy() {
  if (_blueprintPreviewController) Engine::Destroy(Engine::ObjectRef(&_blueprintPreviewController->Object()));
}

void BlueprintPreviewPanelBase::Open(PanelParams options) {
  const auto given = As<ValueOptions<BlueprintPtr>>(options);
  if (!given || !given->Value) throw SubjectGone("There is no plan to show");
  Panel::Open(std::move(options));
  _blueprint = given->Value;
  SetPlainText("Title", PathHelper::GetPureName(_blueprint->Name()));
  UpdateView(*_blueprint);
  SetBorders(true);
  // There is no picture yet. This hides the image that SetBorders may just have shown, so it has
  // to come second.
  ChangeScreenshot(nullptr);
  // Blocks in memory set up the model within this call, which turns _cameraPreview on and spares
  // the picture below.
  LoadBlocks();
  if (_blueprint->IsUser()) {
    if (_blueprint->Items.empty()) return;  // its blocks are still being read
  } else {
    DownloadMissingCached();
  }
  if (_cameraPreview) return;
  _downloadIconTask =
      BlueprintPictures::Load(_container, _blueprint, PictureWidth(Root()),
                              [this, self = Root(), plan = _blueprint](const Engine::TexturePtr& picture) {
                                // The screen may be gone, closed or on another plan by now; self
                                // is tested before the members are touched.
                                if (self && _blueprint && _blueprint->Uid() == plan->Uid()) OnIconLoaded(picture);
                              });
}

void BlueprintPreviewPanelBase::Close(bool bySystemButton) {
  if (!IsOpen()) return;
  Panel::Close(bySystemButton);
  // Late answers test this and stop at null.
  _blueprint = nullptr;
  _blueprintPreviewController->Reset();
  _previewImage->SetTexture(nullptr);
  _downloadIconTask.Cancel();
}

// --- The model and the picture

void BlueprintPreviewPanelBase::LoadBlocks() {
  if (!_blueprint->Items.empty()) return SetupMeshPreview();
  Core::ThreadProcessor::Instance().Compute(
      Core::WorkClass::Near, [plan = _blueprint] { return WithBlocks(plan); },
      [this, self = Root(), shown = _blueprint](BlueprintPtr whole) {
        // Without blocks the picture stays; DownloadMissingCached calls LoadBlocks again when it
        // has fetched them.
        if (!self || !_blueprint || _blueprint->Uid() != shown->Uid() || !whole) return;
        // One's own plan is taken whole from the file. A catalogue plan takes only the blocks and
        // what belongs to them. The copy is made from the present _blueprint and not from shown,
        // so an IsBought that was set in the meantime survives.
        _blueprint = shown->IsUser() ? whole : Changed(_blueprint, [&](Blueprint& plan) {
          plan.Size = whole->Size;
          plan.Items = whole->Items;
          plan.AdditionalData = whole->AdditionalData;
        });
        SetupMeshPreview();
      });
}

void BlueprintPreviewPanelBase::SetupMeshPreview() {
  const Engine::Vec2 size = Engine::RectNode::Of(_model->Object()).Size();
  // A model area of 600 by 400 gives a ratio of 1.5. A height below 1 counts as 1, which avoids
  // dividing by zero.
  _previewImage->SetTexture(_blueprintPreviewController->Show(*_blueprint, size.x / std::max(size.y, 1.0f)));
  SetBorders(false);
  StartRoutine(WatchKeys());
}

void BlueprintPreviewPanelBase::SetBorders(bool showPicture) {
  // showPicture is only a wish: an active model stays in view, so a late picture cannot cover it.
  _cameraPreview = !showPicture || _blueprintPreviewController->IsActive();
  _previewImage->Object().SetActive(_cameraPreview);
  _screenshotImage->Object().SetActive(!_cameraPreview);
}

void BlueprintPreviewPanelBase::OnIconLoaded(const Engine::TexturePtr& picture) {
  SetBorders(true);
  ChangeScreenshot(picture);
}

void BlueprintPreviewPanelBase::ChangeScreenshot(const Engine::TexturePtr& picture) {
  _screenshotImage->SetTexture(picture);
  // This only hides. Showing is left to SetBorders, so a picture that arrives while the model is
  // seen stays hidden.
  if (!picture) _screenshotImage->Object().SetActive(false);
}

Engine::Routine BlueprintPreviewPanelBase::WatchKeys() {
  constexpr float SPEED = 120;  // degrees a second
  const Engine::ActionId turn = Engine::Input::Action("TurnModel"), tilt = Engine::Input::Action("TiltModel");
  for (;;) {
    co_await Engine::NextFrame();
    // Keys belong to the active screen; the routine waits and takes them up again later.
    if (UIManager::Instance().ActivePanel() != this) continue;
    const Engine::Vec2 by(-Engine::Input::Value(turn), -Engine::Input::Value(tilt));
    if (by == Engine::Vec2(0)) continue;
    _blueprintPreviewController->OnPointerDown();  // it no longer turns by itself
    // The step grows with the frame time, so the speed does not depend on the frame rate: an input
    // of 1 for 0.02 s turns 120 * 0.02 = 2.4 degrees.
    _blueprintPreviewController->Turn(by * (SPEED * Engine::Time::Delta()));
  }
}

void BlueprintPreviewPanelBase::ShowLock(bool on) const { SetShown("DownloadImage", on); }

// Shows what the button does, and the price whenever a press costs coins, also for a plan that was built before.
void BlueprintPreviewPanelBase::UpdateView(const Blueprint& plan) const {
  const bool costs = plan.NeedToBuy(_container);
  SetText("GoButton/Text", costs ? std::to_string(plan.Price()) : "@BlueprintsItemBuild");
  SetShown("GoButton/Coins", costs);
  ShowLock(costs);
}

// --- The button

void BlueprintPreviewPanelBase::OnBuyButtonClicked() {
  if (!_blueprint || UIManager::Instance().IsCovered()) return;
  _blueprint->IsUser() || _blueprint->SharedInfo.IsDownloaded ? LoadData(_blueprint) : DownloadData(_blueprint);
}

void BlueprintPreviewPanelBase::DownloadData(const BlueprintPtr& plan) {
  // A plan without a category is neither bought nor downloaded; LoadData makes do with what is on
  // the device.
  if (plan->SharedInfo.Category.empty()) return LoadData(plan);
  plan->NeedToBuy(_container) ? Buy(plan) : Download(plan);
}

// Buys a plan. When the player leaves before the answer, the plan is bought all the same, and the answer only sets the
// balance.
void BlueprintPreviewPanelBase::Buy(const BlueprintPtr& plan) {
  UIManager& screens = UIManager::Instance();
  CoinsController& purse = *_container.CoinsController();
  if (!purse.CanBuyBlueprint(plan->Uid(), plan->Price())) return screens.Show(PanelType::GoldShopPanel);
  // Asked when the answer comes, not now. self is tested first, since the screen may have been
  // destroyed by then.
  const auto isShown = [this, self = Root(), plan] { return self && _blueprint && _blueprint->Uid() == plan->Uid(); };
  // The answers hold the plan and the container themselves, so they can count the purchase or ask
  // for the balance without this screen.
  const RestRequest request = purse.BuyBlueprint(
      plan->Uid(), plan->Price(),
      [this, isShown, plan, &container = _container](int32_t coins) {
        UIManager::Instance().SpinnerPanel.Close();
        // Counted before the test below, because the coins are spent whether or not the screen is
        // still there.
        CountPurchase(container, *plan, coins);
        if (isShown()) DownloadBought();
      },
      [this, isShown, plan, &container = _container](int64_t status, const ErrorViewModel& error) {
        if (status != IRestApiClient::AbortedErrorCode) RequestBalance(container);
        if (!isShown()) return;
        UIManager& screens = UIManager::Instance();
        screens.SpinnerPanel.Close();
        if (status == IRestApiClient::HttpErrorCode) screens.ShowNotice(UIElement::NoInternetConnection);
        for (const ApiError& each : error.Errors) {
          if (each.ErrorCode == ErrorCode::NotEnoughCoins) screens.ShowNotice(UIElement::BuyProductNotEnoughCoins);
          // Already bought is as good as bought, so the download follows. The return ends the
          // loop, since DownloadBought replaces _blueprint and may lead on to another screen.
          if (each.ErrorCode == ErrorCode::AlreadyBought) return DownloadBought();
        }
      });
  // The answer may have come within BuyBlueprint. The spinner has then been closed already, and
  // one opened now would have nobody to close it.
  if (!request->IsDone()) screens.SpinnerPanel.Open({.Request = request, .Mode = Spinner::VisibilityMode::Fullscreen});
}

// Downloads a plan that has just been bought. It costs nothing any more, also when the download fails.
void BlueprintPreviewPanelBase::DownloadBought() {
  // Marked before the two calls below, because both look at what the plan costs.
  _blueprint = Changed(_blueprint, [](Blueprint& plan) { plan.IsBought = true; });
  UpdateView(*_blueprint);
  DownloadData(_blueprint);
}

// Downloads a plan, under the name of its cached copy if there is one. The download goes on when this screen has
// closed.
void BlueprintPreviewPanelBase::Download(const BlueprintPtr& plan) {
  PregeneratedBlueprintsController* catalogue = _container.Network()->PregeneratedBlueprints();
  if (!catalogue) return UIManager::Instance().ShowNotice(UIElement::NotConnectedMessage);
  ILoadingScreen& screen = *_container.LoadingScreen();
  // The handler is in place before the screen opens, under the same CancelStrategy that Open is
  // given.
  screen.SetCancelHandler(CancelStrategy::UnexpectedFreezingDownloadingBlueprint, [catalogue] {
    catalogue->StopDownloading();
    return true;
  });
  screen.Open({.ScreenType = LoadingScreenType::DownloadBlueprint,
               .Count = 1,
               .Text = _container.LocalizationController()->LoadingBuild(),
               .CancelStrategy = CancelStrategy::UnexpectedFreezingDownloadingBlueprint});
  const BlueprintPtr cached = CachedCopy(plan->Uid());
  const BlueprintPtr wanted = cached ? Changed(plan, [&](Blueprint& copy) { copy.SetName(cached->Name()); }) : plan;
  catalogue->Download(*wanted, false,
                      [this, self = Root(), wanted](DownloadResult result, const BlueprintPtr& downloaded) {
                        if (self) OnDownloadCompleted(result, downloaded ? downloaded : wanted);
                      });
}

void BlueprintPreviewPanelBase::OnDownloadCompleted(DownloadResult result, const BlueprintPtr& plan) {
  // Download opens the loading screen with a count of one, so each result, good or bad, advances
  // it once.
  _container.LoadingScreen()->Advance(LoadingScreenType::DownloadBlueprint);
  if (IAnalyticsReporter* reporter = _container.AnalyticsReporter())
    reporter->SendBlueprintDownload(Named(*plan), KitloCore::ToString(result), plan->GetSolidBlocksCount());
  if (result == DownloadResult::Succeeded) return LoadData(plan);
  if (result == DownloadResult::Aborted) return OnDownloadAborted(*plan);
  TellOfFailedDownload(_container, result);
}

// Downloads the blocks of a plan that is only looked at, without a loading screen.
void BlueprintPreviewPanelBase::DownloadMissingCached() {
  PregeneratedBlueprintsController* catalogue = _container.Network()->PregeneratedBlueprints();
  const std::string& id = _blueprint->Uid();
  // A folder that already holds something is left alone: the copy is there or is being written.
  if (!catalogue || !Engine::Files::List(PathHelper::BlueprintPath(id, true)).empty()) return;
  // True asks for the browsing copy, where Download passes false; LoadBlocks then finds it through
  // CachedCopy. The id is captured as a copy, since the reference belongs to a plan that may be
  // gone.
  catalogue->Download(*_blueprint, true, [this, self = Root(), id](DownloadResult, const BlueprintPtr& plan) {
    Core::DebugQel::Log("Downloaded cached bp with id " + id);
    if (!self || !plan || !_blueprint || _blueprint->Uid() != id || _cameraPreview) return;
    LoadBlocks();
  });
}

// A plan may arrive when this screen has closed, because somebody has attacked the player, or killed him.
void BlueprintPreviewPanelBase::LoadData(BlueprintPtr plan) {
  // Close sets _blueprint to null, so the plan comes in by value: a reference to that member would
  // be empty from here on.
  UIManager::Instance().CloseIfActive(Type());
  if (IClientPlayerController* player = LocalPlayer(_container); player && player->PlayerStats()->IsDead()) return;
  plan = WithBlocks(plan);
  if (!plan) return UIManager::Instance().ShowNotice(UIElement::NotConnectedMessage);
  // IsReviewed serves as the mark that the download was reported. It is serialized with the plan,
  // so that a plan read back with it is not counted again.
  if (!plan->IsUser() && !plan->SharedInfo.IsReviewed) {
    _container.RestApiClient()->BlueprintDownloaded(plan->Uid(), [](int64_t) {});
    plan = Changed(plan, [](Blueprint& counted) { counted.SharedInfo.IsReviewed = true; });
    BlueprintSerializationExtentions::Serialize(*plan, false);
  }
  UIManager::Instance().Show(PanelType::PlaceBlueprintPanel, PlaceBlueprintOptions(plan));
}

}  // namespace Qel::Quarvo
