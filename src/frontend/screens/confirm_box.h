#pragma once

// What the player is asked before something is lost.
//
//     ShowConfirmBox(Names::kLeaveQuestion, ReturnToFrontEnd);
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
/// A message box with Yes and No, in place of the question before. `textKey`: of the menu texts. Either function may be
/// null. Where data has no page for message boxes nobody could answer: then it is a yes, at once. declineAfter: seconds
/// without an answer that count as a no; 0 waits for ever.
void ShowConfirmBox(const char *textKey, void (*onYes)(), void (*onNo)() = nullptr, u32 declineAfter = 0);
/// The same when another player asks: it comes unexpected, and can't be answered in its first second.
void ShowConfirmBoxOfOthers(const char *textKey, void (*onYes)(), void (*onNo)(), u32 declineAfter);
/// The text is a format with "%s", for this name.
void ShowConfirmBoxAbout(const char *textKey, const char16_t *name, void (*onYes)());
/// The same where a no loses something: a press in haste is a yes.
void ShowKeepBox(const char *textKey, void (*onYes)(), void (*onNo)());
}
