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

/// A player's heartbeat, in beats a minute. After a walk players can hold their breath at once, after a sprint only
/// some seconds later. The rate recovers faster the lower they are.
static constexpr BreathRow kBreath[] = {
    {BreathAttribute::kRestingRate, 65},    // at rest
    {BreathAttribute::kLowestRate, 52},     // lowest, while concentrating
    {BreathAttribute::kFocusStart, 80},     // concentrates from the start if below this
    {BreathAttribute::kFocusEnd, 105},      // stops concentrating from here on
    {BreathAttribute::kHighestStart, 110},  // can begin to hold the breath if below this
    {BreathAttribute::kHighestHold, 125},   // must breathe from here on
    {BreathAttribute::kRunningRate, 105},   // running
    {BreathAttribute::kSprintingRate, 150}, // sprinting
    {BreathAttribute::kRunningRise, 5},     // a second, while running
    {BreathAttribute::kSprintingRise, 9},   // a second, while sprinting
    {BreathAttribute::kFalls[0], 5},        // recovery a second: standing, crouched, prone
    {BreathAttribute::kFalls[1], 7},
    {BreathAttribute::kFalls[2], 9},
    {BreathAttribute::kLargestHit, 30}, // most that a hit adds; otherwise as much as the health it takes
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
