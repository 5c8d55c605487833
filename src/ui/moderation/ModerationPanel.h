// The base of the moderators' screens: a name, a picture from a file, and requests that end when the screen closes, so
// that no late answer fills it while it shows something else. The screens speak English. Errors stand in the log. Main
// thread.
#pragma once

#include <filesystem>
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "content/transfer/EditSharedContentHelper.h"
#include "engine/ui/Image.h"
#include "engine/ui/InputField.h"
#include "shell/ports/IRestApiClient.h"
#include "ui/framework/Panel.h"
#include "ui/moderation/ModerationOptions.h"

namespace Qel::Quarvo {

// A field for a name, with what is wrong below it and perhaps a button that saves it.
class WorldNameInput {
 public:
  void Create(const Engine::ObjectRef& container);  // a part with "Field", and with "Save" where it can be saved alone
  void Init(const std::string& name, bool interactable);
  void SetActive(bool on) { _container->SetActive(on); }
  std::string Value() const { return _inputField->Text(); }
  void SetValue(const std::string& name) { _inputField->SetSilently(name); }
  std::optional<std::string> Check();  // the corrected name; nothing: it cannot be used
  Engine::Event<> SaveButtonPressed;

 private:
  Engine::ObjectRef _container, _saveButton;
  Engine::Ref<Engine::InputField> _inputField;
  std::vector<Engine::Subscription> _subscriptions;
};

class ModerationPanel : public Panel {
 public:
  Quarvo::BackgroundType BackgroundType() const override { return Quarvo::BackgroundType::Image; }
  void Close(bool bySystemButton) override;

 protected:
  explicit ModerationPanel(IServiceLocator& container) : _container(container) {}

  void AddHelp(const char* page);  // hidden while "online.json" names no such page
  void ShowAll(std::initializer_list<const char*> parts, bool on) const;
  std::string Typed(const char* field) const;  // what stands in that row
  void Put(const char* field, const std::string& text) const;

  // --- Requests
  void Keep(RestRequest request);
  static void Refuse(const std::string& reason);  // into the log
  // What follows a request: Done says "Success", Failed logs `failure` with the status for "{0}". Both make that button
  // work again.
  RestAnswer<std::string> Done(const char* button = nullptr);
  RestFailure Failed(const char* failure, const char* button = nullptr);
  void AskToDisable(std::function<void()> disable) const;

  // --- The picture
  struct Sent {
    std::string Folder, IconDigest;
  };
  void ChoosePicture(bool useAlpha);
  // Shows a picture that the entry has already. It can be sent again, from that file.
  void SetPicture(Engine::TexturePtr picture, std::filesystem::path file = {});
  bool HasPicture() const;
  void DropPicture();
  // Posts the chosen picture under that file name, then tells `then` its folder. The button "SaveScreenshot" rests
  // meanwhile.
  void SendPicture(bool asPng, const char* fileName, const std::string& serverUrl,
                   std::function<void(const Sent&)> then);

  IServiceLocator& _container;

 private:
  Engine::Routine PostPicture(bool asPng, std::string fileName, std::string serverUrl,
                              std::function<void(const Sent&)> then);

  std::vector<RestRequest> _requests;
  std::optional<Engine::Bitmap> _chosen;
  std::filesystem::path _shownFile;  // of the picture that is shown; empty: it has none
};

}  // namespace Qel::Quarvo
