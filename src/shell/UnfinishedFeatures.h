// What is there, but not meant for everybody yet.
#pragma once

namespace Qel::Quarvo::UnfinishedFeatures {

inline bool TutorialEnabled = false;  // the start switch --tutorial sets it

}  // namespace Qel::Quarvo::UnfinishedFeatures
