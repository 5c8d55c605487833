// A setting that the class of the device decides and nobody can change. Any thread; lives as long as its container.
#pragma once

#include <algorithm>
#include <map>
#include <string>

#include "shell/settings/IGameSettings.h"

namespace Qel::Quarvo {

template <class T>
class PrefsWrapper {
 public:
  using Defaults = std::map<DevicePerformance, T>;

  PrefsWrapper(const IGameSettings& container, std::string key, Defaults defaults)
      : _container(container), _key(std::move(key)), _defaults(std::move(defaults)) {}
  PrefsWrapper(const IGameSettings& container, std::string key, T defaultValue)
      : PrefsWrapper(container, std::move(key), Defaults{{DevicePerformance::Low, std::move(defaultValue)}}) {}

  // Classes beyond the lowest and the highest have the value of these; std::out_of_range when there is none.
  const T& GetValue() const {
    return _defaults.at(std::clamp(_container.Performance(), DevicePerformance::Low, DevicePerformance::High));
  }
  void SetValue(const T&) {}             // the values are fixed
  Engine::Event<const T&> ValueChanged;  // and so nobody raises this

  std::string Key() const { return _key + ":" + ToString(_container.Performance()); }

 private:
  const IGameSettings& _container;
  const std::string _key;
  const Defaults _defaults;
};

}  // namespace Qel::Quarvo
