#include "data/fort/hazards.h"

#include "core/text/name_hash.h"
#include "data/data_set.h"
#include "data/fort/fort_objectives.h"
#include "data/fort/fort_plan.h"
#include "data/fort/sap.h"
#include "entity/core/entity_record.h"
#include "game/objects/damage_volume.h"
#include "game/objects/markup_volume.h"

namespace Kovra
{
static constexpr EntityId kFlamesId = 2092, kDarkId = 2091, kRavineId = 2090;

/// Only who climbs into a brazier is burnt, not who stands beside it.
static void WriteFlames(Stream &file)
{
    constexpr f32 kRadius = 0.2f; // metres
    MultiDamageVolume flames(kFlamesId);
    flames.mDamage = 8;
    flames.mInterval = 0.5f;
    flames.mDamageType = HashName("Fire");
    for (const PlanLamp &lamp : GetFortLamps())
    {
        if (lamp.mKind == LampKind::Brazier)
        {
            flames.mVolume.AddShape(new VolumeSphere(lamp.mPlace, kRadius));
        }
    }
    WriteEntityChunk(flames, 0, file);
}

/// Whoever falls from the bridge is dead, even if he slides down a slope and lands softly.
static void WriteRavine(Stream &file)
{
    constexpr PlanBox kDepth = {-90, 90, -42, -18, -45, -12};
    MultiDamageVolume ravine(kRavineId);
    ravine.mShapeFlags |= MultiDamageVolume::IsLethal;
    ravine.mDamageType = HashName(kCrushing);
    ravine.mVolume.AddShape(MakeVolume(kDepth));
    WriteEntityChunk(ravine, 0, file);
}

/// The old tunnel below the yard.
static void AddDark(DataSet &data, Stream &file)
{
    constexpr char kCategory[] = "Markup", kName[] = "Dark";
    constexpr PlanBox kTunnel = {0.4f, 8, 9.3f, 13, -3.3f, -0.9f};
    const BlueprintAttributeData isHardToSee = BlueprintAttributeData::Bool(MarkupVolume::kHidesCharacters, true);
    data.AddBlueprint(kCategory, {HashName(kName), 0, {&isHardToSee, 1}});

    MarkupVolume dark(kDarkId);
    dark.mBlueprintCategory = HashName(kCategory);
    dark.mBlueprintName = HashName(kName);
    dark.mShapes.AddShape(MakeVolume(kTunnel));
    WriteEntityChunk(dark, 0, file);
}

void AddHazards(DataSet &data, Stream &file)
{
    WriteFlames(file);
    WriteRavine(file);
    AddDark(data, file);
}
}
