// An online service that knows nothing but which season it is.
//
//   services.Replace("RestApiClient", Seasonal(SeasonEventType::EasterEggsItemGathering));
#pragma once

#include "app/ServiceTable.h"
#include "tests/support/game/NoRestApiClient.h"

namespace Qel::Quarvo {

class SeasonalClient final : public NoRestApiClient {
 public:
  explicit SeasonalClient(KitloCore::SeasonEventType type) : _type(type) {}
  RestRequest RequestSeasonEvents(RestAnswer<SeasonEventsViewModel> done, RestFailure, bool update) override {
    // The season is delivered inside the call, marked as coming from the cache, before the base
    // class is asked.
    done(RestFromCache, {.EventType = _type, .EventEndDate = 7});
    // The base class gets the same callback, but a failure handler that does nothing: a failure it
    // reports doesn't reach the caller.
    return NoRestApiClient::RequestSeasonEvents(
        done, [](int64_t, const ErrorViewModel&) {}, update);
  }

 private:
  const KitloCore::SeasonEventType _type;
};

inline auto Seasonal(KitloCore::SeasonEventType type) {
  // The season is captured by value, and each call of the factory makes a new client.
  return Service(&IServiceLocator::Services::RestApiClient,
                 [type](ServiceLocator&) { return std::make_unique<SeasonalClient>(type); });
}

}  // namespace Qel::Quarvo
