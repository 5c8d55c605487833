// Furniture packs on this device and what the online service says of them. Main thread.
//
// Each pack has a folder that bears its token. What cannot be read stays where it is, and is left out with a line in
// the log.
#pragma once

#include <functional>
#include <map>
#include <string>

#include "content/packs/FurnitureBundle.h"
#include "engine/base/Words.h"
#include "helpers/paths/PathHelper.h"
#include "shell/ports/IRestApiClient.h"

namespace Qel::Quarvo::Furniture::FurnitureHelper {

struct IgnoringCase {
  bool operator()(const std::string& a, const std::string& b) const { return Engine::ToLower(a) < Engine::ToLower(b); }
};
using PackList = std::map<std::string, FurnitureBundlePtr, IgnoringCase>;  // by the names of their folders

// --- Packs on this device. Lists hold no models: load a single pack when it is shown or installed.
std::map<std::string, PathHelper::Path> GetFurniturePathes(bool cached = false);
PackList GetFurniture(bool local);                                 // one's own, or those that were downloaded
FurnitureBundlePtr GetLocalFurnitureById(const std::string& id);   // null: none
FurnitureBundlePtr GetCachedFurnitureById(const std::string& id);  // own or downloaded, or one of the game

// --- Packs and the online service
bool CanBeLiked(const ClientSharedFurnitureInfo& info);
// Makes a furniture pack of downloaded files, which lie in `folder`. Null: the pack cannot be read. Any thread.
FurnitureBundlePtr UpdateDownloadedFurnitureBundle(const FurnitureBundle& data, const SharedFurnitureInfo& worldInfo,
                                                   const PathHelper::Path& folder);
void ApplyServerChangesFrom(FurnitureBundle& pack, const FurnitureBundle& serverInfo);

// Sends a like for a pack, if `liked`. `reviewAction` notes in the pack that it has been judged; the caller runs it
// when he sees fit. Null: no request was sent.
using OnPack = std::function<void(const FurnitureBundlePtr&)>;  // null: the pack is not on this device
RestRequest MarkAsReviewed(bool liked, const std::string& token, const OnPack& onRequestSucceded,
                           const std::function<void()>& onRequestFailed, std::function<void()>& reviewAction);

}  // namespace Qel::Quarvo::Furniture::FurnitureHelper
