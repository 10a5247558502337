// Throws the character's grenade to where it last saw its target.

#include "ai/behaviour/node_types.h"
#include "ai/characters/character_controller.h"
#include "ai/perception/perception_record.h"
#include "ai/squads/squad.h"
#include "ai/tasks/game_support.h"
#include "ai/tasks/task_families.h"
#include "core/maths/heading_smoother.h"
#include "core/maths/scalar.h"
#include "game/characters/actor.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/weapons/item.h"
#include "game/weapons/item_definition.h"
#include "game/weapons/throw_arc.h"
#include "physics/physics_world.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
static constexpr u32 kId = 1012;
static constexpr f32 kAimTime = 0.3f;    // seconds
static constexpr f32 kAfterThrow = 2.5f; // seconds
static constexpr f32 kLongest = 8;       // seconds, for the throw itself
static constexpr u8 kThrowAction = 1;

namespace
{
using ThrowItemAction = NodeWithFields<ActionNode, kId, 1>;

/// Returns null if there is nothing to throw.
Item *FindThrownItem(const Actor &actor)
{
    const InventoryCategory *items = actor.mItems.FindInventoryCategory(kItemGroup);
    for (Item *item : items ? items->GetItems() : Span<Item *const>())
    {
        if (item->GetKind() == ItemKind::Thrown)
        {
            return item;
        }
    }
    return nullptr;
}

/// Finds a direction in which the item lands near the place without hitting anything on its way. Returns false if there
/// is none.
bool FindThrowDirection(const Actor &thrower, const Vector3 &start, const Vector3 &place, const ItemDefinition &item,
                        Vector3 &outAim)
{
    constexpr f32 kSteepest = 50, kFlattest = -40, kStep = 2; // degrees
    constexpr f32 kNearEnough = 1.5f, kRollsOn = 4;           // metres
    const Vector3 way = place - start;
    const f32 distance = std::hypot(way.x, way.z);
    // Throwing through a door may need an angle to the side. Starts with the steepest throws, as they clear obstacles
    // best.
    for (const f32 turn : {0.0f, 9.0f, -9.0f, 18.0f, -18.0f})
    {
        const f32 yaw = GetHeading(way) + turn * kDegree;
        for (f32 pitch = kSteepest; pitch >= kFlattest && distance > 0; pitch -= kStep)
        {
            const f32 angle = pitch * kDegree;
            outAim = Vector3{std::sin(yaw), 0, std::cos(yaw)} * std::cos(angle) + kWorldUp * std::sin(angle);
            ThrowArc arc{.mDefinition = &item, .mThrower = thrower.GetId(), .mStart = start};
            arc.mVelocity = ComputeLaunchVelocity(outAim, &item);
            const f32 time = distance / std::max(std::hypot(arc.mVelocity.x, arc.mVelocity.z), 0.1f);
            const f32 fall = arc.mVelocity.y * time + 0.5f * kGravity * item.mGravityScale * time * time;
            if (std::fabs(fall - way.y) < kNearEnough)
            {
                UpdateThrowArc(arc);
                if (!arc.mHasLanded || Length3(arc.mLandingPoint - place) < kRollsOn)
                {
                    return true;
                }
            }
        }
    }
    return false;
}

/// True if the throw would hurt a team mate. The thrower doesn't count, as he runs away.
bool IsFriendNear(const Actor &thrower, const Vector3 &place, f32 reach)
{
    constexpr f32 kMayWalk = 2; // metres that one walks until it explodes
    for (const Actor *other : GetActors())
    {
        if (other != &thrower && other->GetTeam() == thrower.GetTeam() && other->GetHealth() > 0 &&
            Length3(other->GetPosition() - place) < reach + kMayWalk)
        {
            return true;
        }
    }
    return false;
}

class ThrowItemTask final : public TaskWithState<ActionTask, kId, 1>
{
public:
    using TaskWithState::TaskWithState;

    bool Start() override
    {
        StartTask(*this);
        mTime = 0;
        mHasAsked = mHasBegun = mHasThrown = false;
        const Actor *actor = GetControlledActor(GetController());
        const Item *item = actor ? FindThrownItem(*actor) : nullptr;
        const Squad *squad = actor ? GetActorSquad(*actor) : nullptr;
        const bool canThrow =
            item && !item->IsEmpty() && actor->GetCurrentWeapon() && (!squad || squad->MayThrow()) && Aim(*item);
        if (!canThrow)
        {
            EndTask(*this, false);
        }
        return canThrow;
    }

    void Think(f32 step) override
    {
        const Actor *actor = GetControlledActor(GetController());
        const Item *weapon = actor ? actor->GetCurrentWeapon() : nullptr;
        Item *item = actor ? FindThrownItem(*actor) : nullptr;
        if (HasFlag(Done))
        {
            return;
        }
        mTime += step;
        if (!item || !weapon || (!mHasThrown && mTime > kLongest))
        {
            EndTask(*this, false);
            return;
        }
        if (mHasThrown)
        {
            if (mTime >= kAfterThrow)
            {
                EndTask(*this, true);
            }
            return;
        }
        const bool canThrow = Aim(*item);
        if (!mHasAsked)
        {
            if (!canThrow)
            {
                EndTask(*this, false);
                return;
            }
            // Turns towards the target first, and waits until the hands are free.
            const bool isReady =
                !item->IsEmpty() && mTime > kAimTime && weapon->IsWeaponStateUsable(weapon->GetState(), true);
            mHasAsked = isReady && item->RequestWeaponAction(kThrowAction, 0);
            if (Squad *squad = mHasAsked ? GetActorSquad(*actor) : nullptr)
            {
                squad->RestFromThrowing();
            }
            return;
        }
        const bool isAtIt = item->TestItemStateForAction(item->GetState(), false);
        mHasThrown = mHasBegun && !isAtIt;
        mTime = mHasThrown ? 0 : mTime;
        mHasBegun |= isAtIt;
    }

    bool CanInterrupt() override { return !mHasBegun || mHasThrown || IsGrenadeNear(GetController()); }

private:
    /// Returns false if no target is in reach, or if friends are too near to it.
    bool Aim(const Item &item)
    {
        AiController &controller = GetController();
        const Actor *actor = GetControlledActor(controller);
        const ActorClient *client = actor ? actor->FindClient() : nullptr;
        const ItemDefinition *definition = FindOrCreateItemDefinition(item.GetId());
        const CharacterAiController *mind = FindCharacterMind(controller);
        const PerceptionRecord *target = mind ? mind->GetFocus() : nullptr;
        Vector3 aim;
        if (!client || !definition || !target ||
            IsFriendNear(*actor, target->mSourcePosition, definition->mOuterRadius) ||
            !FindThrowDirection(*actor, FindThrowOrigin(*client), target->mSourcePosition, *definition, aim))
        {
            return false;
        }
        controller.RequestAimAt(actor->GetAimPoint() + aim, {false, 6});
        return true;
    }

    f32 mTime = 0; // seconds
    bool mHasAsked = false, mHasBegun = false, mHasThrown = false;
};
}

const NodeType kThrowItemNodeType{kId, MakeNode<ThrowItemAction>, MakeTask<ThrowItemTask>()};
}
