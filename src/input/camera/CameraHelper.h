// Rules that the cameras of the player and of flying things share. Main thread.
#pragma once

#include <functional>
#include <span>

#include "engine/base/Vec.h"
#include "input/camera/CamType.h"
#include "kitlo/enums/DimensionType.h"

namespace Qel::Engine {
class Camera;
struct Ray;
}  // namespace Qel::Engine

namespace Qel::Quarvo {

class IWorld;
class SurroundingBlock;

namespace CameraHelper {

constexpr float VerticalAngleRange(CamType type) { return type == CamType::FPC ? 80 : 75; }  // degrees up and down
// Yaw and pitch after a finger has moved so far: across the whole screen it turns by 180 degrees at full sensitivity.
// `range` says how fast it looks up and down, `steepest` how far.
Engine::Vec2 CalculateLookRotation(Engine::Vec2 deltaInPixels, Engine::Vec2 rotation, float range, float steepest,
                                   float inversionCoef, float sensivity);
// Brings a place nearer to the head until nothing stands between. Returns how far that is, or -1: it stays.
// `getDigBlocks`: finds what is near that much of a ray.
using BlocksNearRay = std::function<std::span<const SurroundingBlock>(const Engine::Ray& ray, float dist)>;
float FixCameraPosition(const Engine::Camera& camera, Engine::Vec3& desired, Engine::Vec3 head,
                        const BlocksNearRay& getDigBlocks);
// `passesPosts`: single posts and trunks are no walls.
float FixCameraPosition(const Engine::Camera& camera, Engine::Vec3& desired, Engine::Vec3 head, IWorld& world,
                        KitloCore::DimensionType dimension, bool passesPosts = false);
// How high ceilings are above that place; `highest` where there are none so near. Those beside it count less, so that
// it changes evenly on the way below them.
float RoomAbove(const IWorld& world, KitloCore::DimensionType dimension, Engine::Vec3 place, float highest);

}  // namespace CameraHelper
}  // namespace Qel::Quarvo
