#include "world/timed_objects.h"

#include "core/maths/random.h"
#include "core/time/frame_timer.h"
#include "entity/core/entity_lists.h"
#include "entity/core/machine_table.h"
#include "entity/messages/message_router.h"
#include "physics/physics_component.h"
#include "physics/pushes.h"
#include "resources/blueprints/blueprints.h"
#include "world/blast_definition.h"
#include "world/container_record.h"
#include "world/object_events.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
static constexpr u16 kContainerClass = 83;

// Toggles

ToggleObject::~ToggleObject()
{
    if (gWorldObjectSwitches.mIsUpdatingPlacement && !Has(Shown) && mOuter)
    {
        mOuter->SetShown(true);
    }
}

static void ScheduleToggle(const ToggleObject &toggle)
{
    constexpr NameHash kLeastOnTime = 0x4359023E, kMostOnTime = 0x154DEBD0;
    constexpr NameHash kLeastOffTime = 0x27C744F0, kMostOffTime = 0x946F8D9E;
    const bool isOn = toggle.Has(WorldObject::Shown);
    const Vector2 &range = isOn ? toggle.GetTemplate().mOnTime : toggle.GetTemplate().mOffTime;
    const Blueprint *blueprint = toggle.GetTemplate().FindObjectBlueprint();
    const f32 least = GetBlueprintFloat(blueprint, isOn ? kLeastOnTime : kLeastOffTime, range.x);
    const f32 most = GetBlueprintFloat(blueprint, isOn ? kMostOnTime : kMostOffTime, range.y);
    ScheduleObjectEvent(RandomFloatInRange(least, most), toggle.GetReference(), ToggleObject::kToggleEvent);
}

void ToggleObject::Attach(WorldObject *outer, AttachContext &context)
{
    const bool isNew = !Has(Attached);
    WorldObject::Attach(outer, context);
    if (isNew)
    {
        ScheduleToggle(*this);
        if (!Has(Shown) && mOuter)
        {
            mOuter->SetShown(false);
        }
    }
}

void ToggleObject::HandleEvent(u32 event)
{
    if (event == kToggleEvent)
    {
        const bool isShown = !Has(Shown);
        SetFlag(Shown, isShown);
        ScheduleToggle(*this);
        if (mOuter)
        {
            mOuter->SetShown(isShown);
        }
    }
}

// Colours

ColourCurveObject::ColourCurveObject(ColourCurveTemplate &objectTemplate, ContainerRecord &record)
    : WorldObject(objectTemplate, record), mPhase(RandomUnitFloat()), mStartTime(gFrameTimer.mScaledTime)
{
}

f32 ColourCurveObject::GetCurveTime() const
{
    const ColourCurveTemplate &curve = GetTemplate();
    if (curve.mPeriod <= 0)
    {
        return mPhase;
    }
    const f32 time = (gFrameTimer.mScaledTime - mStartTime) / curve.mPeriod;
    return curve.mMode & ColourCurveTemplate::Loops ? time + mPhase - std::floor(time + mPhase) : std::min(time, 1.0f);
}

bool ColourCurveObject::UpdateModulation(ColourModulation &modulation)
{
    const ColourCurveTemplate &curve = GetTemplate();
    if (!(curve.mMode & ~u32(ColourCurveTemplate::Loops)))
    {
        return false;
    }
    if (mLastFrame != gFrameTimer.mFrameCounter)
    {
        mLastFrame = gFrameTimer.mFrameCounter;
        mModulation = {};
        const f32 time = GetCurveTime();
        const Vector4 colour = EvaluateSampledCurve(curve.mColour, time);
        if (curve.mMode & ColourCurveTemplate::ChangesColour)
        {
            mModulation.mRed = colour.x;
            mModulation.mGreen = colour.y;
            mModulation.mBlue = colour.z;
        }
        if (curve.mMode & ColourCurveTemplate::ChangesAlpha)
        {
            mModulation.mAlpha = colour.w;
        }
        if (curve.mMode & ColourCurveTemplate::Flickers)
        {
            const f32 loss = EvaluateSampledCurve(curve.mFlicker, time) * GetGameTimeScale();
            mModulation.mIntensity = RandomFloatInRange(std::clamp(1 - loss, 0.0f, 1.0f), 1);
        }
    }
    modulation.mIntensity *= mModulation.mIntensity;
    modulation.mRed *= mModulation.mRed;
    modulation.mGreen *= mModulation.mGreen;
    modulation.mBlue *= mModulation.mBlue;
    modulation.mAlpha *= mModulation.mAlpha;
    return true;
}

// Values

ValueObject::ValueObject(ValueTemplate &objectTemplate, ContainerRecord &record)
    : WorldObject(objectTemplate, record), mValue(objectTemplate.GetStartValue())
{
}

void ValueObject::SetValue(f32 value)
{
    mValue = std::min(value > 0 ? value : 0, GetTemplate().GetMostValue());
}

void ValueObject::Attach(WorldObject *outer, AttachContext &context)
{
    WorldObject::Attach(outer, context);
    ++context.mValues;
}

// Pulses

/// Schedules the next pulse, or hides the object if there is none.
static void ContinuePulse(WorldObject &pulse, f32 interval, u32 event)
{
    if (interval > 0)
    {
        ScheduleObjectEvent(interval, pulse.GetReference(), event);
    }
    else
    {
        pulse.SetHidden(true);
    }
}

/// The blast may take the pulse's own object away.
static void PostPulse(const VolumePulsePayload &payload, EntityId owner)
{
    if (EntityMessage *message = CreateEntityMessage(MessageId::VolumePulse, payload, kContainerClass))
    {
        message->mAddress = ToGameSystem;
        message->mSecondId = owner;
        PostEntityMessage(message);
    }
}

MessagePulseObject::MessagePulseObject(MessagePulseTemplate &objectTemplate, ContainerRecord &record)
    : WorldObject(objectTemplate, record)
{
    StartHidden(objectTemplate.mFlags & MessagePulseTemplate::StartsHidden);
}

void MessagePulseObject::Attach(WorldObject *outer, AttachContext &context)
{
    const bool isNew = !Has(Attached);
    WorldObject::Attach(outer, context);
    if (isNew && RunsEntities())
    {
        ScheduleObjectEvent(GetTemplate().mFirstDelay, GetReference(), kPulseEvent);
    }
}

void MessagePulseObject::HandleEvent(u32 event)
{
    const MessagePulseTemplate &pulse = GetTemplate();
    if (event != kPulseEvent || Has(Hidden))
    {
        return;
    }
    ContinuePulse(*this, pulse.mInterval, kPulseEvent);
    if (!(pulse.mFlags & (MessagePulseTemplate::HitsOwner | MessagePulseTemplate::HitsOthers)))
    {
        return;
    }
    PostPulse({.mPosition = mPosition,
               .mBlueprint = pulse.mBlueprintName,
               .mSpared = pulse.mFlags & MessagePulseTemplate::HitsOwner ? kNoEntity : mOwnerEntity,
               .mOnly = pulse.mFlags & MessagePulseTemplate::HitsOthers ? kNoEntity : mOwnerEntity},
              mOwnerEntity);
}

bool MessagePulseObject::GoesOffOnce(u32 event) const
{
    return event == kPulseEvent && !Has(Hidden) && GetTemplate().mFlags & MessagePulseTemplate::StartsHidden;
}

void PlaceShapes(VolumeShapeSet &shapes, const VolumeShapeSet &source, const Vector3 &position,
                 const Matrix3 &orientation)
{
    shapes.Clear();
    for (const VolumeShape *shape : source.GetShapes())
    {
        if (shape)
        {
            shapes.AddShape(shape->Clone());
        }
    }
    shapes.Transform(QuaternionFromMatrix3(orientation), position);
}

VolumePulseObject::VolumePulseObject(VolumePulseTemplate &objectTemplate, ContainerRecord &record)
    : WorldObject(objectTemplate, record)
{
    StartHidden(objectTemplate.mFlags & VolumePulseTemplate::StartsHidden);
}

void VolumePulseObject::SetTransform(const Vector3 &position, const Matrix3 &orientation)
{
    mHasMoved = mHasMoved || !IsSamePlace(position, orientation, mPosition, mOrientation);
    WorldObject::SetTransform(position, orientation);
}

void VolumePulseObject::SetTransformEx(const Vector3 &position, const Matrix3 &orientation, bool updateOuter)
{
    mHasMoved = mHasMoved || !IsSamePlace(position, orientation, mPosition, mOrientation);
    WorldObject::SetTransformEx(position, orientation, updateOuter);
}

void VolumePulseObject::Attach(WorldObject *outer, AttachContext &context)
{
    const bool isNew = !Has(Attached);
    WorldObject::Attach(outer, context);
    if (isNew && RunsEntities())
    {
        ScheduleObjectEvent(GetTemplate().mFirstDelay, GetReference(), kPulseEvent);
    }
}

void VolumePulseObject::HandleEvent(u32 event)
{
    if (event != kPulseEvent || Has(Hidden))
    {
        return;
    }
    ContinuePulse(*this, GetTemplate().mInterval, kPulseEvent);
    if (GetTemplate().mFlags & (VolumePulseTemplate::PushesOthers | VolumePulseTemplate::PushesOwner))
    {
        PushBodies();
    }
}

bool VolumePulseObject::GoesOffOnce(u32 event) const
{
    return event == kPulseEvent && !Has(Hidden) && GetTemplate().mFlags & VolumePulseTemplate::StartsHidden;
}

void VolumePulseObject::PushBodies()
{
    const VolumePulseTemplate &pulse = GetTemplate();
    BlastDefinition push;
    if (!ReadBlastDefinition(pulse.mBlueprintName, push))
    {
        return;
    }
    const bool hasShapes = !pulse.mShapes.GetShapes().IsEmpty();
    if (hasShapes && mHasMoved)
    {
        PlaceShapes(mShapes, pulse.mShapes, mPosition, mOrientation);
        mHasMoved = false;
    }
    const f32 radius = pulse.mRadius;
    const Bounds box = hasShapes ? mShapes.GetBounds()
                                 : Bounds{{mPosition.x - radius, mPosition.x + radius},
                                          {mPosition.y - radius, mPosition.y + radius},
                                          {mPosition.z - radius, mPosition.z + radius}};
    DynamicArray<PushableBody> bodies;
    CollectPushableBodies(bodies, box);
    const Vector3 forward = mOrientation.GetForward();
    DynamicArray<VolumePulsePayload> hits; // one for each object that it hurts
    for (const PushableBody &body : bodies)
    {
        const u32 wanted =
            body.mOwner == mOwnerEntity ? VolumePulseTemplate::PushesOwner : VolumePulseTemplate::PushesOthers;
        const f32 distance = Length3(body.mCentre - mPosition);
        const bool isInside = hasShapes ? mShapes.ContainsPoint(body.mCentre) : distance <= radius;
        if (!(pulse.mFlags & wanted) || !isInside)
        {
            continue;
        }
        if (push.GetDamage(distance) <= 0 || !FindEntity(body.mOwner))
        {
            PushBody(body.mId, forward * push.GetImpulse(distance), body.mCentre);
        }
        else if (std::ranges::find(hits, body.mOwner, &VolumePulsePayload::mOnly) == hits.end())
        {
            // A blast from behind, which pushes it too.
            hits.GrowAndAppend({.mPosition = body.mCentre - forward * distance,
                                .mBlueprint = pulse.mBlueprintName,
                                .mOnly = body.mOwner});
        }
    }
    const EntityId owner = mOwnerEntity;
    for (const VolumePulsePayload &hit : hits)
    {
        PostPulse(hit, owner);
    }
}

// Constraints

ConstraintObject::ConstraintObject(OneBodyConstraintTemplate &objectTemplate, ContainerRecord &record)
    : WorldObject(objectTemplate, record), mStrength(objectTemplate.mSettings.mStrength)
{
}

ConstraintObject::~ConstraintObject()
{
    RemoveJoint(mJoint);
}

f32 ConstraintObject::GetStrength() const
{
    const Joint *joint = GetJoint();
    return joint ? joint->mStrength : mIsBuilt ? kBroken : mStrength;
}

void ConstraintObject::SetValue(f32 value)
{
    mStrength = value;
    if (Joint *joint = FindJoint(mJoint))
    {
        joint->mStrength = value;
    }
}

void ConstraintObject::SetTransform(const Vector3 &position, const Matrix3 &orientation)
{
    WorldObject::SetTransform(position, orientation);
    mHasMoved = true;
    if (RunsEntities())
    {
        ScheduleObjectEvent(0, GetReference(), kBuildEvent); // when all members are there
    }
}

void ConstraintObject::HandleEvent(u32 event)
{
    if (event == kBuildEvent)
    {
        BuildConstraint();
    }
}

BodyId ConstraintObject::FindMemberBody(u32 templateId) const
{
    WorldObject *object = templateId && mRecord.mTop ? mRecord.mTop->FindByTemplateId(templateId) : nullptr;
    WorldObject *primary = object ? object->GetPrimary() : nullptr;
    const PhysicsComponent *body = primary ? primary->GetBody() : nullptr;
    return body ? body->GetBodyId() : kNoBody;
}

void ConstraintObject::BuildConstraint()
{
    const OneBodyConstraintTemplate &constraint = GetTemplate();
    const bool hasTwo = GetType() == WorldObjectType::TwoBodyConstraint;
    const BodyId first = FindMemberBody(constraint.mBodies[0]);
    const BodyId second = hasTwo ? FindMemberBody(constraint.mBodies[1]) : kNoBody;
    const f32 strength = GetStrength();
    if (!mHasMoved || strength == kBroken || first == kNoBody || (hasTwo && second == kNoBody))
    {
        return;
    }
    mHasMoved = false;
    mStrength = strength;
    RemoveJoint(mJoint);
    AssignJointId(mJoint, hasTwo ? JointKind::TwoBody : JointKind::OneBody);
    if (Joint *joint = FindJoint(mJoint))
    {
        const ConstraintSettings &settings = constraint.mSettings;
        joint->mStrength = mStrength;
        joint->mBreakSpeed = settings.mBreakSpeed;
        joint->mSlack = settings.mSlack;
        joint->mFirstSwingLimit = settings.mLimits[0];
        joint->mSecondSwingLimit = settings.mLimits[1];
        joint->mTwistLimit = settings.mLimits[2];
        joint->mOptions = settings.mOptions;
        AttachJointAtTransform(*joint, mPosition, TransposeMatrix3ToRows(mOrientation), first, second);
        mIsBuilt = true;
    }
}

// Volumes

const VolumeShapeSet &ShapeVolumeObject::GetShapes()
{
    if (mHasMoved)
    {
        PlaceShapes(mShapes, GetTemplate().mShapes, mPosition, mOrientation);
        mHasMoved = false;
    }
    return mShapes;
}

void ShapeVolumeObject::SetTransform(const Vector3 &position, const Matrix3 &orientation)
{
    mHasMoved = true;
    WorldObject::SetTransform(position, orientation);
}

void ShapeVolumeObject::SetTransformEx(const Vector3 &position, const Matrix3 &orientation, bool updateOuter)
{
    mHasMoved = true;
    WorldObject::SetTransformEx(position, orientation, updateOuter);
}
}
