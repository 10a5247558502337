#pragma once

// Decals, oldest first. Each has a run of triangles in one array, which is uploaded when it has changed. Private to
// this folder.

#include "core/time/frame_timer.h"
#include "platform/graphics/graphics.h"
#include "render/decals/decals.h"

#include <algorithm>

namespace Kovra
{
inline constexpr RasterState kDecalRaster = {
    .mCull = CullMode::None, .mFrontCounterClockwise = true, .mBias = -256, .mSlopeBias = -3};

struct PlacedDecal
{
    DecalType mType;
    f32 mTime = 0; // when it was placed
    u32 mFirst = 0;
    u32 mCount = 0; // vertices
    f32 mOpacity = -1;
    const ModelInstance *mModel = nullptr;

    bool IsOver(f32 now) const { return mType.mLife >= 0 && now - mTime > mType.mLife + mType.mFadeOut; }

    f32 GetOpacity(f32 now) const
    {
        const f32 age = now - mTime;
        if (age < mType.mFadeIn)
        {
            return std::max(age / mType.mFadeIn, 0.0f);
        }
        const f32 left = mType.mLife + mType.mFadeOut - age;
        return mType.mLife < 0 || left >= mType.mFadeOut ? 1 : std::max(left / mType.mFadeOut, 0.0f);
    }
};

/// The owner defines SetOpacity(vertex, opacity).
template <class Vertex>
class DecalList
{
public:
    DecalList(u32 mostDecals, u32 mostVertices) : mMostDecals(mostDecals), mMostVertices(mostVertices) {}

    const DynamicArray<PlacedDecal> &GetDecals() const { return mDecals; }

    /// Removes the oldest decals if there is no room. Returns false if there are no vertices or too many, or if out of
    /// memory.
    bool Add(const DecalType &type, const DynamicArray<Vertex> &vertices, const ModelInstance *model = nullptr)
    {
        const u32 count = vertices.GetCount();
        if (count == 0 || count > mMostVertices || !mDecals.ReserveArray(mMostDecals))
        {
            return false;
        }
        while (mDecals.GetCount() == mMostDecals || mVertices.GetCount() + count > mMostVertices)
        {
            Remove(0);
        }
        const u32 first = mVertices.GetCount();
        for (const Vertex &vertex : vertices)
        {
            if (!mVertices.GrowAndAppend(vertex))
            {
                mVertices.TruncateArray(first);
                return false;
            }
        }
        mIsChanged = true;
        return mDecals.AppendToArray({type, gFrameTimer.mScaledTime, first, count, -1, model});
    }

    void Remove(u32 index)
    {
        const PlacedDecal gone = mDecals[index];
        mVertices.RemoveArrayElements(gone.mFirst, gone.mCount);
        mDecals.RemoveArrayElements(index);
        for (u32 later = index; later < mDecals.GetCount(); ++later)
        {
            mDecals[later].mFirst -= gone.mCount;
        }
        mIsChanged = true;
    }

    template <class Test>
    void RemoveIf(Test &&test)
    {
        for (u32 index = mDecals.GetCount(); index-- > 0;)
        {
            if (test(mDecals[index]))
            {
                Remove(index);
            }
        }
    }

    void Update()
    {
        const f32 now = gFrameTimer.mScaledTime;
        RemoveIf([now](const PlacedDecal &decal) { return decal.IsOver(now); });
        for (PlacedDecal &decal : mDecals)
        {
            const f32 opacity = decal.GetOpacity(now);
            if (opacity != decal.mOpacity)
            {
                decal.mOpacity = opacity;
                mIsChanged = true;
                for (u32 i = 0; i < decal.mCount; ++i)
                {
                    SetOpacity(mVertices[decal.mFirst + i], opacity);
                }
            }
        }
    }

    /// Uploads and binds the vertices, within a frame. Returns false if there is nothing to draw.
    bool Bind()
    {
        if (mDecals.IsEmpty())
        {
            return false;
        }
        if (!mBuffer)
        {
            mBuffer = GraphicsDevice::CreateBuffer(mMostVertices * sizeof(Vertex), kBindVertex, BufferUsage::Dynamic);
            mIsChanged = true;
        }
        if (mBuffer && mIsChanged)
        {
            void *memory = gContext->MapBuffer(mBuffer, MapMode::Discard);
            if (!memory)
            {
                return false;
            }
            __builtin_memcpy(memory, mVertices.GetData(), mVertices.GetCount() * sizeof(Vertex));
            mIsChanged = false;
        }
        gContext->SetVertexBuffer(0, mBuffer, sizeof(Vertex));
        return mBuffer != nullptr;
    }

    void Clear()
    {
        mDecals.ClearBuffer();
        mVertices.ClearBuffer();
        mIsChanged = false;
    }
    void ReleaseDeviceParts() { mBuffer = {}; }

private:
    DynamicArray<PlacedDecal> mDecals;
    DynamicArray<Vertex> mVertices;
    Ref<GraphicsBuffer> mBuffer;
    u32 mMostDecals;
    u32 mMostVertices;
    bool mIsChanged = false;
};

/// Returns the box of a decal with this centre.
struct DecalBox MakeDecalBox(const DecalPlacement &place, const Vector3 &centre, const Vector3 &normal, f32 halfDepth);

/// Returns texture coordinates for a position in the decal's picture.
inline Vector2 GetDecalUv(const DecalPicture &picture, f32 u, f32 v)
{
    return {picture.mLeft + (picture.mRight - picture.mLeft) * u, picture.mTop + (picture.mBottom - picture.mTop) * v};
}

/// Smallest cosine between a surface's normal and the decal's. Surfaces that face further away get no decal.
inline constexpr f32 kLeastDecalFacing = 0.35f;

// The two halves of decals.h.
void UpdateWorldDecals();
void UpdateModelDecals();
void DrawWorldDecals();
void DrawModelDecals();
void ClearWorldDecals(bool releasesBuffer);
void ClearModelDecals(bool releasesBuffer);
}
