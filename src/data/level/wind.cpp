#include "data/level/wind.h"

#include "core/text/name_hash.h"
#include "data/data_set.h"
#include "effects/world/affectors.h"
#include "entity/core/entity_record.h"
#include "game/objects/wind_affector.h"

namespace Kovra
{
static constexpr NameHash kUsual = HashName("Gusts");

void WriteWind(Stream &file, EntityId id, const Vector3 &direction)
{
    WindAffector wind(id);
    wind.mBlueprintCategory = kWindCategory;
    wind.mBlueprintName = kUsual;
    wind.mDirection = direction;
    WriteEntityChunk(wind, 0, file);
}

void AddWindBlueprints(DataSet &data)
{
    struct Row
    {
        NameHash mName;
        f32 mMean, mDeviation, mGust; // metres a second
        f32 mInterval;                // seconds
    };
    // For each metre a second, a rifle bullet drifts by 5 cm over 60 metres.
    constexpr Row kRows[] = {{kUsual, 0.3f, 0.3f, 3.5f, 14},
                             {kWindsByStrength[0], 1.5f, 0.5f, 3, 14},
                             {kWindsByStrength[1], 4.5f, 1, 7, 12},
                             {kWindsByStrength[2], 8, 1.5f, 11, 10}};
    for (const Row &row : kRows)
    {
        const BlueprintAttributeData gusts[] = {
            BlueprintAttributeData::Float(WindAttribute::kMeanStrength, row.mMean),
            BlueprintAttributeData::Float(WindAttribute::kDeviation, row.mDeviation),
            BlueprintAttributeData::Float(WindAttribute::kGustStrength, row.mGust),
            BlueprintAttributeData::Float(WindAttribute::kGustInterval, row.mInterval),
            BlueprintAttributeData::Float(WindAttribute::kGustChance, 0.6f),
            BlueprintAttributeData::Float(WindAttribute::kGustHoldMin, 1),
            BlueprintAttributeData::Float(WindAttribute::kGustHoldMax, 3.5f)};
        data.AddBlueprint("Wind", {row.mName, 0, gusts});
    }
}
}
