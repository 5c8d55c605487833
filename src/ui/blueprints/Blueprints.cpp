#include "ui/blueprints/Blueprints.h"

namespace Qel::Quarvo {

void RegisterBlueprints(UIManager&, IServiceLocator&) {}

}  // namespace Qel::Quarvo
