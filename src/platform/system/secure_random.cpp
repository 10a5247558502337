#include "platform/system/secure_random.h"

#include <cerrno>
#include <cstdlib>
#include <sys/random.h>

namespace Kovra
{
void FillWithSecureRandom(void *data, u32 size)
{
    auto *place = static_cast<u8 *>(data);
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
}
