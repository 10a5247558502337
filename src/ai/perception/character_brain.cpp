#include "ai/perception/character_brain.h"

#include "ai/characters/character_controller.h"
#include "ai/squads/squad.h"
#include "core/streams/record_fields.h"
#include "entity/core/class_instance_table.h"
#include "entity/core/entity_lists.h"
#include "entity/core/machine_table.h"
#include "entity/messages/entity_message.h"
#include "entity/values/typed_value.h"
#include "game/characters/actor.h"
#include "game/characters/characters.h"
#include "game/characters/player_info.h"
#include "game/characters/reference_points.h"
#include "play/game_settings.h"

#include <utility>

namespace Kovra
{
Actor &CharacterPerceptionBrain::GetActor() const
{
    return mController.GetActor();
}

void CharacterPerceptionBrain::RefreshSettings()
{
    const u32 mode = u32(mController.mMemory.mIsEngaged ? Awareness::Fighting : mController.GetAwareness());
    const GameRuleOptions &options = gGameSettings.mOptions;
    const Difficulty difficulty{options.mAiDifficulty, options.mWeaponDifficulty};
    const bool isOtherGame = difficulty != std::exchange(mDifficulty, difficulty);
    const Blueprint *blueprint = FindObjectBlueprint(GetActor());
    if (isOtherGame && mSettingsMode != kNotRead && blueprint)
    {
        mController.mAim.FollowRules(*blueprint); // the player changed the difficulty while the game was paused
    }
    if (mode != mSettingsMode || isOtherGame)
    {
        mSettingsMode = mode;
        mSettings.Read(blueprint, mode);
    }
}

/// Locating the eyes takes the whole pose, which is too slow for every frame.
void CharacterPerceptionBrain::FindEyes()
{
    const Actor &actor = GetActor();
    Vector3 eyes;
    if (GetEntityLocatorTransform(actor.GetId(), BoneName::kEyes, &eyes, nullptr))
    {
        mEyeOffset = ToLocal(actor.GetOrientation(), eyes - actor.GetPosition());
    }
}

void CharacterPerceptionBrain::RefreshView()
{
    const Actor &actor = GetActor();
    mEye = actor.GetPosition() + ToWorld(actor.GetOrientation(), mEyeOffset);
    mView = MatrixFromDirection(actor.mLookDirection);
}

void CharacterPerceptionBrain::Update(f32 step)
{
    RefreshSettings();
    FindEyes();
    RefreshView();
    mSeen.Update(step);
    mHeard.Update(step);
    mTouched.Update(step);
    UpdateScriptedTarget();
    ChooseFocus();
}

void CharacterPerceptionBrain::Track()
{
    RefreshView();
    mSeen.Track();
    mTouched.Track();
}

// Records

PerceptionComponent *CharacterPerceptionBrain::FindComponent(PerceptionOrigin origin)
{
    switch (origin)
    {
    case PerceptionOrigin::Seen:
        return &mSeen;
    case PerceptionOrigin::Heard:
        return &mHeard;
    case PerceptionOrigin::Touched:
        return &mTouched;
    case PerceptionOrigin::None:
        break;
    }
    return nullptr;
}

const PerceptionRecord *CharacterPerceptionBrain::FindRecord(RecordRef ref) const
{
    if (mScripted.mEntity != kNoEntity && ref.mSerial == mScripted.mSerial)
    {
        return &mScripted;
    }
    PerceptionComponent *component = const_cast<CharacterPerceptionBrain *>(this)->FindComponent(ref.mOrigin);
    return component ? component->FindSerial(ref.mSerial) : nullptr;
}

const PerceptionRecord *CharacterPerceptionBrain::GetFocusRecord() const
{
    return FindRecord(mFocus);
}

const PerceptionRecord *CharacterPerceptionBrain::GetHeardCandidate() const
{
    return FindRecord({PerceptionOrigin::Heard, mHeardCandidate});
}

PerceptionRecord *CharacterPerceptionBrain::FindPerceptionRecord(EntityId entity)
{
    return entity == kNoEntity
               ? nullptr
               : ChooseBestRecord(mSeen.FindRecord(entity), mHeard.FindRecord(entity), mTouched.FindRecord(entity));
}

PerceptionRecord *CharacterPerceptionBrain::FindAnyRecord(EntityId entity)
{
    if (entity == kNoEntity)
    {
        return nullptr;
    }
    PerceptionRecord *seen = mSeen.FindRecord(entity);
    PerceptionRecord *heard = seen ? nullptr : mHeard.FindRecord(entity);
    return seen ? seen : heard ? heard : mTouched.FindRecord(entity);
}

void CharacterPerceptionBrain::ForgetAllButFocus()
{
    const PerceptionRecord *focus = GetFocusRecord();
    if (!focus || mController.mMemory.mIsEngaged)
    {
        return;
    }
    const PerceptionOrigin origin = focus->mOrigin;
    const u32 serial = focus->mSerial;
    mSeen.ForgetAllBut(origin == PerceptionOrigin::Seen ? serial : 0);
    mHeard.ForgetAllBut(origin == PerceptionOrigin::Heard ? serial : 0);
    if (origin != PerceptionOrigin::Touched)
    {
        mTouched.ForgetAllBut(0);
    }
}

// Squad

bool CharacterPerceptionBrain::SquadForgets() const
{
    const Squad *squad = GetActorSquad(GetActor());
    return squad && squad->ForgetsPercepts();
}

void CharacterPerceptionBrain::ShareWithSquad(const PerceptionRecord &record) const
{
    if (Squad *squad = GetActorSquad(GetActor()))
    {
        squad->ShareSquadSighting(record, GetActor().GetId());
    }
}

// Target filter of level logic

bool CharacterPerceptionBrain::PrefersEntity(EntityId entity) const
{
    return IsPreferredTarget(mFilter, entity);
}

bool CharacterPerceptionBrain::ExcludesEntity(EntityId entity) const
{
    return IsExcludedTarget(mFilter, entity);
}

EntityId CharacterPerceptionBrain::ResolvePlayerSlot(EntityId entity)
{
    constexpr u32 kSlots = 2;
    const u32 slot = entity - kFirstPlayer;
    for (const PlayerInfo *player : GetPlayerInfos())
    {
        if (slot < kSlots ? GetPlayerNumber(player->GetId()) == slot : player->GetId() == entity)
        {
            return player->GetCharacter();
        }
    }
    return entity;
}

bool CharacterPerceptionBrain::LocateEntity(EntityId entity, PerceptionRecord &outRecord) const
{
    const BaseEntity *object = FindEntity(entity);
    if (!object || !object->GetPosition(outRecord.mSourcePosition))
    {
        return false;
    }
    outRecord.mEntity = entity;
    outRecord.mClass = object->GetClassId();
    outRecord.mAgeC = 1e30f;
    outRecord.mPerceivedPosition = FindActor(entity) ? GetEntityUpperPoint(*object) : outRecord.mSourcePosition;
    outRecord.mDirection = outRecord.mSourcePosition - GetActor().GetPosition();
    outRecord.mDistance = NormaliseVector3(outRecord.mDirection);
    return true;
}

void CharacterPerceptionBrain::UpdateScriptedTarget()
{
    PerceptionRecord record;
    if (!LocateEntity(mController.mMemory.mScriptedTarget.mEntity, record))
    {
        mScripted.mEntity = kNoEntity;
        return;
    }
    record.mSerial = mScripted.mEntity != kNoEntity ? mScripted.mSerial : TakePerceptionSerial();
    record.mOrigin = PerceptionOrigin::Seen;
    record.mKind = SeenKind::kAlive;
    record.mAgeC = 0;
    record.mScore = 1;
    record.mState = PerceptionState::Perceived;
    record.mIsPreferred = true;
    record.mDirection = record.mPerceivedPosition - mEye;
    record.mDistance = NormaliseVector3(record.mDirection);
    mScripted = record;
}

bool CharacterPerceptionBrain::HandleMessage(const EntityMessage &message)
{
    if (message.mId == MessageId::SetTargetFilter)
    {
        if (const auto *filter = message.GetPayload<TargetFilterPayload>())
        {
            mFilter = *filter;
        }
        mSeen.RefreshPreferred();
        mHeard.RefreshPreferred();
        mTouched.RefreshPreferred();
        return true;
    }
    const bool isForEyes = mSeen.HandleMessage(message);
    return mHeard.HandleMessage(message) || isForEyes;
}

// Checkpoints

/// Replaces what it knew about the entity, if anything.
static void MergeLoadedRecord(PerceptionComponent &component, PerceptionRecord *known, const PerceptionRecord &record)
{
    if (known)
    {
        const u32 serial = known->mSerial;
        *known = record;
        known->mSerial = serial;
    }
    else
    {
        component.GetRecords().GrowAndAppend(record);
    }
}

void CharacterPerceptionBrain::MergeLoaded(const PerceptionRecord &record)
{
    PerceptionComponent *component = FindComponent(record.mOrigin);
    if (component == &mSeen)
    {
        MergeLoadedRecord(mSeen, mSeen.FindRecord(record.mEntity), record);
    }
    else if (component == &mHeard)
    {
        PerceptionRecord *known = mHeard.FindRecord(record.mEntity, record.mKind, record.mStimulusSerial);
        MergeLoadedRecord(mHeard, known, record);
    }
    else if (component)
    {
        MergeLoadedRecord(mTouched, mTouched.FindRecord(record.mEntity), record);
    }
}

void CharacterPerceptionBrain::TransferFields(RecordFields &fields) const
{
    const PerceptionRecord *known = GetFocusRecord();
    PerceptionRecord focus = known ? *known : PerceptionRecord();
    const bool isScripted = mScripted.mEntity != kNoEntity;
    fields.Unused(4);
    const bool hasFocus = fields.Value(isScripted || known);
    if (hasFocus && fields.Value(isScripted))
    {
        fields(mScripted);
    }
    else if (hasFocus)
    {
        const bool hasHeard = fields.Value(mController.mMemory.mIsEngaged);
        fields.If(hasHeard, mHeard);
        if (!hasHeard || fields.Value(focus.mOrigin != PerceptionOrigin::Heard))
        {
            fields(focus);
            if (fields.IsReading() && !fields.HasFailed())
            {
                fields.Edit(*this).MergeLoaded(focus);
            }
        }
    }
    fields(mFilter.mMode, mFilter.mRule, mFilter.mTeam, mFilter.mTarget);
    if (fields.IsReading())
    {
        fields.Edit(*this).ChooseFocus();
    }
}
}
