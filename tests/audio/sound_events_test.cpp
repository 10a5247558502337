#include "core/maths/curve.h"
#include "core/streams/primitives.h"
#include "resources/loading/load_sets.h"
#include "tests/audio/sound_fixture.h"

#include <atomic>
#include <thread>

namespace Kovra
{
namespace
{
class SoundEvents : public SoundFixture
{
};

TEST_F(SoundEvents, AllThatIsWrittenIsRead)
{
    // clang-format off
    const SoundEventSettings written = {
        ChildSelection::AllDrifting, 0x7ff, true, {1, 2}, {3, 4}, {5, 6}, {7, 8}, 9, 10, {11, 12}, {13, 14}, {15, 16},
        VoiceOutputMode::DistanceOnly, VoicePanMode::Fixed, 17, 18, true, 19, 20, 21, 22, 23, 24, 25,
        OverLimitRule::StealFarthest, 26, 27, 28, 29, 30, 31};
    // clang-format on
    FadeCurve table;
    AddCurvePoint(table, 20, 0);
    AddCurvePoint(table, 30, 0);
    AddCurvePoint(table, 10, 1);
    const SoundChild children[] = {{HashName("Missing")}, AddSample("A", 0.5f), {HashName("Event"), true}};
    ChunkFileWriter file;
    WriteSoundEventChunk(file, {"Event", "Effects", children, written, &table});
    WriteSoundEventChunk(file, {.mName = "Event"});
    WriteSoundEventAliasChunk(file, "Alias", HashName("Event"));
    WriteSoundEventAliasChunk(file, "Astray", HashName("Missing"));
    WriteDefaultSoundLimitChunk(file, 6);
    Load(file);

    const SoundEvent &event = *FindSoundEvent(HashName("Event"));
    EXPECT_EQ(event.mChildren.GetCount(), 1u) << "neither what is missing nor itself";
    EXPECT_EQ(event.mCategory, HashName("Effects"));
    EXPECT_EQ(EvaluateFadeCurve(event.mDistanceTable, 0), 1);
    EXPECT_EQ(EvaluateFadeCurve(event.mDistanceTable, 12.5f), 0.75f);
    EXPECT_EQ(CurveEndTime(event.mDistanceTable), 20);
    EXPECT_EQ(FindSoundEvent(HashName("Alias")), &event);
    EXPECT_EQ(FindSoundEvent(HashName("Astray")), nullptr);
    EXPECT_EQ(GetDefaultSoundLimit(), 6u);

    MemoryStream first, second;
    WriteSoundEventChunk(first, {"Event", "", {}, written, &table});
    WriteSoundEventChunk(second, {"Event", "", {}, event, &event.mDistanceTable});
    EXPECT_EQ(std::vector<u8>(first.GetData().begin(), first.GetData().end()),
              std::vector<u8>(second.GetData().begin(), second.GetData().end()));

    EXPECT_EQ(AddEvent("Spoilt", {}, {.mDelay = {0, NAN}}), nullptr) << "it would wait for ever";
}

void WriteWords(Stream &stream, std::initializer_list<u32> words, bool isWritten = true)
{
    WriteStreamBytes(stream, isWritten ? 4 * u32(words.size()) : 0, words.begin());
}

u32 Bits(f32 value)
{
    return __builtin_bit_cast(u32, value);
}

/// A word of 0 is also an empty string.
void WriteOldEvent(Stream &stream, u32 version, u32 oldMode)
{
    constexpr u32 kOldFlags = 0x1 | 0x20 | 0x100 | 0x200 | 0x400; // restarts, fixed pan, table, rear, distance delay
    WriteStreamString(stream, "Old");
    WriteWords(stream, {0}, version >= 15);
    WriteWords(stream, {0, 0, 0, 0, 0, 0, 0, 0});
    WriteWords(stream, {0}, version < 19);
    WriteWords(stream, {2, version < 20 ? kOldFlags : 0x581});
    WriteStreamBool(stream, false);
    WriteWords(stream, {oldMode}, version < 20);
    WriteWords(stream, {Bits(2), Bits(30), 0});
    WriteStreamString(stream, "MASTER");
    WriteWords(stream, {0, 0});
    WriteStreamU16(stream, 0);
    WriteWords(stream, {0, 0, 3});
    WriteWords(stream, {0}, version < 19);
    WriteWords(stream, {4, 0});
    WriteStreamU8(stream, 50);
    WriteWords(stream, {0, 0});
    WriteWords(stream, {0}, version >= 9);
    WriteWords(stream, {0}, version >= 10);
    WriteWords(stream, {0, Bits(2)}, version >= 12);
    WriteWords(stream, {0}, version >= 13);
    WriteWords(stream, {1, 0, 0, 9, 9, 9, 9}, version >= 14);
    WriteWords(stream, {0, 0}, version >= 16);
    WriteWords(stream, {0}, version >= 17);
    if (version >= 18 && version < 21)
    {
        FloatCurve curve;
        InitCurveFromPoints(curve, 2, 1.0f, 0.0f, 0, 1);
        WriteCurve(curve, stream, true, false);
    }
    WriteWords(stream, {0, 1, 0, 0, Bits(0.5f)}, version >= 21);
    WriteStreamBytes(stream, version >= 21 ? 3 : 0, "\1xy");
    WriteWords(stream, {0, 1, 0}, version >= 20);
}

const SoundEvent *ReadOldEvent(u32 version, u32 oldMode)
{
    ClearSoundEvents();
    MemoryStream written;
    WriteOldEvent(written, version, oldMode);
    MemoryStream stream(written.GetData());
    if (ReadSoundEventChunk({.mVersion = version}, stream))
    {
        EXPECT_EQ(stream.GetPosition(), written.GetData().mCount);
    }
    return FindSoundEvent(HashName("Old"));
}

TEST_F(SoundEvents, OldVersionsAreConverted)
{
    for (u32 version = 8; version <= 21; ++version)
    {
        SCOPED_TRACE(version);
        const SoundEvent *event = ReadOldEvent(version, 0);
        ASSERT_TRUE(event);
        EXPECT_EQ(event->mFlags, 0x501u | (version < 11 ? 0x20 : 0) | (version >= 18 ? 0x80 : 0));
        EXPECT_EQ(event->mPanMode, VoicePanMode::Fixed);
        EXPECT_EQ(event->mCategory, 0u);
        EXPECT_EQ(event->GetLimitKey(), 4u);
        EXPECT_EQ(event->mPlayChance, 50);
        EXPECT_EQ(event->mFadeOutTime, version >= 12 ? 2 : 0.1f);
        EXPECT_NEAR(EvaluateFadeCurve(event->mDistanceTable, 15), version >= 18 ? 0.5f : 0, kExact);
    }
    EXPECT_FALSE(ReadOldEvent(19, 1)->mFlags & kSoundNoNearFloor);
    const SoundEvent *flat = ReadOldEvent(19, 3);
    EXPECT_EQ(flat->mOutputMode, VoiceOutputMode::DistanceOnly);
    EXPECT_TRUE(flat->mOnRearSpeakers);
    EXPECT_EQ(flat->mMinDistance, 29.5f);
    EXPECT_FALSE(ReadOldEvent(7, 0));
    EXPECT_FALSE(ReadOldEvent(23, 0));
}

TEST_F(SoundEvents, SamplesOfEveryVersionAreRead)
{
    for (u32 version = 0; version <= 6; ++version)
    {
        SCOPED_TRACE(version);
        MemoryStream written;
        WriteStreamString(written, "Old");
        WriteWords(written, {77, 0, Bits(9), Bits(2), Bits(0.5f)});
        WriteStreamBool(written, true);
        WriteWords(written, {0, 0});
        WriteWords(written, {1, 9, 9}, version >= 1);
        WriteWords(written, {0}, version >= 2);
        WriteStreamBytes(written, version == 3 || version == 4, "\1");
        WriteWords(written, {Bits(3)}, version >= 4);
        WriteStreamBytes(written, version >= 6, "\1");

        ClearSoundEvents();
        MemoryStream stream(written.GetData());
        ASSERT_TRUE(ReadSoundSampleChunk({.mVersion = version}, stream));
        EXPECT_EQ(stream.GetPosition(), written.GetData().mCount);
        const SoundSample &sample = *FindSoundSample(HashName("Old"));
        EXPECT_EQ(std::tuple(sample.mWave, sample.mVolume, sample.mPitch, sample.mLoops),
                  std::tuple(77u, 0.5f, 2.f, true));
        EXPECT_EQ(sample.mPlayLength, version >= 4 ? 3 : 0);
        EXPECT_EQ(sample.mStreamed, version >= 6);
    }
}

TEST_F(SoundEvents, ChildrenAreChosenAsTheSelectionSays)
{
    SeedRandom(1);
    const std::vector<SoundChild> four = {
        AddSample("A", 0.5f), AddSample("B", 0.5f), AddSample("C", 0.5f), AddSample("D", 0.5f)};
    const auto choose = [&](const char *name, ChildSelection selection, u32 count)
    {
        SoundEvent &event = *AddEvent(name, four, {.mSelection = selection});
        std::string chosen;
        while (chosen.size() < count)
        {
            chosen += char(ChooseSoundEventChild(event)->mNameHash);
        }
        return chosen;
    };
    EXPECT_EQ(choose("Cycle", ChildSelection::Cycle, 6), "bcdabc");
    EXPECT_EQ(choose("Unknown", ChildSelection(9), 3), "aaa");

    const std::string random = choose("Random", ChildSelection::Random, 400);
    const std::string shuffled = choose("Shuffle", ChildSelection::Shuffle, 400);
    EXPECT_NE(std::adjacent_find(random.begin(), random.end()), random.end());
    EXPECT_EQ(std::adjacent_find(shuffled.begin(), shuffled.end()), shuffled.end());
    for (const char child : {'a', 'b', 'c', 'd'})
    {
        EXPECT_NEAR(std::count(shuffled.begin(), shuffled.end(), child), 100, 15);
    }
    EXPECT_EQ(ChooseSoundEventChild(*AddEvent("Empty", {})), nullptr);
}

LoadContext OpenSet(const char *name)
{
    LoadContext context;
    OpenLoadSet(name, 3, context);
    return context;
}

TEST_F(SoundEvents, WhatPlaysOutlivesItsLoadSet)
{
    FadeCurve table;
    AddCurvePoint(table, 0, 0.5f);
    {
        const LoadContextScope scope(OpenSet("Inner"));
        const SoundChild children[] = {AddSample("Hum", 0.5f)};
        ChunkFileWriter file;
        WriteSoundEventChunk(file, {"Inner", "master", children, kFlat, &table});
        Load(file);
    }
    {
        const LoadContextScope scope(OpenSet("Outer"));
        AddEvent("Outer", {{HashName("Inner"), true}}, kFlatLoop);
    }
    const Vector3 position = {0, 0, 1};
    SoundHandle sound = Play(FindSoundEvent(HashName("Outer")), &position);
    UnloadLoadSet("Inner");
    EXPECT_EQ(FindSoundEvent(HashName("Inner")), nullptr);
    const SoundHandle second = Play(FindSoundEvent(HashName("Outer"))); // its wave has gone
    UnloadLoadSet("Outer");
    EXPECT_EQ(FindSoundEvent(HashName("Outer")), nullptr);

    EXPECT_NEAR(HearAfter(10), 0.25f, kExact);
    EXPECT_FALSE(IsSoundPlaying(second));
    StopSound(&sound);
    EXPECT_EQ(HearAfter(15), 0);
}

TEST_F(SoundEvents, LoaderReadsWhileTheMainThreadPlaysAndUnloads)
{
    const SoundChild sample = AddSample("Click", 0.01f, 1);
    const LoadContext loaderSet = OpenSet("Loader");
    std::atomic<bool> isDone = false;
    std::thread loader(
        [&]
        {
            const LoadContextScope scope(loaderSet);
            for (u32 i = 0; i < 3000; ++i)
            {
                AddEvent(std::to_string(i).c_str(), {sample, {HashName("Passing"), true}});
            }
            isDone = true;
        });
    for (u32 round = 0; !isDone; ++round)
    {
        const LoadContextScope scope(OpenSet("Passing"));
        PlaySound({AddEvent("Passing", {sample})});
        PlaySound({FindSoundEvent(HashName(std::to_string(round).c_str()))});
        UnloadLoadSet("Passing");
        RunFrames();
    }
    loader.join();
    UnloadLoadSet("Loader");
    RunFrames(5);
    EXPECT_EQ(FindSoundSample(sample.mName)->mUsers, 1u) << "all events have gone";
}
}
}
