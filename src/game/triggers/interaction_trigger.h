#pragma once

// Things that the player uses: a lever, a door, a body to search. He stands in the trigger's volume, looks the right
// way and presses a key; a search takes a while, in which he holds it.
//
//     UseTriggers(character, isInteractPressed, isSearchPressed); // each frame of the player
//     GetTriggerOffer()                                           // for the HUD: prompt and progress
//
// The entity half hears of it and fires its links. Main thread.

#include "entity/classes/triggers/trigger_client.h"
#include "entity/core/volume_trigger_base.h"

namespace Kovra
{
class ActorClient;
template <class T>
class ClassInstanceTable;

/// What a level says of one, for both halves.
struct InteractionSettings
{
    bool mNeedsFacing = false;
    f32 mFacingAngle = 0; // degrees, to both sides of mFacing
    Vector3 mFacing;
    NameHash mTextCategory = 0; // of the prompt
    NameHash mText = 0;

    void Read(Stream &stream);
    void Write(Stream &stream) const;
};

struct SearchSettings
{
    f32 mSeconds = 0;
    bool mGivesPart = false; // who has searched carries something
    bool mTakesPart = false; // only for who carries it

    void Read(Stream &stream, bool hasFlags);
    void Write(Stream &stream) const;
};

class InteractionTrigger : public VolumeTriggerBase
{
public:
    static constexpr u16 kClass = 0x801A;

    explicit InteractionTrigger(EntityId id) : InteractionTrigger(kClass, id) {}
    ~InteractionTrigger() override;

    bool HandleMessage(const EntityMessage &message) override;
    void Read(Stream &stream) override;
    void Write(Stream &stream) const override;
    void ReplicateState(EntityId player, bool reliable) override;

    virtual void LetGo(EntityId character);

    InteractionSettings mSettings;
    EntityId mInteractor = kNoEntity; // who has used it

protected:
    InteractionTrigger(u16 classId, EntityId id);

    EntityId SelectOccupant() override { return kNoEntity; }
    bool SkipUpdate() override { return true; } // the players' machines watch
    void OnTrigger() override;
    void OnUntrigger() override;
    void WriteClientState(Stream &stream) const override;
    bool MayBeUsed(const EntityMessage &message, EntityId character) const;
    void Decline(const EntityMessage &message);
};

class SearchTrigger : public InteractionTrigger
{
public:
    static constexpr u16 kClass = 0x8020;

    enum Event : u16
    {
        EventSearchBegun = 10009,
        EventSearchEnded = 10010,
    };

    explicit SearchTrigger(EntityId id) : InteractionTrigger(kClass, id) {}

    void BeginSearch(EntityId searcher);
    void EndSearch();
    EntityId GetSearcher() const { return mSearcher; }

    void Update() override;
    bool HandleMessage(const EntityMessage &message) override;
    bool GetProperty(NameHash key, TypedValue &outValue, const TypedValue *query) override;
    void Read(Stream &stream) override;
    void Write(Stream &stream) const override;
    void LetGo(EntityId character) override;

    SearchSettings mSearch;

protected:
    void OnTrigger() override;
    void OnUntrigger() override;
    void WriteClientState(Stream &stream) const override;

private:
    bool IsSearchOver() const;

    EntityId mSearcher = kNoEntity;
    f32 mSearchStart = 0; // game time
    bool mIsSearched = false;
};

/// Host: this character has gone, and uses or searches nothing any more.
void FreeTriggersOf(EntityId character);

class InteractionTriggerClient : public VolumeTriggerClient
{
public:
    explicit InteractionTriggerClient(EntityId id) : InteractionTriggerClient(InteractionTrigger::kClass, id) {}
    ~InteractionTriggerClient() override;

    const InteractionSettings &GetSettings() const { return mSettings; }
    bool IsInUse() const { return (mTriggerFlags & VolumeTriggerBase::Triggered) != 0; }
    /// The character stands where it must, looks where it must, and nobody uses the trigger.
    bool IsOfferedTo(const ActorClient &character) const;
    /// This machine's player uses it, once he is on his feet.
    void RequestUse() { mIsRequested = true; }

    bool HandleMessage(const EntityMessage &message) override;

protected:
    InteractionTriggerClient(u16 classId, EntityId id);

    void ReadCreationData(Stream &stream) override;
    void OnTriggered() override;
    void OnUntriggered() override;
    bool ShouldTrigger() override;
    bool ShouldUntrigger() override;

private:
    InteractionSettings mSettings;
    f32 mFacingCosine = -1;
    EntityId mInteractor = kNoEntity;
    bool mIsRequested = false;
};

class SearchTriggerClient : public InteractionTriggerClient
{
public:
    explicit SearchTriggerClient(EntityId id) : InteractionTriggerClient(SearchTrigger::kClass, id) {}

    EntityId GetSearcher() const { return mSearcher; }
    /// From 0 to 1.
    f32 GetProgress() const;

    // tellHost: it is this machine's player.
    void BeginSearch(EntityId searcher, bool tellHost);
    void EndSearch(bool tellHost);
    /// Each frame in which this machine's player may search here. True: he does, or he is offered it.
    bool UpdateSearch(ActorClient &character, bool isHeld);

    bool HandleMessage(const EntityMessage &message) override;

protected:
    void ReadCreationData(Stream &stream) override;
    void OnTriggered() override;
    void OnUntriggered() override;

private:
    SearchSettings mSearch;
    EntityId mSearcher = kNoEntity;
    f32 mTime = 0; // seconds that it has taken
};

/// What this machine's player can use where he stands.
struct TriggerOffer
{
    EntityId mTrigger = kNoEntity;
    const char16_t *mPrompt = nullptr; // null: nothing to say
    const char16_t *mDeed = nullptr;   // what he is doing while he searches; null: searching
    bool mIsSearching = false;
    bool mLacksPart = false;    // he would need to carry something
    bool mHasHandsFull = false; // he carries something, and can't search
    f32 mProgress = 0;          // of the search, to 1
};
/// Each frame, for the player's character: offers the first trigger in reach, and uses it while the key is down.
const TriggerOffer &UseTriggers(ActorClient &character, bool interacts, bool searches);
/// In a frame in which he can't use anything. A search stands still until he lets go of the key.
void ForgetTriggerOffer(const ActorClient &character, bool searches);
/// That of the last frame.
const TriggerOffer &GetTriggerOffer();

/// Start-up: messages to whom a trigger serves find him.
void StartInteractionTriggers();

const ClassInstanceTable<InteractionTriggerClient> &GetInteractionTriggerClients();
}
