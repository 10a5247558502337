#pragma once

#include "core/text/name_hash.h"

namespace Kovra
{
class AnimationEntries;

/// Shows an animation set on an object when it is hit, for as long as the set's clip lasts. Characters have their own
/// reactions.
class HitReactor
{
public:
    /// Attribute of the object's blueprint: a set of kAnimationSetCategory.
    static constexpr NameHash kAttribute = 0xA6192844;

    HitReactor(AnimationEntries &entries, NameHash set) : mEntries(entries), mSet(set) {}
    ~HitReactor() { RemoveHitReactionSet(); }
    HitReactor(const HitReactor &) = delete;
    HitReactor &operator=(const HitReactor &) = delete;

    /// Restarts a reaction that is already running.
    void React();
    /// Each frame.
    void UpdateHitReactor(f32 time);
    void RemoveHitReactionSet();

private:
    AnimationEntries &mEntries;
    const NameHash mSet;
    u32 mEntry = 0;    // 0: not reacting
    f32 mTimeLeft = 0; // seconds
};
}
