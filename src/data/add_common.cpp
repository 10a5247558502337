#include "data/data_set.h"

#include "core/text/name_hash.h"
#include "data/level/wind.h"
#include "game/characters/damage_event.h"
#include "game/weapons/weapon_attributes.h"
#include "render/core/view.h"
#include "render/materials/material_file.h"
#include "render/materials/material_shaders.h"
#include "render/screen/tone_mapping.h"
#include "resources/chunks/chunk_file_writer.h"
#include "resources/data_names.h"

namespace Kovra
{
/// Exposure for dusk: bright enough to see in little light, but dark places still look dark and the sunset bright. The
/// fort's views measure from 0.04 in the hall to 0.11 towards the sun.
static void AddViewTuning(DataSet &data)
{
    const ViewTuningBlock tuning = {.mKeyValue = 0.095f,
                                    .mAdaptationRate = 1.2f,
                                    .mMinLuminance = 0.05f,
                                    .mMaxLuminance = 0.14f,
                                    .mWhitePoint = 2.5f,
                                    .mBlackLevel = 0.004f};
    DynamicArray<BlueprintAttributeData> attributes;
    DescribeViewTuning(tuning, attributes);
    data.AddBlueprint(kViewTuningCategory, {kViewTuningBlueprint, 0, {attributes.begin(), attributes.GetCount()}});
}

/// Adds what every level needs.
void AddCommon(DataSet &data)
{
    ChunkFileWriter &file = data.File(Names::kCommonFile);
    MaterialRecord plain;
    plain.mHash = kDefaultMaterial;
    plain.mAlbedoModifier = {0.5f, 0.5f, 0.5f};
    WritePlainMaterials(file, {&plain, 1});
    // For materials whose key doesn't say what they need. For all others the program finds the cheapest shader itself.
    constexpr KeyedShader kShaders[] = {{0, "General"}, {kShaderKeyModel, "General"}};
    WriteMaterialShaders(file, kShaders);

    data.AddBlueprint("damagetype", {HashName("Base")});
    // Types of damage that the program itself causes. Over the network, a type is sent as its index in this list.
    for (const NameHash type :
         {HashName("Fall"), HashName("Fire"), kUnbandedDamage, kWeakPartDamage, kScopedWeakPartDamage})
    {
        data.AddBlueprint("damagetype", {type, HashName("Base")});
    }
    AddViewTuning(data);
    AddWindBlueprints(data);
}
}
