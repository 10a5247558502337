#include "render/world/visibility.h"

#include "core/console/registry.h"
#include "core/time/frame_timer.h"
#include "entity/core/client_object.h"
#include "entity/core/entity_lists.h"
#include "physics/collision/object_tree.h"
#include "physics/collision/still_boxes.h"
#include "render/core/view.h"
#include "render/world/occlusion.h"
#include "resources/textures/streaming.h"

namespace Kovra
{
bool (*gTestBoxOcclusion)(const Bounds &box, bool exact) = nullptr;

static bool sRenderEverything = false;

static DynamicArray<PlacedClientObject *> sShown; // until the list of them changes
static StillBoxes sShownBoxes;

// Those of them that have a box, and a tree over them.
static DynamicArray<PlacedClientObject *> sObjects;
static DynamicArray<Bounds> sBoxes;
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

/// Empty when there is nothing to see.
static Bounds GetShownBox(u32 place)
{
    const PlacedClientObject &object = *sShown[place];
    Bounds box;
    if (!object.IsHidden() && !object.IsMarkedForDestroy())
    {
        object.GetDrawBounds(box);
    }
    return box;
}

/// False when all is as it was.
static bool CollectShownObjects()
{
    if (gShownObjectsChanged)
    {
        gShownObjectsChanged = false;
        sTree.Clear();
        sShown.TruncateArray(0);
        sShownBoxes.Reset();
        for (PlacedClientObject *object : WalkShownObjects())
        {
            sShown.GrowAndAppend(object);
        }
    }
    const auto getClass = [](u32 place) { return sShown[place]->GetClassId(); };
    if (!sShownBoxes.Refresh(sShown.GetCount(), getClass, GetShownBox))
    {
        return false;
    }
    sObjects.TruncateArray(0);
    sBoxes.TruncateArray(0);
    const Span<const Bounds> boxes = sShownBoxes.GetBoxes();
    for (u32 place = 0; place < boxes.mCount; ++place)
    {
        const Bounds &box = boxes.mData[place];
        if (box.x.mMin <= box.x.mMax && sObjects.GrowArray() && sBoxes.GrowArray())
        {
            sObjects.AppendToArray(sShown[place]);
            sBoxes.AppendToArray(box);
        }
    }
    return true;
}

/// What stands close by wants its textures, wherever the camera looks.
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
    if (CollectShownObjects() || !sHasTree)
    {
        sHasTree = sTree.Update({sBoxes.GetData(), sBoxes.GetCount()});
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
    sShown.ClearBuffer();
    sShownBoxes.Reset();
    sObjects.ClearBuffer();
    sBoxes.ClearBuffer();
    sTree.Clear();
    sHasTree = false;
    gShownObjectsChanged = true; // who stays is looked for again
}
}
