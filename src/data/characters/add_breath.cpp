#include "data/data_set.h"
#include "game/characters/breath_attributes.h"

namespace Kovra
{
namespace
{
struct BreathRow
{
    NameHash mAttribute;
    f32 mValue;
};
}

/// A player's heart, in beats a minute. At a walk he can hold his breath at once; after a sprint he has to wait for
/// some seconds. It falls faster the lower he is.
static constexpr BreathRow kBreath[] = {
    {BreathAttribute::kRestingRate, 65},    // at rest
    {BreathAttribute::kLowestRate, 52},     // the least, while he concentrates
    {BreathAttribute::kFocusStart, 80},     // below it he concentrates from the start
    {BreathAttribute::kFocusEnd, 105},      // and above it no longer
    {BreathAttribute::kHighestStart, 110},  // at most, to begin to hold his breath
    {BreathAttribute::kHighestHold, 125},   // at which he must breathe
    {BreathAttribute::kRunningRate, 105},   // running
    {BreathAttribute::kSprintingRate, 150}, // sprinting
    {BreathAttribute::kRunningRise, 5},     // a second, running
    {BreathAttribute::kSprintingRise, 9},   // a second, sprinting
    {BreathAttribute::kFalls[0], 5},        // back to rest: standing, crouched, prone
    {BreathAttribute::kFalls[1], 7},
    {BreathAttribute::kFalls[2], 9},
    {BreathAttribute::kLargestHit, 30}, // by how much a hit quickens it, at most: by as much as it takes of his health
};

void AddBreath(DataSet &data)
{
    constexpr NameHash kTunings[] = {kBreathTuning, kMatchBreathTuning};
    DynamicArray<BlueprintAttributeData> attributes;
    for (const BreathRow &row : kBreath)
    {
        attributes.GrowAndAppend(BlueprintAttributeData::Float(row.mAttribute, row.mValue));
    }
    for (const NameHash tuning : kTunings)
    {
        data.AddBlueprint("Player", {tuning, 0, attributes});
    }
}
}
