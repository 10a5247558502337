/*
 * Pins down the byte hash, the packet checksum, the block cipher and the loading of keys, whose
 * results have to stay the same for stored data to remain readable. The cipher is compared with
 * EncipherOne, a plain version that handles one block at a time, and then reversed. The key test
 * goes through a settings file and ends with the built-in keys in use again.
 */
#include "core/cipher/block_cipher.h"
#include "core/cipher/byte_hash.h"
#include "core/cipher/cipher_keys.h"
#include "platform/files/files.h"
#include "tests/support/test_folder.h"

#include <cstring>
#include <string>
#include <vector>

namespace Kovra
{
TEST(ByteHash, GivesTheStoredNumbers)
{
    const std::vector<u8> long_(2049, 200);
    // A null pointer or a length of 0 gives the start value, whatever the other argument is.
    EXPECT_EQ(HashBytes31(nullptr, 5), 0x9E3779B9u);
    EXPECT_EQ(HashBytes31("abc", 0), 0x9E3779B9u);
    EXPECT_EQ(HashBytes31("abc", 3), 0xD9BF7809u);
    u8 bytes[100];
    u32 expected = 0x9E3779B9;
    for (u32 i = 0; i < 100; ++i)
    {
        bytes[i] = u8(255 - 7 * i);
        // Extends the hash of the previous prefix by one byte, so each length from 1 to 100 is
        // checked.
        expected = expected * 31 + bytes[i];
        EXPECT_EQ(HashBytes31(bytes, i + 1), expected) << i;
    }
    // Bytes count as unsigned: 0xFF adds 255, not -1.
    EXPECT_EQ(HashBytes31("\xFF", 1), 0x9E3779B9u * 31 + 255);
    EXPECT_EQ(PacketChecksum16("abc", 3, false), 0xA1B6);
    EXPECT_NE(PacketChecksum16(long_.data(), 2048, false), 0);
    // More than 2048 bytes give 0 unless the last argument lifts the limit.
    EXPECT_EQ(PacketChecksum16(long_.data(), 2049, false), 0);
    EXPECT_NE(PacketChecksum16(long_.data(), 2049, true), 0);
}

/// The cipher exactly as defined, one block at a time.
static void EncipherOne(u32 *block, const u32 *key)
{
    u32 y = block[0];
    u32 z = block[1];
    for (u32 round = 1; round <= 32; ++round)
    {
        // Unsigned arithmetic wraps at 32 bits, which the cipher relies on.
        const u32 sum = 0x9E3779B9 * round;
        y += (z << 4) + (z ^ key[0]) + key[1] + ((z >> 5) ^ sum);
        // Uses the y just changed above, so the two lines cannot be swapped.
        z += (y << 4) + (y ^ key[2]) + key[3] + ((y >> 5) ^ sum);
    }
    block[0] = y;
    block[1] = z;
}

TEST(BlockCipher, EnciphersBlocksForThemselvesAndBack)
{
    CipherKey key = {};
    ASSERT_TRUE(SetCipherKey(key, "_VOLT3KRIDGEMAP_", 16));
    // A key must have 16 bytes; a shorter one is refused.
    EXPECT_FALSE(SetCipherKey(key, "another", 7));
    for (const u32 size : {0u, 7u, 8u, 12u, 16u, 120u, 128u, 136u, 1000u, 1001u})
    {
        // One word more than needed, so a write past the end shows up in the comparison.
        std::vector<u32> plain(size / 4 + 1);
        for (u32 index = 0; index < plain.size(); ++index)
        {
            // Both words of a block are equal and blocks repeat after three, so a result that
            // depended on a block's position would differ from the expected one.
            plain[index] = index / 2 % 3 * 0x12345677 + 1;
        }
        std::vector<u32> expected = plain;
        std::vector<u32> swapped = plain;
        // A size that is no multiple of 8 skips this loop: such data must stay untouched as a
        // whole, including its complete blocks.
        for (u32 block = 0; size % 8 == 0 && block < size / 8; ++block)
        {
            EncipherOne(&expected[block * 2], key.mWords);
            u32 *words = &swapped[block * 2];
            // Swapping before and after gives what a machine of the other byte order would
            // produce, which is what the last argument below asks for.
            words[0] = __builtin_bswap32(words[0]);
            words[1] = __builtin_bswap32(words[1]);
            EncipherOne(words, key.mWords);
            words[0] = __builtin_bswap32(words[0]);
            words[1] = __builtin_bswap32(words[1]);
        }
        std::vector<u32> data = plain;
        EncipherBlocks(data.data(), size, key);
        EXPECT_EQ(data, expected) << size;
        DecipherBlocks(data.data(), size, key);
        EXPECT_EQ(data, plain) << size;
        EncipherBlocks(data.data(), size, key, true);
        EXPECT_EQ(data, swapped) << size;
    }
}

TEST(CipherKeys, AFileMayNameOthers)
{
    const TestFolder folder;
    // Compares 16 bytes without a terminator, so the texts must be at least that long.
    const auto isKey = [](CipherKeyUse use, const char *text)
    { return std::memcmp(GetCipherKey(use).mWords, text, 16) == 0; };
    const std::string file = "[Cipher Keys]\nContent = 0123456789ABCDEF\nHandshake = short\n";
    ASSERT_TRUE(WriteWholeFile("Keys.ini", file.data(), static_cast<u32>(file.size())));
    EXPECT_TRUE(LoadCipherKeys("Keys.ini"));
    EXPECT_TRUE(isKey(CipherKeyUse::Content, "0123456789ABCDEF"));
    // The short entry is passed over and its built-in key stays, while loading still succeeds and
    // takes the valid one.
    EXPECT_TRUE(isKey(CipherKeyUse::Handshake, "QK8RTV2MN5HX7WLC"));
    EXPECT_FALSE(LoadCipherKeys("Missing.ini"));
    // A missing file does not keep the keys loaded before; it brings back the built-in ones.
    EXPECT_TRUE(isKey(CipherKeyUse::Content, "_VOLT3KRIDGEMAP_"));
}
}
