/*
 * Turns bytes into hex text and SHA-256 digests, and seals payloads with a password. Encrypt()
 * puts a 32-byte tag before the payload and a random 16-byte vector before the sealed bytes;
 * Decrypt() takes both off again. Crypt() does the work in both directions, and failures come out
 * as std::runtime_error.
 */
#include "kitlo/EncryptionLib.h"

#include <openssl/evp.h>
#include <openssl/rand.h>
#include <openssl/sha.h>

#include <algorithm>
#include <memory>
#include <stdexcept>

namespace Qel::KitloCore {

// The high half of a byte comes first and zeros are kept, so 10 becomes "0a".
std::string Hex::ToHexString(std::span<const uint8_t> bytes) {
  constexpr char DIGITS[] = "0123456789abcdef";
  std::string text(bytes.size() * 2, '0');
  for (size_t i = 0; i < bytes.size(); ++i) {
    text[i * 2] = DIGITS[bytes[i] >> 4];
    text[i * 2 + 1] = DIGITS[bytes[i] & 15];
  }
  return text;
}

namespace Encryption {

namespace {

constexpr size_t IV_SIZE = 16, BLOCK_SIZE = 16;
constexpr size_t PIECE_SIZE = 16352;  // long payloads are sealed in pieces, each padded by a block at most
// Marks the payload as bytes, the only kind there is. No reader checks it.
constexpr char TYPE_NAME[] = "bytes:quarvo-sealed-1";

std::span<const uint8_t> BytesOf(std::string_view text) {
  return {reinterpret_cast<const uint8_t*>(text.data()), text.size()};
}

// OpenSSL reports success as 1; zero and negative results both throw, with the step as the
// message.
void Check(int result, const char* step) {
  if (result != 1) throw std::runtime_error(step);
}

void Crypt(bool isSealing, std::span<const uint8_t> from, const uint8_t* iv, std::string_view pass,
           std::vector<uint8_t>& to) {
  if (pass.empty()) throw std::runtime_error("no password");
  std::string password = GetDigestAsString(pass);
  uint8_t key[32];
  // The key of encrypted PEM blocks: the start of the vector is the salt.
  EVP_BytesToKey(EVP_aes_256_cbc(), EVP_md5(), iv, BytesOf(password).data(), static_cast<int>(password.size()), 1, key,
                 nullptr);

  std::unique_ptr<EVP_CIPHER_CTX, decltype(&EVP_CIPHER_CTX_free)> cipher(EVP_CIPHER_CTX_new(), EVP_CIPHER_CTX_free);
  // Padding adds 16 bytes to a full piece, as 16352 is a multiple of 16. A reader therefore has to
  // cut at 16368 to find the same borders.
  size_t pieceSize = isSealing ? PIECE_SIZE : PIECE_SIZE + BLOCK_SIZE;
  // Runs once even without input, so sealed data that ends after its vector fails in the final
  // step instead of giving an empty result.
  do {
    auto piece = from.first(std::min(from.size(), pieceSize));
    from = from.subspan(piece.size());
    size_t at = to.size();
    int length = 0, rest = 0;
    // Leaves room for the padding block; the true length is set once the final step has told it.
    to.resize(at + piece.size() + BLOCK_SIZE);
    Check(EVP_CipherInit_ex(cipher.get(), EVP_aes_256_cbc(), nullptr, key, iv, isSealing), "cipher");
    Check(EVP_CipherUpdate(cipher.get(), to.data() + at, &length, piece.data(), static_cast<int>(piece.size())),
          "wrong data");
    Check(EVP_CipherFinal_ex(cipher.get(), to.data() + at + length, &rest), "wrong password or data");
    to.resize(at + static_cast<size_t>(length + rest));
  } while (!from.empty());
}

}  // namespace

Digest GetDigest(std::span<const uint8_t> bytes) {
  Digest digest;
  SHA256(bytes.data(), bytes.size(), digest.data());
  return digest;
}

Digest GetDigest(std::string_view text) { return GetDigest(BytesOf(text)); }
std::string GetDigestAsString(std::span<const uint8_t> bytes) { return Hex::ToHexString(GetDigest(bytes)); }
std::string GetDigestAsString(std::string_view text) { return GetDigestAsString(BytesOf(text)); }

std::vector<uint8_t> Encrypt(std::span<const uint8_t> payload, std::string_view pass) {
  try {
    Digest tag = GetDigest(TYPE_NAME);
    std::vector<uint8_t> plain(tag.begin(), tag.end());
    plain.insert(plain.end(), payload.begin(), payload.end());
    std::vector<uint8_t> sealed(IV_SIZE);
    Check(RAND_bytes(sealed.data(), IV_SIZE), "no random numbers");
    // A copy, because Crypt() appends to sealed, which may move its memory while the vector is
    // still being read.
    std::vector<uint8_t> iv = sealed;
    // A payload of 5 bytes makes 37 with the tag, 48 when padded and 64 with the vector.
    Crypt(true, plain, iv.data(), pass, sealed);
    return sealed;
  } catch (const std::exception& failure) {
    throw std::runtime_error(std::string("Got ex while encrypting:\n") + failure.what());
  }
}

std::vector<uint8_t> Decrypt(std::span<const uint8_t> sealed, std::string_view pass) {
  // Must come before subspan(), which is undefined for an offset past the end.
  if (sealed.size() < IV_SIZE) throw std::runtime_error("sealed data without its head");
  std::vector<uint8_t> plain;
  Crypt(false, sealed.subspan(IV_SIZE), sealed.data(), pass, plain);
  if (plain.size() < sizeof(Digest)) throw std::runtime_error("sealed data without its tag");
  plain.erase(plain.begin(), plain.begin() + sizeof(Digest));
  return plain;
}

}  // namespace Encryption
}  // namespace Qel::KitloCore
