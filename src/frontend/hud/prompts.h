#pragma once

// Prompts for what the player can do now, and what he should know. Up to four actions are listed; a message shows for
// a few seconds; tutorial hints have a place of their own.
//
//     GetHUDPrompts().AddPrompt({PromptId::Reload});
//     GetHUDPrompts().FinishPrompt(PromptId::Reload);
//
// Texts come from the data: the blueprints "Prompt00" and so on, of the HUD's category, name text and list.

#include "core/containers/dynamic_array.h"

namespace Kovra
{
/// Sent and stored numbers. Those from 31 to 45 have no text of their own.
enum class PromptId : i32
{
    Reload = 0,
    Vault = 1,
    Climb = 2,
    Cover = 3,
    KillSilently = 4,
    SearchBody = 5,
    CarryBody = 6,
    DropBody = 7,
    ManGun = 8,
    LeaveGun = 9,
    Revive = 10,
    Emerge = 11, // out of cover, to shoot
    LeaveCover = 12,
    CancelItem = 13,
    ReloadSooner = 14, // a hint
    HoldBreath = 27,
    TakeThing = 31,  // the text names it
    UseTrigger = 54, // the trigger has the text
    ChosenItem = 63, // a hint: how it is used, or why it can't be
    ChooseBandage = 64,
    UseBandage = 65,
    Away = 66,        // from his machine; soon removed from the match
    Concentrate = 70, // by holding it while the heart is slow
    BreatheOut = 71,
    EndConcentration = 72,
    Finished = 75, // like all above
};

struct HUDPrompt
{
    enum class List : i32
    {
        Action,
        Information,
        Tutorial,
    };

    PromptId mId = PromptId::Finished;
    List mList = List::Action;
    const char16_t *mText = nullptr; // replaces the data's text; owned by the caller
    NameHash mSubject = 0;           // a weapon or an item that the text speaks of
    i32 mArgument = 0;               // a number in the text
    bool mHasPriority = false;       // of hints

    NameHash mTextCategory = 0, mTextKey = 0; // 0: the data's

    f32 mTimeLeft = -1; // seconds; below 0: until it is finished. AddPrompt sets it, except for hints that stay

    bool IsLive() const { return mId < PromptId::Finished; }
};

class HUDPromptManager
{
public:
    /// Actions that are there already stay as they are. One too many replaces the newest.
    void AddPrompt(const HUDPrompt &prompt);
    /// Call each frame. Shows the action while it is possible, and again after others have pushed it out.
    void OfferAction(PromptId id, bool isPossible) { OfferAction({.mId = id}, isPossible); }
    /// For an action with its own text, which may change meanwhile.
    void OfferAction(const HUDPrompt &action, bool isPossible);
    /// Shows a message that the player needs only once: later calls do nothing.
    void ShowHintMessage(PromptId id);
    void FinishPrompt(PromptId id);
    void ClearHUDPrompts();
    void UpdatePromptTimers(f32 seconds);

    /// Returns the action with this index among the live ones, or null.
    const HUDPrompt *GetAction(u32 index) const;
    const HUDPrompt *GetInformation() const;
    const HUDPrompt &GetTutorial(bool hasPriority) const { return mTutorials[hasPriority]; }

private:
    HUDPrompt *FindAction(const HUDPrompt &wanted);

    DynamicArray<HUDPrompt> mActions, mInformation; // oldest first
    HUDPrompt mTutorials[2];                        // the second has priority
};
HUDPromptManager &GetHUDPrompts();

/// Returns null if there is none.
const char16_t *GetPromptText(const HUDPrompt &prompt);

/// Registers the console names of prompts.
void RegisterHUDPromptFunctions();
}
