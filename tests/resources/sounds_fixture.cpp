#include "audio/mixer/mixer_data.h"
#include "audio/sounds/play_sound.h"
#include "audio/sounds/sound_chunks.h"
#include "resources/chunks/chunk_file_writer.h"
#include "tests/resources/reader_fixtures.h"

namespace Kovra
{
static void WriteMixer(ChunkFileWriter &file)
{
    const CategoryData categories[] = {{"code_Effects"}, {"Effects", "code_Effects"}};
    const CategoryChange changes[] = {{HashName("Effects"), {.mVolume = 0.5f}}};
    const MixerStateData states[] = {{"default", changes}, {"Quiet", changes}};
    WriteMixerChunk(file, {.mCategories = categories, .mStates = states});
}

static void WriteSounds(ChunkFileWriter &file)
{
    WriteMixer(file);
    WriteDefaultSoundLimitChunk(file, 4);
    WriteSoundSampleChunk(file, "Sample", {.mWave = HashName("wave")});
    const SoundChild children[] = {{HashName("Sample")}, {HashName("Inner"), true}};
    WriteSoundEventChunk(file, {.mName = "Inner", .mChildren = children});

    FadeCurve table;
    AddCurvePoint(table, 0, 1);
    AddCurvePoint(table, 10, 0);
    const SoundEventSettings settings = {
        .mSelection = ChildSelection::AllDrifting, .mIntroEvent = HashName("Inner"), .mMixerState = HashName("Quiet")};
    WriteSoundEventChunk(file, {"Outer", "Effects", children, settings, &table});
    WriteSoundEventAliasChunk(file, "Alias", HashName("Outer"));
}

static void StartSounds()
{
    RegisterMixerReaders();
    RegisterSoundReaders();
    InitMixerAndMute();
    InitSounds();
}

static void PlayAndClear()
{
    PlaySound({FindSoundEvent(HashName("Alias"))});
    UpdateMixerStates();
    UpdateSounds();
    ShutdownSounds();
    ReleaseMixer();
    StartSounds();
}

ReaderFixture Fixture_Sounds()
{
    return {StartSounds, WriteSounds, PlayAndClear};
}
}
