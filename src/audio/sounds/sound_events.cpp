#include "audio/sounds/sound_events.h"

#include "audio/mixer/categories.h"
#include "resources/stores/load_set_store.h"

#include <algorithm>

namespace Kovra
{
namespace
{
/// A store's entry for a name or an alias. It counts as one user of the item.
struct NamedItem
{
    explicit NamedItem(SoundItem &item) : mItem(&item) { AddSoundUser(item); }
    ~NamedItem() { RemoveSoundUser(mItem); }

    SoundItem *const mItem;
};
}

static constexpr u32 kMostChildren = 13001; // that can be shuffled
static constexpr u32 kDeepestEvent = 64;

// Guards the counts of users. Held from finding an item to becoming its user, it keeps the item alive on any thread.
static ReentrantLock sUsersLock;
static LoadSetStore<NamedItem> sSamples;
static LoadSetStore<NamedItem> sEvents;

SoundEvent::~SoundEvent()
{
    for (SoundItem *child : mChildren)
    {
        RemoveSoundUser(child);
    }
}

void AddSoundUser(SoundItem &item)
{
    ScopedLock lock(sUsersLock);
    ++item.mUsers;
}

void RemoveSoundUser(SoundItem *item)
{
    ScopedLock lock(sUsersLock);
    if (item && --item->mUsers == 0)
    {
        item->mIsLeaf ? delete static_cast<SoundSample *>(item) : delete static_cast<SoundEvent *>(item);
    }
}

static SoundItem *FindItem(const LoadSetStore<NamedItem> &store, NameHash name)
{
    const NamedItem *named = store.FindStoreEntry(name);
    return named ? named->mItem : nullptr;
}

/// Thread-safe. Counts the caller as a user of the item.
static SoundItem *FindAndUseItem(const LoadSetStore<NamedItem> &store, NameHash name)
{
    ScopedLock lock(sUsersLock);
    SoundItem *item = FindItem(store, name);
    if (item)
    {
        AddSoundUser(*item);
    }
    return item;
}

SoundEvent *FindSoundEvent(NameHash name)
{
    return static_cast<SoundEvent *>(FindItem(sEvents, name));
}

SoundSample *FindSoundSample(NameHash name)
{
    return static_cast<SoundSample *>(FindItem(sSamples, name));
}

bool ShareSoundEvent(NameHash name)
{
    return sEvents.ShareStoreEntry(name) != nullptr;
}

bool ShareSoundSample(NameHash name)
{
    return sSamples.ShareStoreEntry(name) != nullptr;
}

void AddSoundEventChild(SoundEvent &event, NameHash name, bool isEvent)
{
    SoundItem *child = FindAndUseItem(isEvent ? sEvents : sSamples, name);
    if (child && child->mDepth < kDeepestEvent && event.mChildren.GetCount() < kMostChildren &&
        event.mChildren.GrowAndAppend(child))
    {
        event.mDepth = std::max(event.mDepth, child->mDepth + 1);
        return;
    }
    RemoveSoundUser(child);
}

void StoreSoundItem(SoundItem &item)
{
    (item.mIsLeaf ? sSamples : sEvents).InsertStoreEntry(item.mNameHash, new NamedItem(item));
}

void AliasSoundEvent(NameHash alias, NameHash target)
{
    if (SoundItem *event = FindAndUseItem(sEvents, target))
    {
        sEvents.InsertStoreEntry(alias, new NamedItem(*event));
        RemoveSoundUser(event);
    }
}

void ClearSoundEvents()
{
    sEvents.ClearStore();
    sSamples.ClearStore();
}

void FillSoundPlayParams(const SoundEvent &event, SoundPlayParams &params)
{
    params.mVolume *= event.mVolume.Draw();
    params.mPitch *= event.mPitch.Draw();
    params.mDelay += event.mDelay.Draw();
    params.mOptions &= event.mFlags;
    // Not while the event is read: the main thread may get to the mixer's chunk after the loader has read this one.
    if (!params.mCategory && event.mCategory != 0)
    {
        params.mCategory = FindCategory(event.mCategory);
    }
}

static u32 DrawShuffledChild(SoundEvent &event)
{
    i32 index = NextShuffledIndex(event.mShuffle);
    if (index < 0) // all have had their turn, or none yet
    {
        InitShuffledSequence(event.mShuffle, event.mChildren.GetCount());
        index = NextShuffledIndex(event.mShuffle);
    }
    return u32(index);
}

static u32 ChooseChildIndex(SoundEvent &event)
{
    const u32 count = event.mChildren.GetCount();
    if (count < 2)
    {
        return 0;
    }
    switch (event.mSelection)
    {
    case ChildSelection::Cycle:
        return (event.mLastChild + 1) % count;
    case ChildSelection::Random:
        return u32(RandomIntInRange(0, i32(count) - 1));
    case ChildSelection::Shuffle:
    {
        const u32 index = DrawShuffledChild(event);
        return index != event.mLastChild ? index : DrawShuffledChild(event);
    }
    default:
        return 0;
    }
}

SoundItem *ChooseSoundEventChild(SoundEvent &event)
{
    event.mLastChild = ChooseChildIndex(event);
    return GetSoundEventChild(event, event.mLastChild);
}

SoundItem *GetSoundEventChild(const SoundEvent &event, u32 index)
{
    return index < event.mChildren.GetCount() ? event.mChildren[index] : nullptr;
}

bool RollSoundEventChance(const SoundEvent &event)
{
    return event.mPlayChance >= 100 || event.mPlayChance >= RandomIntInRange(1, 100);
}
}
