#include "ui/online/NewsPanel.h"

#include "core/DebugQel.h"
#include "engine/assets/Bitmap.h"
#include "engine/gfx/Sprite.h"
#include "engine/gfx/Texture.h"
#include "engine/net/Http.h"
#include "engine/platform/Files.h"
#include "engine/ui/Image.h"
#include "engine/ui/Label.h"
#include "helpers/paths/PathHelper.h"
#include "services/downloads/OnlinePictures.h"
#include "services/rest/RecordForms.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/settings/PrefsManager.h"
#include "ui/framework/UIManager.h"
#include "ui/online/Links.h"
#include "ui/online/Requests.h"

namespace Qel::Quarvo {

namespace {

std::filesystem::path NewsFile() { return PathHelper::GetNewsSavePath() / "news.dat"; }
std::filesystem::path PictureFile() { return PathHelper::GetNewsSavePath() / "image.dat"; }

// Nothing: the file is there, but has nothing in it.
std::optional<NewsViewModel> LoadNews() {
  const auto text = Engine::Files::ReadText(NewsFile());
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
  SetShown("Picture", false);
  SetShown("Spinner", false);
  OpenInternal({});
  const bool hasNews = PrefsManager::I().NewsId.Get() > 0;
  _request = _container.RestApiClient()->RequestNews(
      PrefsManager::I().NewsId.Get(),
      [this, self = Root()](int64_t, const NewsViewModel& news) {
        if (self && IsOpen()) OpenInternal(news);
      },
      hasNews ? RestFailure() : TellNotConnected(Root()));
  UIManager::Instance().SpinnerPanel.Open({_request, Spinner::VisibilityMode::WithUnblockedHeader});
}

void NewsPanel::Close(bool bySystemButton) {
  if (IsOpen()) UIManager::Instance().SpinnerPanel.Close();
  Panel::Close(bySystemButton);
  if (_request) _request->Cancel();
  _request = nullptr;
  StopPicture();
}

// New ones replace the kept ones, and their picture goes with them.
void NewsPanel::OpenInternal(const NewsViewModel& received) {
  const bool isNew = received.Id > PrefsManager::I().NewsId.Get(), isKept = !isNew || SaveNews(received);
  StopPicture();
  if (isNew && isKept) {
    Engine::Files::DeleteTree(PictureFile());
    PrefsManager::I().NewsId.Set(received.Id);
  }
  const std::optional<NewsViewModel> kept = isNew ? received : LoadNews();
  if (!kept) Core::DebugQel::LogError("News panel => viewModel == null");
  const NewsViewModel news = kept.value_or(NewsViewModel());
  const auto language = _container.LocalizationController()->SystemLanguage();
  auto show = [&](const char* label, std::string_view text, const char* otherwise) {
    Engine::Ref<Engine::Label> target;
    Bind(label, target);
    target->SetPlainText(text.empty() ? otherwise : std::string(text));
  };
  show("Subject", TextFor(news.Subject, language), "WE APOLOGISE");
  show("Story", TextFor(news.Content, language), kept ? "Currently, we have no news" : "SOMETHING WENT WRONG");
  _newsUri = TextFor(news.NewsUri, language);
  SetShown("Link", Engine::Http::IsWebAddress(_newsUri));
  if (isKept)
    LoadPicture(news.ImageUri);
  else
    SetPicture(nullptr);  // the one that is kept belongs to older news
}

void NewsPanel::StopPicture() {
  ++_pictureId;
  if (const auto running = std::exchange(_imageLoader, nullptr)) running->Abort();
}

void NewsPanel::LoadPicture(const std::string& address) {
  auto show = [this, self = Root(), id = _pictureId](const std::shared_ptr<const Engine::Bitmap>& picture) {
    if (self && IsOpen() && id == _pictureId) SetPicture(picture);
  };
  if (Engine::Files::Exists(PictureFile())) return OnlinePictures::Read(PictureFile(), show);
  if (!Engine::Http::IsWebAddress(address)) return SetPicture(nullptr);
  SetShown("Spinner", true);
  _imageLoader = OnlinePictures::Download(address, PictureFile(), show);
}

void NewsPanel::SetPicture(const std::shared_ptr<const Engine::Bitmap>& picture) {
  SetShown("Spinner", false);
  SetShown("Picture", picture != nullptr);
  if (!picture) return;
  Engine::Ref<Engine::Image> image;
  Bind("Picture", image);
  image->SetPicture(Engine::Sprite::FromTexture(Engine::Texture::Create(*picture)));
}

}  // namespace Qel::Quarvo
