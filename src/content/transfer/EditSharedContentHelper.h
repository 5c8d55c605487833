// What the screens of moderators need: a picture from a file, and files posted to the content server. Main thread.
#pragma once

#include <filesystem>
#include <functional>
#include <memory>
#include <optional>
#include <string>

#include "engine/assets/Bitmap.h"
#include "engine/frame/Routine.h"

namespace Qel::Quarvo {

class IServiceLocator;

namespace EditSharedContentHelper {

struct AsyncResult {
  bool Success = false;    // the server has taken the file
  bool Completed = false;  // the upload has ended
};
using AsyncResultPtr = std::shared_ptr<AsyncResult>;

// Lets a moderator choose a picture file. Nothing: none was chosen, or it is no picture. `useAlpha`: keeps
// transparency.
void LoadScreenshot(bool useAlpha, const std::function<void(std::optional<Engine::Bitmap>)>& done);

// Posts one file under that name into the folder `requestId` of the server. What goes wrong is logged.
Engine::Routine UploadFileRoutine(IServiceLocator& container, std::string content, std::string requestId,
                                  std::string fileName, std::string serverUrl, AsyncResultPtr result);

void RecreateDirectory(const std::filesystem::path& directory);  // makes an empty folder
// Copies files, and when asked folders, too. Throws when the source is missing or a file is there already.
void CopyDirectory(const std::filesystem::path& source, const std::filesystem::path& target, bool copySubDirs);
void DeleteFolders(const std::filesystem::path& directory, const std::string& folderName, bool checkSubDirs);

}  // namespace EditSharedContentHelper
}  // namespace Qel::Quarvo
