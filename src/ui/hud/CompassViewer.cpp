/*
 * Binds the named parts of the compass strip, gives four of them a marker that starts hidden, and
 * passes each update on to the model. The model is built with this viewer. OnCreate must run
 * before the other methods, since they use the bound parts unchecked.
 */
#include "ui/hud/CompassViewer.h"

#include "engine/assets/Resources.h"
#include "engine/scene/Template.h"
#include "engine/ui/RectNode.h"
#include "engine/ui/Ui.h"

namespace Qel::Quarvo {

void CompassViewer::OnCreate() {
  const Engine::ObjectRef self(&Object());
  Engine::Bind(self, "Strip", _container);
  // The order fixes the quarter numbers that ShowCardinalPoint takes as an index.
  constexpr const char* NAMES[] = {"North", "East", "South", "West"};
  for (int i = 0; i < 4; ++i) Engine::Bind(self, NAMES[i], _points[i]);
  for (const auto& [name, marker] :
       {std::pair("Spawn", &_spawn), {"Portal", &_portal}, {"Quest", &_quest}, {"Death", &_death}}) {
    Engine::ObjectRef part;
    Engine::Bind(self, name, part);
    *marker = part->Add<CompassMarker>();
    (*marker)->Hide();
  }
}

void CompassViewer::OnUpdate() { _model.Update(); }

void CompassViewer::Activate(bool active) {
  Object().SetActive(active);
  _model.Activate(active);
}

float CompassViewer::Width() const { return _container->LocalRect().Width; }

void CompassViewer::ShowCardinalPoint(int quarter, bool shown, float position) {
  Engine::SceneObject& point = _points[quarter]->Object();
  if (point.IsActive() != shown) point.SetActive(shown);
  if (shown) _points[quarter]->SetAnchoredPosition({position, 0});
}

CompassPlayerViewer& CompassViewer::Player(int index) {
  const Engine::ObjectRef strip(&_container->Object());
  // Fills every place up to the index: asking for 2 while the list is empty makes three viewers.
  // The list holds references, so a viewer handed out earlier stays valid when it grows.
  while (int(_players.size()) <= index) {
    const auto source = Engine::Resources::Load<Engine::Template>("UI/CompassPlayer");
    const Engine::ObjectRef marker =
        source ? Engine::Instantiate(*source, strip) : Engine::SceneObject::Create("CompassPlayer", strip);
    _players.push_back(marker->Add<CompassPlayerViewer>());
  }
  return *_players[size_t(index)];
}

}  // namespace Qel::Quarvo
