#include "game/triggers/interaction_trigger.h"

#include "core/streams/record_fields.h"
#include "core/time/frame_timer.h"
#include "entity/core/class_instance_table.h"
#include "entity/core/entity_class.h"
#include "entity/messages/message_router.h"
#include "entity/values/typed_value.h"
#include "game/characters/actor.h"
#include "game/characters/characters.h"
#include "game/characters/guest_requests.h"

namespace Kovra
{
namespace
{
constexpr u32 kInteractionVersion = 3;
constexpr u32 kSearchVersion = 1;

enum PropertyKey : NameHash
{
    IsFreeProperty = 0x510576BB,
    SearcherProperty = 0xCFB0B802,
};
}

void InteractionSettings::TransferFields(RecordFields &fields, bool hasText) const
{
    fields(mNeedsFacing, mFacingAngle, mFacing);
    fields.If(hasText, mTextCategory, mText);
}

void SearchSettings::TransferFields(RecordFields &fields, bool hasFlags) const
{
    fields(mSeconds);
    fields.If(hasFlags, mGivesPart, mTakesPart);
}

static constinit ClassInstanceTable<InteractionTrigger> sTriggers{32};

InteractionTrigger::InteractionTrigger(u16 classId, EntityId id) : VolumeTriggerBase(classId, id)
{
    mTriggerFlags |= HasClient;
    sTriggers.AddClassInstance(*this);
}

InteractionTrigger::~InteractionTrigger()
{
    sTriggers.RemoveClassInstance(*this);
}

/// Guests may only use it for their own player's character, who must be there.
bool InteractionTrigger::MayBeUsed(const EntityMessage &message, EntityId character) const
{
    constexpr f32 kLag = 2; // metres that he can have moved meanwhile
    const Actor *actor = FindActor(character);
    return IsSentByHost(message) || (actor && MayActForPlayer(message, actor->mPlayer) && actor->GetHealth() > 0 &&
                                     ((mTriggerFlags & Inverted) || mVolume.GetDistance(actor->GetPosition()) < kLag));
}

bool InteractionTrigger::HandleMessage(const EntityMessage &message)
{
    if (message.mId == MessageId::Untrigger && !MayActForPlayer(message, FindPlayerBehind(mInteractor)))
    {
        return true;
    }
    if (message.mId != MessageId::Trigger)
    {
        return VolumeTriggerBase::HandleMessage(message);
    }
    const auto *who = message.GetPayload<WordPayload>();
    if (IsEntityLive(*this) && !IsTriggered() && (who ? MayBeUsed(message, who->mValue) : IsSentByHost(message)))
    {
        mInteractor = who ? who->mValue : mInteractor;
        OnTrigger();
    }
    else if (who && !IsSentByHost(message) && MayActForPlayer(message, FindPlayerBehind(who->mValue)))
    {
        Decline(message);
    }
    return true;
}

/// Corrects a machine that believes its player has the trigger: tells it who has it, or that nobody has.
void InteractionTrigger::Decline(const EntityMessage &message)
{
    EntityMessage *answer = IsTriggered()
                                ? CreateEntityMessage(MessageId::Trigger, WordPayload{mInteractor}, GetClassId())
                                : CreateEntityMessage(MessageId::Untrigger, 0, GetClassId());
    if (answer)
    {
        answer->mAddress = ToClientObjects;
        answer->mSecondId = GetId();
        answer->mReliable = true;
        SendMessageToPlayerMachine(answer, message.mSenderPlayer);
    }
}

void InteractionTrigger::OnTrigger()
{
    if (IsTriggered())
    {
        return;
    }
    mTriggerFlags |= Triggered;
    VolumeTriggerBase::OnTrigger();
    SendToClientObjects(*this, CreateEntityMessage(MessageId::Trigger, WordPayload{mInteractor}, GetClassId()));
}

void InteractionTrigger::OnUntrigger()
{
    if (!IsTriggered())
    {
        return;
    }
    VolumeTriggerBase::OnUntrigger();
    mInteractor = kNoEntity;
    SendToClientObjects(*this, MessageId::Untrigger);
}

void InteractionTrigger::WriteClientState(Stream &stream) const
{
    VolumeTriggerBase::WriteClientState(stream);
    WriteRecord(stream, mSettings);
}

void InteractionTrigger::TransferFields(RecordFields &fields) const
{
    constexpr u32 kLargestOldPrompt = 76;
    const u32 version = fields.Value(kInteractionVersion);
    VolumeTriggerBase::TransferFields(fields);
    fields.Set(mTriggerFlags, mTriggerFlags | HasClient);
    mSettings.TransferFields(fields, version >= 1);
    if (version == 1 && fields.Value(0u) > kLargestOldPrompt)
    {
        fields.Set(mSettings.mTextCategory, 0);
        fields.Set(mSettings.mText, 0);
    }
    fields.If(version >= 3, mInteractor);
}

/// Tells a new client half who uses it, as it comes free when that user leaves: after a checkpoint, or on a machine
/// that has joined.
void InteractionTrigger::ReplicateState(EntityId player, bool reliable)
{
    VolumeTriggerBase::ReplicateState(player, reliable);
    if (IsTriggered() && mInteractor != kNoEntity)
    {
        SendToClientObjects(*this, CreateEntityMessage(MessageId::Trigger, WordPayload{mInteractor}, GetClassId()));
    }
}

// Searching

static void CountPart(EntityId character, const SearchSettings &search)
{
    if (Actor *actor = FindActor(character))
    {
        u8 &parts = actor->mFlags.mParts;
        parts += search.mGivesPart;
        parts -= search.mTakesPart && parts > 0;
    }
}

void SearchTrigger::BeginSearch(EntityId searcher)
{
    if (mIsSearched || !FindActor(searcher))
    {
        return;
    }
    mIsSearched = true;
    mSearcher = searcher;
    mSearchStart = gFrameTimer.mScaledTime;
    SendToClientObjects(*this, CreateEntityMessage(MessageId::SearchBegins, WordPayload{searcher}, GetClassId()));
    FireEvent(EventSearchBegun);
}

void SearchTrigger::EndSearch()
{
    if (!mIsSearched)
    {
        return;
    }
    mIsSearched = false;
    SendToClientObjects(*this, MessageId::SearchEnds);
    FireEvent(EventSearchEnded); // links may still ask who searched
    mSearcher = kNoEntity;
}

/// Ends the search of a dead character, whose machine no longer searches for him.
void SearchTrigger::Update()
{
    const Actor *searcher = mIsSearched ? FindActor(mSearcher) : nullptr;
    if (mIsSearched && (!searcher || searcher->GetHealth() <= 0))
    {
        EndSearch();
    }
    InteractionTrigger::Update();
}

bool SearchTrigger::IsSearchOver() const
{
    constexpr f32 kLag = 0.5f; // seconds
    return mIsSearched && gFrameTimer.mScaledTime - mSearchStart >= mSearch.mSeconds - kLag;
}

bool SearchTrigger::HandleMessage(const EntityMessage &message)
{
    const auto *searcher = message.GetPayload<WordPayload>();
    switch (message.mId)
    {
    case MessageId::SearchBegins:
        if (IsEntityLive(*this) && searcher && MayBeUsed(message, searcher->mValue))
        {
            BeginSearch(searcher->mValue);
        }
        return true;
    case MessageId::SearchEnds:
        if (IsEntityLive(*this) && MayActForPlayer(message, FindPlayerBehind(mSearcher)))
        {
            EndSearch();
        }
        return true;
    case MessageId::Trigger: // by the searcher, when he is done
        if (IsSentByHost(message) || (searcher && searcher->mValue == mSearcher && IsSearchOver()))
        {
            return InteractionTrigger::HandleMessage(message);
        }
        if (searcher && MayActForPlayer(message, FindPlayerBehind(searcher->mValue)))
        {
            // The searcher's connection has stalled, and the start arrived late. He must search again.
            if (searcher->mValue == mSearcher)
            {
                EndSearch();
            }
            Decline(message);
        }
        return true;
    default:
        return InteractionTrigger::HandleMessage(message);
    }
}

void SearchTrigger::OnTrigger()
{
    if (IsTriggered() || !mIsSearched)
    {
        return;
    }
    CountPart(mSearcher, mSearch);
    InteractionTrigger::OnTrigger(); // links may ask who searched
    mIsSearched = false;
    mSearcher = kNoEntity;
}

void SearchTrigger::OnUntrigger()
{
    if (IsTriggered())
    {
        mIsSearched = false;
        mSearcher = kNoEntity;
        InteractionTrigger::OnUntrigger();
    }
}

bool SearchTrigger::GetProperty(NameHash key, TypedValue &outValue, const TypedValue *query)
{
    switch (key)
    {
    case IsFreeProperty:
        outValue.AssignBoolValue(!mIsSearched);
        return true;
    case SearcherProperty:
        outValue.AssignEntityRefValue({mSearcher, kActorClass});
        return true;
    default:
        return InteractionTrigger::GetProperty(key, outValue, query);
    }
}

void SearchTrigger::WriteClientState(Stream &stream) const
{
    InteractionTrigger::WriteClientState(stream);
    WriteRecord(stream, mSearch);
}

void SearchTrigger::TransferFields(RecordFields &fields) const
{
    const u32 version = fields.Value(kSearchVersion);
    InteractionTrigger::TransferFields(fields);
    mSearch.TransferFields(fields, version >= 1);
}

void InteractionTrigger::LetGo(EntityId character)
{
    if (mInteractor == character)
    {
        OnUntrigger();
    }
}

void SearchTrigger::LetGo(EntityId character)
{
    if (mSearcher == character)
    {
        EndSearch();
    }
    InteractionTrigger::LetGo(character);
}

void FreeTriggersOf(EntityId character)
{
    for (InteractionTrigger *trigger : sTriggers)
    {
        trigger->LetGo(character);
    }
}

static bool PassToInteractor(const EntityMessage &message)
{
    const InteractionTrigger *trigger =
        message.mAddress == ToInteractingEntity ? sTriggers.FindClassInstance(message.mSecondId) : nullptr;
    BaseEntity *served = trigger ? FindEntity(trigger->mInteractor) : nullptr;
    return served && served->HandleMessage(message);
}

void StartInteractionTriggers()
{
    gMessageHooks.mWorldMessage = PassToInteractor;
}

extern const EntityClass DRAVIK2_ENTITYCLASS_INTERACTION_TRIGGER = {
    .mId = InteractionTrigger::kClass,
    .mName = "DRAVIK2_ENTITYCLASS_INTERACTION_TRIGGER",
    .mCreate = CreateEntity<InteractionTrigger>,
    .mOnCreate = CreateClientFromMessage<InteractionTriggerClient>};
extern const EntityClass DRAVIK2_ENTITYCLASS_SEARCH_TRIGGER = {.mId = SearchTrigger::kClass,
                                                               .mName = "DRAVIK2_ENTITYCLASS_SEARCH_TRIGGER",
                                                               .mCreate = CreateEntity<SearchTrigger>,
                                                               .mOnCreate =
                                                                   CreateClientFromMessage<SearchTriggerClient>};
}
