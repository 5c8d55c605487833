// Parts this program, and those that it starts, from the network of the machine: they have its loopback addresses and
// all ports for themselves. So play tests that host games on the same port do not meet each other.
#pragma once

namespace Qel::Quarvo::PlayTests {

// Call it before any thread is started. Where the system forbids it, everything stays as it was, and one line says so.
void EnterOwnNetwork();

}  // namespace Qel::Quarvo::PlayTests
