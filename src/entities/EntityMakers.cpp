#include "entities/EntityMakers.h"

namespace Qel::Quarvo {

namespace {

// Families add theirs here: `FarmAnimals(), Vehicles(), ...`
constexpr std::array<std::span<const EntityMaker>, 0> FAMILIES{};

}  // namespace

std::unique_ptr<Entity> MakeEntity(IServiceLocator& container, EntityId id, bool) {
  for (std::span<const EntityMaker> family : FAMILIES)
    for (const EntityMaker& maker : family)
      if (maker.Id == id) return maker.Make(container, id);
  return nullptr;
}

}  // namespace Qel::Quarvo
