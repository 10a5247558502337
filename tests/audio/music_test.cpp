#include "audio/music/layer_player.h"
#include "audio/music/music.h"
#include "audio/music/music_sequences.h"
#include "core/streams/memory_stream.h"
#include "core/streams/record_fields.h"
#include "entity/classes/logic/flow_graph_dialogue.h"
#include "play/level_state.h"
#include "resources/chunks/buffer_streams.h"
#include "resources/chunks/chunk_file.h"
#include "resources/chunks/state_chunks.h"
#include "tests/audio/audio_fixture.h"

#include <cstring>

namespace Kovra
{
namespace
{
/// Tracks of constant waves, so that the output's level tells which layers are heard. A bar takes 0.5 s, a loop 2 s,
/// and behind it lies an outro that is half as loud.
class Music : public AudioFixture
{
protected:
    static constexpr f32 kFirst = 0.25f, kSecond = 0.125f;
    static constexpr u32 kLoopFrames = 2 * kAudioRate;

    void SetUp() override
    {
        AudioFixture::SetUp();
        for (const auto &[name, level] : {std::pair{"first", kFirst}, {"second", kSecond}})
        {
            Samples samples = MakeConstant(level, kLoopFrames);
            const Samples outro = MakeConstant(level / 2, kAudioRate);
            samples.insert(samples.end(), outro.begin(), outro.end());
            AddStream(name, samples, false);
        }
    }

    static MusicTrack MakeTrack(const char *name, std::initializer_list<const char *> layers)
    {
        MusicTrack track;
        std::strcpy(track.mName, name);
        u32 count = 0;
        for (const char *layer : layers)
        {
            std::strcpy(track.mLayers[count++], layer);
        }
        track.mLoopEnd = 2;
        track.mTempo = 240;
        track.mBeatsPerBar = 2;
        return track;
    }

    static MusicCue MakeCue(u32 id, MusicCue::Type type, const char *track = nullptr)
    {
        MusicCue cue;
        cue.mId = id;
        cue.mType = type;
        cue.mTrack = track ? HashName(track) : 0;
        cue.mFromAltStart = false;
        return cue;
    }

    static MusicCue MakeLayerCue(u32 id, MusicCue::Fade fade)
    {
        MusicCue cue = MakeCue(id, MusicCue::Type::FadeLayers);
        cue.mWaitsForBar = true;
        cue.mLayers[1].mFade = fade;
        AddCurvePoint(cue.mLayers[1].mCurve, 0, fade == MusicCue::Fade::Raise ? 1 : 0);
        return cue;
    }

    /// Writes the music to a file and loads it, as in the game.
    static void AddMusic(Span<const MusicTrack> tracks, Span<const MusicCue> cues)
    {
        ChunkFileWriter file;
        WriteMusicChunk(file, tracks, cues);
        Load(file);
    }

    f32 Hear(u32 frames = 1)
    {
        const Mix mix = RunFrames(frames);
        return mix[mix.size() - 2];
    }
};
}

TEST_F(Music, LayersFollowCuesOnTheBarAndComeRoundWithoutASeam)
{
    const MusicTrack track = MakeTrack("track", {"first", "second"});
    MusicCue play = MakeCue(1, MusicCue::Type::Play, "track");
    play.mMutedLayers[1] = true;
    const MusicCue cues[] = {
        std::move(play), MakeLayerCue(2, MusicCue::Fade::Raise), MakeLayerCue(3, MusicCue::Fade::Lower)};
    AddMusic({&track, 1}, cues);
    EXPECT_FALSE(QueueMusicCue(9)) << "there is none";
    EXPECT_TRUE(QueueMusicCue(1));
    EXPECT_NEAR(Hear(20), kFirst, 1e-3f);

    // It has played for nearly 0.2 s, so the next bar is 0.3 s away.
    QueueMusicCue(2);
    EXPECT_TRUE(IsMusicCueActive(2));
    EXPECT_NEAR(Hear(20), kFirst, 1e-3f);
    EXPECT_NEAR(Hear(12), kFirst + kSecond, 1e-3f);
    EXPECT_FALSE(IsMusicCueActive(2));

    for (u32 round = 0; round < 3; ++round)
    {
        const Mix mix = RunFrames(200);
        for (const f32 sample : mix)
        {
            ASSERT_NEAR(sample, kFirst + kSecond, 1e-3f) << round;
        }
    }
    // The later cue includes the earlier one and needn't wait for two bars.
    QueueMusicCue(2);
    QueueMusicCue(3);
    EXPECT_NEAR(Hear(52), kFirst, 1e-3f);
}

TEST_F(Music, WaitsInAQueueStandsStillAndStops)
{
    const MusicTrack track = MakeTrack("track", {"first"});
    MusicCue stop = MakeCue(2, MusicCue::Type::Stop), end = MakeCue(3, MusicCue::Type::Stop);
    stop.mIsQueueable = false; // and it has no curve: at once
    AddCurvePoint(end.mFadeOut, 0, 1);
    AddCurvePoint(end.mFadeOut, 0.5f, 1);
    AddCurvePoint(end.mFadeOut, 0.6f, 0);
    end.mPlaysOutroAtOnce = true;
    MusicCue lost = MakeCue(4, MusicCue::Type::Play, "no such track");
    const MusicCue cues[] = {
        MakeCue(1, MusicCue::Type::Play, "track"), std::move(stop), std::move(end), std::move(lost)};
    AddMusic({&track, 1}, cues);
    for (u32 i = 0; i < 10; ++i)
    {
        EXPECT_TRUE(QueueMusicCue(1));
    }
    EXPECT_FALSE(QueueMusicCue(1));
    EXPECT_NEAR(Hear(20), kFirst, 1e-3f);
    EXPECT_TRUE(IsMusicPlaying());

    PauseMusic();
    PauseMusic();
    ResumeMusic();
    EXPECT_GT(RunFrames(1)[0], 0) << "a moment in which it fades, or it would click";
    EXPECT_EQ(Hear(5), 0);
    ResumeMusic();
    EXPECT_NEAR(Hear(5), kFirst, 1e-3f);
    gFrameTimer.mTimeScale = 0;
    EXPECT_EQ(Hear(5), 0) << "the game stands still";
    SetLevelComplete(true);
    EXPECT_NEAR(Hear(5), kFirst, 1e-3f) << "it is won";
    SetLevelComplete(false);
    gFrameTimer.mTimeScale = 1;

    QueueMusicCue(4);
    QueueMusicCue(3);
    EXPECT_NEAR(Hear(30), kFirst / 2, 1e-3f) << "a track that is missing holds nothing up; then the outro";
    EXPECT_EQ(Hear(60), 0);
    EXPECT_FALSE(IsMusicPlaying());

    QueueMusicCue(1);
    Hear(20);
    QueueMusicCue(2);
    EXPECT_FALSE(IsMusicPlaying());
    EXPECT_GT(Hear(2), 0) << "no click";
    EXPECT_EQ(Hear(10), 0);
}

TEST_F(Music, GoesOnFromASavedStateInTheMiddleOfACrossfade)
{
    const MusicTrack tracks[] = {MakeTrack("track", {"first"}), MakeTrack("other", {"second"})};
    MusicCue change = MakeCue(2, MusicCue::Type::Crossfade, "other");
    change.mStartTime = 0;
    AddCurvePoint(change.mFadeOut, 0, 1);
    AddCurvePoint(change.mFadeOut, 1, 0);
    AddCurvePoint(change.mFadeIn, 0, 0);
    AddCurvePoint(change.mFadeIn, 1, 1);
    const MusicCue cues[] = {MakeCue(1, MusicCue::Type::Play, "track"), std::move(change)};
    AddMusic(tracks, cues);
    QueueMusicCue(1);
    Hear(20);
    QueueMusicCue(2);
    Hear(80); // half a second of it
    FixedBufferStream state(1 << 20);
    const f32 before = Hear();
    EXPECT_NEAR(before, (kFirst + kSecond) / 2, 0.02f);
    ASSERT_TRUE(WriteState(state));
    StopMusic();
    EXPECT_EQ(Hear(12), 0);

    ASSERT_TRUE(ReadState(state));
    EXPECT_TRUE(IsMusicCueActive(2));
    EXPECT_NEAR(Hear(4), before, 0.02f);
    EXPECT_NEAR(Hear(100), kSecond, 1e-3f);
    EXPECT_STREQ(GetCurrentMusic()->GetTrack()->mName, "other");
    QueueMusicCue(2);
    Hear(2);
    EXPECT_FALSE(IsMusicCueActive(2)) << "it plays already";
}

TEST_F(Music, CrossfadeFromSilenceHoldsNoLaterCueUp)
{
    const MusicTrack track = MakeTrack("track", {"first"});
    MusicCue begin = MakeCue(1, MusicCue::Type::Crossfade, "track");
    begin.mStartTime = 0;
    AddCurvePoint(begin.mFadeOut, 0, 1);
    AddCurvePoint(begin.mFadeOut, 20, 0); // of a track that doesn't play
    AddCurvePoint(begin.mFadeIn, 0, 1);
    AddMusic({&track, 1}, {&begin, 1});
    QueueMusicCue(1);
    EXPECT_NEAR(Hear(60), kFirst, 1e-3f);
    EXPECT_FALSE(IsMusicCueActive(1));
}

TEST_F(Music, SequenceQueuesItsCuesAndIsSaved)
{
    constexpr u32 kKey = 7;
    FlowGraph steps(kMusicFlowNodes);
    FlowNode *queue = steps.AddNode(HashName("GameActionNode"));
    ASSERT_TRUE(queue);
    FlowNode *start = steps.FindNode(FlowGraph::kStartNode);
    start->RemoveFlowNodeLink(FlowGraph::kEndNode);
    start->AddFlowNodeLink(queue->GetId());
    queue->AddFlowNodeLink(FlowGraph::kEndNode);
    MemoryStream node;
    WriteRecord(node, *queue);
    std::vector<u8> bytes(node.GetData().begin(), node.GetData().end());
    bytes[bytes.size() - 4] = 1; // its last word is the cue
    MemoryStream withCue(bytes.data(), static_cast<u32>(bytes.size()));
    ReadRecord(withCue, *queue);

    const MusicTrack track = MakeTrack("track", {"first"});
    const MusicCue cue = MakeCue(1, MusicCue::Type::Play, "track");
    ChunkFileWriter file;
    BeginChunk(file, ChunkCode("DYMC"), 2, 0);
    WriteStreamU32(file, 0);
    WriteTracksAndCues(file, {&track, 1}, {&cue, 1});
    for (const u32 word : {1u, kKey, 0u})
    {
        WriteStreamU32(file, word);
    }
    WriteRecord(file, steps);
    WriteStreamString(file, "");
    EndChunk(file);
    Load(file);

    SelectMusicSequence(kKey);
    EXPECT_NEAR(Hear(40), kFirst, 1e-3f);
    FixedBufferStream state(1 << 20);
    ASSERT_TRUE(WriteState(state));
    StopMusic();
    EXPECT_EQ(Hear(40), 0) << "nothing queues it again";
    ASSERT_TRUE(ReadState(state));
    EXPECT_NEAR(Hear(5), kFirst, 1e-3f);
}
}
