/*
 * Compile-time checks pin hash values and their blindness to case and slash direction; run-time
 * checks cut the extension and give 0 for empty or null names.
 */
#include "core/text/name_hash.h"

#include <gtest/gtest.h>

namespace Kovra
{
// These numbers stand in data files.
static_assert(HashName("menu") == 0x0033155f);
static_assert(HashName("actor") == 0x0585a9f5);
static_assert(HashName("ENVS\\a") == HashName("envs/A"));

TEST(NameHash, StopsAtTheLastDot)
{
    EXPECT_EQ(HashNameNoExtension("a.b/c.dds"), HashName("a.b/c"));
    EXPECT_EQ(HashNameNoExtension("plain"), HashName("plain"));
    EXPECT_EQ(HashNameNoExtension(""), 0u);
    EXPECT_EQ(HashNameNoExtension(nullptr), 0u);
}
}
