#include "data/data_set.h"
#include "data/people/clip_sets.h"
#include "game/moves/interaction_attributes.h"
#include "game/moves/locomotion/locomotion_tuning.h"

namespace Kovra
{
// What soldiers climb over, and where their clips take them.

namespace
{
/// The room that something needs, as seen from the wall's front: x along the wall, y down, z into it.
struct RoomRow
{
    const char *mName;
    Bounds mBox;
};

struct InteractionRow
{
    const char *mName;
    f32 mStandOff; // from the wall, where the clip begins
    f32 mForward;  // the clip's own way
    f32 mUp;
};
}

static constexpr RoomRow kRooms[] = {
    {"VaultLanding", {{-0.3f, 0.3f}, {-1.7f, -0.3f}, {0, 0.6f}}},
    {"Vault", {{-0.4f, 0.4f}, {-2, 0}, {0, 1}}}, // friends may stand beside him
    {"VaultRunning", {{-0.4f, 0.4f}, {-2, 0}, {0, 1.2f}}},
    {"Mantle", {{-0.35f, 0.35f}, {-3, -1.35f}, {0.1f, 0.9f}}},
    {"Climb", {{-0.3f, 0.3f}, {-1.6f, -0.15f}, {0.1f, 0.8f}}}, // above the edge
    {"ClimbWay", {{-0.3f, 0.3f}, {-1, -0.1f}, {-0.5f, -0.05f}}},
};

static constexpr InteractionRow kInteractions[] = {
    {"VaultInteraction", 0.45f, 1.75f, 0},
    {"MantleInteraction", 0.45f, 0.95f, 1.18f}, // the height that vaults are measured from
    {"ClimbLowInteraction", 0.45f, 0.95f, 2},
    {"ClimbHighInteraction", 0.45f, 0.95f, 2.5f},
    {"StealthKillInteraction", 0.62f, 0, 0},
};

void AddInteractions(DataSet &data)
{
    using Data = BlueprintAttributeData;
    const auto add = [&](NameHash name, Span<const BlueprintAttributeData> attributes) {
        data.AddBlueprint(kLocomotionTuningCategory, {name, 0, attributes});
    };

    // The fort's low walls are 1.1 to 1.35 metres high and 0.6 thick.
    LocomotionTuning tuning;
    tuning.mVaultHeight = 1.18f;
    tuning.mVaultDepth = 0.75f;
    tuning.mCharacterHeight = 1.1f; // of who sits behind one
    tuning.mCoverProbeLengthFront = 1.8f;
    tuning.mCoverProbeLengthSide = 1.2f;
    tuning.mCoverFanHalfAngleCos = 0.7f;
    tuning.mProneProbeFront = 0.64f; // rifle and feet may stand out a little over an edge
    tuning.mProneProbeBack = 0.72f;
    tuning.mEmergeSideStepLeft = tuning.mEmergeSideStepRight = 0.75f;
    DynamicArray<BlueprintAttributeData> attributes;
    DescribeLocomotionTuning(tuning, attributes);
    add(kLocomotionTuningName, attributes);

    for (const RoomRow &row : kRooms)
    {
        const Bounds &box = row.mBox;
        const Data sides[] = {Data::Float(HashName("MinX"), box.x.mMin),
                              Data::Float(HashName("MaxX"), box.x.mMax),
                              Data::Float(HashName("MinY"), box.y.mMin),
                              Data::Float(HashName("MaxY"), box.y.mMax),
                              Data::Float(HashName("MinZ"), box.z.mMin),
                              Data::Float(HashName("MaxZ"), box.z.mMax)};
        add(HashName(row.mName), sides);
    }
    // He looks at the body, wherever he stands round it.
    for (u32 side = 0; side < kGrabPoints; ++side)
    {
        constexpr f32 kApart = 0.7f;
        const f32 angle = 90 * static_cast<f32>(side);
        const Vector3 offset = ToWorld(MatrixFromEulerAngles({0, angle * kPi / 180, 0}), {0, 0, -kApart});
        const Data values[] = {Data::Float(InteractionAttribute::kOffsetX, offset.x),
                               Data::Float(InteractionAttribute::kOffsetZ, offset.z),
                               Data::Float(InteractionAttribute::kYaw, angle),
                               Data::Hash(InteractionAttribute::kGrabClip, HashName("soldier_grab")),
                               Data::Hash(InteractionAttribute::kGrabbedClip, HashName("body_grabbed")),
                               Data::Hash(InteractionAttribute::kPickupClip, HashName("soldier_lift")),
                               Data::Hash(InteractionAttribute::kPickedUpClip, HashName("body_lifted"))};
        add(GetGrabPointName(side), values);
    }
    for (const InteractionRow &row : kInteractions)
    {
        const Data values[] = {Data::Float(InteractionAttribute::kStandOff, row.mStandOff),
                               Data::Float(InteractionAttribute::kForward, row.mForward),
                               Data::Float(InteractionAttribute::kUp, row.mUp),
                               Data::Float(InteractionAttribute::kAlignedAfter, 0.2f)};
        add(HashName(row.mName), values);
    }
}
}
