#pragma once

// Tells the player what he has to do: when an objective is added, changes or is done, its lines show one after another.
// Meanwhile the markers of all objectives are large and show their distance (objective_markers.h).
//
//     StartObjectivePanel();                   // start-up: listens to the objectives
//     GetObjectivePanel().Update(seconds);     // each frame in which the HUD can be seen
//     GetObjectivePanel().ShowAll();           // the player asks what he has to do
//
// Main thread.

#include "core/types.h"
#include "entity/classes/objectives/objective.h"

namespace Kovra
{
class ObjectivePanel
{
public:
    enum class Line : u8
    {
        New,
        Updated, // it was over, and has to be done again
        Completed,
        Text, // of the objective, with its count
    };

    struct Entry
    {
        EntityId mObjective = kNoEntity;
        EntityId mDone = kNoEntity; // the objective that Line::Completed is about
        u32 mNumber = 0;            // of the objective; entries are sorted by it
        Line mLines[2] = {};
        u32 mLineCount = 0;
        u32 mDoneCount = 0;
        u32 mValue = 0;    // its count, as the text shows it
        f32 mLineTime = 0; // seconds, of the line that shows now
        bool mIsHeard = false;
    };

    void Clear();
    void Add(const ObjectiveClient &objective, Line news = Line::Text);
    void Remove(EntityId objective);
    /// Shows all objectives that are still to be done.
    void ShowAll();
    /// Enlarges the markers for a while.
    void Flash();
    void Update(f32 seconds);

    bool IsFlashing() const { return mFlashTime > 0 || HasPending(); }
    bool HasPending() const { return mCount > 0; }
    /// Returns the entry that is shown, or null.
    const Entry *GetCurrent() const { return mCount > 0 && mPause <= 0 ? &mEntries[0] : nullptr; }
    /// line: counted from the top. Lines that have had their time are hidden.
    bool IsLineShown(u32 line) const;

private:
    static constexpr u32 kMostEntries = 8;

    void JoinStories();
    void FollowMarkers();

    Entry mEntries[kMostEntries];
    u32 mCount = 0;
    f32 mPause = 0; // seconds before the next entry shows
    f32 mFlashTime = 0;
    f32 mSecondLineDelay = 0;
    EntityId mLastMarker = kNoEntity;
    Vector3 mWaitingPlace; // where the player was when it came
};
ObjectivePanel &GetObjectivePanel();

void StartObjectivePanel();

/// Writes "Clear the yard. (3/8)". Returns false if the objective has no text and isn't shown.
bool DescribeObjective(const ObjectiveContent &objective, u32 count, char16_t (&outText)[256]);
/// Returns the name for an objective's marker, or null. Only objectives that come several at a time have one.
const char16_t *FindPlaceName(const ObjectiveContent &objective);
}
