// A world or a furniture pack of the catalogue, of which there can be one for each range of versions of the game: a
// moderator renames it, gives it another picture, takes it away, or brings an upload into the catalogue, also as a
// newer version of what is there. Main thread.
#pragma once

#include <vector>

#include "engine/ui/DropDown.h"
#include "ui/moderation/ModerationPanel.h"

namespace Qel::Quarvo {

class EditSharedEntryPanel : public ModerationPanel {
 protected:
  using ModerationPanel::ModerationPanel;

  struct Entry {
    int64_t Id = 0;
    std::string Name, MinVersion, MaxVersion, ServerUrl;
    int SortingId = 0;
  };
  using Entries = std::vector<Entry>;
  struct Words {  // messages for the log
    const char *NoEntry, *NoTarget, *RequestFailed, *WrongTargetId, *UnexpectedType, *TargetNotLoaded, *PublishFailed,
        *NameFailed, *DisableFailed, *ForceUpdateFailed;
  };
  struct Shown {
    int64_t Id = 0;
    std::string Name;
    EditSharedDataMode Mode = EditSharedDataMode::Edit;
  };

  virtual const Words& Say() const = 0;
  virtual const char* VersionSeparator() const = 0;
  virtual std::vector<std::string> Types() const = 0;  // categories in which it can be published
  virtual RestRequest Request(int64_t id, std::function<void(const Entries&)> done, RestFailure failed) = 0;
  virtual RestRequest UpdateName(const std::string& name, RestAnswer<std::string> done, RestFailure failed) = 0;
  virtual RestRequest Disable(RestAnswer<std::string> done, RestFailure failed) = 0;
  virtual RestRequest ForceUpdate(RestAnswer<std::string> done, RestFailure failed) = 0;
  virtual void SavePicture(const Entry& entry) = 0;
  // Publishes the upload. False: it was refused, and the log says why.
  virtual bool Publish(const std::string& type, int64_t target, const std::string& version) = 0;
  virtual void ShowEntry(const Entry& /*first*/, bool /*interactable*/) {}

  // Whether a picture can be chosen and sent.
  virtual void AllowPicture(bool on) { SetShown("NewPicture", on); }

  void OnCreate() override;
  void Reset();  // an empty screen
  void Show(Shown shown);
  const Shown& What() const { return _shown; }

 private:
  void InitPublishPanel();
  void InitEditPanel(bool interactable);
  void Load(int64_t id, bool isTarget);
  void OnSaveName();
  void OnSaveScreenshot();
  void OnLoadTarget();
  void OnPublish();

  WorldNameInput _editWorldNameInput, _publishWorldNameInput;
  Engine::Ref<Engine::DropDown> _worldType;
  Shown _shown;
  Entries _entries;
  bool _isInfoLoaded = false;
};

}  // namespace Qel::Quarvo
