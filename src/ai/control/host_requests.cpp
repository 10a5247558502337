// Requests from a controller to its body. Their priority decides if several tasks make the same one.

#include "ai/control/ai_controller.h"

#include "ai/navigation/nav_filter.h"
#include "animation/animation_template.h"
#include "animation/frame_clock.h"
#include "core/maths/scalar.h"
#include "core/time/frame_timer.h"
#include "entity/messages/entity_message.h"
#include "entity/messages/message_router.h"

#include <algorithm>

namespace Kovra
{
bool AiController::CanChangeMode(i32 current, i32 requested) const
{
    switch (current)
    {
    case 1:
        return requested != 0;
    case 2:
        return requested >= 2 && requested <= 4;
    case 3:
    case 4:
        return requested == 3 || requested == 4;
    case 5:
    case 6:
        return requested != 0 && requested != 1;
    default:
        return true;
    }
}

bool AiController::AcceptRequest(Channel channel, HostRequest request)
{
    if (!request.mIsForced && !CanChangeMode(mRequests[u32(channel)], request.mKind))
    {
        return false;
    }
    SetChannel(channel, request.mKind);
    return true;
}

void AiController::RequestVelocity(const Vector3 &velocity, HostRequest request)
{
    if (AcceptRequest(Channel::Movement, request))
    {
        mHost.SetVelocity(velocity);
    }
}

void AiController::RequestFacing(const Vector3 &direction, HostRequest request)
{
    if (AcceptRequest(Channel::Orientation, request))
    {
        mHost.SetOrientation(BasisFromDirection(-mHost.GetOrientation().GetDown(), direction));
    }
}

void AiController::RequestOrientation(const Matrix3 &orientation, HostRequest request)
{
    if (AcceptRequest(Channel::Orientation, request))
    {
        mHost.SetOrientation(orientation);
    }
}

void AiController::SetHostTransform(const Vector3 &position, const Matrix3 &orientation, bool notify)
{
    mHost.SetTransform(position, orientation, notify);
}

void AiController::PushHostState(HostState state)
{
    mSavedHostStates.GrowAndAppend(mHost.GetState());
    OnHostStateChanged(state);
}

void AiController::PopHostState()
{
    if (const u32 count = mSavedHostStates.GetCount())
    {
        const HostState state = mSavedHostStates[count - 1];
        mSavedHostStates.TruncateArray(count - 1);
        OnHostStateChanged(state);
    }
}

f32 AiController::GetLocomotionScale()
{
    Vector3 velocity;
    return mHost.GetAnimDisplacement(velocity) ? ClampValue(Length3(velocity) * 0.4f, 2, 4) : 2;
}

NavQueryFilter &AiController::GetHostRecord()
{
    static NavQueryFilter sFilter;
    return sFilter;
}

// Animations

/// Finds where the animation's root motion ends, starting from the body's current position.
static bool FindAnimationEnd(AiController &controller, const AnimTemplate &animTemplate, AiAnimation &animation)
{
    constexpr f32 kEnd = 1e30f;
    BoneTransform way;
    if (!TemplateRootTransformAt(animTemplate, kEnd, controller.GetHost().GetTags(), way))
    {
        return false;
    }
    const Matrix3 orientation = controller.GetHostOrientation();
    animation.mPoint = controller.GetHostPosition() + ToWorld(orientation, way.mPosition);
    animation.mOrientation = QuaternionFromMatrix3(orientation) * way.mRotation;
    return true;
}

void AiController::ApplyAnimation(const AiAnimation &animation)
{
    mAnimation = AiAnimation{};
    if (const AnimTemplate *animTemplate = FindAnimationTemplate(u32(animation.mTemplate)))
    {
        mAnimation = animation;
        mAnimation.mStartTime = gFrameTimer.mScaledTime;
        if (animation.mPoint.x == 1e30f && !FindAnimationEnd(*this, *animTemplate, mAnimation))
        {
            mAnimation.mPoint = GetHostPosition();
            mAnimation.mOrientation = QuaternionFromMatrix3(GetHostOrientation());
            mAnimation.mFlags |= 1;
        }
    }
    PostAnimationMessage();
}

void AiController::RequestAiAnimation(i32 animTemplate, bool flag, const Vector3 &point, const Quaternion &orientation)
{
    AiAnimation animation;
    animation.mTemplate = animTemplate;
    animation.mPoint = point;
    animation.mOrientation = orientation;
    animation.mFlags = flag ? 2 : 0;
    if (!HasFlag(IsWorking))
    {
        ApplyAnimation(animation);
        return;
    }
    mWantedAnimation = animation;
    mAnimationRequest = animTemplate == -1 ? AnimationRequest::Clear : AnimationRequest::Play;
}

void AiController::EndAiAnimation(i32 animTemplate)
{
    const bool isWaiting = mAnimationRequest == AnimationRequest::Play;
    if ((isWaiting ? mWantedAnimation : mAnimation).mTemplate == animTemplate)
    {
        RequestAiAnimation(-1, false, {}, {});
    }
}

void AiController::AfterThink()
{
    if (mAnimationRequest != AnimationRequest::None)
    {
        const bool isClear = mAnimationRequest == AnimationRequest::Clear;
        mAnimationRequest = AnimationRequest::None;
        ApplyAnimation(isClear ? AiAnimation{} : mWantedAnimation);
    }
    SetFlag(HasThought, false);
}

EntityMessage *AiController::MakeAnimationMessage()
{
    constexpr u32 kIsHeld = 4;
    mAnimation.mFlags = mHost.GetState() == kHeldHost ? mAnimation.mFlags | kIsHeld : mAnimation.mFlags & ~kIsHeld;
    // Sent in the time of the clock that all machines share, as game time stops while players pause.
    AiAnimation told = mAnimation;
    told.mStartTime = FrameClock() - (gFrameTimer.mScaledTime - mAnimation.mStartTime);
    EntityMessage *message = CreateEntityMessage(MessageId::AiMoveEnded, told);
    if (message)
    {
        message->mAddress = message->mSecondId = mHost.GetEntityId();
        message->mReliable = true; // sent only once, and must arrive after the message that creates the character
    }
    return message;
}

void AiController::PostAnimationMessage()
{
    PostEntityMessage(MakeAnimationMessage());
}

f32 AiController::GetAnimationTimeLeft() const
{
    const AnimTemplate *animTemplate = FindAnimationTemplate(u32(mAnimation.mTemplate));
    const f32 elapsed = gFrameTimer.mScaledTime - mAnimation.mStartTime;
    return animTemplate ? std::max(GetTemplateDuration(*animTemplate, mHost.GetTags()) - elapsed, 0.0f) : 0;
}

void AiController::TellAnimationTo(EntityId player)
{
    if (EntityMessage *message = GetAnimationTimeLeft() > 0 ? MakeAnimationMessage() : nullptr)
    {
        message->mAddress = ToClientObjects;
        SendMessageToPlayerMachine(message, player);
    }
}
}
