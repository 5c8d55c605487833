// Records of the balancer, the oldest online service. The game does not use it any more; see TCPSocket. Records that
// derive from BaseData are questions or answers, the others are parts of them.
#pragma once

#include <map>
#include <optional>
#include <string>
#include <vector>

#include "attic/network/BaseData.h"
#include "kitlo/enums/AccountTypes.h"
#include "kitlo/enums/CatalogueTypes.h"
#include "kitlo/enums/CloneId.h"
#include "kitlo/enums/ItemId.h"
#include "kitlo/enums/WorldTypes.h"
#include "kitlo/net/TcpHeader.h"
#include "shell/records/DeclaredRecords.h"
#include "shell/records/ServiceAnswers.h"
#include "shell/records/ServiceRequests.h"
#include "shell/records/WorldDataAccess.h"

namespace Qel::Quarvo::Balancer {

using KitloCore::Actions;

// --- Parts

struct CloudData {
  std::string Name;
  int32_t Coins = 0;
  // Without a value no world is named, which differs from a world with id 0.
  std::optional<int64_t> WorldId;
};

struct ShopItemData {
  // The type needs its namespace, because the member of the same name hides the plain name in this
  // struct. CurrencyItemId below depends on that too.
  KitloCore::ItemId ItemId{};
  uint8_t DecorId = 0, PotionLvl = 0;
  int32_t Count = 0, Price = 0;
  bool TopSeller = false;
  KitloCore::ItemId CurrencyItemId{};
  uint8_t CurrencyDecorId = 0;
};

struct ShopSkinData {
  std::string ProductName;
  int32_t Price = 0;
  KitloCore::CloneId GameType{};
  bool IsWoman = false;
  int32_t SkinIndex = 0;
};

// The numbers are fixed explicitly, so a new kind needs a number of its own and must not shift the
// others.
QEL_ENUM(ProductType, int32_t, Unknown = 0, Skins = 1, Coins = 2, RandomCoins = 3, Resource = 4)
struct RewardData {
  // Has to be declared, because the constructor below would otherwise suppress it.
  RewardData() = default;
  // Sets only the amount; ProductType stays zero, which is Unknown.
  explicit RewardData(int32_t value) : Value(value) {}

  Balancer::ProductType ProductType{};
  int32_t Value = 0;
};

struct ClientPromoData {
  std::string Name, ImageUrl, ImageHDUrl, IconUrl, ShopUrl;
  int32_t WindowVariant = 0;
};

struct WorldAddress {
  std::string Host;
  // All ports belong to the one Host above.
  std::vector<int32_t> Ports;
};

struct SpectatorModeParameters {
  bool IsBuildingEnabled = false;
};

using MultiplayerModesStatus = std::map<KitloCore::MultiplayerType, KitloCore::MultiplayerStatus>;

// --- Accounts and devices

struct AuthData : BaseData {
  using BaseData::BaseData;
  std::string PublicKey, Name;
  KitloCore::Provider Provider{};
  std::string PrivateKey;
  // Empty means that no type was given; a plain enum would show its zero value instead.
  std::optional<KitloCore::CloneId> GameType;
  std::string Version;
  bool Forced = false;
  std::optional<KitloCore::SyncAction> SyncAction;
  // A member by value, so it exists even if nothing filled it; then its name is empty, its coins
  // are 0 and its WorldId has no value.
  Balancer::CloudData CloudData;
  bool IsMultiplayerSpectatorEnabled = false;
  KitloCore::MultiplayerStatus MultiplayerSpectatorStatus{};
  Quarvo::InfoPanelData InfoPanelData;
  MultiplayerModesStatus MultiplayerModesStatuses;
  std::string EggWarsTutorial;
  KitloCore::SeasonEventType SeasonEventType{};
};

struct CloneData : BaseData {
  using BaseData::BaseData;
  std::optional<KitloCore::CloneId> GameType;
  int32_t Performance = 0;
};

struct VersionStateData : BaseData {
  using BaseData::BaseData;
  KitloCore::VersionState VersionState{};
};

// Has no constructor that takes an action, as the constructors of BaseData are not inherited here.
// Create it empty, then set Action and RequestId.
struct NickNameData : BaseData {
  std::vector<std::string> Names;
};

struct OnlineData : BaseData {
  uint32_t PlayersOnline = 0;
  std::vector<std::string> PublicKeys;
};

// A part without a head of its own; the OnlineSpectatorsData around it carries the action and the
// request id.
struct WorldOnlineData {
  int64_t WorldId = 0;
  int32_t Online = 0;  // players there now
};
struct OnlineSpectatorsData : BaseData {  // of the worlds on one server
  std::string ServerId;
  std::vector<WorldOnlineData> WorldOnlineDatas;
};

QEL_ENUM(AnalyticAction, int32_t, None = 0, SecondLaunching = 1, ButtonClick = 2, BuildBlock = 3, DestroyBlock = 4,
         UseBlock = 5, PlayerMoved = 6, InterstitialShowed = 7)
struct AnalyticData : BaseData {
  int64_t Tick = 0;
  // Starts as None, since zero is the first value of the enum.
  Balancer::AnalyticAction AnalyticAction{};
  std::string AnalyticDescription;
};

struct CustomAnalyticsData : BaseData {
  bool Enabled = false;
};

// --- Coins, shop, adverts, news

struct CoinsData : BaseData {
  // Takes the request id from the caller, so that an answer can repeat the id of its question. It
  // must not become explicit, or the braced return in Create no longer compiles.
  CoinsData(Actions action, std::string requestId, int32_t coins)
      : BaseData(action, std::move(requestId)), CoinsCount(coins) {}
  // For a new question, as it draws a fresh id. It hides BaseData::Create, which would return a
  // bare BaseData without coins.
  static CoinsData Create(Actions action, int32_t coins) { return {action, NewRequestId(), coins}; }
  // Needs no default, because the only constructor sets it.
  int32_t CoinsCount;
};

QEL_ENUM(TransactionState, int32_t, Open = 0, Sent = 1, Confirmed = 2, Rejected = 3)
struct ITransactionData {
  // These fields form a second base beside BaseData, so code can handle a transaction without
  // knowing its record. There is no virtual destructor here, so do not delete a record through a
  // pointer to this base.
  std::string TransactionId, Payload;
  TransactionType Type{};
  TransactionState State{};
};
struct CoinsTransactionData : BaseData, ITransactionData {
  CoinsTransactionData(Actions action, std::string requestId) : BaseData(action, std::move(requestId)) {}
  // Sets only the head; the id, payload, type and state of the transaction are left for the
  // caller. State starts as Open.
  static CoinsTransactionData Create(Actions action) { return {action, NewRequestId()}; }
};
// Starts with an empty request id and a zero action, unlike CoinsTransactionData, which demands
// both.
struct MockTransactionData : BaseData, ITransactionData {};

struct AvailableProductData : BaseData {
  using BaseData::BaseData;
  std::vector<ShopItemData> ResourcesData;
  std::vector<ShopSkinData> SkinsData;
  // Kept optional so that a missing version is not taken for version 0.
  std::optional<int32_t> ShopVersion;
};

// Both parts are present in each purchase; the one that was not filled holds zeros and empty
// strings.
struct PurchaseData : BaseData {
  Balancer::ShopItemData ShopItemData;
  Balancer::ShopSkinData ShopSkinData;
};

struct PurchaseBlueprintData : BaseData {
  std::string BlueprintId;
};

struct AdvertisingData : BaseData {
  using BaseData::BaseData;
  Quarvo::AdvertisingType AdvertisingType{};
  bool EnableRewardedVideo = false;
  int32_t RewardCost = 0;
  // These switches start off, like EnableRewardedVideo, so a record that nobody filled enables no
  // adverts.
  bool EnableBanner = false, InterstitialEnabled = false, SkipableVideoEnabled = false, IsYandexEnabled = false;
  int32_t Peer2PeerAdsTimeoutInSeconds = 0;
};

struct NewPromoData : BaseData {
  // WindowVariant also exists in each ClientPromoData; nothing here keeps the two equal.
  int32_t Version = 0, WindowVariant = 0;
  std::vector<ClientPromoData> PromoDatas;
};

struct NewsData : BaseData {
  int64_t Key = 0;
  std::string Language, Info;
};

struct DailyRewardData : BaseData {
  using BaseData::BaseData;
  // Starts false, so an unfilled record offers no reward to claim.
  bool CanClaim = false;
  int32_t CurrentDay = 0;
  int64_t TimeLeft = 0;
  std::vector<RewardData> Rewards, FutureRewards;
};

struct QuestsData : BaseData {
  std::vector<int32_t> QuestIds;
};

// --- Worlds and who may enter them

struct InitWorldData : BaseData {
  using BaseData::BaseData;
  // World ids have 32 bits here but 64 in CloudData and WorldOnlineData, so a copy from there
  // narrows the number.
  int32_t WorldId = 0;
  // Optional fields in this record tell "not given" from a real zero or false. Check them before
  // use.
  std::optional<int32_t> DataVersion, BiomeMapVersion;
  std::string WorldName;
  std::optional<KitloCore::GameType> GameType;
  std::optional<KitloCore::WorldType> WorldType;
  std::optional<KitloCore::WorldStatus> WorldStatus;
  std::optional<int64_t> Seed;
  // Not optional, unlike the enums above: a level that was not given looks like the one with value
  // zero.
  KitloCore::WorldAccessLevel WorldAccessLevel{};
  std::vector<WorldDataAccess> WorldAccesses;
  std::optional<bool> IsNew;
  std::optional<int32_t> OnlineCount, MaxOnlineCount;
  std::optional<KitloCore::LevelDifficulty> LevelDifficulty;
  LegacyPlayer Owner;
};

struct FindWorldsData : BaseData {
  using BaseData::BaseData;
  // Each element is a full record with its own action and request id. Only the head of the outer
  // record belongs to the search itself.
  std::vector<InitWorldData> WorldsData;
  int32_t WorldId = 0;
  std::string WorldName;
};

struct OpenData : BaseData {
  int32_t WorldId = 0;
};

struct DeleteWorldData : BaseData {
  int32_t WorldId = 0;
  std::string WorldName, PublicKey;
};

struct PermissionsData : BaseData {
  using BaseData::BaseData;
  int32_t WorldId = 0;
  LegacyPlayer Player;
  KitloCore::AccessMode AccessMode{};
  // Has three states: yes, no and not given. Testing the optional itself only tells whether there
  // is an answer.
  std::optional<bool> IsLocal;
};

struct NotificationData : BaseData {
  KitloCore::NotificationAction NotificationAction{};
  std::string WorldName;
  int32_t WorldId = 0;
  std::string PlayerName, PlayerPublicKey;
  KitloCore::AccessMode AccessMode{};
};

// Bundles what identifies a running world: its server, its id and the address with host and ports.
// Building by spectators is off unless SpectatorMode says otherwise.
struct ServerGameData : BaseData {
  std::string ServerId;
  int32_t WorldId = 0;
  KitloCore::WorldStatus WorldStatus{};
  Balancer::WorldAddress WorldAddress;
  SpectatorModeParameters SpectatorMode;
  KitloCore::MultiplayerType MultiplayerType{};
};

// --- Friends

struct FriendData : BaseData {
  LegacyPlayer PlayerData;
  std::optional<KitloCore::FriendStatus> FriendStatus;
  bool IsOnline = false;
  int64_t LastOnline = 0;  // UTC ticks
  // Exists for an offline friend too, then with WorldId 0 unless it was filled, so look at
  // IsOnline first.
  InitWorldData OnlineWorld;
  std::vector<InitWorldData> WorldsData;
};

struct FriendsData : BaseData {
  // Every friend carries a BaseData head and whole world records, which makes copies of this list
  // costly.
  std::vector<FriendData> Friends;
};

struct SearchData : BaseData {
  using BaseData::BaseData;
  std::string Entry;
  std::vector<LegacyPlayer> Players;
};

// --- Shared worlds and plans

struct BanData : BaseData {
  // The check runs only here. Action stays a public field, so a later assignment is not checked.
  BanData(Actions action, std::string worldId);  // std::invalid_argument unless the action is a ban
  std::string Id;
};

struct CacheInfoData : BaseData {
  // Draws a random id on each default construction. To build an answer, overwrite RequestId with
  // that of the question.
  CacheInfoData() : BaseData(Actions::CacheInfo, NewRequestId()) {}
  std::string ToString() const override;
  KitloCore::DataType DataType{};
  int32_t CacheVersion = 0;
  // Missing values appear as "null" in ToString, so they can be told from empty ones in a log.
  std::optional<std::string> CacheDigest, CacheUrl, DisabledCategoryTabs, EnabledCategoryTabs;
};

struct AssetBundlesData : BaseData {  // where the bundles of sounds, skins and creatures lie
  // Fixes the action and draws a new id, so a default-constructed record is a complete question.
  AssetBundlesData() : BaseData(Actions::GetAssetBundleInfo, NewRequestId()) {}
  std::string ToString() const override;
  std::optional<std::string> Url, Hash;
  uint32_t CRC = 0;
  int64_t MaxCacheSize = 0;
};

// Worlds and plans share these fields; the action set by the derived record tells which kind Id
// belongs to.
struct RateSharedDataBase : BaseData {
  using BaseData::BaseData;
  std::string Id;
  bool Download = false, Like = false;
};
struct RateSharedWorldData : RateSharedDataBase {
  // Passes no request id, so RequestId stays empty until the caller sets it; the same holds for
  // RateSharedBlueprintData.
  RateSharedWorldData() : RateSharedDataBase(Actions::RateSharedWorld) {}
};
struct RateSharedBlueprintData : RateSharedDataBase {
  RateSharedBlueprintData() : RateSharedDataBase(Actions::RateSharedBlueprint) {}
};

struct UploadSharedWorld : BaseData {
  using BaseData::BaseData;
  std::string Id, Name;
  KitloCore::UploadSharedWorldPhase Phase{};
  // Separate from the length of Data; nothing here ties the two together, so whoever fills the
  // record sets both.
  int32_t Size = 0;
  int64_t ChangedBlocksCount = 0;
  std::vector<uint8_t> Data;
  // Starts false, so an answer has to state success explicitly.
  bool Success = false;
  std::string FolderName, ServerUrl;
};

}  // namespace Qel::Quarvo::Balancer
