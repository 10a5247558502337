#include "render/world/world_culling.h"

#include "core/threads/task_system.h"
#include "core/time/frame_timer.h"
#include "render/core/view.h"
#include "render/world/occlusion.h"
#include "render/world/visibility.h"
#include "render/world/world_geometry.h"

#include <cstring>

namespace Kovra
{
namespace
{
struct WorldCulling
{
    SingleCallJob *mJob = nullptr;
    ViewPlanes mPlanes; // what the marks belong to
    u32 mFrame = 0;
    const WorldInstance *mInstances = nullptr;
};
}

static WorldCulling sCulling;

static void CullWorldInstances()
{
    WorldInstanceSet &set = GetWorldInstances();
    std::memset(set.mVisible.GetData(), 0, set.mVisible.GetCount());
    const auto isVisible = [](const Bounds &box, bool isLeaf) { return IsBoxVisible(box, false, isLeaf); };
    const auto mark = [&set](u32 instance) { set.mVisible[instance] = 255; };
    WalkWorldTreeVisible(set.mTree, sCulling.mPlanes, sCulling.mFrame, isVisible, mark);
}

static bool IsUpToDate(const ViewPlanes &planes)
{
    return sCulling.mFrame == gFrameTimer.mFrameCounter &&
           sCulling.mInstances == GetWorldInstances().mInstances.GetData() &&
           std::memcmp(&sCulling.mPlanes, &planes, sizeof(planes)) == 0;
}

/// Returns false if there is nothing to do.
static bool Begin()
{
    const ViewPlanes planes = GetViewPlanes(GetCurrentView());
    if (IsUpToDate(planes))
    {
        return false;
    }
    WaitForWorldCulling();
    KickOcclusionBuffer();
    sCulling.mPlanes = planes;
    sCulling.mFrame = gFrameTimer.mFrameCounter;
    sCulling.mInstances = GetWorldInstances().mInstances.GetData();
    return !GetWorldInstances().mInstances.IsEmpty();
}

void CreateWorldCullingJob()
{
    if (!sCulling.mJob)
    {
        sCulling.mJob = new SingleCallJob(CullWorldInstances);
    }
}

void ShutdownWorldInstances()
{
    UnloadWorldGeometry();
    delete sCulling.mJob;
    sCulling = {};
}

void KickWorldInstanceCulling()
{
    if (Begin())
    {
        SubmitJob(sCulling.mJob);
    }
}

void FinishWorldInstanceCulling()
{
    WaitForWorldCulling();
    if (Begin())
    {
        CullWorldInstances();
    }
}

void WaitForWorldCulling()
{
    WaitJob(sCulling.mJob);
}
}
