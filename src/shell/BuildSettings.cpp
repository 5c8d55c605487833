/*
 * Joins the version, build number, protocol version and provider into one line of text that starts
 * "[0.1.0(1)]; [".
 */
#include "shell/BuildSettings.h"

#include "helpers/values/Constants.h"

namespace Qel::Quarvo::BuildSettings {

std::string FormattedVersion() {
  return "[" + std::string(BuildVersion) + "(" + std::string(BuildNamber) + ")]; [" +
         std::string(Constants::ProtocolVersion) + "]; [" + ToString(Constants::PROVIDER) + "]; [RELEASE]";
}

}  // namespace Qel::Quarvo::BuildSettings
