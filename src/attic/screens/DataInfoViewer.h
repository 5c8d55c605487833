// A window about one shared thing, opened from the tab of a list: its picture, or a live one, and a button that hands
// the thing to whoever listens. It can follow the window that it was opened from. Base class; main thread.
//
// Children, none of them needed: the buttons "External", "Exit", "Go" and "DownloadNew", the pictures "Screenshot" and
// "Preview", and "DefaultImage", whose sprite stands for a picture.
#pragma once

#include <memory>
#include <utility>
#include <vector>

#include "engine/gfx/Sprite.h"
#include "engine/gfx/Texture.h"
#include "engine/ui/Button.h"
#include "engine/ui/Image.h"
#include "engine/ui/Ui.h"
#include "helpers/scene/Pictures.h"
#include "shell/ports/PregeneratedWorldsController.h"
#include "ui/widgets/Windows.h"

namespace Qel::Quarvo {

template <class TData, class TTab>
class DataInfoViewer : public BaseWindow {
 public:
  using DataPtr = std::shared_ptr<TData>;

  Engine::Event<const DataPtr&> GoButtonClicked;
  TTab SelectedTab{};

  using BaseWindow::Show;
  virtual void Show(const DataPtr& /*data*/, TTab tab) {  // derived classes keep the data
    BaseWindow::Show();
    SelectedTab = tab;
  }
  void Hide() override {
    _data = nullptr;
    SetBorders(true);
    BaseWindow::Hide();
  }
  void Refresh() {
    const DataPtr data = _data;
    Hide();
    Show(data, SelectedTab);
  }

  BaseWindow* Parent() const { return _parent.Get(); }
  void IamYourFather(BaseWindow* father) {  // null: it follows nobody any more
    _parent = Engine::Ref<BaseWindow>(father);
    _state = {};
    if (father) _state = father->StateTriggered.Subscribe([this](bool) { OnParentStateTriggered(*_parent); });
  }

  virtual void OnDataDownloaded(DownloadResult result, const DataPtr& data) = 0;
  virtual void OnInterestedWindowStateChanged(BaseWindow& /*window*/) {}

  // Shows a picture that was asked for, unless the window shows something else by now.
  void OnIconLoaded(const DataPtr& data, const Engine::TexturePtr& texture) {
    if (!_data || data != _data || !texture) return SetDeafaultImage();
    SetBorders(true);
    ShowPicture(texture, {0, 0, 1, 1});
  }

 protected:
  void OnCreate() override {
    BaseWindow::OnCreate();
    _screenshot = Part<Engine::RawImage>("Screenshot");
    _preview = Part<Engine::RawImage>("Preview");
    _defaultImage = Part<Engine::Image>("DefaultImage");
    for (const char* exit : {"External", "Exit"}) Listen(exit, [this] { Hide(); });
    Listen("Go", [this] { RaiseGoButtonClicked(); });
    Listen("DownloadNew", [this] { RaiseDownloadAsNewClicked(); });
  }

  virtual void OnDownloadAsNewClicked() = 0;
  virtual void OnParentStateTriggered(BaseWindow& parent) = 0;

  virtual void SetBorders(bool showPicture) {
    _cameraPreview = !showPicture;
    if (_preview) _preview->Object().SetActive(_cameraPreview);
    if (_screenshot) _screenshot->Object().SetActive(!_cameraPreview);
  }
  virtual void SetDeafaultImage() {
    SetBorders(true);
    const Engine::SpritePtr sprite = _defaultImage ? _defaultImage->Picture() : nullptr;
    if (sprite) ShowPicture(sprite->Picture(), GetUvRect(*sprite));
  }
  virtual void RaiseGoButtonClicked() {
    if (_dataCopy) _data = std::exchange(_dataCopy, nullptr);
    GoButtonClicked.Raise(_data);
  }
  virtual void RaiseDownloadAsNewClicked() {
    _dataCopy = nullptr;
    OnDownloadAsNewClicked();
  }

  const Engine::Ref<Engine::RawImage>& Screenshot() const { return _cameraPreview ? _preview : _screenshot; }
  void DisableDownloadNewButton() {
    if (const auto button = Part<Engine::Button>("DownloadNew")) button->Object().SetActive(false);
  }

  DataPtr _data, _dataCopy;  // shown; prepared to take its place when the player goes on

 private:
  template <class C>
  Engine::Ref<C> Part(const char* name) const {  // null: the template has none
    const Engine::ObjectRef part = Engine::FindPart(Engine::ObjectRef(&Object()), name);
    return part ? part->Find<C>() : Engine::Ref<C>();
  }
  template <class F>
  void Listen(const char* name, F run) {
    if (const auto button = Part<Engine::Button>(name)) _clicks.push_back(button->Clicked.Subscribe(run));
  }
  void ShowPicture(const Engine::TexturePtr& texture, Engine::Rect uv) {
    if (!_screenshot) return;
    _screenshot->SetTexture(texture);
    _screenshot->Uv = uv;
  }

  Engine::Ref<Engine::RawImage> _screenshot, _preview;
  Engine::Ref<Engine::Image> _defaultImage;
  Engine::Ref<BaseWindow> _parent;
  bool _cameraPreview = false;
  std::vector<Engine::Subscription> _clicks;
  Engine::Subscription _state;
};

}  // namespace Qel::Quarvo
