#pragma once

// Feeds a source of the mixer from a file, through two blocks that take turns. No thread that is heard or seen ever
// waits for the disk:
//
//     main thread           OpenVoiceStream
//     "Audio Open" thread   opens the file and fills both blocks
//     main thread           sees that in its update, makes the source, and attaches it
//     sound thread          has played a block, and wakes
//     "Audio Stream"        which fills and submits it again. Streams go on while the main thread is busy.
//     main thread           ReleaseVoiceStream, at any of these moments. It is freed once no worker has it.

#include "audio/engine/wave_reader.h"
#include "platform/audio/audio_output.h"

#include <atomic>

namespace Kovra
{
class VoiceStream final : public AudioSourceEvents
{
public:
    enum class State : u8
    {
        Opening,
        Open,
        Failed,
    };

    State GetState() const { return mState; }

    // Once it is open.
    const WaveFormat &GetFormat() const { return mReader.GetFormat(); }
    /// The source must have been made with this as its events.
    void Attach(AudioVoice *source);
    /// All of it has been played, or as much as could be read.
    bool HasEnded() const { return mEndOfData && mQueuedBlocks == 0; }
    /// After the source has played so many frames.
    f32 GetPositionSeconds(u64 playedFrames) const;

private:
    friend class StreamWorkers;

    static constexpr u32 kBlockCount = 2;
    static constexpr u32 kBlockSamples = 32 * 1024;

    struct Block
    {
        u32 mFrames = 0;
        i16 mSamples[kBlockSamples];
    };

    void Open();
    void FillStreamBuffer(Block &block);
    void Submit(const Block &block);
    bool WantsBlock() const { return mSource && !mEndOfData && mQueuedBlocks < kBlockCount; }

    void OnBufferStart(void *) override {}
    void OnBufferEnd(void *) override;

    NameHash mName = 0;
    StreamedSource mFile;
    f32 mStartSeconds = 0;
    StreamLoop mLoop;

    // Of the thread that opens it, then of the one that reads.
    WaveReader mReader;
    u64 mStartFrame = 0;
    u32 mNextBlock = 0;
    Block mBlocks[kBlockCount];

    std::atomic<State> mState = State::Opening;
    std::atomic<u32> mQueuedBlocks = 0;
    std::atomic<bool> mEndOfData = false; // the last block has been submitted

    // Under the workers' lock.
    AudioVoice *mSource = nullptr;
    bool mIsReleased = false;
};

/// With the engine. False when a thread can't be started.
bool StartVoiceStreams();
/// All streams have been released.
void StopVoiceStreams();

/// Null when there is no such source, or too many are being opened.
[[nodiscard]] VoiceStream *OpenVoiceStream(NameHash source, f32 startSeconds, const StreamLoop &loop = {});

/// Nothing is submitted from now on. Destroy its source before the next FreeReleasedStreams. Null is fine.
void ReleaseVoiceStream(VoiceStream *stream);

/// Closes those that no worker has in its hands.
void FreeReleasedStreams();

/// Returns when all streams are open and have their blocks. Not under an AudioHold.
void WaitForVoiceStreams();

/// With those that are released but not yet freed.
u32 GetVoiceStreamCount();
}
