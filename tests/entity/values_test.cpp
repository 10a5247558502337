/*
 * Checks how single typed values and whole sets of named variables behave in memory and in a
 * stream. Values are written to a memory stream and turned into 32-bit words, so that a test can
 * state the exact stored form or hand older and damaged forms to the readers. The set tests use
 * the same values to insert, save, load and copy. Definitions read from a chunk stay in a shared
 * store, so the test that fills it also has to clear it.
 */
#include "core/containers/dynamic_array.h"
#include "core/memory/aligned.h"
#include "core/streams/memory_stream.h"
#include "core/streams/primitives.h"
#include "entity/values/typed_value.h"
#include "entity/values/variable_set.h"
#include "resources/chunks/chunk_file.h"

#include <gtest/gtest.h>

#include <cmath>
#include <cstring>
#include <vector>

namespace Kovra
{
static TypedValue MakeList(std::initializer_list<TypedValue> values)
{
    DynamicArray<TypedValue> elements;
    EXPECT_TRUE(elements.ReserveArray(static_cast<u32>(values.size())));
    for (const TypedValue &value : values)
    {
        elements.AppendToArray(value);
    }
    TypedValue list;
    list.AssignListValue(std::move(elements));
    return list;
}

static std::vector<u32> WriteWords(const TypedValue &value)
{
    MemoryStream stream;
    WriteTypedValue(stream, value);
    const Span<const u8> data = stream.GetData();
    // Rounds up to whole words, so 5 bytes give 2 words. The vector starts with zeros, so the
    // padding is the same in each run.
    std::vector<u32> words((data.mCount + 3) / 4);
    std::memcpy(words.data(), data.mData, data.mCount);
    return words;
}

/// Reads the words as a stored value. outRest: number of bytes left over.
static TypedValue ReadWords(const std::vector<u32> &words, bool isLegacy = false, u32 *outRest = nullptr)
{
    MemoryStream stream(words.data(), static_cast<u32>(words.size() * 4));
    // The current reader gets a target that holds 99, so a test that expects an empty result
    // notices when the reader leaves it untouched.
    TypedValue value = isLegacy ? TypedValue() : MakeIntValue(99);
    isLegacy ? ReadLegacyTypedValue(stream, value) : ReadTypedValue(stream, value);
    if (outRest)
    {
        *outRest = stream.GetBytesLeft();
    }
    return value;
}

// The values must differ from each other, and none may be NaN: the test below expects a copy to
// equal its source and nothing else in the list.
static std::vector<TypedValue> MakeOneOfEachStoredKind()
{
    std::vector<TypedValue> values = {MakeIntValue(-5),
                                      MakeFloatValue(2.5f),
                                      MakeBoolValue(true),
                                      MakeVector3Value({1, -2, 3}),
                                      MakeAttributeRefValue(7, 8),
                                      MakeEntityIdValue(1234),
                                      MakeAssetRefValue(5, 1),
                                      MakeEntityRefValue(77, 2),
                                      MakeFourWordValue({1, 2, 3, 4}),
                                      TypedValue()};
    values.emplace_back().AssignAttributeEntryRefValue({1, 2, 3});
    values.emplace_back().AssignShortValue(-300);
    values.emplace_back().AssignByteValue(200);
    values.emplace_back().AssignVariableRefValue({4, 5});
    values.emplace_back().AssignEnumValue({6, 7});
    values.push_back(MakeList({MakeIntValue(1), TypedValue(), MakeList({MakeBoolValue(false)})}));
    return values;
}

TEST(TypedValue, EveryStoredKindComesBackAndIsCopied)
{
    const std::vector<TypedValue> values = MakeOneOfEachStoredKind();
    for (const TypedValue &value : values)
    {
        const std::vector<u32> words = WriteWords(value);
        const TypedValue read = ReadWords(words);
        EXPECT_TRUE(read.Equals(value)) << static_cast<u32>(value.TypeCode());
        // Equals overlooks the second number of an asset reference, so the stored words are
        // compared as well.
        EXPECT_EQ(WriteWords(read), words);
        for (const TypedValue &other : values)
        {
            // The copy first holds another value, so assignment is tried from each kind to each
            // kind: 16 values make 256 pairs.
            TypedValue copy(other);
            copy = value;
            EXPECT_TRUE(copy.Equals(value));
            EXPECT_EQ(copy.Equals(other), &value == &other);
        }
    }
}

TEST(TypedValue, GettersAnswerOnlyForTheirKind)
{
    TypedValue value = MakeIntValue(3);
    f32 number = 7;
    EXPECT_FALSE(value.GetFloatValue(number));
    EXPECT_FALSE(TypedValue().GetFloatValue(number));
    EXPECT_EQ(number, 7);
    EXPECT_EQ(value.GetListValue(), nullptr);
    value.AssignFloatValue(4);
    EXPECT_TRUE(value.GetFloatValue(number));
    EXPECT_EQ(number, 4);
}

TEST(TypedValue, ComparesWhatCounts)
{
    // The second number of an asset reference doesn't count, while that of an enum does.
    EXPECT_TRUE(MakeAssetRefValue(5, 1).Equals(MakeAssetRefValue(5, 2)));
    TypedValue first, second;
    first.AssignEnumValue({5, 1});
    second.AssignEnumValue({5, 2});
    EXPECT_FALSE(first.Equals(second));
    // Floats are compared as numbers and not by their bits: NaN differs from itself, and -0 equals
    // 0.
    const TypedValue notANumber = MakeFloatValue(NAN);
    EXPECT_FALSE(notANumber.Equals(notANumber));
    EXPECT_TRUE(MakeVector3Value({0, 1, 2}).Equals(MakeVector3Value({-0.0f, 1, 2})));
    EXPECT_FALSE(MakeIntValue(1).Equals(MakeEntityIdValue(1)));
}

TEST(TypedValue, AListMayBeReplacedByItsOwnElement)
{
    TypedValue list = MakeList({MakeList({MakeIntValue(4)})});
    // The source lives inside the array which the assignment replaces, so it has to be taken over
    // before the old contents go. The value shrinks from [[4]] to [4] and then, by a move, to 4.
    list = (*list.GetListValue())[0];
    EXPECT_TRUE(list.Equals(MakeList({MakeIntValue(4)})));
    list = std::move((*list.GetListValue())[0]);
    EXPECT_TRUE(list.Equals(MakeIntValue(4)));
}

TEST(TypedValue, WithoutMemoryACopiedListIsEmpty)
{
    const TypedValue list = MakeList({MakeIntValue(4)});
    // Set after the list is built, so that the copy is what runs out of memory. It must end up
    // empty and not half filled.
    FailAllocationAfter(0);
    EXPECT_TRUE(TypedValue(list).IsEmpty());
}

TEST(TypedValue, ReadsOlderForms)
{
    const u32 asset = 12;
    // The words are version, kind and contents. Version 0 has its last word replaced on reading,
    // version 1 keeps it, and kind 5 with its single word turns into kind 12 with 0 as the second
    // one.
    EXPECT_EQ(WriteWords(ReadWords({0, asset, 9, 1})), (std::vector<u32>{1, asset, 9, 0xC14CFFC2}));
    EXPECT_EQ(WriteWords(ReadWords({1, asset, 9, 1})), (std::vector<u32>{1, asset, 9, 1}));
    EXPECT_EQ(WriteWords(ReadWords({1, 5, 9})), (std::vector<u32>{1, asset, 9, 0}));

    // The legacy form has no version and begins with the kind, so 2, 8 is the integer 8.
    EXPECT_TRUE(ReadWords({2, 8}, true).Equals(MakeIntValue(8)));
    EXPECT_EQ(WriteWords(ReadWords({asset, 9, 1}, true)), (std::vector<u32>{1, asset, 9, 0}));
    u32 rest = 0;
    // Of kind 13 nothing but the kind itself is read, so 8 of the 12 bytes are left.
    EXPECT_TRUE(ReadWords({13, 1, 2}, true, &rest).IsEmpty());
    EXPECT_EQ(rest, 8u);
}

TEST(TypedValue, KindsThatOnlyLiveInMemoryAreStoredWithoutContents)
{
    TypedValue value;
    value.AssignDelegateValue({[](u64, NameHash) -> VariableSet * { return nullptr; }, 5});
    EXPECT_EQ(WriteWords(value), (std::vector<u32>{1, 19}));
    EXPECT_TRUE(ReadWords({1, 19}).IsEmpty());
}

TEST(TypedValue, RefusesDamagedData)
{
    // Each round opens a list (kind 18) with one element, and an empty value ends the last one.
    // The data is complete, so it can only be refused for its depth.
    std::vector<u32> tooDeep;
    for (u32 i = 0; i < 1000; ++i)
    {
        tooDeep.insert(tooDeep.end(), {1, 18, 1});
    }
    tooDeep.insert(tooDeep.end(), {1, 0});
    const std::vector<u32> damaged[] = {{2, 2, 5}, {1, 18, 0x7FFFFFFF, 1, 0}, {1, 6, 1}, tooDeep};
    for (const std::vector<u32> &words : damaged)
    {
        MemoryStream stream(words.data(), static_cast<u32>(words.size() * 4));
        TypedValue value;
        ReadTypedValue(stream, value);
        EXPECT_TRUE(stream.HasFailed());
    }
    u32 rest = 0;
    EXPECT_TRUE(ReadWords({2, 2, 5}, false, &rest).IsEmpty());
    EXPECT_EQ(rest, 8u) << "nothing behind an unknown version is read";
}

TEST(VariableSet, KeepsKindsAndFirstValues)
{
    VariableSet set(1);
    EXPECT_TRUE(set.InsertVariable(30, MakeIntValue(1), "thirty"));
    EXPECT_TRUE(set.InsertVariable(10, TypedValue(), nullptr));
    // A name that is taken keeps its first value. Writing, in turn, neither changes the kind of a
    // variable nor creates a missing one.
    EXPECT_FALSE(set.InsertVariable(30, MakeIntValue(2), "again"));

    EXPECT_FALSE(set.WriteVariable(30, MakeFloatValue(5)));
    EXPECT_FALSE(set.WriteVariable(20, MakeIntValue(5)));
    TypedValue value;
    EXPECT_TRUE(set.ReadVariable(30, value));
    EXPECT_TRUE(value.Equals(MakeIntValue(1)));
    EXPECT_TRUE(set.WriteVariable(30, MakeIntValue(5)));
    EXPECT_TRUE(set.ReadVariable(30, value));
    EXPECT_TRUE(value.Equals(MakeIntValue(5)));
    EXPECT_FALSE(set.ReadVariable(20, value));
}

// Versions 5 to 8 get the same layout, except that 5 has an extra word after the id.
static void WriteOldSet(Stream &stream, u32 version)
{
    WriteStreamU32(stream, version);
    WriteStreamU32(stream, 42);
    if (version == 5)
    {
        WriteStreamU32(stream, 0);
    }
    WriteStreamString(stream, "name");
    WriteStreamString(stream, nullptr);
    WriteStreamString(stream, "dropped");
    WriteStreamU32(stream, 1);
    WriteStreamU32(stream, 3);
    WriteTypedValue(stream, MakeEntityRefValue(8, 1000));
    WriteStreamString(stream, "target");
}

TEST(VariableSet, ReadsOlderVersionsAndWritesTheNewest)
{
    for (const u32 version : {5, 6, 7, 8})
    {
        MemoryStream stream;
        WriteOldSet(stream, version);
        stream.SetPosition(0);
        VariableSet set;
        EXPECT_EQ(set.LoadVariableSet(stream), version != 8);
        EntityRefValue entity;
        EXPECT_EQ(version != 8, set.FindVariable(3) && set.FindVariable(3)->GetEntityRefValue(entity));
        // Versions 5 and 6 replace the stored class 1000 by 0x8001, and version 7 keeps it.
        // Version 8 is refused, so nothing fills the class and it stays 0.
        EXPECT_EQ(entity.mClass, version == 8 ? 0u : version == 7 ? 1000u : 0x8001u);
        EXPECT_EQ(stream.GetBytesLeft() == 0, version != 8);
    }
}

TEST(VariableSet, SavedSetsComeBackInOrderOfTheirNames)
{
    VariableSet set(5);
    // The names go in unsorted, so the saved order can't just be the order of insertion: 10 has to
    // come first although 30 was inserted before it.
    for (const NameHash name : {30, 10, 20})
    {
        set.InsertVariable(name, MakeIntValue(static_cast<i32>(name)), "text");
    }
    MemoryStream first, second;
    set.SaveVariableSet(first);
    first.SetPosition(0);
    VariableSet read;
    ASSERT_TRUE(read.LoadVariableSet(first));
    VariableSet copy;
    ASSERT_TRUE(copy.CopyVariableSet(read));
    copy.SaveVariableSet(second);
    const Span<const u8> a = first.GetData(), b = second.GetData();
    ASSERT_EQ(a.mCount, b.mCount);
    EXPECT_EQ(std::memcmp(a.mData, b.mData, a.mCount), 0);
    const u32 firstName = 4 + 4 + 4 + 4 + 8 + 4; // after version, id, two missing texts, "dummy" and the count
    u32 name;
    std::memcpy(&name, a.mData + firstName, 4);
    EXPECT_EQ(name, 10u);
}

TEST(VariableSet, FilesBringDefinitionsToCopy)
{
    VariableSet first(1), second(1);
    first.InsertVariable(3, MakeIntValue(1), "count");
    second.InsertVariable(3, MakeIntValue(2), "count");
    const VariableSet *const sets[] = {&first, &second};
    for (const u32 fourth : {0, 1}) // 1: the body has a version of its own
    {
        MemoryStream stream;
        WriteStreamU32(stream, 0);
        WriteStreamU32(stream, 2);
        for (const VariableSet *set : sets)
        {
            set->SaveVariableSet(stream);
        }
        // The stream starts with a version word and the count. A body without a version of its own
        // begins at the count, 4 bytes further on.
        stream.SetPosition(fourth ? 0 : 4);
        ASSERT_TRUE(ReadVariableSetsChunk({0, 0, 0, fourth}, stream));

        VariableSet *copy = CreateVariableSet(1);
        ASSERT_TRUE(copy);
        EXPECT_TRUE(copy->FindVariable(3)->Equals(MakeIntValue(1))) << "the first one stays";
        // The caller owns the copy. Changing it must not reach the definition, so the next copy
        // still has 1.
        copy->WriteVariable(3, MakeIntValue(9));
        delete copy;
        copy = CreateVariableSet(1);
        EXPECT_TRUE(copy->FindVariable(3)->Equals(MakeIntValue(1)));
        delete copy;
        EXPECT_EQ(CreateVariableSet(2), nullptr);
        // Without this the second round would still find the definitions of the first one, and its
        // checks would prove nothing.
        ClearVariableSetDefinitions();
        EXPECT_EQ(CreateVariableSet(1), nullptr);
    }
}
}
