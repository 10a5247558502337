#pragma once

// Asks the player before something is lost.
//
//     ShowConfirmBox(Names::kLeaveQuestion, ReturnToFrontEnd);
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
/// Shows a message box with Yes and No, in place of the previous question. textKey: of the menu texts. If the data has
/// no page for message boxes, nobody could answer: that counts as a yes, at once. If something else closes the box,
/// that counts as a no.
void ShowConfirmBox(const char *textKey, void (*onYes)(), void (*onNo)() = nullptr);
/// Asks whether to keep a change that has already been made. Undoes it after a no, after undoAfter seconds without an
/// answer, and if something else closes the box.
void ShowTrialBox(const char *textKey, void (*undo)(), u32 undoAfter);
/// For questions by another player: they come unexpected, and can't be answered in their first second. Either function
/// may be null. declineAfter: seconds without an answer that count as a no; 0 waits for ever. isYesFirst: begins with
/// Yes, for questions that most players agree to.
void ShowConfirmBoxOfOthers(const char *textKey, void (*onYes)(), void (*onNo)(), u32 declineAfter,
                            bool isYesFirst = false);
/// textKey: of a format with "%s", for this name.
void ShowConfirmBoxAbout(const char *textKey, const char16_t *name, void (*onYes)());
/// For questions where a no loses something: accepting or going back in haste counts as a yes.
void ShowKeepBox(const char *textKey, void (*onYes)(), void (*onNo)());
/// Removes a question to this player, unanswered, when it makes no sense any more. Questions by others stay.
void DropConfirmBox();
}
