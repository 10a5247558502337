#include "render/glow/coronas.h"

#include "render/glow/glow_quads.h"
#include "render/glow/glow_set.h"
#include "render/glow/placed_coronas.h"

#include <cmath>

namespace Kovra
{
static GlowSet<Corona> sCoronas;
static u32 sGeneration = 1;

Bounds Corona::GetBounds() const
{
    return {{mPosition.x - mSize, mPosition.x + mSize},
            {mPosition.y - mSize, mPosition.y + mSize},
            {mPosition.z - mSize, mPosition.z + mSize}};
}

Corona *AllocCoronaRecord()
{
    return sCoronas.Add();
}

Corona *CloneCoronaRecord(const Corona &corona)
{
    Corona *copy = sCoronas.Add();
    if (copy)
    {
        const i32 index = copy->mPoolIndex;
        *copy = corona;
        copy->mUpdater = nullptr;
        copy->mPoolIndex = index;
    }
    return copy;
}

void ReleaseObjectCorona(Corona *corona)
{
    sCoronas.Remove(corona);
}

void FreeCoronas()
{
    sCoronas.Clear();
    ++sGeneration;
}

u32 GetCoronaGeneration()
{
    return sGeneration;
}

/// Returns the distance from the camera to a corner of its near plane.
static f32 GetNearCornerDistance(const RenderView &view)
{
    const f32 x = view.mHorizontal.mTangent, y = view.mVertical.mTangent;
    return view.mNear * std::sqrt(1 + x * x + y * y);
}

f32 GetCoronaIntensity(const Corona &corona, const Vector3 &offset, const RenderView &view)
{
    constexpr f32 kFromBehind = 0.25f;
    constexpr f32 kFadeStart = 60, kFadeLength = 15; // metres
    const Vector3 way = view.mPosition - (corona.mPosition + offset);
    const f32 distance = Length3(way);
    f32 intensity = 1;
    if (corona.mFlags & Corona::Directional)
    {
        const f32 cosine = distance > 0 ? Dot3(corona.mDirection, way) / distance : 0;
        intensity = distance > 0 ? kFromBehind + (1 - kFromBehind) * std::fmax(cosine, 0.0f) : 0;
    }
    if (!(corona.mFlags & Corona::StaysFarAway) && distance > kFadeStart)
    {
        intensity *= 1 - (distance - kFadeStart) / kFadeLength;
    }
    if (!(corona.mFlags & Corona::StaysNear) && corona.mSize > 0)
    {
        const f32 depth = -Dot3(view.mOrientation.GetForward(), way) - GetNearCornerDistance(view);
        intensity *= depth < corona.mSize ? std::fmax(depth / corona.mSize, 0.0f) : 1;
    }
    return intensity;
}

static void DrawCorona(Corona &corona)
{
    if (corona.mFlags & Corona::Hidden)
    {
        return;
    }
    if (corona.mUpdater)
    {
        corona.mUpdater->UpdateCorona(corona);
    }
    constexpr f32 kMostFogOnBeacon = 0.3f; // what is lit to be seen from afar shines through mist
    const RenderView &view = GetCurrentView();
    const Vector3 way = corona.mPosition - view.mPosition;
    const Vector3 offset = Normalised(way) * (-corona.mSize * corona.mOffset);
    const f32 intensity = GetCoronaIntensity(corona, offset, view);
    if (corona.mTexture >= 0 && intensity > 0 && Dot3(way, view.mOrientation.GetForward()) >= 0)
    {
        const GlowQuad quad = {.mCentre = corona.mPosition + offset,
                               .mHalfSize = corona.mSize,
                               .mColour = corona.mColour * intensity,
                               .mSoftRange = std::fmax(corona.mOffset, 0.0f) * corona.mSize,
                               .mMostFog = corona.mFlags & Corona::StaysFarAway ? kMostFogOnBeacon : 1,
                               .mTexture = corona.mTexture};
        if (!AddGlowQuad(quad))
        {
            DrawGlowQuads();
            (void)AddGlowQuad(quad);
        }
    }
}

void RenderCoronas()
{
    SyncPlacedCoronas();
    sCoronas.VisitVisible(DrawCorona);
    DrawGlowQuads();
}
}
