// Makes the camera that marks out building plans and places them.
#pragma once

#include <memory>

namespace Qel::Quarvo {

class IBlueprintCameraController;
class IServiceLocator;

inline std::shared_ptr<IBlueprintCameraController> MakeBlueprintCamera(IServiceLocator&) { return nullptr; }

}  // namespace Qel::Quarvo
