/*
 * Keeps a boy and a girl on one ModelStage and shows the one of the present gender once it is
 * dressed. SetModelAppearance stores a skin and waits for the skins manager's Initialized signal;
 * its handler dresses the model of the skin's gender, and CheckActiveModel then decides which one
 * is seen. A change of the gender setting runs the same check. A separate component turns an
 * object by dragging.
 */
#include "ui/rewards/SkinModelSelector.h"

#include "audio/skins/SkinsManager.h"
#include "engine/gfx/BodyRenderer.h"
#include "engine/scene/SceneObject.h"
#include "engine/ui/Control.h"
#include "shell/IServiceLocator.h"
#include "shell/settings/IGameSettings.h"
#include "ui/rewards/ModelStage.h"

namespace Qel::Quarvo {

void SkinModelSelector::OnCreate() {
  ManModel = LoadModel("Player/PreviewBoy");
  WomanModel = LoadModel("Player/PreviewGirl");
  _subscriptions.Add<&SkinModelSelector::CheckActiveModel>(_container.GameSettings()->OnGenderChange, this);
}

Engine::ObjectRef SkinModelSelector::ModelsContainer() const { return Object().Find<ModelStage>()->Container(); }

Engine::ObjectRef SkinModelSelector::LoadModel(const char* path) {
  const Engine::ObjectRef model = ModelStage::Of(Object())->AddBody(path);
  if (model) model->SetActive(false);
  return model;
}

void SkinModelSelector::SetModelAppearance(const SkinMapValue& skin) {
  // Kept by address and read only when the signal comes, so the skin must live until then.
  _skin = &skin;
  _waiting.Clear();
  _waiting.Add<&SkinModelSelector::SetModelAppearanceAfterLoading>(_container.SkinsManager()->Initialized, this);
}

void SkinModelSelector::SetModelAppearanceAfterLoading() {
  // The gender of the skin, not of the setting: a girl's skin set while the boy is chosen dresses
  // her, but she stays hidden until the setting changes.
  const bool isGirl = _skin->Gender == 0;
  const Engine::TexturePtr texture = _skin->Texture();
  if (const Engine::ObjectRef model = isGirl ? WomanModel : ManModel) {
    const auto body = model->Find<Engine::BodyRenderer>();
    body->Piece().SetTexture(texture);
    body->Piece("Hair").SetColor(_skin->HairColor);
  }
  (isGirl ? _isWomanDressed : _isManDressed) = texture != nullptr;
  CheckActiveModel(_container.GameSettings()->Gender());
}

void SkinModelSelector::CheckActiveModel(int gender) {
  // A gender other than 0 or 1 hides both.
  if (WomanModel) WomanModel->SetActive(gender == 0 && _isWomanDressed);
  if (ManModel) ManModel->SetActive(gender == 1 && _isManDressed);
}

void SkinDragHandler::OnCreate() {
  Engine::Ref<Engine::Control> area = Object().Find<Engine::Control>();
  if (!area) area = Object().Add<Engine::Control>();
  _subscriptions.Add<&SkinDragHandler::OnDrag>(area->Dragged, this);
}

void SkinDragHandler::OnDrag(int, Engine::Vec2, Engine::Vec2 delta) {
  if (!RotatetGO) return;
  Engine::Transform& pose = RotatetGO->Pose;
  // Multiplied on the right, the turn is about the object's own axis. A delta.x of 30 turns it by
  // -30 degrees.
  pose.SetLocalRotation(pose.LocalRotation() * Engine::FromEuler({0, -delta.x, 0}));
}

}  // namespace Qel::Quarvo
