// What the program reads from the folder "assets" beside it, each thing once and shared by counting. Main thread.
//
// Paths have no extension, use "/" and match letter case: "Art/Atlases/ItemsAtlas". The folder that owns an asset type
// registers how it is read; this one only knows Bytes (platform/Files.h): any file, the first one of that name.
// LoadAsync.h loads without keeping the frame waiting.
#pragma once
#include <cstddef>
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <typeindex>
#include <typeinfo>
#include <utility>
#include <vector>

namespace Qel::Engine {

// Where assets lie: that folder, or a bundle.
class AssetFiles {
 public:
  virtual ~AssetFiles() = default;
  virtual std::vector<std::byte> ReadFile(std::string_view pathWithExtension) const = 0;  // empty if absent; any thread

  // For readers that need another asset: the one that is loaded from that path, else the one that `make` gives, which
  // then counts as loaded from there. Main thread.
  template <class T>
  std::shared_ptr<T> Share(std::string_view path, const std::function<std::shared_ptr<T>()>& make) {
    return std::static_pointer_cast<T>(ShareAny(typeid(T), path, make));
  }
  virtual std::shared_ptr<void> ShareAny(std::type_index type, std::string_view path,
                                         const std::function<std::shared_ptr<void>()>& make) = 0;
};

struct AssetSource {
  std::string Path;  // as asked for, without extension
  std::vector<std::byte> Content;
  std::string Extension;           // ".png"
  std::shared_ptr<void> Prepared;  // what AssetType::Prepare gave
  AssetFiles* Files;               // the folder or bundle that it comes from
};

class AssetPtr;

struct AssetType {
  std::string Name;                                                            // for messages
  std::vector<std::string> Extensions;                                         // tried in this order; "*" takes any
  std::function<std::shared_ptr<void>(const AssetSource&)> Read;               // throws with a reason, or gives nothing
  std::function<std::shared_ptr<void>(const std::string& path)> Make = {};     // asked before files; may give nothing
  std::function<std::shared_ptr<void>(const std::string& path)> StandIn = {};  // for what is missing
  // The costly part before Read, such as decoding: on any thread. Throws like Read.
  std::function<std::shared_ptr<void>(const AssetSource&)> Prepare = {};
  std::function<std::vector<AssetPtr>(const std::shared_ptr<void>&)> Parts = {};  // assets that one of this type holds
};

// An asset of any type.
class AssetPtr {
 public:
  AssetPtr() = default;
  AssetPtr(std::string name, std::type_index type, std::shared_ptr<void> asset)
      : Name(std::move(name)), _type(type), _asset(std::move(asset)) {}
  template <class T>
  AssetPtr(std::string name, std::shared_ptr<T> asset) : AssetPtr(std::move(name), typeid(T), std::move(asset)) {}

  template <class T>
  std::shared_ptr<T> As() const {  // std::bad_cast when it is of another type
    if (_asset && _type != typeid(T)) throw std::bad_cast();
    return std::static_pointer_cast<T>(_asset);
  }
  std::type_index Type() const { return _type; }
  explicit operator bool() const { return _asset != nullptr; }
  long UseCount() const { return _asset.use_count(); }  // how many hold it

  std::string Name;

 private:
  std::type_index _type = typeid(void);
  std::shared_ptr<void> _asset;
};

namespace Resources {

// A missing asset gives its type's visible stand-in (pictures, sprites, materials) or null, and one log line.
template <class T>
std::shared_ptr<T> Load(std::string_view path);
template <class T>
std::shared_ptr<T> Find(std::string_view path);  // null when absent, no log line
template <class T>
std::vector<std::shared_ptr<T>> LoadAll(std::string_view folder);  // by name, without folders below

template <class T>
void Register(AssetType type);  // by the owner of T; a second one replaces the first
template <class T>
void Provide(std::string_view path, std::shared_ptr<T> asset);  // found under that path from now on; null: forget it
AssetFiles& Folder();                                           // for readers that have no AssetSource

std::vector<std::byte> ReadFile(std::string_view pathWithExtension);  // empty when absent; any thread
std::vector<std::string> List(std::string_view folder);               // names with extension, sorted; any thread
template <class T>
std::vector<std::shared_ptr<T>> Loaded();  // what is in memory now, in no order that means anything
void ReleaseUnused();                      // drops what nobody else holds
void Clear();                              // drops all; what is held lives on

namespace Detail {
std::shared_ptr<void> Load(std::type_index type, std::string_view path, bool mustExist);
std::vector<std::shared_ptr<void>> LoadAll(std::type_index type, std::string_view folder);
std::vector<std::shared_ptr<void>> Loaded(std::type_index type);
void Register(std::type_index type, AssetType how);
void Provide(std::type_index type, std::string_view path, std::shared_ptr<void> asset);
}  // namespace Detail

template <class T>
std::shared_ptr<T> Load(std::string_view path) {
  return std::static_pointer_cast<T>(Detail::Load(typeid(T), path, true));
}
template <class T>
std::shared_ptr<T> Find(std::string_view path) {
  return std::static_pointer_cast<T>(Detail::Load(typeid(T), path, false));
}
template <class T>
std::vector<std::shared_ptr<T>> LoadAll(std::string_view folder) {
  std::vector<std::shared_ptr<T>> all;
  for (auto& asset : Detail::LoadAll(typeid(T), folder)) all.push_back(std::static_pointer_cast<T>(std::move(asset)));
  return all;
}
template <class T>
std::vector<std::shared_ptr<T>> Loaded() {
  std::vector<std::shared_ptr<T>> all;
  for (auto& asset : Detail::Loaded(typeid(T))) all.push_back(std::static_pointer_cast<T>(std::move(asset)));
  return all;
}
template <class T>
void Register(AssetType type) {
  Detail::Register(typeid(T), std::move(type));
}
template <class T>
void Provide(std::string_view path, std::shared_ptr<T> asset) {
  Detail::Provide(typeid(T), path, std::move(asset));
}

}  // namespace Resources
}  // namespace Qel::Engine
