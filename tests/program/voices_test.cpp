#include "render/core/view.h"
#include "tests/audio/audio_fixture.h"
#include "tests/support/game_driver.h"

namespace Kovra
{
TEST(VoicesInTheGame, AreHeardFromTheCameraAndEndWithTheLevel)
{
    GameDriver game({.mDrawsWorld = false});
    ASSERT_TRUE(game.StartLevel(Names::kFortLevel));
    const NameHash wave = AudioFixture::AddWave("hum of the test", AudioFixture::MakeSine(100, 480), true);
    const VoiceHandle handle = CreateBufferedVoice(wave, true, false, 0);
    SoundVoice *voice = GetSoundVoice(handle);
    ASSERT_NE(voice, nullptr);
    voice->mPositioned = true;
    voice->mOutputMode = VoiceOutputMode::Panned;
    voice->SetOcclusionEnabled(true);
    voice->Play();

    for (const f32 side : {3.0f, -3.0f})
    {
        const RenderView &view = GetCurrentView();
        voice->SetVoicePosition(view.mPosition + view.mOrientation.GetRight() * side);
        game.Frame();
        EXPECT_GT(voice->mOutputGains[side > 0], 0.8f);
        EXPECT_LT(voice->mOutputGains[side < 0], 0.1f);
    }
    EXPECT_TRUE(voice->mOcclusionInitialised);

    ReturnToFrontEnd();
    ASSERT_TRUE(game.WaitUntil([] { return GetApplicationState() == ApplicationState::FrontEnd; }));
    EXPECT_EQ(GetSoundVoice(handle), nullptr);
}
}
