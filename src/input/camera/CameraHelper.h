// Rules that the cameras of the player and of flying things share. Main thread.
#pragma once

#include "engine/base/Vec.h"
#include "input/camera/CamType.h"
#include "kitlo/enums/DimensionType.h"

namespace Qel::Engine {
class Camera;
}

namespace Qel::Quarvo {

class IWorld;

namespace CameraHelper {

constexpr float VerticalAngleRange(CamType type) { return type == CamType::FPC ? 80 : 75; }  // degrees up and down
// Yaw and pitch after a finger has moved so far: across the whole screen it turns by 180 degrees at full sensitivity.
Engine::Vec2 CalculateLookRotation(Engine::Vec2 deltaInPixels, Engine::Vec2 rotation, float range, float inversionCoef,
                                   float sensivity);
// Brings a place nearer to the head until nothing stands between. Returns how far that is, or -1: it stays.
float FixCameraPosition(const Engine::Camera& camera, Engine::Vec3& desired, Engine::Vec3 head, IWorld& world,
                        KitloCore::DimensionType dimension);

}  // namespace CameraHelper
}  // namespace Qel::Quarvo
