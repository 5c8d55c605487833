// The download of an icon as a job. Whoever cancels the job stops the download with it.
#pragma once

#include "core/jobs/EnumeratorTask.h"

namespace Qel::Quarvo {

class DownloadIconTask final : public Core::EnumeratorTask {
 public:
  using EnumeratorTask::EnumeratorTask;

  std::function<void()> OnCancel;  // called once, if the job is cancelled before it is disposed of

  void OnCanceled() override {
    EnumeratorTask::OnCanceled();
    if (const auto cancel = std::exchange(OnCancel, {})) cancel();
  }
  void Dispose() override {
    EnumeratorTask::Dispose();
    OnCancel = nullptr;
  }
};

}  // namespace Qel::Quarvo
