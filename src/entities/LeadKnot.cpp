/*
 * Shows one knot object for each fence place and shares it among the leads tied there. At hands
 * out shared holds, while the map keeps only weak pointers, so the last holder to let go destroys
 * the scene object through the destructor. The component on the object tints it each frame by the
 * light of its cell.
 */
#include "entities/LeadKnot.h"

#include <unordered_map>

#include "engine/assets/Resources.h"
#include "engine/gfx/BodyRenderer.h"
#include "engine/scene/Template.h"
#include "shell/IServiceLocator.h"
#include "simulation/DayNightTimeManager.h"
#include "world/IWorld.h"
#include "world/VoxelPtr.h"
#include "world/light/LightController.h"

namespace Qel::Quarvo {

namespace {

constexpr float KNOT_SCALE = 0.5f;

std::unordered_map<KitloCore::Vector3iD, std::weak_ptr<LeadKnotHold>> knots;

class LeadKnot final : public Engine::Component {
 public:
  LeadKnot(IServiceLocator& container, const KitloCore::Vector3iD& place) : _container(container), _place(place) {}

 protected:
  void OnStart() override { _renderer = Object().Find<Engine::BodyRenderer>(true); }
  void OnUpdate() override {
    const DayNightTimeManager* day = _container.DayNightTime();
    const VoxelPtr ptr = _container.World() ? VoxelPtr(*_container.World(), _place.Dim, _place.Pos) : VoxelPtr();
    // World, time of day or renderer may be absent; the knot then keeps its last colour.
    if (!ptr.HasValue() || !day || !_renderer) return;
    const LightController::RR light = LightController::GetLightIntensity(ptr);
    const float grey = float(light.Visual(day->VisualSkyLightLevel())) / 255;
    _renderer->Piece().SetMainColor({grey, grey, grey, 1});
    _renderer->SetCellLight(float(light.Block) / 255, float(light.Sky) / 255);
  }

 private:
  IServiceLocator& _container;
  const KitloCore::Vector3iD _place;
  Engine::Ref<Engine::BodyRenderer> _renderer;
};

}  // namespace

std::shared_ptr<LeadKnotHold> LeadKnotHold::At(const KitloCore::Vector3iD& place, IServiceLocator& container) {
  // Expired entries of every place go here, as the destructor leaves its own entry behind.
  std::erase_if(knots, [](const auto& knot) { return knot.second.expired(); });
  std::weak_ptr<LeadKnotHold>& known = knots[place];
  if (std::shared_ptr<LeadKnotHold> hold = known.lock()) return hold;
  const auto source = Engine::Resources::Load<Engine::Template>("LeadKnot");
  const Engine::ObjectRef knot = source ? Engine::Instantiate(*source) : Engine::ObjectRef();
  if (knot) {
    knot->Pose.SetPosition({place.Pos.x, place.Pos.y, place.Pos.z});
    knot->Pose.SetLocalScale(Engine::Vec3(KNOT_SCALE));
    knot->Add<LeadKnot>(container, place);
  }
  // Made even when the template is missing, so callers get a hold in any case; it then has no
  // object to destroy.
  auto hold = std::make_shared<LeadKnotHold>(knot);
  known = hold;
  return hold;
}

LeadKnotHold::~LeadKnotHold() {
  if (_knot) Engine::Destroy(_knot);
}

}  // namespace Qel::Quarvo
