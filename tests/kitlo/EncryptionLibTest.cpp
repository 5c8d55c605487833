/*
 * Checks the digest, the sealing of payloads under a password and the five-byte head of balancer
 * packets. Sealed bytes start with a 16-byte head that differs from call to call, followed by
 * encrypted pieces that Decrypt joins again. Packet heads are tested both as written by TcpHeader
 * and as put together by hand.
 */
#include "kitlo/EncryptionLib.h"

#include <gmock/gmock.h>

#include <cstring>
#include <stdexcept>

#include "kitlo/net/TcpHeader.h"

namespace Qel::KitloCore {

TEST(Digest, AgreesWithPublishedVectors) {
  EXPECT_EQ(Encryption::GetDigestAsString(""), "e3b0c44298fc1c149afbf4c8996fb92427ae41e4649b934ca495991b7852b855");
  EXPECT_EQ(Encryption::GetDigestAsString("abc"), "ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad");
}

TEST(Sealing, PayloadsOfEveryLengthComeBack) {
  constexpr size_t HEAD = 16, TAG = 32, PIECE = 16352;
  struct Case {
    size_t Payload, Sealed;
  };
  // Digest and payload are cut into pieces of 16352 bytes, and each is padded on its own. An empty
  // payload gives 32 + 16 = 48. One byte more than a full piece starts a second one, which adds a
  // block of 16.
  for (auto [payload, sealed] :
       {Case{0, HEAD + 48}, {PIECE - TAG, HEAD + PIECE + 16}, {PIECE - TAG + 1, HEAD + PIECE + 32}}) {
    std::vector<uint8_t> bytes(payload, 7);
    std::vector<uint8_t> once = Encryption::Encrypt(bytes, "key"), twice = Encryption::Encrypt(bytes, "key");
    EXPECT_EQ(once.size(), sealed);
    // Equal input must not give equal output, so sealed bytes can't be compared to find equal
    // payloads.
    EXPECT_NE(once, twice);
    EXPECT_EQ(Encryption::Decrypt(once, "key"), bytes);
  }
}

TEST(Sealing, OpensWhatAnotherProgramSealed) {
  // Made with openssl enc -aes-256-cbc of 32 zero bytes and "hi", under the password "key".
  const std::vector<uint8_t> sealed = {0x00, 0x01, 0x02, 0x03, 0x04, 0x05, 0x06, 0x07, 0x08, 0x09, 0x0a, 0x0b, 0x0c,
                                       0x0d, 0x0e, 0x0f, 0xd1, 0x15, 0xb8, 0x08, 0xa7, 0x77, 0xc6, 0x2e, 0x30, 0x97,
                                       0x58, 0x67, 0x19, 0xe9, 0x32, 0x2d, 0xc3, 0x0f, 0x8c, 0xea, 0x5b, 0xb2, 0xe1,
                                       0xb7, 0x20, 0xa8, 0x1b, 0xa1, 0x1b, 0x87, 0x3f, 0xe2, 0x54, 0x9c, 0xe9, 0x7e,
                                       0x89, 0xed, 0xb5, 0x06, 0x65, 0xa8, 0xa5, 0x6c, 0x13, 0x82, 0xae, 0xba};
  // The 34 plain bytes are padded to 48, which with the head of 16 makes the 64 above. Only the
  // last two are payload.
  EXPECT_EQ(Encryption::Decrypt(sealed, "key"), (std::vector<uint8_t>{'h', 'i'}));
}

TEST(Sealing, RefusesWhatCannotBe) {
  EXPECT_THROW(Encryption::Encrypt({}, ""), std::runtime_error) << "there is no built-in password";
  // 15 bytes are less than the head, and 40 leave 24 behind it, which is no multiple of the
  // 16-byte block.
  EXPECT_THROW(Encryption::Decrypt(std::vector<uint8_t>(15), "key"), std::runtime_error);
  EXPECT_THROW(Encryption::Decrypt(std::vector<uint8_t>(40), "key"), std::runtime_error);
}

TEST(BalancerPackets, HeadersAreCheckedAndWritten) {
  EXPECT_THAT(TcpHeader::Handshake(false), testing::ElementsAre(4, 0, 0, 0, 0));
  EXPECT_THAT(TcpHeader::Handshake(true), testing::ElementsAre(6, 0, 0, 0, 0));
  EXPECT_THAT(TcpHeader::WrapMessage("abc", false, ""), testing::ElementsAre(0, 3, 0, 0, 0, 'a', 'b', 'c'));
  EXPECT_THROW(TcpHeader::WrapMessage("abc", true, ""), std::runtime_error) << "never in the clear by mistake";
  EXPECT_TRUE(TcpHeader(TcpHeader::WrapMessage("abc", true, "key")).IsOpenSslEncryption);

  // Fills all five bytes with the flags and then lays the size over the last four. Flag 1 allows
  // 2000000 bytes, while a string with flag 0 ends at 32000.
  auto header = [](uint8_t flags, int32_t size) {
    std::vector<uint8_t> bytes(5, flags);
    std::memcpy(bytes.data() + 1, &size, 4);
    return TcpHeader(bytes);
  };
  EXPECT_EQ(header(1, 2000000).MessageSize, 2000000);
  EXPECT_THROW(header(1, 2000001), std::runtime_error);
  EXPECT_TRUE(header(0, 32000).IsString());
  EXPECT_THROW(header(0, 32001), std::runtime_error);
  EXPECT_THROW(header(0, -1), std::runtime_error);
  EXPECT_THROW(TcpHeader(std::vector<uint8_t>(4)), std::runtime_error);
}

}  // namespace Qel::KitloCore
