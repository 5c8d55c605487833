// Fields of a state that one player's device changes and all others follow. A field remembers whether it has changed
// since it was last sent; an unchanged one takes a single byte.
//
// All fields of a state share its lock, because the main thread sets them and the sending thread writes them. Setters
// lock it themselves; callers of Serialize and of the functions that mark fields must hold it. Values are set, read and
// received on the main thread only.
#pragma once

#include <mutex>
#include <span>
#include <utility>

#include "network/wire/TesselTypes.h"

namespace Qel::Quarvo {

template <class T>
class CompressedNetworkData;
template <class T>
class CompressedNetworkArrayData;
template <class T>
class TrackableNetworkData;

// Called when a value was received, not when it is set on this device. A subscriber must live longer than the field, or
// be removed before.
template <class T>
struct ICompressedNetworkDataSubscriber {
  virtual ~ICompressedNetworkDataSubscriber() = default;
  virtual void OnValueUpdated(CompressedNetworkData<T>& value) = 0;
};
template <class T>
struct ICompressedNetworkArrayDataSubscriber {
  virtual ~ICompressedNetworkArrayDataSubscriber() = default;
  // `indexes` has an entry for each element: first the received ones, then -1. Valid during the call.
  virtual void OnValueUpdated(CompressedNetworkArrayData<T>& value, std::span<const int32_t> indexes) = 0;
};
template <class T>
struct ITrackableNetworkDataSubscriber {
  virtual ~ITrackableNetworkDataSubscriber() = default;
  virtual void OnValueUpdated(TrackableNetworkData<T>& value) = 0;
};

struct ITrackable {  // a value that knows whether it has changed
  virtual ~ITrackable() = default;
  virtual std::mutex& SyncRoot() = 0;
  virtual bool IsUpdated() const = 0;
  virtual void Fulfill() = 0;  // marks the value as sent
  virtual void MarkDataAsDirty() = 0;
};

template <class Subscriber>
class NetworkDataSubscribers {
 public:
  void Subscribe(Subscriber& subscriber) { _subscribers.push_back(&subscriber); }
  void ClearSubscription() { _subscribers.clear(); }

 protected:
  void NotifyAll(auto&... arguments) {
    for (Subscriber* subscriber : _subscribers) subscriber->OnValueUpdated(arguments...);
  }

 private:
  std::vector<Subscriber*> _subscribers;
};

template <class T>
class CompressedNetworkData : public NetworkDataSubscribers<ICompressedNetworkDataSubscriber<T>> {
  using Comparer = TesselComparersFactory::GetComparer<T>;
  using Serializer = TesselNetworkSerializerFactory::GetNetworkDataSerializer<T>;

 public:
  explicit CompressedNetworkData(std::mutex& lock) : _lock(lock) {}

  const T& Value() const { return _value; }
  void SetValue(T value) {
    std::lock_guard lock(_lock);
    if (Comparer::Equals(_value, value)) return;
    _value = std::move(value);
    _updated = true;
  }

  void Serialize(UdpPacket& packet) {
    packet.Write(_updated);
    if (std::exchange(_updated, false)) Serializer::Serialize(_value, packet);
  }
  void Deserialize(UdpPacket& packet) {
    if (!packet.ReadBool()) return;
    Serializer::Deserialize(_value, packet);
    this->NotifyAll(*this);
  }

  void MarkDataAsDirty() { _updated = !IsDefault(); }
  void AddDirtyFlag() { _updated |= !IsDefault(); }  // keeps an unsent change to the default value

 private:
  bool IsDefault() const { return Comparer::Equals(_value, DefaultOf<T>()); }

  std::mutex& _lock;
  bool _updated = false;
  T _value = DefaultOf<T>();
};

template <class T>
class CompressedNetworkArrayData : public NetworkDataSubscribers<ICompressedNetworkArrayDataSubscriber<T>> {
  using Comparer = TesselComparersFactory::GetComparer<T>;
  using Serializer = TesselNetworkSerializerFactory::GetNetworkDataSerializer<T>;

 public:
  CompressedNetworkArrayData(std::mutex& lock, int32_t length)
      : Length(length), _lock(lock), _updates(length), _values(length, DefaultOf<T>()), _indexes(length, -1) {}

  const int32_t Length;

  // Throws std::invalid_argument "index" if there is no such element.
  const T& GetValue(int32_t index) const { return _values[Check(index)]; }
  void SetValue(int32_t index, T value) {
    size_t at = Check(index);
    std::lock_guard lock(_lock);
    if (Comparer::Equals(_values[at], value)) return;
    _values[at] = std::move(value);
    _updates[at] = true;
  }

  void Serialize(UdpPacket& packet) {
    int32_t count = 0;
    for (int32_t i = 0; i < Length; ++i) {
      if (_updates[size_t(i)]) _indexes[size_t(count++)] = i;
    }
    packet.Write(count > 0);
    if (count == 0) return;
    packet.Write(count);
    for (int32_t index : Changed(count)) packet.Write(index);
    for (int32_t index : Changed(count)) Serializer::Serialize(_values[size_t(index)], packet);
    ResetUpdates();
  }
  void Deserialize(UdpPacket& packet) {
    if (!packet.ReadBool()) return;
    ResetUpdates();
    size_t count = packet.ReadCount(4);
    if (count > _values.size()) throw KitloCore::RecordError(std::to_string(count) + " elements changed");
    for (size_t i = 0; i < count; ++i) {
      packet.Read(_indexes[i]);
      if (uint32_t(_indexes[i]) >= _values.size()) throw KitloCore::RecordError("a changed element outside");
    }
    for (int32_t index : Changed(int32_t(count))) Serializer::Deserialize(_values[size_t(index)], packet);
    std::span<const int32_t> indexes = _indexes;
    this->NotifyAll(*this, indexes);
  }

  void MarkDataAsDirty() {
    for (size_t i = 0; i < _values.size(); ++i) _updates[i] = !IsDefault(i);
  }
  // Also empty places: the host's record may still hold what a guest has put away meanwhile.
  void AddDirtyFlag() { _updates.assign(_updates.size(), true); }

 private:
  size_t Check(int32_t index) const {
    if (index < 0 || index >= Length) throw std::invalid_argument("index");
    return size_t(index);
  }
  bool IsDefault(size_t index) const { return Comparer::Equals(_values[index], DefaultOf<T>()); }
  std::span<const int32_t> Changed(int32_t count) const { return std::span(_indexes).first(size_t(count)); }
  void ResetUpdates() {
    _updates.assign(_updates.size(), false);
    _indexes.assign(_indexes.size(), -1);
  }

  std::mutex& _lock;
  std::vector<bool> _updates;
  std::vector<T> _values;
  std::vector<int32_t> _indexes;  // of the elements that were last read or written, then -1
};

template <class T>
class TrackableNetworkData : public NetworkDataSubscribers<ITrackableNetworkDataSubscriber<T>> {
  using Serializer = TesselNetworkSerializerFactory::GetNetworkDataSerializer<T>;

 public:
  template <class... A>
  explicit TrackableNetworkData(A&&... arguments) : _trackableObject(std::forward<A>(arguments)...) {}

  T& Value() { return _trackableObject; }
  const T& Value() const { return _trackableObject; }

  void Serialize(UdpPacket& packet) {
    packet.Write(_trackableObject.IsUpdated());
    if (!_trackableObject.IsUpdated()) return;
    Serializer::Serialize(_trackableObject, packet);
    _trackableObject.Fulfill();
  }
  void Deserialize(UdpPacket& packet) {
    if (!packet.ReadBool()) return;
    Serializer::Deserialize(_trackableObject, packet);
    this->NotifyAll(*this);
  }
  void MarkDataAsDirty() { _trackableObject.MarkDataAsDirty(); }
  void AddDirtyFlag() { _trackableObject.MarkDataAsDirty(); }

 private:
  T _trackableObject;
};

}  // namespace Qel::Quarvo
