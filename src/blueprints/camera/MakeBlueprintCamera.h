// Makes the camera that marks out building plans and places them.
#pragma once

#include <memory>

namespace Qel::Quarvo {

class IBlueprintCameraController;
class IServiceLocator;

std::shared_ptr<IBlueprintCameraController> MakeBlueprintCamera(IServiceLocator& container);  // null: no player

}  // namespace Qel::Quarvo
