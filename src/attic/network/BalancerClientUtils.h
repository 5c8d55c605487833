// Checks whether there is an internet connection, by the beginning of a well-known page. Main thread.
#pragma once

#include <functional>
#include <string>

namespace Qel::Quarvo::Balancer {

struct RequestCancelationToken {
  bool IsCanceled = false;
  void Cancel() { IsCanceled = true; }
};

namespace BalancerClientUtils {

// Gets the first 80 characters of a page; empty if it does not come within half a second.
void GetHtmlFromUri(const std::string& resource, std::function<void(std::string beginning)> done);
// `page` and `marker`, a text near its beginning, come from the configuration.
void CheckInternetReachability(const std::string& page, std::string marker, std::function<void(bool isOnline)> done);

}  // namespace BalancerClientUtils
}  // namespace Qel::Quarvo::Balancer
