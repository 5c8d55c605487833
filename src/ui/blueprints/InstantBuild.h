// Buying that a building stands at once, as two screens do it. Main thread.
#pragma once

#include <functional>
#include <string>

namespace Qel::Quarvo {

class IServiceLocator;

bool HasCoins(const IServiceLocator& container);  // false: nothing costs anything, and no price is shown

// With too few coins the shop opens: false. Else `ended` runs when the service has answered, and `build` after it when
// the coins were taken; both also when the screen has gone.
bool BuyInstantBuild(IServiceLocator& container, const std::string& plan, std::function<void()> build,
                     std::function<void()> ended);

}  // namespace Qel::Quarvo
