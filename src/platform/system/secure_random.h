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
}
