// A text in the world that turns with the camera, such as a name over a head. Its lower edge stands at its object's
// place. All of them are one mesh, which is written once a frame, after the camera has moved, and drawn after water.
// Main thread.
#pragma once
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "engine/base/Event.h"
#include "engine/base/Maths.h"
#include "engine/scene/Component.h"
#include "engine/text/TextLayout.h"

namespace Qel::Engine {

class FrameLoop;

class FacingText : public Component {
 public:
  struct Board {  // behind the text, with a tip that points down
    Rgba8 Fill, Edge;
  };

  // Sizes in pixels of the game's own font, whose lines are 12 high. Without a width the text is one line.
  void SetText(std::string text, const TextStyle& style, float width = 0);
  const std::string& Text() const { return _text; }
  void SetBoard(std::optional<Board> board);
  void SetDot(float blocks);  // blocks that a pixel of the game's font covers

 protected:
  void OnEnable() override;
  void OnDisable() override;

 private:
  friend class FacingTextStage;
  void Write();

  struct Corner {
    Vec2 Place;  // blocks, to the right and upwards
    Vec2 Uv;
    Rgba8 Tint;
  };
  std::vector<Corner> _corners;  // four to a letter
  std::string _text;
  TextStyle _style;
  float _width = 0, _dot = 0.02f;
  std::optional<Board> _board;
  uint32_t _sheetVersion = 0;  // of the glyph sheet that the corners use; 0: they must be rebuilt
};

// Draws all facing texts. Owned by the modules of the engine.
class FacingTextStage {
 public:
  explicit FacingTextStage(FrameLoop& frames);
  ~FacingTextStage();
  FacingTextStage(const FacingTextStage&) = delete;

  void Clear();           // forgets what it drew
  static void Prepare();  // the work of a frame without its drawing, for measuring

 private:
  void Step();
  struct State;
  std::unique_ptr<State> _state;
  Subscription _hook;
};

}  // namespace Qel::Engine
