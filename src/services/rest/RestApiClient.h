// What the online service can do: each operation is a row in the source, with its verb and its path.
#pragma once

#include <memory>

#include "shell/ports/IRestApiClient.h"

namespace Qel::Quarvo {

class RestConnection;

std::unique_ptr<IRestApiClient> MakeRestApiClient(std::unique_ptr<RestConnection> connection);

}  // namespace Qel::Quarvo
