/*
 * Runs the growable array, the sorted array, the string and the linked list against known answers.
 * Two tests make thousands of seeded random changes to a container and to its standard counterpart
 * side by side and compare the contents after each step, so a difference shows where it arises.
 * The others walk through fixed cases in which later lines build on the state left by earlier
 * ones. FailAllocationAfter(0) makes the next allocation fail and is used up by that failure, so
 * it is set again before another call that is to run out of memory.
 */
#include "core/containers/dynamic_array.h"
#include "core/containers/dynamic_string.h"
#include "core/containers/node_list.h"
#include "core/containers/sorted_array.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstring>
#include <list>
#include <random>
#include <string>
#include <vector>

namespace Kovra
{
/// Runs the same random changes on an array and on a vector. `make` gives the element for a number.
template <class T, class Make>
static void CompareWithVector(Make make)
{
    // The fixed seed gives the same changes on every run, so a failing step can be repeated.
    std::mt19937 random(5);
    DynamicArray<T> array;
    // Holds step numbers instead of elements, so one model serves both element types; make turns a
    // number into an element when the two are compared.
    std::vector<u32> expected;
    for (u32 step = 0; step < 20000; ++step)
    {
        const u32 index = random() % 40;
        const u32 count = 1 + random() % 3;
        if (random() % 8 < 5)
        {
            // The array does not grow by itself: an insertion has to be refused when it is full or
            // when the index lies past the end, such as index 7 with 3 elements.
            const bool hasRoom = expected.size() < array.GetCapacity();
            ASSERT_EQ(array.InsertArrayElement(index, make(step)) != nullptr, hasRoom && index <= expected.size());
            if (hasRoom && index <= expected.size())
            {
                expected.insert(expected.begin() + index, step);
            }
            // The || keeps GrowArray from running while there is room, so the array grows just
            // when an insertion has met a full one.
            ASSERT_TRUE(hasRoom || array.GrowArray());
        }
        else if (array.RemoveArrayElements(index, count))
        {
            ASSERT_LE(index + count, expected.size());
            expected.erase(expected.begin() + index, expected.begin() + index + count);
        }
        // Cutting back to 20 brings the size again and again into the range of the indexes, 0 to
        // 39, so that both accepted and refused positions keep coming up.
        if (expected.size() > 60)
        {
            expected.resize(20);
            array.TruncateArray(20);
        }
        ASSERT_EQ(array.GetCount(), expected.size());
        for (u32 i = 0; i < array.GetCount(); ++i)
        {
            ASSERT_TRUE(array[i] == make(expected[i])) << i;
        }
    }
}

// Compares the characters, not the pointers. Both sides must have text, because a string_view
// cannot be made from a null pointer; the decimal numbers used here have at least one digit.
static bool operator==(const DynamicString &left, const DynamicString &right)
{
    return std::string_view(left.GetText()) == right.GetText();
}

TEST(DynamicArray, AgreesWithVector)
{
    CompareWithVector<u32>([](u32 number) { return number; });
    CompareWithVector<DynamicString>([](u32 number) { return DynamicString(std::to_string(number).c_str()); });
}

TEST(DynamicArray, GrowsOnlyOnRequest)
{
    DynamicArray<u32> array;
    EXPECT_FALSE(array.AppendToArray(1));
    ASSERT_TRUE(array.GrowArray());
    EXPECT_EQ(array.GetCapacity(), 5u);
    for (u32 i = 0; i < 5; ++i)
    {
        EXPECT_TRUE(array.AppendToArray(i));
    }
    EXPECT_FALSE(array.AppendToArray(5));
    FailAllocationAfter(0);
    EXPECT_FALSE(array.GrowAndAppend(5));
    // A request below the capacity succeeds and leaves the 5 slots as they are.
    EXPECT_TRUE(array.ReserveArray(3));
    EXPECT_EQ(array.GetCapacity(), 5u);

    DynamicArray<u32> copy;
    FailAllocationAfter(0);
    EXPECT_FALSE(array.GrowArray());
    FailAllocationAfter(0);
    EXPECT_FALSE(copy.CopyArray(array));
    // 0x40000000 elements of 4 bytes make 2^32 bytes, which is 0 in 32 bits; the request has to
    // fail and not wrap round to a tiny buffer.
    EXPECT_FALSE(array.ReserveArray(0x40000000));
    EXPECT_EQ(array.GetCapacity(), 5u);
    EXPECT_EQ(array[4], 4u);

    ASSERT_TRUE(copy.CopyArray(array));
    array = std::move(copy);
    EXPECT_EQ(array[4], 4u);
    // Moving hands the buffer over and leaves the source without capacity.
    EXPECT_EQ(copy.GetCapacity(), 0u);
    EXPECT_TRUE(array.GrowAndAppend(5));
    EXPECT_EQ(array.GetCapacity(), 10u);
    array.ClearBuffer();
    EXPECT_EQ(array.begin(), array.end());
}

namespace
{
struct Triple
{
    u32 mValues[3];

    // The key has no operator==, so the sorted array has to work out order and equality from this
    // alone.
    friend bool operator<(const Triple &left, const Triple &right)
    {
        return std::lexicographical_compare(left.mValues, left.mValues + 3, right.mValues, right.mValues + 3);
    }
};

template <class Key>
struct SortedElement
{
    Key mKey;
    u32 mValue;
};
}

TEST(SortedArray, PutsEqualKeysInFront)
{
    SortedArray<SortedElement<u32>> array;
    EXPECT_EQ(array.GetLowerBound(4), 0u);
    ASSERT_TRUE(array.ReserveArray(5));
    for (const u32 key : {9, 4, 2, 4})
    {
        // GetCount is read before the insertion, so the values number the entries by arrival: the
        // sorted keys 2, 4, 4, 9 carry the values 2, 3, 1, 0.
        array.InsertSortedEntry({key, array.GetCount()});
    }
    const auto *inserted = array.InsertSortedEntry({4, 10});
    EXPECT_EQ(inserted - array.GetData(), 1);
    // The five reserved slots are taken, and an insertion does not grow the array.
    EXPECT_EQ(array.InsertSortedEntry({4, 11}), nullptr);
    EXPECT_EQ(array.FindSortedEntry(4)->mValue, 10u);
    EXPECT_EQ(array.FindSortedEntry(5), nullptr);
    EXPECT_EQ(array.FindSortedEntry(10), nullptr);
    for (const auto &[key, index] : {std::pair{0u, 0u}, {4u, 1u}, {5u, 4u}, {10u, 5u}})
    {
        EXPECT_EQ(array.GetLowerBound(key), index);
    }
    EXPECT_TRUE(array.EraseSortedEntry(4));
    // The 4 with value 10 stood in front and was erased, which brings the one with value 3 to the
    // front.
    EXPECT_EQ(array.FindSortedEntry(4)->mValue, 3u);
    EXPECT_TRUE(array.EraseSortedEntry(9));
    EXPECT_FALSE(array.EraseSortedEntry(9));
}

TEST(SortedArray, OrdersByWholeKey)
{
    SortedArray<SortedElement<Triple>> array;
    ASSERT_TRUE(array.ReserveArray(3));
    // The first numbers are equal, and two of the second ones as well, so the later parts of the
    // key must decide. The value is the place expected after sorting.
    array.InsertSortedEntry({{1, 3, 0}, 2});
    array.InsertSortedEntry({{1, 2, 2}, 0});
    array.InsertSortedEntry({{1, 2, 3}, 1});
    for (u32 i = 0; i < 3; ++i)
    {
        EXPECT_EQ(array[i].mValue, i);
    }
}

TEST(DynamicString, GrowsByWhatIsAppended)
{
    DynamicString string;
    EXPECT_EQ(string.GetText(), nullptr);
    EXPECT_TRUE(string.AppendStringText(""));
    EXPECT_EQ(string.GetText(), nullptr);
    string.AppendStringText("abc");
    // The capacity counts the terminator and grows to the exact need: 3 + 1 here, 5 + 1 below.
    EXPECT_EQ(string.GetCapacity(), 4u);
    string.AppendStringText("de");
    EXPECT_STREQ(string.GetText(), "abcde");
    EXPECT_EQ(string.GetLength(), 5u);
    EXPECT_EQ(string.GetCapacity(), 6u);

    FailAllocationAfter(0);
    EXPECT_FALSE(string.AppendStringText("f"));
    FailAllocationAfter(0);
    EXPECT_FALSE(string.AssignText("f"));
    EXPECT_STREQ(string.GetText(), "abcde");

    // Seven characters and the terminator do not fit in 6, so the buffer has to grow while the
    // source points into it; the old characters must stay readable until they are copied.
    string.AppendStringText(string.GetText() + 3); // a piece of itself
    EXPECT_STREQ(string.GetText(), "abcdede");
    string.AssignText(string.GetText() + 5);
    EXPECT_STREQ(string.GetText(), "de");
    string.AssignText(nullptr);
    EXPECT_EQ(string.GetText(), nullptr);
}

TEST(DynamicString, ReplacesFirstOccurrence)
{
    struct Case
    {
        const char *mText;
        const char *mPattern;
        const char *mReplacement;
        const char *mResult;
    };
    for (const Case &row : {Case{"a/b/c", "/", "\\", "a\\b/c"},
                            {"a/b/c", "/b", nullptr, "a/c"},
                            {"abc", "c", "cdef", "abcdef"},
                            {"abc", "x", "y", "abc"},
                            {"abc", "", "y", "abc"},
                            {"abc", nullptr, "y", "abc"},
                            {nullptr, "a", "b", nullptr}})
    {
        DynamicString string(row.mText);
        const u32 capacity = string.ReplaceStringText(row.mPattern, row.mReplacement);
        EXPECT_STREQ(string.GetText(), row.mResult);
        // The returned number is the length with the terminator, so "a/c" gives 4; a string
        // without text gives 0.
        EXPECT_EQ(capacity, row.mResult ? std::strlen(row.mResult) + 1 : 0);
    }
}

TEST(NodeList, AgreesWithStandardList)
{
    std::mt19937 random(2);
    NodeList<u32> list;
    std::list<u32> expected;
    for (u32 step = 0; step < 5000; ++step)
    {
        const u32 value = random() % 20;
        const auto place = std::find(expected.begin(), expected.end(), value);
        switch (random() % 8)
        {
        case 0:
            list.ListPushFront(value);
            expected.push_front(value);
            break;
        case 1:
            list.ListPushBack(value);
            expected.push_back(value);
            break;
        case 2:
            // For a missing value place is the end, so inserting before a node that was not found
            // has to append. Steps from 20 on lie beyond the values sought, so their nodes stay
            // and the list grows long.
            list.InsertListNode(list.FindListNode(value), step);
            expected.insert(place, step);
            break;
        default:
            ASSERT_EQ(list.RemoveListEntry(value), place != expected.end());
            if (place != expected.end())
            {
                expected.erase(place);
            }
        }
        ASSERT_EQ(list.GetCount(), expected.size());
        auto next = expected.begin();
        for (auto &node : list)
        {
            ASSERT_EQ(node.mValue, *next++);
        }
        auto last = expected.rbegin();
        // The way back checks the mPrevious links, whose errors the forward walk would not show.
        for (auto *node = list.GetTail(); node; node = node->mPrevious)
        {
            ASSERT_EQ(node->mValue, *last++);
        }
    }
    // The walk has to know the next node before the body removes the current one.
    for (auto &node : list)
    {
        list.RemoveListNode(&node); // the one that the walk stands on
    }
    EXPECT_EQ(list.GetHead(), nullptr);
    EXPECT_EQ(list.GetTail(), nullptr);
    EXPECT_FALSE(list.RemoveListNode(nullptr));
    FailAllocationAfter(0);
    EXPECT_EQ(list.ListPushBack(1), nullptr);
    EXPECT_TRUE(list.IsEmpty());
}
}
