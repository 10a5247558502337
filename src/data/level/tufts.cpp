#include "data/level/land.h"

#include "core/text/name_hash.h"
#include "data/level/stuff.h"
#include "data/textures/painters.h"
#include "render/world/instanced_meshes.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
/// Two cards across each other, a metre high.
static void MakeTuft(std::vector<InstancedVertex> &vertices, std::vector<u16> &indices)
{
    constexpr f32 kHalfWidth = 0.9f;
    constexpr f32 kRim = 0.01f; // of the picture, where the opposite one would shine through
    constexpr f32 kShadeAtFoot = 0.5f, kShadeAtTip = 0.85f;
    for (const Vector3 &across : {Vector3{kHalfWidth, 0, 0}, Vector3{0, 0, kHalfWidth}})
    {
        const auto first = static_cast<u16>(vertices.size());
        for (u32 corner = 0; corner < 4; ++corner)
        {
            const f32 side = corner == 1 || corner == 2 ? 1.0f : -1.0f;
            const f32 up = corner >= 2 ? 1.0f : 0.0f;
            const f32 values[4][4] = {{across.x * side, -up, across.z * side, up},
                                      {side > 0 ? 1.0f : 0.0f, up > 0 ? 3 * kRim : 1 - kRim, 0, 0},
                                      {0, -1, 0, up > 0 ? kShadeAtTip : kShadeAtFoot},
                                      {across.x / kHalfWidth, 0, across.z / kHalfWidth, 1}};
            InstancedVertex vertex;
            std::transform(values[0], values[0] + 4, vertex.mPosition, FloatToHalf);
            std::transform(values[1], values[1] + 4, vertex.mUv, FloatToHalf);
            std::transform(values[2], values[2] + 4, vertex.mNormal, FloatToHalf);
            std::transform(values[3], values[3] + 4, vertex.mTangent, FloatToHalf);
            vertices.push_back(vertex);
        }
        for (const u16 corner : {0, 1, 2, 0, 2, 3})
        {
            indices.push_back(static_cast<u16>(first + corner));
        }
    }
}

/// In parts of what vertices of the material stand for.
static AmbientLight GetLight(const LightProbeSet &probes, const Vector3 &place)
{
    constexpr f32 kScale = 1 / kBrightestBakedLight;
    const AmbientLight light = SampleLightProbes(probes, place);
    return {light.mRed * kScale, light.mGreen * kScale, light.mBlue * kScale};
}

bool WriteTufts(Stream &file, const std::vector<Tuft> &tufts, const LightProbeSet &probes)
{
    constexpr f32 kFar = 25; // metres from which one card does
    constexpr u32 kFarKey = static_cast<u32>(kFar * InstancedPart::kKeysPerMetre);
    std::vector<InstancedVertex> vertices;
    std::vector<u16> indices;
    MakeTuft(vertices, indices);
    const NameHash material = GetSurface(Stuff::Tuft).mMaterial;
    const InstancedPart parts[] = {
        {.mMaterial = material, .mIndexCount = 12, .mFarKey = kFarKey, .mFlags = InstancedPart::IsTwoSided},
        {.mMaterial = material, .mIndexCount = 6, .mNearKey = kFarKey + 1, .mFlags = InstancedPart::IsTwoSided}};
    const InstancedModel model = {.mVertices = {vertices.data(), static_cast<u32>(vertices.size())},
                                  .mIndices = {indices.data(), static_cast<u32>(indices.size())},
                                  .mParts = parts,
                                  .mMesh = {.mFlags = InstancedMesh::kBends,
                                            .mDrawDistance = 80,
                                            .mTip = {0, -0.4f, 0},
                                            .mDamping = 12,
                                            .mStiffness = 400,
                                            .mMostBend = 0.35f}};
    std::vector<MeshInstance> instances;
    for (const Tuft &tuft : tufts)
    {
        const f32 x = std::cos(tuft.mTurn) * tuft.mSize, z = std::sin(tuft.mTurn) * tuft.mSize;
        instances.push_back(MakeMeshInstance(0,
                                             tuft.mFoot,
                                             MatrixFromAxes({x, 0, z}, {0, tuft.mSize, 0}, {-z, 0, x}),
                                             GetLight(probes, tuft.mFoot + kWorldUp * tuft.mSize)));
    }
    return WriteInstancedMeshes(file, {&model, 1}, {instances.data(), static_cast<u32>(instances.size())});
}

void WriteMeadow(Stream &file, GroundCover &cover)
{
    // Grass, grass in seed, white flowers.
    static constexpr GroundCoverStyle kStyles[] = {{.mWidth = 0.42f, .mHeight = 0.24f, .mRight = 0.5f},
                                                   {.mWidth = 0.34f, .mHeight = 0.42f, .mLeft = 0.5f, .mRight = 0.75f},
                                                   {.mWidth = 0.22f, .mHeight = 0.3f, .mLeft = 0.75f}};
    static constexpr char kPicture[] = "\\Fort\\meadow.dds";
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
