/*
 * Writes the sound chunks of a level: point sources, repeated sounds, and the zones for background
 * air and echo. WriteLevelSounds puts down a default, with fires from the plan's braziers and a
 * single open-air zone, by calling WriteSoundRooms without rooms. A level with rooms can call
 * WriteSoundRooms again with its own list. WriteSwitchedSound adds an entity for a phonon that
 * messages turn on and off.
 */
#include "data/level/level_sounds.h"

#include "audio/space/ambient_zones.h"
#include "audio/space/reverb_zones.h"
#include "core/text/name_hash.h"
#include "data/sounds/game_sounds.h"
#include "entity/classes/effects/sound_controller.h"
#include "entity/core/entity_record.h"

#include <algorithm>

namespace Kovra
{
PhononData MakePhonon(const char *event, const Vector3 &place, f32 range)
{
    return {.mEvent = HashName(event),
            .mSettings = {.mFlags = kPhononStartsActive | kPhononWaitsForListener | kPhononHasOuterRadius,
                          .mPosition = place,
                          .mMinDistance = 0.3f,
                          .mRadius = range,
                          .mOuterRadius = range + 2}};
}

std::vector<PhononData> MakeFirePhonons(Span<const PlanLamp> lamps)
{
    std::vector<PhononData> fires;
    for (const PlanLamp &lamp : lamps)
    {
        if (lamp.mKind == LampKind::Brazier)
        {
            fires.push_back(MakePhonon(kFireSound, lamp.mPlace, kFireSoundRange));
        }
    }
    return fires;
}

void WriteLevelSounds(Stream &file, const LevelPlan &plan)
{
    const std::vector<PhononData> fires = MakeFirePhonons(plan.mLamps);
    WritePhononChunk(file, fires);
    constexpr NamedReverbPreset kOpenAir = {"Level.OpenAir", {-1000, -700, 0, 1.4f, 0.5f, -1200, 0.08f, -1400}};
    WriteSoundRooms(file, kBreezeSound, kOpenAir, {});
}

void WriteRepeatedSound(Stream &file, const char *name, const std::vector<Signal> &takes, f32 range, f32 volume,
                        const SoundRange &pause)
{
    // The volume and pitch ranges vary the takes, so a short list of them doesn't sound
    // mechanical. At a range of 30 m the falloff is made from 5 and 30.
    const FadeCurve falloff = MakeFalloff(range / 6, range);
    const SoundEventSettings settings = {.mFlags = kSoundOcclusion | kSoundReverb | kSoundEnvironment | kSoundRestarts,
                                         .mLooping = true,
                                         .mVolume = {0.5f * volume, volume},
                                         .mPitch = {0.85f, 1.1f},
                                         .mDelay = pause};
    WriteComputedSound(file, {name, kSceneryCategory, {}, settings, &falloff}, takes);
}

static Bounds Widened(Bounds box, f32 margin)
{
    for (u32 axis = 0; axis < 3; ++axis)
    {
        box[axis] = {box[axis].mMin - margin, box[axis].mMax + margin};
    }
    return box;
}

void WriteSoundRooms(Stream &file, const char *air, const NamedReverbPreset &open, Span<const SoundRoom> rooms)
{
    constexpr f32 kHalfAWall = 0.3f; // metres
    std::vector<AmbientZone> airs;
    std::vector<ZoneShape> shapes;
    std::vector<NamedReverbPreset> presets = {open}; // the first one of a name is used
    std::vector<NameHash> reverbs;
    for (const SoundRoom &room : rooms)
    {
        if (room.mReverb)
        {
            // Reaches into the walls, so the echo doesn't break off right at their faces.
            shapes.push_back({Widened(room.mInside, kHalfAWall)});
            reverbs.push_back(HashName(room.mReverb->mName));
            // Compares with the name pushed just above, so the order of these two steps matters. A
            // room that shares a preset name, with another room or with the open air, adds no
            // second preset.
            const auto isSame = [&](const NamedReverbPreset &preset)
            { return HashName(preset.mName) == reverbs.back(); };
            if (std::ranges::none_of(presets, isSame))
            {
                presets.push_back(*room.mReverb);
            }
        }
        if (room.mAir)
        {
            // Ids count from 1, as the size is read before the zone is added.
            airs.push_back({.mId = static_cast<u32>(airs.size()) + 1,
                            .mSample = HashName(room.mAir),
                            .mPriority = 1,
                            .mInnerBox = room.mInside,
                            .mOuterBox = Widened(room.mInside, room.mFade)});
        }
    }
    WriteAmbientZoneChunk(file, {HashName(air)}, airs);
    WriteReverbPresetChunk(file, presets);
    std::vector<ReverbZoneData> zones = {{{.mId = 1, .mPreset = HashName(open.mName), .mIsDefault = true}}};
    for (u32 i = 0; i < shapes.size(); ++i)
    {
        // Id 1 belongs to the default zone, which has no shape. The zone points into shapes, so
        // this must wait until shapes is complete: a later push_back could move its elements.
        zones.push_back({{.mId = i + 2, .mPreset = reverbs[i]}, {&shapes[i], 1}});
    }
    WriteReverbZoneChunk(file, zones);
}

void WriteSwitchedSound(Stream &file, EntityId id, u32 phonon)
{
    SoundController controller(id);
    controller.mPhonon = phonon;
    controller.SetEntityEnabled(false);
    WriteEntityChunk(controller, 0, file);
}
}
