// 1002 shoots at a target, in bursts. 1003 reloads the weapon; 1002 uses it, too.

#include "ai/behaviour/node_types.h"
#include "ai/characters/character_controller.h"
#include "ai/perception/speech_events.h"
#include "ai/tasks/game_support.h"
#include "ai/tasks/task_families.h"
#include "core/maths/random.h"
#include "game/characters/actor.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/weapons/firearm.h"
#include "game/weapons/scope_glint.h"

namespace Kovra
{
static constexpr u32 kReloadId = 1003;
static constexpr f32 kAimTime = 0.3f;  // seconds, before the first burst
static constexpr f32 kAfterReload = 2; // seconds
static constexpr u8 kReloadAction = u8(FireMode::Reload);
static constexpr u8 kSecondFireAction = u8(FireMode::Automatic);
static constexpr u8 kFireAction = u8(FireMode::Single);

namespace
{
struct AttackTargetAction final : NodeWithFields<ActionNode, 1002, 4>
{
    using NodeWithFields::NodeWithFields;
    void TransferFields(NodeFields &fields, u32 version) const override
    {
        fields(mTarget);
        fields.If(version >= 2, mEndsWhenEmpty);
        fields.If(version >= 3, mEndsWithTarget);
        fields.If(version >= 4, mUsesSecondFire);
    }

    NodeParameter mTarget;
    bool mEndsWhenEmpty = false;
    bool mEndsWithTarget = true; // as a failure
    bool mUsesSecondFire = false;
};

bool IsWeaponReady(const Item &weapon)
{
    return weapon.IsWeaponStateUsable(weapon.GetState(), true);
}

/// True if a team mate tries to pass the character and can't, as in doors and on stairs.
bool IsInSomebodysWay(const Actor &self)
{
    constexpr f32 kTouching = 1.2f, kStandsStill = 0.3f, kAhead = 0.5f; // metres, metres a second, cosine
    for (const Actor *other : GetActors())
    {
        const Vector3 way = self.GetPosition() - other->GetPosition();
        const bool isNear = other != &self && Length3(way) < kTouching && other->GetTeam() == self.GetTeam();
        const ActorClient *client = isNear && other->GetHealth() > 0 ? other->FindClient() : nullptr;
        if (client && client->GetSpeedClass() != SpeedClass::Idle && !client->IsInMove() &&
            Length3(client->GetVelocity()) < kStandsStill && Dot3(Normalised(way), other->mMoveDirection) > kAhead)
        {
            return true;
        }
    }
    return false;
}

class FireAtTargetTask final : public TaskWithState<ActionTask, 1002, 2>
{
public:
    using TaskWithState::TaskWithState;
    void TransferState(RecordFields &state) const override { state(mTarget, mStep, mIsFiring, mWaitTime, mWasAiming); }

    bool Start() override
    {
        StartTask(*this);
        const auto *node = GetNode<AttackTargetAction>();
        if (!node || !EvaluateEntity(node->mTarget, *this, mTarget))
        {
            mTarget = GetController().GetCurrentTargetId();
        }
        Actor *actor = GetControlledActor(GetController());
        if (!actor)
        {
            EndTask(*this, false);
            return false;
        }
        mWasAiming = actor->mFlags.mAimsThroughSight;
        mWaitTime = mWasAiming ? 0 : kAimTime;
        actor->mFlags.mAimsThroughSight = true;
        mIsFiring = mIsAnnounced = false;
        mTimeHeldUp = 0;
        mStep = Step::Wait;
        return true;
    }

    void Stop() override
    {
        RemoveChildTaskOfType(*this, kReloadId);
        SetMark(kNoEntity);
        if (Actor *actor = GetControlledActor(GetController()))
        {
            actor->mFlags.mAimsThroughSight = mWasAiming;
            if (Item *weapon = mIsFiring ? GetWeaponInUse(*actor) : nullptr)
            {
                weapon->RequestWeaponAction(0, 0);
            }
        }
        mIsFiring = false;
        ActionTask::Stop();
    }

    void Think(f32 step) override
    {
        const Actor *actor = GetControlledActor(GetController());
        Item *weapon = actor ? GetWeaponInUse(*actor) : nullptr;
        if (HasFlag(Done) || step == 0)
        {
            return;
        }
        if (!weapon || IsTargetDead())
        {
            mIsFiring = false;
            EndTask(*this, false);
            return;
        }
        AimAtTarget();
        constexpr f32 kPatience = 0.7f; // seconds
        const bool isHeldUp = !mIsFiring && (IsInSomebodysWay(*actor) || IsAllyInView(GetController(), mTarget));
        mTimeHeldUp = isHeldUp ? mTimeHeldUp + step : 0;
        if (mTimeHeldUp > kPatience)
        {
            SetTaskDone(*this); // frees the character to go elsewhere
            return;
        }
        if (const auto *node = GetNode<AttackTargetAction>(); weapon->IsEmpty() && node && node->mEndsWhenEmpty)
        {
            SetTaskDone(*this); // without waiting until it is ready, as it then loads itself
            return;
        }
        if (weapon->IsEmpty() && mStep != Step::Reload && IsWeaponReady(*weapon))
        {
            mIsFiring = false;
            mStep = Step::Reload;
        }
        switch (mStep)
        {
        case Step::Wait:
            mWaitTime -= step;
            mStep = mWaitTime < 0 && IsReadyToFire(*weapon) ? Step::Fire : mStep;
            break;
        case Step::Reload:
            Reload();
            break;
        case Step::Fire:
            Fire(*weapon, step);
            break;
        }
    }

private:
    enum class Step : u32
    {
        Wait = 1,
        Reload = 2,
        Fire = 3,
    };

    bool IsTargetDead()
    {
        const auto *node = GetNode<AttackTargetAction>();
        const PhysicalObject *target = FindPhysicalObject(mTarget);
        return target && target->GetHealth() <= 0 && (!node || node->mEndsWithTarget);
    }

    void SetMark(EntityId mark)
    {
        if (CharacterAiController *mind = FindCharacterMind(GetController()))
        {
            mind->mAim.mMark = mark;
        }
    }

    void AimAtTarget()
    {
        SetMark(FindActor(mTarget) ? kNoEntity : mTarget);
        Vector3 point;
        if (GetTargetPoint(mTarget, point))
        {
            GetController().RequestAimAt(point, {false, 6});
        }
    }

    bool IsReadyToFire(const Item &weapon)
    {
        return !weapon.IsEmpty() && !IsAllyInView(GetController(), mTarget) && !IsTargetDead();
    }

    void Reload()
    {
        BehaviourTask *reload = FindChildTaskOfType(*this, kReloadId, false);
        if (!reload)
        {
            if (!AddChildTask(*this, kReloadId, nullptr, true))
            {
                EndTask(*this, false);
            }
        }
        else if (reload->HasFlag(Done))
        {
            RemoveChildTaskOfType(*this, kReloadId);
            mWaitTime = kAfterReload;
            mStep = Step::Wait;
        }
    }

    /// The telescopic sight flashes a moment before each shot, as a warning. Returns true when that moment has passed.
    bool Announce(f32 step)
    {
        mWarningLeft -= step;
        if (!mIsAnnounced)
        {
            const CharacterAiController *mind = FindCharacterMind(GetController());
            const ActorClient *client = mind ? mind->GetActor().FindClient() : nullptr;
            mIsAnnounced = true;
            mWarning = mWarningLeft = client && AnnounceShot(*client) ? mind->mAim.mWarning : 0;
        }
        return mWarningLeft <= 0;
    }

    void Fire(Item &weapon, f32 step)
    {
        const bool isReady = IsWeaponReady(weapon);
        if (!mIsFiring)
        {
            if (isReady && !IsReadyToFire(weapon))
            {
                mStep = Step::Wait;
                mIsAnnounced = false;
            }
            else if (isReady && Announce(step))
            {
                const auto *node = GetNode<AttackTargetAction>();
                const bool isSecond = node && node->mUsesSecondFire && weapon.IsAutomatic();
                mIsFiring = weapon.RequestWeaponAction(isSecond ? kSecondFireAction : kFireAction, 0);
                mIsAnnounced = !mIsFiring;
                mHasLetGo = false;
            }
        }
        else if (isReady)
        {
            mIsFiring = false;
            const Vector2 pause = GetController().GetBurstPause(mTarget);
            mWaitTime = RandomFloatInRange(pause.x, pause.y) - mWarning; // the warning is part of the pause
            mStep = Step::Wait;
        }
        else if (!mHasLetGo && IsAllyInView(GetController(), mTarget))
        {
            mHasLetGo = true;
            weapon.RequestWeaponAction(0, 0);
        }
    }

    EntityId mTarget = kNoEntity;
    Step mStep = Step::Wait;
    bool mIsFiring = false;
    bool mHasLetGo = false;             // released the trigger, as a friend came into the line of fire
    bool mIsAnnounced = false;          // the next shot
    f32 mWarning = 0, mWarningLeft = 0; // seconds before the shot
    f32 mWaitTime = 0;                  // seconds
    f32 mTimeHeldUp = 0;                // seconds for which a friend and the character have been in each other's way
    bool mWasAiming = false;
};

using ReloadWeaponAction = NodeWithFields<ActionNode, kReloadId, 1>;

class ReloadWeaponTask final : public TaskWithState<ActionTask, kReloadId, 2>
{
public:
    using TaskWithState::TaskWithState;
    void TransferState(RecordFields &state) const override { state(mHasAsked); }

    bool Start() override
    {
        StartTask(*this);
        mHasAsked = false;
        Item *weapon = GetWeapon();
        if (!weapon || weapon->IsFull())
        {
            EndTask(*this, weapon != nullptr);
        }
        return weapon != nullptr;
    }

    void Think(f32) override
    {
        Item *weapon = GetWeapon();
        if (HasFlag(Done) || (weapon && !IsWeaponReady(*weapon)))
        {
            return;
        }
        if (!weapon || mHasAsked)
        {
            EndTask(*this, weapon != nullptr);
            return;
        }
        mHasAsked = weapon->RequestWeaponAction(kReloadAction, 0);
        if (mHasAsked)
        {
            PlayAiSpeech(*GetControlledActor(GetController()), AiSpeech::kReloads);
        }
    }

    bool CanInterrupt() override { return HasFlag(Done) || IsGrenadeNear(GetController()); }

private:
    Item *GetWeapon()
    {
        const Actor *actor = GetControlledActor(GetController());
        return actor ? GetWeaponInUse(*actor) : nullptr;
    }

    bool mHasAsked = false;
};
}

const NodeType kAttackTargetNodeType{1002, MakeNode<AttackTargetAction>, MakeTask<FireAtTargetTask>()};
const NodeType kReloadWeaponNodeType{kReloadId, MakeNode<ReloadWeaponAction>, MakeTask<ReloadWeaponTask>()};
}
