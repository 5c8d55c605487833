// The story of the comics, told before the first menu of all and again from the settings. Main thread.
#pragma once

#include <functional>

#include "ui/framework/Panel.h"
#include "ui/framework/PlayTests.h"
#include "ui/menu/ComicsStory.h"

namespace Qel::Quarvo {

class IServiceLocator;

struct ComicsPanelOptions : PanelOptions {
  std::function<void()> OnComicsClosed;  // once, when it was watched or skipped
  bool IsFromSettings = false;           // then the back key only goes back
};

class ComicsPanel final : public Panel, public IPlayTestComicsPanel {
 public:
  static constexpr PanelType TYPE = PanelType::ComicsPanel;
  explicit ComicsPanel(IServiceLocator& container) : _container(container) {}

  static bool IsComicsWatched();
  static bool IsComicsSkiped();
  static bool IsComicsDisabled();
  static bool CanShow();  // true: none of these three

  PanelType Type() const override { return TYPE; }
  Quarvo::BackgroundType BackgroundType() const override { return Quarvo::BackgroundType::Image; }
  Engine::ObjectRef AdjustForSafeArea() const override { return {}; }
  bool AddToOpeningHistory() const override { return false; }
  void Open(PanelParams options) override;  // ComicsPanelOptions
  void Close(bool bySystemButton) override;

  // For scripted play.
  void ClickSkip() override { PressPart("Skip"); }
  void ClickNext() override { PressPart("Next"); }

 protected:
  void OnCreate() override;

 private:
  Engine::Routine Play();
  void NextButtonClicked();
  void OnComicsSkipped();
  void OnComicsWatched();
  void End(bool isWatched);

  IServiceLocator& _container;
  std::shared_ptr<ComicsPanelOptions> _options;
  ComicsStory _story;
  bool _isOver = false;
};

}  // namespace Qel::Quarvo
