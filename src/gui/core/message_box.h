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
    /// At most one of the buttons and one of the others. An activity has no button but No.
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

    /// Flags that don't go together count as none. Text: its key in a category of the text tables. A box with a name
    /// can be opened from the console.
    MessageBox(u32 flags, i32 priority, NameHash textKey, const char *name = nullptr);
    /// Leaves the queue.
    virtual ~MessageBox();
    MessageBox(const MessageBox &) = delete;
    MessageBox &operator=(const MessageBox &) = delete;

    virtual Result OnAccept() { return Result::RemoveUnlessWanted; }
    virtual Result OnDecline() { return Result::RemoveUnlessWanted; }
    /// Once a frame while it is queued.
    virtual Result Poll() { return Result::Keep; }
    /// Prints its text. False when there is none.
    virtual bool PopulateText();
    virtual bool PopulateNumericLabel() { return false; }
    virtual void OnQueued() {}
    virtual void OnRemoved() {}
    /// For boxes that show themselves: asked each frame.
    virtual bool IsWanted() { return false; }

    /// False, and the flags stay, when they don't go together.
    bool SetBoxButtons(u32 flags);
    /// Whoever presses a key in its first second hasn't meant it: for boxes that come unexpected.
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

/// Higher priorities come first, of equal ones the newest. isOwned: the queue deletes it. A box that is queued already
/// stays where it is.
void ShowMessageBox(MessageBox &box, bool isOwned = false);
/// False when it isn't queued. An owned box is deleted at the end of UpdateGUI.
bool FinishMessageBox(MessageBox &box);
void CloseAllMessageBoxes();

/// The one that is shown, or null.
MessageBox *GetFirstMessageBox();
bool IsMessageBoxQueued(const MessageBox &box);
/// The page that the player sees below the boxes.
u32 GetPageBelowMessageBox();
/// Another has taken its place.
void SetPageBelowMessageBox(u32 id);

// Steps of the GUI
void RegisterMessageBoxCommands();
void UpdateMessageBoxes();
void DeleteFinishedMessageBoxes();
/// Takes the boxes out of the queue without telling them.
void ClearPendingMessageBoxes();
}
