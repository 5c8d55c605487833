// Eight made players who all walk and build, and the relay between them: what it costs, and how soon each hears the
// others. `./bench relay`
#pragma once

namespace Qel::Quarvo {

int RunRelay();

}  // namespace Qel::Quarvo
