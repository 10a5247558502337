#include "audio/audio.h"
#include "audio/space/ambience.h"
#include "audio/space/ambient_zones.h"
#include "audio/space/phonon_chunk.h"
#include "audio/space/reverb_blend.h"
#include "audio/space/reverb_zones.h"
#include "resources/chunks/chunk_file_writer.h"
#include "tests/resources/reader_fixtures.h"

namespace Kovra
{
static void WriteZones(ChunkFileWriter &file)
{
    constexpr Bounds kBox = {{-1, 1}, {-2, 2}, {-3, 3}};
    VolumeShapeSet shapes;
    shapes.AddShape(new VolumeSphere({}, 2));
    const PhononData phonons[] = {{7, HashName("Fire"), {.mFlags = kPhononStartsActive | kPhononHasZone}, &shapes}};
    WritePhononChunk(file, phonons);

    const AmbientZone zones[] = {{.mSample = 1, .mInnerBox = kBox, .mOuterBox = kBox, .mShapes = &shapes},
                                 {.mSample = 2, .mShape = AmbientShape::Sphere},
                                 {.mSample = 3, .mShape = AmbientShape::Cylinder}};
    WriteAmbientZoneChunk(file, {4}, zones);

    const NamedReverbPreset presets[] = {{"Hall", {-1000}}};
    WriteReverbPresetChunk(file, presets);
    const ZoneShape boxes[] = {{kBox}, {kBox, {0, 1, 0, 0}}};
    const ReverbZoneData rooms[] = {{{1, HashName("Hall")}, boxes}, {{2, HashName("Hall")}, boxes}};
    WriteReverbZoneChunk(file, rooms);
}

static void UseAndClear()
{
    UpdatePhonons();
    UpdateAmbientZones();
    UpdateReverbZones();
    AdvanceReverbBlend();
    ResetPhononRegistry();
    ClearAmbientZones();
    ClearReverbZones();
    ReleaseReverb();
}

static void Start()
{
    RegisterAudioReaders();
    ClearAmbientZones(); // of the saved state's fixture
}

ReaderFixture Fixture_SoundZones()
{
    return {Start, WriteZones, UseAndClear};
}
}
