/*
 * Fetches the start of a page and decides from a marker in it whether there is a connection. Both
 * functions answer through a callback, and an empty text stands for failure.
 */
#include "attic/network/BalancerClientUtils.h"

#include "engine/net/Http.h"

namespace Qel::Quarvo::Balancer::BalancerClientUtils {

void GetHtmlFromUri(const std::string& resource, std::function<void(std::string beginning)> done) {
  constexpr size_t BEGINNING = 80;
  Engine::Http::Send({.Url = resource, .TimeoutSeconds = 0.5f},
                     [done = std::move(done)](const Engine::HttpResult& result) {
                       const bool isPage = result.Status >= 200 && result.Status < 299;
                       done(isPage ? std::string(result.Text().substr(0, BEGINNING)) : "");
                     });
}

// The marker must lie wholly within the 80 characters that are kept: one of 10 characters that
// starts at 75 is cut and not found. A page without it, such as a network's login page, counts as
// offline.
void CheckInternetReachability(const std::string& page, std::string marker, std::function<void(bool isOnline)> done) {
  GetHtmlFromUri(page, [marker = std::move(marker), done = std::move(done)](const std::string& beginning) {
    done(!beginning.empty() && beginning.find(marker) != std::string::npos);
  });
}

}  // namespace Qel::Quarvo::Balancer::BalancerClientUtils
