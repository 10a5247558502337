#include "world/compound_object.h"

#include "physics/collision/still_boxes.h"
#include "render/models/model_instance.h"
#include "world/container_record.h"
#include "world/model_object.h"
#include "world/object_events.h"
#include "world/object_store.h"
#include "world/rules/part_rules.h"
#include "world/timed_objects.h"

#include <algorithm>
#include <new>
#include <utility>

namespace Kovra
{
CompoundObject *FindOuterCompound(WorldObject *object)
{
    while (object && object->GetType() != WorldObjectType::Compound)
    {
        object = object->mOuter;
    }
    return static_cast<CompoundObject *>(object);
}

CompoundObject::CompoundObject(CompoundTemplate &objectTemplate, ContainerRecord &record, WorldObject *outer)
    : WorldObject(objectTemplate, record)
{
    mNesting = outer ? outer->mNesting + 1 : 0;
    const u32 count = mNesting < kDeepestNesting ? objectTemplate.mMembers.GetCount() : 0;
    for (u32 i = 0; i < count && mMembers.ReserveArray(count); ++i)
    {
        mMembers.AppendToArray(CreateCompoundMember(objectTemplate.mMembers[i], record, this));
    }
}

CompoundObject::~CompoundObject()
{
    for (u32 i = mMembers.GetCount(); i-- > 0;)
    {
        DestroyWorldObject(std::exchange(mMembers[i], nullptr)); // a toggle still talks to the others
    }
    if (mRules)
    {
        mRecord.mRuleCompounds.RemoveTreeMapEntry(mPath);
        delete mRules;
    }
}

ValueObject *CompoundObject::FindValueMember()
{
    const u32 index = GetTemplate().GetValueMember();
    WorldObject *member = index < mMembers.GetCount() && mMembers[index] ? mMembers[index]->GetPrimary() : nullptr;
    return member && member->GetType() == WorldObjectType::Value ? static_cast<ValueObject *>(member) : nullptr;
}

f32 CompoundObject::GetValuePercent()
{
    const ValueObject *value = FindValueMember();
    return value ? value->GetPercent() : 100;
}

bool CompoundObject::StateChangesWithValue(f32 fromPercent, f32 toPercent) const
{
    return GetTemplate().StateChangesWithValue(mWords, fromPercent, toPercent);
}

// States

void CompoundObject::SetOwnIdList(const StateWords &words, u32 changedIds)
{
    mWords = words;
    mChangedIds = changedIds;
}

bool CompoundObject::SetIdList(const StateWords &words)
{
    bool isChanged = TakeStateWords(mWords, words, mChangedIds);
    StateWords resolved = GetTemplate().ResolveWords(mWords, GetValuePercent());
    if (Has(LostBody))
    {
        resolved = {};
    }
    for (u32 i = mMembers.GetCount(); i-- > 0;)
    {
        isChanged = UpdateMember(i, GetTemplate().GetMemberWords(resolved, i)) || isChanged;
    }
    if (isChanged)
    {
        Rebuild();
        NoteStillObjectsMoved();
    }
    return isChanged;
}

/// Returns true if the member has appeared, disappeared or changed.
bool CompoundObject::UpdateMember(u32 index, const StateWords &words)
{
    WorldObject *&member = mMembers[index];
    const bool isOff = words.IsOff();
    if (!member)
    {
        member = isOff ? nullptr : CreateWorldObject(GetTemplate().mMembers[index], mRecord, this);
        if (member)
        {
            member->SetIdList(words);
        }
        return member != nullptr;
    }
    if (isOff && !KeepsMember(member->mTemplate))
    {
        if (index == mMainMember)
        {
            KeepPose();
            mMainMember = kNoMember;
        }
        mLeadMember = index == mLeadMember ? kNoMember : mLeadMember;
        KeepClip(*member);
        DestroyWorldObject(member);
        member = nullptr;
        return true;
    }
    const bool wasOff = member->Has(Hidden);
    if (KeepsMember(member->mTemplate))
    {
        member->SetHidden(isOff);
    }
    return member->SetIdList(words) || wasOff != member->Has(Hidden);
}

void CompoundObject::Rebuild()
{
    if (mPath != kNoPath)
    {
        RegisterRules(true, true);
    }
}

/// Has the rules checked again for the compounds that a change can concern.
void CompoundObject::RegisterRules(bool outwards, bool toMembers)
{
    if (CompoundObject *outer = outwards ? FindOuterCompound(mOuter) : nullptr)
    {
        outer->RegisterRules(true, false);
    }
    const bool goesOn = toMembers && GetTemplate().mFlags & CompoundTemplate::RegistersMembers;
    for (u32 i = 0; goesOn && i < mMembers.GetCount(); ++i)
    {
        WorldObject *member = mMembers[i] && mMembers[i]->IsRulePart() ? mMembers[i] : nullptr;
        while (member && member->GetType() == WorldObjectType::Alias)
        {
            member = static_cast<AliasObject *>(member)->GetTarget();
        }
        if (member && member->GetType() == WorldObjectType::Compound)
        {
            static_cast<CompoundObject *>(member)->RegisterRules(false, false);
        }
    }
    if (mRules && mPath != kNoPath)
    {
        MarkClientForRefresh(mOwnerEntity);
        mRecord.mRuleCompounds.InsertTreeMapEntry(mPath, this);
    }
}

static void RunRulesOfSide(RuleSide side, PartRules *rules, const CompoundObject &compound, u32 trigger)
{
    const RuleContext context{
        .mSide = side, .mEntity = compound.mOwnerEntity, .mPart = compound.mPath, .mEvent = trigger};
    if (RuleObject *object = rules && gFindRuleObject ? gFindRuleObject(context) : nullptr)
    {
        rules->Run(context, *object);
    }
}

bool CompoundObject::WaitsForTrigger(u32 trigger) const
{
    for (const CompoundObject *part = this; part && part->Has(HasTriggers); part = FindOuterCompound(part->mOuter))
    {
        if (part->GetTemplate().HasTrigger(trigger))
        {
            return true;
        }
    }
    return false;
}

/// Also runs the triggers of the compounds around it, until one of their rules has removed everything.
void CompoundObject::RunTriggers(u32 trigger)
{
    const ObjectReference self = GetReference();
    const EntityId owner = mOwnerEntity;
    for (u32 path = self.mPath; path != kNoPath; path = path == 0 ? kNoPath : path >> 8)
    {
        WorldObject *part = ResolveObjectReference({self.mContainer, path});
        if (!part || part->GetType() != WorldObjectType::Compound || !part->Has(HasTriggers))
        {
            break;
        }
        const auto &compound = static_cast<const CompoundObject &>(*part);
        if (compound.GetTemplate().HasTrigger(trigger))
        {
            RunRulesOfSide(RuleSide::Client, compound.mRules, compound, trigger);
        }
    }
    if (gContainerHooks.mTriggerEntityRules)
    {
        gContainerHooks.mTriggerEntityRules(owner, self.mPath, trigger);
    }
}

// The main member, and where it was

/// Pieces begin where the whole was, and with its motion.
void CompoundObject::KeepPose()
{
    WorldObject *main =
        mMainMember < mMembers.GetCount() && mMembers[mMainMember] ? mMembers[mMainMember]->GetPrimary() : nullptr;
    if (!main || main->GetType() != WorldObjectType::Model || !main->Has(Placed))
    {
        return;
    }
    const BodyStateRecord state = static_cast<ModelObject *>(main)->GetBodyState();
    mPose = {state.mOrientation, state.mPosition, state.mPosition, state.mLinearVelocity, state.mAngularVelocity};
    ModelPlace root;
    if (main->GetModel() && main->GetModel()->GetBoneModelSpaceTransform(0, root, true))
    {
        mPose.mRootPosition = root.mPosition;
    }
    mFlags = (mFlags | HasPose) & ~UsedPose;
}

void CompoundObject::KeepClip(WorldObject &member)
{
    WorldObject *primary = member.GetPrimary();
    if (!primary || primary->GetType() != WorldObjectType::Model)
    {
        return;
    }
    const auto &model = static_cast<const ModelObject &>(*primary);
    const ModelTemplate &old = model.GetTemplate();
    if (old.mSeries != 0 && old.mClip != 0)
    {
        mInterruptedClips.GrowAndAppend({old.mSeries, old.mClip, old.mPlayerFlags, model.GetClipPosition()});
    }
}

const InterruptedClip *CompoundObject::FindInterruptedClip(NameHash series) const
{
    const InterruptedClip *found =
        std::ranges::find(mInterruptedClips.begin(), mInterruptedClips.end(), series, &InterruptedClip::mSeries);
    return found != mInterruptedClips.end() ? found : nullptr;
}

void CompoundObject::StorePose(const StoredPose &pose)
{
    if (!Has(HasPose))
    {
        mPose = pose;
        mFlags |= HasPose;
    }
}

bool CompoundObject::GetMainPlace(bool atRoot, Vector3 &outPosition, Matrix3 &outOrientation)
{
    WorldObject *main =
        mMainMember < mMembers.GetCount() && mMembers[mMainMember] ? mMembers[mMainMember]->GetPrimary() : nullptr;
    if (main && main->Has(Placed))
    {
        ModelPlace root;
        const bool hasRoot = atRoot && main->GetModel() && main->GetModel()->GetBoneModelSpaceTransform(0, root, true);
        outPosition = hasRoot ? root.mPosition : main->mPosition;
        outOrientation = hasRoot ? root.mOrientation : main->mOrientation;
        return true;
    }
    if (!Has(HasPose))
    {
        return false;
    }
    mFlags |= UsedPose;
    outPosition = atRoot ? mPose.mRootPosition : mPose.mPosition;
    outOrientation = MatrixFromQuaternion(mPose.mOrientation);
    return true;
}

/// Places a member that is added to a compound which already has its position.
void CompoundObject::PlaceNewMember(WorldObject &member)
{
    member.SetTransform(mPosition, mOrientation);
    member.SetShown(Has(Shown));
    WorldObject *primary = member.GetPrimary();
    PhysicsComponent *body = primary ? primary->GetBody() : nullptr;
    if (body && Has(HasPose) && primary->Has(BodyMoves))
    {
        body->SetPhysicsComponentVelocities(mPose.mLinearVelocity, mPose.mAngularVelocity);
        body->WakeComponentBody();
    }
}

// Joining a container

void CompoundObject::Attach(WorldObject *outer, AttachContext &context)
{
    WorldObject::Attach(outer, context);
    const CompoundTemplate &compound = GetTemplate();
    const CompoundObject *around = FindOuterCompound(outer);
    SetFlag(HasTriggers, !compound.mTriggers.IsEmpty() || (around && around->Has(HasTriggers)));
    mFlags &= ~LeadsPlaces;
    mPath = outer ? mPath : 0;
    mLeadMember = mMainMember = kNoMember;
    for (u32 i = 0; i < mMembers.GetCount(); ++i)
    {
        if (mMembers[i])
        {
            mMembers[i]->mPath = GetMemberPath(mPath, i);
        }
    }
    for (u32 i = 0; i < mMembers.GetCount(); ++i)
    {
        WorldObject *member = mMembers[i];
        if (!member)
        {
            continue;
        }
        member->Attach(this, context);
        if (i < kNoMember && member->GetType() != WorldObjectType::Compound && member->Has(LeadsPlaces))
        {
            mFlags |= LeadsPlaces;
            mLeadMember = mMainMember = u8(i);
        }
        else if (i < kNoMember && mMainMember == kNoMember && member->Has(GivesPlaces))
        {
            mMainMember = u8(i);
        }
    }
    mInterruptedClips.TruncateArray(0);
    if (!mRules && !compound.mRules.IsEmpty() && (mRules = new (std::nothrow) PartRules))
    {
        mRules->Create({compound.mRules.GetData(), compound.mRules.GetCount()}, RuleSide::Client);
        RegisterRules(false, false);
    }
    AggregateMasks();
    if (!Has(Placed))
    {
        return;
    }
    for (WorldObject *member : mMembers)
    {
        if (member && !member->Has(Placed))
        {
            PlaceNewMember(*member);
        }
    }
    RefreshOwnBounds();
}

void CompoundObject::AggregateMasks()
{
    mCapabilities = 3;
    mTypes = TypeBit(WorldObjectType::Compound);
    mFeatures = mRules ? u32(HasRules) : 0;
    for (const WorldObject *member : mMembers)
    {
        if (member && !member->Has(Carried))
        {
            TakeMasks(*member);
        }
    }
}

ModelObject *CompoundObject::FindLocatorModel(NameHash key)
{
    for (WorldObject *member : mMembers)
    {
        if (ModelObject *model = member ? member->FindLocatorModel(key) : nullptr)
        {
            return model;
        }
    }
    return nullptr;
}

void CompoundObject::MarkDirty()
{
    mFlags |= Carried;
    for (WorldObject *member : mMembers)
    {
        if (member)
        {
            member->MarkDirty();
        }
    }
}

// Where it is

/// Places the lead member first, because others may follow it.
template <class Place>
void CompoundObject::PlaceMembers(Place &&place)
{
    if (!IsThere())
    {
        return;
    }
    const u32 first = mLeadMember != kNoMember ? mLeadMember : mMainMember;
    if (first < mMembers.GetCount() && mMembers[first])
    {
        place(*mMembers[first]);
    }
    for (u32 i = 0; i < mMembers.GetCount(); ++i)
    {
        if (i != first && mMembers[i])
        {
            place(*mMembers[i]);
        }
    }
    RefreshOwnBounds();
}

void CompoundObject::SetTransform(const Vector3 &position, const Matrix3 &orientation)
{
    PlaceMembers([&](WorldObject &member) { member.SetTransform(position, orientation); });
    WorldObject::SetTransform(position, orientation);
}

void CompoundObject::MoveTo(const Vector3 &position, const Matrix3 &orientation)
{
    PlaceMembers([&](WorldObject &member) { member.MoveTo(position, orientation); });
    WorldObject::SetTransformEx(position, orientation, true);
}

void CompoundObject::SetTransformEx(const Vector3 &position, const Matrix3 &orientation, bool updateOuter)
{
    PlaceMembers([&](WorldObject &member) { member.SetTransformEx(position, orientation, false); });
    WorldObject::SetTransformEx(position, orientation, updateOuter);
}

void CompoundObject::OnMemberMoved(const WorldObject &member)
{
    for (WorldObject *other : mMembers)
    {
        if (other && other->GetType() == WorldObjectType::Alias)
        {
            static_cast<AliasObject *>(other)->FollowMember(member);
        }
    }
    RefreshOwnBounds();
    RecomputeOuterBounds();
}

void CompoundObject::RefreshBounds()
{
    RefreshOwnBounds();
}

void CompoundObject::RefreshOwnBounds()
{
    const Bounds before = mBounds;
    const bool hadBounds = mHasBounds;
    mBounds = {};
    mHasBounds = false;
    Bounds box;
    for (WorldObject *member : mMembers)
    {
        if (member && IsThere() && member->GetBounds(box))
        {
            mBounds.IncludeBounds(box);
            mHasBounds = true;
        }
    }
    if (hadBounds != mHasBounds || __builtin_memcmp(&before, &mBounds, sizeof(before)) != 0)
    {
        NoteStillObjectsMoved();
    }
}

bool CompoundObject::GetBounds(Bounds &outBounds)
{
    if (!mHasBounds || !IsThere())
    {
        return false;
    }
    outBounds = mBounds;
    return true;
}

// Calls that it passes on

void CompoundObject::SetShown(bool isShown)
{
    SetFlag(Shown, isShown);
    for (WorldObject *member : mMembers)
    {
        WorldObject *primary = member && !mWords.IsOff() ? member->GetPrimary() : nullptr;
        if (primary)
        {
            primary->SetShown(isShown);
        }
    }
}

void CompoundObject::UpdatePose(u32 drawFlags, const ObjectFilter &filter)
{
    if (!IsThere() || !IsInView())
    {
        return;
    }
    for (WorldObject *member : mMembers)
    {
        if (member && filter.Passes(*member))
        {
            member->UpdatePose(drawFlags, filter);
        }
    }
}

void CompoundObject::VisitModel(void (*visit)(ModelInstance &model, void *argument), void *argument)
{
    for (WorldObject *member : mMembers)
    {
        if (member && IsThere())
        {
            member->VisitModel(visit, argument);
        }
    }
}

bool CompoundObject::TestRay(const RayQuery &query, RayHit &hit)
{
    return mRecord.TestRay(query, hit);
}

bool CompoundObject::UpdateModulation(ColourModulation &modulation)
{
    bool isModulated = false;
    for (WorldObject *member : mMembers)
    {
        WorldObject *primary = member ? member->GetPrimary() : nullptr;
        if (primary && primary->GetType() == WorldObjectType::ColourCurve)
        {
            isModulated = primary->UpdateModulation(modulation) || isModulated;
        }
    }
    return isModulated;
}

WorldObject *CompoundObject::FindByPath(u32 path)
{
    if (path == 0 || path == kNoPath)
    {
        return path == 0 ? this : nullptr;
    }
    const u32 index = (path >> 24) - 1;
    return index < mMembers.GetCount() && mMembers[index] ? mMembers[index]->FindByPath(path << 8) : nullptr;
}

WorldObject *CompoundObject::FindByTemplateId(u32 id)
{
    WorldObject *found = WorldObject::FindByTemplateId(id);
    for (u32 i = 0; !found && i < mMembers.GetCount(); ++i)
    {
        found = mMembers[i] ? mMembers[i]->FindByTemplateId(id) : nullptr;
    }
    return found;
}

WorldObject *CompoundObject::FindByBodyId(i32 id)
{
    WorldObject *found = nullptr;
    for (u32 i = 0; id != kNoBody && !found && i < mMembers.GetCount(); ++i)
    {
        found = mMembers[i] ? mMembers[i]->FindByBodyId(id) : nullptr;
    }
    return found;
}

void CompoundObject::Accept(ObjectVisitor &visitor, const ObjectFilter &filter)
{
    visitor.Visit(*this);
    for (u32 i = 0; !visitor.mIsDone && i < mMembers.GetCount(); ++i)
    {
        if (mMembers[i] && filter.Passes(*mMembers[i]))
        {
            mMembers[i]->Accept(visitor, filter);
        }
    }
}

void CompoundObject::OnHidden()
{
    for (WorldObject *member : mMembers)
    {
        if (member)
        {
            member->SetHidden(true);
        }
    }
}

void CompoundObject::OnShownAgain()
{
    WorldObject::OnShownAgain();
    for (WorldObject *member : mMembers)
    {
        if (member)
        {
            member->SetHidden(false);
        }
    }
}

bool TakeStateWords(StateWords &words, const StateWords &newWords, u32 changedIds)
{
    const StateWords before = words;
    words.mCount = newWords.mCount;
    for (u32 i = 0; i < newWords.mCount; ++i)
    {
        const u32 own = 1u << i | (changedIds >> 31 ? 1u << (i + 16) : 0);
        words.mWords[i] = changedIds & own ? words.mWords[i] : newWords.mWords[i];
    }
    return !(before == words);
}
}
