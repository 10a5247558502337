#pragma once

#include "core/types.h"

namespace Kovra
{
/// Some things are looked up under a hash whose text is unknown. This creates a text with that hash: the prefix and
/// eight letters.
struct HashedName
{
    char mText[64];
};
HashedName NameForHash(const char *prefix, NameHash hash);
}
