#pragma once

// What the player can do now, and what he should hear of. Up to three actions stand below each other; a message shows
// for a few seconds; a hint of the tutorial has a place of its own.
//
//     GetHUDPrompts().AddPrompt({PromptId::Reload});
//     GetHUDPrompts().FinishPrompt(PromptId::Reload);
//
// Texts come from the data: the blueprint "Prompt00" and so on of the HUD's category names text and list.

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
    ChosenItem = 63, // a hint: how it is used
    ChooseBandage = 64,
    UseBandage = 65,
    Away = 66,        // from his machine, and soon from the match
    Concentrate = 70, // by holding it while the heart is slow
    BreatheOut = 71,
    EndConcentration = 72,
    Finished = 75, // and all above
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
    EntityId mOwner = kNoEntity;
    const char16_t *mText = nullptr; // instead of the data's; the caller's
    NameHash mSubject = 0;           // a weapon or an item that the text speaks of
    i32 mArgument = 0;               // a number in the text
    bool mHasPriority = false;       // of hints

    NameHash mTextCategory = 0, mTextKey = 0; // 0: the data's

    f32 mTimeLeft = -1; // seconds; below 0: until it is finished. Set by AddPrompt

    bool IsLive() const { return mId < PromptId::Finished; }
};

class HUDPromptManager
{
public:
    /// An action that is there already stays as it is. One too many replaces the newest.
    void AddPrompt(const HUDPrompt &prompt);
    /// Each frame: it is there for as long as it can be done, and comes back when others have pushed it out.
    void OfferAction(PromptId id, bool isPossible) { OfferAction({.mId = id}, isPossible); }
    /// The same with a text of its own, which may change meanwhile.
    void OfferAction(const HUDPrompt &action, bool isPossible);
    /// A message that he needs only once, however often its occasion comes.
    void ShowHintMessage(PromptId id);
    /// kNoEntity: whoever has added it.
    void FinishPrompt(PromptId id, EntityId owner = kNoEntity);
    void ClearHUDPrompts();
    void UpdatePromptTimers(f32 seconds);

    /// The n-th that is live. Null when there is none.
    const HUDPrompt *GetAction(u32 index) const;
    const HUDPrompt *GetInformation() const;
    const HUDPrompt &GetTutorial(bool hasPriority) const { return mTutorials[hasPriority]; }

private:
    HUDPrompt *FindAction(const HUDPrompt &wanted);

    DynamicArray<HUDPrompt> mActions, mInformation; // oldest first
    HUDPrompt mTutorials[2];                        // the second has priority
};
HUDPromptManager &GetHUDPrompts();

/// Null when there is none.
const char16_t *GetPromptText(const HUDPrompt &prompt);

/// Their console names.
void RegisterHUDPromptFunctions();
}
