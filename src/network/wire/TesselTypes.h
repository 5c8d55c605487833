// The types that a field of a player's state can have, with rules for comparing and sending them.
#pragma once

#include "network/wire/NetworkSerializerHelpers.h"

namespace Qel::Quarvo {

using KitloCore::ItemData;
using KitloCore::Vector3i;

// --- When a value counts as changed

template <class T>
struct ExactComparer {
  static bool Equals(const T& x, const T& y) { return x == y; }
  static int32_t GetHashCode(const T& value) { return int32_t(std::hash<T>()(value)); }
};
using Vector3iComparer = ExactComparer<Vector3i>;
using Int32Comparer = ExactComparer<int32_t>;
using BoolComparer = ExactComparer<bool>;
using StringComparer = ExactComparer<std::string>;

struct FloatComparer : ExactComparer<float> {
  static bool Equals(float x, float y) { return std::abs(x - y) < 0.01f; }  // so that tiny changes are not sent
};

struct Vector3Comparer {
  static bool Equals(Engine::Vec3 x, Engine::Vec3 y) { return x == y; }
  static int32_t GetHashCode(Engine::Vec3 v) { return KitloCore::Vector3f(v.x, v.y, v.z).GetHashCode(); }
};

struct ItemDataComparer {
  static bool Equals(const ItemData& x, const ItemData& y);  // ignores MetaData, which is not sent
  static bool IsEqual(const std::optional<std::vector<KitloCore::EnchantElement>>& left,
                      const std::optional<std::vector<KitloCore::EnchantElement>>& right) {
    return left == right;
  }
  static int32_t GetHashCode(const ItemData& value);
};

// --- How values are sent

template <class T>
struct PlainSerializer {
  static void Serialize(const T& value, UdpPacket& packet) { packet.Write(value); }
  static void Deserialize(T& value, UdpPacket& packet) { packet.Read(value); }
};
using BoolNetworkSerializer = PlainSerializer<bool>;
using FloatNetworkSerializer = PlainSerializer<float>;
using Int32NetworkSerializer = PlainSerializer<int32_t>;
using Vector3iNetworkSerializer = PlainSerializer<Vector3i>;
using Vector3NetworkSerializer = PlainSerializer<Engine::Vec3>;
using StringNetworkSerializer = PlainSerializer<std::string>;

struct ItemDataNetworkSerializer {
  static void Serialize(const ItemData& value, UdpPacket& packet) {
    NetworkSerializerHelpers::Serialize(value, packet);
  }
  static void Deserialize(ItemData& value, UdpPacket& packet) {
    value = NetworkSerializerHelpers::DeserializeItemData(packet);
  }
};

// --- The rules of each type. Fields of other types do not compile.

template <class T>
struct TesselTypes;

template <class C, class S>
struct TesselType {
  using Comparer = C;
  using Serializer = S;
};

// clang-format off
template <> struct TesselTypes<Vector3i> : TesselType<Vector3iComparer, Vector3iNetworkSerializer> {};
template <> struct TesselTypes<float> : TesselType<FloatComparer, FloatNetworkSerializer> {};
template <> struct TesselTypes<int32_t> : TesselType<Int32Comparer, Int32NetworkSerializer> {};
template <> struct TesselTypes<bool> : TesselType<BoolComparer, BoolNetworkSerializer> {};
template <> struct TesselTypes<ItemData> : TesselType<ItemDataComparer, ItemDataNetworkSerializer> {};
template <> struct TesselTypes<std::string> : TesselType<StringComparer, StringNetworkSerializer> {};
template <> struct TesselTypes<Engine::Vec3> : TesselType<Vector3Comparer, Vector3NetworkSerializer> {};
// clang-format on

namespace TesselComparersFactory {
template <class T>
using GetComparer = typename TesselTypes<T>::Comparer;
}
namespace TesselNetworkSerializerFactory {
template <class T>
using GetNetworkDataSerializer = typename TesselTypes<T>::Serializer;
}

// The value of a field before it is set. It is never sent by itself.
template <class T>
T DefaultOf() {
  return T{};
}
template <>
inline ItemData DefaultOf<ItemData>() {
  return {.Enchantments = std::nullopt};
}

}  // namespace Qel::Quarvo
