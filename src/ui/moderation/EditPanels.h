// The screens of moderators for worlds and for furniture packs; see EditSharedEntryPanel.h.
#pragma once

#include "core/jobs/IThreadTask.h"
#include "ui/moderation/EditSharedEntryPanel.h"

namespace Qel::Quarvo {

// Two subclasses supply the parts of EditSharedEntryPanel that differ between worlds and furniture
// packs. The base owns the flow: its buttons and its loading call the private overrides here,
// which return the request to the service or start the work. The furniture screen also overrides
// ShowEntry and AllowPicture, because it has an icon to show beside the name and the versions.
class EditSharedWorldPanel final : public EditSharedEntryPanel {
 public:
  static constexpr PanelType TYPE = PanelType::EditSharedWorldPanel;
  explicit EditSharedWorldPanel(IServiceLocator& container) : EditSharedEntryPanel(container) {}
  PanelType Type() const override { return TYPE; }
  void Open(PanelParams options) override;  // EditSharedWorldOptions

 protected:
  void OnCreate() override;

 private:
  const Words& Say() const override;
  const char* VersionSeparator() const override { return ", "; }
  std::vector<std::string> Types() const override;
  RestRequest Request(int64_t id, std::function<void(const Entries&)> done, RestFailure failed) override;
  RestRequest UpdateName(const std::string& name, RestAnswer<std::string> done, RestFailure failed) override;
  RestRequest Disable(RestAnswer<std::string> done, RestFailure failed) override;
  RestRequest ForceUpdate(RestAnswer<std::string> done, RestFailure failed) override;
  void SavePicture(const Entry& entry) override;
  // The target is -1 when the moderator left the target field empty. True makes the base switch
  // the Publish button off, and within the base only Reset switches it on again.
  bool Publish(const std::string& type, int64_t target, const std::string& version) override;
};

class EditFurnitureBundlePanel final : public EditSharedEntryPanel {
 public:
  static constexpr PanelType TYPE = PanelType::EditFurnitureBundlePanel;
  explicit EditFurnitureBundlePanel(IServiceLocator& container) : EditSharedEntryPanel(container) {}
  PanelType Type() const override { return TYPE; }
  void Open(PanelParams options) override;  // EditFurnitureBundleOptions
  void Close(bool bySystemButton) override;

 protected:
  void OnCreate() override;

 private:
  const Words& Say() const override;
  const char* VersionSeparator() const override { return ","; }
  std::vector<std::string> Types() const override;
  RestRequest Request(int64_t id, std::function<void(const Entries&)> done, RestFailure failed) override;
  RestRequest UpdateName(const std::string& name, RestAnswer<std::string> done, RestFailure failed) override;
  RestRequest Disable(RestAnswer<std::string> done, RestFailure failed) override;
  RestRequest ForceUpdate(RestAnswer<std::string> done, RestFailure failed) override;
  void SavePicture(const Entry& entry) override;
  bool Publish(const std::string& type, int64_t target, const std::string& version) override;
  // Runs at the end of the base's InitEditPanel with the first entry in the order of the answer. A
  // target that was merely looked up comes with interactable false.
  void ShowEntry(const Entry& first, bool interactable) override;
  // The base's Reset calls this with false, so it can't count on an entry being loaded.
  void AllowPicture(bool on) override;
  void ShowIcon(const std::string& digest);

  Core::JobRef _icon;
};

}  // namespace Qel::Quarvo
