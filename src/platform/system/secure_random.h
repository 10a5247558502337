#pragma once

#include "core/types.h"

namespace Kovra
{
/// Unpredictable random numbers for keys, tokens and session ids. Thread-safe.
void FillWithSecureRandom(void *data, u32 size);

template <class T>
T MakeSecureRandom()
{
    T value;
    FillWithSecureRandom(&value, sizeof value);
    return value;
}

struct HashKey
{
    u8 mBytes[16];
};

/// Unpredictable without the key, even for somebody who knows the hashes of other data.
u64 HashWithKey(const HashKey &key, const void *data, u32 size);
}
