#pragma once

// Animation sets shown on a model: a carried thing, a clip for that thing or for the model itself, and an effect. Each
// is loaded as an entry with an id, and can be stopped and restarted until it is removed.
//
//     entries.Load(*FindBlueprint(kAnimationSetCategory, name), name); // starts it
//     entries.Stop(name);                                             // hides it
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
inline constexpr NameHash kEntry = 0x00000D1B; // the entry's id; default: the set's name
inline constexpr NameHash kClip = 0xD09D9165;  // for the carried thing, or for the model itself
inline constexpr NameHash kValue = 0xACA6EACE; // initial value
inline constexpr NameHash kEffect = 0xA62FA13F;
inline constexpr NameHash kModel = HashName("Model");
inline constexpr NameHash kLocator = HashName("Locator");
}

class AnimationEntries
{
public:
    /// The model must outlive the entries.
    explicit AnimationEntries(ModelInstance &model) : mModel(model) {}
    ~AnimationEntries();
    AnimationEntries(const AnimationEntries &) = delete;
    AnimationEntries &operator=(const AnimationEntries &) = delete;

    /// Loads and starts a set, unless the entry exists already. Pass 0 for id and value to use the set's own. Returns
    /// the entry's id, or 0 if nothing can be shown.
    u32 Load(const Blueprint &set, NameHash name, u32 id = 0, u32 value = 0);

    // Ids that aren't loaded are ignored.
    void Start(u32 id);
    void Stop(u32 id);
    void Remove(u32 id);
    /// Moves the carried thing to another locator.
    void SetValue(u32 id, u32 value);

    bool IsLoaded(u32 id) const { return FindEntry(id) != nullptr; }
    bool IsPlaying(u32 id) const;

    /// Handles messages about animation sets. Returns false for all others.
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
