/*
 * Runs two worker threads that keep streamed sounds supplied with samples. A new stream enters one
 * shared list, the opener fills its two blocks, and once a source is attached the reader refills
 * them as they finish playing. One lock guards the list and the sources, while atomic members tell
 * the threads how many blocks are queued and whether the data has ended. Releasing a stream just
 * marks it; it is deleted later, when neither worker has it in hand. StartVoiceStreams has to come
 * first, since it creates the object that serves all streams.
 */
#include "audio/engine/voice_stream.h"

#include "core/containers/dynamic_array.h"
#include "core/maths/scalar.h"
#include "core/threads/worker_queue.h"
#include "platform/system/clock.h"

#include <algorithm>
#include <cmath>
#include <new>

namespace Kovra
{
/// The two threads, and the streams that they serve. Who needs both takes the AudioHold before the lock.
class StreamWorkers
{
public:
    ~StreamWorkers();

    bool Start();
    VoiceStream *Open(NameHash name, f32 startSeconds, const StreamLoop &loop);
    void Attach(VoiceStream &stream, AudioVoice *source);
    void Release(VoiceStream &stream);
    void FreeReleased();
    bool IsIdle();
    u32 GetCount() const { return mStreams.GetCount(); }

    /// Never waits, and no call gets lost: the reader looks at all streams each time.
    void WakeReader() { mWake.SignalSemaphore(); }

private:
    static constexpr u32 kMostOpening = 16;

    static bool IsOpening(const VoiceStream *stream) { return stream->mState == VoiceStream::State::Opening; }
    void RunReader();
    VoiceStream *TakeHungriest();

    WorkerQueue mOpener{kMostOpening, 1, StackClass::Default, "Audio Open"};
    Semaphore mWake{0, 1};
    Flag mStop;
    Flag mIsReaderAlive;

    ReentrantLock mLock;                  // never held while a file is read
    DynamicArray<VoiceStream *> mStreams; // only the main thread changes it
    // The stream that the reader fills without holding the lock. FreeReleased must not delete it
    // meanwhile.
    VoiceStream *mReading = nullptr;
};

/// Steps in which a thread waits for another one. It uses the system's clock, because a clock that a test drives would
/// race ahead meanwhile.
static constexpr u32 kPollMicroseconds = 50;

static StreamWorkers *sWorkers;

void VoiceStream::Open()
{
    if (const char *reason = mReader.OpenStreamedSound(mFile))
    {
        ReportStreamedSource(mName, reason);
        mState = State::Failed;
        return;
    }
    mReader.SetLoop(mLoop);
    constexpr f32 kLatestStart = 1e6f; // seconds
    // At 44100 Hz, 2.5 seconds give frame 110250. The product is made in f64, because an f32 can't
    // hold large frame numbers exactly.
    mStartFrame = std::llround(f64{ClampValue(mStartSeconds, 0, kLatestStart)} * GetFormat().mSampleRate);
    mReader.SeekStreamedSound(mStartFrame);
    for (Block &block : mBlocks)
    {
        FillStreamBuffer(block);
    }
    // Set last, because from then on other threads may use the format and the blocks.
    mState = State::Open;
}

void VoiceStream::FillStreamBuffer(Block &block)
{
    // 32768 samples are 16384 frames in stereo, and 5461 with six channels.
    block.mFrames = mReader.ReadFrames(block.mSamples, kBlockSamples / GetFormat().mChannels);
    if (mReader.HasFailed())
    {
        ReportStreamedSource(mName, "the file can't be read to its end");
    }
}

void VoiceStream::Submit(const Block &block)
{
    const u32 channels = GetFormat().mChannels;
    // Counted before the submission, since the sound thread may finish the buffer before the call
    // returns, and OnBufferEnd would then take the counter below 0.
    ++mQueuedBlocks;
    const bool isQueued =
        block.mFrames > 0 && SubmitAudioBuffer(mSource, {block.mSamples, block.mFrames * channels * 2});
    if (!isQueued)
    {
        --mQueuedBlocks;
    }
    // A block that isn't full means that the wave is over. If a wave ends exactly with a block,
    // this shows one block later, when 0 frames arrive.
    if (!isQueued || block.mFrames < kBlockSamples / channels)
    {
        mEndOfData = true;
    }
}

void VoiceStream::OnBufferEnd(void *)
{
    // Lowered before the wake, so that the reader finds the stream in want of a block.
    --mQueuedBlocks;
    sWorkers->WakeReader();
}

void VoiceStream::Attach(AudioVoice *source)
{
    sWorkers->Attach(*this, source);
}

f32 VoiceStream::GetPositionSeconds(u64 playedFrames) const
{
    return static_cast<f32>(f64(mReader.WrapFrame(mStartFrame + playedFrames)) / GetFormat().mSampleRate);
}

bool StreamWorkers::Start()
{
    const auto run = [](void *workers) { static_cast<StreamWorkers *>(workers)->RunReader(); };
    mIsReaderAlive.Set(CreateThreadNamed("Audio Stream", run, this, StackClass::Default));
    return mIsReaderAlive.IsSet();
}

StreamWorkers::~StreamWorkers()
{
    // The flag has to be set before the wake, or the reader could miss it and wait again for good.
    // The loop below keeps the members alive until the reader is done with them.
    mStop.Set(true);
    WakeReader();
    while (mIsReaderAlive.IsSet())
    {
        SleepSystemThread(kPollMicroseconds);
    }
}

VoiceStream *StreamWorkers::Open(NameHash name, f32 startSeconds, const StreamLoop &loop)
{
    StreamedSource source;
    // Looks through the list without the lock, which is fine on the one thread that changes it.
    if (!FindStreamedSource(name, source) || std::count_if(mStreams.begin(), mStreams.end(), IsOpening) >= kMostOpening)
    {
        return nullptr;
    }
    VoiceStream *stream = new (std::nothrow) VoiceStream;
    const ScopedLock lock(mLock);
    if (!stream || !mStreams.GrowAndAppend(stream))
    {
        delete stream;
        return nullptr;
    }
    stream->mName = name;
    stream->mFile = source;
    stream->mStartSeconds = startSeconds;
    stream->mLoop = loop;
    // Posted once the fields are filled in, because the opener may read them at once.
    mOpener.PostWorkerJob([](void *opened, u64) { static_cast<VoiceStream *>(opened)->Open(); }, stream, 0);
    return stream;
}

void StreamWorkers::Attach(VoiceStream &stream, AudioVoice *source)
{
    const AudioHold hold;
    const ScopedLock lock(mLock);
    stream.mSource = source;
    // Block 0 is queued first and so ends first, which is why the reader's mNextBlock begins at 0.
    for (const VoiceStream::Block &block : stream.mBlocks)
    {
        stream.Submit(block);
    }
}

void StreamWorkers::Release(VoiceStream &stream)
{
    const ScopedLock lock(mLock);
    // Without a source the stream wants no more blocks, and RunReader drops the one that it may be
    // reading now.
    stream.mSource = nullptr;
    stream.mIsReleased = true;
}

void StreamWorkers::FreeReleased()
{
    // Goes backwards, so that removing a stream doesn't disturb the indices still to come.
    for (u32 index = mStreams.GetCount(); index-- > 0;)
    {
        VoiceStream *stream = mStreams[index];
        // A stream that is still opening belongs to the opener, even if released. A later call
        // frees it.
        if (!stream->mIsReleased || IsOpening(stream))
        {
            continue;
        }
        {
            const ScopedLock lock(mLock);
            if (stream == mReading)
            {
                continue;
            }
            mStreams.RemoveArrayElements(index);
        }
        delete stream;
    }
}

bool StreamWorkers::IsIdle()
{
    const ScopedLock lock(mLock);
    const auto needsWork = [](const VoiceStream *stream) { return IsOpening(stream) || stream->WantsBlock(); };
    return !mReading && std::none_of(mStreams.begin(), mStreams.end(), needsWork);
}

/// Lets go of the one before. Null when none wants a block.
VoiceStream *StreamWorkers::TakeHungriest()
{
    const ScopedLock lock(mLock);
    mReading = nullptr;
    for (VoiceStream *stream : mStreams)
    {
        // A stream with no block queued goes before one that has a block left to play. Among
        // equals the earlier in the list wins.
        if (stream->WantsBlock() && (!mReading || stream->mQueuedBlocks < mReading->mQueuedBlocks))
        {
            mReading = stream;
        }
    }
    return mReading;
}

void StreamWorkers::RunReader()
{
    for (mWake.WaitSemaphore(); !mStop.IsSet(); mWake.WaitSemaphore())
    {
        while (VoiceStream *stream = TakeHungriest())
        {
            // Blocks are queued in turn and fewer than two are queued now, so this one isn't being
            // played.
            VoiceStream::Block &block = stream->mBlocks[stream->mNextBlock];
            stream->mNextBlock = (stream->mNextBlock + 1) % VoiceStream::kBlockCount;
            stream->FillStreamBuffer(block);

            const AudioHold hold;
            const ScopedLock lock(mLock);
            // The stream may have been released during the read, which ran without the lock.
            if (stream->mSource)
            {
                stream->Submit(block);
            }
        }
    }
    mIsReaderAlive.Set(false);
}

bool StartVoiceStreams()
{
    sWorkers = new (std::nothrow) StreamWorkers;
    return sWorkers && sWorkers->Start();
}

void StopVoiceStreams()
{
    WaitForVoiceStreams();
    FreeReleasedStreams();
    delete sWorkers;
    sWorkers = nullptr;
}

VoiceStream *OpenVoiceStream(NameHash source, f32 startSeconds, const StreamLoop &loop)
{
    return sWorkers ? sWorkers->Open(source, startSeconds, loop) : nullptr;
}

void ReleaseVoiceStream(VoiceStream *stream)
{
    if (stream)
    {
        sWorkers->Release(*stream);
    }
}

void FreeReleasedStreams()
{
    if (sWorkers)
    {
        sWorkers->FreeReleased();
    }
}

void WaitForVoiceStreams()
{
    while (sWorkers && !sWorkers->IsIdle())
    {
        SleepSystemThread(kPollMicroseconds);
    }
}

u32 GetVoiceStreamCount()
{
    return sWorkers ? sWorkers->GetCount() : 0;
}
}
