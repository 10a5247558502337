#pragma once

// The keys of the block cipher are settings: "Keys.ini" beside the game's data can replace them by others of 16
// characters.
//
//     [Cipher Keys]
//     Content = _VOLT3KRIDGEMAP_
//
// Data that was encrypted with one key can't be read with another, and machines that play together need the same keys.

#include "core/cipher/block_cipher.h"

namespace Kovra
{
enum class CipherKeyUse : u32
{
    Content,   // content lists, saved games, lobby passwords
    Handshake, // data that a client sends to a server when joining
};

/// Thread-safe after LoadCipherKeys.
const CipherKey &GetCipherKey(CipherKeyUse use);

/// Start-up. Keys that are missing in the file or have the wrong length get their default. Returns false if there is no
/// file.
bool LoadCipherKeys(const char *path);
}
