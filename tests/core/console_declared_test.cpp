#include "core/console/declared_variables.h"

#include "core/console/run.h"
#include "core/streams/memory_stream.h"
#include "core/streams/primitives.h"
#include "core/text/name_hash.h"

#include <gtest/gtest.h>

#include <memory>
#include <string>

namespace Kovra
{
namespace
{
class DeclaredVariables : public testing::Test
{
protected:
    void SetUp() override { InitConsole(); }
    void TearDown() override { ShutdownConsole(); }
};
}

static void Declare(DeclaredConsoleVariable &record, const char *name, Var::Type type)
{
    record.mName.AssignText(name);
    record.mKey = HashName(name);
    record.mType = type;
    DeclareConsoleVariable(record);
}

TEST_F(DeclaredVariables, NextRecordInheritsTheVariable)
{
    auto first = std::make_unique<DeclaredConsoleVariable>();
    auto second = std::make_unique<DeclaredConsoleVariable>();
    Declare(*first, "Level.Doors", Var::Type::Int);
    EXPECT_TRUE(RunConsoleLine(u"Level.Doors 5"));
    Declare(*second, "level.doors", Var::Type::Bool);
    EXPECT_TRUE(first->mOwnsVariable);
    EXPECT_FALSE(second->mOwnsVariable);
    EXPECT_EQ(second->mType, Var::Type::Int);
    EXPECT_EQ(second->mValue.mInt, 5);

    RunConsoleLine(u"Level.Doors 6");
    first.reset();
    EXPECT_TRUE(second->mOwnsVariable);
    RunConsoleLine(u"Level.Doors -7");
    EXPECT_EQ(second->mValue.mInt, -7);
    second.reset();
    EXPECT_EQ(FindConsoleVariable(u"Level.Doors"), nullptr);
}

TEST_F(DeclaredVariables, ProgramsNameWins)
{
    DeclaredConsoleVariable before;
    Declare(before, "Game.Speed", Var::Type::Int);
    f32 speed = 1.5f;
    EXPECT_NE(RegisterFloatVariable(u"Game.Speed", &speed, 0, 9)->mName, nullptr);
    EXPECT_FALSE(before.mOwnsVariable);

    DeclaredConsoleVariable after;
    Declare(after, "Game.Speed", Var::Type::Bool);
    EXPECT_EQ(after.mType, Var::Type::Float);
    EXPECT_EQ(after.mValue.mFloat, 1.5f);
    ReleaseDeclaredVariable(before);
    ReleaseDeclaredVariable(after);
    EXPECT_EQ(FindConsoleVariable(u"Game.Speed")->mStorage.mFloat, &speed);

    char16_t text[8] = u"";
    RegisterStringVariable(u"Game.Title", text, 8);
    DeclaredConsoleVariable title;
    Declare(title, "Game.Title", Var::Type::Int);
    EXPECT_EQ(title.mType, Var::Type::Invalid);
    DeclaredConsoleVariable string;
    Declare(string, "Game.Other", Var::Type::String);
    EXPECT_EQ(FindConsoleVariable(u"Game.Other"), nullptr);
}

TEST_F(DeclaredVariables, GoWithTheirRecordHoweverLongTheirNames)
{
    for (const size_t length : {63, 64, 127, 128, 129, 250})
    {
        const std::string name(length, 'x');
        {
            DeclaredConsoleVariable record;
            Declare(record, name.c_str(), Var::Type::Int);
            EXPECT_TRUE(record.mOwnsVariable);
            EXPECT_EQ(FindConsoleVariableByHash(record.mKey)->mStorage.mAddress, &record.mValue);
        }
        EXPECT_EQ(FindConsoleVariableByHash(HashName(name.c_str())), nullptr) << length;
    }
}

TEST_F(DeclaredVariables, CutRecordDeclaresNothing)
{
    MemoryStream whole;
    WriteStreamI32(whole, 1);
    WriteStreamU32(whole, 0xabc); // what all entities store
    WriteStreamI32(whole, static_cast<i32>(Var::Type::Float));
    WriteStreamU32(whole, 7);
    WriteStreamBytes(whole, 7, "Level.");
    AlignStreamWrite(whole);
    WriteStreamU32(whole, kNoEntity);
    WriteStreamU32(whole, 3);
    const Span<const u8> data = whole.GetData();
    for (u32 size = 0; size <= data.mCount; ++size)
    {
        MemoryStream stream(data.mData, size);
        DeclaredConsoleVariable record;
        ReadConsoleVarRecord(record, stream, [](Stream &common) { ReadStreamU32(common); });
        EXPECT_EQ(record.mOwnsVariable, size == data.mCount);
        EXPECT_EQ(FindConsoleVariable(u"Level.") != nullptr, size == data.mCount);
    }
}

TEST_F(DeclaredVariables, RecordReadAgainKeepsItsValue)
{
    DeclaredConsoleVariable record;
    for (const char *name : {"Level.A", "Level.A", "Level.B"})
    {
        MemoryStream stream;
        WriteStreamI32(stream, static_cast<i32>(Var::Type::Int));
        WriteStreamU32(stream, 0);
        WriteStreamString(stream, name);
        stream.SetPosition(0);
        ReadConsoleVarRecordPlain(record, stream);
        RunConsoleLine(u"Level.A 4");
    }
    EXPECT_EQ(FindConsoleVariable(u"Level.A"), nullptr);
    EXPECT_EQ(record.mValue.mInt, 0);
    RunConsoleLine(u"Level.B 4");
    EXPECT_EQ(record.mValue.mInt, 4);
}
}
