// A shared world in a list of rooms. Plain data.
#pragma once

#include <string>

#include "kitlo/enums/Enum.h"

namespace Qel::Quarvo {

struct MultiplayerRoom {
  enum class RoomState : int32_t { New = 0, Active = 1, Closed = 2, Full = 3, Update = 4 };

  std::string Id, UserId, UserName, WorldName;
  RoomState State = RoomState::New;
};

}  // namespace Qel::Quarvo
