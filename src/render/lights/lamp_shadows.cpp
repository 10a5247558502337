#include "render/lights/lamp_shadows.h"

#include "core/time/frame_timer.h"
#include "render/core/options.h"
#include "render/core/view.h"
#include "render/lights/light_culling.h"
#include "render/lights/light_links.h"
#include "render/lights/shadow_maps.h"
#include "render/world/instanced_meshes.h"
#include "render/world/world_geometry.h"

#include <algorithm>

namespace Kovra
{
namespace
{
constexpr u32 kLamps = 3;
constexpr u32 kMostTexels = 512;
constexpr u32 kKeptFrames = 240; // textures get finer after a level was loaded, and with them the holes of leaves
constexpr f32 kNear = 0.25f;     // metres: the lamp's own frame throws no shadow, but the wall it hangs on lies beyond

struct Lamp
{
    const RenderLight *mLight = nullptr;
    Matrix4 mViewProjections[ShadowMaps::kMostLayers];
    Vector3 mPlace;
    f32 mRange = 0;
    u32 mMaterialRevision = 0;
    u32 mDrawnFrame = 0;
    u32 mUsedFrame = 0;
    ShadowMaps mMaps;
    LampShadow mShadow; // of the frame in which it was last used
};

/// As a cube's layers follow each other: what is right, down and ahead in each.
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
static DynamicArray<LightSlots> sSlots; // of the models of this frame

/// How depth follows from the distance along a face's axis: x + y / distance.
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

/// From a picture, whose corners are 0 and 1, to the screen's space.
static Matrix4 GetPictureProjection(const RenderLight &light)
{
    constexpr Matrix4 kToClip = {{{2, 0, 0, 0}, {0, -2, 0, 0}, {0, 0, 1, 0}, {-1, 1, 0, 1}}};
    return GetWorldToPicture(light) * kToClip;
}

/// The layers of the maps that a box in the world touches.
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

static void UpdateLamp(Lamp &lamp, const VisibleLight &visible, const LightObjects &reached)
{
    const RenderLight &light = *visible.mLight;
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
    lamp.mShadow = {
        lamp.mMaps.DrawMovingCasters({models, reached.mCount}, touches), visible.mShadowFade, GetDepthTerms(light)};
}

/// The one that has its maps already, else the one whose maps have been idle for longest.
static Lamp &FindLamp(const RenderLight &light)
{
    Lamp *oldest = sLamps;
    for (Lamp &lamp : sLamps)
    {
        if (lamp.mLight == &light)
        {
            return lamp;
        }
        oldest = lamp.mUsedFrame < oldest->mUsedFrame ? &lamp : oldest;
    }
    return *oldest;
}

static bool HasMaps(const RenderLight &light)
{
    return FindLamp(light).mLight == &light;
}

namespace
{
struct Choice
{
    const VisibleLight *mLight = nullptr;
    f32 mSize = 0;
};
}

/// The lamps that look largest, the first one first. Those that have maps stay a little longer.
static void ChooseLamps(Span<const VisibleLight> lights, Choice (&choices)[kLamps])
{
    constexpr f32 kStays = 1.3f;
    for (const VisibleLight &light : lights)
    {
        const f32 size = LightScreenSize(*light.mLight, light.mLight->mRange, GetCurrentView());
        Choice next = {&light, light.mShadowFade > 0 ? size * (HasMaps(*light.mLight) ? kStays : 1) : 0};
        for (Choice &choice : choices)
        {
            if (next.mSize > choice.mSize)
            {
                std::swap(next, choice);
            }
        }
    }
}

/// Finds the models that throw a shadow in the light of each lamp.
static void LinkCasters(const Choice (&choices)[kLamps], LightObjects (&outReached)[kLamps])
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
            const RenderLight *light = choices[i].mLight ? choices[i].mLight->mLight : nullptr;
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
    ChooseLamps(lights.mPointLights, choices);
    ChooseLamps(lights.mProjectedLights, choices);
    if (!choices[0].mLight)
    {
        return;
    }
    const TargetScope targets;
    for (const Choice &choice : choices)
    {
        if (choice.mLight && HasMaps(*choice.mLight->mLight))
        {
            FindLamp(*choice.mLight->mLight).mUsedFrame = gFrameTimer.mFrameCounter; // no other one gets its maps
        }
    }
    LightObjects reached[kLamps];
    LinkCasters(choices, reached);
    for (u32 i = 0; i < kLamps; ++i)
    {
        if (const VisibleLight *light = choices[i].mLight)
        {
            UpdateLamp(FindLamp(*light->mLight), *light, reached[i]);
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

void FreeLampShadows()
{
    sSlots.ClearBuffer();
    for (Lamp &lamp : sLamps)
    {
        lamp = {};
    }
}
}
