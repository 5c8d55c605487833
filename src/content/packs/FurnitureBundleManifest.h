// What "manifest.json" of a furniture pack says: whose pack it is, and which files belong to it. Plain data, any
// thread.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "helpers/paths/PathHelper.h"

namespace Qel::Quarvo {

struct FurnitureBundle;

struct CrcPathData {  // one file of the pack
  std::string Crc;    // its SHA-256 in hexadecimal digits; empty: not known yet
  std::string Path;   // its name in the folder of the pack
  int32_t Size = 0;

  void UpdateCrcFromBytes(std::span<const uint8_t> content);
  bool operator==(const CrcPathData&) const = default;
  std::string ToString() const;  // for logs
};

struct FurnitureBundleManifest {
  static constexpr std::string_view BundleManifestFileName = "manifest.json", BundleDataFilePath = "bundle.bin",
                                    BundlePreviewFilePath = "preview.jpg";  // holds a PNG file, despite its name

  std::string Token;  // of the pack; names its folder
  std::string Author;
  int32_t BuildVersion = 0, BundleVersion = 0;
  int32_t Count = 0;  // of its models
  CrcPathData Data, Preview;

  static FurnitureBundleManifest Create(const FurnitureBundle& bundle);

  // Reads the manifest of the pack in a folder. Nothing when there is none; throws as Parse does.
  static std::optional<FurnitureBundleManifest> Load(const std::string& token);
  static std::optional<FurnitureBundleManifest> Load(const PathHelper::Path& folder, std::string token);
  void Save(const PathHelper::Path& folder) const;  // std::runtime_error: it cannot be written

  // --- In the pack's own folder
  PathHelper::Path DataFilePath() const;
  PathHelper::Path PreviewFilePath() const;
  PathHelper::Path ManifestFilePath() const;

  std::string Print() const;     // "manifest.json"
  std::string ToString() const;  // for logs, in one line
  // Reads "manifest.json". Throws std::runtime_error for a damaged one, or one that names files outside the pack's
  // folder.
  static FurnitureBundleManifest Parse(std::string_view json, std::string token);

  bool operator==(const FurnitureBundleManifest&) const = default;
};

}  // namespace Qel::Quarvo
