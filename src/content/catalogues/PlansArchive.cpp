#include "content/catalogues/PlansArchive.h"

#include <zip.h>

#include <algorithm>
#include <fstream>

#include "content/transfer/OnWorker.h"
#include "content/transfer/PutInPlace.h"
#include "core/DebugQel.h"
#include "engine/frame/Application.h"
#include "engine/net/Http.h"
#include "engine/platform/Files.h"
#include "helpers/paths/PathHelper.h"
#include "kitlo/EncryptionLib.h"
#include "services/upgrades/UpgradeController.h"
#include "shell/IServiceLocator.h"

namespace Qel::Quarvo {

namespace Files = Engine::Files;
using Path = std::filesystem::path;

namespace {

constexpr std::string_view PREFIX = "bpcachearchive";
constexpr const char* UNPACKED = "archive.txt";  // in the folder of the plans: the digest of what was unpacked there
constexpr float SILENCE = 15;                    // s
constexpr int64_t LARGEST = int64_t(1) << 30, SPARE_ROOM = 16 << 20;  // bytes

std::string DigestOf(const Path& file) {
  const auto bytes = Files::ReadText(file);
  return bytes ? KitloCore::Encryption::GetDigestAsString(*bytes) : "";
}

void DropOtherArchives(const Path& kept) {
  for (const std::string& name : Files::List(kept.parent_path(), std::string(PREFIX) + "*.zip"))
    if (name != kept.filename()) Files::DeleteTree(kept.parent_path() / name);
}

// Unpacks an archive of building plans beside the present plans, then puts the new folder in their place.
void Renew(const CacheInfo& info) {
  const Path target = PathHelper::BlueprintsSavePath(true), folder = PathHelper::NewWorkPath("plans");
  if (Files::ReadText(target / UNPACKED) == info.Digest()) return;
  UnpackPlans(info.CacheFilePath(), folder, info.Password());
  if (!Files::WriteText(folder / UNPACKED, info.Digest())) throw std::runtime_error("the disk is full");
  PutInPlace(folder, target);
  if (Files::Exists(folder)) Files::DeleteTree(folder);
}

}  // namespace

void UnpackPlans(const Path& archive, const Path& folder, const std::string& password) {
  int error = 0;
  const std::unique_ptr<zip_t, decltype(&zip_discard)> zip(zip_open(archive.c_str(), ZIP_RDONLY, &error), &zip_discard);
  if (!zip) throw std::runtime_error(archive.string() + " is no archive");
  if (!password.empty()) zip_set_default_password(zip.get(), password.c_str());
  int64_t room = Files::Size(archive) * 2 + SPARE_ROOM;
  std::vector<char> buffer(1 << 16);
  for (zip_int64_t i = 0; i < zip_get_num_entries(zip.get(), 0); ++i) {
    const char* name = zip_get_name(zip.get(), zip_uint64_t(i), 0);
    const Path inside = name ? name : "";
    if (!inside.has_filename()) continue;  // a folder
    const bool isSafe =
        std::ranges::all_of(inside, [](const Path& part) { return PathHelper::IsPlainName(part.string()); });
    if (!isSafe) continue;
    const std::unique_ptr<zip_file_t, decltype(&zip_fclose)> file(zip_fopen_index(zip.get(), zip_uint64_t(i), 0),
                                                                  &zip_fclose);
    if (!file || !Files::CreateFolder((folder / inside).parent_path()))
      throw std::runtime_error(inside.string() + " cannot be unpacked");
    std::ofstream out(folder / inside, std::ios::binary | std::ios::trunc);
    for (;;) {
      const zip_int64_t count = zip_fread(file.get(), buffer.data(), buffer.size());
      if (count == 0) break;
      if (count > 0) out.write(buffer.data(), count);
      if (count < 0 || !out) throw std::runtime_error(inside.string() + " cannot be unpacked");
      if ((room -= count) < 0) throw std::runtime_error("the archive takes far more room than it should");
    }
  }
  if (!Files::CreateFolder(folder)) throw std::runtime_error("no folder can be made");
}

PlansArchive::~PlansArchive() {
  Stop();
  if (_cacheInfoRequest) _cacheInfoRequest->Cancel();
}

void PlansArchive::Start() {
  Core::DebugQel::Log("Pregen data resolving is suspended.");
  Engine::Application::Current().Routines().Start(Resolve(), _life.Ref());
}

Engine::Routine PlansArchive::Resolve() {
  const auto answer = std::make_shared<std::optional<CacheInfoViewModel>>();
  const auto isOver = std::make_shared<bool>(false);
  _cacheInfoRequest = _container.RestApiClient()->RequestCacheInfo(
      [answer, isOver](int64_t, const CacheInfoViewModel& info) {
        *answer = info;
        *isOver = true;
      },
      [isOver](int64_t, const ErrorViewModel&) { *isOver = true; });
  while (!*isOver) co_await Engine::NextFrame();
  try {
    if (*answer) {
      const Engine::Routine taken = CacheInfoResponse(**answer);
      co_await taken;
    }
    if (Info.CacheFilePath().empty()) {
      const Engine::Routine replaced = CacheInfoResponseError();
      co_await replaced;
    }
    if (!Info.CacheFilePath().empty()) {  // else no archive was ever here
      const Engine::Routine applied = ApplyNewCacheInfo();
      co_await applied;
    }
  } catch (const std::exception& fault) {
    Core::DebugQel::LogWarning("BP cache archive unpacking failed: " + std::string(fault.what()));
  }
  Core::DebugQel::Log("Pregen data resolving is resumed.");
}

// Takes the archive that the service names, from this device if it is here.
Engine::Routine PlansArchive::CacheInfoResponse(CacheInfoViewModel said) {
  Info.SetDigest(said.Digest);
  Info.SetUrl(said.Url);
  Info.SetDisabledTabs(said.DisabledCategoryTabs);
  Info.SetEnabledTabs(said.EnabledCategoryTabs);
  if (!PathHelper::ValidateDigest(said.Digest)) co_return;
  const Path archive = PathHelper::ArchiveFilePath(PREFIX, said.Digest, false),
             packaged = PathHelper::ArchiveFilePath(PREFIX, said.Digest, true);
  if (!Files::Exists(archive) && Files::Exists(packaged)) Files::Copy(packaged, archive, false);
  if (Files::Exists(archive)) {
    Info.SetCacheFilePath(archive.string());
  } else {
    const Engine::Routine fetched = DownloadCache();
    co_await fetched;
  }
  Info.SetIsUpToDate(!Info.CacheFilePath().empty());
}

// Without the service's archive the last one serves, or the one that came with the game.
Engine::Routine PlansArchive::CacheInfoResponseError() {
  if (const auto last = PathHelper::DetectLocal(PREFIX)) {
    Info.SetDigest(last->Digest);
    Info.SetCacheFilePath(last->File.string());
  } else if (Files::Exists(PathHelper::ArchiveFilePath(PREFIX, "", true))) {
    const Engine::Routine copied = DownloadFromStreamingAssetsEnumerator();
    co_await copied;
  }
}

Engine::Routine PlansArchive::DownloadCache() {
  if (!Engine::Http::IsTrustworthy(Info.Url())) co_return;
  _abortDownloadCache.Reset();
  const Path file = PathHelper::NewWorkPath("archive");
  if (!Files::CreateFolder(file.parent_path())) co_return;
  Engine::HttpRequest request{.Url = Info.Url()};
  request.SilenceSeconds = SILENCE;
  request.ToFile = file;
  request.LargestSize = LARGEST;
  const auto call = Engine::Http::Send(std::move(request));
  while (!call->IsDone()) {
    if (_abortDownloadCache.Raised) call->Abort();
    co_await Engine::NextFrame();
  }
  if (!call->Result().IsOk() || Files::Size(file) <= 0) {
    Core::DebugQel::LogWarning("Error while downloading BP cache archive:\n" + call->Result().Error);
    co_return;
  }
  const Engine::Routine kept = KeepArchive(file);
  co_await kept;
}

// Copies the archive that came with the game.
Engine::Routine PlansArchive::DownloadFromStreamingAssetsEnumerator() {
  const Path file = PathHelper::NewWorkPath("archive"), packaged = PathHelper::ArchiveFilePath(PREFIX, "", true);
  const Engine::Async<bool> copied = RunOnWorker([file, packaged] {
    if (!Files::CreateFolder(file.parent_path()) || !Files::Copy(packaged, file, true))
      throw std::runtime_error("Reading local archive failed. No file created: " + file.string());
  });
  co_await copied;
  const Engine::Routine kept = KeepArchive(file);
  co_await kept;
}

// Moves an archive to the place that its digest gives it, and deletes older ones.
Engine::Routine PlansArchive::KeepArchive(Path file) {
  const auto digest = std::make_shared<std::string>();
  const Engine::Async<bool> counted = RunOnWorker([file, digest] { *digest = DigestOf(file); });
  co_await counted;
  const Path archive = PathHelper::ArchiveFilePath(PREFIX, *digest, false);
  if (!Files::Move(file, archive)) co_return;
  Info.SetDigest(*digest);  // not always what the service said
  Info.SetCacheFilePath(archive.string());
  DropOtherArchives(archive);
}

Engine::Routine PlansArchive::ApplyNewCacheInfo() {
  const Engine::Async<bool> renewed = RunOnWorker([info = Info] { Renew(info); }, Core::Priority::Low);
  co_await renewed;
  OnApplyCacheFinished();
}

void PlansArchive::OnApplyCacheFinished() const {
  Core::DebugQel::Log("BP cache archive unpack completed successfully");
  if (UpgradeController* upgrades = _container.UpgradeController()) upgrades->UpgradeBlueprints();
}

}  // namespace Qel::Quarvo
