#pragma once

namespace Qel::Quarvo {

class IClientPlayerController;
class IServiceLocator;

// Who plays on this device; null while there is nobody, as outside a world. Main thread.
IClientPlayerController* LocalPlayer(const IServiceLocator& container);

}  // namespace Qel::Quarvo
