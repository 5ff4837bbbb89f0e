// Reversible codings that make a text unreadable at a glance. They protect nothing: whoever has the program can undo
// them. Store no secret with them; passwords belong in the key store of the system.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>

// Adds up all bytes, modulo 256, onto `mask`.
std::uint8_t CalculateMask(std::span<const std::uint8_t> data, std::uint8_t mask = 0);

// At most 31 characters without a zero among them become at most 50 letters and digits; nothing for other texts.
std::optional<std::string> EncryptPassword(std::string_view password, std::uint8_t key);
std::optional<std::string> DecryptPassword(std::string_view text, std::uint8_t key);

// The result holds neither zeros nor apostrophes.
std::string StrEncrypt(std::string_view text, std::uint8_t key);
std::optional<std::string> StrDecrypt(std::string_view text, std::uint8_t key);
