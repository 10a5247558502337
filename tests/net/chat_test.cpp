#include "net/talk/chat.h"

#include <gtest/gtest.h>

#include <cstring>

namespace Kovra
{
TEST(Chat, TextsTravelCutAndDamagedOnesAreDropped)
{
    ChatRecord record, read;
    EXPECT_FALSE(FinalizeChatMessage(record, u"", 0));
    ASSERT_TRUE(FinalizeChatMessage(record, u"A", 2));
    EXPECT_EQ(GetSentSize(record), 32u);
    const auto *bytes = reinterpret_cast<const u8 *>(&record);
    ASSERT_TRUE(ReadChatRecord({bytes, GetSentSize(record)}, read));
    EXPECT_EQ(read.mText[0], u'A');
    EXPECT_EQ(read.mChannel, 2);

    for (const u32 size : {0u, 8u, 26u, 27u}) // it ends before its text
    {
        EXPECT_FALSE(ReadChatRecord({bytes, size}, read)) << size;
    }
    for (const u32 length : {0u, 2u, 127u, 128u, ~0u}) // others than it has
    {
        ChatRecord wrong = record;
        wrong.mLength = length;
        EXPECT_FALSE(ReadChatRecord({reinterpret_cast<const u8 *>(&wrong), 32}, read)) << length;
    }
}
}
