#pragma once

// The keys of the block cipher are settings: "Keys.ini" beside the game's data may name others, each of 16 characters.
//
//     [Cipher Keys]
//     Content = _VOLT3KRIDGEMAP_
//
// Data that was enciphered with one key can't be read with another, and machines that play together need the same.

#include "core/cipher/block_cipher.h"

namespace Kovra
{
enum class CipherKeyUse : u32
{
    Content,   // content lists, saved games, lobby passwords
    Handshake, // what a client tells a server when it joins
};

/// Any thread, after LoadCipherKeys.
const CipherKey &GetCipherKey(CipherKeyUse use);

/// Start-up. Keys that the file doesn't name, or names wrongly, get their usual value. False when there is no file.
bool LoadCipherKeys(const char *path);
}
