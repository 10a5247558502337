// One update of all effects. The main thread tests who is seen; then the workers take one effect after the other.

#include "core/threads/task_system.h"
#include "core/time/frame_timer.h"
#include "effects/effects.h"
#include "effects/particles/draw_buckets.h"
#include "effects/runtime/effect_frame.h"
#include "effects/runtime/effect_instance.h"
#include "effects/runtime/effect_list.h"
#include "effects/world/affectors.h"
#include "render/particles/particle_drawing.h"

#include <cstring>

namespace Kovra
{
namespace
{
class EffectUpdateJob final : public TaskJob
{
public:
    // Stops here rather than in the base class, because mEffects is destroyed before the base
    // destructor runs.
    ~EffectUpdateJob() override { Stop(); }

    DynamicArray<EffectInstance *> mEffects;

private:
    void Prepare() override { mNext = 0; }

    void Run() override
    {
        // Workers that run this at the same time draw different indices, so no entry is updated
        // twice. Relaxed order is enough, as the counter only hands out numbers and the list is
        // filled before SubmitJob.
        u32 index;
        while (!IsStopped() && (index = __atomic_fetch_add(&mNext, 1, __ATOMIC_RELAXED)) < mEffects.GetCount())
        {
            mEffects[index]->Update();
        }
    }

    u32 mNext = 0;
};
}

static EffectUpdateJob sJob;
// Effects that wait for the pass in which bones have their final places.
static DynamicArray<EffectInstance *> sLateEffects;

static void CopyViews()
{
    gEffectFrame.mViewCount = GetViewCount();
    for (u32 i = 0; i < gEffectFrame.mViewCount; ++i)
    {
        const RenderView &view = GetView(i);
        gEffectFrame.mViews[i] = {view.mPosition,
                                  view.mOrientation.GetRight(),
                                  view.mOrientation.GetDown(),
                                  view.mOrientation.GetForward(),
                                  IsViewActive(i)};
    }
}

/// Effects that began in another wind: their particles come to other places now.
static void FollowWindRange()
{
    static Bounds sRange = {{0, 0}, {0, 0}, {0, 0}};
    const Bounds &range = GetAffectorState().mWindRange;
    // Compares bytes, so even the smallest change recomputes the bounds of all effects.
    if (std::memcmp(&range, &sRange, sizeof(range)) != 0)
    {
        sRange = range;
        for (EffectInstance *effect : GetEffects())
        {
            effect->ComputeEffectBounds();
        }
    }
}

// Updates the late effects on the calling thread once the job is done. They are asked again
// whether they run, since they may have stopped after StartEffectUpdate listed them. The emptied
// list turns further calls in the same frame into plain waits.
void FinishEffectUpdate()
{
    WaitEffectUpdate();
    for (EffectInstance *effect : sLateEffects)
    {
        if (effect->IsUpdated())
        {
            effect->Update();
        }
    }
    sLateEffects.TruncateArray(0);
}

// The order matters: the last job must be done before the frame data and its list are changed, and
// a new wind range must reach the bounds before PrepareUpdate tests who sees them.
void StartEffectUpdate()
{
    FinishEffectUpdate(); // of a frame that wasn't drawn
    ClearDrawBuckets();
    MapParticleStream();
    gEffectFrame.mSeconds = gFrameTimer.mScaledFrameTime;
    gEffectFrame.mTime = gFrameTimer.mScaledTime;
    ++gEffectFrame.mNumber;
    gEffectFrame.mWind = GetAffectorState().mWind;
    CopyViews();
    FollowWindRange();
    sJob.mEffects.TruncateArray(0);
    for (EffectInstance *effect : GetEffects())
    {
        if (effect->IsUpdated())
        {
            effect->PrepareUpdate();
            (effect->mUpdatesInPass ? sLateEffects : sJob.mEffects).GrowAndAppend(effect);
        }
    }
    SubmitJob(&sJob);
}

void WaitEffectUpdate()
{
    WaitJob(&sJob);
}

void ForgetEffectUpdate()
{
    // The job reads its list, so it must have ended before the list goes. Late effects are dropped
    // without their update.
    WaitEffectUpdate();
    sJob.mEffects.ClearBuffer();
    sLateEffects.ClearBuffer();
    ClearDrawBuckets();
}

void DrawParticleBucket(EffectBucket bucket)
{
    FinishEffectUpdate();
    DrawBucketElements(bucket);
}
}
