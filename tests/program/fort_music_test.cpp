// The music of the mission as its player hears it. With SOUNDS=folder, the recordings are kept there.

#include "ai/characters/character_controller.h"
#include "audio/mixer/categories.h"
#include "audio/music/layer_player.h"
#include "audio/music/music.h"
#include "data/fort/fort_music.h"
#include "data/fort/fort_plan.h"
#include "entity/classes/logic/logic_hooks.h"
#include "entity/core/entity_lists.h"
#include "entity/messages/message_router.h"
#include "game/characters/players.h"
#include "tests/program/fort_people.h"
#include "tests/program/hearer.h"
#include "tests/support/wave_writer.h"

namespace Kovra
{
static u32 CountHeardLayers()
{
    const LayerPlayer *music = GetCurrentMusic();
    return music ? static_cast<u32>(std::ranges::count(music->mLayerVolumes, 1.0f)) : 0;
}

static void Trigger(EntityId id)
{
    SendEntityMessage(*FindEntity(id), CreateEntityMessage(MessageId::Trigger), id);
}

TEST(MusicInTheFort, FollowsTheGuardsAndThenTheSiege)
{
    Hearer player;
    const auto playsInMenus = []
    { return GetCurrentMusic() && std::string(GetCurrentMusic()->GetTrack()->mName) == "Menus"; };
    ASSERT_TRUE(player.ReachFrontEnd());
    player.Hear(4);
    EXPECT_TRUE(playsInMenus());
    const Samples menus = player.Hear(12.7f);
    KeepSound(menus, 2, kAudioRate, "menus");
    std::printf("menus: %.1f LUFS, peak %.2f\n", MeasureLoudness(menus), std::ranges::max(menus));

    ASSERT_TRUE(player.StartLevel(Names::kFortLevel));
    player.Hear(2);
    EXPECT_TRUE(IsMusicPlaying());
    EXPECT_EQ(CountHeardLayers(), 0u) << "nobody has seen him";

    // In the gate, before two guards.
    const Vector3 place = At(0, -24, 0);
    gLogicHooks.mPlaceObject(FindLocalCharacter(), place, BasisFromDirection(kWorldUp, kFortWell - place));
    const auto anybodyFights = []
    {
        bool fights = false;
        for (const Actor *actor : GetActors())
        {
            const CharacterAiController *mind = GetCharacterMind(*actor);
            fights = fights || (mind && mind->mMemory.mIsEngaged);
        }
        return fights;
    };
    f32 seconds = 0;
    for (; !anybodyFights() && seconds < 30; seconds += Hearer::kStep)
    {
        player.Hear(Hearer::kStep);
    }
    ASSERT_LT(seconds, 30);
    player.Hear(2);
    EXPECT_EQ(CountHeardLayers(), 3u);
    EmptyTheFort(player);
    player.Hear(3.2f); // with what fades
    EXPECT_EQ(CountHeardLayers(), 0u) << "nobody is left";

    const auto silenceOthers = []
    {
        for (const char *category : {"Effects", "Scenery", "Heralds", "Ambient", "Menu", "Speech"})
        {
            FindCategory(HashName(category))->mSettings.mVolume = 0;
        }
        MarkMixerDirty();
    };
    silenceOthers();
    player.Hear(1);
    EXPECT_EQ(GetLevel(player.Hear(1)), kSilence);

    const struct
    {
        const char *mName;
        EntityId mTrigger;
        u32 mLayers;
        f64 mLouder; // at least, than the one before
    } moods[] = {{"search", kFortMusicId + SearchCue, 1, 0},
                 {"fight", kFortMusicId + FightCue, 3, 2},
                 {"first_hold", kFirstAttackMusicId, 1, -30},
                 {"second_hold", kFirstAttackMusicId + 1, 2, 2},
                 {"third_hold", kFirstAttackMusicId + 3, 3, 2},
                 {"dawn", kDawnMusicId, 1, -30}};
    f64 before = -100;
    for (const auto &mood : moods)
    {
        Trigger(mood.mTrigger);
        player.Hear(3.2f);
        EXPECT_EQ(CountHeardLayers(), mood.mLayers) << mood.mName;
        const Samples sound = player.Hear(12.7f); // four bars of four
        KeepSound(sound, 2, kAudioRate, mood.mName);
        const f64 loudness = MeasureLoudness(sound);
        std::printf("%s: %.1f LUFS, peak %.2f\n", mood.mName, loudness, std::ranges::max(sound));
        EXPECT_GT(loudness, before + mood.mLouder) << mood.mName;
        before = loudness;

        if (mood.mTrigger == kFirstAttackMusicId + 1)
        {
            ASSERT_TRUE(player.Run("Dravik2.Checkpoint.Save"));
            player.Hear(0.5f);
            ASSERT_TRUE(player.Run("Dravik2.Checkpoint.Load") && player.Frame() && player.ReachPlay());
            player.Hear(1);
            EXPECT_EQ(CountHeardLayers(), mood.mLayers) << "after the checkpoint";
            silenceOthers();
        }
    }
    player.Hear(25);
    EXPECT_FALSE(IsMusicPlaying()) << "it ends by itself";

    // The siege changes the music by its own clock.
    FindActor(FindLocalCharacter())->SetActorOptionByte(true); // nobody can harm him
    for (const auto &[time, layers] : {std::pair(15.5f, 1u), {95.5f, 2u}, {195.5f, 3u}})
    {
        GoIntoSiege(player, time);
        player.Hear(5);
        EXPECT_EQ(CountHeardLayers(), layers) << time;
    }
    ASSERT_TRUE(player.Run("Core.Quit") && player.See(Names::kMainMenuPage));
    player.Hear(4);
    EXPECT_TRUE(playsInMenus());
}
}
