/*
 * Lets three made-up players talk to each other and measures what can be heard of it. Each frame
 * moves the test clock, gives the first two players something to say, steps all three and then
 * looks at the peak of the sound that was played. Only the first two are given listeners, so
 * Meet() has to come before anything is measured.
 */
#include "net/voice/voice_chat.h"
#include "tests/audio/audio_fixture.h"
#include "tests/net/node_fixture.h"
#include "tests/support/made_up_voice.h"

namespace Kovra
{
namespace
{
struct Speaker
{
    explicit Speaker(u32 number) : mNode(number) {}

    void Step()
    {
        mNode.mNode.RunEvents();
        mPeers.PumpP2PPackets();
        mVoice.Update();
    }

    // mPeers is built from mNode and mVoice from mPeers, so this order of declaration has to stay.
    TestNode mNode;
    Peers mPeers{mNode.mNode};
    VoiceChat mVoice{mPeers};
    MadeUpVoice mMouth;
};

class VoiceTest : public AudioFixture
{
protected:
    /// Introduces three players to each other. The third one hears the others.
    void Meet()
    {
        for (const auto &speaker : mSpeakers)
        {
            for (const auto &other : mSpeakers)
            {
                speaker->mPeers.AddP2PPeer(other->mNode.GetUser(), false);
            }
            speaker->mNode.mNode.AskAround();
            Run(0.3f, 0, 0);
            speaker->mNode.mNode.Meet(mSpeakers[2]->mNode.GetUser());
        }
        const u64 listener = mSpeakers[2]->mNode.GetUser();
        mSpeakers[0]->mVoice.SetListeners({&listener, 1});
        mSpeakers[1]->mVoice.SetListeners({&listener, 1});
    }

    /// Returns for how many of the seconds something was heard.
    f32 Run(f32 seconds, f32 firstPitch, f32 secondPitch)
    {
        u32 heard = 0;
        for (f32 time = 0; time < seconds; time += kFrameSeconds)
        {
            TestClock::Advance(kFrameSeconds);
            mSpeakers[0]->mMouth.Speak(mSpeakers[0]->mVoice, firstPitch);
            mSpeakers[1]->mMouth.Speak(mSpeakers[1]->mVoice, secondPitch);
            for (const auto &speaker : mSpeakers)
            {
                speaker->Step();
            }
            // The comparison counts as 0 or 1, so a silent run returns exactly 0 and needs no
            // tolerance.
            heard += GetPeak(RunFrames()) > 0.02f;
        }
        return f32(heard) * kFrameSeconds;
    }

    u32 CountTalkers() const
    {
        const VoiceChat &voice = mSpeakers[2]->mVoice;
        return voice.IsPlayerTalking(mSpeakers[0]->mNode.GetUser()) +
               voice.IsPlayerTalking(mSpeakers[1]->mNode.GetUser());
    }

    TestClock mClock;
    std::unique_ptr<Speaker> mSpeakers[3] = {
        std::make_unique<Speaker>(1), std::make_unique<Speaker>(2), std::make_unique<Speaker>(3)};
};
}

TEST_F(VoiceTest, WhatIsSaidIsHeardOnceAndSilenceSendsNothing)
{
    Meet();
    EXPECT_EQ(Run(2, 0, 0), 0);
    EXPECT_EQ(CountTalkers(), 0u);

    // Two seconds, which arrive at most 0.3 s late.
    f32 heard = Run(2, 120, 0);
    EXPECT_EQ(CountTalkers(), 1u);
    EXPECT_TRUE(mSpeakers[0]->mVoice.IsPlayerTalking(mSpeakers[0]->mNode.GetUser()));
    // A delay of 0.3 s leaves 1.7 of the 2 seconds, and 0.1 s is tolerance.
    EXPECT_GT(heard, 1.6f);
    // Collects what was still on its way. A sum near 2 means that nothing was lost or played
    // twice.
    heard += Run(2, 0, 0);
    EXPECT_NEAR(heard, 2, 0.1f);
    EXPECT_EQ(CountTalkers(), 0u);

    Run(1, 120, 180);
    EXPECT_EQ(CountTalkers(), 2u);
    Run(2, 0, 0);

    mSpeakers[2]->mVoice.SetMuteCheck([](u64) { return true; });
    EXPECT_EQ(Run(1, 120, 180), 0);
    // They go before the test body ends, while the audio fixture is still set up.
    for (auto &speaker : mSpeakers)
    {
        speaker.reset();
    }
}
}
