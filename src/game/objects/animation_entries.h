#pragma once

// Sets that are shown on a model: a thing that it carries for a while, a clip for that thing or for the model itself,
// and an effect that goes along. Each is an entry under an id, and can be stopped and started again while it is loaded.
//
//     entries.Load(*FindBlueprint(kAnimationSetCategory, name), name); // begins
//     entries.Stop(name);                                             // gone from sight
//     entries.Start(name);
//     entries.Remove(name);
//
// Main thread.

#include "core/containers/dynamic_array.h"
#include "core/text/name_hash.h"
#include "effects/effect_types.h"

#include <utility>

namespace Kovra
{
class AnimationClipPlayer;
class InstanceAttachment;
class ModelInstance;
struct Blueprint;
struct EntityMessage;

inline constexpr NameHash kAnimationSetCategory = 0xD3F3CBB0;
inline constexpr NameHash kCarriedSetCategory = 0x843A3731; // of weapons, hats and markers

namespace AnimationSetAttribute
{
inline constexpr NameHash kEntry = 0x00000D1B; // the id; else the set's name
inline constexpr NameHash kClip = 0xD09D9165;  // of what is carried, or of the model itself
inline constexpr NameHash kValue = 0xACA6EACE; // its first value
inline constexpr NameHash kEffect = 0xA62FA13F;
inline constexpr NameHash kModel = HashName("Model");
inline constexpr NameHash kLocator = HashName("Locator");
}

class AnimationEntries
{
public:
    /// The model outlives them.
    explicit AnimationEntries(ModelInstance &model) : mModel(model) {}
    ~AnimationEntries();
    AnimationEntries(const AnimationEntries &) = delete;
    AnimationEntries &operator=(const AnimationEntries &) = delete;

    /// id 0: the set's own; value 0: the set's own. One that is there stays as it is. Returns its id, 0 when nothing
    /// can be shown.
    u32 Load(const Blueprint &set, NameHash name, u32 id = 0, u32 value = 0);

    // Those that aren't loaded are ignored.
    void Start(u32 id);
    void Stop(u32 id);
    void Remove(u32 id);
    /// A locator: what is carried moves there.
    void SetValue(u32 id, u32 value);

    bool IsLoaded(u32 id) const { return FindEntry(id) != nullptr; }
    bool IsPlaying(u32 id) const;

    /// Those that act on a model's sets. False for others.
    bool HandleMessage(const EntityMessage &message);

private:
    struct Entry
    {
        u32 mId = 0;
        NameHash mClip = 0;
        NameHash mEffectName = 0;
        EffectHandle mEffect = kNoEffect; // while it plays
        InstanceAttachment *mCarried = nullptr;
        bool mIsPlaying = false;
    };

    const Entry *FindEntry(u32 id) const;
    Entry *FindEntry(u32 id) { return const_cast<Entry *>(std::as_const(*this).FindEntry(id)); }
    ModelInstance &GetShownModel(const Entry &entry) const;
    void Restart(NameHash name);

    ModelInstance &mModel;
    DynamicArray<Entry> mEntries;
};

u32 GetAnimationEntryId(const Blueprint &set, NameHash name);
}
