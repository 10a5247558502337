#include "core/text/name_hash.h"
#include "data/data_set.h"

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
    {0xACDB004C, 65},  // at rest
    {0xE024C71B, 52},  // the least, while he concentrates
    {0x64D6A140, 80},  // below it he concentrates from the start
    {0x8FBD7927, 105}, // and above it no longer
    {0x672863C3, 110}, // at most, to begin to hold his breath
    {0xAD94006A, 125}, // at which he must breathe
    {0xA12F81C7, 105}, // running
    {0x58E1215E, 150}, // sprinting
    {0xCA08354E, 5},   // a second, running
    {0xB2A4EC77, 9},   // a second, sprinting
    {0x76FE3971, 5},   // back to rest: standing, crouched, prone
    {0x74EEDC5A, 7},
    {0x9A4A7DB5, 9},
};

void AddBreath(DataSet &data)
{
    constexpr NameHash kTunings[] = {0x0C00AA26, 0xD037B7DA}; // the second one for matches
    DynamicArray<BlueprintAttributeData> attributes;
    for (const BreathRow &row : kBreath)
    {
        BlueprintAttributeData attribute = BlueprintAttributeData::Float("", row.mValue);
        attribute.mName = row.mAttribute;
        attributes.GrowAndAppend(attribute);
    }
    for (const NameHash tuning : kTunings)
    {
        data.AddBlueprint("Player", {tuning, 0, {attributes.GetData(), attributes.GetCount()}});
    }
}
}
