// The members of all records that travel to and from the online services, as JSON names them; see JsonForm.h.
#pragma once

#include "services/rest/JsonForm.h"
#include "shell/records/DeclaredRecords.h"
#include "shell/records/ServiceAnswers.h"
#include "shell/records/ServiceRequests.h"

namespace Qel::Quarvo {

// clang-format off
// --- Parts of others

template <class F> void Form(F& f, ShopItem& m) {
  // Each call returns the reader or writer itself, so the calls chain, and a written object lists
  // its members in this order. The quoted text is the name in the JSON: renaming the C++ member
  // leaves the exchange as it is, while changing the text changes what is sent and looked for.
  f("Id", m.Id)("ItemId", m.ItemId)("DecorId", m.DecorId)("Count", m.Count)("Price", m.Price)("TopSeller", m.TopSeller)
   ("PotionLvl", m.PotionLvl)("CurrencyItemId", m.CurrencyItemId)("CurrencyDecorId", m.CurrencyDecorId)
   ("IsCraftItem", m.IsCraftItem);
}
// Gender and SkinIndex together identify a skin: BuySkin in RestApiClient.cpp compares both and
// then sets IsPurchased in the remembered list. That flag can therefore be newer than the answer
// it was read from.
template <class F> void Form(F& f, ShopSkin& m) {
  f("Name", m.Name)("Price", m.Price)("Gender", m.Gender)("SkinIndex", m.SkinIndex)("IsPurchased", m.IsPurchased);
}
template <class F> void Form(F& f, LocalizedString& m) { f("Language", m.Language)("Value", m.Value); }
template <class F> void Form(F& f, Promo& m) {
  f("Name", m.Name)("ImageUri", m.ImageUri)("IconUri", m.IconUri)("ShopUri", m.ShopUri);
}
template <class F> void Form(F& f, TabCategory& m) {
  f("Id", m.Id)("Category", m.Category)("Localization", m.Localization)("IconUri", m.IconUri)
   ("IconDigest", m.IconDigest)("SortingOrder", m.SortingOrder)("Disabled", m.Disabled);
}
template <class F> void Form(F& f, WorldOnline& m) { f("WorldId", m.WorldId)("Online", m.Online); }
template <class F> void Form(F& f, ApiError& m) { f("ErrorCode", m.ErrorCode)("ExtraMessage", m.ExtraMessage); }

// The common head of the records for shared worlds, blueprints and furniture. UniqeId must keep
// this spelling in the quotes: the lookup forgives a difference in case, not in letters, and the
// member would silently stay unset.
template <class F> void Form(F& f, SharedInfo& m) {
  f("UniqeId", m.UniqeId)("Name", m.Name)("Url", m.Url)("Size", m.Size)("ServerIconDigest", m.ServerIconDigest)
   ("Index", m.Index)("Likes", m.Likes)("Downloads", m.Downloads)("ServerVersion", m.ServerVersion);
}
template <class F> void Form(F& f, SharedWorldInfo& m) {
  // The cast picks the form of the base; without it this form would call itself without end. The
  // base writes into the same object, so its members stand beside the others and are not nested.
  Form(f, static_cast<SharedInfo&>(m));
  f("OwnerPublicKey", m.OwnerPublicKey)("OwnerId", m.OwnerId);
}
template <class F> void Form(F& f, SharedBlueprintInfo& m) {
  // As above, the members of the base come first. IsPurchased is read from the service and later
  // also set in memory by SetPurchased, after a purchase or an unlocking.
  Form(f, static_cast<SharedInfo&>(m));
  f("Category", m.Category)("CategorySortingIndex", m.CategorySortingIndex)("BlocksCount", m.BlocksCount)
   ("Free", m.Free)("Price", m.Price)("IsPurchased", m.IsPurchased);
}
template <class F> void Form(F& f, SharedFurnitureInfo& m) {
  Form(f, static_cast<SharedInfo&>(m));
  f("OwnerPublicKey", m.OwnerPublicKey)("FurnitureCount", m.FurnitureCount);
}
// A list of its own and not built on SharedInfo, because the names differ: Id and IconDigest here,
// UniqeId and ServerIconDigest there.
template <class F> void Form(F& f, SharedWorldModerationInfo& m) {
  f("Id", m.Id)("Name", m.Name)("Url", m.Url)("IconDigest", m.IconDigest)("Minigame", m.Minigame)
   ("ServerVersion", m.ServerVersion)("MinVersion", m.MinVersion)("MaxVersion", m.MaxVersion)("ServerUrl", m.ServerUrl);
}
template <class F> void Form(F& f, FurnitureModerationInfo& m) {
  f("Id", m.Id)("Name", m.Name)("Url", m.Url)("IconDigest", m.IconDigest)("ServerVersion", m.ServerVersion)
   ("MinVersion", m.MinVersion)("MaxVersion", m.MaxVersion)("ServerUrl", m.ServerUrl)("SortingId", m.SortingId);
}

// --- Answers

template <class F> void Form(F& f, ErrorViewModel& m) { f("Errors", m.Errors); }
template <class F> void Form(F& f, CoinsViewModel& m) { f("Coins", m.Coins); }
template <class F> void Form(F& f, TokenViewModel& m) { f("Token", m.Token); }
template <class F> void Form(F& f, LoginViewModel& m) {
  // The bases nest: RegisterViewModel calls this form, which calls that of TokenViewModel. A
  // registration answer is thus one flat object with Token, then UserName, Coins and Role, then
  // Login and Password.
  Form(f, static_cast<TokenViewModel&>(m));
  f("UserName", m.UserName)("Coins", m.Coins)("Role", m.Role);
}
template <class F> void Form(F& f, RegisterViewModel& m) {
  Form(f, static_cast<LoginViewModel&>(m));
  f("Login", m.Login)("Password", m.Password);
}
template <class F> void Form(F& f, DailyRewardViewModel& m) {
  // TimeLeft is a count of ticks in the record but a text in the JSON: "01:30:00" stands for 5,400
  // seconds, which is 54,000,000,000 ticks.
  f("CanClaim", m.CanClaim)("CurrentDay", m.CurrentDay)("TimeLeft", TimeSpan{m.TimeLeft})("Rewards", m.Rewards);
}
template <class F> void Form(F& f, NicknamesViewModel& m) { f("Nicknames", m.Nicknames); }
template <class F> void Form(F& f, SocialViewModel& m) {
  // An address that the answer leaves out or gives as null raises no error and keeps its default,
  // so users of the record must allow for absent ones.
  f("FacebookUri", m.FacebookUri)("TwitterUri", m.TwitterUri)("InstagramUri", m.InstagramUri)("RedditUri", m.RedditUri)
   ("QuoraUri", m.QuoraUri)("YoutubeUri", m.YoutubeUri)("VkUri", m.VkUri)("ForumUri", m.ForumUri)("WikiUri", m.WikiUri)
   ("WebsiteUri", m.WebsiteUri)("SupportUri", m.SupportUri)("PublisherUri", m.PublisherUri);
}
template <class F> void Form(F& f, RateUsViewModel& m) { f("RateUsUrls", m.RateUsUrls); }
template <class F> void Form(F& f, MultiplayerVisibilityViewModel& m) {
  // The defaults in the record matter here: a member that the answer does not name keeps its
  // default, and an answer without text gives the defaults for all of them.
  f("SpectatorEnabled", m.SpectatorEnabled)("SnowballFightEnabled", m.SnowballFightEnabled)
   ("EggWarsEnabled", m.EggWarsEnabled)("BedWarsEnabled", m.BedWarsEnabled)("Peer2PeerEnabled", m.Peer2PeerEnabled)
   ("SkyWarsEnabled", m.SkyWarsEnabled)("WeaponFightEnabled", m.WeaponFightEnabled);
}
template <class F> void Form(F& f, AdvertisingViewModel& m) {
  // Peer2PeerAdsTimeoutInSeconds has no TimeSpan wrapper, so it is not exchanged as an hh:mm:ss
  // text the way TimeLeft is.
  f("AdvertisingType", m.AdvertisingType)("BannerEnabled", m.BannerEnabled)
   ("InterstitialEnabled", m.InterstitialEnabled)("RewardedVideoEnabled", m.RewardedVideoEnabled)
   ("YandexEnabled", m.YandexEnabled)("Reward", m.Reward)
   ("Peer2PeerAdsTimeoutInSeconds", m.Peer2PeerAdsTimeoutInSeconds);
}
template <class F> void Form(F& f, SeasonEventsViewModel& m) {
  // The wrapper chooses the ISO 8601 form. Passed bare, the int64_t would go to the overload for
  // whole numbers, which refuses a text.
  f("EventType", m.EventType)("EventEndDate", DateTime{m.EventEndDate});
}
template <class F> void Form(F& f, VersionStateViewModel& m) { f("VersionState", m.VersionState); }
template <class F> void Form(F& f, PromoViewModel& m) { f("PromoDatas", m.PromoDatas); }
template <class F> void Form(F& f, NewsViewModel& m) {
  f("Id", m.Id)("ImageUri", m.ImageUri)("Subject", m.Subject)("Content", m.Content)("NewsUri", m.NewsUri)
   ("Image", m.Image);
}
template <class F> void Form(F& f, ItemsShopViewModel& m) { f("Items", m.Items); }
template <class F> void Form(F& f, SkinsViewModel& m) { f("Skins", m.Skins); }
template <class F> void Form(F& f, TabCategoriesViewModel& m) { f("Categories", m.Categories); }
template <class F> void Form(F& f, MultiplayerHostViewModel& m) {
  f("Host", m.Host)("Port", m.Port)("MultiplayerType", m.MultiplayerType);
}
template <class F> void Form(F& f, MultiplayerOnlineViewModel& m) { f("Onlines", m.Onlines); }
template <class F> void Form(F& f, BenchmarkViewModel& m) { f("Worlds", m.Worlds); }
template <class F> void Form(F& f, AllBlueprintsIdsViewModel& m) { f("Ids", m.Ids); }
// Blueprint can stay empty after reading; UnlockBlueprint tests it before it uses the UniqeId
// inside.
template <class F> void Form(F& f, UnlockBlueprintViewModel& m) { f("Blueprint", m.Blueprint); }
template <class F> void Form(F& f, CacheInfoViewModel& m) {
  f("Version", m.Version)("Digest", m.Digest)("Url", m.Url)("DisabledCategoryTabs", m.DisabledCategoryTabs)
   ("EnabledCategoryTabs", m.EnabledCategoryTabs);
}
template <class F> void Form(F& f, UploadInitializeViewModel& m) {
  f("Id", m.Id)("Name", m.Name)("FolderName", m.FolderName)("ServerUrl", m.ServerUrl);
}
// Info is deduced, so this one form serves the pages of worlds, blueprints and furniture. The
// entries of Infos are then read by the form of their own type.
template <class F, class Info> void Form(F& f, SharedViewModel<Info>& m) { f("Infos", m.Infos); }
template <class F> void Form(F& f, SharedWorldModerationInfoViewModel& m) { f("Worlds", m.Worlds); }
template <class F> void Form(F& f, FurnitureModerationInfoViewModel& m) { f("Furniture", m.Furniture); }
// Read in two ways: as a single object for one blueprint, and as the entries of an outermost JSON
// list for RequestAllSharedBlueprintsInfo. Json::Parse accepts both, since it starts from
// Reader::Read and not from a form.
template <class F> void Form(F& f, SharedBlueprintModerationInfoViewModel& m) {
  f("Id", m.Id)("Name", m.Name)("Url", m.Url)("IconDigest", m.IconDigest)("ServerVersion", m.ServerVersion)
   ("AppVersion", m.AppVersion)("ServerUrl", m.ServerUrl)("CategoryId", m.CategoryId)("CategoryName", m.CategoryName)
   ("Free", m.Free)("Price", m.Price)("BlocksCount", m.BlocksCount)("Size", m.Size);
}

// --- Requests

template <class F> void Form(F& f, BaseAuthEditModel& m) {
  // Heads the bodies for login, registration and UpdateAuthorization. The last of these puts its
  // own ClientId into a copy, so a value set by its caller is not sent. Forms of requests run on
  // records whose const was cast away by Json::Print, so a form must name members and not assign
  // to them.
  f("ClientId", m.ClientId)("ProtocolVersion", m.ProtocolVersion);
}
template <class F> void Form(F& f, LoginEditModel& m) {
  Form(f, static_cast<BaseAuthEditModel&>(m));
  f("Login", m.Login)("Password", m.Password);
}
template <class F> void Form(F& f, RegisterEditModel& m) {
  // Built on BaseAuthEditModel and not on LoginEditModel: a registration sends no Login or
  // Password, while its answer, RegisterViewModel, has both.
  Form(f, static_cast<BaseAuthEditModel&>(m));
  f("Clone", m.Clone)("Provider", m.Provider);
}
template <class F> void Form(F& f, UpdateAuthorizationEditModel& m) {
  // With both bases the body holds ClientId, ProtocolVersion, Login, Password and ProviderKey, in
  // that order.
  Form(f, static_cast<LoginEditModel&>(m));
  f("ProviderKey", m.ProviderKey);
}
template <class F> void Form(F& f, CoinsEditModel& m) {
  f("TransactionId", m.TransactionId)("Type", m.Type)("Coins", m.Coins);
}
template <class F> void Form(F& f, ItemsShopBuyEditModel& m) { f("Id", m.Id); }
template <class F> void Form(F& f, SkinsBuyEditModel& m) { f("Item", m.Item); }
// Serves BuyBlueprint and StoreBlueprints alike; of the two, only BuyBlueprint goes on to mark
// these Ids as purchased in the remembered pages.
template <class F> void Form(F& f, BuyBlueprintsEditModel& m) { f("Ids", m.Ids); }
template <class F> void Form(F& f, QuestRewardsEditModel& m) { f("QuestIds", m.QuestIds); }
template <class F> void Form(F& f, UserNameEditModel& m) { f("UserName", m.UserName); }
template <class F> void Form(F& f, UploadSharedWorldInitializeEditModel& m) {
  f("Name", m.Name)("Size", m.Size)("ChangedBlocksCount", m.ChangedBlocksCount);
}
template <class F> void Form(F& f, UploadSharedWorldCompleteEditModel& m) { f("Id", m.Id)("IconDigest", m.IconDigest); }
template <class F> void Form(F& f, UploadFurnitureInitializeEditModel& m) {
  f("Name", m.Name)("Size", m.Size)("FurnitureCount", m.FurnitureCount);
}
template <class F> void Form(F& f, UploadFurnitureCompleteEditModel& m) { f("Id", m.Id)("IconDigest", m.IconDigest); }
template <class F> void Form(F& f, UpdateIconDigestEditModel& m) {
  f("WorldId", m.WorldId)("IconDigest", m.IconDigest);
}
template <class F> void Form(F& f, PublishSharedWorldEditModel& m) {
  f("WorldType", m.WorldType)("SourceWorldId", m.SourceWorldId)("TargetWorldId", m.TargetWorldId)
   ("WorldName", m.WorldName)("MinVersion", m.MinVersion);
}
template <class F> void Form(F& f, PublishSharedBlueprintEditModel& m) {
  // Unset members are not left out of the body: a number still at 0 is sent as 0 and an empty text
  // as null. A member added here therefore goes out with each such request, whether its caller
  // sets it or not.
  f("RequestId", m.RequestId)("TargetBlueprintId", m.TargetBlueprintId)("BlueprintName", m.BlueprintName)
   ("MinVersion", m.MinVersion)("IconDigest", m.IconDigest)("Size", m.Size)("BlocksCount", m.BlocksCount)
   ("CategoryId", m.CategoryId)("Free", m.Free)("Price", m.Price);
}
template <class F> void Form(F& f, PublishFurnitureEditModel& m) {
  f("FurnitureType", m.FurnitureType)("SourceFurnitureId", m.SourceFurnitureId)
   ("TargetFurnitureId", m.TargetFurnitureId)("FurnitureName", m.FurnitureName)("MinVersion", m.MinVersion)
   ("SortingId", m.SortingId);
}
template <class F> void Form(F& f, UpdateSharedWorldScreenshotEditModel& m) {
  f("WorldId", m.WorldId)("Folder", m.Folder)("FileName", m.FileName)("ServerUrl", m.ServerUrl)("Version", m.Version)
   ("IconDigest", m.IconDigest);
}
template <class F> void Form(F& f, UpdateSharedBlueprintScreenshotEditModel& m) {
  // Unlike the screenshot records for worlds and furniture, this one carries no Version.
  f("BlueprintId", m.BlueprintId)("Folder", m.Folder)("FileName", m.FileName)("ServerUrl", m.ServerUrl)
   ("IconDigest", m.IconDigest);
}
template <class F> void Form(F& f, UpdateFurnitureScreenshotEditModel& m) {
  f("FurnitureId", m.FurnitureId)("Folder", m.Folder)("FileName", m.FileName)("ServerUrl", m.ServerUrl)
   ("Version", m.Version)("IconDigest", m.IconDigest);
}
template <class F> void Form(F& f, UpdateSharedBlueprintMetaDataEditModel& m) {
  f("BlueprintId", m.BlueprintId)("Name", m.Name)("AppVersion", m.AppVersion)("Free", m.Free)("Price", m.Price);
}
template <class F> void Form(F& f, BlueprintCache& m) { f("Digest", m.Digest)("AppVersion", m.AppVersion); }
template <class F> void Form(F& f, UpdateSharedBlueprintCacheEditModel& m) {
  f("RequestId", m.RequestId)("Caches", m.Caches);
}

// --- Records that no call sends or receives

template <class F> void Form(F& f, TokenEditModel& m) { f("Uid", m.Uid)("Secret", m.Secret)("ClientId", m.ClientId); }
template <class F> void Form(F& f, AdvertisingEditModel& m) { f("Performance", m.Performance); }
// ClaimDailyReward reads its answer as a CoinsViewModel, not as this record, though the JSON
// member has the same name. The same holds for RequestCoinsForQuests and the record below.
template <class F> void Form(F& f, ClaimDailyRewardViewModel& m) { f("Coins", m.Coins); }
template <class F> void Form(F& f, QuestRewardsViewModel& m) { f("Coins", m.Coins); }
namespace Declared {
// Reader and Writer find a form through the namespace of its record, so a form for a record of
// Declared has to stand in Declared as well.
template <class F> void Form(F& f, QuestReward& m) {
  f("QuestId", m.QuestId)("ExperienceAmount", m.ExperienceAmount)("GoldAmount", m.GoldAmount);
}
}  // namespace Declared
template <class F> void Form(F& f, UserInfoViewModel& m) { f("UserName", m.UserName); }
template <class F> void Form(F& f, AssetBundlesViewModel& m) {
  f("Url", m.Url)("Hash", m.Hash)("Crc", m.Crc)("MaxCacheSize", m.MaxCacheSize);
}
// clang-format on

}  // namespace Qel::Quarvo
