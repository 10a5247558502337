#pragma once

// Links objects to the lights that matter most to them, for shadows, which only a few lights can cast.
//
//     LightSlots slots = {.mCentre = ..., .mRadius = ...};
//     LinkLight(slots, light, strength);   // for each light that reaches it
//     ... for each light: its mObjects, with the sides of the light on which they are
//
// Any thread may link. Both ends must stay at their address until the lists are emptied.

#include "core/maths/bounds.h"

namespace Kovra
{
struct LightObjects;

/// Sides of a light, as in cube maps and in the masks of the shadow maps.
enum LightFace : u32
{
    kFacePlusX = 1,
    kFaceMinusX = 2,
    kFaceMinusY = 4,
    kFacePlusY = 8,
    kFacePlusZ = 16,
    kFaceMinusZ = 32,
};

/// The lights of a drawn object.
struct LightSlots
{
    static constexpr u32 kMost = 4;

    Vector3 mCentre; // of a sphere around it
    f32 mRadius = 0;
    void *mObject = nullptr; // free for use by the owner of the slots
    u32 mCapacity = kMost;   // up to kMost
    u32 mUsed = 0;
    f32 mPriorities[kMost] = {};
    LightObjects *mLights[kMost] = {};
};

/// The objects that a light reaches.
struct LightObjects
{
    static constexpr u32 kMost = 64;

    struct Entry
    {
        LightSlots *mSlots;
        u32 mFaces; // sides on which the object lies
    };

    Vector3 mPosition;
    bool mHasFaces = true; // else all masks are 0
    u32 mCount = 0;
    Entry mObjects[kMost] = {};
};

/// If all slots are taken, replaces the light of the lowest priority, if that is lower. A light whose list is full gets
/// the slot, but doesn't list the object.
void LinkLight(LightSlots &slots, LightObjects &light, f32 priority);

/// Returns the sides of a light at this position that the box touches.
u32 GetLightFaces(const Vector3 &light, const Bounds &box);
}
