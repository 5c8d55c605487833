// The drawn rope between a creature and the far end of its lead. Main thread.
#pragma once

namespace Qel::Quarvo {

class LeadLine {};

}  // namespace Qel::Quarvo
