// A story of five pictures without words, shown before the first menu of all and again from the settings. It goes on by
// itself, page by page, and ends after twenty seconds. Main thread.
#pragma once

#include <array>
#include <functional>

#include "engine/scene/Ref.h"
#include "ui/framework/Panel.h"

namespace Qel::Engine {
class Canvas;
}

namespace Qel::Quarvo {

class IServiceLocator;

struct ComicsPanelOptions : PanelOptions {
  std::function<void()> OnComicsClosed;  // once, when it was watched or skipped
  bool IsFromSettings = false;           // then the back key only goes back
};

class ComicsPanel final : public Panel {
 public:
  static constexpr PanelType TYPE = PanelType::ComicsPanel;
  explicit ComicsPanel(IServiceLocator& container) : _container(container) {}

  static bool IsComicsDisabled();
  static bool CanShow();  // it is due: neither watched nor skipped

  PanelType Type() const override { return TYPE; }
  Quarvo::BackgroundType BackgroundType() const override { return Quarvo::BackgroundType::Image; }
  bool AddToOpeningHistory() const override { return false; }
  void Open(PanelParams options) override;  // ComicsPanelOptions
  void Close(bool bySystemButton) override;

  // For scripted play.
  void ClickSkip() { PressPart("Skip"); }
  void ClickNext() { PressPart("Next"); }

 protected:
  void OnCreate() override;

 private:
  static constexpr std::array<float, 6> _comicsPlaybackTimeStamps{0, 0.2f, 0.4f, 0.6f, 0.8f, 1};

  Engine::Routine Play();
  void ShowPicture();
  int GetLastComicsPlaybackTimeStampIndex() const;  // the page that is shown
  void NextButtonClicked();
  void OnComicsSkipped();
  void OnComicsWatched();
  void End(bool isWatched);

  IServiceLocator& _container;
  std::shared_ptr<ComicsPanelOptions> _options;
  Engine::Ref<Engine::Canvas> _skipButton;
  float _position = 0;  // in the story, 0 to 1
  float _time = 0;      // s since it opened
  bool _isOver = false;
};

}  // namespace Qel::Quarvo
