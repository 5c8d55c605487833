#pragma once

#include <string>

#include "kitlo/Namespace.h"

namespace Qel::KitloCore {

struct JavaPlayer {  // an account at the online services
  std::string Name, PublicKey;
};

}  // namespace Qel::KitloCore
