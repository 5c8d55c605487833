// Pictures from web addresses, kept as files. They are decoded beside the main thread, and only what is a picture is
// kept. Main thread.
#pragma once

#include <filesystem>
#include <functional>
#include <memory>
#include <string>

namespace Qel::Engine {
class Bitmap;
class HttpCall;
}  // namespace Qel::Engine

namespace Qel::Quarvo::OnlinePictures {

using Done = std::function<void(std::shared_ptr<const Engine::Bitmap>)>;  // null: there is no picture

std::shared_ptr<Engine::HttpCall> Download(const std::string& address, const std::filesystem::path& file, Done done,
                                           float timeoutSeconds = 5);
void Read(const std::filesystem::path& file, Done done);  // deletes the file if it is damaged

}  // namespace Qel::Quarvo::OnlinePictures
