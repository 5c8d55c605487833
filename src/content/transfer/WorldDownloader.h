// Copies the files in a world's folder, but no folders below it, from a web share on the local network. For
// developers. Main thread.
#pragma once

#include <filesystem>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/frame/Life.h"
#include "engine/frame/Routine.h"

namespace Qel::Quarvo {

class WorldDownloader {
 public:
  struct LinkItem {
    std::string Href, Text;
    std::string ToString() const { return Href + "\n\t" + Text; }
  };

  // Copies a world's folder. `share` is the address from the configuration, such as "192.168.1.10"; `octet` replaces
  // its last number unless it is empty.
  void Load(const std::string& share, const std::string& octet, const std::string& folder);
  int NeedToDownload() const { return _needToDownload; }  // files that have not arrived

  std::function<void(const std::string&)> Tell;  // called with texts about the progress of the download

  static std::vector<LinkItem> Find(std::string_view page);  // links whose tag is a capital A, in their order
  static std::string ShareAddress(std::string share, const std::string& octet);

 private:
  void Say(const std::string& text) const;
  void SetNeedToDownload(int count);
  Engine::Routine Copy(std::string address, std::string folder);
  Engine::Routine Download(std::string address, std::filesystem::path file);

  int _needToDownload = 0;
  Engine::Life _life;
};

}  // namespace Qel::Quarvo
