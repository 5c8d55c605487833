// A furniture pack: some models with their pictures, under one name. One's own pack is named by a Guid, one from the
// online service by its number there, and those that come with the game by a word. Plain data, any thread.
//
// Lists hold packs without models; Manifest.Count tells how many there are.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "content/packs/FurnitureBundleManifest.h"
#include "furniture/FurnitureInfo.h"
#include "shell/records/SharedContent.h"

namespace Qel::Engine {
class Bitmap;
}

namespace Qel::Quarvo {

struct FurnitureBundle;
using FurnitureBundlePtr = std::shared_ptr<FurnitureBundle>;

struct FurnitureBundle {
  int32_t BundleVersion = 1;
  std::string Name;
  std::vector<FurnitureInfo> Furniture;
  std::vector<std::vector<uint8_t>> IconsBytes;  // a PNG file for each model
  FurnitureBundleManifest Manifest;              // made anew with each save
  std::string LocalToken;
  std::shared_ptr<const Engine::Bitmap> Texture;  // its picture, if it was made just now
  int64_t CreationTime = 0;                       // ticks, UTC
  bool CanBeUploaded = false;
  ClientSharedFurnitureInfo SharedInfo;

  const std::string& Token() const { return IsUser() ? LocalToken : SharedInfo.UniqeId; }
  void SetToken(std::string token) { (IsUser() ? LocalToken : SharedInfo.UniqeId) = std::move(token); }
  const std::string& UploadedWithToken() const { return IsUser() ? _uploadedWithToken : Token(); }
  void SetUploadedWithToken(std::string token) { _uploadedWithToken = std::move(token); }

  const std::string& IconDigest() const { return Manifest.Preview.Crc; }
  void SetIconDigest(std::string digest) { Manifest.Preview.Crc = std::move(digest); }
  const std::string& Author() const { return SharedInfo.OwnerPublicKey; }
  void SetAuthor(std::string author) { SharedInfo.OwnerPublicKey = std::move(author); }

  bool IsUser() const { return !SharedInfo.IsShared(); }  // not from the service
  bool IsOfGame() const;                                  // it came with the game, and never changes
  int Price() const { return 0; }
  KitloCore::FurnitureSortType SharedType() const { return SharedInfo.SharingType; }
  void SetSharedType(KitloCore::FurnitureSortType type) {  // of packs from the service alone
    if (!IsUser()) SharedInfo.SharingType = type;
  }

  const FurnitureBundleManifest& CreateManifest() { return Manifest = FurnitureBundleManifest::Create(*this); }
  void ApplyManifest(FurnitureBundleManifest manifest) { Manifest = std::move(manifest); }

  FurnitureBundle Copy() const { return *this; }
  std::string ToString() const;  // for logs

 private:
  std::string _uploadedWithToken;
};

}  // namespace Qel::Quarvo
