#pragma once

#include "core/types.h"

namespace Kovra
{
/// Numbers that nobody can guess, for keys, tokens and session ids. Any thread.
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

/// Can't be predicted without the key, even by somebody who knows the hashes of other data.
u64 HashWithKey(const HashKey &key, const void *data, u32 size);
}
