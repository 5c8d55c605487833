/*
 * Finds the picture of an item and hands it over as a texture. Load answers at once from textures
 * in memory; otherwise it queues a job whose routine tries the item's own files, an older file,
 * the downloaded file and at last the service, stopping at the first picture. One Search object
 * carries the request and its result through these nested routines, while reading and decoding of
 * files run on workers. Downloaded files are kept under the digest of their content, and where
 * that differs from the catalogue's, later requests are redirected to it.
 */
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

// What the catalogue knows the service's picture by: its digest or, without one, its address.
const std::string& KnownBy(const IconRequest& request) { return request.Digest.empty() ? request.Url : request.Digest; }

// Turns a worker's callback into something a routine can await. The callback holds its own copy of
// the source, because this function returns before the work is done.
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
  // Pictures are shrunk but not enlarged, and neither side falls below 1: 200 by 100 with 64
  // wanted gives 64 by 32, while 300 by 2 would give a height of 0 and gets 1.
  const int width = std::clamp(wanted, 1, picture->Width());
  return picture->Resize(width, std::max(picture->Height() * width / picture->Width(), 1));
}

// Reads a downloaded picture. A file that is no picture is deleted.
Engine::Bitmap ReadCached(const std::filesystem::path& file, int width) {
  const auto bytes = Engine::Files::Exists(file) ? Engine::Files::Read(file) : std::nullopt;
  if (!bytes) return {};
  Engine::Bitmap picture = DecodePicture(*bytes, width);
  // Deleting the file lets a later request fetch it anew instead of failing on it again. A file
  // that could not be read has already returned above and stays.
  if (picture.IsEmpty()) Engine::Files::DeleteTree(file);
  return picture;
}

Engine::Async<Engine::Bitmap> ReadCachedOnWorker(const std::filesystem::path& file, int width) {
  return DecodeOnWorker([file, width] { return ReadCached(file, width); });
}

// Keeps the file of a downloaded picture under its own digest, whatever the catalogue says, and returns the digest.
std::string ProcessIconBytes(const Engine::HttpResult& answer) {
  const std::string digest = KitloCore::Encryption::GetDigestAsString(answer.Text());
  const auto file = PathHelper::CachedIconPath(digest);
  // A failure to store costs only the copy on disk: the digest is returned all the same and the
  // decoded picture is still used.
  if (Engine::Files::CreateFolder(file.parent_path())) Engine::Files::Write(file, answer.Body);
  return digest;
}

}  // namespace

// What one request knows and has found so far, shared by its routines, its worker tasks and the
// handler for cancelling.
struct IconLoader::Search {
  IconRequest Wanted;
  Loaded OnLoaded;
  // Weak, because the job owns the routine and the routine owns this object; a strong pointer
  // would close a circle and keep them all alive.
  std::weak_ptr<Core::IThreadTask> Job;
  std::shared_ptr<Engine::HttpCall> Call;
  Engine::Bitmap Picture;  // as soon as it is found
  std::string Digest;      // its key in memory

  // The width is part of the key, so the same picture at 64 and at 128 pixels makes two entries.
  std::string Key(const std::string& name) const { return name + "/" + std::to_string(Wanted.Width); }
  bool IsWanted() const {
    const auto job = Job.lock();
    return job && !job->IsCanceled();
  }
};

Core::JobRef IconLoader::Load(IconRequest request, Loaded onLoaded) {
  request.Digest = Engine::ToLower(request.Digest);
  // An earlier download may have shown that the content has another digest than the catalogue
  // says; from then on that one is looked for in memory and on disk.
  if (const auto renewed = _renewed.find(KnownBy(request)); renewed != _renewed.end()) request.Digest = renewed->second;
  const auto search = std::make_shared<Search>();
  search->Wanted = std::move(request);
  // An item on this device has a picture of its own, unless its files lack one.
  const std::string& name = search->Wanted.LocalKey.empty() ? search->Wanted.Digest : search->Wanted.LocalKey;
  // On a hit the callback runs inside this call and the returned job is empty, so callers must be
  // ready for both.
  if (const auto known = name.empty() ? nullptr : _textureCache.GetTexture(search->Key(name))) {
    onLoaded(known);
    return {};
  }
  search->OnLoaded = std::move(onLoaded);
  const auto job = std::make_shared<DownloadIconTask>(search->Wanted.Priority, DownloadIconRoutine(search));
  search->Job = job;
  // The call is null until a download begins, and a job can be cancelled before that.
  job->OnCancel = [search] {
    if (search->Call) search->Call->Abort();
  };
  return Core::ThreadProcessor::Instance().AddTask(std::shared_ptr<Core::EnumeratorTask>(job));
}

Engine::Routine IconLoader::DownloadIconRoutine(SearchPtr search) {
  const IconRequest& wanted = search->Wanted;
  // A picture from the item's own files is remembered under its local key; DownloadIcon replaces
  // this when it turns to the service's picture. If it stays empty, the texture is not kept in
  // memory.
  search->Digest = wanted.LocalKey;
  if (wanted.ReadLocal) {
    // ReadLocal runs on a worker, so it must not rely on the thread that called Load.
    const Engine::Async<Engine::Bitmap> read = DecodeOnWorker([search] {
      const auto bytes = search->Wanted.ReadLocal();
      return bytes ? DecodePicture(*bytes, search->Wanted.Width) : Engine::Bitmap();
    });
    search->Picture = co_await read;
  }
  // ReadCached also deletes this older file if it turns out to be no picture.
  if (search->Picture.IsEmpty() && !wanted.OldFile.empty()) {
    const Engine::Async<Engine::Bitmap> read = ReadCachedOnWorker(wanted.OldFile, wanted.Width);
    search->Picture = co_await read;
  }
  if (search->Picture.IsEmpty()) {
    const Engine::Routine downloaded = DownloadIcon(search);
    co_await downloaded;
  }
  // After a cancel the callback is not called; otherwise it hears of the end even when nothing was
  // found.
  if (search->IsWanted()) OnIconDownloadCompleted(*search);
}

// Finds the picture that the service has: among the downloaded files, or there.
Engine::Routine IconLoader::DownloadIcon(SearchPtr search) {
  const IconRequest& wanted = search->Wanted;
  if (PathHelper::ValidateDigest(wanted.Digest)) {
    search->Digest = wanted.Digest;
    const auto read = ReadCachedOnWorker(PathHelper::CachedIconPath(wanted.Digest), wanted.Width);
    search->Picture = co_await read;
  }
  // The network comes last, and only for an address that Http accepts and a digest whose waiting
  // time is over.
  if (search->Picture.IsEmpty() && Engine::Http::IsTrustworthy(wanted.Url) && CheckIconDownloadPenalty(wanted.Digest)) {
    const Engine::Routine fetched = DownloadIconCoroutine(search);
    co_await fetched;
  }
}

Engine::Routine IconLoader::DownloadIconCoroutine(SearchPtr search) {
  // The names are tried in order, one request at a time, until one gives a picture or the job is
  // cancelled.
  for (size_t i = 0; i < search->Wanted.Names.size() && search->Picture.IsEmpty() && search->IsWanted(); ++i) {
    const Engine::Routine tried = TryDownloadIcon(search, search->Wanted.Names[i]);
    co_await tried;
  }
}

Engine::Routine IconLoader::TryDownloadIcon(SearchPtr search, std::string name) {
  const IconRequest& wanted = search->Wanted;
  struct Fetched {
    Engine::Bitmap Picture;
    std::string Digest;
  };
  // Prepare writes here and not into the Search. Its shared pointer keeps the result alive even if
  // this routine is gone, and the routine reads it only once the call is done.
  const auto fetched = std::make_shared<Fetched>();
  Engine::HttpRequest request{.Url = PathHelper::CombineUri(wanted.Url, name)};
  request.TimeoutSeconds = TIMEOUT;
  request.LargestSize = LARGEST;
  request.Prepare = [fetched, width = wanted.Width](const Engine::HttpResult& answer) {
    if (answer.IsOk()) fetched->Picture = DecodePicture(answer.Body, width);
    // Only an answer that could be decoded reaches the disk, so an error page sent with a good
    // status is not stored as a picture.
    if (!fetched->Picture.IsEmpty()) fetched->Digest = ProcessIconBytes(answer);
  };
  search->Call = Engine::Http::Send(std::move(request));
  while (!search->Call->IsDone()) co_await Engine::NextFrame();
  if (!search->Call->Result().IsOk() || fetched->Picture.IsEmpty()) co_return;
  search->Picture = std::move(fetched->Picture);
  search->Digest = fetched->Digest;
  if (search->Digest == wanted.Digest) co_return;
  // If the catalogue says "aa" and the content gives "bb", the next Load for "aa" asks for "bb"
  // and can find it without a download. Without a digest the address serves as the key.
  _renewed[KnownBy(wanted)] = search->Digest;
  if (wanted.OnNewDigest) wanted.OnNewDigest(search->Digest);
}

void IconLoader::OnIconDownloadCompleted(const Search& search) {
  if (search.Picture.IsEmpty()) return search.OnLoaded(nullptr);
  const auto texture = Engine::Texture::Create(search.Picture, {.Magnify = Engine::Filter::Linear});
  // Stored under the digest found last, which may differ from the one requested.
  if (!search.Digest.empty()) _textureCache.UpdateOrAdd(search.Key(search.Digest), texture);
  search.OnLoaded(texture);
}

void IconLoader::SetIconDownloadPenalty(const std::string& digest) {
  // A waiting time that is still running is not extended, and pictures without a digest get none,
  // since they would all share one entry.
  if (digest.empty() || !CheckIconDownloadPenalty(digest)) return;
  const int seconds = Core::RandomManager::Next(PENALTY_MIN, PENALTY_MAX);
  _iconDownloadPenalty[digest] = Engine::Time::UtcTicks() + seconds * Engine::Time::TICKS_PER_SECOND;
}

// True means that a download may start. The check also removes an entry whose time is over, so it
// changes the map.
bool IconLoader::CheckIconDownloadPenalty(const std::string& digest) {
  const auto penalty = _iconDownloadPenalty.find(digest);
  if (penalty == _iconDownloadPenalty.end()) return true;
  if (penalty->second > Engine::Time::UtcTicks()) return false;
  _iconDownloadPenalty.erase(penalty);
  return true;
}

}  // namespace Qel::Quarvo
