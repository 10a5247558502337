#include "resources/textures/streaming.h"

#include "core/text/name_hash.h"
#include "core/threads/task_system.h"
#include "core/time/clock.h"
#include "core/time/frame_timer.h"
#include "render/core/render_lock.h"
#include "resources/chunks/chunk_file.h"
#include "resources/chunks/chunk_file_writer.h"
#include "resources/textures/dds.h"
#include "resources/textures/streaming_schedule.h"
#include "resources/textures/texture_files.h"
#include "resources/textures/texture_loading.h"
#include "resources/textures/texture_views.h"
#include "resources/textures/textures.h"
#include "tests/platform/graphics_fixture.h"
#include "tests/support/test_folder.h"

#include <fstream>
#include <string>
#include <thread>

namespace Kovra
{
namespace
{
using State = StreamedTexture::State;
constexpr u32 kMegabyte = 1 << 20;

/// Textures without views, because only the decisions about them are tested.
class StreamingSchedule : public testing::Test
{
protected:
    static constexpr u32 kFrame = 1000;

    StreamedTexture &Add(State state, u32 megabytes, u32 priority, u32 wantedFrame = kFrame)
    {
        StreamedTexture &texture = mTextures[mCount++];
        texture.mState = state;
        texture.mSize = megabytes * kMegabyte;
        texture.mUpdatesLeft = 3;
        texture.RaisePriority(wantedFrame, priority);
        return texture;
    }

    StreamedTexture *Schedule(u32 budgetMegabytes)
    {
        return ScheduleStreaming({mTextures, mCount}, kFrame, kFrame + 1, budgetMegabytes * kMegabyte);
    }

    StreamedTexture mTextures[1100];
    u32 mCount = 0;
};
}

TEST_F(StreamingSchedule, MostWantedTextureThatFitsIsNext)
{
    Add(State::Resident, 100, 5);
    Add(State::Absent, 10, 50);
    StreamedTexture &best = Add(State::Absent, 10, 60);
    Add(State::Absent, 10, 900, kFrame - 1); // in the frame before
    Add(State::Loading, 10, 1000);
    EXPECT_EQ(Schedule(300), &best);
    EXPECT_EQ(Schedule(0), &best) << "no budget is no limit";
    EXPECT_EQ(mTextures[0].mState, State::Resident);
}

TEST_F(StreamingSchedule, LeastNeededTextureGoesForAMoreWantedOne)
{
    StreamedTexture &needed = Add(State::Resident, 100, 40);
    StreamedTexture &least = Add(State::Resident, 100, 30);
    StreamedTexture &best = Add(State::Absent, 120, 30);
    EXPECT_FALSE(Schedule(300));
    EXPECT_EQ(least.mState, State::Resident) << "it is wanted as much";
    best.RaisePriority(kFrame, 31);
    EXPECT_FALSE(Schedule(300)) << "not before there is room";
    EXPECT_EQ(least.mState, State::Leaving);
    EXPECT_EQ(needed.mState, State::Resident);
    EXPECT_EQ(Schedule(300), &best);
}

TEST_F(StreamingSchedule, UnusedTexturesStayWhileThereIsRoom)
{
    StreamedTexture &used = Add(State::Resident, 100, 1);
    StreamedTexture &recent = Add(State::Resident, 40, 9, kFrame - 99);
    StreamedTexture &older = Add(State::Resident, 60, 9, kFrame - 300);
    StreamedTexture &old = Add(State::Resident, 60, 9, kFrame - 200);
    EXPECT_FALSE(Schedule(300));
    EXPECT_EQ(older.mState, State::Resident);
    Add(State::Absent, 50, 1);
    EXPECT_FALSE(Schedule(300));
    EXPECT_EQ(older.mState, State::Leaving) << "the first to go when room is needed";
    EXPECT_FALSE(Schedule(210));
    EXPECT_EQ(old.mState, State::Leaving) << "the budget is nearly used up";
    EXPECT_EQ(used.mState, State::Resident);
    EXPECT_EQ(recent.mState, State::Leaving) << "nobody wants it now, and the other still has no room";
}

TEST_F(StreamingSchedule, WantedAgainBeforeItIsGone)
{
    Add(State::Resident, 10, 50);
    Add(State::Absent, 10, 60);
    StreamedTexture &wanted = Add(State::Leaving, 10, 70);
    StreamedTexture &lessWanted = Add(State::Leaving, 10, 55);
    StreamedTexture &stale = Add(State::Leaving, 10, 80);
    stale.mIsStale = true;
    EXPECT_TRUE(Schedule(300));
    EXPECT_EQ(wanted.mState, State::Resident);
    EXPECT_EQ(lessWanted.mState, State::Leaving);
    EXPECT_EQ(stale.mState, State::Leaving);
}

TEST_F(StreamingSchedule, TextureThatNeverFitsSendsNobodyAway)
{
    StreamedTexture &resident = Add(State::Resident, 100, 1);
    Add(State::Absent, 301, 1000);
    StreamedTexture &other = Add(State::Absent, 100, 10);
    EXPECT_EQ(Schedule(300), &other);
    EXPECT_EQ(resident.mState, State::Resident);
}

TEST_F(StreamingSchedule, AtMostSoMany)
{
    for (u32 i = 0; i < 1024; ++i)
    {
        Add(State::Resident, 0, 10 + i);
    }
    Add(State::Absent, 1, 11);
    EXPECT_FALSE(Schedule(300));
    EXPECT_EQ(mTextures[0].mState, State::Leaving);
    EXPECT_EQ(Schedule(300), &mTextures[1024]);
}

TEST(StreamingPriority, FallsWithDistanceAndRisesStraightAhead)
{
    const auto box = [](f32 x, f32 y, f32 z) { return Bounds{{x - 1, x + 1}, {y - 1, y + 1}, {z - 1, z + 1}}; };
    const StreamingView view = {.mForward = {0, 0, 1}};
    const StreamingView zoomed = {.mForward = {0, 0, 1}, .mZoom = 2};
    EXPECT_EQ(GetStreamingPriority(view, box(0.5f, 0, 0)), 20000u) << "inside";
    EXPECT_EQ(GetStreamingPriority(view, box(0, 0, 16)), 15000u) << "half way: 2 x (1 - 1/4)";
    EXPECT_EQ(GetStreamingPriority(view, box(16, 0, 0)), 7500u) << "at the side";
    EXPECT_EQ(GetStreamingPriority(view, box(0, 0, -16)), 0u) << "behind";
    EXPECT_EQ(GetStreamingPriority(view, box(0, 0, 31.5f)), 0u) << "too far away";
    EXPECT_EQ(GetStreamingPriority(zoomed, box(0, 0, 31)), 15000u);
}

namespace
{
struct Wanted
{
    const char *mName;
    u32 mPriority;
};
std::vector<Wanted> sWanted;

/// Textures of three levels, 4 pixels wide in the level itself and 64 in the streaming file.
class Streaming : public GraphicsTest
{
protected:
    static constexpr u32 kBytes = 64 * 64 * 4;

    void SetUp() override
    {
        GraphicsTest::SetUp();
        SetWorkerCount(1);
        InitTaskSystem();
        ASSERT_TRUE(StartTextureTable());
        SetStreamingSource(StreamingSource::World,
                           [](const StreamingView &)
                           {
                               for (const Wanted &wanted : sWanted)
                               {
                                   RaiseStreamPriority(GetTextureIndex(HashName(wanted.mName)), wanted.mPriority);
                               }
                           });
    }

    void TearDown() override
    {
        SetStreamingSource(StreamingSource::World, nullptr);
        sWanted.clear();
        SetTextureDetail(2);
        StopTextureTable();
        ShutdownTaskSystem();
        SetWorkerCount(-1);
        GraphicsTest::TearDown();
    }

    /// Loads a level with its streaming file.
    static void Load(Span<const char *const> names, u32 width = 64, u32 height = 64, u32 mips = 1)
    {
        const std::vector<u8> pixels(2 * width * height * 4);
        DdsImage image = {.mWidth = 4, .mHeight = 4, .mPixels = pixels};
        ChunkFileWriter level;
        MemoryStream large;
        std::vector<StreamedTextureData> streamed;
        for (const char *name : names)
        {
            image.mWidth = image.mHeight = 4;
            image.mMips = 1;
            WriteTextureResource(level, name, image);
            image.mWidth = width;
            image.mHeight = height;
            image.mMips = mips;
            const u32 offset = large.GetPosition();
            WriteDds(large, image);
            streamed.push_back({name, 0, offset, large.GetPosition() - offset});
        }
        const char *file = "Level.ts";
        WriteTextureStreamChunk(level, {&file, 1}, streamed);
        std::ofstream(file, std::ios::binary)
            .write(reinterpret_cast<const char *>(large.GetData().mData), large.GetData().mCount);
        Read(level);
    }

    static void Read(ChunkFileWriter &file)
    {
        MemoryStream stream(file.Finish());
        ReadChunks(stream, "level");
    }

    static void RunFrame()
    {
        ++gFrameTimer.mFrameCounter;
        const StreamingView view;
        TextureStreamingFrameUpdate({&view, 1});
        WaitForTextureStreaming();
    }

    static u32 GetWidth(const char *name)
    {
        return GetTexture(GetTextureIndex(HashName(name)))->GetTexture()->GetDesc().mWidth;
    }

    /// Runs frames until the textures have these widths.
    static testing::AssertionResult Becomes(const std::vector<std::pair<const char *, u32>> &widths)
    {
        std::string state;
        for (u32 frame = 0; frame < 5000; ++frame)
        {
            RunFrame();
            state.clear();
            for (const auto &[name, width] : widths)
            {
                state += GetWidth(name) != width ? std::string(name) + " " + std::to_string(GetWidth(name)) + " " : "";
            }
            if (state.empty())
            {
                return testing::AssertionSuccess();
            }
            SleepMicroseconds(1000);
        }
        return testing::AssertionFailure() << state;
    }

private:
    TestFolder mFolder;
};

constexpr const char *kNames[] = {"\\a", "\\b", "\\c"};
}

TEST_F(Streaming, ComesInByPriorityWithinTheBudgetAndGoesOutAgain)
{
    Load(kNames);
    SetStreamingBudget(2 * kBytes + kBytes / 2);
    // All of this happens in frames that hold the render lock, so the thread mustn't need it.
    const RenderLockScope lock;
    sWanted = {{"\\a", 100}, {"\\b", 300}, {"\\c", 200}};
    EXPECT_TRUE(Becomes({{"\\b", 64}, {"\\c", 64}}));
    for (u32 frame = 0; frame < 20; ++frame)
    {
        RunFrame();
        EXPECT_EQ(GetWidth("\\a"), 4u);
    }
    const i32 textures[] = {GetTextureIndex(HashName("\\a")), GetTextureIndex(HashName("\\b")), kNoTexture};
    EXPECT_EQ(MaterialStreamedFraction(textures), 0.5f);
    sWanted = {{"\\a", 100}, {"\\b", 300}};
    EXPECT_TRUE(Becomes({{"\\a", 64}, {"\\b", 64}, {"\\c", 4}}));
}

TEST_F(Streaming, LessDetailBringsSmallerTextures)
{
    static constexpr const char *kScenery[] = {"\\objects\\a"};
    Load(kScenery, 1024, 4, 11);
    sWanted = {{kScenery[0], 100}};
    EXPECT_TRUE(Becomes({{kScenery[0], 1024}}));
    SetTextureDetail(0);
    EXPECT_EQ(GetWidth(kScenery[0]), 4u);
    EXPECT_TRUE(Becomes({{kScenery[0], 256}}));
}

TEST_F(Streaming, OneThatCantBeLoadedKeepsItsSmallPictureAndHindersNobody)
{
    Load(kNames);
    std::ofstream("Level.ts", std::ios::binary | std::ios::in).write("SSS", 3); // into the first texture
    sWanted = {{"\\a", 300}, {"\\b", 200}};
    EXPECT_TRUE(Becomes({{"\\a", 4}, {"\\b", 64}}));
}

TEST_F(Streaming, ReleasedIndexShowsNothingOfTheTextureBefore)
{
    Load(kNames);
    sWanted = {{"\\a", 300}};
    EXPECT_TRUE(Becomes({{"\\a", 64}}));
    const i32 texture = GetTextureIndex(HashName("\\a"));
    const i32 place = GetTexturePlace(texture);
    ReleaseTextureIndex(texture);
    const i32 other = AcquireTextureIndex("\\other");
    ASSERT_EQ(GetTexturePlace(other), place);
    EXPECT_EQ(GetWidth("\\other"), 4u);
    EXPECT_FALSE(HasStreamedEntry(other));
    AcquireTextureIndex("\\a");
    EXPECT_TRUE(Becomes({{"\\a", 64}, {"\\other", 4}}));
}

TEST_F(Streaming, LoadsAtOnceWhenAskedTo)
{
    Load(kNames);
    SetStreamingBudget(2 * kBytes + kBytes / 2);
    sWanted = {{"\\a", 20000}, {"\\b", 9000}, {"\\c", 15000}};
    const u64 start = ReadPerformanceCounter();
    PrefetchLevelTextures({});
    EXPECT_LT(ReadPerformanceCounter() - start, kTicksPerSecond) << "it doesn't wait for room";
    EXPECT_EQ(GetWidth("\\a"), 64u);
    EXPECT_EQ(GetWidth("\\b"), 4u);
    EXPECT_EQ(GetWidth("\\c"), 64u);

    const i32 texture = GetTextureIndex(HashName("\\b"));
    EXPECT_TRUE(ForceStreamTexture(texture));
    const TextureView *view = GetTexture(texture);
    EXPECT_TRUE(IsStreamedTextureResident(texture));
    EXPECT_TRUE(ForceStreamTexture(texture));
    EXPECT_EQ(GetTexture(texture), view);
    EXPECT_TRUE(ForceStreamTexture(texture, true));
    EXPECT_EQ(GetWidth("\\b"), 64u);
    EXPECT_FALSE(ForceStreamTexture(kNoTexture));
}

TEST_F(Streaming, LevelIsLoadedWhileFramesAreDrawn)
{
    std::vector<std::string> names;
    std::vector<const char *> texts;
    for (u32 i = 0; i < 200; ++i)
    {
        names.push_back("\\t" + std::to_string(i));
    }
    for (const std::string &name : names)
    {
        texts.push_back(name.c_str());
        sWanted.push_back({name.c_str(), 100});
    }
    Flag isLoaded;
    std::thread loader(
        [&]
        {
            Load(texts, 8, 8);
            isLoaded.Set(true);
        });
    while (!isLoaded.IsSet())
    {
        const RenderLockScope lock;
        RunFrame();
        const i32 texture = GetTextureIndex(HashName("\\t0"));
        EXPECT_TRUE(texture == kNoTexture || GetTexture(texture));
    }
    loader.join();
    EXPECT_TRUE(Becomes({{"\\t0", 8}, {"\\t199", 8}}));
}

TEST_F(Streaming, ListsOfFilesAndTextures)
{
    const char *files[] = {"1.ts", "2.ts", "3.ts", "4.ts", "5.ts"};
    const StreamedTextureData textures[] = {{"\\a", 0, 0, 1}, {"\\b", 1, 0, 1}, {"\\c", 2, 0, 1}};
    for (const char *name : kNames)
    {
        AcquireTextureIndex(name);
    }
    const auto has = [](const char *name) { return HasStreamedEntry(GetTextureIndex(HashName(name))); };
    ChunkFileWriter first;
    WriteTextureStreamChunk(first, {files, 4}, {textures, 1});
    Read(first);
    ChunkFileWriter second; // a file that is known, one too many, and one that isn't in the list
    WriteTextureStreamChunk(second, {files + 3, 2}, textures);
    Read(second);
    RunFrame();
    EXPECT_TRUE(has("\\a"));
    EXPECT_FALSE(has("\\b"));
    EXPECT_FALSE(has("\\c"));

    ForceStreamTexture(GetTextureIndex(HashName("\\a")));
    ChunkFileWriter late;
    const StreamedTextureData other = {"\\c", 0, 0, 1};
    WriteTextureStreamChunk(late, {files, 1}, {&other, 1});
    Read(late);
    EXPECT_FALSE(has("\\c")) << "refused while textures are being streamed";
    ResetTextureStreaming();
    EXPECT_FALSE(has("\\a"));
    MemoryStream again(late.GetData());
    ReadChunks(again, "level");
    EXPECT_TRUE(has("\\c"));
}
}
