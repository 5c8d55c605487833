// The screen that counts what is still to come: columns, files, saves. Everybody adds and ends his own steps; it closes
// when none is left. Main thread.
#pragma once

#include <functional>
#include <initializer_list>
#include <string>

#include "kitlo/enums/Enum.h"
#include "kitlo/math/Chunk2i.h"

namespace Qel::Quarvo {

QEL_ENUM(LoadingScreenState, int32_t, None = 0, Show = 1, Update = 2)

QEL_ENUM(LoadingScreenType, int32_t, Any = 0, DestroyChunk = 1, Blocker = 2, DeleteFile = 3, DownloadFile = 4,
         SaveChunk = 5, RenderChunk = 6, RenderChunkNearPlayer = 7, LoadMenu = 8, PackFile = 9, SendFile = 10,
         CopyFile = 11, DownloadBlueprint = 12, DownloadFurniture = 13)

QEL_ENUM(HintType, int32_t, None = 0, FirstGeneration = 1, Any = 2)

// What the cancel button stops; None hides it.
QEL_ENUM(CancelStrategy, int32_t, None = 0, StopDownloadWorld = 1, StopDownloadBlueprint = 2, StopDownloadFurniture = 3,
         StopUploadWorld = 4, StopUploadBlueprint = 5, StopUploadFurniture = 6, StopUnpackingWorld = 7,
         StopUnpackingBlueprint = 8, StopUnpackingFurniture = 9, StopGameSceneLoading = 10,
         UnexpectedFreezingDownloadingBlueprint = 11, Peer2PeerConnect = 12, Peer2PeerReconnect = 13)

struct LoadingScreenPanelOptions {
  LoadingScreenState ScreenState = LoadingScreenState::Show;  // Show adds Count steps, Update ends one
  LoadingScreenType ScreenType = LoadingScreenType::Any;
  int Count = 0;
  std::string Text;
  Chunk2i WorldPos;
  HintType ShowHint = HintType::None;
  Quarvo::CancelStrategy CancelStrategy = Quarvo::CancelStrategy::None;
  bool RemoveBlocker = false;  // ends one Blocker step first
};

class ILoadingScreen {
 public:
  virtual ~ILoadingScreen() = default;

  virtual void Open(const LoadingScreenPanelOptions& options) = 0;
  virtual void Advance(LoadingScreenType type, const std::string& text = {}) = 0;  // ends one step
  // Keeps the screen open until one Blocker step ends; more make no difference. Without a text it asks to wait.
  virtual void OpenBlocker(const std::string& text = {}, CancelStrategy cancel = CancelStrategy::None) = 0;
  virtual void DropSteps(std::initializer_list<LoadingScreenType> types) = 0;  // all of these: they will not come

  // How many steps are to come; above 0 the player is held up. The picture goes a little later.
  virtual int Pending() const = 0;

  // What stops the work behind a strategy. It says whether that could be done; else the screen stays, without button.
  virtual void SetCancelHandler(CancelStrategy strategy, std::function<bool()> cancel) = 0;
  virtual void HideCancelButton() = 0;  // it is too late to stop; the next steps may bring a button of their own
};

}  // namespace Qel::Quarvo
