// Check sums, digests, Base64 and AES. Strings hold bytes here, not texts.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

// For the check sum of a long file, call this with one part after the other, and each time with the previous result.
uint32_t Crc32(std::string_view bytes, uint32_t previousResult = 0);
uint32_t ParseCRC(const std::string& text);  // from hexadecimal digits; throws a Failure for another text
std::string FormatCRC(uint32_t crc);         // 8 hexadecimal digits, with capital letters

std::string Md5(std::string_view bytes);                             // 16 bytes
std::string HmacSha1(std::string_view bytes, std::string_view key);  // 20 bytes
std::string ToHex(std::string_view bytes, bool upperCase = false);   // two digits for each byte

std::string ToBase64(std::string_view bytes);
std::optional<std::string> FromBase64(std::string_view text);  // nothing if the text isn't Base64

// AES-256 in CBC mode, with a key of 32 bytes and an initialisation vector (iv) of 16. The last block is filled up with
// zeros, and DecryptAes() doesn't remove them. It returns nothing if the last block isn't whole.
std::string EncryptAes(std::string_view bytes, std::string_view key, std::string_view iv);
std::optional<std::string> DecryptAes(std::string_view bytes, std::string_view key, std::string_view iv);
