// Marks on models: cut out of the mesh as it is posed when it is hit, then kept in its bind pose with the weights of
// its vertices. So the shader of models carries them along with the skin.

#include "core/maths/float4.h"
#include "core/maths/scalar.h"
#include "render/core/passes.h"
#include "render/decals/decal_clip.h"
#include "render/decals/decal_list.h"
#include "render/models/mesh.h"
#include "render/models/model_groups.h"

#include <cmath>

namespace Kovra
{
namespace
{
/// A mesh as it is seen now.
struct PosedMesh
{
    const MeshRecord *mMesh;
    DynamicArray<Vector3> mPlaces; // of its vertices, in the world
};

struct PosedTriangle
{
    const SkinVertex *mVertices[3];
    Vector3 mPlaces[3];
    Vector3 mNormal; // out of the solid
};
}

static DecalList<ModelVertex> sList(256, 32768);

static void SetOpacity(ModelVertex &vertex, f32 opacity)
{
    vertex.mNormal[3] = FloatToHalf(opacity);
}

static Vector3 Widen(const Half (&half)[3])
{
    return {HalfToFloat(half[0]), HalfToFloat(half[1]), HalfToFloat(half[2])};
}

// The pose

/// Returns the vertex's position in the current pose.
static Vector3 PoseVertex(const SkinVertex &vertex, const SkinningPalette &palette)
{
    const Vector3 bound = Widen(vertex.mPosition);
    Float4 place = {};
    for (u32 i = 0; i < 4; ++i)
    {
        if (vertex.mWeights[i] && vertex.mBones[i] < palette.mCount)
        {
            const auto &rows = palette.mMatrices[vertex.mBones[i]].m;
            const Float4 carried = Splat4(bound.x) * Load4(rows[0]) + Splat4(bound.y) * Load4(rows[1]) +
                                   Splat4(bound.z) * Load4(rows[2]) + Load4(rows[3]);
            place += carried * Splat4(vertex.mWeights[i] / 255.0f);
        }
    }
    return {place[0], place[1], place[2]};
}

/// palette: from the bind pose to the world.
static bool PoseMesh(PosedMesh &posed, const SkinningPalette &palette)
{
    const DynamicArray<SkinVertex> &vertices = posed.mMesh->mVertices;
    if (!posed.mPlaces.ReserveArray(vertices.GetCount()))
    {
        return false;
    }
    for (const SkinVertex &vertex : vertices)
    {
        posed.mPlaces.AppendToArray(PoseVertex(vertex, palette));
    }
    return true;
}

static bool Touches(const Bounds &area, const Vector3 &a, const Vector3 &b, const Vector3 &c)
{
    for (u32 axis = 0; axis < 3; ++axis)
    {
        if (std::min({a[axis], b[axis], c[axis]}) > area[axis].mMax ||
            std::max({a[axis], b[axis], c[axis]}) < area[axis].mMin)
        {
            return false;
        }
    }
    return true;
}

/// Calls visit(triangle) for those in the area that are shown.
template <class Visit>
static void VisitTriangles(const ModelInstance &model, const PosedMesh &posed, const Bounds &area, Visit &&visit)
{
    const MeshRecord &mesh = *posed.mMesh;
    const auto visitGroup = [&](const GroupDraw &group)
    {
        if (IsMaterialHidden(*group.mFirst) || group.mFirst->IsTranslucent() ||
            !model.IsGroupShown(group.mGroup->mVisibilitySlot))
        {
            return;
        }
        const u32 end = std::min(group.mFirstIndex + group.mGroup->mIndexCount, mesh.mIndices.GetCount());
        const Vector3 *places = posed.mPlaces.GetData();
        for (u32 index = group.mFirstIndex; index + 3 <= end; index += 3)
        {
            const u16 *corners = &mesh.mIndices[index];
            if (!Touches(area, places[corners[0]], places[corners[1]], places[corners[2]]))
            {
                continue;
            }
            PosedTriangle triangle;
            Vector3 bound[3];
            for (u32 i = 0; i < 3; ++i)
            {
                const u32 vertex = mesh.mIndices[index + i];
                triangle.mVertices[i] = &mesh.mVertices[vertex];
                triangle.mPlaces[i] = posed.mPlaces[vertex];
                bound[i] = Widen(mesh.mVertices[vertex].mPosition);
            }
            const Vector3 normal =
                Cross3(triangle.mPlaces[1] - triangle.mPlaces[0], triangle.mPlaces[2] - triangle.mPlaces[0]);
            const f32 side =
                Dot3(Cross3(bound[1] - bound[0], bound[2] - bound[0]), Widen(triangle.mVertices[0]->mNormal));
            triangle.mNormal = Normalised(side < 0 ? normal * -1.0f : normal);
            visit(triangle);
        }
    };
    VisitAllGroups(mesh, model.mUsesRemap, visitGroup);
}

/// Returns the distance along the ray, or a negative number if it misses.
static f32 IntersectTriangle(const PosedTriangle &triangle, const Vector3 &start, const Vector3 &direction)
{
    const Vector3 a = triangle.mPlaces[1] - triangle.mPlaces[0], b = triangle.mPlaces[2] - triangle.mPlaces[0];
    const Vector3 p = Cross3(direction, b);
    const f32 determinant = Dot3(a, p);
    if (std::fabs(determinant) < 1e-12f)
    {
        return -1;
    }
    const Vector3 from = start - triangle.mPlaces[0];
    const Vector3 q = Cross3(from, a);
    const f32 u = Dot3(from, p) / determinant, v = Dot3(direction, q) / determinant;
    return u < 0 || v < 0 || u + v > 1 ? -1 : Dot3(b, q) / determinant;
}

// Cutting

/// Keeps the four strongest bones at a point of the triangle.
static void BlendWeights(const PosedTriangle &triangle, const DecalCorner &corner, ModelVertex &out)
{
    struct Weight
    {
        u8 mBone;
        f32 mWeight;
    };
    Weight weights[12];
    u32 count = 0;
    for (u32 i = 0; i < 12; ++i)
    {
        const SkinVertex &vertex = *triangle.mVertices[i / 4];
        const Weight next = {vertex.mBones[i % 4], vertex.mWeights[i % 4] * corner.mShares[i / 4]};
        Weight *known =
            std::find_if(weights, weights + count, [&](const Weight &each) { return each.mBone == next.mBone; });
        if (known != weights + count)
        {
            known->mWeight += next.mWeight;
        }
        else if (next.mWeight > 0)
        {
            weights[count++] = next;
        }
    }
    const u32 strongest = std::min(count, 4u);
    f32 sum = 0;
    for (u32 i = 0; i < strongest; ++i)
    {
        for (u32 other = i + 1; other < count; ++other)
        {
            if (weights[other].mWeight > weights[i].mWeight)
            {
                std::swap(weights[i], weights[other]);
            }
        }
        sum += weights[i].mWeight;
    }
    u32 left = 255;
    for (u32 i = strongest; i-- > 0;)
    {
        const u32 weight = i == 0 ? left : std::min(left, u32(weights[i].mWeight / sum * 255 + 0.5f));
        out.mBones[i] = weights[i].mBone;
        out.mWeights[i] = u8(weight);
        left -= weight;
    }
}

static void StoreDirection(Half (&out)[4], const Vector3 &direction)
{
    out[0] = FloatToHalf(direction.x);
    out[1] = FloatToHalf(direction.y);
    out[2] = FloatToHalf(direction.z);
    out[3] = 0;
}

static ModelVertex MakeVertex(const PosedTriangle &triangle, const DecalCorner &corner, const DecalPicture &picture)
{
    const auto blend = [&](const Half(SkinVertex::*member)[3])
    {
        return Widen(triangle.mVertices[0]->*member) * corner.mShares[0] +
               Widen(triangle.mVertices[1]->*member) * corner.mShares[1] +
               Widen(triangle.mVertices[2]->*member) * corner.mShares[2];
    };
    ModelVertex vertex = {};
    StoreDirection(vertex.mPosition, blend(&SkinVertex::mPosition));
    StoreDirection(vertex.mTangent, blend(&SkinVertex::mTangent));
    StoreDirection(vertex.mBinormal, blend(&SkinVertex::mBinormal));
    StoreDirection(vertex.mNormal, blend(&SkinVertex::mNormal));
    const Vector2 uv = GetDecalUv(picture, corner.mU, corner.mV);
    vertex.mUv[0] = FloatToHalf(uv.x);
    vertex.mUv[1] = FloatToHalf(uv.y);
    BlendWeights(triangle, corner, vertex);
    return vertex;
}

/// Finds the point of the visible skin that the shot meets, and its normal. The shapes for hits are larger than the
/// model.
static void FindSkin(const ModelInstance &model, Span<const PosedMesh> meshes, const DecalPlacement &place,
                     Vector3 &outCentre, Vector3 &outNormal)
{
    constexpr f32 kBefore = 0.3f, kBehind = 0.6f; // metres
    const Vector3 start = place.mPosition - place.mDirection * kBefore;
    f32 nearest = kBefore + kBehind;
    Bounds area;
    area.IncludePoint(start);
    area.IncludePoint(start + place.mDirection * nearest);
    outCentre = place.mPosition;
    outNormal = place.mNormal;
    for (u32 mesh = 0; mesh < meshes.mCount; ++mesh)
    {
        const auto test = [&](const PosedTriangle &triangle)
        {
            const f32 distance = IntersectTriangle(triangle, start, place.mDirection);
            if (distance >= 0 && distance < nearest && Dot3(triangle.mNormal, place.mDirection) < 0)
            {
                nearest = distance;
                outCentre = start + place.mDirection * distance;
                outNormal = triangle.mNormal;
            }
        };
        VisitTriangles(model, meshes.mData[mesh], area, test);
    }
}

bool PlaceModelDecal(ModelInstance &model, const DecalPlacement &place)
{
    if (!model.GetPart(0))
    {
        return false;
    }
    SkinningPalette palette;
    BuildSkinningPalette(palette, model);
    for (u32 bone = 0; bone < palette.mCount; ++bone)
    {
        palette.mOwn[bone] = palette.mMatrices[bone] * model.GetModelBoneMatrices().mWorld;
    }
    palette.mMatrices = palette.mOwn;
    PosedMesh meshes[ModelInstance::kParts];
    u32 meshCount = 0;
    for (u32 slot = 0; slot < ModelInstance::kParts; ++slot)
    {
        const ModelResource *part = model.GetPart(slot);
        meshes[meshCount].mMesh = part ? GetModelMesh(*part) : nullptr;
        meshCount += meshes[meshCount].mMesh && PoseMesh(meshes[meshCount], palette);
    }
    Vector3 centre, normal;
    FindSkin(model, {meshes, meshCount}, place, centre, normal);
    const DecalPicture &picture = place.mDecal.mPicture;
    const f32 size = std::max(picture.mHalfWidth, picture.mHalfHeight) * place.mScale;
    const DecalBox box = MakeDecalBox(place, centre, normal, std::max(0.03f, size));
    const Bounds area = GetBoxBounds(box);
    DynamicArray<ModelVertex> vertices;
    const auto cut = [&](const PosedTriangle &triangle)
    {
        DecalCorner corners[kMaxDecalCorners];
        const bool isFacing = -Dot3(triangle.mNormal, box.mAxes.GetForward()) > kLeastDecalFacing;
        const u32 count = isFacing ? ClipToDecalBox(box, triangle.mPlaces, corners) : 0;
        for (u32 i = 2; i < count; ++i)
        {
            for (const u32 corner : {0u, i - 1, i})
            {
                vertices.GrowAndAppend(MakeVertex(triangle, corners[corner], picture));
            }
        }
    };
    for (u32 mesh = 0; mesh < meshCount; ++mesh)
    {
        VisitTriangles(model, meshes[mesh], area, cut);
    }
    return sList.Add(place.mDecal.mType, vertices, &model);
}

void DropModelDecals(const ModelInstance &model)
{
    sList.RemoveIf([&model](const PlacedDecal &decal) { return decal.mModel == &model; });
}

u32 GetModelDecalCount()
{
    return sList.GetDecals().GetCount();
}

void UpdateModelDecals()
{
    sList.Update();
}

void ClearModelDecals(bool releasesBuffer)
{
    sList.Clear();
    if (releasesBuffer)
    {
        sList.ReleaseDeviceParts();
    }
}

// Drawing

/// Models dissolve grain by grain. Each mark vanishes at a time of its own, while the skin around it does.
static bool IsSkinThere(const ModelInstance &model, const PlacedDecal &decal)
{
    constexpr f32 kFirst = 0.85f, kLast = 0.35f; // of the model that is still there
    constexpr f32 kGoldenRatio = 0.618034f;      // spreads successive places evenly
    const f32 moment = std::fmod(static_cast<f32>(decal.mFirst) * kGoldenRatio, 1.0f);
    return model.GetUserWord() >= BlendValue(kLast, kFirst, moment);
}

/// Draws all marks of a model, if the model itself is drawn in this frame.
static void DrawMarksOf(ModelInstance &model)
{
    const bool isSeen = model.mDrawFrame == gFrameTimer.mFrameCounter && model.GetPart(0);
    if (!isSeen || !SelectLevel(model, *model.GetPart(0)) || !UploadSkinConstants(model))
    {
        return;
    }
    PrepareModelLighting(model, 0);
    for (const PlacedDecal &decal : sList.GetDecals())
    {
        const MaterialRecord *material = decal.mModel == &model ? FindMaterial(decal.mType.mMaterial) : nullptr;
        if (material && IsSkinThere(model, decal))
        {
            BindMaterialPair(ComputeShaderKey(material, nullptr, true),
                             material,
                             nullptr,
                             {.mOffset = GetSway(decal.mType, gFrameTimer.mScaledTime)});
            ApplyDrawBlendState(material);
            gContext->Draw(decal.mCount, decal.mFirst);
        }
    }
}

void DrawModelDecals()
{
    if (!IsRenderFeatureOn(RenderFeature::ObjectDecals) || !sList.Bind())
    {
        return;
    }
    BeginModelBatch();
    gContext->SetRaster(kDecalRaster);
    const DynamicArray<PlacedDecal> &decals = sList.GetDecals();
    for (const PlacedDecal &decal : decals)
    {
        const auto isSameModel = [&decal](const PlacedDecal &other) { return other.mModel == decal.mModel; };
        if (std::find_if(decals.begin(), decals.end(), isSameModel) == &decal)
        {
            DrawMarksOf(const_cast<ModelInstance &>(*decal.mModel));
        }
    }
    EndModelBatch();
}
}
