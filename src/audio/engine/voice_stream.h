#pragma once

// Feeds a source of the mixer from a file, through two blocks that take turns. Neither the sound thread nor the main
// thread ever waits for the disk:
//
//     main thread           OpenVoiceStream
//     "Audio Open" thread   opens the file and fills both blocks
//     main thread           notices it in its update, creates the source, and attaches it
//     sound thread          has played a block, and wakes "Audio Stream"
//     "Audio Stream" thread fills and submits it again. Streams continue while the main thread is busy.
//     main thread           ReleaseVoiceStream, at any time. The stream is freed once no worker uses it.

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

    // Valid once the stream is open.
    const WaveFormat &GetFormat() const { return mReader.GetFormat(); }
    /// The source must have been created with this object as its events.
    void Attach(AudioVoice *source);
    /// True when everything that could be read has been played.
    bool HasEnded() const { return mEndOfData && mQueuedBlocks == 0; }
    /// The position in the wave after the source has played so many frames.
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

    // Owned by the thread that opens the stream, then by the one that reads it.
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

/// Starts the threads, together with the engine. Returns false if one can't be started.
bool StartVoiceStreams();
/// Stops the threads. All streams must have been released.
void StopVoiceStreams();

/// Returns null if there is no such source, or too many are being opened.
[[nodiscard]] VoiceStream *OpenVoiceStream(NameHash source, f32 startSeconds, const StreamLoop &loop = {});

/// Stops submitting blocks. Destroy the stream's source before the next FreeReleasedStreams. Null is fine.
void ReleaseVoiceStream(VoiceStream *stream);

/// Frees the released streams that no worker is using.
void FreeReleasedStreams();

/// Blocks until all streams are open and have their blocks filled. Don't call it under an AudioHold.
void WaitForVoiceStreams();

/// Includes streams that are released but not yet freed.
u32 GetVoiceStreamCount();
}
