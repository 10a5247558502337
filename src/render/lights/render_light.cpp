/*
 * Keeps the lights in a pool and derives cones, frusta and matrices from what their owners set.
 * Setters that move or resize a light clear mBoundsValid, while changes to the set raise
 * sHasChanged, which tells the light tree to catch up. While the set is frozen, allocation fails
 * and releases are put off until ThawLightSet. The frustum tests read corners and planes that
 * UpdateRenderLightProjection must have refreshed.
 */
#include "render/lights/render_light.h"

#include "core/time/frame_timer.h"

#include <cmath>
#include <utility>

namespace Kovra
{
static constexpr u32 kLightsPerBlock = 16;
static constexpr f32 kLeastNearDistance = 0.1f;
static constexpr f32 kLeastColourSum = 0.01f;

static IndexPool<RenderLight> sPool{kLightsPerBlock};
// Starts true so that the first query reports a change even if no light was ever added.
static bool sHasChanged = true;
static bool sIsFrozen = false;
static u32 sFrozenFrame = 0;
// Spares ThawLightSet a walk through the pool in frames without late releases.
static bool sHasLateReleases = false;

RenderLight *AllocRenderLight()
{
    const i32 index = IsLightSetFrozen() ? kNoIndex : sPool.AcquirePoolIndex();
    if (index == kNoIndex)
    {
        return nullptr;
    }
    RenderLight *light = sPool.GetPoolItem(index);
    // ReleaseObjectLight finds the slot by this index, so it must stay unchanged as long as the
    // light lives.
    light->mPoolIndex = index;
    sHasChanged = true;
    return light;
}

void ReleaseObjectLight(RenderLight *light)
{
    if (!light)
    {
        return;
    }
    if (IsLightSetFrozen())
    {
        // Cleared directly, because SetRenderLightEnabled does nothing while the set is frozen.
        // The memory stays valid, so pointers in the frozen tree can still be followed.
        light->Set(RenderLight::Enabled, false);
        light->mIsReleased = sHasLateReleases = true;
        return;
    }
    sPool.FreePoolIndex(light->mPoolIndex);
    sHasChanged = true;
}

void ResetRenderLight(RenderLight &light)
{
    // Reads the old flags before they are overwritten. The reset leaves just Enabled, so the set
    // changes only if the light was off or was the sun.
    sHasChanged |= !light.Has(RenderLight::Enabled) || light.Has(RenderLight::Global);
    // Members that aren't named return to their defaults, which also marks the bounds as out of
    // date. Losing the pool index would make a later release free the wrong slot.
    light = {.mClipBox = light.mClipBox,
             .mClipRotation = light.mClipRotation,
             .mPoolIndex = light.mPoolIndex,
             .mNextOcclusionTest = light.mNextOcclusionTest};
}

void MakeRenderLightGlobal(RenderLight &light)
{
    light.Set(RenderLight::Global, true);
    sHasChanged = true;
}

void SetRenderLightEnabled(RenderLight &light, bool on)
{
    if (!IsLightSetFrozen() && light.Has(RenderLight::Enabled) != on)
    {
        light.Set(RenderLight::Enabled, on);
        sHasChanged = true;
    }
}

void SetRenderLightOrientation(RenderLight &light, const Matrix3 &orientation)
{
    light.mOrientation = orientation;
    light.mBoundsValid = false;
}

void SetRenderLightClipBox(RenderLight &light, const Bounds &box)
{
    light.mClipBox = box;
    light.mBoundsValid = false;
}

void SetRenderLightClipRotation(RenderLight &light, const Quaternion &rotation)
{
    light.mClipRotation = rotation;
    light.mBoundsValid = false;
}

void SetRenderLightCone(RenderLight &light, f32 innerAngle, f32 outerAngle)
{
    constexpr f32 kInPlaceOfZero = 0.01f;
    // Also keeps the scale finite: equal angles give a difference of 0, which becomes 0.01 and a
    // scale of 100.
    const auto positive = [](f32 value) { return value > 0 ? value : kInPlaceOfZero; };
    const f32 outerCosine = std::cos(positive(outerAngle) / 2);
    // Makes (cosine + offset) x scale run from 0 at the outer edge to 1 at the inner one. Full
    // angles of 60 and 90 degrees give cosines 0.866 and 0.707, so the scale is about 6.29.
    light.mConeScale = 1 / positive(std::cos(positive(innerAngle) / 2) - outerCosine);
    light.mConeOffset = -outerCosine;
    light.mBoundsValid = false;
}

VolumeCorners MakeVolumeCorners(const Matrix3 &orientation, const Vector3 &position, const Vector3 &nearCorner,
                                const Vector3 &farCorner)
{
    VolumeCorners corners;
    for (u32 i = 0; i < 8; ++i)
    {
        const Vector3 &corner = i & 4 ? farCorner : nearCorner;
        // Walks around each end: x has the signs -, +, +, - and y has -, -, +, + for i = 0 to 3,
        // then the same for the far end.
        const Vector3 local = {(i + 1) & 2 ? corner.x : -corner.x, i & 2 ? corner.y : -corner.y, corner.z};
        corners.mPoints[i] = position + ToWorld(orientation, local);
    }
    return corners;
}

f32 GetInverseLightDepth(const RenderLight &light)
{
    // An empty or reversed depth range gives 0 instead of a division by zero or a negative scale.
    return light.mRange > light.mNearDistance ? 1 / (light.mRange - light.mNearDistance) : 0;
}

Matrix4 GetWorldToPicture(const RenderLight &light)
{
    const bool isParallel = light.Has(RenderLight::FixedSize);
    const f32 y = 0.5f / (isParallel ? light.mFixedHalfSize : std::tan(light.mFieldOfView / 2));
    const f32 x = y / light.mAspect;
    // With perspective, depth is divided by the distance afterwards, hence the extra factor. A
    // near distance of 1 and a range of 11 give 1.1 and -1.1: (1.1 - 1.1) / 1 = 0 at the near end,
    // (12.1 - 1.1) / 11 = 1 at the far end.
    const f32 z = GetInverseLightDepth(light) * (isParallel ? 1 : light.mRange);
    const f32 near = -z * light.mNearDistance;
    // The 0.5 centres the picture. In the perspective matrix it stands in the row that is
    // multiplied by the distance, so that it survives the division by w.
    const Matrix4 projection = isParallel ? Matrix4{{{x, 0, 0, 0}, {0, y, 0, 0}, {0, 0, z, 0}, {0.5f, 0.5f, near, 1}}}
                                          : Matrix4{{{x, 0, 0, 0}, {0, y, 0, 0}, {0.5f, 0.5f, z, 1}, {0, 0, near, 0}}};
    return InvertRigidAffine(MakeTransform(light.mOrientation, light.mPosition)) * projection;
}

VolumeCorners ClipBoxCorners(const RenderLight &light)
{
    const Vector3 half = light.mClipBox.GetHalfExtents();
    // The near end gets a negative distance because the box is placed by its centre, whereas both
    // ends of a frustum lie in front of the light.
    return MakeVolumeCorners(
        MatrixFromQuaternion(light.mClipRotation), light.mClipBox.GetCentre(), {half.x, half.y, -half.z}, half);
}

static Vector3 GetFrustumCorner(const RenderLight &light, f32 distance)
{
    const f32 halfHeight =
        light.Has(RenderLight::FixedSize) ? light.mFixedHalfSize : std::tan(light.mFieldOfView / 2) * distance;
    return {halfHeight * light.mAspect, halfHeight, distance};
}

void UpdateRenderLightProjection(RenderLight &light)
{
    // Stands before the early return because point lights need new bounds too.
    light.mBoundsValid = false;
    if (!light.Has(RenderLight::Projected))
    {
        return;
    }
    // Has to precede the corners, which are built from this distance.
    light.mNearDistance = std::fmax(light.mNearDistance, kLeastNearDistance);
    light.mFrustumCorners = MakeVolumeCorners(light.mOrientation,
                                              light.mPosition,
                                              GetFrustumCorner(light, light.mNearDistance),
                                              GetFrustumCorner(light, light.mRange));

    // Three corners for each plane, the middle one being where the two edges meet. Their order
    // makes the normal point outwards: 0, 1, 3 on the near end gives one that points back towards
    // the light.
    static constexpr u8 kPlaneCorners[6][3] = {{0, 1, 3}, {0, 4, 5}, {1, 5, 6}, {3, 6, 7}, {0, 7, 4}, {4, 7, 5}};
    const Vector3 *points = light.mFrustumCorners.mPoints;
    for (u32 plane = 0; plane < 6; ++plane)
    {
        const auto [a, b, c] = kPlaneCorners[plane];
        const Vector3 normal = Normalised(Cross3(points[a] - points[b], points[c] - points[b]));
        light.mFrustumPlanes[plane] = {normal, -Dot3(normal, points[a])};
    }
}

bool IsLightDark(const RenderLight &light)
{
    // Written as a negated comparison so that a colour that isn't a number counts as dark.
    return !(Dot3(light.GetShownColour(), {1, 1, 1}) >= kLeastColourSum);
}

bool IsPointInLightBox(const RenderLight &light, const Vector3 &point, f32 margin)
{
    if (!light.Has(RenderLight::ClipBox))
    {
        return false;
    }
    // Turns the point into the box's own axes, where each side can be compared with a half extent.
    const Vector3 local = ToLocal(MatrixFromQuaternion(light.mClipRotation), point - light.mClipBox.GetCentre());
    const Vector3 half = light.mClipBox.GetHalfExtents();
    return std::fabs(local.x) <= half.x + margin && std::fabs(local.y) <= half.y + margin &&
           std::fabs(local.z) <= half.z + margin;
}

bool PointInLightFrustum(const RenderLight &light, const Vector3 &point, f32 margin)
{
    for (const VolumePlane &plane : light.mFrustumPlanes)
    {
        // The normals have unit length, so the margin is in metres. Beyond an edge or corner a
        // point may pass although it is farther away than the margin, because each plane is tested
        // alone.
        if (Dot3(plane.mNormal, point) + plane.mDistance > margin)
        {
            return false;
        }
    }
    return true;
}

const IndexPool<RenderLight> &GetRenderLightPool()
{
    return sPool;
}

bool HaveLightsChanged()
{
    return sHasChanged;
}

bool IsLightSetFrozen()
{
    // Comparing the frame lets a freeze lapse by itself if ThawLightSet was never called for that
    // frame.
    return sIsFrozen && sFrozenFrame == gFrameTimer.mFrameCounter;
}

void FreezeLightSet()
{
    sIsFrozen = true;
    sFrozenFrame = gFrameTimer.mFrameCounter;
    // Changes from here on count towards the next update.
    sHasChanged = false;
}

void ThawLightSet()
{
    // Has to come first: ReleaseObjectLight would otherwise find the set still frozen and put the
    // releases off again.
    sIsFrozen = false;
    if (!std::exchange(sHasLateReleases, false))
    {
        return;
    }
    for (const auto item : sPool)
    {
        if (item.mRecord.mIsReleased)
        {
            ReleaseObjectLight(&item.mRecord);
        }
    }
}

void FreeRenderLights()
{
    sPool.FreePoolBlocks();
    // Makes the next update drop whatever it knew about the freed lights.
    sHasChanged = true;
    sIsFrozen = sHasLateReleases = false;
}
}
