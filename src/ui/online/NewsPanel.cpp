/*
 * Shows the last news and keeps them on disk: the texts in one file, the picture in another and
 * the id in the preferences. Opening shows kept news at once and then asks the service, giving the
 * kept id. OpenInternal compares ids to choose between the received news and the kept ones, then
 * fills in the texts and starts the picture. Pictures arrive later, so each callback carries a
 * number that tells whether it is still wanted.
 */
#include "ui/online/NewsPanel.h"

#include <algorithm>

#include "core/DebugQel.h"
#include "engine/assets/Bitmap.h"
#include "engine/gfx/Sprite.h"
#include "engine/gfx/Texture.h"
#include "engine/net/Http.h"
#include "engine/platform/Files.h"
#include "engine/ui/Image.h"
#include "engine/ui/RectNode.h"
#include "helpers/paths/PathHelper.h"
#include "services/downloads/OnlinePictures.h"
#include "services/rest/RecordForms.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/settings/PrefsManager.h"
#include "ui/framework/UIManager.h"
#include "ui/online/Links.h"
#include "ui/online/Requests.h"
#include "ui/online/ShapedPicture.h"

namespace Qel::Quarvo {

namespace {

std::filesystem::path NewsFile() { return PathHelper::GetNewsSavePath() / "news.dat"; }
std::filesystem::path PictureFile() { return PathHelper::GetNewsSavePath() / "image.dat"; }

// Reads the kept news. Nothing: the file is there, but has nothing in it.
std::optional<NewsViewModel> LoadNews() {
  const auto text = Engine::Files::ReadText(NewsFile());
  // Only this case gives nothing. A missing file or text that can't be parsed ends in an empty
  // record, and OpenInternal shows a different message for each.
  if (text && (text->empty() || *text == "null")) return {};
  try {
    if (text) return Json::Parse<NewsViewModel>(*text);
  } catch (const std::exception& fault) {
    Core::DebugQel::LogError("Can not load news data. Ex=>" + std::string(fault.what()));
  }
  return NewsViewModel();
}

bool SaveNews(const NewsViewModel& news) {
  return Engine::Files::CreateFolder(PathHelper::GetNewsSavePath()) &&
         Engine::Files::WriteText(NewsFile(), Json::Print(news));
}

}  // namespace

void NewsPanel::OnCreate() {
  OnClick("Link", [this] { OpenUrl(_newsUri); });
}

void NewsPanel::Open(PanelParams options) {
  Panel::Open(std::move(options));
  const bool hasNews = PrefsManager::I().NewsId.Get() > 0;
  if (hasNews)
    OpenInternal({});
  else
    ShowTexts("", "", "");  // nothing to read until there is an answer
  _request = _container.RestApiClient()->RequestNews(
      PrefsManager::I().NewsId.Get(),
      [this, self = Root()](int64_t, const NewsViewModel& news) {
        if (self && IsOpen()) OpenInternal(news);
      },
      [this, self = Root(), hasNews](int64_t status, const ErrorViewModel& error) {
        // Kept news are already on screen, so a failure is then passed over in silence.
        if (hasNews || !self || !IsOpen()) return;
        OpenInternal({});
        TellNotConnected(self)(status, error);
      });
  UIManager::Instance().SpinnerPanel.Open({_request, Spinner::VisibilityMode::WithUnblockedHeader});
}

void NewsPanel::Close(bool bySystemButton) {
  // Has to be asked before Panel::Close, so that a panel that is not open leaves the shared
  // spinner alone.
  if (IsOpen()) UIManager::Instance().SpinnerPanel.Close();
  Panel::Close(bySystemButton);
  if (_request) _request->Cancel();
  _request = nullptr;
  StopPicture();
}

// Shows news. New ones replace the kept ones, whose picture is deleted.
void NewsPanel::OpenInternal(const NewsViewModel& received) {
  // With id 7 kept, news 8 are saved, while news 7 make it read the file. If saving fails, the id
  // stays 7, so 8 still counts as new next time.
  const bool isNew = received.Id > PrefsManager::I().NewsId.Get(), isKept = !isNew || SaveNews(received);
  // Has to come before the picture file is deleted, since a running download is given that same
  // file.
  StopPicture();
  if (isNew && isKept) {
    Engine::Files::DeleteTree(PictureFile());
    // Set only after the text is written, so that the id does not run ahead of the file.
    PrefsManager::I().NewsId.Set(received.Id);
  }
  // New news are shown from the answer itself, even when they could not be saved.
  const std::optional<NewsViewModel> kept = isNew ? received : LoadNews();
  if (!kept) Core::DebugQel::LogError("News panel => viewModel == null");
  const NewsViewModel news = kept.value_or(NewsViewModel());
  const auto language = _container.LocalizationController()->SystemLanguage();
  auto text = [language](const LocalizedStrings& texts, const char* otherwise) {
    const std::string_view found = TextFor(texts, language);
    return std::string(found.empty() ? otherwise : found);
  };
  ShowTexts(text(news.Subject, "WE APOLOGISE"),
            text(news.Content, kept ? "Currently, we have no news" : "SOMETHING WENT WRONG"), text(news.NewsUri, ""));
  if (isKept)
    LoadPicture(news.ImageUri);
  else
    SetPicture(nullptr);  // the kept picture belongs to older news
}

void NewsPanel::ShowTexts(const std::string& subject, const std::string& story, const std::string& uri) {
  SetPlainText("Subject", subject);
  SetPlainText("Story", story);
  _newsUri = uri;
  SetShown("Link", Engine::Http::IsWebAddress(uri));
  // Closes the place of the picture until LoadPicture or SetPicture opens it again.
  ShowPicturePlace(false, false);
}

void NewsPanel::ShowPicturePlace(bool hasPicture, bool isLoading) {
  SetShown("PictureContainer", hasPicture || isLoading);
  SetShown("Picture", hasPicture);
  SetShown("Spinner", isLoading);
}

void NewsPanel::StopPicture() {
  // Makes callbacks already under way fail their comparison. Reading from the file leaves no call
  // to abort, so only this number stops it.
  ++_pictureId;
  if (const auto running = std::exchange(_imageLoader, nullptr)) running->Abort();
}

void NewsPanel::LoadPicture(const std::string& address) {
  auto show = [this, self = Root(), id = _pictureId](const std::shared_ptr<const Engine::Bitmap>& picture) {
    if (self && IsOpen() && id == _pictureId) SetPicture(picture);
  };
  // A file found here is taken for the picture of the kept news, because OpenInternal deletes it
  // whenever newer ones are saved.
  if (Engine::Files::Exists(PictureFile())) return OnlinePictures::Read(PictureFile(), show);
  if (!Engine::Http::IsWebAddress(address)) return SetPicture(nullptr);
  ShowPicturePlace(false, true);
  _imageLoader = OnlinePictures::Download(address, PictureFile(), show);
}

void NewsPanel::SetPicture(const std::shared_ptr<const Engine::Bitmap>& picture) {
  ShowPicturePlace(picture != nullptr, false);
  if (!picture) return;
  constexpr Engine::Vec2 ROOM{1200, 400};  // units
  const Engine::Vec2 size(float(picture->Width()), float(picture->Height()));
  Engine::Ref<Engine::Image> image;
  Bind("Picture", image);
  // The smaller ratio keeps the proportions and fits both sides: 800 x 800 is scaled by 0.5 to 400
  // x 400, and 600 x 100 is enlarged by 2 to 1200 x 200.
  image->Node().SetSize(size * std::min(ROOM.x / size.x, ROOM.y / size.y));
  image->SetPicture(Engine::Sprite::FromTexture(Engine::Texture::Create(*picture)));
  ShapePicture(*image);
}

}  // namespace Qel::Quarvo
