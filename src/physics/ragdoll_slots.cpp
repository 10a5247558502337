#include "physics/ragdoll_slots.h"

#include "core/time/frame_timer.h"
#include "entity/core/client_object.h"
#include "entity/core/entity_lists.h"
#include "entity/messages/message_router.h"
#include "render/core/view.h"
#include "render/world/visibility.h"

#include <algorithm>

namespace Kovra
{
static RagdollSlot sSlots[kMostRagdollSlots]; // the used ones come first, the oldest first
static u32 sSlotCount = 0;
static RagdollHandle sLastHandle = kNoRagdollSlot;
static DynamicArray<RagdolledCharacter *> sCharacters;
static f32 sLastBudgetTime = 0;

RagdollSlot *FindRagdollSlot(RagdollHandle handle)
{
    const auto isMeant = [handle](const RagdollSlot &slot) { return slot.mHandle == handle; };
    RagdollSlot *found = std::find_if(sSlots, sSlots + sSlotCount, isMeant);
    return found != sSlots + sSlotCount ? found : nullptr;
}

Ragdoll *GetRagdollOfSlot(const RagdollSlot &slot)
{
    return FindRagdoll(slot.mRagdoll);
}

u32 GetRagdollSlotCount()
{
    return sSlotCount;
}

static void DeleteSlot(RagdollSlot &place)
{
    const RagdollSlot slot = place;
    std::move(&place + 1, sSlots + sSlotCount, &place);
    --sSlotCount;
    ReleaseRagdoll(slot.mRagdoll);
    // Last, for they may have slots of their own to do with.
    const bool goes = slot.mFlags & RagdollSlotDestroysEntity && FindEntity(slot.mEntity);
    if (EntityMessage *message = goes ? CreateEntityMessage(MessageId::Destroy) : nullptr)
    {
        message->mAddress = slot.mEntity;
        PostEntityMessage(message);
    }
    if (ClientObject *client = slot.mFlags & RagdollSlotDestroysClient ? FindClientObject(slot.mEntity) : nullptr)
    {
        client->MarkForDestroy();
    }
}

bool ReleaseRagdollSlot(RagdollHandle handle, bool keepsFlags)
{
    RagdollSlot *slot = FindRagdollSlot(handle);
    if (!slot)
    {
        return false;
    }
    slot->mFlags &= keepsFlags ? ~0u : ~(RagdollSlotDestroysEntity | RagdollSlotDestroysClient);
    DeleteSlot(*slot);
    return true;
}

void ReleaseAllRagdollSlots()
{
    while (sSlotCount > 0)
    {
        ReleaseRagdollSlot(sSlots[sSlotCount - 1].mHandle, false);
    }
}

// Whom to give up.

bool IsRagdollVisible(RagdollSlot &slot)
{
    const Ragdoll *ragdoll = GetRagdollOfSlot(slot);
    return ragdoll && TestVisibilityThrottled(slot.mNextVisibilityTest, GetRagdollBounds(*ragdoll));
}

bool IsRagdollSeenInAnyView(RagdollSlot &slot)
{
    const u32 current = GetCurrentViewIndex();
    bool isSeen = false;
    for (u32 view = 0; view < GetViewCount() && !isSeen; ++view)
    {
        if (IsViewActive(view))
        {
            SelectView(view);
            isSeen = IsRagdollVisible(slot);
        }
    }
    SelectView(current);
    return isSeen;
}

/// A slot without a ragdoll counts as very old.
static f32 GetAge(const RagdollSlot &slot)
{
    const Ragdoll *ragdoll = GetRagdollOfSlot(slot);
    return ragdoll ? GetRagdollAge(*ragdoll) : 1e30f;
}

bool IsLessImportant(const RagdollSlot &a, const RagdollSlot *b, bool prefersFading)
{
    if (!b)
    {
        return true;
    }
    for (const u32 flag : {RagdollSlotProtected, RagdollSlotSeen})
    {
        if ((a.mFlags ^ b->mFlags) & flag)
        {
            return !(a.mFlags & flag);
        }
    }
    if (a.IsFading() != b->IsFading())
    {
        return a.IsFading() == prefersFading;
    }
    return a.mPriority != b->mPriority ? a.mPriority < b->mPriority : GetAge(a) > GetAge(*b);
}

static bool IsRagdollOwnerValid(const RagdollSlot &slot)
{
    return slot.mEntity == kNoEntity || FindClientObject(slot.mEntity);
}

bool RetireRagdoll(bool deletesNow, bool onlyMoving, EntityId sparedEntity)
{
    RagdollSlot *best = nullptr;
    for (u32 i = sSlotCount; i-- > 0;)
    {
        RagdollSlot &slot = sSlots[i];
        const Ragdoll *ragdoll = GetRagdollOfSlot(slot);
        const bool isSpared = slot.mEntity == sparedEntity && sparedEntity != kNoEntity;
        const bool goesAlready = !deletesNow && slot.IsFading();
        if (isSpared || goesAlready || !IsRagdollOwnerValid(slot) ||
            (onlyMoving && !(ragdoll && !IsRagdollAtRest(*ragdoll))))
        {
            continue;
        }
        slot.mFlags = IsRagdollSeenInAnyView(slot) ? slot.mFlags | RagdollSlotSeen : slot.mFlags & ~RagdollSlotSeen;
        best = IsLessImportant(slot, best, deletesNow) ? &slot : best;
    }
    if (!best)
    {
        return false;
    }
    if (deletesNow)
    {
        DeleteSlot(*best);
    }
    else
    {
        best->mFadeTimer = best->mFadeLength;
    }
    return true;
}

/// Returns false if there is no room and none can be made.
static bool MakeRoom(EntityId sparedEntity)
{
    while (CountMovingRagdolls() >= kMostRagdollSlots && RetireRagdoll(true, true, sparedEntity))
    {
    }
    while (sSlotCount >= kMostRagdollSlots)
    {
        if (!RetireRagdoll(true, false, sparedEntity))
        {
            return false;
        }
    }
    const auto isLasting = [](const RagdollSlot &slot) { return !slot.IsFading(); };
    for (u32 lasting = u32(std::count_if(sSlots, sSlots + sSlotCount, isLasting)); lasting >= kMostLastingRagdolls;
         --lasting)
    {
        if (!RetireRagdoll(false, false, sparedEntity))
        {
            return false;
        }
    }
    return true;
}

RagdollHandle CreateRagdollSlot(const RagdollRequest &request)
{
    if (!request.mDefinition || !MakeRoom(request.mSparedEntity))
    {
        return kNoRagdollSlot;
    }
    const i32 index = CreateRagdoll(*request.mDefinition, request.mBones);
    Ragdoll *ragdoll = FindRagdoll(index);
    if (!ragdoll)
    {
        return kNoRagdollSlot;
    }
    if (request.mTimeBefore > 0)
    {
        SetRagdollMotion(*ragdoll, *request.mDefinition, request.mBonesBefore, request.mBones, request.mTimeBefore);
    }
    ApplyRagdollImpulse(*ragdoll, request.mVelocity);
    if (!(request.mImpulse == Vector3()))
    {
        HitRagdoll(*ragdoll, request.mImpulsePoint, request.mImpulse);
    }
    SetRagdollEntity(*ragdoll, request.mEntity);
    RagdollSlot &slot =
        sSlots[sSlotCount++] = {.mHandle = ++sLastHandle, .mRagdoll = index, .mEntity = request.mEntity};
    slot.mPriority = request.mPriority;
    slot.mFlags |= request.mIsProtected ? RagdollSlotProtected : 0u;
    return slot.mHandle;
}

// In each frame.

/// Returns true if a running timer ends in this frame.
static bool RunDown(f32 &timer)
{
    if (timer < 0)
    {
        return false;
    }
    timer -= gFrameTimer.mScaledFrameTime;
    const bool isOver = timer <= 0;
    timer = isOver ? -1 : timer;
    return isOver;
}

f32 UpdateRagdollSlot(RagdollSlot &slot)
{
    const Ragdoll *ragdoll = GetRagdollOfSlot(slot);
    if (PlacedClientObject *object = ragdoll ? FindPlacedObject(slot.mEntity) : nullptr)
    {
        object->SetTransform(GetRagdollRootPosition(*ragdoll), GetRagdollRootRotation(*ragdoll));
    }
    if (slot.mFlags & RagdollSlotFades && slot.mRestDelay >= 0)
    {
        if (ragdoll && !IsRagdollAtRest(*ragdoll))
        {
            slot.mRestTimer = slot.mRestDelay;
        }
        else if (RunDown(slot.mRestTimer) && !slot.IsFading())
        {
            slot.mFadeTimer = slot.mFadeLength;
        }
    }
    if (RunDown(slot.mFadeTimer))
    {
        DeleteSlot(slot);
        return 0;
    }
    return slot.IsFading() ? slot.mFadeTimer / slot.mFadeLength : 1;
}

void AddRagdolledCharacter(RagdolledCharacter &character)
{
    character.mRagdolledTime = gFrameTimer.mScaledTime;
    if (std::find(sCharacters.begin(), sCharacters.end(), &character) == sCharacters.end())
    {
        sCharacters.GrowAndAppend(&character);
    }
}

void RemoveRagdolledCharacter(RagdolledCharacter &character)
{
    const u32 place = u32(std::find(sCharacters.begin(), sCharacters.end(), &character) - sCharacters.begin());
    if (place < sCharacters.GetCount())
    {
        sCharacters.RemoveArrayElements(place);
    }
}

static bool IsIdleRagdollCharacter(const RagdolledCharacter &character, bool isCrowded, bool force)
{
    const f32 shortestLying = isCrowded ? 10 : 30, shortestRest = isCrowded ? 1 : 10; // seconds
    const f32 now = gFrameTimer.mScaledTime;
    return character.MayGiveRagdollUp() && now - character.mRagdolledTime >= shortestLying &&
           (force || (now - character.mDisturbedTime >= shortestRest && !character.IsSeen()));
}

void ReleaseIdleRagdolls(bool force)
{
    for (u32 i = 0; i < sCharacters.GetCount();)
    {
        RagdolledCharacter *character = sCharacters[i];
        if (!IsIdleRagdollCharacter(*character, sCharacters.GetCount() >= kMostLastingRagdolls, force))
        {
            ++i;
            continue;
        }
        sCharacters.RemoveArrayElements(i); // first: he may be gone afterwards
        character->ReleaseCharacterRagdoll();
    }
}

void RagdollTask()
{
    constexpr f32 kInterval = 1; // game seconds
    const f32 now = gFrameTimer.mScaledTime;
    if (now - sLastBudgetTime >= kInterval || now < sLastBudgetTime)
    {
        sLastBudgetTime = now;
        ReleaseIdleRagdolls(false);
    }
}
}
