#include "platform/formats/digest.h"

#include <openssl/evp.h>
#include <openssl/hmac.h>
#include <zlib.h>

#include <charconv>
#include <cstdio>
#include <memory>

#include "platform/failure.h"
#include "platform/text.h"

namespace {

const uint8_t* Data(std::string_view bytes) { return reinterpret_cast<const uint8_t*>(bytes.data()); }
uint8_t* Data(std::string& bytes) { return reinterpret_cast<uint8_t*>(bytes.data()); }

constexpr std::size_t aesBlockSize = 16;

enum AesDirection { decrypt = 0, encrypt = 1 };  // the values that the library expects

// The bytes have to be whole blocks.
std::string RunAes(AesDirection direction, std::string_view bytes, std::string_view key, std::string_view iv) {
  if (key.size() != 32 || iv.size() < 16) throw Failure("the cipher takes a key of 32 bytes and an IV of 16");
  const std::unique_ptr<EVP_CIPHER_CTX, decltype(&EVP_CIPHER_CTX_free)> context(EVP_CIPHER_CTX_new(),
                                                                                EVP_CIPHER_CTX_free);
  std::string result(bytes.size() + aesBlockSize, '\0');
  int size = 0, finalSize = 0;
  const bool succeeded = context &&
                         EVP_CipherInit_ex(context.get(), EVP_aes_256_cbc(), nullptr, Data(key), Data(iv), direction) &&
                         EVP_CIPHER_CTX_set_padding(context.get(), false) &&
                         EVP_CipherUpdate(context.get(), Data(result), &size, Data(bytes), int(bytes.size())) &&
                         EVP_CipherFinal_ex(context.get(), Data(result) + size, &finalSize);
  if (!succeeded) throw Failure("the cipher failed");
  result.resize(std::size_t(size + finalSize));
  return result;
}

}  // namespace

uint32_t Crc32(std::string_view bytes, uint32_t previousResult) {
  return uint32_t(crc32_z(previousResult, Data(bytes), bytes.size()));
}

uint32_t ParseCRC(const std::string& text) {
  const std::string_view digits = Trim(text);
  uint32_t crc = 0;
  const auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), crc, 16);
  if (error != std::errc() || end != digits.data() + digits.size()) throw Failure("no check sum: " + text);
  return crc;
}

std::string FormatCRC(uint32_t crc) {
  char text[9];
  std::snprintf(text, sizeof text, "%08X", crc);
  return text;
}

std::string Md5(std::string_view bytes) {
  std::string digest(16, '\0');
  if (!EVP_Digest(bytes.data(), bytes.size(), Data(digest), nullptr, EVP_md5(), nullptr)) throw Failure("MD5 failed");
  return digest;
}

std::string HmacSha1(std::string_view bytes, std::string_view key) {
  std::string digest(20, '\0');
  if (!HMAC(EVP_sha1(), key.data(), int(key.size()), Data(bytes), bytes.size(), Data(digest), nullptr)) {
    throw Failure("HMAC failed");
  }
  return digest;
}

std::string ToHex(std::string_view bytes, bool upperCase) {
  const char* digits = upperCase ? "0123456789ABCDEF" : "0123456789abcdef";
  std::string text;
  for (const char c : bytes) text += {digits[uint8_t(c) >> 4], digits[uint8_t(c) & 15]};
  return text;
}

std::string ToBase64(std::string_view bytes) {
  std::string text(4 * ((bytes.size() + 2) / 3) + 1, '\0');
  text.resize(std::size_t(EVP_EncodeBlock(Data(text), Data(bytes), int(bytes.size()))));
  return text;
}

std::optional<std::string> FromBase64(std::string_view text) {
  if (text.size() % 4 != 0) return {};
  const std::size_t padding = text.ends_with("==") ? 2 : text.ends_with('=') ? 1 : 0;
  const std::string_view letters = text.substr(0, text.size() - padding);
  // EVP_DecodeBlock() would also accept some texts with white space or with padding in the middle.
  constexpr std::string_view alphabet = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";
  if (letters.find_first_not_of(alphabet) != letters.npos) return {};
  std::string bytes(text.size() / 4 * 3, '\0');
  if (EVP_DecodeBlock(Data(bytes), Data(text), int(text.size())) < 0) return {};
  bytes.resize(bytes.size() - padding);
  return bytes;
}

std::string EncryptAes(std::string_view bytes, std::string_view key, std::string_view iv) {
  std::string padded(bytes);
  padded.resize((bytes.size() + aesBlockSize - 1) / aesBlockSize * aesBlockSize);  // rounded up to whole blocks
  return padded.empty() ? padded : RunAes(encrypt, padded, key, iv);
}

std::optional<std::string> DecryptAes(std::string_view bytes, std::string_view key, std::string_view iv) {
  if (bytes.size() % aesBlockSize != 0) return {};
  return bytes.empty() ? std::string() : RunAes(decrypt, bytes, key, iv);
}
