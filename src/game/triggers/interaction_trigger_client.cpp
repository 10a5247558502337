#include "core/maths/scalar.h"
#include "core/streams/memory_stream.h"
#include "core/streams/record_fields.h"
#include "core/time/frame_timer.h"
#include "entity/core/class_instance_table.h"
#include "entity/messages/message_router.h"
#include "entity/messages/remote_messages.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/characters/game_statistics.h"
#include "game/triggers/interaction_trigger.h"
#include "play/game_settings.h"
#include "resources/text/text_tables.h"

#include <cmath>

namespace Kovra
{
static constinit ClassInstanceTable<InteractionTriggerClient> sTriggers{32};
static TriggerOffer sOffer;

const ClassInstanceTable<InteractionTriggerClient> &GetInteractionTriggerClients()
{
    return sTriggers;
}

InteractionTriggerClient::InteractionTriggerClient(u16 classId, EntityId id) : VolumeTriggerClient(classId, id)
{
    sTriggers.AddClassInstance(*this);
}

InteractionTriggerClient::~InteractionTriggerClient()
{
    sTriggers.RemoveClassInstance(*this);
}

void InteractionTriggerClient::ReadCreationData(Stream &stream)
{
    VolumeTriggerClient::ReadCreationData(stream);
    ReadRecord(stream, mSettings);
    mFacingCosine = std::cos(mSettings.mFacingAngle * kDegree);
}

bool InteractionTriggerClient::IsOfferedTo(const ActorClient &character) const
{
    if (!IsActive() || IsInUse() ||
        (!(mTriggerFlags & VolumeTriggerBase::Inverted) && !ContainsPoint(character.GetPosition())))
    {
        return false;
    }
    Vector3 look = character.GetLookDirection();
    look.y = 0;
    return !mSettings.mNeedsFacing || Dot3(Normalised(look), mSettings.mFacing) > mFacingCosine;
}

bool InteractionTriggerClient::HandleMessage(const EntityMessage &message)
{
    if (message.mId == MessageId::Untrigger)
    {
        mTriggerFlags &= ~u32(VolumeTriggerBase::Triggered);
        mInteractor = kNoEntity;
        return true;
    }
    if (message.mId != MessageId::Trigger)
    {
        return VolumeTriggerClient::HandleMessage(message);
    }
    // If two players have used it at once, the host says who has it.
    const auto *who = message.GetPayload<WordPayload>();
    if (IsActive() && !IsMarkedForDestroy())
    {
        mInteractor = who ? who->mValue : mInteractor;
        mIsRequested = false;
        if (!IsInUse())
        {
            OnTriggered();
        }
    }
    return true;
}

bool InteractionTriggerClient::ShouldTrigger()
{
    return mIsRequested && !IsInUse();
}

/// Returns true when its user leaves, which frees it.
bool InteractionTriggerClient::ShouldUntrigger()
{
    const ActorClient *user = IsInUse() ? FindActorClient(mInteractor) : nullptr;
    const bool wantsInside = (mTriggerFlags & VolumeTriggerBase::Inverted) != 0;
    return user && user->IsControlledByPlayer() && ContainsPoint(user->GetPosition()) == wantsInside;
}

void InteractionTriggerClient::OnTriggered()
{
    ActorClient *player = mIsRequested ? FindLocalPlayerActor() : nullptr;
    if (player && player->IsProne())
    {
        player->SetCharacterPosture(Posture::Crouch, false); // he must get up first
        return;
    }
    mTriggerFlags |= VolumeTriggerBase::Triggered;
    if (player)
    {
        mInteractor = player->GetId();
        mIsRequested = false;
        SendReliably(*this, CreateEntityMessage(MessageId::Trigger, WordPayload{mInteractor}, GetClassId()));
    }
}

void InteractionTriggerClient::OnUntriggered()
{
    if (IsInUse())
    {
        mTriggerFlags &= ~u32(VolumeTriggerBase::Triggered);
        mInteractor = kNoEntity;
        SendReliably(*this, CreateEntityMessage(MessageId::Untrigger, 0, GetClassId()));
    }
}

// Searching

void SearchTriggerClient::ReadCreationData(Stream &stream)
{
    InteractionTriggerClient::ReadCreationData(stream);
    ReadRecord(stream, mSearch);
}

f32 SearchTriggerClient::GetProgress() const
{
    return mSearch.mSeconds > 0 ? ClampToUnit(mTime / mSearch.mSeconds) : 1;
}

void SearchTriggerClient::BeginSearch(EntityId searcher, bool tellHost)
{
    if (mSearcher == searcher)
    {
        return;
    }
    mSearcher = searcher;
    mTime = 0;
    if (tellHost)
    {
        SendReliably(*this, CreateEntityMessage(MessageId::SearchBegins, WordPayload{searcher}, GetClassId()));
    }
}

void SearchTriggerClient::EndSearch(bool tellHost)
{
    mSearcher = kNoEntity;
    mTime = 0;
    if (tellHost)
    {
        SendReliably(*this, CreateEntityMessage(MessageId::SearchEnds, 0, GetClassId()));
    }
}

bool SearchTriggerClient::HandleMessage(const EntityMessage &message)
{
    const auto *searcher = message.GetPayload<WordPayload>();
    switch (message.mId)
    {
    case MessageId::SearchBegins:
        if (IsActive() && searcher)
        {
            BeginSearch(searcher->mValue, false);
        }
        return true;
    case MessageId::SearchEnds:
        if (IsActive())
        {
            EndSearch(false);
        }
        return true;
    default:
        return InteractionTriggerClient::HandleMessage(message);
    }
}

void SearchTriggerClient::OnTriggered()
{
    if (IsInUse())
    {
        return;
    }
    InteractionTriggerClient::OnTriggered();
    if (ActorClient *searcher = IsInUse() ? FindActorClient(mSearcher) : nullptr)
    {
        searcher->mFlags.mCarriesPart = mSearch.mGivesPart;
        if (mSearch.mTakesPart && gGameSettings.mMode == GameMode::CoopBombingRun && searcher == FindLocalPlayerActor())
        {
            AddToStatistic(Statistic::PartsPlaced, 1);
        }
    }
    mSearcher = IsInUse() ? kNoEntity : mSearcher;
}

void SearchTriggerClient::OnUntriggered()
{
    InteractionTriggerClient::OnUntriggered();
    mSearcher = kNoEntity;
}

bool SearchTriggerClient::UpdateSearch(ActorClient &character, bool isHeld)
{
    const bool isSearching = mSearcher == character.GetId();
    if ((mSearcher != kNoEntity && !isSearching) || !IsOfferedTo(character))
    {
        if (isSearching)
        {
            EndSearch(true);
        }
        return false;
    }
    const bool carriesPart = character.mFlags.mCarriesPart;
    sOffer.mTrigger = GetId();
    sOffer.mIsSearched = true;
    sOffer.mLacksPart = mSearch.mTakesPart && !carriesPart;
    if (sOffer.mLacksPart || character.IsDowned() || !isHeld)
    {
        if (isSearching)
        {
            EndSearch(true);
        }
        return true;
    }
    if (!mSearch.mTakesPart && carriesPart)
    {
        sOffer.mHasHandsFull = true;
        return true;
    }
    if (character.IsProne())
    {
        character.SetCharacterPosture(Posture::Crouch, false); // he must get up first
        return true;
    }
    BeginSearch(character.GetId(), true);
    mTime += gFrameTimer.mScaledFrameTime;
    sOffer.mIsSearching = true;
    sOffer.mProgress = GetProgress();
    if (sOffer.mProgress >= 1)
    {
        RequestUse();
    }
    return true;
}

// Triggers in reach of the player

static const char16_t *FindPrompt(const InteractionTriggerClient &trigger)
{
    return FindText(trigger.GetSettings().mTextCategory, trigger.GetSettings().mText);
}

/// Interaction triggers come first: a search may go on for long.
const TriggerOffer &UseTriggers(ActorClient &character, bool interacts, bool searches)
{
    sOffer = {};
    for (InteractionTriggerClient *trigger : sTriggers)
    {
        if (trigger->GetClassId() == InteractionTrigger::kClass && !character.IsDowned() &&
            trigger->IsOfferedTo(character))
        {
            sOffer.mTrigger = trigger->GetId();
            sOffer.mPrompt = FindPrompt(*trigger);
            if (interacts)
            {
                trigger->RequestUse();
            }
            return sOffer;
        }
    }
    for (InteractionTriggerClient *trigger : sTriggers)
    {
        if (trigger->GetClassId() == SearchTrigger::kClass &&
            static_cast<SearchTriggerClient *>(trigger)->UpdateSearch(character, searches))
        {
            const bool isSilent = sOffer.mIsSearching || sOffer.mLacksPart || character.IsDowned();
            sOffer.mPrompt = isSilent ? nullptr : FindPrompt(*trigger);
            sOffer.mDeed =
                FindText(trigger->GetSettings().mTextCategory, HashNameContinue(trigger->GetSettings().mText, ".Deed"));
            break;
        }
    }
    return sOffer;
}

void ForgetTriggerOffer(const ActorClient &character, bool searches)
{
    sOffer = {};
    for (InteractionTriggerClient *trigger : sTriggers)
    {
        auto *search =
            trigger->GetClassId() == SearchTrigger::kClass ? static_cast<SearchTriggerClient *>(trigger) : nullptr;
        if (search && !searches && search->GetSearcher() == character.GetId())
        {
            search->EndSearch(true);
        }
    }
}

const TriggerOffer &GetTriggerOffer()
{
    return sOffer;
}
}
