#include "core/input/text_entry.h"

#include <gtest/gtest.h>

#include <string>

namespace Kovra
{
TEST(TextEntry, KeysEditTheTextAtTheCaret)
{
    constexpr u32 kAllSelected = 100;
    struct Case
    {
        const char16_t *mText;
        u32 mCaret;
        std::u16string mKeys;
        const char16_t *mResult;
        u32 mResultCaret;
    };
    const Case kCases[] = {
        {u"", 0, u"ab", u"ab", 2},
        {u"ac", 1, u"b", u"abc", 2},
        {u"1234567", 7, u"8", u"1234567", 7}, // the buffer holds 8
        {u"1234567", 0, u"\b\xe00a", u"234567", 0},
        {u"abc", 3, u"\b", u"ab", 2},
        {u"abc", 3, u"\xe00a", u"abc", 3},
        {u"abc", 1, u"\xe004x\xe003y", u"xabcy", 5},
        {u"abc", 1, u"\xe005\xe005x\xe007\xe007\xe007\xe007\xe007y", u"xabcy", 5},
        {u"", 0, u"\xe00b\xe010\xe014\xe015\xe016", u"059", 3}, // the keypad's digits, but not * and +
        {u"",
         0,
         u"a`\x1b\xe006\xe02a\x1f"
         u"b",
         u"ab",
         2},
        {u"hello", kAllSelected, u"x", u"x", 1},
        {u"hello", kAllSelected, u"\b", u"", 0},
        {u"hello", kAllSelected, u"\xe00a", u"", 0},
        {u"hello", kAllSelected, u"\xe005x", u"hellxo", 5},
        {u"", kAllSelected, u"\xe005x", u"x", 1},
        {u"ab", 5, u"c", u"abc", 3}, // the text was shortened under the caret
    };
    for (const Case &test : kCases)
    {
        char16_t text[8] = {};
        std::u16string(test.mText).copy(text, 7);
        u32 caret = test.mCaret;
        const u32 count = static_cast<u32>(test.mKeys.size());
        EditLine({text, 8, &caret}, nullptr, {test.mKeys.c_str(), count});
        EXPECT_EQ(std::u16string(text), test.mResult);
        EXPECT_EQ(caret, test.mResultCaret);
    }
}
}
