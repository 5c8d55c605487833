// Keeps pictures where the player finds them. Main thread.
#pragma once
#include <cstddef>
#include <filesystem>
#include <span>
#include <string>

namespace Qel::Engine {

class IGallery {
 public:
  struct Saved {
    std::filesystem::path Path;  // empty when it failed
    std::string Error;
  };

  virtual ~IGallery() = default;
  virtual Saved Save(const std::string& name, std::span<const std::byte> png) = 0;
  virtual void Show(const std::filesystem::path& picture) = 0;
};

class FolderGallery final : public IGallery {
 public:
  explicit FolderGallery(std::filesystem::path folder) : _folder(std::move(folder)) {}
  static std::filesystem::path PicturesFolder();  // the player's own

  Saved Save(const std::string& name, std::span<const std::byte> png) override;  // never replaces a picture
  void Show(const std::filesystem::path&) override {}

 private:
  std::filesystem::path _folder;
};

}  // namespace Qel::Engine
