// Marks on the level and on what it places many times: cut out of the triangles that shots hit. They bring their own
// light, since that of the walls is baked into corners which they don't have.

#include "physics/collision/instance_meshes.h"
#include "physics/collision/static_world.h"
#include "render/core/states.h"
#include "render/decals/decal_clip.h"
#include "render/decals/decal_list.h"
#include "render/materials/material_drawing.h"
#include "render/materials/material_table.h"
#include "render/models/light_probes.h"
#include "render/models/object_lighting.h"
#include "render/screen/world_shaders.h"
#include "render/world/world_geometry.h"

namespace Kovra
{
static DecalList<WorldVertex> sList(500, 16384);

static void SetOpacity(WorldVertex &vertex, f32 opacity)
{
    vertex.mColour = (vertex.mColour & 0xffffff) | u32(opacity * 255 + 0.5f) << 24;
}

/// Returns the colour of a surface with this normal, lit by the level's light probes in front of it.
static u32 PackLight(const Vector3 &place, const Vector3 &normal, const DecalType &type)
{
    constexpr f32 kInFront = 0.5f; // metres
    const MaterialRecord *material = FindMaterial(type.mMaterial);
    const f32 strength = material && material->mPrelightStrength > 0 ? material->mPrelightStrength : 1;
    const Vector4 light = EvaluateLightingAlong(SampleLightProbes(GetLightProbes(), place + normal * kInFront), normal);
    u32 packed = 0;
    const f32 parts[] = {light.x, light.y, light.z};
    for (u32 i = 0; i < 3; ++i)
    {
        packed |= u32(std::clamp(parts[i] / strength, 0.0f, 1.0f) * 255 + 0.5f) << (8 * i);
    }
    return packed;
}

static void PackDirection(i16 (&out)[4], const Vector3 &direction)
{
    out[0] = i16(direction.x * 32767);
    out[1] = i16(direction.y * 32767);
    out[2] = i16(direction.z * 32767);
    out[3] = 0;
}

/// Sets the fields that are the same for all corners on one triangle.
static WorldVertex MakeVertex(const DecalBox &box, const Vector3 &normal, u32 light)
{
    WorldVertex vertex = {};
    vertex.mColour = light;
    const Vector3 across = box.mAxes.GetRight();
    const Vector3 tangent = Normalised(across - normal * Dot3(across, normal));
    const Vector3 down = box.mAxes.GetDown();
    PackDirection(vertex.mNormal, normal);
    PackDirection(vertex.mTangent, tangent);
    PackDirection(vertex.mBinormal, Normalised(down - normal * Dot3(down, normal) - tangent * Dot3(down, tangent)));
    return vertex;
}

static void AddTriangle(DynamicArray<WorldVertex> &vertices, const StaticTriangle &triangle, const DecalBox &box,
                        const DecalPicture &picture, u32 light)
{
    const Vector3 normal = triangle.GetNormal();
    DecalCorner corners[kMaxDecalCorners];
    const bool isFacing = -Dot3(normal, box.mAxes.GetForward()) > kLeastDecalFacing;
    const u32 count = isFacing ? ClipToDecalBox(box, triangle.mCorners, corners) : 0;
    const WorldVertex common = MakeVertex(box, normal, light);
    const auto add = [&](const DecalCorner &corner)
    {
        WorldVertex vertex = common;
        vertex.mPosition = triangle.mCorners[0] * corner.mShares[0] + triangle.mCorners[1] * corner.mShares[1] +
                           triangle.mCorners[2] * corner.mShares[2];
        const Vector2 uv = GetDecalUv(picture, corner.mU, corner.mV);
        vertex.mUv[0] = uv.x;
        vertex.mUv[1] = uv.y;
        vertices.GrowAndAppend(vertex);
    };
    for (u32 i = 2; i < count; ++i)
    {
        add(corners[0]);
        add(corners[i - 1]);
        add(corners[i]);
    }
}

static bool CanBeMarked(NameHash surface)
{
    const MaterialRecord *material = FindMaterial(surface);
    return !material || !IsMaterialHidden(*material);
}

bool PlaceWorldDecal(const DecalPlacement &place)
{
    const DecalPicture &picture = place.mDecal.mPicture;
    const f32 depth = std::max(0.05f, 0.4f * std::min(picture.mHalfWidth, picture.mHalfHeight) * place.mScale);
    const DecalBox box = MakeDecalBox(place, place.mPosition, place.mNormal, depth);
    const u32 light = PackLight(place.mPosition, place.mNormal, place.mDecal.mType);
    DynamicArray<WorldVertex> vertices;
    const StaticWorld &world = GetStaticWorld();
    const auto cut = [&](u32 quad)
    {
        if (!CanBeMarked(world.mQuads[quad].mSurface))
        {
            return;
        }
        AddTriangle(vertices, GetStaticTriangle(2 * quad), box, picture, light);
        if (!world.mQuads[quad].IsTriangle())
        {
            AddTriangle(vertices, GetStaticTriangle(2 * quad + 1), box, picture, light);
        }
    };
    BoxWalkWorldTree(world.mTree, GetBoxBounds(box), cut);
    auto cutPlaced = [&](const Vector3(&corners)[3], NameHash surface)
    {
        if (CanBeMarked(surface))
        {
            AddTriangle(vertices, {{corners[0], corners[1], corners[2]}}, box, picture, light);
        }
    };
    VisitInstanceTriangles(
        GetBoxBounds(box),
        [](void *argument, const Vector3(&corners)[3], NameHash surface)
        { (*static_cast<decltype(cutPlaced) *>(argument))(corners, surface); },
        &cutPlaced);
    return sList.Add(place.mDecal.mType, vertices);
}

u32 GetWorldDecalCount()
{
    return sList.GetDecals().GetCount();
}

void UpdateWorldDecals()
{
    sList.Update();
}

void ClearWorldDecals(bool releasesBuffer)
{
    sList.Clear();
    if (releasesBuffer)
    {
        sList.ReleaseDeviceParts();
    }
}

void DrawWorldDecals()
{
    if (!sList.Bind())
    {
        return;
    }
    gObjectLighting = {};
    BindMaterialLookupTexture();
    gContext->SetLayout(GetWorldShaderSet().mLayout, Topology::Triangles);
    SetWorldColourSlot();
    gContext->SetShader(ShaderStage::Vertex, GetWorldShaderSet().mVertex);
    gContext->SetRaster(kDecalRaster);
    const f32 now = gFrameTimer.mScaledTime;
    const DynamicArray<PlacedDecal> &decals = sList.GetDecals();
    for (u32 first = 0, end; first < decals.GetCount(); first = end)
    {
        // Successive decals with the same material and sway are drawn together.
        const DecalType &type = decals[first].mType;
        const Vector2 sway = GetSway(type, now);
        u32 count = 0;
        for (end = first; end < decals.GetCount() && decals[end].mType.mMaterial == type.mMaterial &&
                          GetSway(decals[end].mType, now) == sway;
             ++end)
        {
            count += decals[end].mCount;
        }
        if (const MaterialRecord *material = FindMaterial(type.mMaterial))
        {
            BindMaterialPair(ComputeShaderKey(material, nullptr, false), material, nullptr, {.mOffset = sway});
            ApplyDrawBlendState(material);
            gContext->Draw(count, decals[first].mFirst);
        }
    }
}
}
