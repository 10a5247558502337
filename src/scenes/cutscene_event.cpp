#include "scenes/cutscene_event.h"

#include "core/maths/scalar.h"
#include "scenes/camera_events.h"
#include "scenes/character_events.h"
#include "scenes/scene_objects.h"
#include "scenes/screen_events.h"

namespace Kovra
{
f32 EaseInOut(f32 t, f32 in, f32 out)
{
    if (in <= 0 && out <= 0)
    {
        return t;
    }
    const f32 steady = 1 - (in + out);
    const f32 speed = 1 / (in / 2 + steady + out / 2);
    const f32 way = t <= in           ? (in > 0 ? speed / in * t * t / 2 : 0)
                    : t < in + steady ? speed * (t - in / 2)
                    : out > 0         ? 1 - speed / out * (1 - t) * (1 - t) / 2
                                      : 1;
    return ClampToUnit(way);
}

void CutsceneEvent::Reset()
{
    mTarget = mScene.FindObject(mTargetName.GetText());
    mTrigger = mScene.FindObject(mTriggerName.GetText());
    mDueTime = mTime;
    mReadyTime = 0;
    mHasStarted = mIsActive = false;
}

void CutsceneEvent::Postpone(f32 time)
{
    mDueTime = time;
    mHasStarted = false;
}

bool CutsceneEvent::IsPassedOver() const
{
    const bool isOff = mTrack > 0 && mTrack <= 32 && !(mScene.mTrackMask >> (mTrack - 1) & 1);
    return isOff || (mFlags & Never) || ((mFlags & NotWhileSeeking) && mScene.IsSeeking());
}

void CutsceneEvent::Step()
{
    const f32 now = mScene.GetTime();
    if (mHasStarted)
    {
        if (mIsActive)
        {
            Update();
        }
        mHasStarted = mHasStarted && !(mTrigger && now > mReadyTime);
        return;
    }
    if (mTrigger ? !(mTrigger->GetAnimationFlags() & mTriggerTags) : now < mDueTime)
    {
        return;
    }
    mHasStarted = true;
    if (mTrigger)
    {
        mDueTime = now;
        mReadyTime = now + mTime;
    }
    mIsActive = !IsPassedOver();
    if (mIsActive)
    {
        Trigger();
    }
}

CutsceneCharacter *CutsceneEvent::GetCharacter() const
{
    return mTarget ? mTarget->AsCharacter() : nullptr;
}

CutsceneCamera *CutsceneEvent::GetCamera() const
{
    return mTarget ? mTarget->AsCamera() : nullptr;
}

f32 CutsceneEvent::GetPart(f32 seconds) const
{
    return seconds > 0 ? ClampToUnit(GetElapsed() / seconds) : 1;
}

void CutsceneEvent::TransferBase(SceneFields &fields) const
{
    fields(mTargetName);
    fields.Unused(fields.mVersion >= 4 ? 4 : 0);
    fields.From(8, mTriggerName, mTriggerTags);
    fields.From(10, mFlags);
    fields.From(11, mTrack);
    fields.Unused(fields.mVersion >= 9 ? fields.Value(0u) : 0); // more of newer forms
}

template <class Event>
static CutsceneEvent *Make(CutsceneObject &scene)
{
    return new Event(scene);
}

CutsceneEvent *CreateCutsceneEvent(u32 kind, CutsceneObject &scene)
{
    static constexpr CutsceneEvent *(*kMakers[])(CutsceneObject &) = {
        Make<PlayAnimationEvent>,
        Make<ChangeTimeScaleEvent>,
        Make<BlendCameraFovEvent>,
        Make<PlayAnimationLayerEvent>,
        Make<FireLinksEvent>,
        Make<RepeatSectionEvent>,
        Make<AttachmentOnEvent>,
        Make<AttachmentOffEvent>,
        nullptr,
        nullptr,
        Make<FadeScreenEvent>,
        Make<AttachmentRestartEvent>,
        nullptr,
        Make<PlainEvent>,
        Make<SetModelStateEvent>,
        Make<ShowSubtitleEvent>,
        Make<MarkerEvent>,
        Make<CutToCameraEvent>,
        Make<SetCameraTargetEvent>,
        Make<SetAttachmentsEvent>,
        Make<HideCharacterEvent>,
        Make<ShowCharacterEvent>,
        Make<BlendCameraSettingsEvent>,
        Make<CurveModelParameterEvent>,
        Make<SetCameraLookLimitsEvent>,
        Make<ShowMenuPageEvent>,
        Make<SetConsoleVariableEvent>,
        Make<OverrideBloomSettingsEvent>,
        Make<PlayFacialAnimationEvent>,
        Make<SetMixerStateEvent>,
        Make<PlayDialogueEvent>,
        Make<SetMaterialRemapEvent>,
        Make<SetModelPartsEvent>,
        Make<BlendScreenEffectEvent>,
    };
    constexpr u32 kFirstOfGame = 1000;
    static constexpr CutsceneEvent *(*kGameMakers[])(CutsceneObject &) = {
        Make<SetActorControlEvent>,
        Make<MoveHeldItemEvent>,
        Make<TakeHeldItemEvent>,
        Make<ReturnHeldItemEvent>,
    };
    constexpr u32 kCount = sizeof(kMakers) / sizeof(kMakers[0]);
    constexpr u32 kGameCount = sizeof(kGameMakers) / sizeof(kGameMakers[0]);
    if (kind < kCount)
    {
        return kMakers[kind] ? kMakers[kind](scene) : nullptr;
    }
    return kind >= kFirstOfGame && kind - kFirstOfGame < kGameCount ? kGameMakers[kind - kFirstOfGame](scene) : nullptr;
}
}
