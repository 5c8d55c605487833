// What the online screens do when the service does not answer.
#pragma once

#include "engine/scene/SceneObject.h"
#include "shell/ports/IRestApiClient.h"

namespace Qel::Quarvo {

class IServiceLocator;

// Shows "There is no connection", while that screen is still open. A call that the screen itself has cancelled says
// nothing.
RestFailure TellNotConnected(Engine::ObjectRef screen);
void ShowNotConnected();

// Asks for the balance. The price or reward of a call that failed may have been booked all the same.
void RequestBalance(IServiceLocator& container, RestFailure failed = {});

}  // namespace Qel::Quarvo
