/*
 * Tests how the loader shares its work between its own thread and the main thread. Two chunk types
 * get readers that log what they read and check which thread they run on. A test queues files,
 * requests a load set and then services the loader from the main thread until it is idle. Both
 * threads write their notes behind one mutex, and a pair of semaphores can hold the loader's
 * thread inside a chunk.
 */
#include "tests/flow/flow_fixture.h"

#include "core/console/registry.h"
#include "core/streams/primitives.h"
#include "core/threads/flag.h"
#include "core/threads/main_thread.h"
#include "core/threads/semaphore.h"
#include "resources/files/digest.h"

#include <cstring>
#include <mutex>

namespace Kovra
{
namespace
{
constexpr u32 kThreadChunk = ChunkCode("LITE"); // read by the loader's thread
constexpr u32 kMainChunk = ChunkCode("CONA");   // read by the main thread
constexpr u32 kStopHere = 100;                  // a chunk with this value waits until the test lets it go on

std::mutex sMutex;
std::string sLog; // what was read by the thread, and what by the main thread, each in order
std::string sMainLog;
u32 sWrongThreads;
i32 sSetOfLast;
// Both start at 0. The reader signals the first one and then waits for the second, so the test
// decides how long the thread stays in that chunk.
Semaphore sIsReached(0, 1);
Semaphore sGoOn(0, 1);
}

static void Note(const std::string &text, bool onMainThread)
{
    const std::lock_guard lock(sMutex);
    (onMainThread ? sMainLog : sLog) += text;
    sWrongThreads += IsMainThread() != onMainThread;
    sSetOfLast = GetLoadContext().mSet;
}

static bool ReadValue(Stream &stream, bool onMainThread)
{
    const u32 value = ReadStreamU32(stream);
    SkipStreamBytes(stream, stream.GetReadableBytes());
    Note(std::to_string(value) + GetChunkFileName() + " ", onMainThread);
    if (value == kStopHere)
    {
        sIsReached.SignalSemaphore();
        sGoOn.WaitSemaphore();
    }
    return true;
}

class AsyncLoader : public FlowTest
{
protected:
    void SetUp() override
    {
        sLog = sMainLog = "";
        sWrongThreads = 0;
        Start(true);
        SetChunkReader(kThreadChunk, [](const ChunkHeader &, Stream &stream) { return ReadValue(stream, false); });
        SetChunkReader(kMainChunk, [](const ChunkHeader &, Stream &stream) { return ReadValue(stream, true); });
    }

    void TearDown() override
    {
        // Stop comes first, so that the readers are still set while the loader may run.
        Stop();
        SetChunkReader(kThreadChunk, nullptr);
        SetChunkReader(kMainChunk, nullptr);
        FlowTest::TearDown();
    }

    struct Chunk
    {
        u32 mType;
        u32 mValue;
    };

    /// Each chunk has 1000 bytes.
    static void WriteChunks(const char *path, std::initializer_list<Chunk> chunks)
    {
        ChunkFileWriter file;
        for (const Chunk &chunk : chunks)
        {
            // 246 words are 984 bytes, and the chunk header of 16 bytes makes 1000. The first word
            // has the value, the others are 0.
            u32 words[246] = {chunk.mValue};
            BeginChunk(file, chunk.mType, 0, 0);
            file.Write(sizeof(words), words);
            EndChunk(file);
        }
        const Span<const u8> data = file.Finish();
        ASSERT_TRUE(WriteWholeFile(path, data.mData, data.mCount));
    }

    static void FinishLoad()
    {
        while (!IsLoaderIdle())
        {
            // The loader doesn't become idle until it is told that somebody is ready, so without
            // this the loop would never end.
            SetReadyToContinue(true);
            ServiceLoader();
        }
        FinishLoading();
    }

    static f32 GetProgress() { return *FindConsoleVariable(u"Load.Progress")->mStorage.mFloat; }
};

TEST_F(AsyncLoader, ReadsInOrderEachOnItsThread)
{
    WriteChunks("a", {{kThreadChunk, 1}, {kMainChunk, 2}, {kThreadChunk, 3}, {kMainChunk, 4}});
    WriteChunks("b", {{kMainChunk, 5}, {kThreadChunk, 6}});
    u8 digest[kDigestSize] = {};
    ResetLoadQueue();
    QueueLoadFile("a", digest);
    // A missing file neither stops the load nor changes the digest.
    QueueLoadFile("missing", digest);
    QueueLoadCallback([] { Note("callback ", false); });
    QueueLoadFile("b", digest);
    LoadContext set;
    OpenLoadSet("Test", 2, set);
    RequestLoadSet("Test", 2);
    // Once the set is requested, the queue takes no more files.
    EXPECT_FALSE(QueueLoadFile("late"));
    FinishLoad();

    EXPECT_EQ(sLog, "1a 3a callback 6b ");
    EXPECT_EQ(sMainLog, "2a 4a 5b ");
    EXPECT_EQ(sWrongThreads, 0u);
    EXPECT_EQ(sSetOfLast, set.mSet);
    EXPECT_EQ(GetLoadContext().mSet, set.mSet) << "what the main thread loads later belongs to it too";
    EXPECT_EQ(GetProgress(), 1.0f);

    for (const char *file : {"a", "b"})
    {
        u32 size;
        char *data = ReadWholeFile(file, 1 << 20, size);
        u8 own[kDigestSize];
        Md5Context md5;
        Md5Init(md5);
        Md5Update(md5, data, size);
        Md5Final(md5, own);
        FreeHeap(data);
        for (u32 i = 0; i < kDigestSize; ++i)
        {
            // The digest is the XOR of the MD5 sums of the files, starting from zero, so a second
            // XOR with each sum brings it back to zero.
            digest[i] ^= own[i];
        }
    }
    constexpr u8 kNothing[kDigestSize] = {};
    EXPECT_EQ(std::memcmp(digest, kNothing, kDigestSize), 0) << "it tells of both files, and of nothing else";
}

TEST_F(AsyncLoader, WaitsUntilSomebodyIsReadyToContinue)
{
    ResetLoadQueue();
    RequestLoadSet("Test", 2);
    ASSERT_TRUE(IsLoading());
    while (IsLoading())
    {
        ServiceLoader();
    }
    for (u32 step = 0; step < 10; ++step)
    {
        ServiceLoader();
        EXPECT_FALSE(IsLoaderIdle());
    }
    // Without an argument the command shows the state and leaves it at FALSE.
    RunConsoleLine(u"Load.SetReadyToContinue");
    EXPECT_TRUE(ConsoleSays("UserReadyToContinue: FALSE"));
    ServiceLoader();
    EXPECT_FALSE(IsLoaderIdle());
    ExecuteConsoleLine(u"Load.ReadyToContinue true", ConsoleLineSource::InputLine);
    ServiceLoader();
    EXPECT_FALSE(IsLoaderIdle()) << "the variable can't be typed";
    RunConsoleLine(u"Load.SetReadyToContinue true");
    ServiceLoader();
    EXPECT_TRUE(IsLoaderIdle());
    FinishLoading();
}

TEST_F(AsyncLoader, LeavesOutTheRestWhenItIsAborted)
{
    WriteChunks("a", {{kMainChunk, 1}, {kThreadChunk, kStopHere}, {kThreadChunk, 2}, {kMainChunk, 3}});
    WriteChunks("b", {{kThreadChunk, 4}, {kThreadChunk, 5}, {kThreadChunk, 6}, {kThreadChunk, 7}});
    ResetLoadQueue();
    QueueLoadFile("a");
    QueueLoadFile("b");
    RequestLoadSet("Test", 2);
    // From here on the thread sits in the second chunk, and the first one is left to the main
    // thread. When that is read, 1 of 8 equal chunks is done, hence the progress of 1/8.
    sIsReached.WaitSemaphore();
    ServiceLoader();
    EXPECT_NEAR(GetProgress(), 1.0f / 8, 0.01f);
    EXPECT_EQ(sMainLog, "1a ") << "while the thread goes on reading";
    // The abort must come before the signal, or the thread could go on to chunk 2 first.
    AbortLoading();
    sGoOn.SignalSemaphore();
    FinishLoad();
    EXPECT_EQ(sLog, "100a ");
    EXPECT_EQ(sMainLog, "1a ");

    // An abort doesn't outlast its load: the next one reads all of b. The log isn't cleared in
    // between, so it still begins with 100a.
    ResetLoadQueue();
    QueueLoadFile("b");
    RequestLoadSet("Test", 2);
    FinishLoad();
    EXPECT_EQ(sLog, "100a 4b 5b 6b 7b ");
}
}
