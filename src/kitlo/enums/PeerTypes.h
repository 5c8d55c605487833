// Receivers and delivery of peer-to-peer events.
#pragma once

#include "kitlo/enums/Enum.h"

namespace Qel::KitloCore {

QEL_ENUM(GlobalTargets, int32_t, Everyone = 0, OnlyServer = 1, AllClients = 2, Others = 3)

QEL_ENUM(ReliabilityModes, int32_t, ReliableOrdered = 0, Unreliable = 1)

}  // namespace Qel::KitloCore
