/*
 * Keeps a static pointer to the one PrefsManager, set only after its entries are constructed and
 * cleared when its destruction begins.
 */
#include "shell/settings/PrefsManager.h"

#include <cassert>
#include <stdexcept>

namespace Qel::Quarvo {

static PrefsManager* instance = nullptr;

PrefsManager::PrefsManager() {
  assert(!instance);
  instance = this;
}
PrefsManager::~PrefsManager() { instance = nullptr; }

PrefsManager& PrefsManager::I() {
  if (!instance) throw std::logic_error("There are no stored settings yet");
  return *instance;
}

}  // namespace Qel::Quarvo
