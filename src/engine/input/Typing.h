// Who hears a key: the game, or the text that somebody writes. Whoever hears it go down has it until it is let go: a
// text hears no key that was down before, and a key that has written is no action. Only Shift and its like, which write
// nothing themselves, are the game's again as soon as the text has gone. Main thread.
//
// Two kinds of keys wait. Those that are pressed while an input method composes: it lets them through before the text
// that they have ended. And, for a second, all keys of whoever has lost his text while he typed.
#pragma once
#include <bitset>
#include <cstdint>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "engine/input/PressMoment.h"
#include "engine/platform/RawEvent.h"

namespace Qel::Engine {

class IWindow;
class ITextTarget;

class Typing {
 public:
  static constexpr uint16_t KEYS = 512;  // codes are below

  explicit Typing(IWindow* window) : _window(window) {}

  // --- What the window reports
  bool KeepsWaiting(const RawEvent& event);  // true: it is one of those that TakeWaiting hears
  template <class F>
  void TakeWaiting(F hear) {
    const bool goesOn = std::exchange(_isComposing, false);
    for (const RawEvent& event : std::exchange(_waiting, {})) hear(event);
    _isComposing = goesOn;
  }
  bool Press(const RawEvent& key);  // whether the game hears it go down
  void Release(uint16_t key);
  void OnText(std::string_view typed);
  void OnComposing(std::string_view unfinished);
  void ReleaseAll();
  void EndFrame();

  // --- Keys
  bool IsDown(uint16_t key) const { return _down[key]; }
  bool WentDown(uint16_t key) const { return _wentDown[key]; }  // in this frame
  bool IsForGame(uint16_t key) const { return _down[key] && !_target && !_written[key]; }
  bool Interrupt();   // Input::InterruptTyping; false: nobody has typed just now
  bool TakePutOff();  // whether keys that were pressed since then count from now on

  // --- Texts
  ITextTarget* Target() const { return _target; }
  bool SetTarget(ITextTarget* target);  // false: it was that already
  void HearLooseText(bool on);
  const std::string& LooseText() const { return _looseText; }
  void DropComposed(std::string text) { _dropped = std::move(text); }
  void Reset();  // nobody writes

 private:
  using KeySet = std::bitset<KEYS>;
  struct EarlyKey {
    uint16_t Code;
    PressMoment At;
  };

  static constexpr double TYPES_ON = 1;  // s for which somebody who types does not notice that his field has gone

  bool Rests(uint16_t key) const;
  bool HearsText() const { return _target || (_hearsLooseText && !_hasComposed); }
  void AskForText();
  void SetTextInput(bool on);

  IWindow* _window;
  ITextTarget* _target = nullptr;
  KeySet _down, _wentDown;
  KeySet _typing;   // pressed since somebody hears text: others type nothing until they are let go
  KeySet _written;  // went to a target: they are no actions until they are let go

  bool _isMute = false;  // the next text comes from a key that types nothing
  bool _hearsLooseText = false, _hasTextInput = false;
  std::string _looseText;  // typed in this frame without a target

  bool _hasComposed = false;       // whether the last who typed has used an input method
  bool _isComposing = false;       // whether the input method has unfinished text in the target
  std::vector<RawEvent> _waiting;  // since a key was pressed while composing
  std::string _dropped;            // composed text that the target has already: ignored when the input method sends it

  double _lastTyped = -TYPES_ON, _restsUntil = -1;  // real time
  std::vector<EarlyKey> _putOff;                    // pressed before that
};

}  // namespace Qel::Engine
