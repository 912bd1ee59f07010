// Check sums, digests, ciphers and encodings of bytes. Bytes are kept in strings.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

uint32_t Crc32(std::string_view bytes, uint32_t before = 0);  // goes on from what came before
uint32_t ParseCRC(const std::string& text);  // as servers write it, in hexadecimal digits; a Failure for anything else
std::string Digits(uint32_t crc);            // 8 of them

std::string Md5(std::string_view bytes);  // 16 bytes
std::string HmacSha1(std::string_view bytes, std::string_view key);
std::string Hex(std::string_view bytes, bool upperCase = false);

std::string ToBase64(std::string_view bytes);
std::optional<std::string> FromBase64(std::string_view text);  // none for what is no Base64

// AES with a key of 32 bytes in CBC mode. Zeros fill the last block; a full one and an empty text get none.
std::string EncryptAes(std::string_view bytes, std::string_view key, std::string_view iv);
std::optional<std::string> DecryptAes(std::string_view bytes, std::string_view key, std::string_view iv);

// DEFLATE without a header.
std::string Deflate(std::string_view bytes);
std::optional<std::string> Inflate(std::string_view bytes, std::size_t limit);  // none when damaged or larger
