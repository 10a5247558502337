#include "audio/effects/effect_chains.h"
#include "core/console/print.h"
#include "core/startup/command_line.h"
#include "core/streams/primitives.h"
#include "core/streams/record_fields.h"
#include "core/window/main_window.h"
#include "entity/messages/system_messages.h"
#include "tests/audio/sound_fixture.h"

namespace Kovra
{
namespace
{
constexpr NameHash kEffects = HashName("Effects"), kMusic = HashName("Music");
constexpr NameHash kQuiet = HashName("Quiet"), kSilent = HashName("Silent"), kSolo = HashName("Solo");
constexpr NameHash kUrgent = HashName("Urgent"), kBlast = HashName("Blast"), kFlash = HashName("Flash");
constexpr NameHash kCave = HashName("Cave");

class MixerStates : public SoundFixture
{
protected:
    void SetUp() override
    {
        SoundFixture::SetUp();
        const CategoryData categories[] = {
            {"Code_Effects"},
            {"Effects", "code_Effects", {.mReverbSend = 0.5f, .mDopplerAllowed = false}},
            {"Steps", "Effects", {.mVolume = 0.5f, .mReverbSend = 0.5f}},
            {"Music"},
            {"Menus", "Menus", {.mIgnoresTimeScale = true}},
        };
        const CategoryChange normal[] = {{kEffects, categories[1].mSettings}, {kMusic}};
        const CategoryChange quiet[] = {{kEffects, {.mVolume = 0.5f}}, {HashName("code_Effects"), {.mVolume = 0}}};
        const CategoryChange silent[] = {{kEffects, {.mMute = true}}, {HashName("Missing")}};
        const CategoryChange solo[] = {{kMusic, {.mSolo = true}}};
        const CategoryChange tenth[] = {{kEffects, {.mVolume = 0.1f}}};
        const MixerStateData states[] = {
            {"default", normal, {.mPriority = 9}},
            {"Quiet", quiet, {.mFadeIn = 1, .mFadeOut = 0.5f}},
            {"Silent", silent},
            {"Solo", solo},
            {"Urgent", tenth, {.mPriority = 5, .mFadeIn = 0, .mFadeOut = 0}},
            {"Blast", tenth, {.mFadeIn = 0.1f, .mFadeOut = 0, .mDuration = 0.2f}},
            {"Flash", quiet, {.mFadeIn = 0, .mFadeOut = 0, .mDuration = 0.1f}},
            {"Cave", {}, {.mEnvironmentChain = HashName("Half"), .mUseDataDucking = false}},
        };
        AddMixer({.mCategories = categories, .mStates = states, .mDefaults = {.mMusic = 7}});
    }

    static f32 GetVolume(NameHash category) { return GetCategoryVolume(FindCategory(category)); }
};

TEST_F(MixerStates, CategoriesInheritFromAllAbove)
{
    const SoundCategory *steps = FindCategory(HashName("Steps"));
    EXPECT_EQ(GetCategoryReverbSend(steps), 0.25f);
    EXPECT_EQ(GetCategoryEnvironmentSend(steps), 1);
    EXPECT_FALSE(CategoryAllowsDoppler(steps));
    EXPECT_TRUE(CategoryAllowsOcclusion(steps));
    EXPECT_FALSE(CategoryIgnoresTimeScale(steps));
    SetOptionCategoriesIgnoreTimeScale(true);
    EXPECT_TRUE(CategoryIgnoresTimeScale(steps));
    EXPECT_EQ(FindCategory(HashName("Menus"))->mParent, nullptr) << "it named itself";

    EXPECT_TRUE(CategoryAllowsDoppler(nullptr));
    EXPECT_FALSE(CategoryIgnoresTimeScale(nullptr));
    EXPECT_EQ(GetCategoryEnvironmentSend(nullptr), 0);
    EXPECT_EQ(DefaultMusicCategory(), 7u);
    EXPECT_EQ(DefaultMovieCategory(), 0x18c8fu);

    CategoryRef known = {.mNameHash = kMusic}, unknown = {.mNameHash = 1};
    EXPECT_EQ(ResolveCategory(known), FindCategory(kMusic));
    EXPECT_EQ(ResolveCategory(unknown), nullptr);
    EXPECT_EQ(unknown.mNameHash, 0u);
}

TEST_F(MixerStates, NoStateUndoesThePlayersVolume)
{
    PlayHum("Steps", 0.5f);
    EXPECT_NEAR(Hear(), 0.25f, kExact);
    ApplyVolumeOptions({1, 0.4f, 1, 1});
    EXPECT_NEAR(Hear(), 0.1f, kExact);
    PushMixerState(kQuiet, 0);
    EXPECT_NEAR(Hear(), 0.05f, kExact);
    ResetMixerStates();
    EXPECT_NEAR(Hear(), 0.1f, kExact);
}

TEST_F(MixerStates, FadeEvenlyAndTurnBackFromWhereTheyAre)
{
    PlayHum("Effects", 0.5f);
    RunFrames(103);
    ASSERT_TRUE(PushMixerState(kQuiet));
    const Mix down = RunFrames(50);
    EXPECT_EQ(std::adjacent_find(down.begin(), down.end(), [](f32 a, f32 b) { return std::fabs(a - b) > 2e-5f; }),
              down.end());
    EXPECT_NEAR(GetVolume(kEffects), 0.75f, kExact);
    EXPECT_NEAR(down.back(), 0.375f, 0.004f);
    EXPECT_NEAR(GetCategoryReverbSend(FindCategory(kEffects)), 0.75f, kExact);

    ASSERT_TRUE(PopMixerState(kQuiet));
    RunFrames(25);
    EXPECT_NEAR(GetVolume(kEffects), 0.875f, kExact);
    EXPECT_NEAR(HearAfter(30), 0.5f, kExact);
    EXPECT_FALSE(MixerUpdatedThisFrame()) << "nothing is computed once the fade is over";
}

TEST_F(MixerStates, MuteAndSoloFadeAndComeBack)
{
    PushMixerState(kSilent);
    AdvanceClocks(0); // a frame without time doesn't end a fade
    UpdateAllAudio();
    RunFrames(50);
    EXPECT_NEAR(GetVolume(HashName("Steps")), 0.25f, kExact);
    RunFrames(51);
    EXPECT_EQ(GetVolume(HashName("Steps")), 0);
    PopMixerState(kSilent);
    RunFrames(25);
    EXPECT_NEAR(GetVolume(kEffects), 0.25f, kExact);
    RunFrames(76);
    EXPECT_EQ(GetVolume(kEffects), 1);

    PushMixerState(kSolo, 2);
    RunFrames(50);
    EXPECT_NEAR(GetVolume(HashName("Menus")), 0.75f, kExact);
    RunFrames(151);
    EXPECT_EQ(GetVolume(HashName("Menus")), 0);
    EXPECT_EQ(GetVolume(kMusic), 1);
    PopMixerState(kSolo, 0);
    RunFrames();
    EXPECT_EQ(GetVolume(HashName("Menus")), 1);
}

TEST_F(MixerStates, LowerPriorityWaitsBelow)
{
    PushMixerState(kUrgent);
    PushMixerState(kQuiet, 0);
    RunFrames();
    EXPECT_FLOAT_EQ(GetVolume(kEffects), 0.1f);
    PopMixerState(kUrgent);
    RunFrames();
    EXPECT_EQ(GetVolume(kEffects), 0.5f);
}

TEST_F(MixerStates, SomeCountInPart)
{
    for (const f32 level : {0.2f, 0.5f, 1.0f, 0.5f})
    {
        SetMixerStateLevel(level, kQuiet);
        RunFrames(101);
        EXPECT_NEAR(GetVolume(kEffects), 1 - level / 2, kExact);
    }
    SetMixerStateLevel(0, kQuiet);
    EXPECT_FALSE(IsMixerStateActive(kQuiet));
}

TEST_F(MixerStates, StackCountsPushesAndRefusesWhatItCannotTake)
{
    EXPECT_FALSE(PushMixerState(kDefaultMixerState));
    EXPECT_FALSE(PushMixerState(HashName("Unknown")));
    EXPECT_FALSE(PopMixerState(kQuiet));
    for (u32 i = 0; i < 9; ++i)
    {
        EXPECT_TRUE(PushMixerState(kQuiet));
    }
    EXPECT_FALSE(PushMixerState(kUrgent));
    for (u32 i = 0; i < 8; ++i)
    {
        EXPECT_TRUE(PopMixerState(kQuiet));
    }
    EXPECT_TRUE(IsMixerStateActive(kQuiet));
    SetMixerStateActive(true, kQuiet);
    SetMixerStateActive(false, kQuiet);
    EXPECT_FALSE(IsMixerStateActive(kQuiet));
}

TEST_F(MixerStates, TimedOnesLeaveInGameTimeAndReplaceEachOther)
{
    PushMixerState(kBlast);
    EXPECT_FALSE(PopMixerState(kBlast));
    gFrameTimer.mPaused = true;
    RunFrames(100);
    EXPECT_FLOAT_EQ(GetVolume(kEffects), 0.1f) << "fades go on in a pause";
    gFrameTimer.mPaused = false;
    RunFrames(29);
    EXPECT_TRUE(IsMixerStateActive(kBlast));
    RunFrames(2);
    EXPECT_EQ(GetVolume(kEffects), 1);

    PushMixerState(kBlast);
    PushMixerState(kFlash);
    EXPECT_FALSE(IsMixerStateActive(kBlast));
    RunFrames(12);
    EXPECT_EQ(GetVolume(kEffects), 1);
}

TEST_F(MixerStates, MessagesPushAndPopAndCheckpointsKeepTheStack)
{
    MixerPresetPayload payload = {kQuiet, 0};
    EntityMessage message = {.mId = MessageId::QueueMixerPreset, .mPayloadSize = sizeof(payload), .mPayload = &payload};
    HandleEngineSystemMessage(message);
    PushMixerState(kUrgent);
    ChunkFileWriter saved;
    SaveMixerStates(saved);

    message.mId = MessageId::UnqueueMixerPreset;
    HandleEngineSystemMessage(message);
    EXPECT_FALSE(IsMixerStateActive(kQuiet));
    UnloadLevelAudio();
    EXPECT_FALSE(IsMixerStateActive(kUrgent));
    PushMixerState(kSolo);

    MemoryStream stream(saved.Finish());
    ASSERT_TRUE(CheckStreamHeader(stream) && DispatchStateChunk(stream));
    EXPECT_TRUE(IsMixerStateActive(kQuiet));
    EXPECT_FALSE(IsMixerStateActive(kSolo));
    RunFrames();
    EXPECT_FLOAT_EQ(GetVolume(kEffects), 0.1f);
}

TEST_F(MixerStates, BringTheirEnvironmentAndTheirDucking)
{
    EffectChain half;
    half.mBlocks.GrowAndAppend(LimiterParameters{.mOutputGain = 0.5f});
    StoreEffectChain(HashName("Half"), half);
    PlayHum("Effects", 0.5f);
    RunFrames(101);

    CompressorParameters compressor;
    PushMixerState(kCave, 1);
    EXPECT_FALSE(TopMixerStateUsesDucking());
    EXPECT_NEAR(HearAfter(50), 0.375f, 0.005f);
    GetCompressorSettings(compressor);
    EXPECT_NEAR(compressor.mThreshold, 0.7f, kExact);

    SetCompressorSettings({.mThreshold = 0.1f}, 1); // from where it is
    RunFrames(50);
    GetCompressorSettings(compressor);
    EXPECT_NEAR(compressor.mThreshold, 0.4f, kExact);
    EXPECT_NEAR(Hear(), 0.25f, kExact);

    PopMixerState(kCave, 0);
    GetCompressorSettings(compressor);
    EXPECT_EQ(compressor.mThreshold, 0.4f) << "without a fade at once";
    EXPECT_NEAR(Hear(), 0.5f, kExact);
}

TEST_F(MixerStates, KeySoundDucksAllOthers)
{
    // The key is only on the left, so the right speaker has only the ducked sound.
    Samples key = MakeConstant(0.9f, 2 * 10 * kAudioPassFrames);
    for (size_t i = 1; i < key.size(); i += 2)
    {
        key[i] = 0;
    }
    SoundEventSettings ducks = kFlat;
    ducks.mFlags |= kSoundDucksOthers;
    const NameHash wave = AddWave("Key", key, false, MakePcmFormat(2, kAudioRate));
    SoundEvent *event = AddEvent("Key", {AddSample("Key", {.mWave = wave})}, ducks);
    constexpr f32 kHum = 0.0625f;
    PlayHum("Effects", kHum);
    RunFrames(102);

    PlaySound({event});
    const Mix mix = RunFrames(20);
    constexpr u32 kLookAhead = 24, kKeyEnd = 10 * kAudioPassFrames;
    const auto gainAt = [&](u32 frame) { return mix[2 * (frame + kLookAhead) + 1] / kHum; };
    EXPECT_GT(gainAt(5), 0.7f);
    EXPECT_NEAR(gainAt(35), 0.6447f, 0.001f) << "in the same pass as the key";
    EXPECT_NEAR(gainAt(kKeyEnd - 10), 0.6447f, 0.001f);
    EXPECT_NEAR(mix[2 * 2000], 0.9f + 0.6447f * kHum, 0.001f) << "the key itself isn't ducked";
    EXPECT_LT(gainAt(kKeyEnd + 1000), 0.9f);
    EXPECT_NEAR(gainAt(kKeyEnd + 3350), 1, 0.001f);

    PushMixerState(kCave, 0);
    PlaySound({event});
    EXPECT_NEAR(HearAfter(5), kHum, kExact);
}

TEST_F(MixerStates, LimiterOfTheDataHoldsLoudSoundsBelowFullScale)
{
    const Samples sine = MakeSine(100, kAudioPassFrames);
    const SoundChild sample = AddSample("Sine", {.mWave = AddWave("Sine", sine, true), .mLoops = true});
    RunFrames(102);
    const SoundHandle sound = Play(AddEvent("Sine", {sample}, kFlatLoop));

    const Mix quiet = RunFrames(2);
    for (u32 frame = 0; frame < kAudioPassFrames; ++frame)
    {
        ASSERT_NEAR(quiet[2 * (frame + 24)], sine[frame] / 32768.0f, 1e-6f) << frame;
    }

    SetSoundVolume(sound, 4);
    EXPECT_LE(GetPeak(RunFrames(10)), 1);
    EXPECT_NEAR(GetPeak(RunFrames(10)), 2 / 2.3f, 0.01f) << "turned down with some room to spare, not cut off";
}

TEST_F(MixerStates, FocusMutesAndUnmutesUnlessThePlayerHasMuted)
{
    PlayHum("Effects", 0.25f);
    PlayHum("master", 0.25f);
    gWindowHooks.mMuteInBackground(true);
    EXPECT_EQ(Hear(), 0);
    PlayHum("Music", 0.25f); // begins muted
    EXPECT_EQ(GetPeak(RunFrames(2)), 0);
    gWindowHooks.mMuteInBackground(false);
    EXPECT_NEAR(Hear(), 0.75f, kExact);

    static std::u16string sPrinted;
    const ConsoleSink before = SetConsoleRedirect([](const char16_t *line) { return sPrinted = line, true; });
    MuteCommand();
    EXPECT_EQ(sPrinted, u"Mute on");
    gWindowHooks.mMuteInBackground(true);
    gWindowHooks.mMuteInBackground(false);
    EXPECT_EQ(Hear(), 0);
    MuteCommand();
    EXPECT_EQ(sPrinted, u"Mute off");
    SetConsoleRedirect(before);
    EXPECT_NEAR(Hear(), 0.75f, kExact);

    ASSERT_TRUE(SplitCommandLine("Gravecall -mute", nullptr));
    Restart(2);
    FreeCommandLine();
    gWindowHooks.mMuteInBackground(false);
    EXPECT_TRUE(IsSoundMuted());
}

void WriteZeros(Stream &stream, u32 count)
{
    const u8 zeros[64] = {};
    WriteStreamBytes(stream, count, zeros);
}

/// Half the master volume, and one category without sends that the default state sets to a quarter.
void WriteOldMixer(Stream &stream, u32 version)
{
    const auto writeSettings = [&](f32 volume)
    {
        WriteStreamF32(stream, volume);
        const u32 send = version >= 13 ? 4 : 1;
        WriteZeros(stream, 11 + (version >= 1) + (version >= 3) * (send + 1) + (version >= 4) * 2);
        WriteZeros(stream, (version == 5) * 4 + (version >= 7) * send);
    };
    WriteStreamF32(stream, 0.5f);
    if (version >= 9)
    {
        WriteRecord(stream, EffectParameters(LimiterParameters()));
    }
    if (version >= 10)
    {
        WriteRecord(stream, EffectParameters(CompressorParameters()));
    }
    WriteStreamU32(stream, 1);
    WriteStreamString(stream, "Effects");
    WriteStreamString(stream, "");
    writeSettings(0.5f);
    WriteStreamU32(stream, 1);
    WriteStreamString(stream, "default");
    WriteStreamU32(stream, 0);
    WriteStreamU32(stream, 1);
    WriteStreamString(stream, "Effects");
    WriteStreamU32(stream, kEffects);
    writeSettings(0.25f);
    WriteZeros(stream, (version >= 2) * 13 + (version >= 6) * 4 + (version == 8) * 4 + (version >= 11));
    WriteZeros(stream, (version >= 12) * 12 + (version >= 14) * 4);
}

TEST_F(MixerStates, EveryVersionIsReadToItsEndButNoSecondMixer)
{
    for (u32 version = 0; version <= 14; ++version)
    {
        SCOPED_TRACE(version);
        MemoryStream written;
        WriteOldMixer(written, version);
        const Span<const u8> bytes = written.GetData();
        MemoryStream second(bytes), cut(bytes.mData, bytes.mCount - 1), whole(bytes);
        EXPECT_TRUE(ReadMixerChunk({.mVersion = version}, second)) << "it is left out, which is no fault";
        Restart(2);
        EXPECT_FALSE(ReadMixerChunk({.mVersion = version}, cut));
        EXPECT_EQ(FindCategory(kEffects), nullptr);

        ASSERT_TRUE(ReadMixerChunk({.mVersion = version}, whole));
        EXPECT_EQ(whole.GetPosition(), bytes.mCount);
        EXPECT_EQ(GetVolume(kEffects), 0.125f);
        EXPECT_EQ(GetCategoryReverbSend(FindCategory(kEffects)), version >= 3 ? 0 : 1);
        EXPECT_EQ(GetCategoryEnvironmentSend(FindCategory(kEffects)), version >= 7 ? 0 : 1);
    }
}
}
}
