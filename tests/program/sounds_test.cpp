#include "audio/mixer/mixer_states.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/characters/exertion_meter.h"
#include "gui/core/gui_sounds.h"
#include "tests/audio/sound_fixture.h"
#include "tests/support/game_driver.h"

namespace Kovra
{
TEST(SoundsInTheGame, PlayInMenusObeyTheConsoleAndEndWithTheLevel)
{
    GameDriver game({.mDrawsWorld = false});
    ASSERT_TRUE(game.ReachFrontEnd());
    const SoundChild sample = SoundFixture::AddSample("test hum", 0.5f);
    SoundEvent *hum = SoundFixture::AddEvent("test hum", {sample}, SoundFixture::kFlatLoop);
    PlayGUISoundEvent(hum->mNameHash, &game);
    game.Wait(0.5f);
    EXPECT_EQ(GetPlayingCount(hum->GetLimitKey()), 1u);
    StopGUISoundsOf(&game);
    game.Wait(0.5f);
    EXPECT_EQ(GetPlayingCount(hum->GetLimitKey()), 0u);

    EXPECT_TRUE(game.Run("Mute"));
    EXPECT_EQ(GetCategoryVolume(nullptr), 0);
    EXPECT_TRUE(game.Run("Mute"));
    EXPECT_EQ(game.TakeOutput(), "Mute on\nMute off\n");

    ASSERT_TRUE(game.StartLevel(Names::kFortLevel));
    EXPECT_FALSE(IsMixerStateActive(kCalmMixerState));
    game.Wait(31);
    EXPECT_TRUE(IsMixerStateActive(kCalmMixerState)) << "the music is softer while nothing happens";
    FindLocalPlayerActor()->GetExertionMeter()->SetEmptyLungActive(true);
    game.Wait(0.1f);
    EXPECT_TRUE(IsMixerStateActive(kHeldBreathMixerState));
    const SoundHandle sound = SoundFixture::PlayHum("test level", 0.5f);
    game.Wait(0.3f);
    EXPECT_TRUE(IsSoundPlaying(sound));
    ReturnToFrontEnd();
    ASSERT_TRUE(game.WaitUntil([] { return GetApplicationState() == ApplicationState::FrontEnd; }));
    EXPECT_FALSE(IsSoundPlaying(sound));
}
}
