// The last news of the service. They are kept, so that they can be read again when there is nothing newer.
#pragma once

#include <memory>

#include "shell/ports/IRestApiClient.h"
#include "ui/framework/Panel.h"

namespace Qel::Engine {
class Bitmap;
class HttpCall;
}  // namespace Qel::Engine

namespace Qel::Quarvo {

class IServiceLocator;

class NewsPanel final : public Panel {
 public:
  static constexpr PanelType TYPE = PanelType::NewsPanel;
  explicit NewsPanel(IServiceLocator& container) : _container(container) {}

  PanelType Type() const override { return TYPE; }
  Quarvo::BackgroundType BackgroundType() const override { return Quarvo::BackgroundType::Clip; }
  bool AddToOpeningHistory() const override { return false; }
  void Open(PanelParams options) override;
  void Close(bool bySystemButton) override;

 protected:
  void OnCreate() override;

 private:
  void OpenInternal(const NewsViewModel& received);
  void ShowTexts(const std::string& subject, const std::string& story, const std::string& uri);
  void ShowPicturePlace(bool hasPicture, bool isLoading);
  void StopPicture();
  void LoadPicture(const std::string& address);
  void SetPicture(const std::shared_ptr<const Engine::Bitmap>& picture);

  IServiceLocator& _container;
  std::string _newsUri;
  RestRequest _request;
  std::shared_ptr<Engine::HttpCall> _imageLoader;
  int _pictureId = 0;  // of the news whose picture is shown or awaited
};

}  // namespace Qel::Quarvo
