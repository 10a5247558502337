#pragma once

// Triggers that the player uses: a lever, a door, a body to search. He stands in the trigger's volume, faces the right
// way and presses a key. To search, he holds the key for a while.
//
//     UseTriggers(character, isInteractPressed, isSearchPressed); // each frame of the player
//     GetTriggerOffer()                                           // for the HUD: prompt and progress
//
// The entity half is informed and fires its links. Main thread.

#include "entity/classes/triggers/trigger_client.h"
#include "entity/core/volume_trigger_base.h"

namespace Kovra
{
class ActorClient;
template <class T>
class ClassInstanceTable;

/// Settings from the level, for both halves.
struct InteractionSettings
{
    bool mNeedsFacing = false;
    f32 mFacingAngle = 0; // degrees to either side of mFacing
    Vector3 mFacing;
    NameHash mTextCategory = 0; // of the prompt text
    NameHash mText = 0;

    void TransferFields(RecordFields &fields, bool hasText = true) const;
};

struct SearchSettings
{
    f32 mSeconds = 0;
    bool mGivesPart = false; // the searcher then carries a part
    bool mTakesPart = false; // requires a part, and uses it up

    void TransferFields(RecordFields &fields, bool hasFlags = true) const;
};

class InteractionTrigger : public VolumeTriggerBase
{
public:
    static constexpr u16 kClass = 0x801A;

    explicit InteractionTrigger(EntityId id) : InteractionTrigger(kClass, id) {}
    ~InteractionTrigger() override;

    bool HandleMessage(const EntityMessage &message) override;
    void TransferFields(RecordFields &fields) const override;
    void ReplicateState(EntityId player, bool reliable) override;

    virtual void LetGo(EntityId character);

    InteractionSettings mSettings;
    EntityId mInteractor = kNoEntity; // the character that uses it

protected:
    InteractionTrigger(u16 classId, EntityId id);

    EntityId SelectOccupant() override { return kNoEntity; }
    bool SkipUpdate() override { return true; } // the players' machines check it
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
    void TransferFields(RecordFields &fields) const override;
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

/// Host: ends this character's use and search of all triggers. Call it when the character is removed.
void FreeTriggersOf(EntityId character);

class InteractionTriggerClient : public VolumeTriggerClient
{
public:
    explicit InteractionTriggerClient(EntityId id) : InteractionTriggerClient(InteractionTrigger::kClass, id) {}
    ~InteractionTriggerClient() override;

    const InteractionSettings &GetSettings() const { return mSettings; }
    bool IsInUse() const { return (mTriggerFlags & VolumeTriggerBase::Triggered) != 0; }
    /// Returns true if the character stands in the volume and faces the right way, and nobody uses the trigger.
    bool IsOfferedTo(const ActorClient &character) const;
    /// Makes this machine's player use it, as soon as he is on his feet.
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
    /// Returns the progress of the search, 0 to 1.
    f32 GetProgress() const;

    // tellHost: true if the searcher is this machine's player.
    void BeginSearch(EntityId searcher, bool tellHost);
    void EndSearch(bool tellHost);
    /// Call it each frame for this machine's player. Returns true if he searches here or could do so.
    bool UpdateSearch(ActorClient &character, bool isHeld);

    bool HandleMessage(const EntityMessage &message) override;

protected:
    void ReadCreationData(Stream &stream) override;
    void OnTriggered() override;
    void OnUntriggered() override;

private:
    SearchSettings mSearch;
    EntityId mSearcher = kNoEntity;
    f32 mTime = 0; // seconds spent searching
};

/// The trigger that this machine's player can use at his position.
struct TriggerOffer
{
    EntityId mTrigger = kNoEntity;
    const char16_t *mPrompt = nullptr; // null: no prompt
    const char16_t *mDeed = nullptr;   // text shown while he searches; null: "searching"
    bool mIsSearched = false;          // with the key for searching
    bool mIsSearching = false;
    bool mLacksPart = false;    // he needs to carry a part
    bool mHasHandsFull = false; // he already carries a part, and can't search
    f32 mProgress = 0;          // of the search, 0 to 1
};
/// Call it each frame for the player's character. Offers the first trigger in reach, and uses it while the key is held.
const TriggerOffer &UseTriggers(ActorClient &character, bool interacts, bool searches);
/// Call it in frames in which the player can't use triggers. A running search pauses until he releases the key.
void ForgetTriggerOffer(const ActorClient &character, bool searches);
/// Returns the offer of the last frame.
const TriggerOffer &GetTriggerOffer();

/// Call it at start-up. Passes messages for a trigger's user on to that character.
void StartInteractionTriggers();

const ClassInstanceTable<InteractionTriggerClient> &GetInteractionTriggerClients();
}
