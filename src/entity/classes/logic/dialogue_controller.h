#pragma once

#include "entity/classes/logic/flow_graph_dialogue.h"
#include "entity/core/logic_block.h"

namespace Kovra
{
struct DialogueEvent;

/// Plays the lines of a dialogue event on all machines, one for each trigger or one after the other. Fires event links
/// when a line begins and ends.
class DialogueController final : public LogicBlock
{
public:
    static constexpr u16 kClass = 85;
    static constexpr u16 EventNothingLeft = 12; // no lines left to play
    struct Line
    {
        NameHash mLine = 0;
        f32 mDelay = 0; // seconds before the next line, if that follows by itself
        u16 mStartLinkSet = kNoLinkSet;
        u16 mEndLinkSet = kNoLinkSet;
        u8 mWeight = 1;
        bool mIsEnabled = true;
        bool mIsFollowed = false;  // the next line plays without a trigger
        bool mIsAvailable = false; // the dialogue event contains it
    };

    explicit DialogueController(EntityId id);

    bool HandleMessage(const EntityMessage &message) override;
    void Update() override;
    void TransferFields(RecordFields &fields) const override;

    bool IsBusy() const { return mState != State::Idle; }

    NameHash mEvent = 0;
    DynamicArray<Line> mLines; // it says only these lines of the event
    DynamicArray<DialogueSettings::Speaker> mSpeakers;
    bool mSaysEachOnce = false;
    bool mWaitsAtRandom = false; // if a line has no delay of its own
    f32 mLeastDelay = 0, mMostDelay = 0;

protected:
    void OnTrigger() override;

private:
    /// Stored numbers.
    enum class State : u32
    {
        Idle = 1,
        Waits = 2,
        Speaks = 3,
    };

    void FindLines();
    void PlayNext();
    void PlayLine(u32 index, bool wasAskedFor);
    void StopLine();
    void OnLineEnded(u32 token);
    void EndCurrentLine();
    void Wait(f32 seconds);
    bool IsPlayable(u32 index) const { return mLines[index].mIsEnabled && mLines[index].mIsAvailable; }
    i32 FindNextPlayable(i32 after) const;
    i32 ChooseNextLine();
    i32 ChooseByWeight() const;
    void Shuffle();

    i32 mCurrent = -1;
    State mState = State::Idle;
    f32 mDelayLeft = 0;
    f32 mLastEnd = -1; // game time; -1: no line has played yet
    bool mRollsChance = true;
    DynamicArray<u32> mOrder; // shuffled
    i32 mPlaceInOrder = -1;
};
}
