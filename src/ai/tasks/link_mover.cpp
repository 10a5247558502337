#include "ai/tasks/link_mover.h"

#include "ai/characters/character_controller.h"
#include "ai/guidance/guidance_task.h"
#include "ai/tasks/game_support.h"
#include "entity/core/class_instance_table.h"
#include "entity/messages/entity_message.h"
#include "game/characters/actor.h"
#include "game/characters/actor_client.h"
#include "game/characters/animation_events.h"
#include "game/moves/framework/move_requests.h"
#include "game/moves/locomotion/context_selection.h"

#include <cmath>

namespace Kovra
{
static constexpr HostRequest kWalk = {.mKind = 1};

static ActorClient *FindBody(const AiController &controller)
{
    const Actor *actor = GetControlledActor(controller);
    return actor ? actor->FindClient() : nullptr;
}

/// Makes the next path avoid links of a type that the character failed to cross.
static void AvoidLinks(const AiController &controller, u32 types)
{
    if (CharacterAiController *mind = FindCharacterMind(controller))
    {
        mind->GetHostRecord().AvoidLinks(types);
    }
}

/// Finds the link on the path that begins at the agent's position.
bool LinkMover::CanHandle()
{
    constexpr f32 kNear = 0.45f, kSameFloor = 0.5f; // metres
    const NavPath &path = mOwner.GetPath();
    const u32 next = mOwner.GetWaypoint();
    if (!FindBody(mOwner.GetController()))
    {
        return false;
    }
    for (u32 i = next > 0 ? next - 1 : 0; i <= next && i + 1 < path.GetCount(); ++i)
    {
        const NavLink *link = GetPathLink(path[i]);
        const NavNode *end = link && link->mTypes & NavLinkCrossed ? GetNavNode(link->mTarget) : nullptr;
        const Vector3 away = path[i].mPosition - mOwner.GetAgentPosition();
        if (end && std::hypot(away.x, away.z) < kNear && std::fabs(away.y) < kSameFloor)
        {
            mType = link->mTypes & NavLinkCrossed;
            mStart = path[i].mPosition;
            mEnd = end->mPosition;
            mWay = Normalised({mEnd.x - mStart.x, 0, mEnd.z - mStart.z});
            for (mEndPoint = i + 1; path[mEndPoint].mIsDetour && mEndPoint + 1 < path.GetCount();)
            {
                ++mEndPoint;
            }
            return true;
        }
    }
    return false;
}

void LinkMover::OnEnter()
{
    PathMover::OnEnter();
    mHasBegun = mFalls = false;
    mTime = 0;
    ShowLanding(false);
}

void LinkMover::ShowLanding(bool isShown)
{
    if (mType & NavLinkSniperJump)
    {
        TellHost(mOwner.GetController(), MessageId::SetModelPart, ModelPartPayload{kLandingSet, 1, isShown});
    }
}

/// Returns false if the move can't begin yet.
bool LinkMover::BeginMove()
{
    ActorClient *body = FindBody(mOwner.GetController());
    if (!body || mType & NavLinkLongFall)
    {
        return body != nullptr; // it simply walks off the edge
    }
    if (mType & NavLinkVault)
    {
        return VaultAhead(*body, mWay);
    }
    JumpMoveRequest request;
    request.mMove = MoveId::kJump;
    request.mStart = mStart;
    request.mEnd = mEnd;
    return RequestMove(body->GetId(), request);
}

/// Moves slowly, and not beyond the landing point, which may be a narrow ledge.
void LinkMover::DropDown()
{
    constexpr f32 kOverIt = 0.15f; // metres, level
    AiController &controller = mOwner.GetController();
    const Vector3 here = mOwner.GetAgentPosition();
    const Vector3 way{mEnd.x - here.x, 0, mEnd.z - here.z};
    const bool isOverIt = Dot3(way, mWay) < kOverIt;
    controller.RequestVelocity(isOverIt ? Vector3() : way, kWalk);
    controller.RequestGait(isOverIt ? SpeedClass::Idle : SpeedClass::Slow);
    controller.RequestFacing(mWay, kWalk);
}

void LinkMover::Finish()
{
    mOwner.SetWaypoint(mEndPoint);
    mStatus |= Finished;
}

void LinkMover::Update(f32 step)
{
    constexpr f32 kPatience = 2.5f; // seconds
    const f32 longest = mType & NavLinkLongFall ? 3 : 5;
    constexpr f32 kBeginning = 0.2f; // seconds until a requested move runs
    constexpr f32 kLanded = 0.4f;    // metres
    AiController &controller = mOwner.GetController();
    const ActorClient *body = FindBody(controller);
    mTime += step;
    if (!body || mTime > (mHasBegun ? longest : kPatience))
    {
        mStatus |= Stuck;
        AvoidLinks(controller, mType);
        return;
    }
    if (body->IsInMove())
    {
        return;
    }
    if (body->IsAirborne() && !mFalls)
    {
        mFalls = RequestMove(body->GetId(), MoveId::kFall);
    }
    if (mHasBegun && mTime > kBeginning && !body->IsAirborne() &&
        std::fabs(mOwner.GetAgentPosition().y - mEnd.y) < kLanded)
    {
        Finish();
        return;
    }
    if (mType & NavLinkLongFall)
    {
        DropDown();
    }
    else if (!mHasBegun)
    {
        controller.RequestVelocity(mWay, kWalk);
        controller.RequestFacing(mWay, kWalk);
    }
    if (!mHasBegun && BeginMove())
    {
        mHasBegun = true;
        mTime = 0;
    }
}

// Guidance

/// Finds the guidance node that stands on a node of the graph. Returns kNoEntity if there is none.
static EntityId FindGuide(const NavNode &place)
{
    for (const GuidanceNode *node : GetGuidanceNodes())
    {
        if (IsEntityLive(*node) && IsPointOnNavNode(place, node->mPosition))
        {
            return node->GetId();
        }
    }
    return kNoEntity;
}

bool LedLinkMover::CanHandle()
{
    const NavPath &path = mOwner.GetPath();
    const u32 next = mOwner.GetWaypoint();
    for (u32 i = next > 0 ? next - 1 : 0; i <= next && i + 1 < path.GetCount(); ++i)
    {
        const NavLink *link = GetPathLink(path[i]);
        const NavNode *start =
            link && link->mTypes & NavLinkRestrictive && path[i].mIsNode ? GetNavNode(path[i].mNode) : nullptr;
        if (start && start->mFlags & NavNode::IsGuidance && IsPointOnNavNode(*start, mOwner.GetAgentPosition()))
        {
            mGuide = FindGuide(*start);
            mStartNode = path[i].mNode;
            mEndPoint = i + 1;
            return mGuide != kNoEntity;
        }
    }
    return false;
}

void LedLinkMover::OnEnter()
{
    PathMover::OnEnter();
    GuidanceNodePayload order{.mNode = mGuide};
    EntityMessage message;
    message.mId = MessageId::EnterGuidanceNode;
    message.mPayload = &order;
    message.mPayloadSize = sizeof(order);
    const bool isLed = FindChildTaskOfType(mOwner, GuidanceTask::kType, false) ||
                       AddChildTask(mOwner, GuidanceTask::kType, &message, true);
    mStatus |= isLed ? 0 : Error;
}

void LedLinkMover::Update(f32)
{
    const BehaviourTask *guidance = FindChildTaskOfType(mOwner, GuidanceTask::kType, false);
    if (guidance && !guidance->HasFlag(BehaviourTask::Done))
    {
        return;
    }
    const NavNode *start = GetNavNode(mStartNode);
    if (!guidance || guidance->HasFlag(BehaviourTask::Failed) ||
        (start && IsPointOnNavNode(*start, mOwner.GetAgentPosition())))
    {
        mStatus |= Error;
        AvoidLinks(mOwner.GetController(), NavLinkRestrictive);
        return;
    }
    mOwner.SetWaypoint(mEndPoint);
    mStatus |= Finished;
}

void LedLinkMover::OnExit()
{
    RemoveChildTaskOfType(mOwner, GuidanceTask::kType);
}
}
