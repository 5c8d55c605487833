// Buying an instant build: the whole plan stands at once. Two screens offer it. Main thread.
#pragma once

#include <functional>
#include <string>

namespace Qel::Quarvo {

class IServiceLocator;

bool HasCoins(const IServiceLocator& container);  // false: nothing costs anything, and no price is shown

// Buys the instant build of a plan. False: there are too few coins, and the shop opens. Else `ended` runs when the
// service has answered, and `build` after it when the coins were taken; both also when the screen has gone.
bool BuyInstantBuild(IServiceLocator& container, const std::string& plan, std::function<void()> build,
                     std::function<void()> ended);

}  // namespace Qel::Quarvo
