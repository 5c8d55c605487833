// Sets the quality of shadows to all shadows while it is enabled. Main thread.
#pragma once

#include <cstdint>

namespace Qel::Quarvo {

enum class ShadowQuality : uint8_t { Disable, HardOnly, All };

class EightPiecesSimpleCube {
 public:
  explicit EightPiecesSimpleCube(ShadowQuality& setting) : _setting(setting) {}

  void OnEnable() {
    _shadowQuality = _setting;
    _setting = ShadowQuality::All;
  }
  void OnDisable() { _setting = _shadowQuality; }

 private:
  ShadowQuality& _setting;
  ShadowQuality _shadowQuality = ShadowQuality::Disable;
};

}  // namespace Qel::Quarvo
