// The folders above use the shared types without a prefix; a name of their own wins over one from here.
#pragma once

namespace Qel::KitloCore {}
namespace Qel::Native {
using namespace KitloCore;
}
namespace Qel::Quarvo {
using namespace KitloCore;
}
