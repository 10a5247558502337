#pragma once

#include "core/text/name_hash.h"

namespace Kovra
{
class AnimationEntries;

/// What a thing does when it is hit: it shows a set of animations for as long as the set's clip lasts. Characters
/// flinch by themselves.
class HitReactor
{
public:
    /// Of the object's blueprint: a set of kAnimationSetCategory.
    static constexpr NameHash kAttribute = 0xA6192844;

    HitReactor(AnimationEntries &entries, NameHash set) : mEntries(entries), mSet(set) {}
    ~HitReactor() { RemoveHitReactionSet(); }
    HitReactor(const HitReactor &) = delete;
    HitReactor &operator=(const HitReactor &) = delete;

    /// From the beginning, also when it reacts already.
    void React();
    /// Each frame.
    void UpdateHitReactor(f32 time);
    void RemoveHitReactionSet();

private:
    AnimationEntries &mEntries;
    const NameHash mSet;
    u32 mEntry = 0;    // 0: it doesn't react
    f32 mTimeLeft = 0; // seconds
};
}
