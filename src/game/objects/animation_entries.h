#pragma once

// Things that a model shows for a while, with a clip that goes with them: a lantern that is lit, a bottle from which
// somebody drinks. Each is an animation set, a blueprint; the model knows it by the set's entry id.

#include "core/containers/dynamic_array.h"
#include "core/text/name_hash.h"

namespace Kovra
{
class InstanceAttachment;
class ModelInstance;
struct Blueprint;
struct EntityMessage;

inline constexpr NameHash kAnimationSetCategory = 0xD3F3CBB0;
namespace AnimationSetAttribute
{
inline constexpr NameHash kEntryId = 0x00000D1B;          // Integer; the set's own name
inline constexpr NameHash kFirstValue = 0xACA6EACE;       // Integer: a locator instead of the next, 0: none
inline constexpr NameHash kModel = HashName("Model");     // Hash: what is shown
inline constexpr NameHash kLocator = HashName("Locator"); // Hash: where; the right hand
inline constexpr NameHash kClip = HashName("Clip");       // Hash: of whoever has it, over and over
}

/// Main thread. Owned by the object that has the model.
class AnimationEntries
{
public:
    ~AnimationEntries() { Clear(); }

    /// True for all messages about entries, also when nothing comes of them.
    bool HandleAnimationEntryMessage(ModelInstance &model, const EntityMessage &message);
    /// Shows a set. entry: 0 for the set's own id. value: 0 for the set's own. Returns the entry's id, 0 without such a
    /// set.
    u32 LoadSet(ModelInstance &model, NameHash set, u32 entry = 0, u32 value = 0);
    void Remove(u32 entry);
    /// Its value if it is shown, else kNoEntity. The entry is gone then.
    u32 FinishAnimationEntry(u32 entry);
    bool IsShown(u32 entry) const;
    /// The model goes.
    void Clear();

private:
    struct Entry
    {
        u32 mId = 0;
        const Blueprint *mSet = nullptr;
        u32 mValue = 0; // a locator that it has moved to
        InstanceAttachment *mThing = nullptr;
        u32 mClip = 0; // node
    };

    Entry *Find(u32 id);
    static void Start(ModelInstance &model, Entry &entry);
    void Stop(Entry &entry);

    DynamicArray<Entry> mEntries;
    ModelInstance *mModel = nullptr; // that they are shown on
};
}
