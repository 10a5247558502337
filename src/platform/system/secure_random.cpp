/*
 * Fills memory with random bytes from the kernel, and computes short keyed hashes with libsodium.
 */
#include "platform/system/secure_random.h"

#include <cerrno>
#include <cstdlib>
#include <sodium.h>
#include <sys/random.h>

namespace Kovra
{
void FillWithSecureRandom(void *data, u32 size)
{
    auto *place = static_cast<u8 *>(data);
    // getrandom may deliver fewer bytes than requested, or fail with EINTR when a signal
    // interrupts it. Both continue at the first byte still missing.
    while (size)
    {
        const ssize_t count = getrandom(place, size, 0);
        if (count < 0 && errno != EINTR)
        {
            abort(); // keys that can be guessed are worse
        }
        place += count > 0 ? count : 0;
        size -= u32(count > 0 ? count : 0);
    }
}

u64 HashWithKey(const HashKey &key, const void *data, u32 size)
{
    static_assert(sizeof key.mBytes == crypto_shorthash_KEYBYTES && sizeof(u64) == crypto_shorthash_BYTES);
    u64 hash;
    crypto_shorthash(reinterpret_cast<u8 *>(&hash), static_cast<const u8 *>(data), size, key.mBytes);
    return hash;
}
}
