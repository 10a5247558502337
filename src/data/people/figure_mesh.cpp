/*
 * Turns a figure's parts, each a surface with parameters u and v, into a skinned triangle mesh at
 * a chosen level of detail. MakeMesh picks the parts for a variant and hat mode; AddPart samples
 * each surface on a grid, weights the points through FindWeights, and appends the outside, the
 * lining and their mirrored copies. Parts and texture rectangles are matched by index, so the
 * rectangles must exist first. Places are in metres, with y pointing down.
 */
#include "data/people/figure.h"

#include "core/maths/scalar.h"
#include "data/textures/noise.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
// Measures to the segment from the bone's joint to its end. length is the squared length; a bone
// without extent is measured from its joint. The added millimetre keeps the result above 0,
// because FindWeights divides by it.
static f32 GetDistanceToBone(const BodyPlan &plan, u32 bone, const Vector3 &place)
{
    const Vector3 &from = plan.mJoints[bone];
    const Vector3 way = plan.mEnds[bone] - from;
    const f32 length = Dot3(way, way);
    const f32 share = length > 0 ? ClampToUnit(Dot3(place - from, way) / length) : 0;
    return Length3(place - from - way * share) + 0.001f;
}

/// Keeps the four largest weights, drops tiny ones, and scales the rest to a sum of 1.
static BoneWeights KeepLargest(std::vector<std::pair<f32, u32>> shares)
{
    constexpr f32 kLeast = 0.03f;
    std::sort(shares.begin(), shares.end(), std::greater<>());
    f32 sum = 0;
    for (const auto &share : shares)
    {
        sum += share.first;
    }
    BoneWeights weights;
    f32 kept = 0;
    u32 count = 0;
    for (const auto &[share, bone] : shares)
    {
        // Shares come in falling order, so once one is too small the rest are too. The largest is
        // kept in any case. Of 0.6, 0.3, 0.08 and 0.02 the last is dropped, and 0.6 becomes 0.6 /
        // 0.98 = 0.61.
        if (count < kMaxBonesOfVertex && (count == 0 || share > kLeast * sum))
        {
            weights.mBones[count] = bone;
            weights.mWeights[count++] = share;
            kept += share;
        }
    }
    for (u32 i = 0; i < kMaxBonesOfVertex; ++i)
    {
        weights.mWeights[i] = i < count ? weights.mWeights[i] / kept : 0;
    }
    return weights;
}

/// The coat is stiff at the belt. Below, each point follows the two panels beside it. The front panels bend at the
/// knee.
static BoneWeights HangCoat(const BodyPlan &plan, const Vector3 &place)
{
    constexpr u32 kPanels[] = {kCoatFront, 34, kCoatBackSide, 39, kCoatBack};
    const f32 top = plan.mJoints[kCoatFront].y;
    const f32 hem = -0.45f;
    // 0 at the front panel's joint, 1 at the hem, 0.45 m above the origin. The hips lose their
    // hold by a drop of 0.2; the knee bend starts at 0.6 and is complete at 0.88.
    const f32 drop = ClampToUnit((place.y - top) / (hem - top));
    const f32 firm = 1 - SmoothStep(-0.02f, 0.2f, drop);
    const f32 bent = SmoothStep(0.6f, 0.88f, drop);
    const f32 angle = std::atan2(place.x, place.z);
    std::vector<std::pair<f32, u32>> shares = {{firm, kHips}};
    for (const u32 panel : kPanels)
    {
        const Vector3 &joint = plan.mJoints[panel];
        // The angle around the vertical axis, taken the short way round, so that the jump of atan2
        // at the back leaves no seam. A panel 0.25 rad away gets 0.8 cubed = 0.51, one beyond 1.25
        // rad gets 0.
        const f32 away = std::fabs(std::remainder(angle - std::atan2(joint.x, joint.z), 2 * kPi));
        const f32 share = (1 - firm) * std::pow(std::max(0.0f, 1 - away / 1.25f), 3.0f);
        const bool isFront = panel == kCoatFront || panel == 34;
        shares.push_back({share * (isFront ? 1 - bent : 1), panel});
        if (isFront)
        {
            // Relies on the bone numbers: a front panel's lower bone comes two after its upper
            // one. The two portions add up to share, so bending keeps the panel's total.
            shares.push_back({share * bent, panel + 2});
        }
    }
    return KeepLargest(shares);
}

BoneWeights FindWeights(const BodyPlan &plan, const Skin &skin, const Vector3 &place)
{
    // Must come first: a coat may have an empty bone list, and front() below needs at least one
    // bone.
    if (skin.mIsCoat)
    {
        return HangCoat(plan, place);
    }
    BoneWeights weights;
    weights.mBones[0] = skin.mBones.front();
    if (skin.mBones.size() == 1)
    {
        return weights;
    }
    f32 nearest = 1e9f;
    for (const u32 bone : skin.mBones)
    {
        nearest = std::min(nearest, GetDistanceToBone(plan, bone, place));
    }
    std::vector<std::pair<f32, u32>> shares;
    for (const u32 bone : skin.mBones)
    {
        // The nearest bone gets 1. Distances of 0.05 and 0.1 with power 2 give shares of 1 and
        // 0.25, hence weights of 0.8 and 0.2. A higher power makes the change between bones
        // sharper.
        shares.push_back({std::pow(nearest / GetDistanceToBone(plan, bone, place), skin.mPower), bone});
    }
    return KeepLargest(shares);
}

// Reflects in the plane x = 0. This also reverses the winding of triangles, which addLayer has to
// make up for.
static FigureVertex Mirror(const FigureVertex &vertex)
{
    FigureVertex mirrored = vertex;
    for (Vector3 *vector : {&mirrored.mPlace, &mirrored.mNormal, &mirrored.mTangent, &mirrored.mBinormal})
    {
        vector->x = -vector->x;
    }
    for (u32 &bone : mirrored.mSkin.mBones)
    {
        bone = GetMirroredBone(bone);
    }
    return mirrored;
}

FigurePart &Figure::Add(FigurePart part)
{
    mParts.push_back(std::move(part));
    return mParts.back();
}

void Figure::AddPart(FigureMesh &mesh, const FigurePart &part, const TextureRect &rect, f32 detail) const
{
    const auto scale = [&](u32 count, u32 least)
    { return std::max(least, static_cast<u32>(std::lround(static_cast<f32>(count) * detail))); };
    const u32 segments = scale(part.mSegments, part.mSurface.IsClosed() ? 4 : 2);
    const u32 rows = scale(part.mRows, part.mRows > 1 ? 2 : 1);
    const bool hasLining = part.mLining > 0 && detail > 0.4f;
    const f32 texel = 1 / static_cast<f32>(mTextureSide);

    const std::vector<f32> places = part.mSurface.FindRows(rows);
    std::vector<FigureVertex> vertices;
    // There is one more column than segments: on a closed surface the last repeats the first, but
    // with u = 1, so the texture doesn't run backwards across the seam.
    for (u32 i = 0; i < (segments + 1) * (rows + 1); ++i)
    {
        const f32 u = static_cast<f32>(i % (segments + 1)) / static_cast<f32>(segments);
        const f32 v = places[i / (segments + 1)];
        const SurfacePoint point = part.mSurface.Find(u, v);
        FigureVertex vertex;
        vertex.mPlace = point.mPlace;
        vertex.mNormal = point.mNormal;
        const Vector3 along =
            part.mSurface.GetPlace(u, std::min(v + 0.02f, 1.0f)) - part.mSurface.GetPlace(u, std::max(v - 0.02f, 0.0f));
        vertex.mBinormal = Normalised(along - point.mNormal * Dot3(along, point.mNormal));
        // Decides just the sign of the tangent. v keeps away from 0 and 1, since at a closed end
        // the ring shrinks to a point and gives no direction.
        const Vector3 round = part.mSurface.GetPlace(u + 0.01f, ClampValue(v, 0.01f, 0.99f)) -
                              part.mSurface.GetPlace(u - 0.01f, ClampValue(v, 0.01f, 0.99f));
        vertex.mTangent = Cross3(vertex.mBinormal, point.mNormal);
        vertex.mTangent = Dot3(vertex.mTangent, round) < 0 ? -vertex.mTangent : vertex.mTangent;
        vertex.mUv = {(static_cast<f32>(rect.mX) + u * static_cast<f32>(rect.mWidth)) * texel,
                      (static_cast<f32>(rect.mY) + v * static_cast<f32>(rect.mHeight)) * texel};
        vertex.mSkin = FindWeights(mPlan, part.mSkin, vertex.mPlace);
        vertices.push_back(vertex);
    }

    std::vector<u32> &triangles = mesh.mGroups[part.mGroup];
    const auto addLayer = [&](bool isMirrored, bool isLining)
    {
        const auto first = static_cast<u32>(mesh.mVertices.size());
        for (FigureVertex vertex : vertices)
        {
            if (isLining)
            {
                vertex.mPlace -= vertex.mNormal * (part.mLining * 0.001f);
                vertex.mNormal = -vertex.mNormal;
            }
            mesh.mVertices.push_back(isMirrored ? Mirror(vertex) : vertex);
        }
        for (u32 row = 0; row < rows; ++row)
        {
            for (u32 column = 0; column < segments; ++column)
            {
                const u32 a = row * (segments + 1) + column;
                const u32 corners[2][3] = {{a, a + 1, a + segments + 1}, {a + 1, a + segments + 2, a + segments + 1}};
                for (const auto &[i, j, k] : corners)
                {
                    const Vector3 face =
                        Cross3(vertices[j].mPlace - vertices[i].mPlace, vertices[k].mPlace - vertices[i].mPlace);
                    if (Dot3(face, face) < 1e-14f)
                    {
                        continue; // a closed end
                    }
                    const Vector3 outwards = vertices[i].mNormal + vertices[j].mNormal + vertices[k].mNormal;
                    // The face comes from the plain outer vertices. Mirroring and lining each call
                    // for the opposite winding and cancel each other out, so the test is reversed
                    // when exactly one of them applies.
                    const bool isTurned = (Dot3(face, outwards) < 0) != (isMirrored != isLining);
                    triangles.insert(triangles.end(),
                                     {first + i, first + (isTurned ? k : j), first + (isTurned ? j : k)});
                }
            }
        }
    };
    for (const bool isMirrored : {false, true})
    {
        if (!isMirrored || part.mIsMirrored)
        {
            addLayer(isMirrored, false);
            if (hasLining)
            {
                addLayer(isMirrored, true);
            }
        }
    }
}

static bool IsWanted(const FigurePart &part, Hats hats)
{
    // On takes everything, Alone just the hats, and any other value everything but the hats.
    return hats == Hats::On || part.mIsHat == (hats == Hats::Alone);
}

FigureMesh Figure::MakeMesh(f32 detail, u32 variant, Hats hats) const
{
    FigureMesh mesh;
    for (u32 i = 0; i < mParts.size(); ++i)
    {
        if ((detail < 0.5f && mParts[i].mIsSmall) || !(mParts[i].mVariants >> variant & 1) ||
            !IsWanted(mParts[i], hats))
        {
            continue;
        }
        // Groups are added but not removed, and lower ones may stay empty. This has to precede
        // AddPart, which keeps a reference to its group.
        mesh.mGroups.resize(std::max<size_t>(mesh.mGroups.size(), mParts[i].mGroup + 1));
        AddPart(mesh, mParts[i], mRects[i], detail);
    }
    return mesh;
}
}
