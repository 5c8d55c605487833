// The client of a game without an online service: every call fails with HttpErrorCode in the next frame.
#pragma once

#include "shell/ports/IRestApiClient.h"

namespace Qel::Quarvo {

class NoRestApiClient : public IRestApiClient {
 public:
  AccountEvents& Account() override { return _account; }

 protected:
  RestRequest Refuse(RestFailure failed) override;

 private:
  AccountEvents _account;  // nothing ever happens to it
};

}  // namespace Qel::Quarvo
