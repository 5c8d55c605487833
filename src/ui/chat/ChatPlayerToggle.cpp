/*
 * Shows one player in the chat's list and reports when he is chosen or released. Init() gives the
 * toggle to a player and Disable() takes it back, so one object serves several players in turn.
 */
#include "ui/chat/ChatPlayerToggle.h"

#include "engine/assets/Resources.h"
#include "engine/gfx/Sprite.h"
#include "engine/scene/SceneObject.h"
#include "engine/ui/Ui.h"
#include "shell/records/SpectatorData.h"

namespace Qel::Quarvo {

void ChatPlayerToggle::OnCreate() {
  const Engine::ObjectRef self(&Object());
  _toggle = Object().Find<Engine::Toggle>();
  Engine::Bind(self, "Avatar", _image);
  Engine::Bind(self, "Nickname", _label);
  // PlayerId is read when the toggle changes, not when subscribing, so the event names whoever
  // holds it at that moment.
  _changed = _toggle->Changed.Subscribe([this](bool isOn) { PlayerSelected.Raise(PlayerId, isOn); });
}

void ChatPlayerToggle::Init(int64_t id, const SpectatorData& data) {
  PlayerId = id;
  _image->SetPicture(Engine::Resources::Load<Engine::Sprite>(data.Gender == 0 ? "Ui/ChatGirl" : "Ui/ChatBoy"));
  Rename(data.NickName);
  Object().SetActive(true);
}

// Frees the toggle for another player. If its player was chosen, he no longer is.
void ChatPlayerToggle::Disable() {
  // Must come before the id is cleared: the event carries PlayerId, and the panel ignores a
  // release whose id is not the chosen one.
  _toggle->SetOn(false);
  PlayerId = 0;
  Object().SetActive(false);
}

void ChatPlayerToggle::Rename(const std::string& nickname) { _label->SetPlainText(_nickname = nickname); }

}  // namespace Qel::Quarvo
