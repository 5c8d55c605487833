// A bubble over a player with the beginning of what he has said last, for four seconds. Main thread.
#pragma once

#include "engine/fx/FacingText.h"
#include "input/body/AboveHead.h"

namespace Qel::Quarvo {

class CloudMessageViewer final : public ICloudMessageViewer {
 public:
  static constexpr float ShowTime = 4;  // s
  static constexpr int MessageLength = 20;

  void Show(const std::string& text) override;
  bool IsVisible() const { return _isVisible; }
  void SetIsVisible(bool value) override;
  void Enlarge(float factor) override;

  bool IsShown() const { return _text->IsEnabled(); }
  const std::string& Text() const { return _shown; }  // as rich text

 protected:
  void OnCreate() override;
  void OnUpdate() override;
  void OnDisable() override { Hide(); }  // the body is pooled: its next player has said nothing yet

 private:
  void Hide();

  Engine::Ref<Engine::FacingText> _text;
  std::string _shown;
  float _showTime = 0, _size = 1;
  bool _isShowing = false;  // a message's time runs
  bool _isVisible = true;   // whether the player's body is visible
};

}  // namespace Qel::Quarvo
