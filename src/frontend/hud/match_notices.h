#pragma once

// Notices of changes in a match: who leads now, whose shot was the longest, and what happens to flags and tags. They
// show one after the other; a fifth is lost. Notices of flags don't wait for others.
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
struct MatchNotice
{
    enum class Kind : u8
    {
        PlayerLeads,
        FirstTeamLeads,
        SecondTeamLeads,
        LongestShot,
        Flag,
        Tag,
        Count,
    };

    Kind mKind = Kind::PlayerLeads;
    EntityId mPlayer = kNoEntity;
    const char *mText = nullptr; // of flags and tags: key of a text with a format for his name
};

class MatchNoticeQueue
{
public:
    bool Push(const MatchNotice &notice);
    /// Queues it before all of other kinds. A notice that this interrupts restarts afterwards.
    bool PushFirst(const MatchNotice &notice);
    void Update(f32 seconds);
    /// Returns null before the first notice has its turn, and between two of them.
    const MatchNotice *GetShown() const { return mCount > 0 && mTime >= kPause ? &mNotices[0] : nullptr; }

private:
    static constexpr u32 kCapacity = 4;
    static constexpr f32 kPause = 1; // seconds before each

    MatchNotice mNotices[kCapacity];
    u32 mCount = 0;
    f32 mTime = 0; // seconds, of the first one
};

void PushMatchNotice(const MatchNotice &notice);

void RegisterMatchNotices();
void ResetMatchNotices();
/// Call each frame of play. Compares what the players have achieved.
void UpdateMatchNotices(f32 seconds);
}
