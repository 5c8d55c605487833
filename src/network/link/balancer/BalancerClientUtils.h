// Whether there is a way to the internet at all: a well-known page is fetched, and its beginning compared. Main thread.
#pragma once

#include <functional>
#include <string>

namespace Qel::Quarvo::Balancer {

struct RequestCancelationToken {
  bool IsCanceled = false;
  void Cancel() { IsCanceled = true; }
};

namespace BalancerClientUtils {

// The first 80 characters of a page; empty when it does not come within half a second.
void GetHtmlFromUri(const std::string& resource, std::function<void(std::string beginning)> done);
// Both the page and what stands near its beginning come from the configuration.
void CheckInternetReachability(const std::string& page, std::string marker, std::function<void(bool isOnline)> done);

}  // namespace BalancerClientUtils
}  // namespace Qel::Quarvo::Balancer
