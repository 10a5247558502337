#include "data/level/level_sounds.h"

#include "audio/space/ambient_zones.h"
#include "audio/space/reverb_blend.h"
#include "audio/space/reverb_zones.h"
#include "core/text/name_hash.h"
#include "data/sounds/game_sounds.h"
#include "entity/classes/effects/sound_controller.h"
#include "entity/core/entity_record.h"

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
    WritePhononChunk(file, {fires.data(), u32(fires.size())});
    WriteAmbientZoneChunk(file, {HashName(kBreezeSound)}, {});

    constexpr NamedReverbPreset kOpenAir = {"Level.OpenAir", {-1000, -700, 0, 1.4f, 0.5f, -1200, 0.08f, -1400}};
    WriteReverbPresetChunk(file, {&kOpenAir, 1});
    const ReverbZoneData everywhere = {{.mId = 1, .mPreset = HashName(kOpenAir.mName), .mIsDefault = true}};
    WriteReverbZoneChunk(file, {&everywhere, 1});
}

void WriteSwitchedSound(Stream &file, EntityId id, u32 phonon)
{
    SoundController controller(id);
    controller.mPhonon = phonon;
    controller.SetEntityEnabled(false);
    WriteEntityChunk(controller, 0, file);
}
}
