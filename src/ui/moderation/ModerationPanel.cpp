/*
 * Gives the moderators' screens a checked name field, a list of running requests and a picture
 * that can be uploaded. Answers may arrive after a screen has gone, so callbacks hold its root
 * object and test it before they touch the panel. The picture has two sources: _chosen, a bitmap
 * in memory, and _shownFile, a path that is read when the picture is sent. Close cancels the kept
 * requests and then clears both.
 */
#include "ui/moderation/ModerationPanel.h"

#include <algorithm>

#include "core/DebugQel.h"
#include "engine/frame/Application.h"
#include "engine/gfx/Texture.h"
#include "engine/platform/Files.h"
#include "engine/platform/ports/IDesktop.h"
#include "engine/platform/ports/SystemPorts.h"
#include "engine/ui/Button.h"
#include "engine/ui/Label.h"
#include "kitlo/EncryptionLib.h"
#include "kitlo/Guid.h"
#include "persistence/worlds/WorldHelper.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/localization/FillText.h"
#include "shell/ports/INetRoot.h"
#include "shell/ports/IUserData.h"
#include "ui/framework/UIManager.h"
#include "ui/sharing/Sharing.h"

namespace Qel::Quarvo {

bool IsModerator(const IServiceLocator& container) {
  return container.UserData() && container.UserData()->Role == "moderator";
}

// --- The name

void WorldNameInput::Create(const Engine::ObjectRef& container) {
  // The handlers below reach the error part through this member and capture `this`, so the input
  // must stay at its address while the subscriptions live.
  _container = container;
  Engine::Bind(container, "Field/Input", _inputField);
  WorldSharing::RefuseRareLetters(*_inputField);
  Engine::FindPart(container, "Field/Error")->Find<Engine::Label>()->SetText("@WorldNameErrorVantor");
  const auto hideError = [this](const std::string&) { Engine::FindPart(_container, "Field/Error")->SetActive(false); };
  _subscriptions.push_back(_inputField->TextChanged.Subscribe(hideError));
  _subscriptions.push_back(_inputField->EditEnded.Subscribe([this](const std::string&) { Check(); }));
  _saveButton = Engine::FindPart(container, "Save");
  if (_saveButton)
    _subscriptions.push_back(
        _saveButton->Find<Engine::Button>()->Clicked.Subscribe([this] { SaveButtonPressed.Raise(); }));
}

void WorldNameInput::Init(const std::string& name, bool interactable) {
  SetActive(true);
  SetValue(name);
  _inputField->SetInteractable(interactable);
  Engine::FindPart(_container, "Field/Error")->SetActive(false);
  if (_saveButton) _saveButton->SetActive(interactable);
}

std::optional<std::string> WorldNameInput::Check() {
  std::string name = Value();
  // The name goes back into the field whatever the verdict, so a refused name also shows the
  // corrections made to it.
  const bool isName = WorldHelper::CheckName(name);
  SetValue(name);
  Engine::FindPart(_container, "Field/Error")->SetActive(!isName);
  return isName ? std::optional(name) : std::nullopt;
}

// --- Parts

void ModerationPanel::Close(bool bySystemButton) {
  if (!IsOpen()) return;
  Panel::Close(bySystemButton);
  // The list is emptied before the first Cancel, so a callback that runs inside Cancel and calls
  // Keep cannot disturb the loop.
  for (const RestRequest& request : std::exchange(_requests, {})) request->Cancel();
  DropPicture();
}

void ModerationPanel::AddHelp(const char* page) {
  const auto& pages = _container.NetRoot()->Settings().ModeratorPages;
  const auto found = pages.find(page);
  const std::string address = found == pages.end() ? "" : found->second;
  SetShown("Help", !address.empty());
  OnClick("Help", [address] { Engine::Application::Current().Ports().Desktop->OpenAddress(address); });
}

void ModerationPanel::ShowAll(std::initializer_list<const char*> parts, bool on) const {
  for (const char* part : parts) SetShown(part, on);
}

std::string ModerationPanel::Typed(const char* field) const {
  return Engine::FindPart(Root(), std::string(field) + "/Input")->Find<Engine::InputField>()->Text();
}
void ModerationPanel::Put(const char* field, const std::string& text) const {
  Engine::FindPart(Root(), std::string(field) + "/Input")->Find<Engine::InputField>()->SetSilently(text);
}

// --- Requests

void ModerationPanel::Keep(RestRequest request) {
  // Finished requests leave whenever a new one comes, which keeps the list short. An empty request
  // is not stored but still clears them out.
  std::erase_if(_requests, [](const RestRequest& kept) { return kept->IsDone(); });
  if (request) _requests.push_back(std::move(request));
}

void ModerationPanel::Refuse(const std::string& reason) { Core::DebugQel::LogError(reason); }

RestAnswer<std::string> ModerationPanel::Done(const char* button) {
  // The locator is captured on its own because the cache has to be cleared even when the screen
  // has gone and `this` may no longer be used. `button` stays a bare pointer, so its text must
  // live as long as the request.
  return [this, self = Root(), &container = _container, button](int64_t, const std::string&) {
    container.RestApiClient()->InvalidateCache();  // the lists of this game are older than the change
    if (!self) return;
    if (button) SetInteractable(button, true);
    UIManager::Instance().Show(PanelType::AlertPanel, AlertPanelOptions("Success"));
  };
}

RestFailure ModerationPanel::Failed(const char* failure, const char* button) {
  return [this, self = Root(), failure = std::string(failure), button](int64_t status, const ErrorViewModel&) {
    // The failure is logged even without a screen, which works because Refuse is static.
    if (self && button) SetInteractable(button, true);
    Refuse(FillText(failure, {status}));
  };
}

void ModerationPanel::AskToDisable(std::function<void()> disable) const {
  const ILocalizationController& texts = *_container.LocalizationController();
  TwoButtonPanelOptions question;
  question.MessageText = "ARE YOU SURE? THIS ACTION CANNOT BE UNDONE!";
  question.OkButtonText = texts.GetDescription(UIElement::YesButton);
  question.OkButtonStyle = DialogButtonStyleType::Alert;
  question.CancelButtonText = texts.GetDescription(UIElement::CancelButton);
  question.OkButtonAction = [disable = std::move(disable)] {
    // Back comes first, to leave the question. After disable() it could hit a panel that disable()
    // had just opened.
    UIManager::Instance().RaiseBackClicked();
    disable();
  };
  UIManager::Instance().Show(PanelType::DialogPanel, std::move(question));
}

// --- The picture

void ModerationPanel::SetPicture(Engine::TexturePtr picture, std::filesystem::path file) {
  // _chosen is left alone and wins over the file in SendPicture, so the old picture has to be
  // dropped before that of another entry is set.
  _shownFile = std::move(file);
  // Tested here because the move below empties the pointer.
  SetShown("Screenshot", picture != nullptr);
  Engine::FindPart(Root(), "Screenshot/Picture")->Find<Engine::RawImage>()->SetTexture(std::move(picture));
}

bool ModerationPanel::HasPicture() const { return Engine::FindPart(Root(), "Screenshot")->IsActive(); }

void ModerationPanel::DropPicture() {
  _chosen.reset();
  SetPicture(nullptr);
}

void ModerationPanel::ChoosePicture(bool useAlpha) {
  if (!Engine::Application::Current().Ports().Desktop->CanPickFile())
    return UIManager::Instance().Show(PanelType::AlertPanel,
                                      AlertPanelOptions("Choosing a file needs the program zenity or kdialog."));
  EditSharedContentHelper::LoadScreenshot(useAlpha, [this, self = Root()](std::optional<Engine::Bitmap> picture) {
    // Without a new picture the earlier one stays. Otherwise the texture is made first, while the
    // bitmap has not yet moved into _chosen.
    if (!self || !picture) return;
    SetPicture(Engine::Texture::Create(*picture, {.Magnify = Engine::Filter::Linear}));
    _chosen = std::move(picture);
  });
}

void ModerationPanel::SendPicture(bool asPng, const char* fileName, const std::string& serverUrl,
                                  std::function<void(const Sent&)> then) {
  if (!HasPicture()) return Refuse("Texture is null!");
  // _chosen wins; otherwise the file is read and decoded. The decoded bitmap stays in _chosen, so
  // sending again does not read the file. If neither gives a bitmap, the next check refuses.
  if (const auto shown = _chosen || _shownFile.empty() ? std::nullopt : Engine::Files::Read(_shownFile))
    _chosen = Engine::Bitmap::Decode(*shown);
  if (!_chosen) return Refuse("Texture has wrong format!");
  SetInteractable("SaveScreenshot", false);
  StartRoutine(PostPicture(asPng, fileName, serverUrl, std::move(then)));
}

// The texts are taken by value because the routine goes on after SendPicture has returned.
Engine::Routine ModerationPanel::PostPicture(bool asPng, std::string fileName, std::string serverUrl,
                                             std::function<void(const Sent&)> then) {
  const std::vector<std::byte> bytes = asPng ? _chosen->EncodePng() : _chosen->EncodeJpeg(100);
  const std::string content(reinterpret_cast<const char*>(bytes.data()), bytes.size());
  // Each send gets a new folder. The digest is taken from the encoded bytes, so it describes what
  // is uploaded and not the bitmap.
  const Sent sent{KitloCore::Guid::NewGuid().ToString(), KitloCore::Encryption::GetDigestAsString(content)};
  const auto result = std::make_shared<EditSharedContentHelper::AsyncResult>();
  const Engine::Routine posted =
      EditSharedContentHelper::UploadFileRoutine(_container, content, sent.Folder, fileName, serverUrl, result);
  co_await posted;
  // `then` hears of success alone; the button wakes in both cases.
  if (result->Success) then(sent);
  SetInteractable("SaveScreenshot", true);
}

}  // namespace Qel::Quarvo
