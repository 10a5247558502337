#include "data/fort/currents.h"

#include "data/fort/fort_plan.h"
#include "data/level/blocks.h"
#include "data/level/wind.h"
#include "entity/classes/effects/affectors.h"
#include "entity/classes/volumes/conveyor.h"
#include "entity/core/entity_record.h"

namespace Kovra
{
static constexpr EntityId kWindId = 2096, kBrookId = 2097, kDraughtId = 2094, kHeatId = 2093;

void WriteCurrents(Stream &file)
{
    WriteWind(file, kWindId, {1.1f, 0, 0.5f}); // with the breeze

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
    if (brook.mBoxes.GrowAndAppend({GetWorldBounds({bed.x - 12, bed.x + 12, bed.z - 2, bed.z + 2, -25, -21.5f}), {}}))
    {
        WriteEntityChunk(brook, 0, file);
    }
}
}
