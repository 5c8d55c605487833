// Values seen by every shader that declares them; a material's own value goes before. Main thread.
#pragma once
#include <span>

#include "engine/base/Color.h"
#include "engine/base/Vec.h"
#include "engine/gfx/Pointers.h"
#include "engine/gfx/Property.h"

namespace Qel::Engine::Globals {

void Set(PropertyId property, int value);
void Set(PropertyId property, float value);
void Set(PropertyId property, Vec4 value);
void Set(PropertyId property, Color value);
void Set(PropertyId property, std::span<const float> values);
void Set(PropertyId property, std::span<const Vec4> values);
void Set(PropertyId property, TexturePtr texture);

}  // namespace Qel::Engine::Globals
