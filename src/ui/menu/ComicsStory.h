// A story of five pictures without words, on an object with the parts "Page0" to "Page4" and the button "Skip", which
// appears after a while. It goes on by itself, and is over after twenty seconds. Main thread.
#pragma once

#include <array>

#include "engine/scene/Ref.h"

namespace Qel::Engine {
class Canvas;
}

namespace Qel::Quarvo {

class ComicsStory {
 public:
  void Begin(const Engine::ObjectRef& pages);
  void Advance(float seconds);
  bool Next();  // the next page; false: this was the last
  bool IsOver() const;
  float Time() const { return _time; }  // s since it began

  int GetLastComicsPlaybackTimeStampIndex() const;  // the page that is shown; -2 after the last
  float GetNextComicsPlaybackTimeStamp() const;

 private:
  static constexpr std::array<float, 6> _comicsPlaybackTimeStamps{0, 0.2f, 0.4f, 0.6f, 0.8f, 1};

  void Show();

  Engine::ObjectRef _pages;
  Engine::Ref<Engine::Canvas> _skipButton;
  float _position = 0;  // in the story, 0 to 1
  float _time = 0;
};

}  // namespace Qel::Quarvo
