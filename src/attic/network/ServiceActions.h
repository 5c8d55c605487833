// Requests to the online services, and their answers.
#pragma once

#include "kitlo/enums/Enum.h"

namespace Qel::KitloCore {

// Fixes a number for each kind of message exchanged with the services and for each reason of
// refusal. Every value is written out, so adding or removing a name cannot shift those after it;
// if they shifted, two sides built at different times would read the same number as different
// things. Actions has holes at 32 and 47, so a loop from 0 to 97 meets two numbers without a name,
// and a number read as an Actions is not sure to be one. Error runs from 0 to 18 without holes. In
// both, None is 0, which is also what a value-initialised variable holds.
QEL_ENUM(Actions, int32_t, None = 0, Registration = 1, Authorization = 2, CreateNewWorld = 3, FindAllWorlds = 4,
         LoadWorld = 5, Game = 6, Server = 7, InitWorldData = 8, ServerReady = 9, KillServer = 10, Shutdown = 11,
         DeleteWorld = 12, StartWorld = 13, ShareWorld = 14, VerifySharedWorld = 15, ChangePermission = 16,
         AddPermission = 17, RemovePermission = 18, SearchPlayer = 19, UpdateData = 20, CoinsAmount = 21,
         BuyProduct = 22, BuyBlueprint = 23, BuyBlueprintInstantBuild = 24, Rename = 25, Notification = 26,
         DailyReward = 27, RequestPermission = 28, FindWorldsByName = 29, FindWorldById = 30, AccessRejected = 31,
         AuthorizationUpdate = 33, Ping = 34, ServerStarted = 35, RequestDailyReward2 = 36, ClaimDailyReward = 37,
         GetAvailableSkins = 38, GetAvailableItems = 39, GetAdvertisingProvider = 40, RequestCoinsForVideoAds = 41,
         BoughtSkins = 42, Notify = 43, News = 44, ChangeWorldData = 45, CheckMultiplayerVersion = 46, ReadConfig = 48,
         ApplyConfig = 49, StopServer = 50, KillAllVMs = 51, BridgeList = 52, PerformanceCounters = 53, GetPromo = 54,
         GetTimeTracking = 55, ServerStatus = 56, ServerMultiplayerStatus = 57, PostgreData = 58, GetNickName = 59,
         AddFriend = 60, RemoveFriend = 61, GetFriends = 62, GetWorldsWithFriends = 63, GetFriendInfo = 64,
         AproveFriendRequest = 65, RequestWritePermission = 66, RequestQuestsReward = 67, SaveDeadBackpack = 68,
         RequestPregeneratedWorldsList = 69, CanSendAnalytic = 70, SendCustomAnalytic = 71,
         RequestSharedWorldsList = 72, UploadSharedWorld = 73, RateSharedWorld = 74, UploadSharedWorldLate261 = 75,
         BanSharedWorld = 76, BanUserForSharedWorld = 77, RequestBenchmarkWorld = 78, RequestSharedBlueprintsList = 79,
         BuyBlueprint280 = 80, RateSharedBlueprint = 81, GetSpectatorHost = 82, ZeroMQServerStatus = 83,
         ReadZeroMQConfig = 84, GetOnlineSpectators = 85, GetVersionState = 86, CacheInfo = 87, CoinsTransaction = 88,
         GetAssetBundleInfo = 89, AddMultiplayerCoins = 90, RefreshCoins = 91, RequestInstallationId = 92,
         RequestCoins = 93, SaveDisableAds = 94, GetDisableAds = 95, HealthCheckReport = 96,
         MultiplayerHealthCheckStatus = 97)

QEL_ENUM(Error, int32_t, None = 0, ServerUnavailable = 1, InternalServerError = 2, UnauthorizedException = 3,
         InvalidParameter = 4, AccessDenied = 5, NoDataFound = 6, AlreadyExist = 7, InvalidName = 8, NotEnoughCoins = 9,
         ServerFull = 10, BlackList = 11, OnlineFromAnotherDevice = 12, AlreadyTaken = 13, OldVersion = 14,
         ServerIsBusy = 15, AlreadySent = 16, ProcessingError = 17, UserBanned = 18)

}  // namespace Qel::KitloCore
