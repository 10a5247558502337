#include "physics/ragdoll_definition.h"

#include "core/streams/memory_stream.h"
#include "core/streams/primitives.h"
#include "core/text/name_hash.h"
#include "resources/chunks/chunk_file.h"
#include "test_person.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <cstring>

namespace Kovra
{
namespace
{
class RagdollDefinitionTest : public testing::Test
{
protected:
    ~RagdollDefinitionTest() override { ClearRagdollDefinitions(); }

    /// Reads the chunk after the 16 bytes of its header.
    static bool Read(const MemoryStream &chunk, u32 version)
    {
        MemoryStream body(Span<const u8>(chunk.GetData().begin() + 16, chunk.GetData().mCount - 16));
        return ReadRagdollChunk({.mVersion = version}, body);
    }
};
}

TEST_F(RagdollDefinitionTest, IsReadAsItWasWrittenAndOnlyOnce)
{
    const RagdollDefinition person = TestPerson().Make("People/Soldier");
    ASSERT_EQ(person.mBodies.GetCount(), 15u);
    MemoryStream chunk, again;
    WriteRagdollChunk(chunk, person);
    ASSERT_TRUE(Read(chunk, 19));
    const RagdollDefinition *read = FindRagdollDefinition(HashName("people\\soldier"));
    ASSERT_TRUE(read);
    WriteRagdollChunk(again, *read);
    ASSERT_EQ(again.GetData().mCount, chunk.GetData().mCount);
    EXPECT_EQ(std::memcmp(again.GetData().begin(), chunk.GetData().begin(), chunk.GetData().mCount), 0);
    EXPECT_EQ(read->mBodies[1].mInverseInertia, person.mBodies[1].mInverseInertia);

    EXPECT_TRUE(Read(chunk, 19)) << "the first of a name stays";
    ClearRagdollDefinitions();
    EXPECT_FALSE(Read(chunk, 20)) << "of a newer program";
    MemoryStream cut(Span<const u8>(chunk.GetData().begin(), chunk.GetData().mCount - 100));
    EXPECT_FALSE(Read(cut, 19));
    EXPECT_FALSE(FindRagdollDefinition(HashName("People/Soldier"))) << "half of one must not block a good one";
}

TEST_F(RagdollDefinitionTest, OldFilesLackWhatCameLater)
{
    MemoryStream stream;
    const auto writeFloats = [&stream](std::initializer_list<f32> values)
    {
        for (const f32 value : values)
        {
            WriteStreamF32(stream, value);
        }
    };
    WriteStreamBytes(stream, 16, "header of chunk.");
    WriteStreamString(stream, "Old");
    WriteStreamU32(stream, 1);
    writeFloats({1, 0, 0, 0, 1, 0, 0, 0, 1, 5, 6, 7});
    WriteStreamU32(stream, 99); // a body that isn't there
    WriteStreamU32(stream, 6);
    for (u32 i = 0; i < 6; ++i)
    {
        writeFloats({1, 0, 0, 0, 1, 0, 0, 0, 1, 0, 0, 0, 0.005f, 0.2f, 0.3f});
        WriteStreamU32(stream, 0);
        WriteStreamU32(stream, 1);
    }
    WriteStreamU32(stream, 3);
    for (const auto &[first, second] : {std::pair{3u, 1u}, {0u, 2u}, {2u, 5u}})
    {
        writeFloats({1, 2, 3, 4, 5, 6});
        WriteStreamU32(stream, first);
        WriteStreamU32(stream, second);
        WriteStreamU32(stream, 0);
    }
    ASSERT_TRUE(Read(stream, 10));
    const RagdollDefinition &old = *FindRagdollDefinition(HashName("Old"));
    EXPECT_EQ(old.mBones[0].mBody, kNoRagdollIndex);
    EXPECT_EQ(old.mBones[0].mParent, kNoRagdollIndex);
    EXPECT_EQ(old.mBodies[0].mInverseMass, 1);
    EXPECT_EQ(old.mBodies[0].mDamping, 0.008f);
    EXPECT_FLOAT_EQ(old.mBodies[0].mInverseInertia.z, 3 / (0.01f * 0.01f + 0.2f * 0.2f));
    EXPECT_TRUE(old.mJoints[0].mHasLimits);
    const u32 firsts[] = {old.mJoints[0].mBodies[0], old.mJoints[1].mBodies[0], old.mJoints[2].mBodies[0]};
    EXPECT_TRUE(std::equal(firsts, firsts + 3, std::begin({0u, 3u, 2u})));
}

/// A knee bends to one side only: the frames lie on each other in the middle of its range.
TEST_F(RagdollDefinitionTest, JointsBendWhereTheirPartSays)
{
    const RagdollDefinition person = TestPerson().Make();
    const auto isKnee = [](const RagdollJointDef &joint) { return joint.mBodies[1] == 7; };
    const RagdollJointDef &knee = *std::find_if(person.mJoints.begin(), person.mJoints.end(), isKnee);
    EXPECT_FLOAT_EQ(knee.mFirstSwingLimit, 1.2f);
    // The thigh's main frame axis in the model: half way between straight down and fully bent, backwards.
    const RagdollBodyDef &thigh = person.mBodies[knee.mBodies[0]];
    const Vector3 middle = ToWorld(thigh.mRotation, Vector3(knee.mFrames[0].mAxes[2]));
    EXPECT_NEAR(middle.y, std::cos(1.2f), 1e-3f);
    EXPECT_NEAR(middle.z, -std::sin(1.2f), 1e-3f);
}
}
