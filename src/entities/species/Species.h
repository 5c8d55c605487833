// The families of creatures, each listed beside its classes.
#pragma once

#include "entities/EntityMakers.h"

namespace Qel::Quarvo {

std::span<const EntityMaker> FarmAnimals();
std::span<const EntityMaker> TameAnimals();
std::span<const EntityMaker> Foes();
std::span<const EntityMaker> FlyingAndSwimming();
std::span<const EntityMaker> Village();

}  // namespace Qel::Quarvo
