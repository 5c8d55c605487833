#include "content/shared/IconLoader.h"

#include "core/RandomManager.h"
#include "core/jobs/ThreadProcessor.h"
#include "engine/assets/Bitmap.h"
#include "engine/base/Words.h"
#include "engine/frame/Async.h"
#include "engine/frame/Time.h"
#include "engine/net/Http.h"
#include "engine/platform/Files.h"
#include "helpers/paths/PathHelper.h"
#include "kitlo/EncryptionLib.h"
#include "services/downloads/DownloadIconTask.h"

namespace Qel::Quarvo {

namespace {

constexpr float TIMEOUT = 30;                      // s
constexpr int64_t LARGEST = 16 << 20;              // bytes
constexpr int PENALTY_MIN = 30, PENALTY_MAX = 60;  // s

Engine::Async<Engine::Bitmap> DecodeOnWorker(std::function<Engine::Bitmap()> decode) {
  Engine::AsyncSource<Engine::Bitmap> end;
  Core::ThreadProcessor::Instance().Compute(Core::WorkClass::Near, std::move(decode),
                                            [end](Engine::Bitmap picture) mutable { end.Finish(std::move(picture)); });
  return end.Get();
}

// Reads a picture, no wider than wanted. Empty: the file is no picture.
Engine::Bitmap DecodePicture(std::span<const std::byte> file, int wanted) {
  const auto picture = Engine::Bitmap::Decode(file);
  if (!picture) return {};
  const int width = std::clamp(wanted, 1, picture->Width());
  return picture->Resize(width, std::max(picture->Height() * width / picture->Width(), 1));
}

// Reads a downloaded picture. A file that is no picture is deleted.
Engine::Bitmap ReadCached(const std::filesystem::path& file, int width) {
  const auto bytes = Engine::Files::Exists(file) ? Engine::Files::Read(file) : std::nullopt;
  if (!bytes) return {};
  Engine::Bitmap picture = DecodePicture(*bytes, width);
  if (picture.IsEmpty()) Engine::Files::DeleteTree(file);
  return picture;
}

}  // namespace

struct IconLoader::Search {
  IconRequest Wanted;
  Loaded OnLoaded;
  std::weak_ptr<Core::IThreadTask> Job;
  std::shared_ptr<Engine::HttpCall> Call;

  std::string Key(const std::string& name) const { return name + "/" + std::to_string(Wanted.Width); }
  bool IsWanted() const {
    const auto job = Job.lock();
    return job && !job->IsCanceled();
  }
};

Core::JobRef IconLoader::Load(IconRequest request, Loaded onLoaded) {
  request.Digest = Engine::ToLower(request.Digest);
  if (const auto renewed = _renewed.find(request.Digest); renewed != _renewed.end()) request.Digest = renewed->second;
  const auto search = std::make_shared<Search>();
  search->Wanted = std::move(request);
  for (const std::string* name : {&search->Wanted.LocalKey, &search->Wanted.Digest})
    if (const auto known = name->empty() ? nullptr : _textures.GetTexture(search->Key(*name))) {
      onLoaded(known);
      return {};
    }
  search->OnLoaded = std::move(onLoaded);
  const auto job = std::make_shared<DownloadIconTask>(Core::Priority::MainThread, Find(search));
  search->Job = job;
  job->OnCancel = [search] {
    if (search->Call) search->Call->Abort();
  };
  return Core::ThreadProcessor::Instance().AddTask(std::shared_ptr<Core::EnumeratorTask>(job));
}

Engine::Routine IconLoader::Find(std::shared_ptr<Search> search) {
  const IconRequest& wanted = search->Wanted;
  Engine::Bitmap picture;
  std::string key = wanted.LocalKey;
  if (wanted.ReadLocal) {
    const Engine::Async<Engine::Bitmap> read = DecodeOnWorker([search] {
      const auto bytes = search->Wanted.ReadLocal();
      return bytes ? DecodePicture(*bytes, search->Wanted.Width) : Engine::Bitmap();
    });
    picture = co_await read;
  }
  if (picture.IsEmpty() && PathHelper::ValidateDigest(wanted.Digest)) {
    key = wanted.Digest;
    const Engine::Async<Engine::Bitmap> read = DecodeOnWorker(
        [file = PathHelper::CachedIconPath(key), width = wanted.Width] { return ReadCached(file, width); });
    picture = co_await read;
  }
  const bool mayFetch =
      picture.IsEmpty() && Engine::Http::IsTrustworthy(wanted.Url) && CheckIconDownloadPenalty(wanted.Digest);
  for (size_t i = 0; mayFetch && picture.IsEmpty() && i < wanted.Names.size() && search->IsWanted(); ++i) {
    struct Fetched {
      Engine::Bitmap Picture;
      std::string Digest;
    };
    const auto fetched = std::make_shared<Fetched>();
    Engine::HttpRequest request{.Url = PathHelper::CombineUri(wanted.Url, wanted.Names[i])};
    request.TimeoutSeconds = TIMEOUT;
    request.LargestSize = LARGEST;
    request.Prepare = [fetched, width = wanted.Width](const Engine::HttpResult& answer) {
      if (answer.IsOk()) fetched->Picture = DecodePicture(answer.Body, width);
      if (fetched->Picture.IsEmpty()) return;
      fetched->Digest = KitloCore::EncryptionLib::GetDigestAsString(answer.Text());
      const auto file = PathHelper::CachedIconPath(fetched->Digest);
      if (Engine::Files::CreateFolder(file.parent_path())) Engine::Files::Write(file, answer.Body);
    };
    search->Call = Engine::Http::Send(std::move(request));
    while (!search->Call->IsDone()) co_await Engine::NextFrame();
    if (!search->Call->Result().IsOk() || fetched->Picture.IsEmpty()) continue;
    picture = std::move(fetched->Picture);
    key = fetched->Digest;
    if (key == wanted.Digest) continue;
    if (!wanted.Digest.empty()) _renewed[wanted.Digest] = key;
    if (wanted.OnNewDigest) wanted.OnNewDigest(key);
  }
  if (!search->IsWanted()) co_return;
  if (picture.IsEmpty()) {
    search->OnLoaded(nullptr);
    co_return;
  }
  const auto texture = Engine::Texture::Create(picture, {.Magnify = Engine::Filter::Linear});
  if (!key.empty()) _textures.UpdateOrAdd(search->Key(key), texture);
  search->OnLoaded(texture);
}

void IconLoader::SetIconDownloadPenalty(const std::string& digest) {
  if (digest.empty() || !CheckIconDownloadPenalty(digest)) return;
  const int seconds = Core::RandomManager::Next(PENALTY_MIN, PENALTY_MAX);
  _iconDownloadPenalty[digest] = Engine::Time::UtcTicks() + seconds * Engine::Time::TICKS_PER_SECOND;
}

bool IconLoader::CheckIconDownloadPenalty(const std::string& digest) {
  const auto penalty = _iconDownloadPenalty.find(digest);
  if (penalty == _iconDownloadPenalty.end()) return true;
  if (penalty->second > Engine::Time::UtcTicks()) return false;
  _iconDownloadPenalty.erase(penalty);
  return true;
}

}  // namespace Qel::Quarvo
