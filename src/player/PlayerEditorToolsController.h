// Values that a developer may set in a debugger for experiments with the running player. The game does not read them.
#pragma once

#include "engine/base/Vec.h"
#include "engine/scene/Component.h"
#include "kitlo/enums/DamageType.h"
#include "kitlo/enums/EnchantmentType.h"
#include "kitlo/enums/ItemId.h"

namespace Qel::Quarvo {

class ClientPlayerController;
class IServiceLocator;

class PlayerEditorToolsController final : public Engine::Component {
 public:
  struct DamageParams {
    float DamageValue = 10000;
    Engine::Vec3 Dir{0, 0, 1};
    KitloCore::DamageType DamageType{};
  };
  struct ItemParams {
    KitloCore::ItemId ID = KitloCore::ItemId::Void;
    int Decor = 0, Count = 1;
  };

  void Init(IServiceLocator& container, ClientPlayerController& player) {
    _container = &container;
    _player = &player;
  }

  int X = 0, Y = 57, Z = 1075;

 private:
  IServiceLocator* _container = nullptr;
  ClientPlayerController* _player = nullptr;
  KitloCore::EnchantmentType _enchantmentType{};
  float _timespan = 0;
  DamageParams _damageParams;
  ItemParams _itemParams;
};

}  // namespace Qel::Quarvo
