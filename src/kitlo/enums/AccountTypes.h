// Accounts, friends and rights at the online services.
#pragma once

#include "kitlo/enums/Enum.h"

namespace Qel::KitloCore {

// The service that vouches for an account.
QEL_ENUM(Provider, uint8_t, None = 0, Google = 1, Apple = 2, PC = 4, Amazon = 8, Oculus = 16, AUSP = 32, Steam = 64)

QEL_ENUM(WorldAccessLevel, int32_t, Public = 0, Protected = 1, Private = 2, BadWorld = 3)

QEL_ENUM(AccessMode, int32_t, None = 0, Owner = 1, Admin = 2, Write = 4, Read = 8, Request = 16)
QEL_ENUM_FLAGS(AccessMode)

QEL_ENUM(FriendStatus, int32_t, Pending = 0, Accepted = 1, Rejected = 2, Request = 3, Banned = 4)

QEL_ENUM(NotificationAction, int32_t, AccessRequest = 0, AccessGranted = 1, AccessRejected = 2, AccessRevoked = 3,
         WorldDeleted = 4, Removed = 5, PlayerJoined = 6, FriendRequest = 7, FriendRequestApproved = 8,
         FriendRequestRejected = 9, FriendInWorld = 10, RequestWritePermission = 11, FriendRemoved = 12)

QEL_ENUM(SyncAction, int32_t, Download = 0, Upload = 1, Keep = 2)

QEL_ENUM(WorldStatus, int32_t, Offline = 0, Loading = 1, Online = 2)

QEL_ENUM(MultiplayerStatus, int32_t, Disabled = 0, Enabled = 1, Update = 2)

}  // namespace Qel::KitloCore
