#include "attic/world/SphericalGenerator.h"

#include "core/jobs/ThreadProcessorExtentions.h"
#include "shell/EventManager.h"
#include "shell/GameData.h"
#include "shell/IServiceLocator.h"

namespace Qel::Quarvo {

SphericalGenerator::SphericalGenerator(IServiceLocator& container)
    : _container(std::make_shared<IServiceLocator*>(&container)) {
  if (container.GameData()->WorldData.WorldType != WorldType::Flat) return;
  _tile.HeightValue = 0.01f;
  Core::ScheduleToMainThread([weak = std::weak_ptr(_container)] {
    if (const auto alive = weak.lock()) (*alive)->EventManager()->RaiseWorldPreGenerationFinished();
  });
}

}  // namespace Qel::Quarvo
