#include "render/lights/lamp_shadows.h"

#include "core/maths/random.h"
#include "core/time/frame_timer.h"
#include "physics/collision/static_world.h"
#include "render/core/options.h"
#include "render/core/view.h"
#include "render/lights/light_culling.h"
#include "render/lights/light_links.h"
#include "render/lights/shadow_maps.h"
#include "render/world/instanced_meshes.h"
#include "render/world/world_geometry.h"

#include <algorithm>
#include <utility>

namespace Kovra
{
namespace
{
constexpr u32 kLamps = 8;
constexpr u32 kSeenPoints = 16;
constexpr u32 kMostTexels = 512;
constexpr u32 kKeptFrames = 240; // textures get finer after a level was loaded, and with them the holes of leaves
constexpr f32 kNear = 0.25f;     // metres: the lamp's own frame throws no shadow, but the wall it hangs on lies beyond

struct Lamp
{
    const RenderLight *mLight = nullptr;    // that the maps show
    const RenderLight *mShown = nullptr;    // whose shadow is seen now, null for none
    const VisibleLight *mVisible = nullptr; // the same one, in this frame
    f32 mPresence = 0;                      // 0 to 1: how far its shadow has come
    Matrix4 mViewProjections[ShadowMaps::kMostLayers];
    Vector3 mPlace;
    f32 mRange = 0;
    u32 mMaterialRevision = 0;
    u32 mDrawnFrame = 0;
    u32 mUsedFrame = 0;
    ShadowMaps mMaps;
    LampShadow mShadow; // of the frame in which it was last used
};

/// A visible lamp that is near enough for a shadow.
struct LampSight
{
    const RenderLight *mLight;
    u32 mMisses = 0; // tests in a row in which its light reached nothing that is seen
    f32 mGlow = 1;   // 0 to 1: how much of its light is drawn
};

/// In the order of a cube's layers. mRight, mDown, mForward: directions in the picture.
struct CubeFace
{
    Vector3 mRight, mDown, mForward;
    u32 mFace; // LightFace
};
constexpr CubeFace kCubeFaces[] = {{{0, 0, -1}, {0, -1, 0}, {1, 0, 0}, kFacePlusX},
                                   {{0, 0, 1}, {0, -1, 0}, {-1, 0, 0}, kFaceMinusX},
                                   {{1, 0, 0}, {0, 0, 1}, {0, 1, 0}, kFacePlusY},
                                   {{1, 0, 0}, {0, 0, -1}, {0, -1, 0}, kFaceMinusY},
                                   {{1, 0, 0}, {0, -1, 0}, {0, 0, 1}, kFacePlusZ},
                                   {{-1, 0, 0}, {0, -1, 0}, {0, 0, -1}, kFaceMinusZ}};
}

static Lamp sLamps[kLamps];
static DynamicArray<LightSlots> sSlots;       // of the models of this frame
static DynamicArray<LampSight> sSights;       // in the last frame
static DynamicArray<LampSight> sFormerSights; // in the one before
static Vector3 sSeenPoints[kSeenPoints];
static u32 sSeenPointCount = 0; // so far
static RandomState sRandom = {1, 2};

/// Returns the terms that turn the distance along a face's axis into depth: x + y / distance.
static Vector2 GetDepthTerms(const RenderLight &light)
{
    const f32 near = std::min(kNear, light.mRange / 2); // a spark reaches no farther
    const f32 z = light.mRange / (light.mRange - near);
    return {z, -z * near};
}

static Matrix4 GetFaceProjection(const RenderLight &light, const CubeFace &face)
{
    const Vector2 depth = GetDepthTerms(light);
    const Matrix4 projection = {{{1, 0, 0, 0}, {0, -1, 0, 0}, {0, 0, depth.x, 1}, {0, 0, depth.y, 0}}};
    const Matrix3 axes = MatrixFromAxes(face.mRight, face.mDown, face.mForward);
    return InvertRigidAffine(MakeTransform(axes, light.mPosition)) * projection;
}

/// Returns the matrix from the world to clip space. GetWorldToPicture leads to a picture with corners at 0 and 1.
static Matrix4 GetPictureProjection(const RenderLight &light)
{
    constexpr Matrix4 kToClip = {{{2, 0, 0, 0}, {0, -2, 0, 0}, {0, 0, 1, 0}, {-1, 1, 0, 1}}};
    return GetWorldToPicture(light) * kToClip;
}

/// Returns the layers of the shadow maps that a box in the world touches, one bit each.
static u8 GetLayers(const RenderLight &light, const Bounds &box)
{
    const bool isProjected = light.Has(RenderLight::Projected);
    const Vector3 place = light.mPosition + Vector3{0, isProjected ? 0 : light.mShadow.mCasterOffset, 0};
    const Vector3 nearest = {std::clamp(place.x, box.x.mMin, box.x.mMax),
                             std::clamp(place.y, box.y.mMin, box.y.mMax),
                             std::clamp(place.z, box.z.mMin, box.z.mMax)};
    if (isProjected)
    {
        return PointInLightFrustum(light, box.GetCentre(), Length3(box.GetHalfExtents()));
    }
    if (Length3(nearest - place) > light.mRange)
    {
        return 0;
    }
    const u32 faces = GetLightFaces(light.mPosition, box);
    u8 layers = 0;
    for (u32 layer = 0; layer < ShadowMaps::kMostLayers; ++layer)
    {
        layers |= static_cast<u8>((faces & kCubeFaces[layer].mFace ? 1 : 0) << layer);
    }
    return layers;
}

static void DrawWorldMaps(Lamp &lamp, u32 layers)
{
    ClassifyWorldInstances();
    WorldInstanceSet &set = GetWorldInstances();
    const bool isEmpty = !(lamp.mLight->mShadow.mFlags & LightShadow::WorldCasters);
    for (u32 index = 0; index < set.mInstances.GetCount(); ++index)
    {
        set.mCascadeMasks[index] = isEmpty ? 0 : GetLayers(*lamp.mLight, set.mInstances[index].mBox);
    }
    MarkInstanceShadows(kNoLampShadow,
                        [&](const Bounds &box) { return isEmpty ? u8(0) : GetLayers(*lamp.mLight, box); });
    for (u32 layer = 0; layer < layers; ++layer)
    {
        lamp.mMaps.DrawWorld(
            layer, lamp.mViewProjections[layer], {.mCull = CullMode::None, .mBias = 320, .mSlopeBias = 3});
    }
}

static void UpdateLamp(Lamp &lamp, const LightObjects &reached)
{
    const RenderLight &light = *lamp.mShown;
    const bool isFlat = light.Has(RenderLight::Projected);
    const u32 layers = isFlat ? 1 : ShadowMaps::kMostLayers;
    const u32 frame = gFrameTimer.mFrameCounter;
    const u32 revision = GetWorldInstances().mMaterialRevision;
    Matrix4 projections[ShadowMaps::kMostLayers];
    for (u32 layer = 0; layer < layers; ++layer)
    {
        projections[layer] = isFlat ? GetPictureProjection(light) : GetFaceProjection(light, kCubeFaces[layer]);
    }
    const bool isNew =
        lamp.mMaps.Prepare(std::min(128u << gGraphicsOptions.mShadowDetail, kMostTexels), layers, !isFlat);
    const bool isSame = !isNew && lamp.mLight == &light && revision == lamp.mMaterialRevision &&
                        frame - lamp.mDrawnFrame < kKeptFrames &&
                        __builtin_memcmp(projections, lamp.mViewProjections, layers * sizeof(Matrix4)) == 0;
    lamp.mLight = &light;
    lamp.mUsedFrame = frame;
    lamp.mShadow = {};
    if (lamp.mMaps.GetSize() == 0)
    {
        return;
    }
    if (!isSame)
    {
        std::copy(projections, projections + layers, lamp.mViewProjections);
        lamp.mMaterialRevision = revision;
        lamp.mDrawnFrame = frame;
        DrawWorldMaps(lamp, layers);
    }
    ModelInstance *models[LightObjects::kMost];
    for (u32 i = 0; i < reached.mCount; ++i)
    {
        models[i] = static_cast<ModelInstance *>(reached.mObjects[i].mSlots->mObject);
    }
    const auto touches = [&](u32 layer, const Vector3 &centre, f32 radius)
    {
        const Bounds box = {{centre.x - radius, centre.x + radius},
                            {centre.y - radius, centre.y + radius},
                            {centre.z - radius, centre.z + radius}};
        return (GetLayers(light, box) >> layer & 1) != 0;
    };
    lamp.mShadow = {lamp.mMaps.DrawMovingCasters({models, reached.mCount}, touches),
                    lamp.mVisible->mShadowFade * lamp.mPresence,
                    GetDepthTerms(light)};
}

/// After a cut to another place, forgets what was seen before, so that shadows appear at once.
static void ForgetFormerPlace()
{
    constexpr f32 kCut = 2; // metres in a frame
    static Vector3 sEye;
    const Vector3 eye = GetCurrentView().mPosition;
    if (Length3(eye - std::exchange(sEye, eye)) > kCut)
    {
        sSights.TruncateArray(0);
        sSeenPointCount = 0;
        for (Lamp &lamp : sLamps)
        {
            lamp.mShown = nullptr;
        }
    }
}

static LampSight *FindSight(DynamicArray<LampSight> &sights, const RenderLight &light)
{
    LampSight *sight =
        std::find_if(sights.begin(), sights.end(), [&](const LampSight &sight) { return sight.mLight == &light; });
    return sight != sights.end() ? sight : nullptr;
}

/// Finds a random point of the world that the camera sees.
static void FindSeenPoint()
{
    const RenderView &view = GetCurrentView();
    const f32 x = __builtin_tanf(view.mHorizontal.mAngle) * RandomFloatInRange(sRandom, -1, 1);
    const f32 y = __builtin_tanf(view.mVertical.mAngle) * RandomFloatInRange(sRandom, -1, 1);
    const Vector3 direction = Normalised(ToWorld(view.mOrientation, {x, y, 1}));
    RayHit hit(60);
    if (RayTestStaticQuads({.mStart = view.mPosition, .mDirection = direction, .mLength = hit.mDistance}, hit))
    {
        constexpr f32 kBeforeWall = 0.05f;
        sSeenPoints[sSeenPointCount++ % kSeenPoints] = view.mPosition + (hit.mDistance - kBeforeWall) * direction;
    }
}

static bool ReachesSeenPoint(const RenderLight &light)
{
    for (u32 i = 0; i < std::min(sSeenPointCount, kSeenPoints); ++i)
    {
        // From there, as the lamp may stand in its own frame or hang on a wall.
        const Vector3 way = light.mPosition - sSeenPoints[i];
        const f32 length = Length3(way);
        RayHit hit(length - kNear);
        if (length < light.mRange &&
            !RayTestStaticQuads({.mStart = sSeenPoints[i], .mDirection = way / length, .mLength = hit.mDistance}, hit))
        {
            return true;
        }
    }
    return sSeenPointCount == 0;
}

static bool IsLightSeen(const LampSight &sight)
{
    constexpr u32 kMostMisses = 8;
    return sight.mMisses < kMostMisses;
}

/// Tests with a few rays in each frame which lights fall on something visible, and which ones only shine behind walls.
static void UpdateSights(const VisibleLights &lights)
{
    constexpr u32 kTests = 2;
    std::swap(sSights, sFormerSights);
    sSights.TruncateArray(0);
    for (const auto *list : {&lights.mPointLights, &lights.mProjectedLights})
    {
        for (const VisibleLight &light : *list)
        {
            if (light.mShadowFade > 0)
            {
                const LampSight *former = FindSight(sFormerSights, *light.mLight);
                sSights.GrowAndAppend(former ? *former : LampSight{light.mLight});
            }
        }
    }
    FindSeenPoint();
    for (u32 i = 0; i < std::min(kTests, sSights.GetCount()); ++i)
    {
        LampSight &sight = sSights[(gFrameTimer.mFrameCounter * kTests + i) % sSights.GetCount()];
        sight.mMisses = ReachesSeenPoint(*sight.mLight) ? 0 : sight.mMisses + 1;
    }
}

static Lamp *FindShownLamp(const RenderLight &light)
{
    Lamp *lamp = std::find_if(sLamps, sLamps + kLamps, [&](const Lamp &lamp) { return lamp.mShown == &light; });
    return lamp != sLamps + kLamps ? lamp : nullptr;
}

/// Returns a lamp that isn't shown: the one that already has the light's maps, or else the one whose maps have been
/// idle for longest. Returns null if all are in use.
static Lamp *FindFreeLamp(const RenderLight &light)
{
    Lamp *best = nullptr;
    for (Lamp &lamp : sLamps)
    {
        if (!lamp.mShown && lamp.mLight == &light)
        {
            return &lamp;
        }
        best = !lamp.mShown && (!best || lamp.mUsedFrame < best->mUsedFrame) ? &lamp : best;
    }
    return best;
}

namespace
{
struct Choice
{
    const VisibleLight *mLight = nullptr;
    f32 mSize = 0;
};
}

/// Chooses the lamps that look largest, in that order. Lights that fall on nothing visible come last. Lamps that
/// already cast shadows are preferred, so that they don't alternate.
static void ChooseLamps(Span<const VisibleLight> lights, Choice (&choices)[kLamps])
{
    constexpr f32 kStays = 1.3f;
    constexpr f32 kUnseen = 0.1f;
    for (const VisibleLight &light : lights)
    {
        const LampSight *sight = FindSight(sSights, *light.mLight);
        const f32 size = LightScreenSize(*light.mLight, light.mLight->mRange, GetCurrentView()) *
                         (sight && !IsLightSeen(*sight) ? kUnseen : 1);
        Choice next = {&light, light.mShadowFade > 0 ? size * (FindShownLamp(*light.mLight) ? kStays : 1) : 0};
        for (Choice &choice : choices)
        {
            if (next.mSize > choice.mSize)
            {
                std::swap(next, choice);
            }
        }
    }
}

/// Prevents jumps: a lamp that loses its shadow keeps its maps until the shadow has faded, and the next lamp waits for
/// them. Only a lamp that comes into view has its shadow at once.
static void AssignMaps(const Choice (&choices)[kLamps], const VisibleLights &lights)
{
    constexpr f32 kFadeTime = 0.5f; // seconds
    const f32 step = gFrameTimer.mFrameTime / kFadeTime;
    for (Lamp &lamp : sLamps)
    {
        lamp.mVisible = nullptr;
        for (const auto *list : {&lights.mPointLights, &lights.mProjectedLights})
        {
            for (const VisibleLight &light : *list)
            {
                lamp.mVisible = light.mLight == lamp.mShown && light.mShadowFade > 0 ? &light : lamp.mVisible;
            }
        }
        const bool isChosen = std::any_of(
            choices, choices + kLamps, [&](const Choice &choice) { return choice.mLight == lamp.mVisible; });
        lamp.mPresence = std::clamp(lamp.mPresence + (isChosen ? step : -step), 0.0f, 1.0f);
        if (!lamp.mVisible || lamp.mPresence == 0)
        {
            lamp.mShown = nullptr;
        }
    }
    for (const Choice &choice : choices)
    {
        const RenderLight *light = choice.mLight ? choice.mLight->mLight : nullptr;
        Lamp *lamp = light && !FindShownLamp(*light) ? FindFreeLamp(*light) : nullptr;
        if (lamp)
        {
            lamp->mShown = light;
            lamp->mVisible = choice.mLight;
            lamp->mPresence = FindSight(sFormerSights, *light) ? step : 1;
        }
    }
}

/// Fades lamps behind walls that have no shadow maps, because they would shine through those walls.
static void FadeUnseenLamps()
{
    constexpr f32 kFadeTime = 0.5f; // seconds
    const f32 step = gFrameTimer.mFrameTime / kFadeTime;
    for (LampSight &sight : sSights)
    {
        const bool isHidden = !IsLightSeen(sight) && !FindShownLamp(*sight.mLight) &&
                              (sight.mLight->mShadow.mFlags & LightShadow::WorldCasters);
        sight.mGlow = std::clamp(sight.mGlow + (isHidden ? -step : step), 0.0f, 1.0f);
    }
}

/// Finds the models that throw a shadow in the light of each lamp.
static void LinkCasters(LightObjects (&outReached)[kLamps])
{
    sSlots.TruncateArray(0);
    if (!sSlots.ReserveArray(GetShadowCasters().mCount)) // the links need them to stay where they are
    {
        return;
    }
    for (ModelInstance *model : GetShadowCasters())
    {
        const ModelBounds &sphere = model->GetModelBoundingSphere();
        sSlots.AppendToArray({.mCentre = sphere.mCentre, .mRadius = sphere.mRadius, .mObject = model});
        for (u32 i = 0; i < kLamps; ++i)
        {
            const RenderLight *light = sLamps[i].mShown;
            if (!light || !(light->mShadow.mFlags & LightShadow::ModelCasters))
            {
                continue;
            }
            outReached[i].mPosition = light->mPosition;
            outReached[i].mHasFaces = !light->Has(RenderLight::Projected);
            const f32 left = light->mRange + sphere.mRadius - Length3(sphere.mCentre - light->mPosition);
            if (left > 0)
            {
                LinkLight(sSlots[sSlots.GetCount() - 1], outReached[i], left / light->mRange);
            }
        }
    }
}

void RenderLampShadows()
{
    Choice choices[kLamps];
    const VisibleLights &lights = GetVisibleLights();
    ForgetFormerPlace();
    UpdateSights(lights);
    ChooseLamps(lights.mPointLights, choices);
    ChooseLamps(lights.mProjectedLights, choices);
    AssignMaps(choices, lights);
    FadeUnseenLamps();
    if (!choices[0].mLight)
    {
        return;
    }
    const TargetScope targets;
    LightObjects reached[kLamps];
    LinkCasters(reached);
    for (u32 i = 0; i < kLamps; ++i)
    {
        if (sLamps[i].mShown)
        {
            UpdateLamp(sLamps[i], reached[i]);
        }
    }
    gContext->SetRaster();
}

LampShadow GetLampShadow(const RenderLight &light)
{
    for (const Lamp &lamp : sLamps)
    {
        if (lamp.mLight == &light && lamp.mUsedFrame == gFrameTimer.mFrameCounter)
        {
            return lamp.mShadow;
        }
    }
    return {};
}

f32 GetLampGlow(const RenderLight &light)
{
    const LampSight *sight = FindSight(sSights, light);
    return sight ? sight->mGlow : 1;
}

void FreeLampShadows()
{
    sSlots.ClearBuffer();
    sSights.ClearBuffer();
    sFormerSights.ClearBuffer();
    sSeenPointCount = 0;
    for (Lamp &lamp : sLamps)
    {
        lamp = {};
    }
}
}
