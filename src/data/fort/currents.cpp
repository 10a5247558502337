#include "data/fort/currents.h"

#include "core/text/name_hash.h"
#include "data/data_set.h"
#include "data/fort/fort_plan.h"
#include "data/level/blocks.h"
#include "data/name_for_hash.h"
#include "entity/classes/effects/affectors.h"
#include "entity/classes/volumes/conveyor.h"
#include "entity/core/entity_record.h"
#include "game/objects/wind_affector.h"

namespace Kovra
{
static constexpr EntityId kWindId = 2096, kBrookId = 2097, kDraughtId = 2094, kHeatId = 2093;
static constexpr NameHash kGusts = HashName("FortGusts");

void WriteCurrents(Stream &file)
{
    WindAffector wind(kWindId);
    wind.mBlueprintCategory = kWindCategory;
    wind.mBlueprintName = kGusts;
    wind.mDirection = {1.1f, 0, 0.5f}; // that of the breeze
    WriteEntityChunk(wind, 0, file);

    const AirAffector draught(kDraughtId);
    WriteEntityChunk(draught, 0, file);
    ParticleAffector heat(kHeatId); // over the great lamp
    if (SphereAffector *sphere = heat.GetRecord())
    {
        sphere->mCentre = kFortLamp;
        sphere->mRadius = 1.5f;
    }
    WriteEntityChunk(heat, 0, file);

    ConveyorForceField brook(kBrookId);
    brook.mVelocity = {0.9f, 0, 0};
    const Vector3 &bed = kFortRavine;
    if (brook.mBoxes.GrowAndAppend({GetWorldBounds({bed.x - 12, bed.x + 12, bed.z - 2, bed.z + 2, -29, -25.5f}), {}}))
    {
        WriteEntityChunk(brook, 0, file);
    }
}

void AddWindBlueprint(DataSet &data)
{
    const auto make = [](NameHash name, f32 value)
    {
        BlueprintAttributeData attribute = BlueprintAttributeData::Float("", value);
        attribute.mName = name;
        return attribute;
    };
    const BlueprintAttributeData gusts[] = {make(WindAttribute::kMeanStrength, 0.3f),
                                            make(WindAttribute::kDeviation, 0.3f),
                                            make(WindAttribute::kGustStrength, 3.5f),
                                            make(WindAttribute::kGustInterval, 14),
                                            make(WindAttribute::kGustChance, 0.6f),
                                            make(WindAttribute::kGustHoldMin, 1),
                                            make(WindAttribute::kGustHoldMax, 3.5f)};
    data.AddBlueprint(NameForHash("", kWindCategory).mText, {kGusts, 0, gusts});
}
}
