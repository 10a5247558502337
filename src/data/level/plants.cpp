#include "data/level/land.h"

#include "core/text/name_hash.h"
#include "data/level/spruce.h"
#include "data/level/stuff.h"
#include "data/textures/noise.h"
#include "data/textures/painters.h"
#include "render/world/instanced_meshes.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
namespace
{
/// A corner of a plant that is scaled to a height of 1.
struct PlantCorner
{
    Vector3 mPlace;
    f32 mBend = 0; // 0 at the foot to 1 at the tip
    Vector2 mUv;
    Vector3 mNormal;
    f32 mShade = 1;
    Vector3 mTangent;
};

/// The mesh of a plant: detailed parts, and simpler ones for greater distances.
struct Plant
{
    std::vector<InstancedVertex> mVertices;
    std::vector<u16> mIndices;
    std::vector<InstancedPart> mParts;

    void AddFace(const PlantCorner (&corners)[4]);
    /// Makes a part of all faces since the last one. It is drawn between these distances, in metres.
    void EndPart(Stuff stuff, f32 nearest, f32 farthest);
    InstancedModel GetModel(const InstancedMesh &mesh) const;
};
}

void Plant::AddFace(const PlantCorner (&corners)[4])
{
    const auto first = static_cast<u16>(mVertices.size());
    for (const PlantCorner &corner : corners)
    {
        const auto pack = [](const Vector3 &vector, f32 fourth, Half(&out)[4])
        {
            const f32 values[4] = {vector.x, vector.y, vector.z, fourth};
            std::transform(values, values + 4, out, FloatToHalf);
        };
        InstancedVertex vertex;
        pack(corner.mPlace, corner.mBend, vertex.mPosition);
        pack({corner.mUv.x, corner.mUv.y, 0}, 0, vertex.mUv);
        pack(corner.mNormal, corner.mShade, vertex.mNormal);
        pack(corner.mTangent, 1, vertex.mTangent);
        mVertices.push_back(vertex);
    }
    for (const u16 corner : {0, 1, 2, 0, 2, 3})
    {
        mIndices.push_back(static_cast<u16>(first + corner));
    }
}

void Plant::EndPart(Stuff stuff, f32 nearest, f32 farthest)
{
    const u32 first = mParts.empty() ? 0 : mParts.back().mFirstIndex + mParts.back().mIndexCount;
    const auto getKey = [](f32 metres) { return static_cast<u32>(metres * InstancedPart::kKeysPerMetre); };
    mParts.push_back({.mMaterial = GetSurface(stuff).mMaterial,
                      .mIndexCount = static_cast<u32>(mIndices.size()) - first,
                      .mFirstIndex = first,
                      .mNearKey = nearest > 0 ? getKey(nearest) + 1 : 0,
                      .mFarKey = getKey(farthest),
                      .mFlags = InstancedPart::IsTwoSided});
}

InstancedModel Plant::GetModel(const InstancedMesh &mesh) const
{
    return {.mVertices = mVertices, .mIndices = mIndices, .mParts = mParts, .mMesh = mesh};
}

/// Adds an upright card with an upright picture.
static void AddUprightCard(Plant &plant, const Vector3 &halfWidth, f32 footShade, f32 tipShade)
{
    constexpr f32 kRim = 0.01f; // fraction of the texture where the opposite edge would bleed in
    const Vector3 tangent = Normalised(halfWidth);
    const PlantCorner corners[] = {{-halfWidth, 0, {0, 1 - kRim}, kWorldUp, footShade, tangent},
                                   {halfWidth, 0, {1, 1 - kRim}, kWorldUp, footShade, tangent},
                                   {halfWidth + kWorldUp, 1, {1, 3 * kRim}, kWorldUp, tipShade, tangent},
                                   {kWorldUp - halfWidth, 1, {0, 3 * kRim}, kWorldUp, tipShade, tangent}};
    plant.AddFace(corners);
}

/// Two crossed cards; a single one from far away.
static InstancedModel MakeTuft(Plant &plant)
{
    constexpr f32 kHalfWidth = 0.9f, kFar = 25, kDrawn = 80; // metres
    AddUprightCard(plant, {kHalfWidth, 0, 0}, 0.5f, 0.85f);
    AddUprightCard(plant, {0, 0, kHalfWidth}, 0.5f, 0.85f);
    plant.EndPart(Stuff::Tuft, 0, kFar);
    plant.EndPart(Stuff::Tuft, kFar, kDrawn);
    plant.mParts[1].mIndexCount = 6;
    plant.mParts[1].mFirstIndex = 0;
    return plant.GetModel({.mFlags = InstancedMesh::kBends,
                           .mDrawDistance = kDrawn,
                           .mTip = {0, -0.4f, 0},
                           .mDamping = 12,
                           .mStiffness = 400,
                           .mMostBend = 0.35f});
}

/// Boughs around a trunk; two crossed cards from far away.
static InstancedModel MakeSpruce(Plant &plant)
{
    constexpr f32 kFar = 75, kDrawn = 340; // metres
    constexpr i32 kSides = 7;
    for (i32 number = 0; number < kWoodBoughs; ++number)
    {
        const Bough bough = MakeWoodBough(number);
        for (u32 half = 0; half < 2; ++half)
        {
            const Vector3 tangent = Normalised(bough.mSides[half]);
            BoughCorner shape[4];
            GetBoughHalf(bough, half, shape);
            PlantCorner corners[4];
            std::transform(shape,
                           shape + 4,
                           corners,
                           [&](const BoughCorner &corner) -> PlantCorner {
                               return {corner.mPlace, 0, corner.mUv, corner.mNormal, corner.mShade, tangent};
                           });
            plant.AddFace(corners);
        }
    }
    plant.EndPart(Stuff::Bough, 0, kFar);
    for (i32 side = 0; side < kSides; ++side)
    {
        constexpr f32 kGirth = 0.022f;
        PlantCorner corners[4];
        for (i32 corner = 0; corner < 4; ++corner)
        {
            const f32 turn = static_cast<f32>(side + (corner == 1 || corner == 2 ? 1 : 0)) / kSides;
            const Vector3 out = {std::sin(2 * kPi * turn), 0, std::cos(2 * kPi * turn)};
            const f32 height = corner < 2 ? -0.05f : 0.95f;
            corners[corner] = {out * (corner < 2 ? 1.3f * kGirth : 0.1f * kGirth) + kWorldUp * height,
                               0,
                               {turn, corner < 2 ? 0.0f : 6.0f},
                               out,
                               corner < 2 ? 0.7f : 0.45f, // in the shade of the boughs
                               {out.z, 0, -out.x}};
        }
        plant.AddFace(corners);
    }
    plant.EndPart(Stuff::Bark, 0, kFar);
    AddUprightCard(plant, {0.3f, 0, 0}, 0.75f, 1);
    AddUprightCard(plant, {0, 0, 0.3f}, 0.75f, 1);
    plant.EndPart(Stuff::Spruce, kFar, kDrawn);
    return plant.GetModel({.mDrawDistance = kDrawn});
}

/// Returns the light as a fraction of kBrightestBakedLight.
static AmbientLight GetLight(const LightProbeSet &probes, const Vector3 &place)
{
    constexpr f32 kScale = 1 / kBrightestBakedLight;
    const AmbientLight light = SampleLightProbes(probes, place);
    return {light.mRed * kScale, light.mGreen * kScale, light.mBlue * kScale};
}

bool WritePlants(Stream &file, const std::vector<Tuft> &tufts, const std::vector<Spruce> &trees,
                 const LightProbeSet &probes)
{
    Plant tuft, spruce;
    const InstancedModel models[] = {MakeTuft(tuft), MakeSpruce(spruce)};
    std::vector<MeshInstance> instances;
    const auto add = [&](u32 model, const Vector3 &foot, f32 size, f32 turn, f32 lightHeight, f32 girth = 1)
    {
        const f32 x = std::cos(turn) * size * girth, z = std::sin(turn) * size * girth;
        instances.push_back(MakeMeshInstance(model,
                                             foot,
                                             MatrixFromAxes({x, 0, z}, {0, size, 0}, {-z, 0, x}),
                                             GetLight(probes, foot + kWorldUp * lightHeight)));
    };
    for (const Tuft &each : tufts)
    {
        add(0, each.mFoot, each.mSize, each.mTurn, each.mSize);
    }
    for (const Spruce &each : trees)
    {
        // One model serves for slender and broad trees.
        add(1, each.mFoot, each.mHeight, each.mTurn, 2, 0.72f + 0.6f * Scatter(static_cast<i32>(each.mTurn), 4, 50));
    }
    return WriteInstancedMeshes(file, {models, trees.empty() ? 1u : 2u}, instances);
}

void WriteMeadow(Stream &file, GroundCover &cover)
{
    // Grass, grass in seed, white flowers.
    static constexpr GroundCoverStyle kStyles[] = {{.mWidth = 0.42f, .mHeight = 0.24f, .mRight = 0.5f},
                                                   {.mWidth = 0.34f, .mHeight = 0.42f, .mLeft = 0.5f, .mRight = 0.75f},
                                                   {.mWidth = 0.22f, .mHeight = 0.3f, .mLeft = 0.75f}};
    static constexpr char kPicture[] = "\\Environments\\meadow.dds";
    WriteComputedTexture(file, {.mPaint = PaintMeadow, .mMetres = 0, .mHasHoles = true}, kPicture, nullptr);
    GroundCoverPatch &patch = cover.mPatches[0];
    patch.mTextureKey = HashNameNoExtension(kPicture);
    patch.mMixes.GrowAndAppend({{0, 0, 1, 0, 0, 0, 2, 0, 0, 1, 0, 0, 0, 0, 1, 0}});
    for (GroundCoverStyle style : kStyles)
    {
        style.mFadeEnd = patch.mDrawDistance;
        style.mFadeLength = 8;
        patch.mStyles.GrowAndAppend(style);
    }
    WriteGroundCover(file, cover);
}
}
