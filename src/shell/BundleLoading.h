#pragma once

#include "shell/ports/IAssetBundleManager.h"

namespace Qel::Quarvo {

// Loads an asset bundle, and ends when it is there. A failure is reported once, and tried again after a pause. The
// manager has to live longer than the routine.
Engine::Routine LoadBundle(IAssetBundleManager* bundles, AssetBundleType type);

}  // namespace Qel::Quarvo
