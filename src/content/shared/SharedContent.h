// What worlds, building plans and furniture packs have in common on their way to and from other players.
//
// `Item` is GameData, Blueprint or FurnitureBundle, `Info` its record at the service. Controllers live as long as the
// program, while screens and worlds come and go: callbacks hold a Ref to what they touch. Main thread, unless marked.
#pragma once

#include <concepts>
#include <cstddef>
#include <filesystem>
#include <functional>
#include <memory>
#include <optional>
#include <stdexcept>
#include <string>
#include <utility>
#include <vector>

#include "kitlo/enums/CatalogueTypes.h"
#include "shell/ports/PregeneratedWorldsController.h"

namespace Qel::Quarvo {

struct PackProgress;

class FailedOperationException : public std::runtime_error {
 public:
  explicit FailedOperationException(const std::string& message, bool aborted = false)
      : runtime_error(message), Aborted(aborted) {}

  const bool Aborted;  // by the player
};

struct InfoData {  // what is known of an item that has been packed: its "info.json"
  std::string WorldName;
  int64_t Size = 0;  // bytes of all parts
  int32_t BlocksCount = 0;
  std::string PregenId, IconDigest;
};

template <class T>
struct ExtendedInfoContainer {
  std::vector<T> Data;
};

class IOperationResult {  // how a transfer has ended
 public:
  virtual ~IOperationResult() = default;

  virtual bool Success() const = 0;
  virtual bool Aborted() const = 0;  // by the player
  virtual const std::string& ErrorMessage() const = 0;
};

class OperationResult final : public IOperationResult {
 public:
  bool Success() const override { return _success; }
  bool Aborted() const override { return _aborted; }
  const std::string& ErrorMessage() const override { return _errorMessage; }

  void SetSuccess(bool value) { _success = value; }
  void SetAborted(bool value) { _aborted = value; }
  void SetErrorMessage(std::string value) { _errorMessage = std::move(value); }

 private:
  bool _success = false, _aborted = false;
  std::string _errorMessage;
};

struct DisposableStab {
  void Dispose() {}
};

// Items whose copy can be sent while the player changes his own.
template <class T>
concept ICopy = requires(const T& item) {
  { item.Copy() } -> std::same_as<T>;
};

template <class Item, class Info>
class IDataController {
 public:
  virtual ~IDataController() = default;

  virtual std::string GetIconDigest(const Item& data) const = 0;
  virtual std::string GetUniqueId(const Item& data) const = 0;  // at the service
  virtual std::string GetDataName(const Item& data) const = 0;  // may have a suffix that begins with "$"
  virtual Info GetDataInfo(const Item& data) const = 0;
};

// Packs and unpacks the files of an item, and says where they lie.
template <class Item>
class IPackController {
 public:
  using Path = std::filesystem::path;
  using PlaceOfFile = std::function<Path(const std::string& pakFileName, const std::string& fileName)>;

  virtual ~IPackController() = default;

  // --- Any thread
  virtual InfoData Pack(const Item& data, bool forEditor, bool caching) = 0;  // into its pack folder; throws
  virtual std::optional<std::vector<std::byte>> GetScreenshot(const Item& data, const std::string& fileName,
                                                              bool caching) const = 0;
  virtual void Unpack(const Path& packPath, const PlaceOfFile& getFilePath) = 0;  // throws FailedOperationException
  // How far Unpack has come. Its caller restarts it before.
  virtual PackProgress* Unpacking() { return nullptr; }
  virtual bool StopUnpacking() = 0;  // false: that has been asked for already

  virtual Path GetPakDirectoryPath(const Item& data, bool caching) const = 0;
  Path GetPakFilePath(const std::string& fileName, const Item& data, bool caching) const {
    return GetPakDirectoryPath(data, caching) / fileName;
  }
};

}  // namespace Qel::Quarvo
