#include "data/people/body_plan.h"

#include <initializer_list>

namespace Kovra
{
namespace
{
constexpr u32 kNone = ~0u;

struct BoneRow
{
    u32 mLeft;
    u32 mRight; // kNone: the bone is in the middle or only on the left
    const char *mName;
    i32 mParent;
    f32 mRightward, mUp, mForward; // metres from the parent
};

constexpr BoneRow kBones[] = {
    {kRootBone, kNone, "Root", -1, 0, 0, 0},
    {kHips, kNone, "Hips", kRootBone, 0, 0.970f, 0},
    {kBelly, kNone, "Belly", kHips, 0, 0.100f, -0.005f},
    {kRibs, kNone, "Ribs", kBelly, 0, 0.120f, -0.005f},
    {kChest, kNone, "Chest", kRibs, 0, 0.130f, -0.005f},
    {kNeck, kNone, "Neck", kChest, 0, 0.195f, -0.005f},
    {kHead, kNone, "Head", kNeck, 0, 0.085f, 0.020f},
    {kJaw, kNone, "Jaw", kHead, 0, 0.045f, 0.015f},
    {kEye, 65, "Eye", kHead, -0.029f, 0.085f, 0.0755f},
    {kLid, 67, "Lid", kHead, -0.029f, 0.085f, 0.0755f},
    {kCollar, 11, "Collar", kChest, -0.025f, 0.140f, 0.025f},
    {kUpperArm, 12, "UpperArm", kCollar, -0.160f, -0.005f, -0.025f},
    {kForearm, 13, "Forearm", kUpperArm, -0.205f, -0.205f, -0.012f},
    {kPalm, 14, "Palm", kForearm, -0.185f, -0.185f, 0.022f},
    {kHold, 22, "Hold", kPalm, -0.064f, -0.064f, 0.006f},
    {kLoose, kNone, "Loose", kPalm, -0.064f, -0.064f, 0.006f},
    {kGrip, kNone, "Grip", kPalm, -0.064f, -0.064f, 0.006f},
    {kForearmTwist1, 27, "ForearmTwist1", kForearm, -0.0611f, -0.0611f, 0.0073f},
    {kForearmTwist2, 28, "ForearmTwist2", kForearm, -0.1295f, -0.1295f, 0.0154f},
    {kUpperArmTwist, 29, "UpperArmTwist", kUpperArm, -0.082f, -0.082f, -0.0048f},
    {kThigh, 18, "Thigh", kHips, -0.095f, -0.040f, 0},
    {kShin, 19, "Shin", kThigh, -0.008f, -0.425f, 0.012f},
    {kFoot, 20, "Foot", kShin, -0.007f, -0.415f, -0.032f},
    {kToe, 63, "Toe", kFoot, -0.010f, -0.065f, 0.125f},
    {kCoatFront, 34, "CoatFront", kHips, -0.111f, 0.030f, 0.074f},
    {kCoatFrontLow, 36, "CoatFrontLow", kCoatFront, -0.052f, -0.413f, 0.047f},
    {kCoatBack, kNone, "CoatBack", kHips, 0, 0.030f, -0.110f},
    {kCoatBackSide, 39, "CoatBackSide", kHips, -0.118f, 0.030f, -0.068f},
    {kPack, kNone, "Pack", kChest, 0, 0, -0.135f},
    {kCape, kNone, "Cape", kChest, 0, 0.175f, -0.035f},
    {kGear, kNone, "Gear", kHips, -0.170f, 0.030f, 0},
};

constexpr const char *kFingerNames[] = {
    "Thumb", "Thumb2", "Index", "Index2", "Middle", "Middle2", "Ring", "Ring2", "Little", "Little2"};
constexpr u32 kRightFingers = 51;

struct FingerRow
{
    f32 mAlongPalm, mForward, mLength; // of the first joint from the wrist; length of its first bone
};
constexpr FingerRow kFingerRows[] = {{0.025f, 0.030f, 0.042f},
                                     {0.088f, 0.036f, 0.044f},
                                     {0.088f, 0.016f, 0.048f},
                                     {0.088f, -0.003f, 0.045f},
                                     {0.088f, -0.023f, 0.036f}};

/// How a build differs from the soldier's.
struct BuildRow
{
    f32 mHeight;               // factor
    f32 mShoulders, mHipWidth; // metres from the middle to the joint
    f32 mUpperArm, mForearm;   // factors
    f32 mNeckDrop, mHeadDrop, mHeadForward;
};
constexpr BuildRow kBuilds[] = {{1, 0.185f, 0.095f, 1, 1, 0, 0, 0},
                                {0.99f, 0.178f, 0.092f, 1.02f, 1.05f, 0, 0, 0.018f},
                                {1.13f, 0.262f, 0.125f, 1.04f, 1.04f, 0.05f, 0.035f, 0.055f}};

struct Lookup
{
    u32 mMirrored[kPeopleBones];
    i32 mParents[kPeopleBones];
    const char *mNames[kPeopleBones];
    char mTexts[kPeopleBones][20];
};
}

static void NameSide(Lookup &lookup, u32 bone, const char *side, const char *name)
{
    char *text = lookup.mTexts[bone];
    u32 length = 0;
    for (const char *part : {side, name})
    {
        for (; *part; ++part)
        {
            text[length++] = *part;
        }
    }
    text[length] = 0;
    lookup.mNames[bone] = text;
}

static const Lookup &GetLookup()
{
    static const Lookup *lookup = []
    {
        static Lookup table = {};
        for (const BoneRow &row : kBones)
        {
            const bool isPair = row.mRight != kNone;
            table.mMirrored[row.mLeft] = isPair ? row.mRight : row.mLeft;
            table.mParents[row.mLeft] = row.mParent;
            NameSide(table, row.mLeft, isPair ? "Left" : "", row.mName);
            if (isPair)
            {
                table.mMirrored[row.mRight] = row.mLeft;
                NameSide(table, row.mRight, "Right", row.mName);
            }
        }
        for (const BoneRow &row : kBones)
        {
            if (row.mRight != kNone)
            {
                table.mParents[row.mRight] = static_cast<i32>(table.mMirrored[row.mParent]);
            }
        }
        for (u32 finger = 0; finger < 10; ++finger)
        {
            const u32 left = kFingers + finger;
            const u32 right = kRightFingers + finger;
            table.mMirrored[left] = right;
            table.mMirrored[right] = left;
            table.mParents[left] = finger % 2 ? static_cast<i32>(left) - 1 : static_cast<i32>(kPalm);
            table.mParents[right] = finger % 2 ? static_cast<i32>(right) - 1 : 14;
            NameSide(table, left, "Left", kFingerNames[finger]);
            NameSide(table, right, "Right", kFingerNames[finger]);
        }
        return &table;
    }();
    return *lookup;
}

u32 GetMirroredBone(u32 bone)
{
    return GetLookup().mMirrored[bone];
}

i32 GetParentBone(u32 bone)
{
    return GetLookup().mParents[bone];
}

const char *GetBoneName(u32 bone)
{
    return GetLookup().mNames[bone];
}

Vector3 BodyPlan::GetOffset(u32 bone) const
{
    const i32 parent = GetParentBone(bone);
    return parent < 0 ? mJoints[bone] : mJoints[bone] - mJoints[parent];
}

static Vector3 AdaptOffset(const BoneRow &row, const BuildRow &build)
{
    Vector3 offset = Measure(row.mRightward, row.mUp * build.mHeight, row.mForward);
    switch (row.mLeft)
    {
    case kUpperArm:
        offset.x = 0.025f - build.mShoulders;
        break;
    case kThigh:
        offset.x = -build.mHipWidth;
        break;
    case kForearm:
    case kUpperArmTwist:
        offset = offset * build.mUpperArm;
        break;
    case kPalm:
    case kForearmTwist1:
    case kForearmTwist2:
        offset = offset * build.mForearm;
        break;
    case kNeck:
        offset.y += build.mNeckDrop;
        break;
    case kHead:
        offset += {0, build.mHeadDrop, build.mHeadForward};
        break;
    case kToe:
        offset = Measure(row.mRightward, row.mUp, row.mForward);
        break; // feet keep their size
    case kFoot:
        break;
    default:
        break;
    }
    return offset;
}

static void PlaceFingers(BodyPlan &plan)
{
    const Vector3 along = Normalised(plan.mJoints[kPalm] - plan.mJoints[kForearm]);
    const Vector3 forward = Normalised(Vector3{0, 0, 1} - along * along.z);
    for (u32 finger = 0; finger < 5; ++finger)
    {
        const FingerRow &row = kFingerRows[finger];
        const Vector3 way = finger == 0 ? Normalised(along + forward * 0.75f) : along;
        const u32 bone = kFingers + 2 * finger;
        plan.mJoints[bone] = plan.mJoints[kPalm] + along * row.mAlongPalm + forward * row.mForward;
        plan.mJoints[bone + 1] = plan.mJoints[bone] + way * row.mLength;
        plan.mEnds[bone] = plan.mJoints[bone + 1];
        plan.mEnds[bone + 1] = plan.mJoints[bone + 1] + way * (row.mLength * 0.85f);
    }
}

static void FindEnds(BodyPlan &plan)
{
    constexpr u32 kNext[][2] = {{kHips, kBelly},
                                {kBelly, kRibs},
                                {kRibs, kChest},
                                {kChest, kNeck},
                                {kNeck, kHead},
                                {kCollar, kUpperArm},
                                {kUpperArm, kForearm},
                                {kForearm, kPalm},
                                {kThigh, kShin},
                                {kShin, kFoot},
                                {kFoot, kToe},
                                {kCoatFront, kCoatFrontLow}};
    for (u32 bone = 0; bone < kPeopleBones; ++bone)
    {
        plan.mEnds[bone] = plan.mJoints[bone];
    }
    for (const auto &[bone, next] : kNext)
    {
        plan.mEnds[bone] = plan.mJoints[next];
    }
    const Vector3 forearm = Normalised(plan.mJoints[kPalm] - plan.mJoints[kForearm]);
    plan.mEnds[kPalm] = plan.mJoints[kPalm] + forearm * 0.09f;
    plan.mEnds[kHead] = plan.mJoints[kHead] + Measure(0, 0.17f, 0.02f);
    plan.mEnds[kToe] = plan.mJoints[kToe] + Measure(-0.005f, 0, 0.06f);
    for (const u32 panel : {u32(kCoatFrontLow), u32(kCoatBack), u32(kCoatBackSide)})
    {
        const Vector3 &top = plan.mJoints[panel];
        plan.mEnds[panel] = {top.x * 1.35f, -0.45f, top.z * 1.6f};
    }
}

static BodyPlan MakePlan(const BuildRow &build)
{
    BodyPlan plan;
    for (const BoneRow &row : kBones)
    {
        plan.mJoints[row.mLeft] = AdaptOffset(row, build) + (row.mParent < 0 ? Vector3() : plan.mJoints[row.mParent]);
    }
    if (build.mHeight != 1) // the feet keep their size, so move the ankle back to its height
    {
        const f32 ankle = plan.mJoints[kFoot].y + 0.09f;
        plan.mJoints[kFoot].y -= ankle;
        plan.mJoints[kToe].y -= ankle;
    }
    FindEnds(plan);
    PlaceFingers(plan);
    for (u32 bone = 0; bone < kPeopleBones; ++bone)
    {
        const u32 mirrored = GetMirroredBone(bone);
        const bool isLeft = plan.mJoints[bone].x < 0;
        if (mirrored != bone && isLeft)
        {
            const auto mirror = [](const Vector3 &place) { return Vector3{-place.x, place.y, place.z}; };
            plan.mJoints[mirrored] = mirror(plan.mJoints[bone]);
            plan.mEnds[mirrored] = mirror(plan.mEnds[bone]);
        }
    }
    return plan;
}

const BodyPlan &GetBodyPlan(Build build)
{
    static const BodyPlan plans[] = {MakePlan(kBuilds[0]), MakePlan(kBuilds[1]), MakePlan(kBuilds[2])};
    return plans[static_cast<u32>(build)];
}
}
