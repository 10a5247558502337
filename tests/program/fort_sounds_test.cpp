// Listens to the real program with its own data. With SOUNDS=folder, the recordings are kept there.

#include "audio/engine/sound_voice.h"
#include "audio/mixer/categories.h"
#include "audio/music/music.h"
#include "audio/sounds/play_sound.h"
#include "audio/sounds/sound_events.h"
#include "audio/space/phonons.h"
#include "data/fort/fort_plan.h"
#include "data/sounds/game_sounds.h"
#include "data/sounds/music_cues.h"
#include "entity/core/entity_lists.h"
#include "entity/messages/entity_message.h"
#include "entity/messages/message_router.h"
#include "play/game_settings.h"
#include "tests/program/fighter.h"
#include "tests/program/fort_people.h"
#include "tests/program/hearer.h"
#include "tests/support/wave_writer.h"

#include <cstring>

namespace Kovra
{
static constexpr Vector3 kEars = At(0, 0, 1.7f);

/// Decibels by which the right side is louder.
static f64 GetBalance(const Samples &sound)
{
    return GetLevel(PickChannel(sound, 1, 2)) - GetLevel(PickChannel(sound, 0, 2));
}

/// Returns decibels, higher with more high tones.
static f64 GetBrightness(const Samples &sound)
{
    Samples steps(sound.size() - 2);
    for (size_t i = 0; i < steps.size(); ++i)
    {
        steps[i] = sound[i + 2] - sound[i];
    }
    return GetLevel(steps) - GetLevel(sound);
}

static void Silence(const char *category)
{
    FindCategory(HashName(category))->mSettings.mVolume = 0;
    MarkMixerDirty();
}

/// Switches off all phonons except those of the event, and of these all that are farther than 1 m from the place.
static void KeepPhonons(const char *event, const Vector3 *place = nullptr)
{
    for (u32 guid = 100000; Phonon *phonon = FindPhonon(guid); ++guid)
    {
        phonon->mIsActive =
            phonon->mSoundEvent->mNameHash == HashName(event) && (!place || Length3(phonon->mPosition - *place) < 1);
    }
}

static Vector3 GetEye(const char *view)
{
    return FindFortView(view)->mEye;
}

static Vector3 FindFireNear(const Vector3 &place)
{
    const auto distance = [&](const PlanLamp &lamp)
    { return lamp.mKind == LampKind::Brazier ? Length3(lamp.mPlace - place) : 1e30f; };
    return std::ranges::min(GetFortLamps(), {}, distance).mPlace;
}

TEST(HeardInTheGame, MenusAnswerQuietlyAndAreSilentOtherwise)
{
    Hearer player;
    ASSERT_TRUE(player.See(Names::kTitlePage));
    player.PressKey(kKeyReturn);
    ASSERT_TRUE(player.See(Names::kMainMenuPage));
    Silence(kMusicCategoryName);
    player.Hear(1);
    EXPECT_EQ(GetLevel(player.Hear(0.5f)), kSilence);

    player.PressKey(kKeyDown);
    const Samples move = player.Hear(0.3f);
    EXPECT_NEAR(std::ranges::max(move), 0.08f, 0.04f);
    EXPECT_LT(MeasureLargestStep(move), 0.02f);
    EXPECT_EQ(GetLevel(player.Hear(0.3f)), kSilence);

    ASSERT_TRUE(player.Choose("MainMenuPage.Quit"));
    EXPECT_GT(GetLevel(player.Hear(0.5f)), -45);
    EXPECT_EQ(player.TakeOutput(), "");
}

TEST(HeardInTheGame, WindIsStrongOnTowerAndBridgeAndFaintIndoors)
{
    Hearer player;
    ASSERT_TRUE(player.StartFlight(Names::kFortLevel));
    EmptyTheFort(player);
    Silence(kSceneryCategory);
    f64 before = 0;
    for (const char *view : {"tower", "bridge", "courtyard", "hall", "cellar"})
    {
        player.Stand(GetEye(view));
        const f64 level = GetLevel(player.Hear(10));
        EXPECT_LT(level, before - 1) << view;
        EXPECT_GT(level, -55) << view;
        before = level;
    }
}

TEST(HeardInTheGame, FiresDripsAndWaterComeFromWhereTheyStand)
{
    Hearer player;
    ASSERT_TRUE(player.StartFlight(Names::kFortLevel));
    EmptyTheFort(player);
    Silence(kAmbientCategoryName);
    Silence(kMenuCategory); // a new objective is heard
    const Vector3 fire = FindFireNear(GetEye("bridge"));
    const struct
    {
        const char *mEvent;
        Vector3 mPlace;
        Vector3 mEye; // south of it
    } sounds[] = {{"Fort.Fire", fire, {0, kEars.y, fire.z - 5}},
                  {"Fort.WellDrips", kFortWell, kFortWell + kEars - GetDirection(Heading::North) * 4},
                  {"Fort.Brook", kFortRavine, kFortStart + kEars}};
    for (const auto &sound : sounds)
    {
        KeepPhonons(sound.mEvent, &sound.mPlace);
        player.Stand(sound.mEye, Heading::West, 1);
        const Samples onTheRight = player.Hear(4);
        EXPECT_GT(GetLevel(onTheRight), -55) << sound.mEvent;
        EXPECT_GT(GetBalance(onTheRight), 6) << sound.mEvent;
        player.Stand(sound.mEye, Heading::East, 1);
        EXPECT_LT(GetBalance(player.Hear(4)), -6) << sound.mEvent;
        player.Stand(GetEye("tower"));
        EXPECT_EQ(GetLevel(player.Hear(1)), kSilence) << sound.mEvent;
    }

    KeepPhonons("Fort.CellarDrips");
    player.Stand(GetEye("hall"));
    EXPECT_EQ(GetLevel(player.Hear(4)), kSilence);
    player.Stand(GetEye("cellar"), Heading::East, 1);
    EXPECT_GT(GetLevel(player.Hear(4)), -55);
}

namespace
{
/// The loudest half second of a recording, in each octave from 125 to 2000 Hz, and by how much the right side is
/// louder.
struct Heard
{
    f64 mOctaves[5];
    f64 mBalance;
};
}

static Heard HearOctaves(Hearer &player, f32 seconds)
{
    constexpr size_t kWindow = kAudioRate / 2;
    const Samples sound = player.Hear(seconds);
    Heard heard = {{}, GetBalance(sound)};
    f32 hertz = 125;
    for (f64 &level : heard.mOctaves)
    {
        const Signal octave = Filtered(PickChannel(sound, 1, 2), Pass::Band, std::exchange(hertz, 2 * hertz), 1.4f);
        level = kSilence;
        for (size_t first = 0; first + kWindow <= octave.size(); first += kWindow / 4)
        {
            level = std::max(level, EnergyToDecibels(MeasureEnergy(octave, first, first + kWindow) / f64(kWindow)));
        }
    }
    return heard;
}

/// Turns so that the place is on the right.
static Matrix3 FaceBeside(const Vector3 &eye, const Vector3 &place)
{
    const Vector3 way = place - eye;
    const Matrix3 view = MatrixFromDirection(Normalised(Vector3{way.z, 0, -way.x}));
    return Dot3(view.GetRight(), way) > 0 ? view : MatrixFromDirection(-view.GetForward());
}

TEST(HeardInTheGame, WhatAnnouncesAnAttackIsHeardFromItsSideOverWindAndSteps)
{
    constexpr struct
    {
        EntityId mController;
        u32 mPhonon;
        const char *mName;
    } kHeralds[] = {{2780, kHowlPhonon, "howl"},
                    {2781, kKnockPhonon, "knocking"},
                    {2782, kStonesPhonon, "stones"},
                    {2783, kBellPhonon, "bell"},
                    {2749, kHornPhonon, "horn"}};
    Hearer player;
    ASSERT_TRUE(player.StartFlight(Names::kFortLevel));
    EmptyTheFort(player);
    const char *const views[] = {"courtyard", "tower", "hall"};
    Heard others[std::size(views)];
    for (u32 i = 0; i < std::size(views); ++i)
    {
        player.Stand(GetEye(views[i]));
        const Vector3 beside = GetEye(views[i]) + GetDirection(Heading::North) * 2;
        PlaySound({.mEvent = FindSoundEvent(HashName("People.run.Own")), .mPosition = &beside});
        others[i] = HearOctaves(player, 3);
    }
    // The loudest music, as it is while one of them sounds.
    QueueMusicCue(u32(MusicMood::FirstHold));
    player.Hear(4);
    QueueMusicCue(u32(MusicMood::ThirdHold));
    ASSERT_TRUE(PushMixerState(HashName(kHeraldMixerState)));
    player.Hear(1);
    Silence(kAmbientCategoryName);
    Silence(kSceneryCategory);
    player.Hear(0.2f);
    const Heard music = HearOctaves(player, 6.4f);
    PopMixerState(HashName(kHeraldMixerState));
    StopMusic();
    player.Hear(3);
    Silence(kAmbientCategoryName);
    Silence(kSceneryCategory);
    for (u32 i = 0; i < std::size(views); ++i)
    {
        const Vector3 eye = GetEye(views[i]);
        player.Stand(eye);
        for (const auto &herald : kHeralds)
        {
            ApplyCamera({eye, FaceBeside(eye, FindPhonon(herald.mPhonon)->mPosition)});
            BaseEntity &controller = *FindEntity(herald.mController);
            SendEntityMessage(controller, CreateEntityMessage(MessageId::Trigger), herald.mController);
            player.Hear(0.3f);
            EXPECT_TRUE(IsMixerStateActive(HashName(kHeraldMixerState))) << herald.mName;
            Silence(kAmbientCategoryName); // which the mixer's change has brought back
            Silence(kSceneryCategory);
            const Heard heard = HearOctaves(player, 4);
            SendEntityMessage(controller, CreateEntityMessage(MessageId::Deactivate), herald.mController);
            player.Hear(1);
            f64 margin = kSilence, marginOverMusic = kSilence;
            for (u32 octave = 0; octave < std::size(heard.mOctaves); ++octave)
            {
                const f64 below = others[i].mOctaves[octave];
                const f64 withMusic =
                    EnergyToDecibels(std::pow(10, below / 10) + std::pow(10, music.mOctaves[octave] / 10));
                margin = std::max(margin, heard.mOctaves[octave] - below);
                marginOverMusic = std::max(marginOverMusic, heard.mOctaves[octave] - withMusic);
            }
            EXPECT_GT(marginOverMusic, margin - 1) << herald.mName << " from " << views[i];
            EXPECT_GT(margin, 6) << herald.mName << " from " << views[i];
            EXPECT_GT(heard.mBalance, 4) << herald.mName << " from " << views[i];
        }
    }
}

TEST(HeardInTheGame, WallsDullAFireAndRoomsAnswerAKnock)
{
    Hearer player;
    ASSERT_TRUE(player.StartFlight(Names::kFortLevel));
    EmptyTheFort(player);
    Silence(kAmbientCategoryName);
    const Vector3 fire = FindFireNear(GetEye("hall"));
    KeepPhonons("Fort.Fire", &fire);
    player.Stand({fire.x, kEars.y, fire.z - 3}, Heading::North, 2);
    const f64 inTheHall = GetBrightness(player.Hear(4));
    player.Stand({fire.x - 1, kEars.y, fire.z - 6});
    EXPECT_LT(GetBrightness(player.Hear(4)), inTheHall - 8);

    KeepPhonons("");
    SoundEvent *knock = FindSoundEvent(HashName("Menu.Move"));
    knock->mCategory = HashName(kEffectsCategory);
    knock->mFlags = kSoundReverb;
    const auto hearTail = [&](const char *view)
    {
        player.Stand(GetEye(view));
        PlaySound({knock});
        player.Hear(0.5f);
        return GetLevel(player.Hear(0.5f));
    };
    const f64 hall = hearTail("hall");
    EXPECT_GT(hall, -75);
    EXPECT_GT(hearTail("cellar"), hall + 5);
    EXPECT_LT(hearTail("courtyard"), hall - 10);
}

TEST(HeardInTheGame, PauseAndLeavingSilenceTheLevelAndASecondVisitBringsItBack)
{
    Hearer player;
    ASSERT_TRUE(player.ReachFrontEnd());
    player.Hear(2);
    const u32 music = GetVoiceCount();
    for (u32 visit = 0; visit < 2; ++visit)
    {
        ASSERT_TRUE(player.StartFlight(Names::kFortLevel));
        player.Hear(3);
        EXPECT_GT(GetLevel(player.Hear(1)), -42);
        EXPECT_GE(GetPlayingPhononCount(), 2u);
        EXPECT_GT(GetVoiceCount(), GetPlayingPhononCount()) << "wind";

        player.Pause();
        ASSERT_TRUE(player.See(Names::kPausePage));
        player.Hear(2);
        EXPECT_EQ(GetLevel(player.Hear(1)), kSilence);
        player.PressKey(kKeyDown);
        EXPECT_GT(GetLevel(player.Hear(0.2f)), -50) << "the menu is heard";
        ASSERT_TRUE(player.Choose("Pause.Resume"));
        player.Hear(1.5f);
        EXPECT_GT(GetLevel(player.Hear(1)), -42);

        ReturnToFrontEnd();
        ASSERT_TRUE(player.ReachFrontEnd());
        Silence(kMusicCategoryName);
        player.Hear(2);
        EXPECT_EQ(GetLevel(player.Hear(1)), kSilence);
        EXPECT_EQ(GetVoiceCount(), music);
    }
    EXPECT_EQ(player.TakeOutput(), "");
}

TEST(HeardInTheGame, CheckpointAndRestartFromThePauseBringTheLevelsSoundBack)
{
    Hearer player;
    ASSERT_TRUE(player.StartLevel(Names::kFortLevel) && player.Run("Dravik2.Checkpoint.Save"));
    player.Hear(3);
    const u32 phonons = GetPlayingPhononCount();
    for (const char *line : {"Dravik2.Checkpoint.Load", "Core.Restart"})
    {
        player.Stand(kFortTowerTop + kEars);
        SoundHandle burst = kNoSound;
        PlaySound({.mEvent = FindSoundEvent(HashName(kWallBurstSound)), .mOutHandle = &burst});
        ReleaseSound(&burst);
        EXPECT_EQ(GetPlayingCount(HashName(kWallBurstSound)), 1u);
        player.Pause();
        ASSERT_TRUE(player.See(Names::kPausePage) && player.Run(line) && player.Frame() && player.ReachPlay());
        EXPECT_EQ(GetPlayingCount(HashName(kWallBurstSound)), 0u) << "the wall stands again";
        player.Hear(4);
        EXPECT_GT(GetLevel(player.Hear(1)), -42) << line;
        EXPECT_EQ(GetPlayingPhononCount(), phonons) << line;
        EXPECT_GT(GetVoiceCount(), phonons) << "wind";
    }
}

TEST(HeardInTheGame, AFlightThroughTheFortIsNeverSilentAndNeverLoud)
{
    constexpr f32 kSpeed = 3; // metres a second
    Hearer player;
    ASSERT_TRUE(player.StartFlight(Names::kFortLevel));
    Samples flight = player.Hear(2);
    const Span<const FortWay> ways = GetFortWays();
    Vector3 eye = kFortStart + kEars;
    for (const std::string name : {"to the hall", "to the cellar", "up the timber stairs", "up the tower"})
    {
        for (const Vector3 &place : std::ranges::find(ways, name, &FortWay::mName)->mPlaces)
        {
            for (Vector3 ahead = place + kEars - eye; Length3(ahead) > kSpeed * Hearer::kStep;
                 ahead = place + kEars - eye)
            {
                eye += Normalised(ahead) * (kSpeed * Hearer::kStep);
                ApplyCamera({eye, MatrixFromDirection(Normalised(ahead))});
                const Samples sound = player.Hear(Hearer::kStep);
                ASSERT_GT(GetLevel(sound), -60) << name;
                flight.insert(flight.end(), sound.begin(), sound.end());
            }
        }
    }
    const Samples onTop = player.Hear(8);
    flight.insert(flight.end(), onTop.begin(), onTop.end());
    KeepSound(flight, 2, kAudioRate, "fort_flight");
    EXPECT_LT(std::max(std::ranges::max(flight), -std::ranges::min(flight)), 0.8f);
}

/// The mission as its player hears it, minute by minute. Started by hand, to be listened to.
TEST(HeardInTheGame, DISABLED_Mission)
{
    Hearer player;
    ASSERT_TRUE(player.StartLevel(Names::kFortLevel));
    gGameSettings.mOptions.mBulletCam = false;
    Fighter fighter(player, {}, {{At(-9, -2, 0), {At(0, -14, 1), At(-5, 6, 1), At(-15, -3, 4)}}});
    Samples sound;
    for (u32 minute = 0; fighter.Step() && minute < 15;)
    {
        player.Record(Fighter::kFrame, sound);
        if (sound.size() >= 60 * kAudioRate * 2)
        {
            KeepSound(std::exchange(sound, {}), 2, kAudioRate, ("mission_" + std::to_string(minute++)).c_str());
        }
    }
    KeepSound(sound, 2, kAudioRate, "mission_end");
}
}
