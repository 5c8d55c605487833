// The strip of the compass. While it is hidden nothing is computed, and all is laid out when it shows again. A
// component of the HUD. Main thread.
#pragma once

#include <memory>
#include <vector>

#include "engine/scene/SceneObject.h"
#include "ui/hud/CompassMarker.h"
#include "ui/hud/CompassModel.h"

namespace Qel::Engine {
class RectNode;
}

namespace Qel::Quarvo {

class CompassViewer final : public Engine::Component {
 public:
  explicit CompassViewer(IServiceLocator& container) : _model(*this, container) {}

  CompassModel& Model() { return _model; }
  void Activate(bool active);

  float Width() const;  // of the strip, units
  CompassMarker& Spawn() const { return *_spawn; }
  CompassMarker& Portal() const { return *_portal; }
  CompassMarker& Quest() const { return *_quest; }
  CompassMarker& Death() const { return *_death; }
  // Places the letter of a direction: 0 is north, 1 east, 2 south, 3 west. A hidden one keeps its place.
  void ShowCardinalPoint(int quarter, bool shown, float position);
  CompassPlayerViewer& Player(int index);  // made when there is none yet

 protected:
  void OnCreate() override;
  void OnUpdate() override;

 private:
  CompassModel _model;
  Engine::Ref<Engine::RectNode> _container;
  Engine::Ref<Engine::RectNode> _points[4];
  Engine::Ref<CompassMarker> _spawn, _portal, _quest, _death;
  std::vector<Engine::Ref<CompassPlayerViewer>> _players;  // grows only
};

}  // namespace Qel::Quarvo
