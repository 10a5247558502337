#pragma once

// Which lights matter most to a thing, and which things a light reaches: for shadows, which only a few lights can
// throw.
//
//     LightSlots slots = {.mCentre = ..., .mRadius = ...};
//     LinkLight(slots, light, strength);   // for each light that reaches it
//     ... for each light: its mObjects, with the sides of the light on which they are
//
// Any thread may link. Both ends stay where they are until the lists are emptied.

#include "core/maths/bounds.h"

namespace Kovra
{
struct LightObjects;

/// Sides of a light, as a cube map has them. As in the shadow maps' masks.
enum LightFace : u32
{
    kFacePlusX = 1,
    kFaceMinusX = 2,
    kFaceMinusY = 4,
    kFacePlusY = 8,
    kFacePlusZ = 16,
    kFaceMinusZ = 32,
};

/// Of something that is drawn.
struct LightSlots
{
    static constexpr u32 kMost = 4;

    Vector3 mCentre; // of a sphere around it
    f32 mRadius = 0;
    void *mObject = nullptr; // whoever fills the slots may keep it here
    u32 mCapacity = kMost;   // at most that
    u32 mUsed = 0;
    f32 mPriorities[kMost] = {};
    LightObjects *mLights[kMost] = {};
};

/// Of a light.
struct LightObjects
{
    static constexpr u32 kMost = 64;

    struct Entry
    {
        LightSlots *mSlots;
        u32 mFaces; // on which it lies
    };

    Vector3 mPosition;
    bool mHasFaces = true; // else all masks are 0
    u32 mCount = 0;
    Entry mObjects[kMost] = {};
};

/// When all slots are taken, it replaces the light of the lowest priority, if that is lower. A light that is full keeps
/// the slot, but doesn't list the object.
void LinkLight(LightSlots &slots, LightObjects &light, f32 priority);

/// The sides of a light at this place that the box touches.
u32 GetLightFaces(const Vector3 &light, const Bounds &box);
}
