#include "render/lights/light_links.h"

#include "core/threads/lock.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
static ReentrantLock sLock;

u32 GetLightFaces(const Vector3 &light, const Bounds &box)
{
    f32 offset[3], extent[3], gap[3];
    for (u32 axis = 0; axis < 3; ++axis)
    {
        offset[axis] = box[axis].mMin + box[axis].mMax - 2 * light[axis];
        extent[axis] = box[axis].mMax - box[axis].mMin;
        gap[axis] = std::abs(offset[axis]) - extent[axis];
    }
    static constexpr u32 kFaces[3][2] = {
        {kFacePlusX, kFaceMinusX}, {kFacePlusY, kFaceMinusY}, {kFacePlusZ, kFaceMinusZ}};
    u32 faces = 0;
    for (u32 axis = 0; axis < 3; ++axis)
    {
        const f32 least = std::max({gap[(axis + 1) % 3], gap[(axis + 2) % 3], 0.0f}) - extent[axis];
        faces |= offset[axis] >= least ? kFaces[axis][0] : 0;
        faces |= -offset[axis] >= least ? kFaces[axis][1] : 0;
    }
    return faces;
}

static void AddToLight(LightObjects &light, LightSlots &slots)
{
    if (light.mCount == LightObjects::kMost)
    {
        return;
    }
    const Vector3 &c = slots.mCentre;
    const f32 r = std::max(slots.mRadius, 0.0f);
    const Bounds box = {{c.x - r, c.x + r}, {c.y - r, c.y + r}, {c.z - r, c.z + r}};
    light.mObjects[light.mCount++] = {&slots, light.mHasFaces ? GetLightFaces(light.mPosition, box) : 0};
}

static void RemoveFromLight(LightObjects &light, const LightSlots &slots)
{
    LightObjects::Entry *end = light.mObjects + light.mCount;
    LightObjects::Entry *found =
        std::find_if(light.mObjects, end, [&](const LightObjects::Entry &entry) { return entry.mSlots == &slots; });
    if (found != end)
    {
        *found = end[-1];
        --light.mCount;
    }
}

void LinkLight(LightSlots &slots, LightObjects &light, f32 priority)
{
    const ScopedLock lock(sLock);
    u32 slot = slots.mUsed;
    if (slots.mUsed < std::min(slots.mCapacity, LightSlots::kMost))
    {
        ++slots.mUsed;
    }
    else
    {
        slot =
            static_cast<u32>(std::min_element(slots.mPriorities, slots.mPriorities + slots.mUsed) - slots.mPriorities);
        if (slots.mUsed == 0 || priority <= slots.mPriorities[slot])
        {
            return;
        }
        RemoveFromLight(*slots.mLights[slot], slots);
    }
    slots.mLights[slot] = &light;
    slots.mPriorities[slot] = priority;
    AddToLight(light, slots);
}
}
