// A switch, and groups of switches of which one is on. Its children "On" and "Off", where there are some, show the
// state. Of several quick presses only the first switches: a double click does not take itself back.
#pragma once
#include "engine/ui/Button.h"

namespace Qel::Engine {

class ToggleGroup;

class Toggle : public Button {
 public:
  Event<bool> Changed;  // only on a real change, also from code

  bool IsOn() const { return _isOn; }
  void SetOn(bool on);        // also when not interactable; the last one of a group stays on unless AllowNone
  void SetSilently(bool on);  // others of its group go off silently too

  void Press();  // also when not interactable

  bool SetField(std::string_view name, std::string_view value) override;

 protected:
  void OnCreate() override { Show(); }
  void OnClick() override {
    if (Repeat() == 1) Press();
  }

 private:
  friend class ToggleGroup;
  void Put(bool on);
  void Show();

  bool _isOn = false;
};

// Keeps at most one of the toggles below its object on. The one that goes off reports before the one that goes on.
class ToggleGroup : public Component {
 public:
  bool AllowNone = false;

  Ref<Toggle> ActiveToggle() const;  // none when all are off
  void StepBy(int by);               // presses the next one, or the one before

  bool SetField(std::string_view name, std::string_view value) override;

 private:
  friend class Toggle;
  std::vector<Ref<Toggle>> Members() const;  // not those of a group further in
};

}  // namespace Qel::Engine
