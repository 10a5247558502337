#pragma once

// What the player is asked before something is lost.
//
//     ShowConfirmBox(Names::kLeaveQuestion, ReturnToFrontEnd);
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
/// A message box with Yes and No, in place of the question before. `textKey`: of the menu texts. Where data has no page
/// for message boxes nobody could answer: then it is a yes, at once. When anything else takes the box away it is a no.
void ShowConfirmBox(const char *textKey, void (*onYes)(), void (*onNo)() = nullptr);
/// Whether something stays that has been done already. It is undone by a no, after so many seconds without an answer,
/// and when anything else takes the box away.
void ShowTrialBox(const char *textKey, void (*undo)(), u32 undoAfter);
/// When another player asks: it comes unexpected, and can't be answered in its first second. Either function may be
/// null. declineAfter: seconds without an answer that count as a no; 0 waits for ever.
void ShowConfirmBoxOfOthers(const char *textKey, void (*onYes)(), void (*onNo)(), u32 declineAfter);
/// The text is a format with "%s", for this name.
void ShowConfirmBoxAbout(const char *textKey, const char16_t *name, void (*onYes)());
/// The same where a no loses something: accepting or going back in haste is a yes.
void ShowKeepBox(const char *textKey, void (*onYes)(), void (*onNo)());
/// What this player was asked makes no sense any more: the question goes, unanswered. Those of others stay.
void DropConfirmBox();
}
