#pragma once

// What has changed in a match against others: who leads now, whose shot was the longest, and what becomes of flags and
// tags. One notice shows after the other; a fifth is lost. Those of flags don't wait for others.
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
    const char *mText = nullptr; // of flags and tags: key of a text, a format for his name
};

class MatchNoticeQueue
{
public:
    bool Push(const MatchNotice &notice);
    /// Before all that are of another kind. One that shows begins anew afterwards.
    bool PushFirst(const MatchNotice &notice);
    void Update(f32 seconds);
    /// Null before the first one has its turn, and between two.
    const MatchNotice *GetShown() const { return mCount > 0 && mTime >= kPause ? &mNotices[0] : nullptr; }

private:
    static constexpr u32 kCapacity = 4;
    static constexpr f32 kPause = 1; // seconds before each

    MatchNotice mNotices[kCapacity];
    u32 mCount = 0;
    f32 mTime = 0; // of the first
};

void PushMatchNotice(const MatchNotice &notice);

void RegisterMatchNotices();
void ResetMatchNotices();
/// Each frame of play. Compares what the players have achieved.
void UpdateMatchNotices(f32 seconds);
}
