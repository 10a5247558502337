#include "ai/characters/character_controller.h"

#include "ai/control/container_ai.h"
#include "ai/control/tick_scheduler.h"
#include "ai/control/vehicle_controller.h"
#include "ai/navigation/nav_graph.h"
#include "ai/navigation/navigation.h"
#include "ai/perception/character_brain.h"
#include "ai/perception/speech_events.h"
#include "ai/perception/stimuli.h"
#include "ai/squads/squad.h"
#include "core/maths/heading_smoother.h"
#include "core/maths/scalar.h"
#include "core/streams/record_fields.h"
#include "core/time/frame_timer.h"
#include "entity/core/entity_lists.h"
#include "entity/messages/entity_message.h"
#include "entity/values/variable_set.h"
#include "game/characters/actor.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/moves/framework/move_requests.h"
#include "game/moves/move_clips.h"
#include "game/objects/markup_nodes.h"
#include "game/objects/turret.h"
#include "physics/physics_component.h"
#include "resources/blueprints/blueprints.h"

#include <cmath>
#include <new>
#include <utility>

namespace Kovra
{
static constexpr HostState kUsualState = ~0u; // not changed by any task
static constexpr f32 kBrainPeriod = 0.3f;     // seconds
static constexpr f32 kNearbyPeriod = 0.1f;
static constexpr f32 kTurnRate = 4; // radians a second, for the look direction
static constexpr NameHash kVariables = 0x1AE5194C;
static constexpr NameHash kNeverJumps = 0x41C7978E;

CharacterAiController *GetCharacterMind(const Actor &actor)
{
    return static_cast<CharacterAiController *>(actor.GetAi());
}

CharacterPerceptionBrain *GetCharacterBrain(const Actor &actor)
{
    const CharacterAiController *mind = GetCharacterMind(actor);
    return mind ? mind->GetBrain() : nullptr;
}

// Navigation filter

void CharacterNavQueryFilter::Refresh(const Actor &actor)
{
    constexpr u32 kNotForSpecial = 0x400;
    const CharacterType type = actor.GetCharacterType();
    mAnchor = actor.mFlags.mKeepsToAnchor ? actor.mAnchor : kNoEntity;
    mForbiddenTypes = (type == CharacterType::Special ? kNotForSpecial : 0) |
                      (type != CharacterType::Jumper ? u32(NavLinkSniperJump) : 0) |
                      (type == CharacterType::Big ? u32(NavLinkVault) : 0) |
                      (gFrameTimer.mScaledTime < mAvoidsUntil ? mAvoidedTypes : 0);
}

void CharacterNavQueryFilter::AvoidLinks(u32 types)
{
    constexpr f32 kAvoidTime = 30; // seconds
    const f32 now = gFrameTimer.mScaledTime;
    mAvoidedTypes = types | (now < mAvoidsUntil ? mAvoidedTypes : 0);
    mAvoidsUntil = now + kAvoidTime;
}

bool CharacterNavQueryFilter::IsInReach(const NavNode &node) const
{
    const AnchorPoint *anchor = mAnchor != kNoEntity ? GetAnchorPoints().FindClassInstance(mAnchor) : nullptr;
    return !anchor || !anchor->mAnswer || anchor->ContainsPoint(node.mPosition);
}

bool CharacterNavQueryFilter::AcceptNode(const NavNode &node) const
{
    return IsInReach(node) && NavQueryFilter::AcceptNode(node);
}

bool CharacterNavQueryFilter::AcceptLink(const NavLink &link) const
{
    if (link.mTypes & (mForbiddenTypes | mLinkMask))
    {
        return false;
    }
    const NavNode *target = mAnchor != kNoEntity ? GetNavNode(link.mTarget) : nullptr;
    return !target || IsInReach(*target);
}

NavQueryFilter *CharacterNavQueryFilter::Clone() const
{
    return new (std::nothrow) CharacterNavQueryFilter(*this);
}

CharacterNavQueryFilter &CharacterAiController::GetHostRecord()
{
    mFilter.Refresh(GetActor());
    return mFilter;
}

// Lifetime

CharacterAiController::CharacterAiController(Actor &actor)
    : AiController(mCharacterHost), mCharacterHost(actor), mVariables(CreateVariableSet(kVariables))
{
}

CharacterAiController::~CharacterAiController()
{
    UnscheduleTick();
    delete mBrain;
    delete mVariables;
}

void CharacterAiController::Initialise()
{
    if (!mBrain)
    {
        mBrain = new (std::nothrow) CharacterPerceptionBrain(*this);
    }
}

void CharacterAiController::Shutdown()
{
    AiController::Shutdown();
    delete mBrain;
    mBrain = nullptr;
}

/// A spawner may override the blueprint's tree.
u32 CharacterAiController::GetTreeId() const
{
    const u32 given = mTreeIdOverride != 0 ? mTreeIdOverride : GetActor().mTree;
    return given != 0 ? given : AiController::GetTreeId();
}

/// Old data names a tree that another one replaces.
void CharacterAiController::StartTree()
{
    constexpr u32 kReplaced = 0x835B3095, kReplacement = 0x4F4A5C84;
    mTreeIdOverride = GetTreeId() == kReplaced ? kReplacement : GetTreeId(); // saved in checkpoints
    AiController::StartTree();
}

void CharacterAiController::ApplyBlueprint(const Blueprint &blueprint)
{
    constexpr u32 kAlwaysRefused = 3;
    mFilter.mLinkMask = kAlwaysRefused | (GetBlueprintBool(&blueprint, kNeverJumps, false) ? u32(NavLinkJump) : 0);
    mFilter.mAgentRadius = 0.42f;
    mFilter.mNeedsOpenLink = true;
    mFilter.mAllowsScan = false;
    mAim.Read(blueprint);
}

void CharacterAiController::OnFrame()
{
    // The body's own record doesn't store how it was moved.
    if (const HostState state = std::exchange(mStoredHostState, kUsualState);
        state < kNoHostBody && !mSavedHostStates.IsEmpty())
    {
        OnHostStateChanged(state);
    }
    AiController::OnFrame();
    if (PhysicsComponent *body = GetActor().GetPhysicsComponent())
    {
        body->SetPhysicsBodyFlag(BodyKeepsPartners, true); // reports who touches it
    }
    mAimDirection = mLookDirection = mHeading = GetHostOrientation().GetForward();
}

/// Call it when nothing thinks for the character any more.
void CharacterAiController::StandStill()
{
    RequestGait(SpeedClass::Idle);
    UpdateHeading();
    if (mBrain)
    {
        mBrain->ForgetAllButFocus();
    }
}

void CharacterAiController::OnPause()
{
    AiController::OnPause();
    StandStill();
}

void CharacterAiController::OnActivate()
{
    AiController::OnActivate();
    const EntityId self = GetActor().GetId();
    if (Squad *squad = GetActorSquad(GetActor()); squad && squad->IsEligibleMember(self))
    {
        squad->AddMember(self);
    }
}

void CharacterAiController::OnDeactivate()
{
    AiController::OnDeactivate();
    if (Squad *squad = GetActor().GetHealth() <= 0 ? GetActorSquad(GetActor()) : nullptr)
    {
        squad->RemoveMember(GetActor().GetId());
    }
    StandStill();
}

void CharacterAiController::ScheduleTick()
{
    AiController::ScheduleTick();
    if (mBrainTick == -1)
    {
        const auto update = [](void *controller, f32 step)
        {
            if (CharacterPerceptionBrain *brain = static_cast<CharacterAiController *>(controller)->mBrain)
            {
                brain->Update(step);
            }
        };
        mBrainTick = gBrainScheduler.RegisterTick(kBrainPeriod, {update, this});
    }
    if (mNearbyTick == -1)
    {
        const auto update = [](void *controller, f32)
        { static_cast<CharacterAiController *>(controller)->mNearby.UpdateBodies(); };
        mNearbyTick = gNearbyScheduler.RegisterTick(kNearbyPeriod, {update, this});
    }
}

void CharacterAiController::UnscheduleTick()
{
    gBrainScheduler.UnregisterTick(mBrainTick);
    gNearbyScheduler.UnregisterTick(mNearbyTick);
    mBrainTick = mNearbyTick = -1;
    AiController::UnscheduleTick();
}

// Per-frame update

void CharacterAiController::Think(f32 step)
{
    const Actor &actor = GetActor();
    if (actor.mFlags.mIsTaken || actor.GetHealth() <= 0)
    {
        return;
    }
    if (mBrain)
    {
        mBrain->Track();
    }
    mCharacterHost.KeepHold();
    mIsAimWanted = false;
    AiController::Think(step);
    if (!IsRunning() || HasFlag(Paused))
    {
        return;
    }
    if (actor.GetPosture() == Posture::Down)
    {
        RequestGait(SpeedClass::Idle); // a downed character stays where it fell, whatever its tree requests
        UpdateHeading();
        return;
    }
    UpdateHeading();
    UpdateAim(step);
    UpdateGun();
}

/// Forgets the chosen gun if it was removed or somebody else mans it. Mans it again after loading.
void CharacterAiController::UpdateGun()
{
    Actor &actor = GetActor();
    if (mMemory.mTurret == kNoEntity || mMemory.mTurret == actor.mTurret)
    {
        return;
    }
    const TurretClient *gun = FindTurretClient(mMemory.mTurret);
    const EntityId user = gun ? gun->GetOperator() : kNoEntity;
    if (!gun || (user != kNoEntity && user != actor.GetId()))
    {
        mMemory.mTurret = kNoEntity;
    }
    else if (std::exchange(actor.mPendingTurret, kNoEntity) == mMemory.mTurret)
    {
        LocomotionMoveRequest request;
        request.mMove = MoveId::kMount;
        request.mPartner = mMemory.mTurret;
        RequestMove(actor.GetId(), request);
    }
}

/// A walking character looks where it goes, unless it has something to look at.
void CharacterAiController::UpdateAim(f32 step)
{
    if (!mIsAimWanted && GetActor().mSpeedClass != SpeedClass::Idle)
    {
        mAimDirection = mHeading;
    }
    const TurretClient *turret = FindTurretClient(GetActor().mTurret);
    mLookDirection = turret ? turret->TurnAim(mLookDirection, mAimDirection, step)
                            : LimitDirectionTurn(mLookDirection, mAimDirection, kTurnRate * step);
    mCharacterHost.SetLookDirection(mLookDirection);
}

void CharacterAiController::UpdateHeading()
{
    mCharacterHost.SetHeading(mHeading, GetActor().mSpeedClass);
}

// Requests from tasks

bool CharacterAiController::CanChangeMode(i32 current, i32 requested) const
{
    constexpr i32 kScripted = 1000, kAlways = 1002;
    if (requested == kAlways)
    {
        return true;
    }
    if (current == kScripted)
    {
        return requested != 0 && requested != 1;
    }
    if (requested == 5 || requested == 6 || requested == kScripted)
    {
        return current == 0 || current == 1 || current == 5 || current == 6;
    }
    return AiController::CanChangeMode(current, requested);
}

void CharacterAiController::RequestAimDirection(const Vector3 &direction, HostRequest request)
{
    if (Dot3(direction, direction) >= 1e-6f && AcceptRequest(Channel::Aim, request))
    {
        mAimDirection = Normalised(direction);
        mIsAimWanted = true;
    }
}

void CharacterAiController::RequestAimAt(const Vector3 &point, HostRequest request)
{
    SetChannel(Channel::Aim, request.mKind);
    mAimDirection = Normalised(point - GetActor().GetAimPoint());
    mIsAimWanted = true;
}

void CharacterAiController::RequestVelocity(const Vector3 &direction, HostRequest request)
{
    if (!AcceptRequest(Channel::Movement, request))
    {
        return;
    }
    Vector3 heading{direction.x, 0, direction.z};
    if (NormaliseVector3(heading) == 0)
    {
        RequestGait(SpeedClass::Idle);
        return;
    }
    mHeading = heading;
    if (GetActor().mSpeedClass == SpeedClass::Idle)
    {
        RequestGait(SpeedClass::Slow);
    }
    if (request.mIsForced)
    {
        UpdateHeading();
    }
}

void CharacterAiController::RequestGait(SpeedClass speedClass)
{
    GetActor().mSpeedClass = speedClass;
}

void CharacterAiController::RequestFacing(const Vector3 &direction, HostRequest request)
{
    RequestAimDirection(direction, request);
}

void CharacterAiController::RequestOrientation(const Matrix3 &orientation, HostRequest request)
{
    if (request.mIsForced)
    {
        AiController::RequestOrientation(orientation, request);
    }
    RequestAimDirection(orientation.GetForward(), request);
}

f32 CharacterAiController::GetLocomotionScale()
{
    constexpr f32 kMost = 2.5f;
    if (GetAwareness() == Awareness::Calm && GetActor().mSpeedClass == SpeedClass::Slow)
    {
        return 1; // strolling
    }
    Vector3 velocity;
    return mCharacterHost.GetAnimDisplacement(velocity) ? ClampValue(Length3(velocity) * kMost / 6, 1, kMost) : kMost;
}

// Knowledge

const PerceptionRecord *CharacterAiController::GetFocus() const
{
    return mBrain ? mBrain->GetFocusRecord() : nullptr;
}

EntityId CharacterAiController::GetCurrentTargetId() const
{
    const PerceptionRecord *focus = GetFocus();
    return focus ? focus->mEntity : kNoEntity;
}

Vector2 CharacterAiController::GetBurstPause(EntityId target) const
{
    constexpr f32 kUnknown = 50; // metres
    const Actor &actor = GetActor();
    const PhysicalObject *object = FindPhysicalObject(target);
    return mAim.GetBurstPause(actor.mTurret != kNoEntity,
                              object ? Length3(object->GetPosition() - actor.GetPosition()) : kUnknown);
}

bool CharacterAiController::IsTargetKnown(EntityId entity, f32 seconds)
{
    const EntityId whom = CharacterPerceptionBrain::ResolvePlayerSlot(entity);
    const PerceptionRecord *record = mBrain ? mBrain->GetTargetMemory().FindRecord(whom) : nullptr;
    if (!record || record->mOrigin != PerceptionOrigin::Seen)
    {
        return false;
    }
    const f32 age = record->mReporter == kNoEntity ? record->mAge : record->mAgeC;
    return record->mState == PerceptionState::Perceived ||
           (record->mState == PerceptionState::Remembered && seconds >= age);
}

VariableSet *CharacterAiController::FindScope(NameHash id)
{
    return mVariables && mVariables->mId == id ? mVariables : nullptr;
}

bool CharacterAiController::GetVariable(const VariableRefValue &variable, TypedValue &outValue)
{
    return FindScope(variable.mSet) && mVariables->ReadVariable(variable.mName, outValue);
}

bool CharacterAiController::SetVariable(const VariableRefValue &variable, const TypedValue &value)
{
    return FindScope(variable.mSet) && mVariables->WriteVariable(variable.mName, value);
}

/// Sets the target that level logic wants, besides those that the character finds itself.
void CharacterAiController::SetScriptedTarget(const TargetFilterPayload &filter)
{
    enum Mode : u32
    {
        Prefer = 0,
        Exclude = 1,
    };
    constexpr u32 kOneEntity = 1;
    constexpr u16 kSquad = 0x8010;
    if (filter.mMode != Prefer && filter.mMode != Exclude)
    {
        return;
    }
    const EntityId target = filter.mMode == Prefer && filter.mRule == kOneEntity ? filter.mTarget : kNoEntity;
    const BaseEntity *entity = FindEntity(target);
    Vector3 place;
    if (target == kNoEntity || (entity && entity->GetClassId() == kSquad))
    {
        mMemory.mScriptedTarget = {};
    }
    else if (!entity || entity->GetPosition(place))
    {
        mMemory.mScriptedTarget = {target, entity ? entity->GetClassId() : 0u};
    }
}

bool CharacterAiController::HandleMessage(const EntityMessage &message)
{
    switch (message.mId)
    {
    case MessageId::SetTargetFilter:
        if (const auto *filter = message.GetPayload<TargetFilterPayload>())
        {
            SetScriptedTarget(*filter);
        }
        break;
    case MessageId::SetStance:
        if (const auto *stance = message.GetPayload<StancePayload>())
        {
            const auto wanted = Awareness(stance->mStance & 3);
            if (wanted != mAwareness)
            {
                SetAwareness(wanted);
                if (mBrain)
                {
                    mBrain->AcquireNearestTarget(stance->mFlag != 0);
                }
            }
            mMemory.mIsEngaged = false;
        }
        return true;
    case MessageId::LeaveTurret:
        mMemory.mTurret = kNoEntity;
        if (ActorClient *client = GetActor().FindClient())
        {
            client->LeaveTurret();
        }
        return true;
    case MessageId::AdvanceDowned:
        if (mBrain)
        {
            mBrain->AcquireNearestTarget(true);
        }
        return true;
    case MessageId::ItemStep:
        return true;
    default:
        break;
    }
    const bool isForBrain = mBrain && mBrain->HandleMessage(message);
    return AiController::HandleMessage(message) || isForBrain || message.mId == MessageId::ItemSelection;
}

// Checkpoints

/// Transfers everything except its tasks and its brain. Fields of features that it doesn't have are written with their
/// initial values.
void CharacterAiController::TransferState(RecordFields &fields) const
{
    fields.Value(2u);    // version of its tuning
    fields.Value(u8(1)); // a flag
    fields(mMemory.mPendingSniperPoint, mAim.mFirstShots, mAim.mShotsBeforeMove);
    fields.Set(mStoredHostState, fields.Value(mSavedHostStates.IsEmpty() ? kUsualState : mCharacterHost.GetState()));
    fields(mMemory.mScriptedTarget.mEntity, mMemory.mScriptedTarget.mClass, mMemory.mSavedWord, mAwareness);
    fields(mMemory.mIsEngaged, mMemory.mHasModeChanged, mMemory.mFallbackTarget);
    fields(mMemory.mDefaultMode.mValue, mMemory.mDefaultMode.mType, mMemory.mPointB, mMemory.mTurret);
    const bool mansGun = fields.Value(u8(GetActor().mTurret != kNoEntity));
    fields.Unused(1);
    if (fields.IsReading())
    {
        GetActor().mPendingTurret = mansGun ? mMemory.mTurret : kNoEntity;
    }
    fields(mMemory.mCover[0].mEntity, mMemory.mCover[1].mEntity);
    fields(mMemory.mSniperPoints[0].mEntity, mMemory.mSniperPoints[1].mEntity);
    fields.Set(mAwareness, Awareness(u32(mAwareness) & 3));
}

void CharacterAiController::TransferFields(RecordFields &fields) const
{
    fields.Expect(13);
    if (fields.HasFailed())
    {
        return;
    }
    AiController::TransferFields(fields);
    if (fields.Value(mVariables != nullptr))
    {
        if (fields.IsReading() && !mVariables)
        {
            fields.Edit(mVariables) = new (std::nothrow) VariableSet;
        }
        if (!mVariables)
        {
            return fields.Fail("no memory for a character's variables");
        }
        fields(*mVariables);
    }
    TransferState(fields);
    const BehaviourTask *top = HasFlag(SavesStack) ? nullptr : GetTaskStackTop();
    const u32 tree = fields.Value(top ? top->GetTreeId() : 0);
    if (fields.IsReading())
    {
        GetActor().mAlertness = u32(mAwareness);
        if (tree != 0)
        {
            fields.Edit(*this).PushTreeById(tree, false);
        }
    }
    if (fields.Value(mBrain != nullptr))
    {
        mBrain ? fields(*mBrain) : fields.Fail("what a mind without a brain knew");
    }
    fields.Unused(fields.Count(0, sizeof(EntityId)) * sizeof(EntityId)); // nodes reserved for it
}

static ObjectAi *CreateMind(PhysicalObject &object)
{
    return object.IsKindOf(kActorClass) ? new (std::nothrow) CharacterAiController(static_cast<Actor &>(object))
                                        : CreateObjectMind(object);
}

static bool AimShot(EntityId shooter, const Vector3 &origin, Vector3 &outDirection)
{
    const Actor *actor = FindActor(shooter);
    ObjectAi *mind = actor ? actor->GetAi() : nullptr;
    if (mind)
    {
        outDirection = ComputeAimDirection(static_cast<CharacterAiController &>(*mind), origin);
    }
    return mind != nullptr;
}

/// How far the character is from noticing somebody: from 1, unaware, to 0, noticed.
static f32 GetDoubt(const Actor &character, EntityId whom)
{
    constexpr f32 kKnowsNothing = 1, kMost = 0.98f; // limit once it has begun to notice
    ObjectAi *mind = character.GetAi();
    CharacterPerceptionBrain *brain = mind ? static_cast<CharacterAiController *>(mind)->GetBrain() : nullptr;
    const PerceptionRecord *record = brain ? brain->GetTargetMemory().FindRecord(whom) : nullptr;
    if (!record || record->mState == PerceptionState::Stale)
    {
        return kKnowsNothing;
    }
    const f32 limit = brain->GetSettings().mDoubtLimit;
    return record->mState != PerceptionState::Noticed || limit <= 0
               ? 0
               : std::fmin(ClampToUnit(record->mCountdown / limit), kMost);
}

void StartCharacterMinds()
{
    gObjectHooks.mCreateAi = CreateMind;
    gObjectHooks.mAimShot = AimShot;
    gCharacterHooks.mKnowsCharacter = [](const Actor &character, EntityId whom)
    {
        constexpr f32 kMemory = 5; // seconds
        ObjectAi *mind = character.GetAi();
        return mind && whom != kNoEntity && static_cast<CharacterAiController *>(mind)->IsTargetKnown(whom, kMemory);
    };
    gCharacterHooks.mGetDoubt = GetDoubt;
    gCharacterHooks.mSpeak = [](Actor &character, CharacterSpeech what) { PlayAiSpeech(character, u32(what)); };
    StartContainerMinds();
    StartVehicleMinds();
    StartStimuli();
}
}
