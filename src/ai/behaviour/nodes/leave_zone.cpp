// Gets out of the way of large moving bodies. If the agent is in the way at the start, the task ends when it is out.
// Else it stays and watches.

#include "ai/behaviour/node_types.h"
#include "ai/navigation/nav_filter.h"
#include "ai/navigation/nav_graph.h"
#include "ai/tasks/game_support.h"
#include "ai/tasks/walk_task.h"
#include "core/maths/matrix.h"
#include "game/characters/actor.h"
#include "physics/collision/separating_axes.h"
#include "physics/nearby_bodies.h"

#include <algorithm>

namespace Kovra
{
static constexpr u32 kId = 1034;
static constexpr f32 kAhead = 1.5f; // seconds of the body's movement ahead
static constexpr f32 kRoom = 0.5f;  // metres beside the body

namespace
{
using BoxOverlapAction = NodeWithFields<ActionNode, kId, 1>;

class LeaveZoneTask final : public TaskWithState<WalkTask, kId>
{
public:
    using TaskWithState::TaskWithState;
    void TransferState(RecordFields &state) const override { state(mEndsOutside); }

    TaskStatus GetStatus() override
    {
        return HasFlag(Running) || FindZone().mBody ? TaskStatus::MustRun : TaskStatus::Fails;
    }

    bool Start() override
    {
        StartTask(*this);
        mEndsOutside = FindZone().mBody != nullptr;
        return true;
    }

    void Think(f32 step) override
    {
        const Actor *actor = GetControlledActor(GetController());
        if (step == 0 || HasFlag(Done) || (actor && actor->GetPosture() == Posture::Down))
        {
            return;
        }
        const Zone zone = FindZone();
        if (!zone.mBody)
        {
            StopWalking();
            if (mEndsOutside)
            {
                EndTask(*this, true);
            }
            return;
        }
        const Walk walk = UpdateWalk();
        const bool walks = walk == Walk::Planning || walk == Walk::Walking;
        if ((!walks || zone.Contains(mPlace)) && FindPlaceBeside(zone, mPlace))
        {
            WalkTo(mPlace);
        }
        GetController().RequestGait(SpeedClass::Sprint);
    }

private:
    /// A moving body, and where the agent is relative to its path, as seen from above.
    struct Zone
    {
        const NearbyBody *mBody = nullptr;
        f32 mRadius = 0;
        f32 mBeside = 0; // metres from the line along which the body moves
        Vector3 mSide;   // direction from that line to the agent

        bool Contains(const Vector3 &place) const
        {
            return __builtin_fabsf(Dot3(place - mBody->mBox.mCentre, mSide)) < mRadius;
        }
    };

    Zone FindZone()
    {
        constexpr f32 kLarge = 1, kMoves = 0.5f, kHeight = 2; // metres, metres a second, metres
        const Vector3 here = GetController().GetHostPosition();
        for (const NearbyBody &body : GetController().GetNearbyBodies())
        {
            const Bounds bounds = GetOrientedBoxBounds(body.mBox);
            const Vector3 level{body.mVelocity.x, 0, body.mVelocity.z}, way = Normalised(level);
            const Vector3 away = here - body.mBox.mCentre;
            const f32 along = Dot3(away, way), half = ProjectBox(body.mBox, way).mHalf;
            Zone zone{&body};
            zone.mSide = Vector3{away.x, 0, away.z} - way * along;
            zone.mBeside = NormaliseVector3(zone.mSide);
            zone.mSide = zone.mBeside > 0 ? zone.mSide : Length3(way) > 0 ? Cross3(way, kWorldUp) : Vector3{1, 0, 0};
            zone.mRadius = ProjectBox(body.mBox, zone.mSide).mHalf;
            const f32 height =
                (bounds.y.mMax - bounds.y.mMin) / 2 + kHeight + kAhead * __builtin_fabsf(body.mVelocity.y);
            if (std::max(bounds.x.mMax - bounds.x.mMin, bounds.z.mMax - bounds.z.mMin) / 2 > kLarge &&
                Length3(body.mVelocity) > kMoves && along > -half - kRoom &&
                along < half + kRoom + kAhead * Length3(level) && zone.mBeside < zone.mRadius + kRoom / 2 &&
                __builtin_fabsf(away.y) < height)
            {
                return zone;
            }
        }
        return {};
    }

    /// Prefers the side on which the agent is, if there is room.
    bool FindPlaceBeside(const Zone &zone, Vector3 &outPlace)
    {
        const Vector3 here = GetController().GetHostPosition(), line = here - zone.mSide * zone.mBeside;
        for (const f32 distance : {zone.mRadius + 2 * kRoom, -zone.mRadius - 2 * kRoom})
        {
            outPlace = line + zone.mSide * distance;
            if (ClampToNavNode(outPlace, GetController().GetHostRecord()) &&
                __builtin_fabsf(Dot3(outPlace - line, zone.mSide)) > zone.mRadius + kRoom / 2)
            {
                return true;
            }
        }
        return false;
    }

    Vector3 mPlace; // to which it walks
    bool mEndsOutside = false;
};
}

const NodeType kLeaveZoneNodeType{kId, MakeNode<BoxOverlapAction>, MakeTask<LeaveZoneTask>()};
}
