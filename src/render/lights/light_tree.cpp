#include "render/lights/light_tree.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <utility>

namespace Kovra
{
static LightTree sTree;

static Bounds MakeBox(const Vector3 &centre, const Vector3 &half)
{
    Bounds box;
    box.IncludePoint(centre - half);
    box.IncludePoint(centre + half);
    return box;
}

/// Boxes that don't meet leave the least corner of the first.
static Bounds IntersectBounds(const Bounds &box, const Bounds &other)
{
    if (!box.Overlaps(other))
    {
        return MakeBox({box.x.mMin, box.y.mMin, box.z.mMin}, {});
    }
    Bounds both;
    for (u32 axis = 0; axis < 3; ++axis)
    {
        both[axis] = {std::fmax(box[axis].mMin, other[axis].mMin), std::fmin(box[axis].mMax, other[axis].mMax)};
    }
    return both;
}

static Bounds GetConeBounds(const RenderLight &light)
{
    const f32 cosine = -light.mConeOffset;
    const f32 range = light.mRange;
    const f32 side = cosine >= 0 ? range * std::sqrt(std::fmax(1 - cosine * cosine, 0.0f)) : range;
    const Bounds own = {{-side, side}, {-side, side}, {std::fmin(cosine, 0.0f) * range, range}};
    const Bounds turned = TransformBoxBounds(own, light.mOrientation, false);
    return MakeBox(light.mPosition + turned.GetCentre(), turned.GetHalfExtents());
}

static Bounds ComputeLightBounds(const RenderLight &light)
{
    Bounds box;
    if (light.Has(RenderLight::Projected))
    {
        for (const Vector3 &corner : light.mFrustumCorners.mPoints)
        {
            box.IncludePoint(corner);
        }
    }
    else
    {
        box = MakeBox(light.mPosition, {light.mRange, light.mRange, light.mRange});
        box = light.Has(RenderLight::LimitCone) ? IntersectBounds(box, GetConeBounds(light)) : box;
    }
    if (light.Has(RenderLight::ClipBox))
    {
        box = IntersectBounds(box, TransformBoxBounds(light.mClipBox, MatrixFromQuaternion(light.mClipRotation), true));
    }
    // Damaged data may hold any number, and one box without end would spoil the whole tree.
    return std::isfinite(Length3(box.GetHalfExtents()) + Length3(box.GetCentre())) ? box : MakeBox({}, {});
}

const Bounds &GetLightBounds(RenderLight &light)
{
    if (!std::exchange(light.mBoundsValid, true))
    {
        light.mWorldBounds = ComputeLightBounds(light);
    }
    return light.mWorldBounds;
}

/// Returns false if out of memory.
static bool MakeRoomForLight(u32 index)
{
    while (index >= sTree.mLights.GetCount())
    {
        if (!sTree.mLights.GrowArray() || !sTree.mBoxes.GrowArray())
        {
            return false;
        }
        sTree.mLights.AppendToArray(nullptr);
        sTree.mBoxes.AppendToArray({});
    }
    return true;
}

/// Dark lights too: they may brighten in any frame.
static void CollectLights()
{
    std::fill(sTree.mLights.begin(), sTree.mLights.end(), nullptr);
    sTree.mGlobalLight = nullptr;
    for (const auto item : GetRenderLightPool())
    {
        RenderLight &light = item.mRecord;
        if (!light.Has(RenderLight::Enabled))
        {
            continue;
        }
        if (light.Has(RenderLight::Global))
        {
            const bool isBetter = !sTree.mGlobalLight || IsLightDark(*sTree.mGlobalLight);
            sTree.mGlobalLight = isBetter ? &light : sTree.mGlobalLight;
        }
        else if (MakeRoomForLight(u32(item.mIndex)))
        {
            sTree.mLights[u32(item.mIndex)] = &light;
        }
    }
}

/// Returns true if any box has changed.
static bool RefreshBoxes()
{
    bool hasChanged = false;
    for (u32 index = 0; index < sTree.mLights.GetCount(); ++index)
    {
        RenderLight *light = sTree.mLights[index];
        const Bounds box = light ? GetLightBounds(*light) : Bounds();
        hasChanged |= std::memcmp(&box, &sTree.mBoxes[index], sizeof(box)) != 0;
        sTree.mBoxes[index] = box;
    }
    return hasChanged;
}

void UpdateLightTree()
{
    if (IsLightSetFrozen())
    {
        return;
    }
    ThawLightSet(); // after a frame that wasn't drawn
    // Where the sun is dark, another one may shine by now.
    if (HaveLightsChanged() || (sTree.mGlobalLight && IsLightDark(*sTree.mGlobalLight)))
    {
        CollectLights();
    }
    FreezeLightSet();
    if (RefreshBoxes())
    {
        sTree.mTree.Update(sTree.mBoxes);
    }
}

void ClearLightTree()
{
    sTree = LightTree();
}

const LightTree *GetLightTree()
{
    // Changes in a frozen frame become visible in the next one.
    return IsLightSetFrozen() || !HaveLightsChanged() ? &sTree : nullptr;
}

RenderLight *GetCurrentGlobalLight()
{
    return GetLightTree() ? sTree.mGlobalLight : nullptr;
}
}
