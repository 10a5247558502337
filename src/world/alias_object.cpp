#include "render/models/model_instance.h"
#include "world/compound_object.h"
#include "world/model_object.h"
#include "world/object_store.h"

namespace Kovra
{
AliasObject::AliasObject(AliasTemplate &objectTemplate, ContainerRecord &record, WorldObject *outer)
    : WorldObject(objectTemplate, record)
{
    mNesting = outer ? outer->mNesting + 1 : 0;
    CreateTarget();
    AggregateMasks();
}

AliasObject::~AliasObject()
{
    DestroyWorldObject(mTarget);
}

void AliasObject::CreateTarget()
{
    mTarget = mNesting < kDeepestNesting ? CreateWorldObject(GetTemplate().mTarget, mRecord, this) : nullptr;
}

void AliasObject::AggregateMasks()
{
    mFeatures = IsDrawn;
    mTypes = TypeBit(WorldObjectType::Alias);
    mCapabilities = 3;
    if (mTarget)
    {
        TakeMasks(*mTarget);
    }
}

bool AliasObject::SetIdList(const StateWords &words)
{
    const bool isNew = !mTarget && !Has(LostBody) && GetTemplate().mLocator != 0;
    if (isNew)
    {
        CreateTarget();
    }
    const bool isChanged = mTarget && (mTarget->SetIdList(words) || isNew);
    AggregateMasks();
    return isChanged;
}

void AliasObject::Attach(WorldObject *outer, AttachContext &context)
{
    const bool wasPlaced = Has(Placed);
    WorldObject::Attach(outer, context);
    mFlags &= ~(LeadsPlaces | GivesPlaces);
    const NameHash locator = GetTemplate().mLocator;
    if (mTarget && locator != 0 && outer && !outer->FindLocatorModel(locator))
    {
        DestroyWorldObject(mTarget); // what it hangs on isn't there
        mTarget = nullptr;
    }
    if (mTarget)
    {
        const bool isCarried = (locator != 0 && outer) || GetTemplate().mFlags & AliasTemplate::FollowsMainMember;
        if (isCarried)
        {
            MarkDirty();
        }
        mTarget->mPath = mPath;
        mTarget->Attach(outer, context);
        if (!isCarried && mTarget->GetType() != WorldObjectType::Compound)
        {
            mFlags |= mTarget->mFlags & (LeadsPlaces | GivesPlaces);
        }
        if (wasPlaced && !mTarget->Has(Placed))
        {
            SetTransform(mPosition, mOrientation);
        }
    }
    AggregateMasks();
}

// Where its target is

void AliasObject::FindPlace(Vector3 &position, Matrix3 &orientation)
{
    const AliasTemplate &alias = GetTemplate();
    if (alias.mFlags & AliasTemplate::FollowsMainMember)
    {
        if (CompoundObject *compound = FindOuterCompound(mOuter))
        {
            compound->GetMainPlace(alias.mFlags & AliasTemplate::AtRoot, position, orientation);
        }
    }
    else if (alias.mLocator != 0 && mOuter)
    {
        ModelObject *model = mOuter->FindLocatorModel(alias.mLocator);
        ModelPlace place;
        if (model && model->GetModel()->FindModelLocator(alias.mLocator, place, true))
        {
            position = place.mPosition;
            orientation = place.mOrientation;
        }
    }
    if (alias.mFlags & AliasTemplate::HasOffset)
    {
        position += ToWorld(orientation, alias.mOffset);
        orientation = orientation * MatrixFromQuaternion(alias.mRotation);
    }
}

void AliasObject::GetTargetPlace(Vector3 &outPosition, Matrix3 &outOrientation)
{
    outPosition = mPosition;
    outOrientation = mOrientation;
    // A compound whose body is loose isn't where it was put.
    if (CompoundObject *compound = FindOuterCompound(mOuter); compound && compound->Has(LeadsPlaces))
    {
        compound->GetMainPlace(false, outPosition, outOrientation);
    }
    FindPlace(outPosition, outOrientation);
}

void AliasObject::SetTransform(const Vector3 &position, const Matrix3 &orientation)
{
    if (mTarget)
    {
        Vector3 place = position;
        Matrix3 turn = orientation;
        FindPlace(place, turn);
        mTarget->SetTransform(place, turn);
    }
    WorldObject::SetTransform(position, orientation);
}

void AliasObject::MoveTo(const Vector3 &position, const Matrix3 &orientation)
{
    if (mTarget)
    {
        Vector3 place = position;
        Matrix3 turn = orientation;
        FindPlace(place, turn);
        mTarget->MoveTo(place, turn);
    }
    WorldObject::SetTransformEx(position, orientation, true);
}

void AliasObject::SetTransformEx(const Vector3 &position, const Matrix3 &orientation, bool updateOuter)
{
    if (mTarget)
    {
        Vector3 place = position;
        Matrix3 turn = orientation;
        FindPlace(place, turn);
        mTarget->SetTransformEx(place, turn, false);
    }
    WorldObject::SetTransformEx(position, orientation, updateOuter);
}

void AliasObject::FollowMember(const WorldObject &member)
{
    const AliasTemplate &alias = GetTemplate();
    const bool follows = alias.mFlags & AliasTemplate::FollowsMainMember
                             ? mTarget != &member
                             : alias.mLocator != 0 && mOuter && mOuter->FindLocatorModel(alias.mLocator) == &member;
    if (follows)
    {
        SetTransformEx(mPosition, mOrientation, false);
    }
}

// Calls that it passes on

void AliasObject::SetShown(bool isShown)
{
    SetFlag(Shown, isShown);
    if (mTarget)
    {
        mTarget->SetShown(isShown);
    }
}

void AliasObject::UpdatePose(u32 drawFlags, const ObjectFilter &filter)
{
    if (mTarget && filter.Passes(*mTarget))
    {
        mTarget->UpdatePose(drawFlags, filter);
    }
}

void AliasObject::VisitModel(void (*visit)(ModelInstance &model, void *argument), void *argument)
{
    if (mTarget)
    {
        mTarget->VisitModel(visit, argument);
    }
}

bool AliasObject::GetBoundingSphere(f32 &outRadius, Vector3 &outCentre)
{
    return mTarget && mTarget->GetBoundingSphere(outRadius, outCentre);
}

bool AliasObject::GetBounds(Bounds &outBounds)
{
    return mTarget && mTarget->GetBounds(outBounds);
}

void AliasObject::RefreshBounds()
{
    // Called by what moves within the target, which knows its box already.
}

ModelObject *AliasObject::FindLocatorModel(NameHash key)
{
    return mTarget && GetTemplate().mLocator == 0 ? mTarget->FindLocatorModel(key) : nullptr;
}

void AliasObject::MarkDirty()
{
    mFlags |= Carried;
    if (mTarget)
    {
        mTarget->MarkDirty();
    }
}

bool AliasObject::UpdateModulation(ColourModulation &modulation)
{
    return mTarget && mTarget->UpdateModulation(modulation);
}

WorldObject *AliasObject::FindByPath(u32 path)
{
    return mTarget ? mTarget->FindByPath(path) : nullptr;
}

WorldObject *AliasObject::FindByTemplateId(u32 id)
{
    WorldObject *found = WorldObject::FindByTemplateId(id);
    return found || !mTarget ? found : mTarget->FindByTemplateId(id);
}

WorldObject *AliasObject::FindByBodyId(i32 id)
{
    return mTarget ? mTarget->FindByBodyId(id) : nullptr;
}

void AliasObject::Accept(ObjectVisitor &visitor, const ObjectFilter &filter)
{
    visitor.Visit(*this);
    if (mTarget && !visitor.mIsDone)
    {
        mTarget->Accept(visitor, filter);
    }
}

void AliasObject::OnHidden()
{
    if (mTarget)
    {
        mTarget->SetHidden(true);
    }
}

void AliasObject::OnShownAgain()
{
    WorldObject::OnShownAgain();
    if (mTarget)
    {
        mTarget->SetHidden(false);
    }
}

void AliasObject::SetValue(f32 value)
{
    if (mTarget)
    {
        mTarget->SetValue(value);
    }
}
}
