/*
 * Fetches a picture from a web address or from a file and hands it to a callback, or null if there
 * is none. Download decodes the answer in the request's Prepare step, and its completion callback
 * picks the picture up from a shared slot. Read does the same work in a low priority job and posts
 * the outcome to the frame queue.
 */
#include "services/downloads/OnlinePictures.h"

#include "core/DebugQel.h"
#include "core/jobs/ThreadProcessor.h"
#include "engine/assets/Bitmap.h"
#include "engine/frame/Application.h"
#include "engine/net/Http.h"
#include "engine/platform/Files.h"

namespace Qel::Quarvo::OnlinePictures {

namespace {

using Picture = std::shared_ptr<const Engine::Bitmap>;

Picture Decode(std::span<const std::byte> bytes) {
  auto picture = Engine::Bitmap::Decode(bytes);
  return picture ? std::make_shared<const Engine::Bitmap>(std::move(*picture)) : nullptr;
}

}  // namespace

std::shared_ptr<Engine::HttpCall> Download(const std::string& address, const std::filesystem::path& file, Done done,
                                           float timeoutSeconds) {
  // Both callbacks of the request hold this slot. It stays null unless the answer is fine and can
  // be decoded.
  const auto picture = std::make_shared<Picture>();
  Engine::HttpRequest request{.Url = Engine::Http::IsWebAddress(address) ? address : "",
                              .TimeoutSeconds = timeoutSeconds};
  request.Prepare = [picture, file](const Engine::HttpResult& result) {
    if (result.IsOk()) *picture = Decode(result.Body);
    // The bytes are stored as they came, not encoded anew. If the folder or the file cannot be
    // written, the caller still gets the picture.
    if (*picture && Engine::Files::CreateFolder(file.parent_path())) Engine::Files::Write(file, result.Body);
  };
  return Engine::Http::Send(std::move(request), [picture, done = std::move(done)](const Engine::HttpResult& result) {
    if (!*picture) Core::DebugQel::LogWarning("A picture could not be fetched: " + result.Error);
    done(*picture);
  });
}

void Read(const std::filesystem::path& file, Done done) {
  // Shared, so that the job can be copied while only the main thread touches what `done` holds.
  const auto told = std::make_shared<Done>(std::move(done));
  Core::ThreadProcessor::Instance().AddTask(
      [file, told]() mutable {
        const auto bytes = Engine::Files::Read(file);
        const Picture picture = bytes ? Decode(*bytes) : nullptr;
        // A file that could not be read at all is left alone.
        if (bytes && !picture) Engine::Files::DeleteTree(file);
        Engine::Application::Current().Frames().Post([told = std::move(told), picture] { (*told)(picture); });
      },
      Core::Priority::Low);
}

}  // namespace Qel::Quarvo::OnlinePictures
