// An account at the online services.
#pragma once

#include <string>

#include "kitlo/Namespace.h"

namespace Qel::KitloCore {

struct JavaPlayer {
  std::string Name, PublicKey;
};

}  // namespace Qel::KitloCore
