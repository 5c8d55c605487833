// Lists, orders and uploads of the catalogue of shared content.
#pragma once

#include "kitlo/enums/Enum.h"

namespace Qel::KitloCore {

// None is -1, so a zeroed value means EditorsChoice and not "no list". FurnitureSortType shares
// the numbers of the names they have in common, 200 to 202 included, but has no members 6 to 10: a
// 7 cast to it has no name there, and ToString gives "7".
QEL_ENUM(SharedWorldSortType, int32_t, None = -1, EditorsChoice = 0, TopDownloads = 1, TopLikes = 2, New = 3,
         MyUploads = 4, TopLikesLast30Days = 5, SnowballFight = 6, EggWars = 7, BedWars = 8, SkyWars = 9,
         WeaponFight = 10, MyDownloads = 200, Upload = 201, Search = 202)

QEL_ENUM(FurnitureSortType, int32_t, None = -1, EditorsChoice = 0, TopDownloads = 1, TopLikes = 2, New = 3,
         MyUploads = 4, TopLikesLast30Days = 5, MyDownloads = 200, Upload = 201, Search = 202)

QEL_ENUM(UploadSharedWorldPhase, int32_t, Initial = 0, UploadingWorld = 1, UploadingScreenshot = 2,
         UploadingScreenshotBig = 3, Final = 4)

QEL_ENUM(OrderByType, int32_t, None = 0, Ascending = 1, Descending = 2, Downloads = 4, Likes = 8, Size = 16, Name = 32,
         BlocksCount = 64)
QEL_ENUM_FLAGS(OrderByType)

QEL_ENUM(DataType, int32_t, None = 0, Blueprints = 1, Worlds = 2, Furniture = 3)

}  // namespace Qel::KitloCore
