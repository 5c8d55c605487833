// Powered rails. Each has power by the nearest one along its track that something powers.
#pragma once

#include <span>
#include <vector>

#include "mechanics/circuits/RedstoneComponent.h"

namespace Qel::Quarvo {

class RedstoneRails {
 public:
  // All rails whose power may depend on that one, itself included. Good until the next call.
  std::span<RedstoneComponent* const> Track(RedstoneComponent& rail);
  uint8_t FindPower(RedstoneComponent& rail);

 private:
  template <class F>
  void Follow(RedstoneComponent& from, F visit);

  int32_t _search = 0;
  std::vector<RedstoneComponent*> _track;
};

}  // namespace Qel::Quarvo
