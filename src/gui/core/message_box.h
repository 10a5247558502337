#pragma once

// Questions and notices. They wait in a queue; the first is shown on the page "MessageBox", whose widgets follow the
// variables "GUIMenu.Messagebox." and whose buttons run the commands of that name.
//
//     class QuitBox : public MessageBox { Result OnAccept() override { RequestQuit(); return Result::Remove; } };
//     ShowMessageBox(new QuitBox(MessageBox::YesNo, 3, HashName("QUIT_QUESTION")), true);
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
class MessageBox
{
public:
    /// Combine at most one of the buttons with at most one of the others. An activity allows no button but No.
    enum Flags : u32
    {
        Confirm = 0x01,
        ConfirmWithStatus = 0x02, // with the text beside the button
        YesNoWithStatus = 0x04,
        YesNo = 0x08,
        No = 0x10,
        Buttons = 0x1F,
        TextInput = 0x20,
        Activity = 0x40,
        NumericInput = 0x80
    };

    enum class Result : u32
    {
        Keep,
        RemoveUnlessWanted,
        RemoveAndClosePage, // the page below the box
        Remove,
        RemoveAndCloseBoxes // also hides the boxes behind it for now
    };

    static constexpr i32 kUsualPriority = 3;

    /// Flags that can't be combined count as none. textKey: its key in a category of the text tables. A box with a name
    /// can be opened from the console.
    MessageBox(u32 flags, i32 priority, NameHash textKey, const char *name = nullptr);
    /// Removes the box from the queue.
    virtual ~MessageBox();
    MessageBox(const MessageBox &) = delete;
    MessageBox &operator=(const MessageBox &) = delete;

    virtual Result OnAccept() { return Result::RemoveUnlessWanted; }
    virtual Result OnDecline() { return Result::RemoveUnlessWanted; }
    /// Called once a frame while the box is queued.
    virtual Result Poll() { return Result::Keep; }
    /// Prints the text of the box. Returns false if there is none.
    virtual bool PopulateText();
    virtual bool PopulateNumericLabel() { return false; }
    virtual void OnQueued() {}
    virtual void OnRemoved() {}
    /// For boxes that open by themselves. Called each frame.
    virtual bool IsWanted() { return false; }

    /// Returns false, and keeps the old flags, if the new ones can't be combined.
    bool SetBoxButtons(u32 flags);
    /// True during the first second, when a key press was probably not meant for the box. For boxes that appear
    /// unexpectedly.
    bool HasJustCome() const;
    u32 GetFlags() const { return mFlags; }
    i32 GetPriority() const { return mPriority; }

    NameHash mTextKey;
    NameHash mTextCategory;
    u32 mFirstChoice = 0; // id of the button that has the focus at first; 0: as the page says
    u32 mShownTime = 0;   // milliseconds, when it came to the front

private:
    friend void ShowMessageBox(MessageBox &box, bool isOwned);
    friend bool FinishMessageBox(MessageBox &box);
    friend void ShowNamedMessageBox(const char *name);
    friend void ClearPendingMessageBoxes();

    u32 mFlags = 0;
    i32 mPriority;
    NameHash mNameHash;
    bool mIsOwned = false; // deleted by the queue
};

/// Queues a box. Higher priorities come first, the oldest first among equal ones. isOwned: the queue deletes it. Does
/// nothing if the box is already queued.
void ShowMessageBox(MessageBox &box, bool isOwned = false);
/// Removes a box from the queue. Returns false if it isn't queued. An owned box is deleted at the end of UpdateGUI.
bool FinishMessageBox(MessageBox &box);
void CloseAllMessageBoxes();

/// Returns the box that is shown, or null.
MessageBox *GetFirstMessageBox();
bool IsMessageBoxQueued(const MessageBox &box);
/// Id of the page that the player sees below the boxes.
u32 GetPageBelowMessageBox();
/// Call it when another page has replaced the one below the boxes.
void SetPageBelowMessageBox(u32 id);

// Steps of the GUI
void RegisterMessageBoxCommands();
void UpdateMessageBoxes();
void DeleteFinishedMessageBoxes();
/// Empties the queue without calling OnRemoved.
void ClearPendingMessageBoxes();
}
