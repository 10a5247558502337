#include "data/fort/hazards.h"

#include "core/text/name_hash.h"
#include "data/data_set.h"
#include "data/fort/fort_objectives.h"
#include "data/fort/fort_plan.h"
#include "data/level/hazards.h"
#include "entity/core/entity_record.h"
#include "game/objects/markup_volume.h"

namespace Kovra
{
static constexpr EntityId kFlamesId = 2092, kDarkId = 2091, kRavineId = 2090;

/// Characters in the old tunnel below the yard are hard to see.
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
    WriteFlames(file, kFlamesId, GetFortLamps());
    WriteRavine(file, kRavineId, {-90, 90, -42, -18, -45, -12});
    AddDark(data, file);
}
}
