#include "render/world/visibility.h"

#include "core/console/registry.h"
#include "core/time/frame_timer.h"
#include "entity/core/client_object.h"
#include "entity/core/entity_lists.h"
#include "entity/core/shown_changes.h"
#include "physics/collision/object_tree.h"
#include "physics/collision/still_boxes.h"
#include "render/core/view.h"
#include "render/world/occlusion.h"
#include "resources/textures/streaming.h"

#include <algorithm>

namespace Kovra
{
bool (*gTestBoxOcclusion)(const Bounds &box, bool exact) = nullptr;

static bool sRenderEverything = false;

static DynamicArray<PlacedClientObject *> sObjects; // those that are shown; null: gone since the last frame
static StillBoxes sBoxes;                           // theirs; empty when there is nothing to see
static MovingBoxTree sTree;
static bool sHasTree = false;

void InitVisibility()
{
    sRenderEverything = false;
    RegisterBoolVariable(u"Visibility.RenderEverything", &sRenderEverything);
}

ViewPlanes GetViewPlanes(const RenderView &view)
{
    ViewPlanes planes;
    for (u32 plane = 0; plane < ViewPlanes::kCount; ++plane)
    {
        planes.mNormals[plane] = view.mPlaneNormals[plane];
        planes.mDistances[plane] = view.mPlaneDistances[plane];
    }
    return planes;
}

static bool IsBoxInView(const Bounds &box, const RenderView &view)
{
    const Vector3 centre = box.GetCentre();
    const Vector3 half = box.GetHalfExtents();
    for (u32 plane = 0; plane < RenderView::SideCount; ++plane)
    {
        const f32 inside = view.mPlaneDistances[plane] - Dot3(view.mPlaneNormals[plane], centre);
        if (inside + Dot3(view.mAbsoluteNormals[plane], half) < 0)
        {
            return false;
        }
    }
    return true;
}

bool IsBoxVisible(const Bounds &box, bool testPlanes, bool exact)
{
    if (testPlanes && !IsBoxInView(box, GetCurrentView()))
    {
        return false;
    }
    return sRenderEverything || !gTestBoxOcclusion || gTestBoxOcclusion(box, exact);
}

bool TestVisibilityThrottled(u32 &nextTest, const Bounds &box)
{
    if (!IsBoxInView(box, GetCurrentView()))
    {
        return false;
    }
    if (gFrameTimer.mFrameCounter < nextTest)
    {
        return true;
    }
    if (!IsBoxVisible(box, false, true))
    {
        return false;
    }
    nextTest = gFrameTimer.mFrameCounter + static_cast<u32>(RandomIntInRange(10, 20));
    return true;
}

bool IsSphereInView(const Vector3 &centre, f32 radius)
{
    const RenderView &view = GetCurrentView();
    const Vector3 place = ToLocal(view.mOrientation, centre - view.mPosition);
    const f32 sideways = view.mHorizontal.mInverseCosine * radius + place.z * view.mHorizontal.mTangent;
    const f32 upwards = view.mVertical.mInverseCosine * radius + place.z * view.mVertical.mTangent;
    return place.z + radius >= 0 && __builtin_fabsf(place.x) <= sideways && __builtin_fabsf(place.y) <= upwards;
}

static Bounds GetShownBox(u32 place)
{
    const PlacedClientObject &object = *sObjects[place];
    Bounds box;
    if (!object.IsHidden() && !object.IsMarkedForDestroy())
    {
        object.GetDrawBounds(box);
    }
    return box;
}

static void CollectAllObjects()
{
    sObjects.TruncateArray(0);
    for (PlacedClientObject *object : WalkShownObjects())
    {
        sBoxes.Renew(sObjects.GetCount());
        sObjects.GrowAndAppend(object);
    }
}

static void FollowShownObjects()
{
    if (gShownChanges.AreTooMany())
    {
        CollectAllObjects();
    }
    else
    {
        for (const auto &[object, isShown] : Span(gShownChanges.mChanges, gShownChanges.mCount))
        {
            if (isShown)
            {
                sObjects.GrowAndAppend(object);
            }
            else if (PlacedClientObject **place = std::find(sObjects.begin(), sObjects.end(), object);
                     place != sObjects.end())
            {
                *place = nullptr;
            }
        }
        FillHoles(sObjects, [](u32 place) { sBoxes.Renew(place); });
    }
    gShownChanges.mCount = 0;
}

/// Nearby objects need their textures, wherever the camera looks.
static void RequestNearTextures()
{
    constexpr f32 kReach = 10; // metres
    const Vector3 &eye = GetCurrentView().mPosition;
    const Bounds near = {
        {eye.x - kReach, eye.x + kReach}, {eye.y - kReach, eye.y + kReach}, {eye.z - kReach, eye.z + kReach}};
    if (HasStreamedTextures())
    {
        BoxWalkWorldTree(sTree.GetTree(), near, [](u32 index) { sObjects[index]->RequestTextures(); });
    }
}

void VisibilityPass()
{
    FinishOcclusionBuffer();
    FollowShownObjects();
    const auto getClass = [](u32 place) { return sObjects[place]->GetClassId(); };
    if (sBoxes.Refresh(sObjects.GetCount(), getClass, GetShownBox) || !sHasTree)
    {
        sHasTree = sTree.Update(sBoxes.GetBoxes());
    }
    if (!sHasTree)
    {
        return;
    }
    const auto isVisible = [](const Bounds &box, bool isLeaf) { return IsBoxVisible(box, false, isLeaf); };
    const auto draw = [](u32 index) { sObjects[index]->UpdatePose(); };
    WalkWorldTreeVisible(sTree.GetTree(), GetViewPlanes(GetCurrentView()), gFrameTimer.mFrameCounter, isVisible, draw);
    RequestNearTextures();
}

void ClearVisibility()
{
    sObjects.ClearBuffer();
    sBoxes = StillBoxes();
    sTree.Clear();
    sHasTree = false;
    gShownChanges = {}; // who stays is looked for again
}
}
