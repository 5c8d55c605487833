/*
 * Checks how typed host addresses are read, with a default port for those that name none.
 */
#include "helpers/io/HostAddress.h"

#include <gtest/gtest.h>

namespace Qel::Quarvo {
namespace {

TEST(HostAddress, IsAHostWithOrWithoutPort) {
  EXPECT_EQ(ReadHostAddress("relay.example.org:80", 7), (HostAddress{"relay.example.org", 80}));
  EXPECT_EQ(ReadHostAddress(" 192.168.0.7 ", 7777), (HostAddress{"192.168.0.7", 7777}));
  EXPECT_EQ(ReadHostAddress("192,168,0,7:80", 7777), (HostAddress{"192.168.0.7", 80})) << "typed on a keypad";
  // Port 0 and ports above 65535 are refused, as is an empty part on either side of the colon.
  for (const char* bad : {"", ":80", "a:", "a:0", "a:70000", "a:b", "a b", "a/b", "http://a", "::1"})
    EXPECT_FALSE(ReadHostAddress(bad, 7)) << bad;
}

}  // namespace
}  // namespace Qel::Quarvo
