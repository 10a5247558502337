#include "audio/effects/effect_chains.h"
#include "entity/core/entity_object.h"
#include "gui/core/gui_sounds.h"
#include "tests/audio/sound_fixture.h"

namespace Kovra
{
namespace
{
class PlayingSounds : public SoundFixture
{
protected:
    /// Returns the levels heard in so many frames, without repeats and without the silence between them.
    std::vector<i32> HearSixteenths(u32 frames)
    {
        std::vector<i32> levels;
        for (u32 frame = 0; frame < frames; ++frame)
        {
            const i32 level = i32(std::lround(RunFrames()[kAudioPassFrames] * 16));
            if (level != 0 && (levels.empty() || levels.back() != level))
            {
                levels.push_back(level);
            }
        }
        return levels;
    }

    struct Heard
    {
        EntityId mOwner;
        u32 mKind;
        bool operator==(const Heard &) const = default;
    };
    static inline std::vector<Heard> sHeard;

    static void Listen(bool hearsRejected)
    {
        sHeard.clear();
        SetSoundHearingHook(
            [](EntityId owner, const Vector3 *, u32 kind, f32) {
                sHeard.push_back({owner, kind});
            },
            hearsRejected);
    }
};

TEST_F(PlayingSounds, NameReachesTheOutputThroughNodesCategoriesAndEffects)
{
    EffectChain half;
    half.mBlocks.GrowAndAppend(LimiterParameters{.mOutputGain = 0.5f});
    StoreEffectChain(HashName("Half"), half);
    SoundEventSettings inner = kFlat, outer = kFlat;
    inner.mVolume = {0.9f, 0.9f};
    inner.mEffectChain = HashName("Half");
    outer.mVolume = {0.8f, 0.8f};
    outer.mPitch = {2, 2};
    AddEvent("Inner", {AddSample("Tone", 0.5f, 20, {.mVolume = 0.7f})}, inner, "Other");
    AddEvent("Outer", {{HashName("Inner"), true}}, outer, "Steps");

    // Loaded after the events, as when the loader is ahead of the main thread.
    const CategoryData categories[] = {{"Effects", "", {.mVolume = 0.6f}}, {"Steps", "Effects"}, {"Other"}};
    AddMixer({.mMasterVolume = 0.95f, .mCategories = categories});

    SoundHandle sound;
    PlaySound({.mEvent = FindSoundEvent(HashName("outer")), .mOutHandle = &sound, .mVolume = 0.75f});
    EXPECT_NEAR(HearAfter(9), 0.5f * 0.7f * 0.9f * 0.8f * 0.75f * 0.6f * 0.95f * 0.5f, kExact);
    EXPECT_TRUE(IsSoundPlaying(sound));
    EXPECT_EQ(HearAfter(3), 0) << "twice as fast";
    EXPECT_FALSE(IsSoundPlaying(sound));
    EXPECT_EQ(GetVoiceCount() + GetSoundNodeCount(), 0u);
}

TEST_F(PlayingSounds, PositionPansEveryLayer)
{
    const std::vector<SoundChild> ten(10, AddSample("Hum", 0.5f / 16));
    AddEvent("Layers", ten, {.mSelection = ChildSelection::All});
    const SoundChild layers = {HashName("Layers"), true};
    const Vector3 right = {17.5f, 0, 0};
    const SoundHandle sound =
        Play(AddEvent("Both", {layers, layers}, {.mSelection = ChildSelection::All, .mLooping = true}), &right);
    EXPECT_EQ(GetVoiceCount(), 16u) << "eight of each";
    Mix levels = HearLevels();
    EXPECT_NEAR(levels[0], 0.00326f, kExact);
    EXPECT_NEAR(levels[1], 0.21896f, kExact);

    SetSoundPosition(sound, {0, 0, 5});
    SetSoundVolume(sound, 0.5f);
    levels = HearLevels();
    EXPECT_NEAR(levels[0], 0.28395f / 2, kExact);
    EXPECT_NEAR(levels[1], 0.28395f / 2, kExact);
}

TEST_F(PlayingSounds, EntitySoundsWhereItIsAndInItsName)
{
    struct Door : EntityObject
    {
        Door() : EntityObject(1, 7) {}
        bool GetPosition(Vector3 &outPosition) const override { return outPosition = {-17.5f, 0, 0}, true; }
    } door;
    AddEvent("Creak", {AddSample("Creak", 0.5f, 10)}, {.mStimulusKind = 3});
    Listen(false);
    EXPECT_FALSE(PlaySoundAtEntity(door, HashName("Missing")));
    EXPECT_TRUE(PlaySoundAtEntity(door, HashName("Creak")));
    EXPECT_NEAR(Hear(), 0.21896f, kExact);
    EXPECT_EQ(sHeard, (std::vector<Heard>{{7, 3}}));
}

TEST_F(PlayingSounds, SequencesGoThroughTheirChildrenAndRestart)
{
    const std::vector<SoundChild> three = {
        AddSample("A", 1 / 16.f, 3), AddSample("B", 2 / 16.f, 3, {.mStreamed = true}), AddSample("C", 3 / 16.f, 3)};
    SoundEventSettings settings = kFlat;
    settings.mSelection = ChildSelection::Sequence;
    PlaySound({AddEvent("Once", three, settings)});
    EXPECT_EQ(HearSixteenths(30), (std::vector<i32>{1, 2, 3}));

    settings.mFlags |= kSoundRestarts;
    PlaySound({AddEvent("Round", three, settings)});
    std::vector<i32> heard = HearSixteenths(40);
    heard.resize(7);
    EXPECT_EQ(heard, (std::vector<i32>{1, 2, 3, 1, 2, 3, 1}));
}

TEST_F(PlayingSounds, DelayFadesLifetimeAndLengthTakeTheirTimes)
{
    SoundEventSettings settings = kFlat;
    settings.mFlags |= kSoundRestarts | kSoundDistanceDelay;
    settings.mMinDistance = settings.mMaxDistance = 1000;
    settings.mDelay = {0.1f, 0.1f};
    settings.mFadeInTime = 1;
    settings.mLifetime = {0.8f, 0.8f};
    settings.mFadeOutTime = 0.4f;
    const Vector3 far = {0, 0, 68}; // 0.2 s
    const SoundHandle sound = Play(AddEvent("Swell", {AddSample("Hum", 0.5f)}, settings), &far);
    EXPECT_EQ(GetPeak(RunFrames(30)), 0);
    EXPECT_NEAR(HearAfter(25), 0.125f, 0.011f);
    EXPECT_NEAR(HearAfter(25), 0.25f, 0.011f);
    EXPECT_NEAR(HearAfter(10), 0.125f, 0.02f) << "out from half way in";
    EXPECT_EQ(HearAfter(15), 0);
    EXPECT_FALSE(IsSoundPlaying(sound));

    PlaySound({AddEvent("Cut", {AddSample("Cut", 0.5f, 0, {.mPlayLength = 0.5f})})});
    EXPECT_NEAR(HearAfter(49), 0.5f, kExact);
    EXPECT_NEAR(HearAfter(7), 0.25f, 0.06f);
    EXPECT_EQ(HearAfter(8), 0);

    // The length counts from the end of the fade-in.
    settings = kFlat;
    settings.mFadeInTime = 0.5f;
    PlaySound({AddEvent("Slow", {AddSample("Slow", 0.5f, 0, {.mPlayLength = 0.5f})}, settings)});
    EXPECT_NEAR(HearAfter(95), 0.5f, kExact);
}

TEST_F(PlayingSounds, DriftGlidesWithinItsRange)
{
    SoundEventSettings settings = kFlatLoop;
    settings.mSelection = ChildSelection::AllDrifting;
    settings.mVolume = {0.2f, 1};
    settings.mDriftInterval = {0.2f, 0.2f};
    SeedRandom(1);
    PlayHum("master", 0.5f, settings);
    f32 last = Hear(), least = last, most = last;
    for (u32 frame = 0; frame < 500; ++frame)
    {
        const f32 level = HearAfter(1);
        ASSERT_NEAR(level, last, 0.021f);
        last = level;
        least = std::min(least, level);
        most = std::max(most, level);
    }
    EXPECT_NEAR(least, 0.15f, 0.0501f);
    EXPECT_NEAR(most, 0.45f, 0.0501f);
}

TEST_F(PlayingSounds, IntroComesFirstAndOutroWithTheFade)
{
    SoundEventSettings side = kFlat, settings = kFlatLoop;
    side.mStimulusKind = 2;
    side.mLimitKey = settings.mLimitKey = 5; // they are over their limit, and would steal their own sound
    side.mInstanceLimit = 1;
    side.mOverLimitRule = OverLimitRule::StealOldest;
    AddEvent("Intro", {AddSample("Intro", 1 / 16.f, 5)}, side);
    AddEvent("Outro", {AddSample("Outro", 4 / 16.f, 5)}, side);
    settings.mFlags |= kSoundWaitsForIntro;
    settings.mIntroEvent = HashName("Intro");
    settings.mOutroEvent = HashName("Outro");
    SoundEvent *engine = AddEvent("Engine", {AddSample("Engine", 2 / 16.f)}, settings);

    Listen(false);
    SoundHandle sound;
    PlaySound({.mEvent = engine, .mOutHandle = &sound, .mOwner = 7});
    EXPECT_EQ(HearSixteenths(20), (std::vector<i32>{1, 2}));
    StopSound(&sound);
    EXPECT_EQ(sound, kNoSound);
    EXPECT_NEAR(Hear(), 4 / 16.f, kExact);
    EXPECT_EQ(HearAfter(20), 0);
    EXPECT_EQ(sHeard, (std::vector<Heard>{{7, 0}, {7, 2}, {7, 2}}));

    sound = Play(engine);
    StopSound(&sound, 0);
    EXPECT_EQ(GetVoiceCount(), 0u) << "no intro and no outro";

    settings = kFlat;
    settings.mOutroEvent = HashName("Outro");
    RunFrames(2);
    PlaySound({AddEvent("Shot", {{HashName("Intro")}}, settings)});
    EXPECT_EQ(HearSixteenths(20), (std::vector<i32>{1, 4}));
}

TEST_F(PlayingSounds, StopFadesAndReleaseLetsItEnd)
{
    SoundHandle hum = PlayHum("master", 0.5f);
    RunFrames(3);
    StopSound(&hum, 1);
    EXPECT_NEAR(HearAfter(51), 0.25f, 0.003f);
    EXPECT_EQ(HearAfter(52), 0);

    SoundEvent *loop = FindSoundEvent(HashName("Hum of master"));
    PlaySound({loop});
    hum = Play(loop);
    ReleaseSound(&hum);
    EXPECT_EQ(GetVoiceCount(), 0u) << "nobody could stop them";

    SoundHandle shot = Play(AddEvent("Shot", {AddSample("Shot", 0.5f, 10)}));
    ReleaseSound(&shot);
    EXPECT_NEAR(HearAfter(9), 0.5f, kExact);
    EXPECT_EQ(HearAfter(3), 0);
}

TEST_F(PlayingSounds, LimitsStealOrReject)
{
    const SoundChild hum = AddSample("Hum", 0.1f);
    const struct
    {
        OverLimitRule mRule;
        u32 mSilent;
    } cases[] = {{OverLimitRule::StealOldest, 0}, {OverLimitRule::StealFarthest, 1}, {OverLimitRule::RejectNew, 2}};
    SetDefaultSoundLimit(2);
    for (const auto &test : cases)
    {
        SoundEvent *event = AddEvent(std::to_string(test.mSilent).c_str(), {hum}, {.mOverLimitRule = test.mRule});
        const Vector3 positions[] = {{1, 0, 0}, {9, 0, 0}, {2, 0, 0}};
        SoundHandle sounds[3];
        for (u32 i = 0; i < 3; ++i)
        {
            sounds[i] = Play(event, &positions[i]);
            RunFrames();
        }
        for (u32 i = 0; i < 3; ++i)
        {
            EXPECT_EQ(IsSoundPlaying(sounds[i]), i != test.mSilent) << test.mSilent << i;
        }
        EXPECT_EQ(GetPlayingCount(event->GetLimitKey()), 2u);
    }
}

TEST_F(PlayingSounds, ChanceDistanceAndIntervalRejectButTheAIMayHear)
{
    const SoundChild click = AddSample("Click", 0.1f, 1);
    EXPECT_EQ(Play(AddEvent("Never", {click}, {.mPlayChance = 0})), kNoSound);

    SoundEvent *rare = AddEvent("Rare", {click}, {.mRepeatInterval = 0.5f});
    gFrameTimer.mMilliseconds = 0;
    EXPECT_NE(Play(rare), kNoSound);
    gFrameTimer.mMilliseconds = 300;
    EXPECT_EQ(Play(rare), kNoSound);
    gFrameTimer.mMilliseconds = 600;
    EXPECT_NE(Play(rare), kNoSound);

    SoundEvent *near = AddEvent("Near", {click}, {.mAudibleDistance = 10});
    const Vector3 inside = {9, 0, 0}, outside = {11, 0, 0};
    EXPECT_NE(Play(near, &inside), kNoSound);
    for (const bool hearsRejected : {false, true})
    {
        Listen(hearsRejected);
        SoundHandle sound;
        PlaySound({near, &sound, &outside, 1, 7});
        EXPECT_EQ(sound, kNoSound);
        EXPECT_EQ(sHeard.size(), size_t(hearsRejected));
    }
}

TEST_F(PlayingSounds, LoopWithAPositionComesAndGoesWithTheListener)
{
    const MixerStateData states[] = {{"Near"}};
    AddMixer({.mStates = states});
    RunFrames(102);
    SoundEventSettings settings = kFlatLoop;
    settings.mAudibleDistance = 4;
    settings.mInstanceLimit = 1;
    settings.mMixerState = HashName("Near");
    SoundEvent *event = AddEvent("Fire", {AddSample("Fire", 0.25f)}, settings);
    const Vector3 position = {100, 0, 0};
    Listen(false);
    SoundHandle first;
    PlaySound({event, &first, &position, 1, 7});
    EXPECT_EQ(Hear(), 0);
    EXPECT_TRUE(IsSoundPlaying(first));
    EXPECT_EQ(GetVoiceCount(), 0u);

    SetListenerTransform({98, 0, 0}, {}, 0);
    EXPECT_NEAR(Hear(), 0.25f, kExact);
    EXPECT_TRUE(IsMixerStateActive(HashName("Near")));
    const SoundHandle second = Play(event, &position);
    for (u32 frame = 0; frame < 450; ++frame)
    {
        SetSoundPosition(first, position);
        ASSERT_NEAR(HearAfter(1), 0.25f, kExact) << "the second one waits";
    }
    EXPECT_EQ(sHeard.size(), 3u) << "at the start, and every two seconds";
    ReleaseSound(&first);
    EXPECT_NEAR(Hear(), 0.25f, kExact);

    SetSoundPosition(second, {});
    EXPECT_EQ(Hear(), 0);
    EXPECT_FALSE(IsMixerStateActive(HashName("Near")));
}

TEST_F(PlayingSounds, MixerStateComesAndGoesWithItsSoundWhateverIsRestored)
{
    constexpr NameHash kNear = HashName("Near");
    const MixerStateData states[] = {{"Near"}};
    AddMixer({.mStates = states});
    SoundEventSettings settings = kFlatLoop;
    settings.mMixerState = kNear;
    SoundEvent *event = AddEvent("Fire", {AddSample("Fire", 0.25f)}, settings);
    const auto restore = [](Span<const u8> saved)
    {
        MemoryStream stream(saved);
        EXPECT_TRUE(CheckStreamHeader(stream) && DispatchStateChunk(stream));
    };

    SoundHandle sound = Play(event);
    ChunkFileWriter ofSound, ofBoth;
    SaveMixerStates(ofSound);
    PushMixerState(kNear);
    SaveMixerStates(ofBoth);

    restore(ofSound.Finish());
    EXPECT_TRUE(IsMixerStateActive(kNear)) << "the sound plays on";
    StopSound(&sound, 0);
    EXPECT_FALSE(IsMixerStateActive(kNear));

    sound = Play(event);
    restore(ofBoth.Finish());
    StopSound(&sound, 0);
    EXPECT_TRUE(PopMixerState(kNear)) << "what the level had pushed";
    EXPECT_FALSE(IsMixerStateActive(kNear));
}

TEST_F(PlayingSounds, PhononIsHeardInItsOwnRegionAndRestartsInPlace)
{
    PhononSound phonon = {7, AddEvent("Wind", {AddSample("Wind", 0.5f)}, kFlatLoop), {0, 0, 150}};
    phonon.mRegion = {.mIsBox = true, .mInnerHalfExtents = {1, 1, 100}, .mOuterHalfExtents = {2, 2, 200}};
    const SoundHandle sound = CreatePhononInstance(phonon);
    RunFrames();
    EXPECT_FALSE(IsSoundPlaying(sound));
    PlayPhononInstance(sound, phonon);
    EXPECT_NEAR(Hear(), 0.25f, kExact);

    phonon.mRegion = {.mMinDistance = 0, .mMaxDistance = 200};
    PlayPhononInstance(sound, phonon);
    EXPECT_NEAR(Hear(), 0.125f, kExact);
}

TEST_F(PlayingSounds, PausesHoldSoundsAndLetThemGoOn)
{
    const CategoryData categories[] = {{"Effects"}, {"Menus", "", {.mIgnoresTimeScale = true}}};
    AddMixer({.mCategories = categories});
    SoundEventSettings late = kFlat;
    late.mDelay = {0.1f, 0.1f};
    const SoundHandle shot = Play(AddEvent("Shot", {AddSample("Shot", 0.25f, 10)}, kFlat, "Effects"));
    SoundHandle hum = PlayHum("Effects", 1 / 16.f);
    PlayHum("Menus", 0.125f);
    RunFrames(2);

    gFrameTimer.mTimeScale = 0; // the pause menu
    const SoundHandle echo = Play(AddEvent("Echo", {{HashName("Shot")}}, late, "Effects"));
    EXPECT_NEAR(HearAfter(50), 0.125f, kExact);
    gFrameTimer.mPaused = true;
    StopSound(&hum);
    EXPECT_EQ(HearAfter(50), 0);
    EXPECT_TRUE(IsSoundPlaying(shot) && IsSoundPlaying(echo));

    gFrameTimer.mPaused = false;
    gFrameTimer.mTimeScale = 1;
    EXPECT_NEAR(HearAfter(5), 0.375f, kExact) << "the rest of the shot";
    EXPECT_NEAR(HearAfter(10), 0.375f, kExact) << "the echo";
    EXPECT_NEAR(HearAfter(10), 0.125f, kExact);
    EXPECT_EQ(GetVoiceCount(), 1u);
}

TEST_F(PlayingSounds, FullPoolsRecoverAndOldHandlesNameNothing)
{
    SoundEvent *click = AddEvent("Click", {AddSample("Click", 0.001f, 2)});
    std::vector<SoundHandle> sounds(300);
    std::generate(sounds.begin(), sounds.end(), [&] { return Play(click); });
    EXPECT_EQ(std::count(sounds.begin(), sounds.end(), kNoSound), 0);
    EXPECT_EQ(GetVoiceCount(), kSoundNodeCount);
    RunFrames(5);
    EXPECT_EQ(Play(click), kNoSound) << "they have ended, but are held";

    UnloadLevelAudio();
    const SoundHandle hum = PlayHum("master", 0.5f);
    for (SoundHandle &sound : sounds)
    {
        SetSoundVolume(sound, 0);
        StopSound(&sound, 0);
    }
    EXPECT_TRUE(IsSoundPlaying(hum));
    EXPECT_NEAR(Hear(), 0.5f, kExact);

    ShutdownAudio();
    EXPECT_FALSE(IsSoundPlaying(hum));
    EXPECT_EQ(Play(AddEvent("Empty", {})), kNoSound);
    ClearSoundEvents();
}

TEST_F(PlayingSounds, MenusAreHeardAndKeepNoInstances)
{
    AddEvent("Click", {AddSample("Click", 0.5f, 2)});
    AddEvent("Hum", {AddSample("Hum", 0.25f)}, kFlatLoop);
    const NameHash table[] = {HashName("Click")};
    ChunkFileWriter file;
    WriteGUISoundTable(file, table);
    SetChunkReader(ChunkCode("UIAU"), ReadGUISoundTable);
    Load(file);
    for (u32 click = 0; click < 400; ++click)
    {
        PlayGUISound(GUISound::Move);
        ASSERT_NEAR(HearAfter(2), 0.5f, kExact) << click;
    }
    PlayGUISoundEvent(HashName("Hum"), this);
    EXPECT_NEAR(Hear(), 0.25f, kExact);
    StopGUISoundsOf(this);
    EXPECT_EQ(HearAfter(15), 0);
    ClearGUISoundTable();
}

u32 Draw(u32 count)
{
    return u32(RandomIntInRange(0, i32(count) - 1));
}

NameHash DrawName()
{
    return HashName(std::to_string(Draw(30)).c_str());
}

SoundEventSettings DrawSettings()
{
    return {
        .mSelection = ChildSelection(Draw(6)),
        .mFlags = Draw(0x800),
        .mLooping = Draw(4) == 0,
        .mDelay = {0, 0.05f * f32(Draw(2))},
        .mLifetime = {0, 2},
        .mFadeInTime = 0.05f * f32(Draw(2)),
        .mFadeOutTime = 0.05f * f32(Draw(2)),
        .mAudibleDistance = 20,
        .mInstanceLimit = Draw(4),
        .mLimitKey = Draw(3),
        .mOverLimitRule = OverLimitRule(Draw(3)),
        .mIntroEvent = Draw(2) ? DrawName() : 0,
        .mOutroEvent = Draw(2) ? DrawName() : 0,
        .mMixerState = Draw(4) ? 0 : HashName("Muted"),
    };
}

/// Events that refer to each other as children, intros and outros, and share their limits.
TEST_F(PlayingSounds, NothingIsLeftAfterRandomCommands)
{
    SeedRandom(5);
    const CategoryData categories[] = {{"Effects"}};
    const CategoryChange normal[] = {{HashName("Effects")}}, muted[] = {{HashName("Effects"), {.mMute = true}}};
    const MixerStateData states[] = {{"default", normal}, {"Muted", muted}};
    AddMixer({.mCategories = categories, .mStates = states});
    const SoundChild click = AddSample("Click", 0.01f, 3);
    for (u32 i = 0; i < 24; ++i)
    {
        const SoundEventSettings settings = DrawSettings();
        AddEvent(std::to_string(i).c_str(), {click, {DrawName(), true}, {DrawName(), true}}, settings, "Effects");
    }

    std::vector<SoundHandle> sounds(20, kNoSound);
    for (u32 step = 0; step < 10000; ++step)
    {
        SoundHandle &sound = sounds[Draw(20)];
        const Vector3 position = {f32(Draw(30)), 0, 0};
        switch (Draw(6))
        {
        case 0:
            Draw(2) ? ReleaseSound(&sound) : StopSound(&sound, f32(Draw(3)) - 1);
            PlaySound({FindSoundEvent(DrawName()), &sound, Draw(2) ? &position : nullptr});
            break;
        case 1:
            PlaySound({FindSoundEvent(DrawName()), nullptr, &position});
            break;
        case 2:
            SetSoundPosition(sound, position);
            break;
        case 3:
            gFrameTimer.mPaused = Draw(4) == 0;
            MuteInBackground(Draw(4) == 0);
            break;
        default:
            RunFrames();
        }
    }
    gFrameTimer.mPaused = false;
    MuteInBackground(false);
    for (SoundHandle &sound : sounds)
    {
        ReleaseSound(&sound);
    }
    RunFrames(600);
    EXPECT_EQ(GetVoiceCount() + GetSoundNodeCount(), 0u);
    SoundEvent *empty = AddEvent("Empty", {});
    for (u32 i = 0; i < 299; ++i)
    {
        ASSERT_NE(Play(empty), kNoSound) << i;
    }
    PlayHum("Effects", 0.5f);
    EXPECT_NEAR(Hear(), 0.5f, kExact);
}
}
}
