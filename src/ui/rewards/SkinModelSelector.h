// The skins screen's model of the player: a boy and a girl, of whom the one of the present gender is shown as soon as
// it has something to wear. Added to the object of a RawImage, beside a SkinDragHandler.
#pragma once

#include "core/signals/Subscriptions.h"
#include "engine/base/Vec.h"
#include "engine/scene/Component.h"

namespace Qel::Quarvo {

class IServiceLocator;
struct SkinMapValue;

class SkinModelSelector : public Engine::Component {
 public:
  explicit SkinModelSelector(IServiceLocator& container) : _container(container) {}

  // Dresses the model, once the skins are loaded. When several are asked for meanwhile, the last one counts.
  void SetModelAppearance(const SkinMapValue& skin);
  Engine::ObjectRef ModelsContainer() const;

  Engine::ObjectRef ManModel, WomanModel;

 protected:
  void OnCreate() override;

 private:
  Engine::ObjectRef LoadModel(const char* path);
  void SetModelAppearanceAfterLoading();
  void CheckActiveModel(int gender);

  IServiceLocator& _container;
  const SkinMapValue* _skin = nullptr;
  bool _isManDressed = false, _isWomanDressed = false;
  Core::Subscriptions _waiting, _subscriptions;
};

// A drag over its area turns an object about its own upright axis: a pixel is a degree.
class SkinDragHandler : public Engine::Component {
 public:
  Engine::ObjectRef RotatetGO;

 protected:
  void OnCreate() override;

 private:
  void OnDrag(int finger, Engine::Vec2 pixel, Engine::Vec2 delta);
  Core::Subscriptions _subscriptions;
};

}  // namespace Qel::Quarvo
