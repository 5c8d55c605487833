// How often this thread has asked for memory, to see that something asks for none.
#pragma once

#include <cstdint>

namespace Qel::Quarvo {

uint64_t Allocations();

}  // namespace Qel::Quarvo
