#include "engine/platform/ports/IDesktop.h"

#include <SDL_misc.h>

namespace Qel::Engine {

bool SystemDesktop::OpenAddress(const std::string& address) {
  bool isWeb = address.starts_with("https://") || address.starts_with("http://");
  return isWeb && SDL_OpenURL(address.c_str()) == 0;
}

void SystemDesktop::PickFile(const std::vector<std::string>&, std::function<void(const std::filesystem::path&)> done) {
  if (done) done({});
}

}  // namespace Qel::Engine
