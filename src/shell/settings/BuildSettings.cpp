/*
 * Holds the name tables of the editions and the one set of values that describes this build.
 * Instance() fills it at the first call, and it stays constant afterwards.
 */
#include "shell/settings/BuildSettings.h"

#include "helpers/values/Constants.h"

namespace Qel::Quarvo {

using enum KitloCore::CloneId;
using Texts = std::map<KitloCore::CloneId, std::string>;

// None of the three tables lists Ulbran, the edition that Instance() reports, so a lookup by this
// build's own id must allow for a miss.
const Texts BuildSettings::AppleIdList{{Sorvel, "0"}, {Tamrik, "0"},   {Gundar, "0"}, {Murrow, "0"},
                                       {Olvect, "0"}, {Kandrel, "--"}, {Wessin, "--"}};
const Texts BuildSettings::CloneMap{{Sorvel, "SORVEL"}, {Tamrik, "TAMRIK"},   {Gundar, "GUNDAR"}, {Murrow, "MURROW"},
                                    {Olvect, "OLVECT"}, {Kandrel, "KANDREL"}, {Wessin, "WESSIN"}};
const Texts BuildSettings::EntityMap{{Sorvel, "Sorvel"}, {Tamrik, "Tamrik"},   {Gundar, "Gundar"}, {Murrow, "Murrow"},
                                     {Olvect, "Olvect"}, {Kandrel, "Kandrel"}, {Wessin, "Wessin"}};

const BuildSettings& BuildSettings::Instance() {
  static const BuildSettings INSTANCE = [] {
    BuildSettings settings;
    settings.CloneId = Ulbran;
    settings.BuildVersion = "0.1.0";
    settings.BuildNamber = "1";
    return settings;
  }();
  return INSTANCE;
}

// Begins with "[0.1.0(1)]" for the values set above; RELEASE is fixed text and follows no switch.
std::string BuildSettings::FormattedVersion() const {
  return "[" + BuildVersion + "(" + BuildNamber + ")]; [" + std::string(Constants::ProtocolVersion) + "]; [" +
         ToString(Constants::PROVIDER) + "]; [RELEASE]";
}

}  // namespace Qel::Quarvo
