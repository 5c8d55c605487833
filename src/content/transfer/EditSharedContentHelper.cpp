/*
 * Wraps the engine's file picker, file system and HTTP calls in free functions that share no state
 * between calls. Failures come back in three ways: the folder functions throw, LoadScreenshot
 * hands over an empty optional, and UploadFileRoutine logs and clears a flag in the shared result.
 * The upload uses the same CreateWebRequest and CheckUpload as the uploads of whole items, so both
 * judge the server's answer alike.
 */
#include "content/transfer/EditSharedContentHelper.h"

#include <stdexcept>

#include "content/transfer/FolderUpload.h"
#include "core/DebugQel.h"
#include "engine/frame/Application.h"
#include "engine/platform/Files.h"
#include "engine/platform/ports/IDesktop.h"
#include "engine/platform/ports/SystemPorts.h"
#include "helpers/paths/PathHelper.h"

namespace Qel::Quarvo::EditSharedContentHelper {

namespace {

void Delete(const std::filesystem::path& folder) {
  if (!Engine::Files::DeleteTree(folder)) throw std::runtime_error("Cannot delete " + folder.string());
}

}  // namespace

void LoadScreenshot(bool useAlpha, const std::function<void(std::optional<Engine::Bitmap>)>& done) {
  Engine::Application::Current().Ports().Desktop->PickFile(
      {"png", "jpg", "jpeg"}, [useAlpha, done](const std::filesystem::path& file) {
        // An empty path means that nothing was picked. It, an unreadable file and a failed decode
        // all end in the same empty optional, so `done` runs once in each case.
        const auto bytes = file.empty() ? std::nullopt : Engine::Files::Read(file);
        auto picture = bytes ? Engine::Bitmap::Decode(*bytes) : std::nullopt;
        if (picture) picture = picture->WithChannels(useAlpha ? 4 : 3);
        done(std::move(picture));
      });
}

Engine::Routine UploadFileRoutine(IServiceLocator& container, std::string content, std::string requestId,
                                  std::string fileName, std::string serverUrl, AsyncResultPtr result) {
  try {
    // The request is built inside the `try`, so an address that CreateWebRequest refuses is logged
    // like a failed post.
    const auto call = Engine::Http::Send(CreateWebRequest(
        container, std::move(serverUrl), {std::move(fileName), std::move(content)}, std::move(requestId)));
    while (!call->IsDone()) co_await Engine::NextFrame();
    CheckUpload(call->Result());
    Core::DebugQel::Log("File upload complete!");
    result->Success = true;
  } catch (const std::exception& failure) {
    Core::DebugQel::LogError(failure.what());
    result->Success = false;
  }
}

void RecreateDirectory(const std::filesystem::path& directory) {
  Delete(directory);
  if (!Engine::Files::CreateFolder(directory)) throw std::runtime_error("Cannot make " + directory.string());
}

void CopyDirectory(const std::filesystem::path& source, const std::filesystem::path& target, bool copySubDirs) {
  if (!std::filesystem::is_directory(source))
    throw std::runtime_error("Source directory does not exist or could not be found");
  PathHelper::CopyDirectory(source, target, true, copySubDirs);
}

void DeleteFolders(const std::filesystem::path& directory, const std::string& folderName, bool checkSubDirs) {
  if (!std::filesystem::is_directory(directory))
    throw std::runtime_error("Directory does not exist or could not be found");
  for (const std::string& name : Engine::Files::List(directory)) {
    const std::filesystem::path inner = directory / name;
    if (!std::filesystem::is_directory(inner)) continue;
    // A match is deleted whole and not searched. Other folders are entered when `checkSubDirs` is
    // set: for "tmp", both a/tmp and a/b/tmp go, without it just a/tmp.
    if (name == folderName)
      Delete(inner);
    else if (checkSubDirs)
      DeleteFolders(inner, folderName, true);
  }
}

}  // namespace Qel::Quarvo::EditSharedContentHelper
