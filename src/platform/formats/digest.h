// Check sums, digests, Base64 and AES. Strings hold bytes here, not texts.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

// The check sum of a file may be computed part by part: `before` is the result for all earlier parts.
uint32_t Crc32(std::string_view bytes, uint32_t before = 0);
uint32_t ParseCRC(const std::string& text);  // of hexadecimal digits; throws a Failure for others
std::string FormatCRC(uint32_t crc);         // 8 hexadecimal digits, in capitals

std::string Md5(std::string_view bytes);                             // 16 bytes
std::string HmacSha1(std::string_view bytes, std::string_view key);  // 20 bytes
std::string ToHex(std::string_view bytes, bool upperCase = false);   // two digits for each byte

std::string ToBase64(std::string_view bytes);
std::optional<std::string> FromBase64(std::string_view text);  // empty: it isn't Base64

// AES-256 in CBC mode, with a key of 32 bytes and an initialisation vector (iv) of 16. The last block is filled up with
// zeros, and DecryptAes() doesn't remove them.
std::string EncryptAes(std::string_view bytes, std::string_view key, std::string_view iv);
std::optional<std::string> DecryptAes(std::string_view bytes, std::string_view key,
                                      std::string_view iv);  // empty: damaged
