// The client of a game without an online service: every call fails with RestUnreachable in the next frame.
#pragma once

#include "shell/ports/IRestApiClient.h"

namespace Qel::Quarvo {

class NoRestApiClient : public IRestApiClient {
 protected:
  RestRequest Refuse(RestFailure failed) override;
};

}  // namespace Qel::Quarvo
