// Makes the record of unlocked building plans.
#pragma once

#include <memory>

namespace Qel::Quarvo {

class IServiceLocator;
class IUnlockProgress;

inline std::shared_ptr<IUnlockProgress> MakeUnlockProgress(IServiceLocator&) { return nullptr; }

}  // namespace Qel::Quarvo
