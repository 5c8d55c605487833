/*
 * Checks the action of a ban record while it is built, and turns two other records into text that
 * starts with what their base prints.
 */
#include "network/link/balancer/BalancerRecords.h"

#include <stdexcept>

namespace Qel::Quarvo::Balancer {

BanData::BanData(Actions action, std::string worldId) : BaseData(action), Id(std::move(worldId)) {
  // Throwing from the constructor means that a ban with any other action cannot be built.
  if (action != Actions::BanSharedWorld && action != Actions::BanUserForSharedWorld)
    throw std::invalid_argument("Invalid action!");
}

std::string CacheInfoData::ToString() const {
  // A missing value is printed as null, which tells it from an empty one, where nothing follows
  // the equals sign.
  const auto text = [](const std::optional<std::string>& value) { return value.value_or("null"); };
  return BaseData::ToString() + " DataType=" + KitloCore::ToString(DataType) +
         " CacheVersion=" + std::to_string(CacheVersion) + " CacheDigest=" + text(CacheDigest) +
         " CacheUrl=" + text(CacheUrl) + " DisabledCategoryTabs=" + text(DisabledCategoryTabs) +
         " EnabledCategoryTabs=" + text(EnabledCategoryTabs);
}

std::string AssetBundlesData::ToString() const {
  const auto text = [](const std::optional<std::string>& value) { return value.value_or("null"); };
  return BaseData::ToString() + " BundleUrl=" + text(Url) + " BundleHash=" + text(Hash) +
         " BundleCRC=" + std::to_string(CRC) + " MaxCacheSize=" + std::to_string(MaxCacheSize);
}

}  // namespace Qel::Quarvo::Balancer
