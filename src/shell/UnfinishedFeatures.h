// Features that are off unless the program is started with their switch.
#pragma once

namespace Qel::Quarvo::UnfinishedFeatures {

inline bool TutorialEnabled = false;  // the start switch --tutorial sets it

}  // namespace Qel::Quarvo::UnfinishedFeatures
