#include "render/lights/shadow_cascades.h"

#include "core/maths/scalar.h"
#include "core/time/frame_timer.h"
#include "render/core/options.h"
#include "render/core/view.h"
#include "render/lights/light_culling.h"
#include "render/lights/shadow_maps.h"
#include "render/world/instanced_meshes.h"
#include "render/world/world_geometry.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
namespace
{
constexpr f32 kHalfWidths[kShadowCascades - 1] = {2.66f, 4.5f, 7.4f, 15.4f, 27.4f}; // metres, for a view of 90 degrees
constexpr f32 kUsualDistance = 200;
constexpr f32 kSlopeBias[kShadowCascades] = {2.5f, 2, 1.5f, 1.3f, 1.3f, 1};
constexpr f32 kReach = 500;
constexpr f32 kMargin = 0.2f; // of the half width, within which the middle may move
constexpr u32 kMostTexels = 2048;
constexpr u32 kKeptFrames = 240; // textures get finer after a level was loaded, and with them the holes of leaves

struct Cascade
{
    Vector3 mCentre; // in the sun's space
    f32 mHalfWidth = 0;
    u32 mDrawnFrame = 0;
    bool mIsValid = false;
};

struct SunShadows
{
    ShadowMaps mMaps;
    Vector3 mDirection;
    Matrix3 mAxes;
    u32 mMaterialRevision = 0;
    Cascade mCascades[kShadowCascades];
    SunShadowParams mParams;
    TextureView *mShown = nullptr;
};
}

static SunShadows sSun;
static SunShadowSettings sSettings;

void SetSunShadowSettings(const SunShadowSettings &settings)
{
    sSettings = settings;
}

const SunShadowSettings &GetSunShadowSettings()
{
    return sSettings;
}

f32 GetSunShadowStrength(const RenderLight &sun)
{
    return sSun.mShown ? ClampToUnit(sSettings.mStrength < 0 ? sun.mShadow.mStrength : sSettings.mStrength) : 0;
}

/// The last cascade reaches as far as shadows are drawn.
static f32 GetHalfWidth(u32 cascade)
{
    constexpr f32 kShare = 0.75f;
    constexpr f32 kLeast = 30;
    constexpr f32 kMost = 1000;
    const f32 distance = sSettings.mDistance > 0 ? sSettings.mDistance : kUsualDistance;
    return cascade < kShadowCascades - 1 ? kHalfWidths[cascade] : std::clamp(distance * kShare, kLeast, kMost);
}

static u32 GetMapSize()
{
    return std::min(128u << gGraphicsOptions.mShadowDetail, kMostTexels);
}

void ForgetSunShadows()
{
    for (Cascade &cascade : sSun.mCascades)
    {
        cascade.mIsValid = false;
    }
}

/// Returns false if there is no memory for the maps.
static bool PrepareMaps(const RenderLight &sun)
{
    const Vector3 direction = sun.GetDirection();
    const u32 revision = GetWorldInstances().mMaterialRevision;
    if (sSun.mMaps.Prepare(GetMapSize(), kShadowCascades, false) || revision != sSun.mMaterialRevision ||
        Dot3(direction, sSun.mDirection) < 0.9999999f)
    {
        sSun.mDirection = direction;
        sSun.mAxes = MatrixFromDirection(direction);
        sSun.mMaterialRevision = revision;
        ForgetSunShadows();
    }
    return sSun.mMaps.GetSize() != 0;
}

/// Moves the centre to whole texels, because edges would otherwise flicker while the camera moves.
static Vector3 SnapToTexels(const Vector3 &centre, f32 halfWidth)
{
    const f32 texel = 2 * halfWidth / static_cast<f32>(sSun.mMaps.GetSize());
    return {std::floor(centre.x / texel) * texel, std::floor(centre.y / texel) * texel, centre.z};
}

/// Places the cascades along the view. Returns a bit for each that has to be drawn.
static u8 PlaceCascades(const RenderView &view)
{
    constexpr f32 kSteps = 4; // or each step of a zoom would change all maps
    const f32 tangent = view.mHorizontal.mTangent;
    const f32 scale = std::max(std::ceil(tangent * kSteps) / kSteps, 1.0f);
    const f32 narrowing = 2 / (2 * tangent * tangent + 1);
    f32 near = view.mNear;
    u8 stale = 0;
    for (u32 i = 0; i < kShadowCascades; ++i)
    {
        const f32 radius = GetHalfWidth(i) * scale;
        const f32 corner = std::min(near * tangent * 1.4142135f, radius); // of the view, at its near end
        const f32 depth = near + std::sqrt(radius * radius - corner * corner);
        const Vector3 centre = ToLocal(sSun.mAxes, view.mPosition + view.mOrientation.GetForward() * depth);
        const f32 halfWidth = radius * (1.01f + kMargin);
        Cascade &cascade = sSun.mCascades[i];
        const bool isKept = cascade.mIsValid && cascade.mHalfWidth == halfWidth &&
                            Length3(centre - cascade.mCentre) < radius * kMargin &&
                            gFrameTimer.mFrameCounter - cascade.mDrawnFrame < kKeptFrames;
        if (!isKept)
        {
            cascade = {SnapToTexels(centre, halfWidth), halfWidth, gFrameTimer.mFrameCounter, true};
            stale |= 1 << i;
        }
        near = std::max(depth * narrowing - near, near);
    }
    return stale;
}

/// Returns true if a box in the sun's space can cast a shadow into the cascade.
static bool ReachesCascade(const Cascade &cascade, const Vector3 &centre, const Vector3 &half)
{
    const Vector3 offset = centre - cascade.mCentre;
    return std::fabs(offset.x) < cascade.mHalfWidth + half.x && std::fabs(offset.y) < cascade.mHalfWidth + half.y &&
           offset.z - half.z < cascade.mHalfWidth && offset.z + half.z > -kReach;
}

/// Returns those of `cascades` into which a box casts its shadow.
static u8 GetCascades(u8 cascades, const Bounds &box)
{
    const Matrix3 &axes = sSun.mAxes;
    const auto getExtent = [](const Vector3 &axis, const Vector3 &half)
    { return std::fabs(axis.x) * half.x + std::fabs(axis.y) * half.y + std::fabs(axis.z) * half.z; };
    const Vector3 centre = ToLocal(axes, box.GetCentre());
    const Vector3 boxHalf = box.GetHalfExtents();
    const Vector3 half = {
        getExtent(axes.GetRight(), boxHalf), getExtent(axes.GetDown(), boxHalf), getExtent(axes.GetForward(), boxHalf)};
    u8 mask = 0;
    for (u32 i = 0; i < kShadowCascades; ++i)
    {
        const bool isIn = (cascades >> i & 1) && ReachesCascade(sSun.mCascades[i], centre, half);
        mask |= static_cast<u8>(isIn << i);
    }
    return mask;
}

static void MarkCasters(u8 cascades)
{
    WorldInstanceSet &set = GetWorldInstances();
    for (u32 index = 0; index < set.mInstances.GetCount(); ++index)
    {
        set.mCascadeMasks[index] = GetCascades(cascades, set.mInstances[index].mBox);
    }
    // The last map shows no grass, only what is larger.
    constexpr f32 kLeastSize = 2; // metres across
    constexpr u8 kLast = 1 << (kShadowCascades - 1);
    const auto getCascades = [cascades](const Bounds &box)
    {
        const bool isSmall = 2 * Length3(box.GetHalfExtents()) < kLeastSize;
        return GetCascades(isSmall ? cascades & u8(~kLast) : cascades, box);
    };
    MarkInstanceShadows(kNoSunShadow, getCascades);
}

static Matrix4 GetViewProjection(const Cascade &cascade)
{
    const f32 scale = 1 / cascade.mHalfWidth;
    const f32 depthScale = 1 / (kReach + cascade.mHalfWidth);
    const Matrix4 projection = {
        {{scale, 0, 0, 0}, {0, -scale, 0, 0}, {0, 0, depthScale, 0}, {0, 0, kReach * depthScale, 1}}};
    const Matrix4 sunToWorld = MakeTransform(sSun.mAxes, ToWorld(sSun.mAxes, cascade.mCentre));
    return InvertRigidAffine(sunToWorld) * projection;
}

static void DrawWorldMaps(u8 cascades)
{
    ClassifyWorldInstances();
    MarkCasters(cascades);
    for (u32 i = 0; i < kShadowCascades; ++i)
    {
        if (cascades >> i & 1)
        {
            sSun.mMaps.DrawWorld(
                i, GetViewProjection(sSun.mCascades[i]), {.mCull = CullMode::None, .mSlopeBias = kSlopeBias[i]});
        }
    }
}

/// Objects that are smaller than a few texels cast no shadow.
static bool TouchesCascade(u32 index, const Vector3 &centre, f32 radius)
{
    constexpr f32 kLeastTexels = 3;
    const Cascade &cascade = sSun.mCascades[index];
    return radius * static_cast<f32>(sSun.mMaps.GetSize()) > kLeastTexels * cascade.mHalfWidth &&
           ReachesCascade(cascade, ToLocal(sSun.mAxes, centre), {radius, radius, radius});
}

static void FillParams()
{
    SunShadowParams &params = sSun.mParams;
    const f32 size = static_cast<f32>(sSun.mMaps.GetSize());
    params.mKernel[0] = {-1 / size, -1 / size, 1.366f / size, -0.366f / size};
    params.mKernel[1] = {-0.366f / size, 1.366f / size, 0, 0};
    params.mWorldToSun = InvertRigidAffine(MakeTransform(sSun.mAxes, {}));
    params.mReach = kReach;
    params.mMapSize = size;
    for (u32 i = 0; i < kShadowCascades; ++i)
    {
        const Cascade &cascade = sSun.mCascades[i];
        const Vector3 &centre = cascade.mCentre;
        params.mCascades[i] = {centre.x, centre.y, centre.z, 1 / cascade.mHalfWidth};
        params.mBlur[i] = {kHalfWidths[0] / GetHalfWidth(i), 0, 0, 0};
    }
}

void RenderSunShadows()
{
    sSun.mShown = nullptr;
    const RenderLight *sun = GetVisibleLights().mSun;
    if (!sun || !PrepareMaps(*sun))
    {
        return;
    }
    const TargetScope targets;
    if (const u8 stale = PlaceCascades(GetCurrentView()))
    {
        DrawWorldMaps(stale);
    }
    sSun.mShown = sSun.mMaps.DrawMovingCasters(GetShadowCasters(), TouchesCascade);
    FillParams();
    gContext->SetRaster();
}

TextureView *GetSunShadowMaps()
{
    return sSun.mShown;
}

const SunShadowParams &GetSunShadowParams()
{
    return sSun.mParams;
}

void FreeSunShadows()
{
    sSun = {};
}
}
