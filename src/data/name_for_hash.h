#pragma once

#include "core/types.h"

namespace Kovra
{
/// Some things are looked for under a hash whose text nobody knows. This makes a text for it: the prefix and eight
/// letters.
struct HashedName
{
    char mText[64];
};
HashedName NameForHash(const char *prefix, NameHash hash);
}
