/*
 * Hands out ids made of a slot and a generation. Ending a life raises the slot's generation before
 * the slot is used again, so an old id differs from the new one.
 */
#include "engine/scene/Ref.h"

#include <stdexcept>

namespace Qel::Engine::Detail {

// Never destroyed: references may be asked while the program ends.
std::vector<uint32_t>& lives = *new std::vector<uint32_t>;

static std::vector<uint32_t>& freeLives = *new std::vector<uint32_t>;

LifeId BeginLife() {
  if (freeLives.empty()) {
    lives.push_back(1);
    return {static_cast<uint32_t>(lives.size() - 1), 1};
  }
  uint32_t index = freeLives.back();
  freeLives.pop_back();
  return {index, lives[index]};
}

void EndLife(LifeId id) {
  if (!IsAlive(id)) return;
  // On overflow the generation goes from 4294967295 to 1, never to 0.
  if (++lives[id.Index] == 0) lives[id.Index] = 1;
  freeLives.push_back(id.Index);
}

void ThrowDead() { throw std::logic_error("Something was used after it had been destroyed"); }

}  // namespace Qel::Engine::Detail
